import { errorText } from "../../shared/error-text.ts";
import type { OpenRequest } from "../bridge/records.ts";
import { type Caller, callerNamed, callIfAny, lastingName, theCall } from "../call/call.ts";
import type { AuditLog } from "../store/audit.ts";
import type { DeclinedDeed } from "../store/declined-deeds.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import { goesAtOnce, previewsOf, requestsOf, ticketsOf } from "./turns.ts";

/** Whoever asks for the same later than this has thought of it anew. */
const REMEMBERED_MS = 10 * 60_000;

/** What an AI wants to do, as far as a no is about it. */
export interface Deed {
  symbols: readonly string[];
  /** It opens something, or leaves an entry with more to lose. */
  risky: boolean;
}

/** Without a symbol it may be any. */
export const opening = (symbol = ""): Deed => ({ symbols: [symbol], risky: true });

const TASK = "(task)";

/** New work that it leaves to others. A no to that alone is about no symbol: its own orders stay free. */
export const LEAVING: Deed = { symbols: [TASK], risky: true };

export const doneBy = (confirmed: StoredPreview | Bundle): Deed => ({
  symbols: [...new Set(previewsOf(confirmed).flatMap(({ symbol, symbols = [symbol] }) => symbols))],
  risky: !goesAtOnce(confirmed),
});

/** Whether the present work is done by its user's own press, or by an AI's for which they were asked. */
export function isUsersYes(): boolean {
  // Whatever stops a sending must do so outside of any call, too.
  const by = callIfAny()?.by;
  return by?.kind === "owner" || (by?.kind === "ai" && by.click?.asked === true);
}

/** A waiting order that its user has deleted, here or in MT5. */
interface DeletedOrder {
  ticket: number;
  order: OpenRequest;
  at: number;
  /** The AIs that know of it: the one that had asked for the order, and the one that had it deleted. */
  known: readonly (string | undefined)[];
}

/** Brokers append something to the name: XAUUSDm and XAUUSD.c are one to whoever says no. */
const plain = (symbol: string): string => /^[A-Z\d]{3,}/.exec(symbol)?.[0] ?? symbol;

function isLike(one: string, other: string): boolean {
  if (one === TASK || other === TASK) return one === other;
  const [a, b] = [plain(one), plain(other)];
  return a.startsWith(b) || b.startsWith(a);
}

/**
 * What users have lately declined to their AIs. A no is about a symbol, on whichever account: there are too many ways to the
 * same end. After one to what risks more, whatever risks no more stays free, so that closing never waits; after any other
 * one nothing is.
 */
export class Declined {
  readonly #guard: Pick<TradeGuard, "audit" | "opts" | "now">;
  #deleted: readonly DeletedOrder[] = [];

  constructor(guard: Pick<TradeGuard, "audit" | "opts" | "now">) {
    this.#guard = guard;
  }

  add(by: Caller, { symbols, risky }: Deed): void {
    const [ai, at] = [lastingName(by), this.#guard.now()];
    if (!ai) return;
    for (const symbol of symbols) this.#try(({ declined }) => declined.keep({ ai, symbol, risky, at }));
  }

  /**
   * What was being sent in several steps ends, as `by` has asked for. Where that was by its user's yes, no AI is to go on with
   * the rest at once.
   */
  addEnded(rest: readonly (StoredPreview | Bundle)[], by: Caller): void {
    if (!isUsersYes()) return;
    const others = rest.filter((one) => by.kind === "owner" || lastingName(one.by) !== lastingName(by));
    for (const preview of others) this.add(preview.by, doneBy(preview));
  }

  /** They have said yes to the very same after all. */
  takeBack(by: Caller, { symbols, risky }: Deed): void {
    const ai = lastingName(by) ?? "";
    for (const symbol of symbols) this.#try(({ declined }) => declined.drop({ ai, symbol, risky }));
  }

  /** Its user has had cancelled what waits at the broker: no AI that had asked for it is to send it anew at once. */
  addCancelled(preview: StoredPreview | Bundle): void {
    const tickets = requestsOf(preview).flatMap((request) => (request.action === "cancel" ? ticketsOf(request) : []));
    // Whoever has cancelled its own wants another one instead.
    this.addDeleted(tickets, lastingName(preview.by));
  }

  /** The same for orders that its user has deleted in MT5. `except`: the AI that had it done. */
  addDeleted(tickets: readonly number[], except?: string): void {
    if (tickets.length === 0) return;
    this.#try((audit) => {
      const at = this.#guard.now();
      const deleted = new Map<number, DeletedOrder>();
      for (const ticket of tickets) {
        for (const { source, client, request } of audit.askedByAi(this.#guard.opts.accountKey ?? "", [ticket])) {
          const by = callerNamed(source, client);
          if (lastingName(by) !== except) this.add(by, opening(request.symbol));
          deleted.set(ticket, { ticket, order: request, at, known: [lastingName(by), except] });
        }
      }
      this.#deleted = [...this.#deleted.filter((one) => at - one.at < REMEMBERED_MS), ...deleted.values()];
    });
  }

  /** What its user has lately deleted on this side of what other AIs than the present one had asked for. */
  deletedOfOthers({ symbol, side }: Pick<OpenRequest, "symbol" | "side">): readonly DeletedOrder[] {
    const [who, now] = [lastingName(), this.#guard.now()];
    return this.#deleted.filter(
      ({ order, at, known }) =>
        order.symbol === symbol && order.side === side && now - at < REMEMBERED_MS && !known.includes(who),
    );
  }

  /**
   * When its user has last declined to the present caller what holds this back. What they have said yes to as it stands is
   * free, and so is what was arranged before.
   */
  last(deed: Deed): number | undefined {
    const { by, arranged, agreed } = theCall();
    if (by.kind !== "ai" || arranged || agreed || by.click?.asked) return undefined;
    const [who, now] = [lastingName(by), this.#guard.now()];
    const holds = ({ ai, symbol, risky, at }: DeclinedDeed) =>
      ai === who &&
      now - at < REMEMBERED_MS &&
      (deed.risky || !risky) &&
      deed.symbols.some((one) => isLike(one, symbol));
    let last: number | undefined;
    this.#try(({ declined }) => {
      last = declined.all(now).findLast(holds)?.at;
    });
    return last;
  }

  #try(work: (audit: AuditLog) => void): void {
    const { audit, opts } = this.#guard;
    try {
      work(audit);
    } catch (error) {
      opts.log?.("what was declined to an AI could not be kept or read:", errorText(error));
    }
  }
}
