import { setTimeout as sleep, setImmediate as soon } from "node:timers/promises";
import { errorText } from "../../../shared/error-text.ts";
import { type BundleProgress, type BundleStep, countEntries } from "../../../shared/orders.ts";
import { because, isFor, Refusal, reasonsOf, remarks, toAi } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { fateOf, problemOf } from "../../../shared/result.ts";
import type { TradeReply } from "../../bridge/records.ts";
import { hasItsBroker, isLinked, isOfLine, type Persist } from "../../broker/line.ts";
import { going, theCall } from "../../call/call.ts";
import { steadyNow, stillCount } from "../../steady-clock.ts";
import type { GridUnderWay } from "../../store/outgoing-orders.ts";
import { beyondDayProblems } from "../beyond-day.ts";
import { type ConfirmResult, confirmNow, previewRow } from "../confirm.ts";
import { followStep, isChangedByNow } from "../cut-requests.ts";
import { jointFate } from "../fate.ts";
import { addWarnings } from "../filled.ts";
import { openedInGrid } from "../grid-rest.ts";
import type { TradeGuard } from "../guard.ts";
import { aiStopReason, givenUp } from "../halt.ts";
import { recheckReopens } from "../just-closed.ts";
import { loosenedProblems } from "../loosened-stops.ts";
import { bareProblems } from "../missing-levels.ts";
import { closing } from "../own-closes.ts";
import { assistantEntries, goneOrder } from "../ownership.ts";
import { guardPersistence, LOST_MS } from "../persistence.ts";
import { asksAgain, recheckAgainst, recheckAgreed, recheckClicked, recheckGain, recheckGrid } from "../recheck.ts";
import { removedStopProblems } from "../removed-levels.ts";
import { HangingError } from "../shown-done.ts";
import { goesAtOnce, requestsOf, ticketsOf } from "../turns.ts";
import { closedUnanswered } from "../unclosed.ts";
import { widerAgain } from "../wider-again.ts";
import {
  type Bundle,
  type BundleLeg,
  bundleRow,
  changesLevels,
  lotsOf,
  ordersOf,
  type PlannedStep,
  previewStep,
  TOGETHER,
} from "./bundle.ts";
import { Crowd } from "./crowd.ts";
import { targetEarly } from "./early-target.ts";
import { Come, endSending, hasEnded, holdBack } from "./end-sending.ts";
import { setBasket } from "./final-target.ts";
import { closeReached } from "./reached-grids.ts";
import { answeredStep, asRest, goneStep, shortfall, toldOnce, undone } from "./step-outcome.ts";
import { announce, arrived } from "./under-way.ts";

/** Twenty seconds, with the usual pause: a broker that has timed out may carry out an order that late. */
const KNOWN_PAUSES = 160;
/** What fills of a grid while its orders are cancelled is closed this often, and once the last cancel has left. */
const FILLED_MS = 1000;
const once: Persist = (work) => work();
const CUT_IN = [
  "grid_closed_early",
  "grid_ended_early",
  "grid_changed_early",
  "grid_target_reached",
  "targets_ended_early",
  "targets_changed_early",
  "ended_in_mt5",
] as const;

type Unwritten = Pick<ConfirmResult, "audit_error" | "why">;

/** What is being sent in several steps now, on whichever account. */
const leaving = new Set<Promise<unknown>>();

/** For a quit: settled once all of that is through; none while nothing is under way. */
export function bundlesUnderWay(): Promise<void> | undefined {
  const through = async () => {
    while (leaving.size > 0) await Promise.allSettled(leaving);
  };
  return leaving.size > 0 ? through() : undefined;
}

/** `clicked`: what the market stood at as its user said yes. */
export async function confirmBundle(guard: TradeGuard, bundle: Bundle, clicked?: number): Promise<ConfirmResult> {
  refuseStopped(guard, bundle);
  refuseRevoked(guard, bundle);
  await refuseMovedPrice(guard, bundle, clicked);
  await refuseLoosened(guard, bundle);
  const lost = await recheckGain(
    guard,
    bundle,
    bundle.legs.map((leg) => leg.preview.request),
  );
  if (lost.length > 0) throw rejected(guard, bundle, lost);
  refuseRevoked(guard, bundle);
  const isNoted = guard.mode === "LIVE";
  const row = bundleRow(bundle);
  if (isNoted && bundle.kind === "grid") announce(guard, { ...row, request: underWay(bundle) }, true);
  else if (isNoted) announce(guard, row, false);
  const { signal } = theCall();
  const giveUp = () => endGivenUp(bundle);
  signal?.addEventListener("abort", giveUp);
  // What has begun to leave goes on under conditions that would have kept it here, and however long it takes.
  const sending = going({ signal: undefined, revoked: undefined }, () => sendSteps(guard, bundle));
  bundle.sending = sending;
  if (isNoted) leaving.add(sending);
  const result = await sending.finally(() => {
    leaving.delete(sending);
    signal?.removeEventListener("abort", giveUp);
  });
  const { steps = [], why = [] } = result.result;
  // Its caller reads no answer. Of levels that were kept, that tells by itself why.
  if (result.executed && steps.some((step) => isFor(step.why, "caller_gone"))) {
    const gone = bundle.kind === "grid" ? [because("caller_gone")] : [];
    guard.opts.onTrouble?.({ event: "warning", symbol: bundle.symbol, why: [...why, ...gone] });
  }
  if (bundle.declined && isFor([bundle.declined], "grid_target_reached")) {
    const unread = (error: unknown) => [because("grid_may_go_on"), ...reasonsOf(error)];
    addWarnings(result.result, await closeReached(guard).catch(unread));
  }
  if (isNoted) arrived(guard, bundle.token);
  return result;
}

/** Of a grid, or of changes that risk more, nothing more leaves. What closes or protects goes as a whole. */
function endGivenUp(bundle: Bundle): void {
  if (!bundle.declined && !goesAtOnce(bundle)) holdBack(bundle, because("caller_gone"));
}

export function underWay({ grid_id, legs, basket }: Bundle): GridUnderWay {
  const { request, entry } = legs[0].preview;
  const first = request.action === "open" ? { side: request.side, price: request.price ?? entry } : {};
  return { grid_id, ...first, orders: legs.length, basket };
}

/**
 * Sends the steps one after another; between two of them other changes may pass. A refused step never stops the ones
 * after it, but a line that stays silent does, and so does the user's no.
 */
async function sendSteps(guard: TradeGuard, bundle: Bundle): Promise<ConfirmResult> {
  const { mode } = guard;
  bundle.left = mode;
  const come = new Come();
  bundle.tickets = come;
  const dryRun = mode === "DRY_RUN";
  const steps: BundleStep[] = [];
  const ended = endSending(guard, bundle);
  let failed = 0;
  let unwritten: Unwritten | undefined;
  // A terminal that is gone for some seconds must not leave half a grid.
  const persist = guardPersistence(guard);
  const hasTarget = bundle.basket !== undefined && !dryRun;
  const target = hasTarget ? targetEarly(guard, bundle) : undefined;
  let silences = 0;
  /** Those that left together lose their answers together. */
  let isSilent = false;
  /** Why the rest is not sent. */
  let end: Reason | undefined;
  /** The answers to those that have left, some of them ahead of their turn. */
  const out = new Map<BundleLeg, Promise<Confirmed>>();
  /** The answers that aren't waited for any longer. */
  const hanging = new Map<BundleLeg, Promise<unknown>>();
  const crowd = new Crowd();
  /** Closes what has filled meanwhile. */
  let looking: Promise<void> | undefined;
  let lookedAt = steadyNow();
  /** All cancels had left by then. */
  let isLookedThrough = false;
  /** Those that leave together wait for the same changes. */
  let passing: Promise<void> | undefined;
  const letPass = () => {
    passing ??= guard.turns.letPass(bundle, steps.length).finally(() => {
      passing = undefined;
    });
    return passing;
  };
  const report = (step: BundleStep) => {
    const done = steps.length;
    tell(guard, {
      token: bundle.token,
      grid_id: bundle.grid_id,
      account: bundle.account,
      done,
      total: bundle.legs.length,
      ok: done - failed,
      failed,
      step,
    });
  };
  /** What the terminal lists by now counts before a lost answer does. Answers whether the last step is known. */
  const settleLast = async () => {
    const last = steps.at(-1);
    if (last?.fate !== "unknown" || end) return true;
    const isKnown = await isKnownAgain(guard, bundle, letPass);
    const leg = bundle.legs[steps.length - 1];
    const order = await foundOrder(guard, leg);
    if (order !== undefined) {
      const found: BundleStep = { step: last.step, sent: true, fate: "sent", ...order };
      steps[steps.length - 1] = found;
      if (order.order) come.set(order.order, lotsOf(leg.preview));
      failed -= 1;
      report(found);
    }
    return isKnown;
  };
  const closeFilled = async () => {
    // The expert is to look after it has cancelled those that leave now.
    await soon();
    const filled = await previewFilled(guard, bundle);
    const next = bundle.legs.findIndex((leg) => !out.has(leg));
    bundle.legs.splice(next < 0 ? bundle.legs.length : next, 0, ...filled);
    sendExits();
  };
  /** What closes or cancels waits for no answer to the one before it. */
  const sendExits = () => {
    if (end || bundle.declined) return;
    for (const leg of bundle.legs.filter((one) => !out.has(one))) {
      if (!crowd.hasRoom) break;
      const answer = crowd.join(async () => {
        // What closes needs a moment longer, and an expert that does one after the other has to get it first.
        if (leg.preview.request.action === "cancel") await soon();
        return confirmStep(guard, leg, persist, letPass);
      });
      out.set(leg, answer);
      void answer.then(sendExits);
    }
    const haveLeft = bundle.legs.every((leg) => out.has(leg));
    const isDue = haveLeft ? !isLookedThrough : steadyNow() - lookedAt > FILLED_MS;
    if (dryRun || looking || !bundle.ends?.open || !isDue) return;
    isLookedThrough = haveLeft;
    lookedAt = steadyNow();
    looking = closeFilled().finally(() => {
      looking = undefined;
    });
  };
  /** Why no more of a grid may wait behind what has opened of it. */
  const whyBare = async () => {
    const opened = steps.flatMap(({ order }) => order ?? []);
    const problems = await persist(() => bareProblems(guard, opened)).catch(() => [because("rest_unsent")]);
    return problems[0];
  };
  const begin = async (leg: BundleLeg) => {
    if (!(await settleLast())) end = because("rest_unsent");
    if (bundle.kind === "grid" && steps.length > 0) end ??= await whyBare();
    end = bundle.declined ?? end;
    if (end) return unsent(guard, leg, end);
    isSilent = false;
    if (isExit(leg)) sendExits();
    else for (const one of nextOf(bundle.legs, steps.length)) out.set(one, confirmStep(guard, one, persist, letPass));
    return out.get(leg)!;
  };
  const sendNext = async () => {
    const leg = bundle.legs[steps.length];
    const { step, unlogged, lineFailed, hangs } = await (out.get(leg) ?? begin(leg));
    unwritten ??= unlogged;
    if (hangs) hanging.set(leg, hangs);
    else if (step.fate === "unknown" && !isSilent) {
      silences += 1;
      isSilent = true;
    }
    // If the line kept this step from leaving, the step has already waited for it: the rest isn't tried.
    if (silences > 1 || (lineFailed && step.fate !== "unknown")) end ??= because("rest_unsent");
    steps.push(asRest(step, steps));
    if (step.order) come.set(step.order, lotsOf(leg.preview));
    if (step.error !== undefined) failed += 1;
    bundle.done = steps.length;
    report(steps[steps.length - 1]);
    target?.look();
  };
  /** Others may come, or go first, while it sends. */
  const sendAll = async () => {
    while (steps.length < bundle.legs.length) {
      await sendNext();
      await looking;
    }
  };
  try {
    await sendAll();
    if (bundle.kind === "grid") await settleLast();
  } finally {
    target?.end();
  }
  const settleChange = async ({ step, fate }: BundleStep, i: number) => {
    const leg = bundle.legs[i];
    if (fate !== "unknown") return;
    if (await isChangedByNow(guard, leg.preview)) steps[i] = { step, sent: true, fate: "sent" };
    else if (end || bundle.declined || hanging.has(leg) || !changesLevels(leg.preview.request)) return;
    // The same levels do no harm twice, and a position would go on without its new stop.
    else steps[i] = (await confirmStep(guard, leg, persist, letPass)).step;
    if (steps[i].error === undefined) failed -= 1;
    report(steps[i]);
  };
  const settleChanges = () => Promise.all(steps.map(settleChange));
  const tellFilled = async ({ step, gone }: BundleStep, i: number) => {
    const { request } = bundle.legs[i].preview;
    if (!gone || request.action !== "cancel" || closedBy(bundle.legs).has(request.ticket)) return;
    const why = await goneOrder(guard, request.ticket).catch(reasonsOf);
    if (isFor([why].flat(), "order_gone", "order_closed")) return;
    steps[i] = { step, sent: false, fate: "refused", ...problemOf(new Refusal([why].flat())) };
  };
  await settleChanges();
  let rest = dryRun || end ? undefined : await previewRest(guard, bundle, ended, steps);
  while (steps.length < bundle.legs.length) {
    const before = steps.length;
    await sendAll();
    await settleChanges();
    // What had gone before its cancel may be open now.
    if (!end && steps.slice(before).some(({ gone }) => gone)) rest = await previewRest(guard, bundle, ended, steps);
  }
  // Nothing closes any more what had filled before its cancel.
  if (end || bundle.declined) await Promise.all(steps.map(tellFilled));
  for (const [i, { fate, sent }] of steps.entries()) {
    const leg = bundle.legs[i];
    if (fate === "unknown" && !sent) void followStep(guard, leg.preview, bundle.token, hanging.get(leg));
  }
  const told = toldOnce([...steps, ...(rest?.refused ?? [])], await restsLeft(guard, bundle, steps));

  const basket =
    bundle.basket === undefined
      ? undefined
      : await setBasket(guard, bundle, told, dryRun, end ? once : guardPersistence(guard));
  const closesGrid = !dryRun && bundle.asked.action === "grid_close";
  const opened_since = closesGrid
    ? await openedInGrid(guard, bundle.grid_id, requestsOf(bundle).flatMap(closing))
    : undefined;
  const entries = countEntries(told);
  const ok = entries.total - entries.failed;
  const isShort = told.some(({ error }) => error !== undefined);
  const short = isShort ? shortfall(told, requestsOf(bundle), guard.opts.accountAmongOthers?.()) : undefined;
  // Both sides are told: whose grid it was, and who has ended it.
  const early = [bundle, ...ended]
    .flatMap(({ declined, changed }) => [declined, changed])
    .filter((reason) => reason && isFor([reason], ...CUT_IN));
  const also = [
    ...new Map(early.map((reason) => [reason!.code, reason!])).values(),
    ...(bundle.leaves ? [bundle.leaves] : []),
    ...(basket && "error" in basket ? (basket.why ?? []) : []),
    ...(rest?.unsure ? [because("grid_may_go_on")] : []),
  ];
  const warning = [short?.warning, ...also.map(toAi)].filter(Boolean).join(" ");
  const result = {
    dry_run: dryRun,
    comment: `${ok} of ${entries.total} ${dryRun ? "validated" : "done"}`,
    ...(bundle.kind !== "bulk" && { grid_id: bundle.grid_id }),
    steps: told,
    done: ok,
    failed: entries.failed,
    ...(basket && { basket }),
    ...(opened_since && { opened_since }),
    ...(warning && { warning, why: [...(short?.why ?? []), ...also] }),
  } satisfies TradeReply;
  return {
    mode,
    executed: !dryRun && told.some((step) => step.sent),
    ...(dryRun
      ? { note: "DRY_RUN: the broker accepted the requests, but nothing was sent." }
      : { fate: jointFate(told) }),
    ...unwritten,
    result,
  };
}

/** Those that leave together: what changes open positions goes before what changes waiting orders. */
function nextOf(legs: readonly BundleLeg[], done: number): readonly BundleLeg[] {
  const { request: first } = legs[done].preview;
  const next = legs.slice(done, done + (changesLevels(first) ? TOGETHER : 1));
  return next.filter(({ preview: { request } }) => request.action === first.action);
}

const isExit = ({ preview: { request } }: BundleLeg): boolean =>
  request.action === "cancel" || closing(request).length > 0;

/** The positions that had their turn. */
const closedBy = (legs: readonly BundleLeg[]) => new Set(legs.flatMap(({ preview: { request } }) => closing(request)));

/**
 * The orders that filled in part, and whose rest is told beside its position: it was to get new levels, or the broker hasn't
 * cancelled it.
 */
async function restsLeft({ broker }: TradeGuard, { legs }: Bundle, steps: readonly BundleStep[]): Promise<number[]> {
  const closed = closedBy(legs);
  const changed = legs.flatMap(({ preview: { request } }) => (request.action === "modify_order" ? request.ticket : []));
  const uncancelled = legs.flatMap(({ preview: { request } }, i) =>
    request.action === "cancel" && steps[i].error !== undefined && closed.has(request.ticket) ? request.ticket : [],
  );
  if (uncancelled.length === 0) return changed;
  const listed = broker.prime({}).then(() => broker.getPendingOrders());
  const orders = await listed.catch(() => undefined);
  // What can't be looked for is taken to be there.
  return uncancelled.filter((ticket) => orders?.some((order) => order.ticket === ticket) ?? true);
}

/** The price may fill more orders of a grid than are cancelled in the same time: these close together, and not one by one. */
async function previewFilled(guard: TradeGuard, { ends, legs }: Bundle): Promise<BundleLeg[]> {
  const planned = (await ends?.open?.(closedBy(legs)).catch(() => [])) ?? [];
  const made = await Promise.allSettled(planned.map((step) => previewStep(guard, step)));
  return made.flatMap((one) => (one.status === "fulfilled" ? one.value.leg : []));
}

/**
 * For what closes or changes whole grids, or cancels their orders: the same for what has come of them since the preview.
 * `unsure`: there may be more.
 */
async function previewRest(
  guard: TradeGuard,
  { ends, legs: known }: Bundle,
  ended: ReturnType<typeof endSending>,
  steps: readonly BundleStep[],
) {
  if (!ends) return undefined;
  const refused: BundleStep[] = [];
  const isOver = await hasEnded(ended);
  // A cancel or a change of which nobody knows may not have been done: what it was about may have filled since.
  const isDone = ({ preview: { request } }: BundleLeg, i: number) =>
    steps[i]?.fate !== "unknown" || closing(request).length > 0;
  const done = new Set(known.filter(isDone).flatMap(({ preview: { request } }) => ticketsOf(request)));
  const rest = await ends.rest(done, closedBy(known)).catch(() => undefined);
  const preview = (planned: PlannedStep) =>
    previewStep(guard, planned).then(
      ({ leg }) => leg,
      (error) => {
        const why = [planned.refused(reasonsOf(error))];
        refused.push({ step: planned.label, sent: false, fate: "refused", ...problemOf(new Refusal(why)) });
        return [];
      },
    );
  known.push(...(await Promise.all((rest ?? []).map(preview))).flat());
  return { refused, unsure: !isOver || !rest || (ended.length > 0 && guard.unsure.any) };
}

function refuseStopped(guard: TradeGuard, bundle: Bundle): void {
  const reason = bundle.declined ?? aiStopReason(guard, bundle.kind === "grid") ?? guard.expired(bundle);
  if (reason) throw rejected(guard, bundle, [reason]);
}

function refuseRevoked(guard: TradeGuard, bundle: Bundle): void {
  const isGrid = bundle.kind === "grid";
  const revoked = givenUp(isGrid) ?? (isGrid && theCall().revoked?.());
  if (revoked) throw rejected(guard, bundle, [revoked]);
}

/** A grid goes as one trade or not at all. */
async function refuseMovedPrice(guard: TradeGuard, bundle: Bundle, clicked?: number): Promise<void> {
  const orders = ordersOf(bundle);
  if (orders.length === 0) return;
  const [{ preview: first }] = bundle.legs;
  first.clicked = clicked;
  const check = async (): Promise<Reason[]> => {
    const stills = stillCount();
    const problems = await recheckGrid(guard, orders);
    // Refused alone later, the order at the market would leave the others without it.
    if (problems.length === 0) {
      problems.push(...(await recheckAgreed(guard, first)), ...(await recheckClicked(guard, first)));
    }
    return stills === stillCount() ? problems : check();
  };
  await refuseFor(guard, bundle, check);
  await refuseFor(guard, bundle, () => recheckAgainst(guard, bundle));
  await refuseFor(guard, bundle, () => recheckReopens(guard, bundle));
  await refuseFor(guard, bundle, () => beyondDayProblems(guard, orders));
  await refuseFor(guard, bundle, () => widerAgain(guard, orders));
}

/** Its stops are judged together: some of them may come nearer. */
async function refuseLoosened(guard: TradeGuard, bundle: Bundle): Promise<void> {
  if (!bundle.legs.some(({ preview }) => changesLevels(preview.request) && preview.raisesRisk)) return;
  await refuseFor(guard, bundle, () => loosenedProblems(guard, requestsOf(bundle)));
  // Who clears the stops in bulk has said so.
  if (bundle.kind === "bulk") return;
  await refuseFor(guard, bundle, async () =>
    removedStopProblems(
      guard,
      bundle.legs.map(({ preview }) => preview),
    ),
  );
}

async function refuseFor(guard: TradeGuard, bundle: Bundle, check: () => Promise<Reason[]>): Promise<void> {
  const problems = await guardPersistence(guard)(check).catch((error) => {
    guard.auditSafe("failed", { ...bundleRow(bundle), detail: problemOf(error) });
    throw error;
  });
  if (problems.length > 0) throw rejected(guard, bundle, problems);
}

function rejected(guard: TradeGuard, bundle: Bundle, reasons: readonly Reason[]): Refusal {
  if (asksAgain(bundle, reasons)) return guard.refusal(bundle.asked, bundle.symbol, reasons);
  guard.auditSafe("rejected", { ...bundleRow(bundle), detail: remarks("reasons", reasons) });
  return new Refusal(reasons);
}

interface Confirmed {
  step: BundleStep;
  unlogged?: Unwritten;
  lineFailed?: boolean;
  /** Its answer is still out. */
  hangs?: Promise<unknown>;
}

function unsent(guard: TradeGuard, { label, preview }: BundleLeg, reason: Reason): Confirmed {
  const problem = problemOf(new Refusal([undone(preview.request, reason)]));
  guard.auditSafe("failed", { ...previewRow(preview), detail: problem });
  return { step: { step: label, sent: false, fate: "refused", ...problem } };
}

/**
 * Waits until the terminal tells what became of an order whose answer was lost. The next order isn't sent before that,
 * and not at all if it takes too long.
 */
async function isKnownAgain(guard: TradeGuard, bundle: Bundle, letPass: () => Promise<void>): Promise<boolean> {
  const pauseMs = guard.opts.lostMs ?? LOST_MS;
  const end = steadyNow() + KNOWN_PAUSES * pauseMs;
  for (;;) {
    await letPass();
    // No close waits until the terminal lists all.
    const isBack = await (bundle.kind === "grid" ? hasItsBroker : isLinked)(guard.broker);
    if (isBack && bundle.kind === "grid") await assistantEntries(guard).catch(() => {});
    if (isBack && (bundle.kind !== "grid" || !guard.unsure.any)) return true;
    if (bundle.declined || steadyNow() >= end) return false;
    await sleep(pauseMs);
  }
}

/** An order whose answer was lost, if it was found since. Its user reads of it with the others. */
async function foundOrder(
  { audit, broker, opts, unsure }: TradeGuard,
  { preview: { token } }: BundleLeg,
): Promise<Pick<BundleStep, "order" | "filled_volume"> | undefined> {
  let order: number | undefined;
  try {
    order = audit.sentWith([token], opts.accountKey ?? "").get(token) ?? undefined;
    if (order === undefined) return undefined;
    unsure.told([token]);
    const own = (await broker.getPositions()).find(({ ticket }) => ticket === order);
    if (!own) return { order };
    const filled_volume = own.volume;
    audit.lost.noteFill(opts.accountKey ?? "", order, { fill_price: own.price_open, filled_volume });
    return { order, filled_volume };
  } catch (error) {
    opts.log?.("what became of a lost order could not be read:", errorText(error));
    return order === undefined ? undefined : { order };
  }
}

async function confirmStep(
  guard: TradeGuard,
  leg: BundleLeg,
  persist: Persist,
  letPass: () => Promise<void>,
): Promise<Confirmed> {
  const confirm = () =>
    persist(async () => {
      await letPass();
      leg.leaving = confirmNow(guard, leg.preview);
      return leg.leaving;
    });
  try {
    const answer = await confirm().catch(async (error) => {
      if (fateOf(error) !== "refused" || !(await hasFilled(guard, leg))) throw error;
      await turnToPosition(guard, leg);
      return confirm();
    });
    const { audit_error, why } = answer;
    const unlogged = audit_error === undefined ? undefined : { audit_error, why };
    return { step: answeredStep(leg.label, leg.preview.request, answer), unlogged };
  } catch (error) {
    const gone = goneStep(leg.label, leg.preview.request, reasonsOf(error));
    if (gone) return { step: gone };
    const fate = fateOf(error);
    const found = fate === "unknown" ? await closedUnanswered(guard, leg.preview) : undefined;
    if (found?.open === 0) {
      guard.auditSafe("executed", { ...previewRow(leg.preview), detail: found });
      return { step: { step: leg.label, sent: true, fate: "sent", closed: found.closed } };
    }
    const closed = found && found.closed > 0 && { closed: found.closed };
    return {
      step: { step: leg.label, sent: false, fate, ...closed, ...problemOf(error) },
      lineFailed: isOfLine(error),
      hangs: error instanceof Error && error.cause instanceof HangingError ? error.cause.answer : undefined,
    };
  }
}

/** Whether the leg's waiting order is an open position by now; the broker gives that the order's number. */
async function hasFilled({ broker }: TradeGuard, { preview: { request }, onceFilled }: BundleLeg): Promise<boolean> {
  if (!onceFilled || !("ticket" in request)) return false;
  const { ticket } = request;
  await broker.prime({ ticket });
  const lists = await Promise.all([broker.getPositions(), broker.getPendingOrders()]).catch(() => [[], []]);
  const [isOpen, isWaiting] = lists.map((entries) => entries.some((entry) => entry.ticket === ticket));
  return isOpen && !isWaiting;
}

async function turnToPosition(guard: TradeGuard, leg: BundleLeg): Promise<void> {
  const { leg: next } = await previewStep(guard, leg.onceFilled!);
  // What has ended the order's step meanwhile ends the position's as well.
  const { token, era, declined, seen } = leg.preview;
  Object.assign(leg, next, { preview: { ...next.preview, token, era, declined, seen } });
}

function tell(guard: TradeGuard, progress: BundleProgress): void {
  try {
    guard.opts.onBundleProgress?.(progress);
  } catch {
    // A listener that fails must not stop the orders.
  }
}
