import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { type Caller, callerNamed, callIfAny, isAi, lastingName, OWNER, sourceOf, theCall } from "../call/call.ts";
import type { AuditLog } from "../store/audit.ts";
import type { DeclinedDeed, EndedWait } from "../store/late-notes.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import { goesAtOnce, previewsOf, requestsOf, ticketsOf } from "./turns.ts";

/** Whoever asks for the same later than this has thought of it anew. */
export const REMEMBERED_MS = 10 * 60_000;

/** What an AI wants to do, as far as a no is about it. `risky`: it opens something, or leaves an entry with more to lose. */
export interface Deed extends Omit<DeclinedDeed, "ai" | "symbol" | "at"> {
  symbols: readonly string[];
}

/** Without a symbol it may be any. */
export const opening = (symbol = ""): Deed => ({ symbols: [symbol], risky: true });

const TASK = "(task)";

/** New work that it leaves to others. A no to that alone is about no symbol: its own orders stay free. */
export const LEAVING: Deed = { symbols: [TASK], risky: true };

export function doneBy(confirmed: StoredPreview | Bundle): Deed {
  const symbols = [...new Set(previewsOf(confirmed).flatMap(({ symbol, symbols = [symbol] }) => symbols))];
  if (!goesAtOnce(confirmed)) return { symbols, risky: true };
  const requests = requestsOf(confirmed);
  const ends = requests.some(({ action }) => action === "cancel" || action.startsWith("close"));
  return { symbols, risky: false, does: ends ? "end" : "change", tickets: requests.flatMap(ticketsOf) };
}

/** Whether the present work is done by its user's own press, or by an AI's for which they were asked. */
export function isUsersYes(): boolean {
  // Whatever stops a sending must do so outside of any call, too.
  const by = callIfAny()?.by;
  return by?.kind === "owner" || (by?.kind === "ai" && by.click?.asked === true);
}

type EndedOrder = Pick<EndedWait, "id"> & Required<Pick<EndedWait, "order">>;

/** Brokers append something to the name: XAUUSDm and XAUUSD.c are one to whoever says no. */
const plain = (symbol: string): string => /^[A-Z\d]{3,}/.exec(symbol)?.[0] ?? symbol;

function isLike(one: string, other: string): boolean {
  if (one === TASK || other === TASK) return one === other;
  const [a, b] = [plain(one), plain(other)];
  return a.startsWith(b) || b.startsWith(a);
}

/** For a deed that risks no more. */
const isSameEnd = (no: Omit<Deed, "symbols">, { does, tickets = [] }: Deed): boolean =>
  !no.risky &&
  (no.does === undefined || no.does === does) &&
  (no.tickets === undefined || no.tickets.some((ticket) => tickets.includes(ticket)));

/**
 * What users have lately declined to their AIs. What risks more waits after any no on its symbol, on whichever account: there
 * are too many ways to the same end. What risks no more waits only after a no to the same for the same position or order, so
 * that closing and protecting the others stay free. It also knows what was ended of late while it waited, which other AIs than
 * the declined one could bring back.
 */
export class Declined {
  readonly #guard: Pick<TradeGuard, "audit" | "opts" | "now">;

  constructor(guard: Pick<TradeGuard, "audit" | "opts" | "now">) {
    this.#guard = guard;
  }

  add(by: Caller, { symbols, ...deed }: Deed): void {
    const [ai, at] = [lastingName(by), this.#guard.now()];
    if (!ai) return;
    for (const symbol of symbols) this.#try(({ declined }) => declined.keep({ ai, symbol, ...deed, at }));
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

  /** They have said yes to the very same after all. What they have declined besides stays declined. */
  takeBack(by: Caller, { symbols, ...deed }: Deed): void {
    const ai = lastingName(by) ?? "";
    for (const symbol of symbols) this.#try(({ declined }) => declined.drop({ ai, symbol, ...deed }));
  }

  /** What waited at the broker is cancelled. */
  addCancelled(preview: StoredPreview | Bundle): void {
    const orders = previewsOf(preview).flatMap(({ request, symbol, waited, left }) =>
      request.action === "cancel" && waited && left ? { id: request.ticket, order: { symbol, ...waited } } : [],
    );
    const { by } = theCall();
    // Whoever has prepared that wants another one instead.
    if (isUsersYes()) this.addDeleted(orders, lastingName(preview.by));
    else for (const each of orders) this.noteEnded(each, by, []);
  }

  /** Its user has deleted these orders, here or in MT5. `except`: the AI that had it done. */
  addDeleted(orders: readonly EndedOrder[], except?: string): void {
    for (const each of orders) {
      this.#try((audit) => {
        const askers = audit.askedByAi(this.#guard.opts.accountKey ?? "", [each.id]);
        const makers = askers.map(({ source, client }) => callerNamed(source, client));
        this.noteEnded(each, OWNER, makers, opening(each.order.symbol), except);
      });
    }
  }

  /**
   * Somebody has ended what waited, and other AIs are told before they bring it back. Where its user has, the AI that had asked
   * for it isn't to set it anew at once. What the program ends by itself is over.
   */
  noteEnded(
    ended: Omit<EndedWait, "account" | "ai" | "known" | "at"> & { account?: string },
    by: Caller,
    makers: readonly Caller[],
    deed: Deed = LEAVING,
    except?: string,
  ): void {
    const isUsers = by.kind === "owner";
    const askers = makers.filter(isAi);
    if (isUsers) for (const each of askers) if (lastingName(each) !== except) this.add(each, { ...deed, of: ended.id });
    const ai = isUsers ? undefined : (lastingName(by) ?? sourceOf({ ...theCall(), by }));
    if (!isUsers && !ai) return;
    const told = [...(isUsers ? askers : [by]).map((each) => lastingName(each)), except];
    const known = told.filter((name) => name !== undefined);
    const account = this.#guard.opts.accountKey ?? "";
    this.#try((audit) => audit.ended.keep({ account, ...ended, ai, known, at: this.#guard.now() }));
  }

  /** It waits again, or still: its user has taken back that they had ended it, or their cancel never came to the broker. */
  dropEnded(id: number): void {
    const account = this.#guard.opts.accountKey ?? "";
    this.#try((audit) => audit.ended.drop({ account, id, known: [] }));
  }

  /** What others than the present AI have lately ended on this account while it waited. */
  endedByOthers(): readonly EndedWait[] {
    const account = this.#guard.opts.accountKey ?? "";
    const [who = "", now] = [lastingName(), this.#guard.now()];
    let ended: readonly EndedWait[] = [];
    this.#try((audit) => {
      ended = audit.ended
        .all(now)
        .filter((one) => one.account === account && now - one.at < REMEMBERED_MS && !one.known.includes(who));
    });
    return ended;
  }

  /**
   * When its user has last declined to the present caller what holds this back. What they have said yes to as it stands is
   * free, and so is what was arranged before.
   */
  last(deed: Deed): number | undefined {
    const { by, arranged, agreed } = theCall();
    if (by.kind !== "ai" || arranged || agreed || by.click?.asked) return undefined;
    const [who, now] = [lastingName(by), this.#guard.now()];
    const holds = ({ ai, symbol, at, ...no }: DeclinedDeed) =>
      ai === who &&
      now - at < REMEMBERED_MS &&
      (deed.risky || isSameEnd(no, deed)) &&
      deed.symbols.some((one) => isLike(one, symbol));
    let last: number | undefined;
    this.#try(({ declined }) => {
      last = declined.all(now).findLast(holds)?.at;
    });
    return last;
  }

  /** Why an AI may not do this now. Of what risks no more it reads which entries wait: the others stay free. */
  askFirst(deed: Deed): Reason {
    const { symbols, does, tickets = [] } = deed;
    const held = tickets.filter((ticket) => this.last({ ...deed, tickets: [ticket] }) !== undefined);
    return because("declined_ask_first", { symbols, ...(does && { does, tickets: held }) });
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
