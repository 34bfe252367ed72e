import { errorText } from "../../shared/error-text.ts";
import type { ConfirmResult as Confirmed } from "../../shared/orders.ts";
import { because, Refusal, reasonsOf, refusedFor, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { fateOf, problemOf } from "../../shared/result.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import type { TradeReply } from "../bridge/records.ts";
import { isOfLine } from "../broker/line.ts";
import { byAi, sleptSince, talkOf, theCall } from "../call/call.ts";
import { stillCount } from "../steady-clock.ts";
import { syncWrites } from "../store/db.ts";
import { noteRuleChange, setsRemovedRule } from "./auto-stops.ts";
import { beyondDayProblems } from "./beyond-day.ts";
import { type Bundle, ordersOf } from "./bundles/bundle.ts";
import { endLate, endWith, noteSince } from "./bundles/end-sending.ts";
import { sendClose } from "./close-parts.ts";
import { answerLost } from "./fate.ts";
import { addWarnings } from "./filled.ts";
import { followLost } from "./found-again.ts";
import type { TradeGuard } from "./guard.ts";
import { givenUp, haltReasons } from "./halt.ts";
import { recheckReopens } from "./just-closed.ts";
import { noteOwnLevels } from "./left-to-user.ts";
import { loosenedProblems } from "./loosened-stops.ts";
import { magicProblem } from "./magic.ts";
import { completeOpened } from "./missing-levels.ts";
import { INVALID_LEVELS, isRefusedFor, whyInvalid } from "./off-tick.ts";
import type { StoredPreview } from "./open-previews.ts";
import { closing, isPart } from "./own-closes.ts";
import { goneOrder } from "./ownership.ts";
import { changedLevels } from "./previews/prepared.ts";
import { coversNext, type QuickCheck } from "./quick-check.ts";
import {
  asksAgain,
  isFresh,
  recheckAgainst,
  recheckAgreed,
  recheckAuto,
  recheckCancel,
  recheckChange,
  recheckClicked,
  recheckClose,
  recheckEach,
  recheckGain,
  recheckGrid,
  recheckKept,
  recheckOpen,
  recheckPart,
  recheckProfits,
} from "./recheck.ts";
import { removedStopProblems } from "./removed-levels.ts";
import { answerOrShown } from "./shown-done.ts";
import { ticketsOf } from "./turns.ts";
import { noteUnclosed } from "./unclosed.ts";
import { isUnread, unmeantProblems } from "./unread.ts";
import { widerAgain } from "./wider-again.ts";

const INVALID_VOLUME = 10014;
const NO_CHANGES = 10025;
const OVERTAKEN = [INVALID_VOLUME, ...INVALID_LEVELS];

export type ConfirmResult = Confirmed<TradeReply>;

export const previewRow = ({ token, request, symbol, account }: StoredPreview) => ({
  token,
  action: request.action,
  symbol,
  request,
  account,
});

/**
 * Confirms one preview inside the guard's current turn. `checked` is the check that a quick order passed a moment ago: the
 * re-checks are left out while it still covers the order.
 */
export async function confirmNow(
  guard: TradeGuard,
  preview: StoredPreview,
  checked?: QuickCheck,
): Promise<ConfirmResult> {
  const left = dependsOnEntry(preview) ? await guard.turns.look(preview.request) : () => {};
  try {
    return await checkAndSend(guard, preview, checked, left);
  } finally {
    left();
  }
}

/** Whether another request that does the same to its entry would change what this one does. */
const dependsOnEntry = ({ request, held }: StoredPreview): boolean =>
  ["modify", "modify_order", "auto"].includes(request.action) || (request.action === "close" && isPart(request, held));

async function checkAndSend(
  guard: TradeGuard,
  preview: StoredPreview,
  checked: QuickCheck | undefined,
  left: () => void,
): Promise<ConfirmResult> {
  const { request } = preview;
  const row = previewRow(preview);
  const opens = request.action === "open";
  const whole = guard.previews.wholeOf(preview);
  const refuseFor = (reasons: readonly Reason[], noted = reasons.map(toAi)) => {
    if (reasons.length === 0) return;
    // Without its token: that isn't the end of it.
    if (asksAgain(preview, reasons)) throw guard.refusal(request, preview.symbol, reasons);
    guard.auditSafe("rejected", { ...row, detail: { reasons: noted, why: reasons } });
    throw new Refusal(reasons);
  };
  const refuseStopped = () => {
    if (preview.declined) refuseFor([preview.declined]);
    const isOver = whole ? !guard.previews.isOfMode(preview.era) : preview.era !== guard.era;
    if (isOver) refuseFor([guard.previews.whyOver(preview.era)]);
    if (guard.now() > (preview.leavesBy ?? Number.POSITIVE_INFINITY)) refuseFor([because("click_too_old")]);
    if (opens && sleptSince()) refuseFor([because("computer_slept")]);
    // Whoever works by themselves may have prepared it a moment ago, for what they were asked in simulation.
    if (opens && theCall().begun.mode === "DRY_RUN" && guard.mode === "LIVE") refuseFor([because("simulation_ended")]);
    const gone = givenUp(opens);
    if (gone) refuseFor([gone]);
    const revoked = opens && theCall().revoked?.();
    if (revoked) refuseFor([revoked]);
    refuseFor(haltReasons(guard, preview));
  };

  refuseStopped();
  const expired = guard.expired(preview);
  if (expired) refuseFor([expired], ["token expired"]);
  refuseFor(accountProblems(guard, preview.account));
  // What was read before the program stood still says nothing of now: the price may have left its click since.
  for (let era: number | undefined, stills: number | undefined; era !== guard.era || stills !== stillCount(); ) {
    era = guard.era;
    stills = stillCount();
    const problems = await recheck(guard, preview, whole, checked).catch((error) => {
      guard.auditSafe("failed", { ...row, detail: problemOf(error) });
      throw error;
    });
    refuseFor(problems);
    if (request.action === "open" && isUnread(preview)) refuseFor(await unmeantProblems(guard, request, preview));
  }
  // One before it may have lost its answer while this one waited for its turn.
  if (preview.leavesBy !== undefined && request.action === "open" && guard.mode === "LIVE" && !theCall().thread) {
    const { symbol, side } = request;
    if (guard.unsure.hasNews(request, checked?.at)) refuseFor([because("order_still_out", { symbol, side })]);
  }
  // The checks took time: the mode, the limits or the pause may have changed meanwhile. From here on nothing waits.
  refuseStopped();
  if (opens && guard.mode === "LIVE") refuseFor(announce(guard, preview));
  const ended = endWith(guard, preview);
  const attempt = async () => {
    try {
      return await send(guard, preview);
    } catch (error) {
      if (!(await hasShrunk(guard, preview, error))) throw error;
      refuseStopped();
      return send(guard, preview);
    }
  };
  const sending = attempt();
  left();
  const answer = await sending.catch((error) => {
    tellUnclosed(guard, preview, error);
    throw error;
  });
  // An entry with several targets tells it once, for all of them.
  if (answer.executed && !preview.bracket) addWarnings(answer.result, preview.addedTo ?? []);
  addWarnings(answer.result, await endLate(guard, ended, ticketsOf(request), request.action === "cancel"));
  return answer;
}

/** What was to be closed is still open: that stays among the events, wherever else it is told. */
function tellUnclosed(guard: TradeGuard, { request, symbol }: StoredPreview, error: unknown): void {
  if (guard.mode !== "LIVE" || fateOf(error) !== "refused" || isOfLine(error)) return;
  const tell = (reason: Reason) =>
    guard.opts.onTrouble?.({ event: "refused", symbol: symbol === "*" ? "" : symbol, why: [reason] });
  const why = reasonsOf(error);
  if (request.action === "close") tell(because("close_refused", { ticket: request.ticket, why }));
  if (request.action === "close_many") {
    tell(because("closes_refused", { tickets: request.tickets.split(",").map(Number), why }));
  }
}

/**
 * Whether a whole position was refused for its volume because others have closed a part of it in this very second. The
 * request then has what is left.
 */
async function hasShrunk(guard: TradeGuard, { request, held }: StoredPreview, error: unknown): Promise<boolean> {
  if (request.action !== "close" || !held || !isRefusedFor(error, [INVALID_VOLUME])) return false;
  const { volume } = request;
  const problems = await recheckClose(guard, request, { ...held, at: Number.NEGATIVE_INFINITY });
  return problems.length === 0 && request.volume !== volume;
}

function accountProblems(guard: TradeGuard, previewed: string | undefined): Reason[] {
  const connected = guard.opts.account();
  if (!previewed || previewed === connected) return [];
  return [
    connected
      ? because("account_relogged", { before: previewed, now: connected })
      : because("account_left", { account: previewed }),
  ];
}

async function recheck(
  guard: TradeGuard,
  preview: StoredPreview,
  whole: Bundle | undefined,
  checked: QuickCheck | undefined,
): Promise<Reason[]> {
  const { request } = preview;
  if (request.action === "open" && guard.mode === "LIVE") await completeOpened(guard);
  const isCovered = checked !== undefined && coversNext(guard, checked);
  let problems: Reason[] = [];
  if (request.action === "open" && !isCovered) {
    problems = [
      ...(await recheckOpen(guard, request, preview)),
      ...(whole && preview.era !== guard.era ? await recheckGrid(guard, ordersOf(whole), true) : []),
      ...(await recheckAgreed(guard, preview)),
      ...(await recheckClicked(guard, preview)),
    ];
    if (problems.length === 0) problems = await recheckAgainst(guard, preview);
    if (problems.length === 0) problems = await recheckReopens(guard, preview);
  }
  // No check of a quick order tells what an AI may not send by itself.
  if (request.action === "open" && !whole) {
    // Of an entry with several targets, the first order has answered for all.
    if (problems.length === 0 && !preview.bracket) problems = await beyondDayProblems(guard, [request]);
    if (problems.length === 0) problems = await widerAgain(guard, [request]);
  }
  if (request.action === "modify" || request.action === "modify_order") {
    problems = await recheckChange(guard, request, preview);
    if (problems.length === 0 && !whole) problems = await loosenedProblems(guard, [request]);
    if (problems.length === 0 && !whole) problems = removedStopProblems(guard, [preview]);
  }
  // Who cancels all that waits means it wherever it does.
  if (request.action === "cancel" && preview.waited && (!whole || whole.isNamed)) {
    problems = await recheckCancel(guard, preview, request.ticket, preview.waited);
  }
  if (request.action === "auto") {
    problems = await recheckAuto(guard, request, preview);
    if (problems.length === 0) problems = setsRemovedRule(guard, request);
  }
  if (request.action === "close" && preview.held) {
    problems = await recheckClose(guard, request, preview.held);
    if (problems.length === 0) problems = recheckPart(guard, preview);
  }
  if (request.action === "close_many" && preview.heldEach) {
    problems = await recheckEach(guard, preview.heldEach);
    if (problems.length === 0 && request.only_profit) problems = await recheckProfits(guard, request, preview.heldEach);
  }
  if (problems.length === 0 && !whole) problems = await recheckKept(guard, preview);
  problems.push(...(await recheckGain(guard, preview, [request])));
  if (problems.length > 0) return problems;
  const seen = preview.held ?? preview.waited ?? preview.heldEach;
  if (!whole && seen?.at !== undefined && !isFresh(guard, seen.at)) await noteSince(guard, preview);
  const unmarked = await magicProblem(guard);
  if (unmarked) return [unmarked];
  // The last to look: all that waits before it is time in which the entry may be taken over.
  const { takenOver } = theCall();
  const why = takenOver && (await takenOver());
  return why ? [why] : [];
}

/** Notes a new order on disk before it goes: if the program is killed before the answer, the order still counts. */
function announce(guard: TradeGuard, preview: StoredPreview): Reason[] {
  const row = { ...previewRow(preview), account: preview.account ?? guard.opts.accountKey };
  try {
    guard.audit.outgoing.note({ ...row, lone: !theCall().noted });
    // Its way to the broker takes longer than the disk does.
    void syncWrites().catch((error) => guard.opts.log?.("the log isn't on the disk yet:", errorText(error)));
    return [];
  } catch (error) {
    return [because("log_unwritten", { cause: errorText(error) })];
  }
}

function withoutLog(cause: string): Pick<ConfirmResult, "audit_error" | "why"> {
  const reason = because("sent_without_log", { cause });
  return { audit_error: toAi(reason), why: [reason] };
}

/**
 * For an AI, which knows its order only by the preview. What passed there and is no more valid was overtaken: by the
 * price, or by another change of the position. Of what the program sends by itself its user reads, who saw no preview.
 */
function outdated(error: unknown): unknown {
  const { by, arranged } = theCall();
  if (by.kind !== "ai" || arranged) return error;
  return isRefusedFor(error, OVERTAKEN) ? new Refusal([...reasonsOf(error), because("preview_overtaken")]) : error;
}

/** The expert says only that the order is gone, and its user may hold its position by now. Whoever closes its grid looks anyway. */
async function ofGoneOrder(guard: TradeGuard, preview: StoredPreview, error: unknown): Promise<unknown> {
  const { request } = preview;
  if (!("ticket" in request) || !refusedFor(error, "ea_order_gone")) return error;
  if (guard.previews.wholeOf(preview)?.ends?.open) return error;
  return goneOrder(guard, request.ticket).then(
    (reason) => new Refusal([reason]),
    () => error,
  );
}

/** The expert takes a request to close many even where it then closes none, such as only those in profit. */
const closedNone = ({ sent }: TradeReply): boolean => Array.isArray(sent) && sent.length === 0;

const closedSome = ({ sent }: TradeReply): boolean => Array.isArray(sent) && sent.length > 0;

/** Of the profits that the expert lists. */
const PRICE_ALONE =
  "Each profit in result.sent is that of the price alone, without swap and commission: get_trade_history tells what was left of it.";

/** What stayed out of the request for its swap is told with what the expert has left open. */
function withLeftOut({ request, heldEach }: StoredPreview, reply: TradeReply): TradeReply {
  if (request.action !== "close_many" || !request.only_profit || !heldEach) return reply;
  const asked = closing(request);
  const left = [...heldEach.of.keys()].filter((ticket) => !asked.includes(ticket));
  if (left.length === 0) return reply;
  const skipped = Array.isArray(reply.skipped) ? reply.skipped : [];
  return { ...reply, skipped: [...skipped, ...left.map((ticket) => ({ ticket, reason: "not_profit" }))] };
}

/** The expert lists the positions that would close as it lists those that did. */
const asTrial = ({ sent, ...reply }: TradeReply): TradeReply =>
  sent === undefined ? reply : { ...reply, would_close: sent };

/** A broker refuses a change to what stands there already, and its user has what they asked for. */
function asDone({ request }: StoredPreview, error: unknown): TradeReply {
  const isChange = request.action === "modify" || request.action === "modify_order";
  if (!isChange || !isRefusedFor(error, [NO_CHANGES])) throw error;
  return { order: request.ticket, comment: "Done", retcode: NO_CHANGES };
}

/** The limits count a new order also while its terminal doesn't list it. */
function noteTicket({ unlisted }: TradeGuard, { request, entry }: StoredPreview, reply: TradeReply): void {
  const { order, fill_price = entry } = reply;
  if (request.action === "open" && order) unlisted.sent(order, request, fill_price);
  if (request.action === "cancel") unlisted.cancelled(request.ticket);
}

async function send(guard: TradeGuard, preview: StoredPreview): Promise<ConfirmResult> {
  const { mode } = guard;
  const dryRun = mode === "DRY_RUN";
  const row = previewRow(preview);
  const opens = preview.request.action === "open";
  const { token, earlier = [], closed = [] } = preview;
  if (preview.request.action === "open" && !dryRun) guard.unsure.leave({ ...preview.request, token });
  const changed = dryRun ? undefined : changedLevels(preview);
  const isNoted = preview.request.action === "auto" || preview.request.action.startsWith("close");
  const by_user = isNoted && theCall().by.kind === "owner" ? true : undefined;
  let result: TradeReply;
  preview.left = mode;
  const left_at = new Date().toISOString();
  if (byAi()) guard.opts.onAiSends?.(preview.token);
  // Whoever sends another order has read of those before it on its preview. An AI's user may not have.
  if (!dryRun && theCall().by.kind === "owner") guard.unsure.told(earlier);
  if (preview.marginLevel && theCall().by.kind === "owner") guard.marginRoom.agree(preview.marginLevel, guard.now());
  // The preview was read by whoever asked for it, and its own closes are no news to an AI.
  const talk = talkOf() ?? talkOf(preview);
  const ending = preview.request.action.startsWith("close") || preview.request.action === "cancel";
  const ended = ending ? guard.unsure.tokensOf(ticketsOf(preview.request)) : [];
  if (!dryRun && talk) guard.unsure.readBy(talk, [...closed, ...ended]);
  if (!dryRun) guard.closes.note(preview, guard.now());
  if (!dryRun) noteRuleChange(guard, preview.request, true);
  try {
    const { request } = preview;
    const answer =
      request.action === "close" ? sendClose(guard, preview, request, dryRun) : guard.broker.trade(request, dryRun);
    const isStep = !dryRun && (preview.bracket ?? guard.previews.wholeOf(preview)) !== undefined;
    const answered = await (isStep ? answerOrShown(guard, preview, answer) : answer).catch((error) =>
      asDone(preview, error),
    );
    const reply = withLeftOut(preview, answered);
    result = { ...(dryRun ? asTrial(reply) : reply), ...(changed && { changed }) };
  } catch (error) {
    const lost = !dryRun && error instanceof NoAnswerError;
    if (!lost) {
      guard.closes.answered(token);
      preview.left = undefined;
      noteRuleChange(guard, preview.request);
    }
    // The log, too, must not read as if nothing had been sent.
    const told = lost
      ? answerLost(error, guard.opts.accountAmongOthers?.(), row.action, token)
      : await ofGoneOrder(guard, preview, error);
    guard.auditSafe(lost ? "unknown" : "failed", {
      ...row,
      detail: { ...problemOf(told), ...(lost && { changed, held: preview.held?.volume, left_at, by_user }) },
    });
    if (lost) guard.unsure.lose(token, guard.now());
    else guard.unsure.end(token);
    if (!lost) {
      const invalid = await whyInvalid(guard, preview.request, preview.symbol, error);
      const refused = invalid.length > 0 ? new Refusal(invalid) : outdated(told);
      const { request } = preview;
      const left = request.action === "modify" && !isOfLine(error) ? noteOwnLevels(guard, request, true) : [];
      throw left.length > 0 ? new Refusal([...reasonsOf(refused), ...left]) : refused;
    }
    if (opens) {
      guard.sent.add();
      const whole = guard.previews.wholeOf(preview);
      void followLost(guard, whole ? [whole.token, token] : [token]);
    }
    throw told;
  }
  guard.unsure.end(token);
  guard.closes.answered(token, result);
  if (preview.request.action === "open" && result.check) {
    guard.marginRoom.note(preview.symbol, preview.request.volume, result.check);
  }
  if (opens) guard.sent.add(dryRun);
  if (!dryRun) noteTicket(guard, preview, result);
  if (!dryRun && preview.request.action === "modify") noteOwnLevels(guard, preview.request);
  const { bracket, ruled } = preview;
  const detail = { ...result, bracket, by_user, ruled };
  const unwritten = guard.auditSafe(dryRun ? "dry_run" : "executed", { ...row, detail });
  const open = dryRun ? [] : await noteUnclosed(guard, preview, result, Date.parse(left_at));
  if (open.length > 0) {
    const closed = Array.isArray(result.sent) && { closed: result.sent.length };
    guard.auditSafe("unknown", { ...row, detail: { ...problemOf(new Refusal(open)), ...closed } });
  }
  return {
    mode,
    executed: !dryRun,
    ...(dryRun
      ? { note: "DRY_RUN: the broker accepted the request, but nothing was sent." }
      : { fate: open.length > 0 ? "unknown" : "sent" }),
    ...(!dryRun && closedNone(result) && { note: "No position was closed: result.skipped says why." }),
    ...(!dryRun && byAi() && closedSome(result) && { note: PRICE_ALONE }),
    ...(unwritten && withoutLog(unwritten)),
    result,
  };
}
