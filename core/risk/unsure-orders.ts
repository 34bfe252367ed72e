import type { OpenRequest, PendingOrder, Position } from "../bridge/records.ts";

/** How long a broker that has timed out may still carry an order out. */
export const LATE_MS = 10_000;

export interface OutOrder extends Pick<OpenRequest, "symbol" | "side" | "comment"> {
  /** Its preview's. */
  token: string;
  /** Absent while its answer may still come. */
  lostAt?: number;
  /** When it left, if that was long before: the program may have been closed since. */
  leftAt?: number;
  /** Its user knows that it may have gone through. */
  isTold?: boolean;
}

type Entry = Position | PendingOrder;

const isLike = ({ symbol, side, comment }: OutOrder, entry: Entry): boolean =>
  entry.symbol === symbol && entry.comment === comment && entry.type.startsWith(side);

/**
 * New orders whose answer was lost, until it is known what became of them: an entry that wasn't there before shows that
 * one has arrived, and a terminal that lists none for long enough that it hasn't.
 */
export class UnsureOrders {
  readonly #out = new Set<OutOrder>();
  /** The waiting orders that were listed before their answers came: they may be gone by the time these are given up. */
  readonly #early = new Map<number, PendingOrder>();
  /** The tickets of the program's entries that are accounted for. */
  readonly #known = new Set<number>();
  /** Those that were found at the broker, by their tickets, until their user has surely read of it. */
  readonly #arrived = new Map<number, OutOrder>();
  /** Those that were filled and had closed again by the time somebody looked, by their positions' tickets. */
  readonly #closed = new Map<number, OutOrder>();
  /** By AI: those of them beside which it has sent another order. Their user may still not know. */
  readonly #readBy = new Map<string, readonly number[]>();
  /** Those that no list has shown for long: only the history can still tell of them. */
  readonly #unseen = new Set<OutOrder>();
  /** Those that neither a list nor the history has shown. */
  readonly #absent = new Set<OutOrder>();
  readonly #told = new Set<number>();
  /** Those of which the program has told their user by itself. An AI that is to send them once more knows nothing of that. */
  readonly #announced = new Set<number>();
  /** The tokens of what a kill cut short, once their user has been told that it may have gone through. */
  readonly #toldCut = new Set<string>();
  readonly #keepTold: (tokens: readonly string[], tickets: readonly number[]) => void;

  /** `keepTold` keeps for the program's next start of which orders their user knows. */
  constructor(keepTold: (tokens: readonly string[], tickets: readonly number[]) => void = () => {}) {
    this.#keepTold = keepTold;
  }

  get any(): boolean {
    return [...this.#out].some(({ lostAt }) => lostAt !== undefined);
  }

  /** Whether an order of the same symbol and side may still arrive. */
  hasLike({ symbol, side }: OpenRequest): boolean {
    return [...this.#out].some((order) => !order.isTold && order.symbol === symbol && order.side === side);
  }

  /** The lost ones of the same symbol and side of which their user hasn't been told. */
  lostLike({ symbol, side }: Pick<OpenRequest, "symbol" | "side">): OutOrder[] {
    return [...this.#out].filter(
      (order) => order.lostAt !== undefined && !order.isTold && order.symbol === symbol && order.side === side,
    );
  }

  /** Whether one of the same symbol and side may still arrive, or was lost since then and has arrived, unread by its user. */
  hasNews(like: Pick<OpenRequest, "symbol" | "side">, since = Number.POSITIVE_INFINITY): boolean {
    const isNew = ([ticket, { symbol, side, lostAt = 0 }]: [number, OutOrder]) =>
      symbol === like.symbol && side === like.side && lostAt >= since && this.#isNews(ticket, "");
    return this.lostLike(like).length > 0 || [...this.#arrived].some(isNew);
  }

  /** The lost ones of the same symbol and side that no list has shown yet, the latest first, as in `see`. */
  unseenLike(like: Pick<OpenRequest, "symbol" | "side">): OutOrder[] {
    const late = [...this.#unseen].filter(({ symbol, side }) => symbol === like.symbol && side === like.side);
    return [...late, ...this.lostLike(like)].reverse();
  }

  knownTickets(): number[] {
    return [...this.#known];
  }

  /**
   * The history was searched for an unseen order; with the ticket of its position if that was there, and has closed. `ticket`:
   * it was found by then, here or as an order that was cancelled since.
   */
  looked(order: OutOrder, closed?: number, ticket = closed): void {
    const isLate = this.#unseen.delete(order);
    const owner = ticket && (this.#arrived.get(ticket) ?? this.#closed.get(ticket));
    if (ticket !== undefined && (!owner || owner === order)) {
      this.end(order, ticket);
      (closed === undefined ? this.#arrived : this.#closed).set(ticket, order);
    } else if (isLate) this.#absent.add(order);
  }

  /** The tickets of those of the same symbol and side that were filled and have closed since, and are news to this AI. */
  closedLike({ symbol, side }: Pick<OpenRequest, "symbol" | "side">, ai = ""): number[] {
    const read = this.#readBy.get(ai) ?? [];
    return [...this.#closed].flatMap(([ticket, order]) =>
      order.symbol === symbol && order.side === side && this.#isNews(ticket, ai) && !read.includes(ticket)
        ? ticket
        : [],
    );
  }

  #isNews(ticket: number, ai: string): boolean {
    return !this.#told.has(ticket) && (ai !== "" || !this.#announced.has(ticket));
  }

  /** This AI sends an order of which the preview told it of these. */
  readBy(ai: string, tickets: readonly number[]): void {
    const closed = tickets.filter((ticket) => this.#closed.has(ticket));
    this.#readBy.set(ai, [...(this.#readBy.get(ai) ?? []), ...closed]);
  }

  /**
   * How many of the same symbol and side surely never arrived, once none of them may still arrive. `others`: they aren't the
   * latest ones that were lost, or may not be.
   */
  absentLike(like: Pick<OpenRequest, "symbol" | "side">): { count: number; others: boolean } {
    const isSuch = ({ symbol, side }: OutOrder) => symbol === like.symbol && side === like.side;
    const absent = this.lostLike(like).length > 0 ? [] : [...this.#absent].filter(isSuch);
    const since = Math.min(...absent.map(({ lostAt = 0 }) => lostAt));
    const found = [...this.#arrived.values(), ...this.#closed.values()].filter(isSuch);
    return { count: absent.length, others: found.some(({ lostAt = 0 }) => lostAt >= since) };
  }

  /** The tickets of those of the same symbol and side that did arrive and are still among these entries. */
  arrivedLike(
    { symbol, side }: Pick<OpenRequest, "symbol" | "side">,
    entries: readonly { ticket: number }[],
    ai = "",
  ): number[] {
    return entries.flatMap(({ ticket }) => {
      const order = this.#isNews(ticket, ai) ? this.#arrived.get(ticket) : undefined;
      return order?.symbol === symbol && order.side === side ? ticket : [];
    });
  }

  /** Their user knows that these have arrived. */
  told(tickets: readonly number[], known = this.#told): void {
    if (tickets.length === 0) return;
    for (const ticket of tickets) known.add(ticket);
    const tokens = this.tokensOf(tickets);
    for (const token of tokens) this.#toldCut.add(token);
    this.#keepTold(tokens, tickets);
  }

  /** As `told`, but an AI's next order like them is asked about all the same. */
  announced(tickets: readonly number[]): void {
    this.told(tickets, this.#announced);
  }

  /** Of those that were found with these tickets. */
  tokensOf(tickets: readonly number[]): string[] {
    return tickets.flatMap((ticket) => (this.#arrived.get(ticket) ?? this.#closed.get(ticket))?.token ?? []);
  }

  isToldCut(token: string): boolean {
    return this.#toldCut.has(token);
  }

  /** Their user knows that these may have gone through, and isn't asked about them again. */
  toldLost(orders: readonly OutOrder[], cut: readonly string[] = []): void {
    const tokens = [...orders.map(({ token }) => token), ...cut];
    if (tokens.length === 0) return;
    for (const order of orders) order.isTold = true;
    for (const token of tokens) this.#toldCut.add(token);
    this.#keepTold(tokens, []);
  }

  /** Their user has looked at the broker what became of all that were lost. */
  checked(): void {
    this.toldLost([...this.#out].filter(({ lostAt }) => lostAt !== undefined));
    this.told([...this.#arrived.keys(), ...this.#closed.keys()]);
    this.#unseen.clear();
    this.#absent.clear();
  }

  /** To be called before the order leaves: it may be seen at the broker before its answer comes. */
  leave({ token, symbol, side, comment }: OutOrder): OutOrder {
    for (const earlier of this.#absent) {
      if (earlier.symbol === symbol && earlier.side === side) this.#absent.delete(earlier);
    }
    const order = { token, symbol, side, comment };
    this.#out.add(order);
    return order;
  }

  /** No answer came. Which of those alike arrives can't be told: their user hears anew of what becomes of each. */
  lose(order: OutOrder, now: number): void {
    order.lostAt = now;
    for (const one of this.#out) {
      if (one.symbol === order.symbol && one.side === order.side && one.comment === order.comment) one.isTold = false;
    }
  }

  /**
   * For a start: these answers were lost with the program, or before its end; with the tickets of those that were found since.
   * `tickets` are the orders that are accounted for: their entries may look like a lost one's. `told`: the lost ones of which
   * their user knows, with the tickets of those that were found.
   */
  recover(
    lost: readonly (OutOrder & { ticket?: number | null })[],
    tickets: readonly number[],
    told: ReadonlyMap<string, number | null>,
    now: number,
  ): void {
    for (const { ticket: found, ...order } of lost) {
      const ticket = found ?? told.get(order.token);
      // It may have been cancelled or closed since, so that no list shows it.
      if (ticket) {
        this.#arrived.set(ticket, { ...order, lostAt: now });
        if (told.has(order.token)) this.#told.add(ticket);
        continue;
      }
      Object.assign(this.leave(order), { lostAt: now, leftAt: order.leftAt, isTold: told.has(order.token) });
    }
    for (const ticket of [...tickets, ...told.values()]) if (ticket) this.#known.add(ticket);
  }

  /** Whether this entry is that of the order with this token, whose answer is still on its way. */
  isOut(token: string, entry: Entry): boolean {
    if (this.#known.has(entry.ticket)) return false;
    return [...this.#out].some((order) => order.token === token && isLike(order, entry));
  }

  end(order: OutOrder, ticket?: unknown): void {
    this.#out.delete(order);
    if (typeof ticket !== "number") return;
    this.#known.add(ticket);
    this.#early.delete(ticket);
  }

  get early(): PendingOrder[] {
    return [...this.#early.values()];
  }

  /**
   * Looks for the unsure orders among the program's entries. Where more alike were lost than have come, these count as the
   * latest: of those their user has surely not read yet.
   */
  see(entries: readonly Entry[]): void {
    // One that was filled between two readings stands on both lists.
    const each = new Map(entries.map((entry) => [entry.ticket, entry]));
    const unknown = [...each.values()].filter(({ ticket }) => !this.#known.has(ticket));
    for (const [i, entry] of unknown.entries()) {
      const { ticket } = entry;
      const alike = [...this.#out].filter((order) => isLike(order, entry));
      // The entry may belong to an order whose answer is still on its way.
      if (alike.some(({ lostAt }) => lostAt === undefined)) {
        if ("time_setup" in entry) this.#early.set(ticket, entry);
        continue;
      }
      if (alike.length > 0) {
        const come = unknown.slice(i).filter((other) => isLike(alike[0], other)).length;
        const order = alike[Math.max(0, alike.length - come)];
        this.#out.delete(order);
        this.#arrived.set(ticket, order);
        if (order.isTold) this.#told.add(ticket);
      }
      this.#known.add(ticket);
    }
  }

  /** As `see`; answers how many may still come. */
  missing(entries: readonly Entry[], now: number, isLinked: boolean): number {
    this.see(entries);
    const lost = [...this.#out].filter(({ lostAt }) => lostAt !== undefined);
    const late = lost.filter(({ lostAt = now }) => isLinked && now - lostAt > LATE_MS);
    for (const order of late) {
      this.#out.delete(order);
      if (!order.isTold) this.#unseen.add(order);
    }
    return lost.length - late.length;
  }
}
