import type { OpenRequest, PendingOrder, Position } from "../bridge/records.ts";

/** How long a broker that has timed out may still carry an order out. */
export const LATE_MS = 10_000;

type Like = Pick<OpenRequest, "symbol" | "side">;

/** A new order, from when it leaves until its answer comes; without one, until its user knows what became of it. */
export interface OutOrder extends Like, Pick<OpenRequest, "comment"> {
  /** Its preview's. */
  token: string;
  /** Absent while its answer may still come. */
  lostAt?: number;
  /** Its broker was asked, and had none by a time at which it hardly comes any more. */
  isLate?: boolean;
  /** What became of it, once that is known. "closed": nobody has seen it before it had closed again. */
  fate?: "arrived" | "closed" | "absent";
  /** Its entry's at the broker. */
  ticket?: number;
  /** How many had left by then, with it. */
  nth?: number;
}

type Entry = Position | PendingOrder;

/** A position, a waiting order or a deal. */
type Listed = Pick<Entry, "symbol" | "comment"> & { type: string };

const isLike = ({ symbol, side, comment }: OutOrder, entry: Listed): boolean =>
  entry.symbol === symbol && entry.comment === comment && entry.type.startsWith(side);

/** What whoever is about to send an order must know of those before it whose answers were lost. */
export class UnsureOrders {
  /** By their tokens. */
  readonly #orders = new Map<string, OutOrder>();
  #left = 0;
  /** By an entry's ticket: how many orders had left when it was first listed. */
  readonly #seen = new Map<number, number>();
  /** The waiting orders that were listed before their answers came: they may be gone by the time these are given up. */
  readonly #early = new Map<number, PendingOrder>();
  /** The tokens of those of which their user knows, whatever comes of them; and of bundles that a kill cut short. */
  readonly #told = new Set<string>();
  /** Those of which the program has told their user by itself. An AI that is to send them once more knows nothing of that. */
  readonly #announced = new Set<string>();
  /** By an AI's talk: those beside which it has sent another order there. Their user may still not know. */
  readonly #readBy = new Map<string, readonly string[]>();
  readonly #keepTold: (tokens: readonly string[]) => void;

  /** `keepTold` keeps for the program's next start of which orders their user knows. */
  constructor(keepTold: (tokens: readonly string[]) => void = () => {}) {
    this.#keepTold = keepTold;
  }

  #like({ symbol, side }: Like): OutOrder[] {
    return [...this.#orders.values()].filter((order) => order.symbol === symbol && order.side === side);
  }

  #isNews({ token }: OutOrder, talk = ""): boolean {
    return !this.#told.has(token) && (talk !== "" || !this.#announced.has(token));
  }

  /** Those that may still arrive. */
  #missing(): OutOrder[] {
    return [...this.#orders.values()].filter(({ lostAt, isLate, fate }) => lostAt !== undefined && !isLate && !fate);
  }

  get any(): boolean {
    return this.#missing().length > 0;
  }

  /** Answers how many may still come. `isLinked`: the terminal would list them by now. */
  missing(now: number, isLinked: boolean): number {
    for (const order of this.#missing()) order.isLate = isLinked && this.isLate(order.token, now);
    return this.#missing().length;
  }

  /** Whether it hardly comes any more. */
  isLate(token: string, now: number): boolean {
    const { lostAt = now } = this.#orders.get(token) ?? { lostAt: Number.NEGATIVE_INFINITY };
    return now - lostAt > LATE_MS;
  }

  /** Whether an order of the same symbol and side is on its way, or was lost, and its user hasn't been told. */
  hasLike(like: Like): boolean {
    return this.#like(like).some((order) => !order.fate && !this.#told.has(order.token));
  }

  /** The lost ones of the same symbol and side of which neither their user nor anybody else knows what became of them. */
  lostLike(like: Like): OutOrder[] {
    return this.#like(like).filter(
      ({ token, lostAt, fate }) => lostAt !== undefined && !fate && !this.#told.has(token),
    );
  }

  /** Whether one of the same symbol and side may still arrive, or was lost since then and has arrived, unread by its user. */
  hasNews(like: Like, since = Number.POSITIVE_INFINITY): boolean {
    const isNew = (order: OutOrder) => order.fate === "arrived" && order.lostAt! >= since && this.#isNews(order);
    return this.lostLike(like).length > 0 || this.#like(like).some(isNew);
  }

  /**
   * Those of the same symbol and side that did arrive and are still among these entries, or have closed before anybody saw
   * them, as far as this AI hasn't read of it in its talk. `goneSince`: also those that were lost since then, and were
   * cancelled or closed after somebody had seen them, whoever that was. An AI that looks for its order finds nothing.
   */
  foundLike(like: Like, entries: readonly { ticket: number }[], talk = "", goneSince?: number): OutOrder[] {
    const read = this.#readBy.get(talk) ?? [];
    return this.#like(like).flatMap((order) => {
      const { fate, ticket, token, lostAt = 0 } = order;
      const isHere = fate === "arrived" && entries.some((entry) => entry.ticket === ticket);
      if (isHere || fate === "closed") {
        return this.#isNews(order, talk) && (isHere || !read.includes(token)) ? order : [];
      }
      const isGone = fate === "arrived" && goneSince !== undefined && lostAt >= goneSince && !read.includes(token);
      return isGone ? { ...order, fate: "closed" } : [];
    });
  }

  /**
   * How many of the same symbol and side surely never arrived, once none of them may still arrive. `others`: they aren't the
   * latest ones that were lost, or may not be.
   */
  absentLike(like: Like): { count: number; others: boolean } {
    const lost = this.#like(like).filter(({ lostAt }) => lostAt !== undefined);
    const isAbsent = ({ token, fate }: OutOrder) => fate === "absent" && !this.#told.has(token);
    const absent = this.lostLike(like).length > 0 ? [] : lost.filter(isAbsent);
    const since = Math.min(...absent.map(({ lostAt }) => lostAt!));
    return { count: absent.length, others: lost.some(({ ticket, lostAt }) => ticket && lostAt! >= since) };
  }

  /** Their user knows of these, and isn't asked about them again. */
  told(tokens: readonly string[], known = this.#told): void {
    if (tokens.length === 0) return;
    for (const token of tokens) known.add(token);
    this.#keepTold(tokens);
  }

  /** Their user has read what became of this one, if that is known. */
  read(token: string): void {
    if (this.#orders.get(token)?.fate) this.told([token]);
  }

  /** As `told`, but an AI's next order like them is asked about all the same. */
  announced(tokens: readonly string[]): void {
    this.told(tokens, this.#announced);
  }

  /** Of those that were found with these tickets. */
  tokensOf(tickets: readonly number[]): string[] {
    return [...this.#orders.values()].flatMap(({ token, ticket }) => (ticket && tickets.includes(ticket) ? token : []));
  }

  isTold(token: string): boolean {
    return this.#told.has(token) || this.#announced.has(token);
  }

  /** Whether it is known by now what became of it. */
  isFound(token: string): boolean {
    return this.#orders.get(token)?.fate !== undefined;
  }

  /** In this talk an AI knows that these have closed: the preview of the order that it sends told so, or it closes them. */
  readBy(talk: string, tokens: readonly string[]): void {
    this.#readBy.set(talk, [...(this.#readBy.get(talk) ?? []), ...tokens]);
  }

  /** To be called before the order leaves: it may be seen at the broker before its answer comes. */
  leave({ token, symbol, side, comment }: OutOrder): void {
    for (const earlier of this.#like({ symbol, side })) {
      if (earlier.fate === "absent") this.#orders.delete(earlier.token);
    }
    this.#left += 1;
    this.#orders.set(token, { token, symbol, side, comment, nth: this.#left });
  }

  /** No answer came. Which of those alike arrives may not be sure: their user hears anew of what becomes of each. */
  lose(token: string, now: number): void {
    const order = this.#orders.get(token);
    if (!order) return;
    order.lostAt = now;
    for (const one of this.#like(order)) if (!one.fate) this.#told.delete(one.token);
  }

  /** Its answer came. */
  end(token: string): void {
    this.#orders.delete(token);
    if (![...this.#orders.values()].some(({ fate }) => !fate)) this.#early.clear();
  }

  /** Somebody has looked what became of it. Without a ticket, it surely never came. */
  found(token: string, ticket?: number, isClosed = false): void {
    const order = this.#orders.get(token);
    if (order) Object.assign(order, { ticket, fate: ticket ? (isClosed ? "closed" : "arrived") : "absent" });
  }

  /**
   * For a start: these answers were lost with the program, or before its end. `told`: the tokens of those of which their user
   * knows.
   */
  recover(lost: readonly OutOrder[], told: Iterable<string>, now: number): void {
    for (const { ticket, ...order } of lost) {
      this.leave(order);
      Object.assign(this.#orders.get(order.token)!, { lostAt: now });
      // It may have been cancelled or closed since, so that no list shows it.
      if (ticket) this.found(order.token, ticket);
    }
    for (const token of told) this.#told.add(token);
  }

  /** Whether this entry may be that of the order with this token, whose answer is still on its way. */
  isOut(token: string, entry: Entry): boolean {
    const order = this.#orders.get(token);
    return order !== undefined && this.#mayBeOf(order, entry, entry.ticket);
  }

  #mayBeOf(order: OutOrder, entry: Listed, ticket: number): boolean {
    return isLike(order, entry) && (this.#seen.get(ticket) ?? this.#left) >= order.nth!;
  }

  /** Those whose answers are still on their way. */
  #out(): OutOrder[] {
    return [...this.#orders.values()].filter(({ lostAt }) => lostAt === undefined);
  }

  get anyOut(): boolean {
    return this.#out().length > 0;
  }

  /** Whether this entry, or deal, may be that of any of those. `ticket`: the position's, if it has one. */
  isOfOneOut(entry: Listed, ticket: number): boolean {
    return this.#out().some((order) => this.#mayBeOf(order, entry, ticket));
  }

  /** Keeps in mind which of these may belong to an order whose answer is still on its way. */
  see(entries: readonly Entry[]): void {
    const out = this.#out();
    for (const entry of entries) {
      if (!this.#seen.has(entry.ticket)) this.#seen.set(entry.ticket, this.#left);
      if ("time_setup" in entry && out.some((order) => isLike(order, entry))) this.#early.set(entry.ticket, entry);
    }
  }

  get early(): PendingOrder[] {
    return [...this.#early.values()];
  }
}
