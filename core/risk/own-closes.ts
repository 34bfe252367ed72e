import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { OrderFate } from "../../shared/result.ts";
import { wasAskedFor } from "../analysis/deals.ts";
import { NOISE } from "../analysis/round.ts";
import type { EaEvent, Position, TradeReply, TradeRequest } from "../bridge/records.ts";
import { byAi, lastingName, OWNER, sourceOf, theCall } from "../call/call.ts";
import type { LostClose } from "../store/lost-orders.ts";
import { senderName } from "./also-sent.ts";
import type { StoredPreview } from "./open-previews.ts";
import type { AskedPart } from "./previews/prepared.ts";

/** How long after the request a deal may be told: positions go on closing after its answer, or once that was lost. */
const LATE_MS = 10_000;

/** Within this time two AIs may be told the same, and one that had no answer asks again. */
const RECENT_MS = 10 * 60_000;

/** The positions that a request is to close. */
export function closing(request: TradeRequest): number[] {
  if (request.action === "close_many") return request.tickets.split(",").map(Number);
  return request.action === "close" ? [request.ticket] : [];
}

/** Of a close of several: those that a stop, or their user in MT5, had closed before. */
export const closedBefore = ({ skipped }: TradeReply): number[] =>
  Array.isArray(skipped) ? skipped.flatMap(({ ticket, reason }) => (reason === "gone" ? ticket : [])) : [];

/** Whether an event tells of a close that somebody has asked for, but not here. */
export const isCloseOfOthers = ({ event, entry, reason, closed_here }: EaEvent): boolean =>
  event === "deal" && entry !== "IN" && !closed_here && wasAskedFor({ reason: String(reason) });

/** Whether it leaves something of the position that was previewed. */
export const isPart = ({ volume }: { volume?: number }, held?: Pick<Position, "volume">): boolean =>
  volume !== undefined && held !== undefined && volume < held.volume - NOISE;

/** The lots that a position was to close, with what it held before. */
type ClosedLots = Omit<LostClose, "token">;

/** A close of a part of its position. */
interface PartClose extends ClosedLots {
  /** Who prepared it, as `senderText` knows them. */
  by: string;
  /** When its answer came, or was given up. */
  endedAt?: number;
  isLost?: boolean;
}

/** A close of everything by an AI. */
interface CloseOfAll {
  at: number;
  /** What was open then. */
  open: readonly number[];
  /** It is still being sent. */
  isOut: boolean;
}

/** A close that has left. */
interface AskedClose {
  token: string;
  symbols: readonly string[];
  at: number;
  /** As the event of its deal names them. */
  sender: { ai: string } | { by_user: true } | undefined;
  reply?: TradeReply;
}

/** The positions that this program has just asked to close: a deal tells only that some expert has done it. */
export class OwnCloses {
  /** By ticket, the earliest first: two AIs may close one at the same time. */
  readonly #asked = new Map<number, readonly AskedClose[]>();
  /** By their tokens, those of which no answer came. */
  readonly #lost = new Map<string, ClosedLots>();
  /** By their tokens, those that were sent. */
  readonly #parts = new Map<string, PartClose>();
  /** By an AI (`lastingName`), its last close of everything of which it has heard no end. */
  readonly #all = new Map<string, CloseOfAll>();

  note({ token, request, held, by, symbol, symbols = [symbol] }: StoredPreview, now: number): void {
    this.#keepAsked(({ at }) => now - at <= LATE_MS);
    // The program carries out what a desk's AI has planned.
    const ai = lastingName(by) ?? sourceOf({ ...theCall(), by });
    const sender = ai ? { ai } : by.kind === "owner" ? { by_user: true as const } : undefined;
    const asked: AskedClose = { token, symbols, at: now, sender };
    for (const ticket of closing(request)) this.#asked.set(ticket, [...(this.#asked.get(ticket) ?? []), asked]);
    if (request.action !== "close" || !held || !request.volume || !isPart(request, held)) return;
    this.#parts.set(token, { by: senderName(by), ticket: request.ticket, volume: request.volume, held: held.volume });
  }

  #keepAsked(isKept: (asked: AskedClose) => boolean): void {
    for (const [ticket, all] of this.#asked) {
      const kept = all.filter(isKept);
      if (kept.length > 0) this.#asked.set(ticket, kept);
      else this.#asked.delete(ticket);
    }
  }

  /** The tokens of the closes of this position that have left a moment ago. */
  justAsked(ticket: number, now: number): string[] {
    return (this.#asked.get(ticket) ?? []).flatMap(({ token, at }) => (now - at <= LATE_MS ? token : []));
  }

  /** The terminal has answered the request with this token, with a `reply` unless it was refused. */
  answered(token: string, reply?: TradeReply): void {
    if (!reply) this.#keepAsked((asked) => asked.token !== token);
    for (const asked of [...this.#asked.values()].flat()) if (asked.token === token) asked.reply = reply;
  }

  /** Its caller hears what became of it. */
  end({ token, request, held }: StoredPreview, fate: OrderFate, now: number): void {
    const part = this.#parts.get(token);
    if (fate === "refused") this.#parts.delete(token);
    else if (part) Object.assign(part, { endedAt: now, isLost: fate === "unknown" });
    if (fate !== "unknown" || request.action !== "close" || !held) return;
    this.#lost.set(token, { ticket: request.ticket, volume: request.volume ?? held.volume, held: held.volume });
  }

  /** Its answer was lost, and by now it is known that it closed nothing. */
  undone(token: string): void {
    this.#parts.delete(token);
    this.#lost.delete(token);
  }

  /**
   * This AI closes all that is `open`. It may give up on that, and ask again before it is through. Answers what to call then:
   * whether it knows by the answer that all is closed, or doesn't know what became of it, or that nothing was sent.
   */
  beginAll(ai: string, open: readonly number[], now: number): (end: "heard" | "missed" | "unsent", at: number) => void {
    const before = this.#all.get(ai);
    const all: CloseOfAll = { at: now, open, isOut: true };
    this.#all.set(ai, all);
    return (end, at) => {
      Object.assign(all, { at, isOut: false });
      if (end === "heard") this.#all.delete(ai);
      if (end !== "unsent" || this.#all.get(ai) !== all) return;
      if (before) this.#all.set(ai, before);
      else this.#all.delete(ai);
    };
  }

  /** The last time that this AI has closed everything, if it has had no answer since. */
  missedAll(ai: string, now: number): Readonly<CloseOfAll> | undefined {
    const all = this.#all.get(ai);
    return all && (all.isOut || now - all.at < RECENT_MS) ? all : undefined;
  }

  /** For a start: these answers were lost with the program, or before its end. */
  recover(lost: readonly LostClose[]): void {
    for (const { token, ...close } of lost) this.#lost.set(token, close);
  }

  /** Whether a close of this position has just left, or one of a part of it since the program's start. */
  hasAsked(ticket: number): boolean {
    return this.#asked.has(ticket) || [...this.#parts.values()].some((part) => part.ticket === ticket);
  }

  /**
   * The last close of a part of this position whose answer had not come by then. Closing so many lots may be the same once
   * more; whoever closes all that it held before means all of it. `lateMs`: for how long a lost one may still be carried out.
   */
  unanswered({ ticket, volume, since }: AskedPart, lateMs = 0): ClosedLots | undefined {
    const part = [...this.#parts.values()].findLast(
      ({ endedAt = Number.POSITIVE_INFINITY, isLost, ...one }) =>
        one.ticket === ticket && volume < one.held - NOISE && endedAt + (isLost ? lateMs : 0) >= since,
    );
    return part && { ticket, volume: part.volume, held: part.held };
  }

  /** The last close of this position of which no answer came. */
  lastLost(ticket: number): LostClose | undefined {
    const last = [...this.#lost].findLast(([, lost]) => lost.ticket === ticket);
    return last && { token: last[0], ...last[1] };
  }

  /**
   * Whoever closes a part once more, since no answer came, closes twice as much. `isThrough`: whether the `lost` close has
   * closed something, if that is known. `part`: what is asked for, if not all.
   */
  lostWarnings(
    { ticket, volume: left }: Pick<Position, "ticket" | "volume">,
    lost?: LostClose,
    isThrough?: boolean,
    part?: AskedPart,
  ): Reason[] {
    const { volume = 0, held = 0 } = lost ?? {};
    const isUnsure = lost !== undefined && isThrough === undefined;
    const out = isUnsure ? { ticket, volume, held } : part && this.unanswered(part, isThrough ? 0 : LATE_MS);
    return [
      ...(isThrough ? [because("close_went_through", { ticket, volume, held, left })] : []),
      ...(out ? [because("close_still_out", { ...out })] : []),
    ];
  }

  /**
   * Half of what is left is a quarter: whoever closes a part hears of those that were just closed. An AI hears of its own as
   * well, since its user may have sent that in the slip before they answered it. `outside`: the lots that were closed elsewhere.
   * `isWhole`: all that is left is to close, so only what its user has kept by closing a part themselves matters.
   */
  justClosedWarnings(
    { ticket, volume: left }: Pick<Position, "ticket" | "volume">,
    now: number,
    outside: number,
    isWhole = false,
  ): Reason[] {
    const own = byAi() ? undefined : senderName(theCall().by);
    const closed = [...this.#parts.values()]
      .filter((one) => one.ticket === ticket && one.by !== own && !one.isLost)
      .filter(({ by }) => !isWhole || by === senderName(OWNER))
      .filter(({ endedAt }) => endedAt !== undefined && now - endedAt < RECENT_MS)
      .map(({ by, volume }) => ({ by, volume }));
    if (outside > 0) closed.push({ by: senderName("mt5"), volume: outside });
    return closed.length > 0 ? [because("part_just_closed", { ticket, closed, left })] : [];
  }

  /**
   * The event, with `closed_here` if it is the deal of such a close, and the AI that had prepared that, whoever sent it, or
   * `by_user`. On a netting account the deals of a position that was turned round don't name it by its ticket, but its symbol
   * has no other.
   */
  marked(event: EaEvent, now: number, isNetting = false): EaEvent {
    if (event.event !== "deal" || event.reason !== "EXPERT" || event.entry === "IN") return event;
    const ofSymbol = () =>
      [...this.#asked.values()].flat().filter(({ symbols }) => symbols.includes(String(event.symbol)));
    const own = isNetting ? ofSymbol() : (this.#asked.get(Number(event.position_id)) ?? []);
    const all = own.filter(({ at }) => now - at <= LATE_MS);
    // A deal may be told before the answer to its close, and the terminal carries them out one after the other.
    const asked = all.find(({ reply }) => reply?.deal === event.deal) ?? all.find(({ reply }) => !reply) ?? all.at(-1);
    return asked ? { ...event, closed_here: true, ...asked.sender } : event;
  }
}
