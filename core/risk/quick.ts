import { because, isFor, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { fateOf, type OrderFate } from "../../shared/result.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { Position, Side, SymbolInfo } from "../bridge/records.ts";
import { assertGone } from "../broker/line.ts";
import { resolveSymbol } from "../broker/symbol-names.ts";
import { byAi, callerNamed, going, lastingName, talkOf, theCall } from "../call/call.ts";
import { previewCloseEach } from "./bundles/close-each.ts";
import { endAllSending, endLate } from "./bundles/end-sending.ts";
import { leftClickProblems, lotProblems, spreadProblems } from "./checks.ts";
import type { ConfirmResult } from "./confirm.ts";
import { addWarnings, noteConfirmed } from "./filled.ts";
import type { TradeGuard } from "./guard.ts";
import { givenUp } from "./halt.ts";
import { leftAlone, manageablePositions, OTHERS } from "./ownership.ts";
import { openRequest, prepareOpen } from "./previews/new-order.ts";
import { coversNext, type QuickCheck } from "./quick-check.ts";
import { notedUntilSent } from "./unsent.ts";
import { volumeProblems } from "./volume-problems.ts";

/** A market order without stop loss and take profit. */
export interface QuickOrder {
  symbol: string;
  side: Side;
  volume: number;
  /** What the market stood at when its user clicked. */
  clicked_price?: number;
  comment?: string;
  /** The order is dropped if it hasn't left by then. */
  within_seconds?: number;
}

/** The last quick order that was sent: the clicks that follow within a moment go by its check. */
export interface QuickBurst {
  account: string | undefined;
  symbol: string;
  check: QuickCheck;
}

/** Checks and sends in one call, unless somebody closes all positions before it has left. */
export function quickOpen(guard: TradeGuard, order: QuickOrder): Promise<ConfirmResult> {
  const { closedAll } = guard;
  const { revoked } = theCall();
  const ended = () => (guard.closedAll === closedAll ? undefined : because("turn_ended"));
  return going({ revoked: () => revoked?.() ?? ended() }, () => checkAndOpen(guard, order));
}

async function checkAndOpen(
  guard: TradeGuard,
  { within_seconds = Number.POSITIVE_INFINITY, ...quick }: QuickOrder,
): Promise<ConfirmResult> {
  const { era } = guard;
  const leavesBy = guard.now() - theCall().begun.unread + within_seconds * 1000;
  const account = guard.opts.account();
  const symbol = await resolveSymbol(guard.broker, quick.symbol);
  const order = { ...quick, type: "market", unread: quick.volume } as const;

  const burst = guard.quickBurst && { ...guard.quickBurst, check: atPriceNow(guard, guard.quickBurst.check) };
  if (burst && goesOn(guard, burst, account, symbol, quick)) {
    const { info } = burst.check;
    const { confirm_token } = guard.store({
      request: openRequest(guard, order, symbol, info, 0),
      symbol,
      leavesBy,
      clicked: quick.clicked_price,
      unread: quick.volume,
      figures: {
        order: `${quick.side} MARKET ${quick.volume} ${symbol}`,
        entry_price: quick.side === "BUY" ? info.ask : info.bid,
        checked_in_burst: true,
      },
    });
    try {
      const result = await confirmQuick(guard, confirm_token, burst.check);
      readPrice(guard, symbol);
      return result;
    } catch (error) {
      guard.quickBurst = undefined;
      throw error;
    }
  }

  guard.quickBurst = undefined;
  const { check, ...prepared } = await prepareOpen(guard, order, true);
  guard.assertEra(era);
  const result = await confirmQuick(guard, guard.store({ ...prepared, leavesBy }).confirm_token, check);
  // Whoever sees no preview must hear afterwards of a pause that was not kept.
  if (result.executed)
    addWarnings(result.result, prepared.figures.why?.filter((one) => isFor([one], "news_unread")) ?? []);
  if (result.executed && guard.era === era) {
    guard.quickBurst = { account, symbol, check };
    readPrice(guard, symbol);
  }
  return result;
}

/** The window notes the clicks that are made there. */
function confirmQuick(guard: TradeGuard, token: string, check: QuickCheck): Promise<ConfirmResult> {
  const { by } = theCall();
  const confirm = () => guard.confirm(token, check);
  return by.kind === "ai" && !by.click ? notedUntilSent(guard, guard.previews.find(token), confirm) : confirm();
}

/** For the next click of a burst, which doesn't wait for it. */
function readPrice(guard: TradeGuard, symbol: string): void {
  const at = guard.now();
  guard.broker.getSymbolInfo(symbol).then(
    (info) => guard.notePrice(info, at),
    () => {
      // The next click then checks everything, and says what is wrong.
      guard.quickBurst = undefined;
    },
  );
}

/** The check with the price that the expert has told since. */
function atPriceNow({ lastPrice }: TradeGuard, check: QuickCheck): QuickCheck {
  if (!lastPrice || lastPrice.at <= check.at || lastPrice.symbol !== check.info.symbol) return check;
  const { bid, ask, spread } = lastPrice;
  return { ...check, info: { ...check.info, bid, ask, spread } };
}

/** Whether the price has gone so far since the check that the day's result may be another. */
function hasMoved({ limits, quickBurst }: TradeGuard, { bid }: SymbolInfo): boolean {
  const before = quickBurst!.check.info;
  return limits.max_daily_loss_usd !== null && Math.abs(bid - before.bid) > before.ask - before.bid;
}

function goesOn(
  guard: TradeGuard,
  burst: QuickBurst,
  account: string | undefined,
  symbol: string,
  quick: QuickOrder,
): boolean {
  const { info, account: before, opens } = burst.check;
  const { volume } = quick;
  const lots = (guard.sent.count - opens + 1) * burst.check.volume;
  return (
    guard.broker.knownNetting() === false &&
    burst.account === account &&
    burst.symbol === symbol &&
    coversNext(guard, burst.check) &&
    volume <= burst.check.volume &&
    !hasMoved(guard, info) &&
    !guard.marginRoom.mayAskFor(before, symbol, lots, guard.now()) &&
    [
      ...lotProblems(guard.limits, volume),
      ...volumeProblems(info, volume),
      ...spreadProblems(guard.limits, info),
      ...leftClickProblems(guard.limits, quick, info),
    ].length === 0
  );
}

type CloseAllResult = (
  | (ConfirmResult & { order: string; positions: number; estimated_result: number })
  | { mode: ExecutionMode; executed: false; positions: 0; note: string }
) & {
  /** All that was open, by ticket. */
  known: readonly number[];
  /** Those of others, which stay open. */
  left_out?: number;
  /** Why some could not be closed, where they go one by one. */
  skipped?: string[];
};

/**
 * An AI that had no answer to its close of everything asks again once it sees a position. Where the first one did close all, or
 * is still about to, what others have opened since is refused once.
 */
async function othersSince(guard: TradeGuard, ai: string, open: readonly Position[]): Promise<Reason[]> {
  const { audit, closes, opts, toldFirst } = guard;
  const first = closes.missedAll(ai, guard.now());
  if (!first) return [];
  const { open: closed, isOut } = first;
  const all = await manageablePositions(guard, open);
  const left = all.filter(({ ticket }) => !closed.includes(ticket));
  if (!isOut && left.length < all.length) return [];
  const isOwn = ({ ticket }: Position) =>
    audit
      .askedByAi(opts.accountKey ?? "", [ticket])
      .some(({ source, client }) => lastingName(callerNamed(source, client)) === ai);
  const tickets = left.filter((position) => !isOwn(position)).map(({ ticket }) => ticket);
  const call = `close_all_now ${talkOf()}`;
  if (tickets.length === 0 || toldFirst.knows(call, guard.now(), theCall().begun.told ?? 0, tickets, 0)) return [];
  toldFirst.tell(call, guard.now(), tickets);
  return [because("all_closed_before", { tickets, ...(isOut && { is_out: true }) })];
}

/**
 * For a call that closes everything. An AI may give up on it before it has the whole answer, and ask again: what others have
 * opened since the first call isn't what was to be closed.
 */
export async function closingAll<Answer extends Pick<CloseAllResult, "executed"> & { fate?: OrderFate }>(
  guard: TradeGuard,
  close: () => Promise<Answer>,
): Promise<Answer> {
  const { by, signal } = theCall();
  const ai = lastingName(by);
  // A click in the window has the user's permission for itself.
  if (!ai || (by.kind === "ai" && by.click)) return close();
  const open = await guard.broker.getPositions();
  const why = await othersSince(guard, ai, open);
  if (why.length > 0) throw guard.refusal({ action: "close_many" }, undefined, why);
  const tickets = open.map(({ ticket }) => ticket);
  const ended = guard.closes.beginAll(ai, tickets, guard.now());
  try {
    const answer = await close();
    const isMissed = answer.fate === "unknown" || signal?.aborted;
    ended(!isMissed ? "heard" : answer.executed ? "missed" : "unsent", guard.now());
    return answer;
  } catch (error) {
    ended(fateOf(error) === "unknown" ? "missed" : "unsent", guard.now());
    throw error;
  }
}

/** Closes everything that may be managed, in one call. Of what is being sent in several steps, the rest stays unsent. */
export async function closeAll(guard: TradeGuard, onlyProfit: boolean): Promise<CloseAllResult> {
  if (byAi() && !onlyProfit) {
    const open = await guard.broker.getPositions();
    const symbols = [...new Set(open.map(({ symbol }) => symbol))];
    const deed = { symbols, risky: false, does: "end", tickets: open.map(({ ticket }) => ticket) } as const;
    // What is being sent goes on if this is refused.
    if (guard.declined.last(deed) !== undefined) {
      throw guard.refusal({ action: "close_many" }, undefined, [guard.declined.askFirst(deed)]);
    }
  }
  // Nor does it end for an AI that was stopped meanwhile.
  const gone = givenUp();
  if (gone) throw guard.refusal({ action: "close_many" }, undefined, [gone]);
  const ended = onlyProfit ? [] : endAllSending(guard, theCall().by);
  const answer = await closeOpen(guard, onlyProfit);
  const why = await endLate(guard, ended, answer.known);
  if ("result" in answer) addWarnings(answer.result, why);
  else if (why.length > 0) answer.note = why.map(toAi).join("; ");
  return answer;
}

async function closeOpen(guard: TradeGuard, onlyProfit: boolean): Promise<CloseAllResult> {
  const { era, mode } = guard;
  await guard.broker.prime({});
  const open = await guard.broker.getPositions();
  const known = open.map(({ ticket }) => ticket);
  const manageable = await manageablePositions(guard, open);
  const others = open.filter((position) => !manageable.includes(position));
  // One at a loss wasn't to close anyway.
  const meant = onlyProfit ? others.filter(({ profit }) => profit > 0) : others;
  const left = meant.length > 0 && { left_out: meant.length };
  if (manageable.length === 0) {
    await assertGone(guard.broker);
    const why = leftAlone(guard, because("positions_of_others", { limit: OTHERS }));
    const note = others.length > 0 ? why.map(toAi).join("; ") : "there is no open position to close";
    return { mode, executed: false, positions: 0, note, known, ...left };
  }
  const tickets = manageable.map((position) => position.ticket);
  // One by one a gain may be gone at its turn: what closes gains alone is left to an expert that looks itself.
  const { preview, skipped } =
    onlyProfit || guard.broker.closesTogether()
      ? { preview: await guard.previewCloseMany(tickets, onlyProfit, true), skipped: [] }
      : await previewCloseEach(guard, manageable);
  const { confirm_token, order, positions, estimated_result } = preview;
  guard.assertEra(era);
  const refused = skipped.length > 0 && { skipped: skipped.map(toAi) };
  const stored = guard.previews.find(confirm_token);
  const answer = await guard.confirm(confirm_token);
  if (answer.executed) await noteConfirmed(guard, confirm_token, stored, answer);
  return { ...answer, order, positions, estimated_result, known, ...refused, ...left };
}
