import { isDeepStrictEqual } from "node:util";
import type { SentOrder } from "../../shared/orders.ts";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { PendingOrder, Position, TradeRequest } from "../bridge/records.ts";
import { withTickets } from "../broker/renumbered-positions.ts";
import { type Call, type Caller, lastingName, type Press } from "../call/call.ts";
import { isSame } from "../call/may.ts";
import { newOrderOf, type Sender, senderName, withSent } from "./also-sent.ts";
import type { AutoRule } from "./auto-stops.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { BracketSending } from "./bundles/end-sending.ts";
import type { Costly } from "./costly.ts";
import type { AskedPart, Held, HeldEach, OrderChange, WaitingOrder } from "./previews/prepared.ts";
import type { Holding } from "./stop-out.ts";
import { previewsOf } from "./turns.ts";
import type { LotSizes } from "./volume.ts";

/** For so long the no to a slip that has stood there since still counts. */
const DAY_MS = 24 * 60 * 60_000;

/** What can be confirmed with a token. */
export interface Confirmable {
  token: string;
  /** What it does, as its preview tells it. */
  order: string;
  /** Who prepared it. */
  by: Caller;
  /** In which call. */
  madeIn: Call["begun"];
  /** The AI's press in the window that has set this off. */
  press?: Press;
  /**
   * Its answer has told an AI that its user had just declined something like it: when. `seen`: for how long its slip had stood in
   * sight when that was last told, and when that was.
   */
  toldNo?: { at: number; seen?: { ms: number; at: number } };
  /** Seconds from the preview on. */
  standsFor: number;
  expiresAt: number;
  account: string | undefined;
  /** The guard's era when the checks had passed. */
  era: number;
  /** "*" for positions of several symbols; empty for a bundle of several. */
  symbol: string;
  /** Set when the user declined it. It is kept, so that whoever confirms it is told why the rest isn't sent. */
  declined?: Reason;
  /** Its user pressed before they could read its slip: until they answer that, no AI sends it. */
  onlyUserSends?: boolean;
  /** The mode in which it was sent to the terminal. For a bundle it is set before the first step. */
  left?: ExecutionMode;
  /** Its yes is there, but others go first. */
  awaitsTurn?: boolean;
  /**
   * For a new order: those that have gone out since on its account and symbol, and wherever the same AI has sent one. For its
   * user's, also those like it that AIs had just sent.
   */
  alsoSent?: readonly SentOrder[];
  /** The entries beside which its AI wants this one, or was told that it would come. */
  beside?: readonly string[];
  /** What its AI has prepared for the same position or order since, and hasn't been told of yet: that may be meant instead. */
  corrected?: Pick<Confirmable, "token" | "order">;
  /** For a new order: the open positions that it goes against, as its reader was told. */
  against?: readonly Pick<Holding, "ticket" | "side" | "volume">[];
  /** For a new order: the positions like it that others had just closed, as its reader was told. */
  reopened?: readonly number[];
  /** For what closes: the profit that its preview told, and when. */
  gain?: { result: number; at: number };
}

export interface StoredPreview extends Confirmable {
  request: TradeRequest;
  /** For a close of several positions. */
  symbols?: readonly string[];
  /** The price at which a market order would have been filled. */
  entry?: number;
  /** For a market order that its user sends: the price that they saw. */
  clicked?: number;
  /** For a market order that a desk has planned: the worst price at which it is to enter. */
  worst?: number;
  /** It is the one at which its lots lose as much as was to be risked. */
  byRisk?: boolean;
  /** For a change: what the entry had. */
  seen?: OrderChange;
  /** For a change of a position: what still waited of its order right before. */
  rest?: PendingOrder;
  /** For a change of a position, or its automatic stop: what its preview told of it; none where nobody has read that. */
  opened?: Pick<Position, "type" | "price_open">;
  /** For an automatic stop: the rule that the position had; none if that wasn't to be read. */
  ruled?: AutoRule;
  /** For a change: the entry would have more to lose. */
  raisesRisk?: boolean;
  /** For a change of a stop: that an automatic rule moves it back. */
  goesBack?: Reason;
  /** One of the changes of a whole grid. */
  ofGrid?: boolean;
  /** For a new order: the entry with several targets that it is a part of. */
  bracket?: string;
  /** For a new order that nobody reads of before it is sent: the lots that enter with it, at the same stop. */
  unread?: number;
  /** And without a stop: where its idea is over. */
  wrongAt?: number;
  /** And what surely costs its owner. */
  costly?: Costly;
  /** And what an AI's adds to: its answer tells that. */
  addedTo?: readonly Reason[];
  /** Set for a quick order: after this time it is not sent any more, however long it was held up. */
  leavesBy?: number;
  held?: Held;
  heldEach?: HeldEach;
  /** For a close of gains alone: the positions that had one. */
  gains?: readonly number[];
  waited?: WaitingOrder;
  part?: AskedPart;
  /** For the close of one position: the lots that its symbol takes. */
  lots?: LotSizes;
  /** It closes all that is open: of a grid that is being sent, the rest stays unsent. */
  ofAll?: boolean;
  /** For a close of several: the entries with several targets that were being sent, and of which it closes all that had come. */
  brackets?: readonly BracketSending[];
  /** The tokens of the earlier orders whose answers were lost, and of which its reader was told. */
  earlier?: readonly string[];
  /** The margin level that it leaves, where its reader was warned of that. */
  marginLevel?: number;
  /** Those of them that have closed again. */
  closed?: readonly string[];
}

/**
 * What would be done twice if it was sent twice: a new order, a grid, or closing a part of a position. Two that are the same
 * differ at most in what each of them gets anew.
 */
function addsUp(preview: StoredPreview | Bundle): object | undefined {
  if ("legs" in preview) return preview.kind === "grid" ? preview.asked : undefined;
  const { request, held } = preview;
  if (request.action === "open") return { ...request, expiration: undefined, magic: undefined };
  const isPart = request.action === "close" && held && request.volume !== undefined && request.volume < held.volume;
  return isPart ? request : undefined;
}

const spent = (reason: Reason) => new Refusal([reason], { spent: true });

/** The previews of one account that wait for their confirmation, by their tokens. */
export class OpenPreviews {
  #era = 0;
  /** The first era of the mode that holds now. */
  #modeSince = 0;
  readonly #open = new Map<string, StoredPreview | Bundle>();
  /** Being confirmed: their tokens are spent, but the user's no can still stop what hasn't left. */
  readonly #underWay = new Map<string, StoredPreview | Bundle>();
  /** The tokens whose orders were really sent, or may have been; with the ticket of a single one that was. */
  readonly #sent = new Map<string, number | undefined>();
  /** What the user has declined stays declined, whatever has dropped the previews since. */
  readonly #declined = new Map<string, Reason>();
  /** Those of AIs that were dropped: a slip may still ask about one, and its user's no to that counts. */
  readonly #past = new Map<string, StoredPreview | Bundle>();
  /** Why each of the others was dropped. */
  readonly #dropped = new Map<string, "mode_changed" | "limits_changed_since">();

  /** Grows whenever all previews are dropped; what was begun in an older era, and hasn't begun to leave, is over. */
  get era(): number {
    return this.#era;
  }

  has(token: string): boolean {
    return this.#open.has(token);
  }

  /** Whether an order with this token was sent, or may be any moment. */
  wasConfirmed(token: string): boolean {
    return this.#underWay.has(token) || this.#sent.has(token);
  }

  isUnderWay(token: string): boolean {
    return this.#underWay.has(token);
  }

  /** Whether it is known what became of a token that isn't open any more. */
  remembers(token: string): boolean {
    const isKnown = this.#declined.has(token) || this.#past.has(token) || this.#dropped.has(token);
    return isKnown || this.wasConfirmed(token);
  }

  /** Why a token that isn't open confirms nothing. */
  gone(token: string): Refusal {
    const ticket = this.#sent.get(token);
    if (ticket) return spent(because("preview_sent", { ticket }));
    if (this.wasConfirmed(token)) return spent(because("preview_confirmed_before"));
    const declined = this.#declined.get(token) ?? this.#past.get(token)?.declined;
    if (declined) return spent(declined);
    return spent(because(this.#dropped.get(token) ?? "preview_spent"));
  }

  /** What is being sent in several steps, of which this is one. */
  wholeOf(preview: StoredPreview): Bundle | undefined {
    const isOf = (each: StoredPreview | Bundle): each is Bundle =>
      "legs" in each && each.legs.some((leg) => leg.preview === preview);
    return [...this.#underWay.values()].find(isOf);
  }

  /** Whether the mode is still the one of that era. What has begun to leave goes on under other limits, if it fits those. */
  isOfMode(era: number): boolean {
    return era >= this.#modeSince;
  }

  /** Why work that was begun in an older era sends nothing any more. */
  whyOver(era: number): Reason {
    return because(era < this.#modeSince ? "mode_changed" : "limits_changed_since");
  }

  /** Open, or just being confirmed. */
  find(token: string): StoredPreview | Bundle | undefined {
    return this.#underWay.get(token) ?? this.#open.get(token);
  }

  past(token: string): StoredPreview | Bundle | undefined {
    return this.#past.get(token);
  }

  keep(preview: StoredPreview | Bundle): void {
    this.#open.set(preview.token, preview);
  }

  /** Those of the same caller that still wait for a yes, and would do once more what this one does. */
  repeatedBy(preview: StoredPreview | Bundle): (StoredPreview | Bundle)[] {
    const what = addsUp(preview);
    if (!what) return [];
    const isLike = (other: StoredPreview | Bundle) => other !== preview && !other.declined && !other.awaitsTurn;
    return this.openOf(preview.by).filter((other) => isLike(other) && isDeepStrictEqual(addsUp(other), what));
  }

  openOf(by: Caller): (StoredPreview | Bundle)[] {
    return [...this.#open.values()].filter((preview) => isSame(preview.by, by));
  }

  /** A position that has another ticket from now on has it in what was prepared before, too. Its order keeps its own. */
  rename(of: (ticket: number) => number): void {
    const all = [...this.#open.values(), ...this.#underWay.values()];
    for (const preview of all.flatMap(previewsOf)) {
      const { request, heldEach, part } = preview;
      if (request.action === "cancel" || request.action === "modify_order") continue;
      if ("ticket" in request) request.ticket = of(request.ticket);
      if ("tickets" in request) request.tickets = withTickets(request.tickets, of);
      if (part) part.ticket = of(part.ticket);
      if (!heldEach) continue;
      preview.heldEach = { ...heldEach, of: new Map([...heldEach.of].map(([ticket, one]) => [of(ticket), one])) };
    }
  }

  /** Whether it was confirmed, and still waits for its turn or is being checked in it. */
  isComing({ token, awaitsTurn, left }: Confirmable): boolean {
    return awaitsTurn === true || (this.#underWay.has(token) && !left);
  }

  /** The single new orders among these. */
  queued(): StoredPreview[] {
    const isQueued = (each: StoredPreview | Bundle): each is StoredPreview =>
      this.isComing(each) && "request" in each && each.request.action === "open" && !each.bracket;
    return [...this.#underWay.values(), ...this.#open.values()].filter(isQueued);
  }

  /** What is being sent in several steps, or waits for its turn. */
  bundles(): Bundle[] {
    const waiting = [...this.#open.values()].filter(({ awaitsTurn }) => awaitsTurn);
    return [...this.#underWay.values(), ...waiting].flatMap((each) => ("legs" in each ? each : []));
  }

  /** The grids among these. */
  grids(): Bundle[] {
    return this.bundles().filter(({ kind }) => kind === "grid");
  }

  /** Those that were made after this one. */
  after(preview: StoredPreview | Bundle): (StoredPreview | Bundle)[] {
    const all = [...this.#open.values()];
    return all.slice(all.indexOf(preview) + 1);
  }

  /** Those for new orders and grids. */
  newOrders(): (StoredPreview | Bundle)[] {
    return [...this.#open.values()].filter(newOrderOf);
  }

  /**
   * Notes a new order that has gone out on those that still wait for an answer, and may be one too many by now. An AI that
   * corrects itself may have been wrong in the symbol as well. Answers those.
   */
  noteSent(by: Sender, order: SentOrder): Confirmable[] {
    const name = senderName(by);
    const isTheirs = (other: Confirmable) => lastingName(other.by) === name;
    const others = this.newOrders().filter(
      (other) => isTheirs(other) || (other.account === order.account && other.symbol === order.about.symbol),
    );
    for (const other of others) {
      const told = isTheirs(other) ? order : { ...order, by: name };
      other.alsoSent = withSent(other.alsoSent ?? [], told);
    }
    return others;
  }

  /** Drops the single previews that have run out. */
  sweep(now: number): void {
    for (const each of this.#open.values()) if ("request" in each && each.expiresAt < now) this.#drop(each);
    for (const [token, { expiresAt }] of this.#past) if (expiresAt < now - DAY_MS) this.#past.delete(token);
  }

  #drop(preview: StoredPreview | Bundle): void {
    this.#open.delete(preview.token);
    if (preview.by.kind === "ai") this.#past.set(preview.token, preview);
  }

  /** Spends the token of a single preview: whoever has the preview is the only one who can still confirm it. */
  take(token: string): StoredPreview {
    const preview = this.#open.get(token);
    if (!preview || !("request" in preview)) throw this.gone(token);
    this.#open.delete(token);
    return preview;
  }

  /** Spends a token on this one attempt, whatever comes of it. */
  async spend<T extends { result: { order?: number } }>(
    token: string,
    attempt: (preview: StoredPreview | Bundle) => Promise<T>,
  ): Promise<T> {
    const preview = this.#open.get(token);
    if (!preview) throw this.gone(token);
    this.#open.delete(token);
    this.#underWay.set(token, preview);
    let ticket: number | undefined;
    try {
      const answer = await attempt(preview);
      ticket = answer.result.order;
      return answer;
    } finally {
      if (preview.left === "LIVE") this.#sent.set(token, ticket);
      else if (preview.declined) this.#declined.set(token, preview.declined);
      this.#underWay.delete(token);
    }
  }

  /** For what goes in several steps without a preview of its own. */
  sending(token: string): void {
    this.#sent.set(token, undefined);
  }

  discard(tokens: Iterable<string>): void {
    for (const token of tokens) this.#open.delete(token);
  }

  /** Drops all previews; answers how many there were. */
  forget(modeChanged = false): number {
    const count = this.#open.size;
    for (const preview of this.#open.values()) {
      const { token, declined } = preview;
      if (declined) this.#declined.set(token, declined);
      else this.#dropped.set(token, modeChanged ? "mode_changed" : "limits_changed_since");
      this.#drop(preview);
    }
    this.#era += 1;
    if (modeChanged) this.#modeSince = this.#era;
    return count;
  }
}
