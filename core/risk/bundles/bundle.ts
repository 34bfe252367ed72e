import { errorText } from "../../../shared/error-text.ts";
import type { BundleProgress, BundleStep, TradePreview } from "../../../shared/orders.ts";
import { fateOf } from "../../../shared/result.ts";
import { NoAnswerError } from "../../bridge/no-answer.ts";
import type { TradeReply, TradeRequest } from "../../bridge/records.ts";
import type { Persist } from "../../broker/line.ts";
import { type ConfirmResult, confirmNow } from "../confirm.ts";
import { jointFate } from "../fate.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { failureLine, GuardError } from "../guard-error.ts";
import { aiStopReason } from "../halt.ts";
import { type Confirmable, DECLINED, type StoredPreview } from "../open-previews.ts";
import { guardPersistence } from "../persistence.ts";
import type { Figures } from "../previews/prepared.ts";
import { gridIdOf } from "./grid-legs.ts";

/** Single previews that are confirmed with one token. */
export interface Bundle extends Confirmable {
  kind: "grid" | "grid_action" | "bulk";
  /** In the order of sending. */
  legs: BundleLeg[];
  /** 0 for a bulk action. */
  grid_id: number;
  /** The profit at which the expert closes the whole grid. */
  basket?: number;
}

interface BundleLeg {
  label: string;
  /** Out of the guard's reach: it can be confirmed with its bundle only, and as long as that. */
  preview: StoredPreview;
}

type BasketOutcome =
  | { set: true; target: number; tickets: number[] }
  | { set: false; target: number; note: string }
  | { set: false; target: number; error: string };

/** One step of a bundle that is still to be previewed. */
export interface PlannedStep<P extends TradePreview<Figures> = TradePreview<Figures>> {
  label: string;
  preview: () => Promise<P>;
}

/**
 * Previews the steps one after another. A refused step doesn't keep the others from being looked at: the caller learns
 * every reason at once. Only what ends the whole bundle ends it early.
 */
export async function previewSteps<P extends TradePreview<Figures>>(
  guard: TradeGuard,
  asked: Asked,
  symbol: string | undefined,
  steps: readonly PlannedStep<P>[],
) {
  const { era } = guard;
  const legs: BundleLeg[] = [];
  const previews: P[] = [];
  const refused: string[] = [];
  for (const { label, preview } of steps) {
    if (unfit(guard, era)) break;
    try {
      const made = await preview();
      legs.push({
        label,
        preview: { ...guard.previews.take(made.confirm_token), expiresAt: Number.POSITIVE_INFINITY },
      });
      previews.push(made);
    } catch (error) {
      refused.push(`${label}: ${failureLine(error)}`);
    }
  }
  const reason = unfit(guard, era);
  if (reason) throw guard.refusal(asked, symbol, [reason]);
  return { legs, previews, refused };
}

/** Why the steps can't be confirmed together any more: their caller was paused, or the first ones were dropped. */
function unfit(guard: TradeGuard, era: number): string | undefined {
  if (era !== guard.era) return "the limits or the mode changed during the preview; run the preview again";
  return aiStopReason(guard);
}

/** For bundles that go as a whole or not at all. */
export async function previewWhole<P extends TradePreview<Figures>>(
  guard: TradeGuard,
  asked: Asked,
  symbol: string,
  steps: readonly PlannedStep<P>[],
) {
  const { legs, previews, refused } = await previewSteps(guard, asked, symbol, steps);
  if (refused.length > 0) throw new GuardError(refused);
  return { legs, previews };
}

/** A step without an answer is not among those that did not go through: whoever believed that would send it again. */
function shortfall(steps: readonly BundleStep[], failed: number): string {
  const unknown = steps.filter(({ fate }) => fate === "unknown").length;
  const rest = failed > unknown ? `, and ${failed - unknown} did not` : "";
  const told =
    unknown > 0
      ? `${unknown} of ${steps.length} MAY have gone through${rest}`
      : `${failed} of ${steps.length} did not go through`;
  return `${told}. Check get_positions and get_pending_orders before doing anything else.`;
}

/** Sends the steps one after another inside the current turn. A failed step never stops the ones after it. */
export async function confirmBundle(guard: TradeGuard, bundle: Bundle): Promise<ConfirmResult> {
  refuseStopped(guard, bundle);
  const { mode } = guard;
  bundle.left = mode;
  const dryRun = mode === "DRY_RUN";
  const total = bundle.legs.length;
  const steps: BundleStep[] = [];
  let failed = 0;
  let unwritten: string | undefined;
  // A terminal that is gone for some seconds must not leave half a grid.
  const persist = guardPersistence(guard);
  for (const leg of bundle.legs) {
    const { step, audit_error } = await confirmStep(guard, leg, persist);
    unwritten ??= audit_error;
    steps.push(step);
    if (step.error !== undefined) failed += 1;
    const done = steps.length;
    tell(guard, {
      token: bundle.token,
      grid_id: bundle.grid_id,
      account: bundle.account,
      done,
      total,
      ok: done - failed,
      failed,
      step,
    });
  }

  const basket = bundle.basket === undefined ? undefined : await setBasket(guard, bundle, steps, dryRun);
  const ok = total - failed;
  const result = {
    dry_run: dryRun,
    comment: `${ok} of ${total} ${dryRun ? "validated" : "done"}`,
    ...(bundle.kind !== "bulk" && { grid_id: bundle.grid_id }),
    steps,
    done: ok,
    failed,
    ...(basket && { basket }),
    ...(failed > 0 && { warning: shortfall(steps, failed) }),
  } satisfies TradeReply;
  return {
    mode,
    executed: !dryRun && steps.some((step) => step.sent),
    ...(dryRun
      ? { note: "DRY_RUN: the broker accepted the requests, but nothing was sent." }
      : { fate: jointFate(steps) }),
    ...(unwritten && { audit_error: unwritten }),
    result,
  };
}

export function bundleRow({ token, kind, symbol, grid_id, account }: Bundle) {
  const request = kind === "bulk" ? { bulk: true } : { grid_id };
  return { token, action: kind, symbol, request, account };
}

function refuseStopped(guard: TradeGuard, bundle: Bundle): void {
  const reason =
    (bundle.declined && DECLINED) ??
    aiStopReason(guard, bundle.kind === "grid") ??
    (guard.now() > bundle.expiresAt ? guard.expiredText() : undefined);
  if (!reason) return;
  guard.auditSafe("rejected", { ...bundleRow(bundle), detail: { reasons: [reason] } });
  throw new GuardError([reason]);
}

async function confirmStep(
  guard: TradeGuard,
  { label, preview }: BundleLeg,
  persist: Persist,
): Promise<{ step: BundleStep; audit_error?: string }> {
  try {
    const { executed, fate, result, audit_error } = await persist(() => confirmNow(guard, preview));
    const order = typeof result.order === "number" && { order: result.order };
    return { step: { step: label, sent: executed, ...(fate && { fate }), ...order }, audit_error };
  } catch (error) {
    return { step: { step: label, sent: false, fate: fateOf(error), error: errorText(error) } };
  }
}

function tell(guard: TradeGuard, progress: BundleProgress): void {
  try {
    guard.opts.onBundleProgress?.(progress);
  } catch {
    // Whoever watches must not stop the orders.
  }
}

/** What of a grid is at the broker now; nothing when it can't be asked. */
async function membersOf({ broker }: TradeGuard, gridId: number): Promise<number[]> {
  const entries = await Promise.all([broker.getPositions(), broker.getPendingOrders()]).catch(() => []);
  return entries.flat().flatMap(({ ticket, comment }) => (gridIdOf(comment) === gridId ? ticket : []));
}

/** Hands the expert the profit target of the whole grid, over the orders that exist now. */
async function setBasket(
  guard: TradeGuard,
  bundle: Bundle,
  steps: readonly BundleStep[],
  dryRun: boolean,
): Promise<BasketOutcome> {
  const target = bundle.basket!;
  if (dryRun) return { set: false, target, note: "DRY_RUN: no order exists, so no profit target was set" };
  const sent = steps.flatMap((step) => (step.sent && step.order !== undefined ? [step.order] : []));
  // Left out, an order whose answer was lost would stay open when the others close.
  const found = steps.some(({ fate }) => fate === "unknown") ? await membersOf(guard, bundle.grid_id) : [];
  const tickets = [...new Set([...sent, ...found])];
  if (tickets.length === 0) return { set: false, target, note: "no order of the grid was sent" };

  const request: TradeRequest = { action: "basket", id: bundle.grid_id, target, tickets: tickets.join(",") };
  const row = { ...bundleRow(bundle), action: "basket", request };
  try {
    const setTarget = async () => {
      const stop = guard.mode === "DRY_RUN" ? "DRY_RUN was switched on meanwhile" : aiStopReason(guard);
      if (stop) throw new GuardError([stop]);
      await guard.broker.trade(request, false);
    };
    await guardPersistence(guard)(setTarget, { twice: true });
    guard.auditSafe("executed", { ...row, detail: { tickets } });
    return { set: true, target, tickets };
  } catch (error) {
    const lost = error instanceof NoAnswerError;
    guard.auditSafe(lost ? "unknown" : "failed", { ...row, detail: { error: errorText(error) } });
    const told = lost
      ? `No answer from MT5 (${errorText(error)}). The profit target MAY have been set: check list_grids.`
      : `the profit target was not set: ${errorText(error)}`;
    return { set: false, target, error: told };
  }
}
