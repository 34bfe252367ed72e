import { errorText } from "../../../shared/error-text.ts";
import type { BundleProgress, BundleStep, TradePreview } from "../../../shared/orders.ts";
import { because, Refusal, reasonsOf, toAi } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { fateOf, type Problem, problemOf } from "../../../shared/result.ts";
import { NoAnswerError } from "../../bridge/no-answer.ts";
import type { TradeReply, TradeRequest } from "../../bridge/records.ts";
import type { Persist } from "../../broker/line.ts";
import { type ConfirmResult, confirmNow } from "../confirm.ts";
import { jointFate } from "../fate.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { aiStopReason } from "../halt.ts";
import type { Confirmable, StoredPreview } from "../open-previews.ts";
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

type Unwritten = Pick<ConfirmResult, "audit_error" | "why">;

type BasketOutcome =
  | { set: true; target: number; tickets: number[] }
  | { set: false; target: number; note: string; why: readonly Reason[] }
  | ({ set: false; target: number } & Problem);

/** One step of a bundle that is still to be previewed. */
export interface PlannedStep<P extends TradePreview<Figures> = TradePreview<Figures>> {
  label: string;
  /** Tells which of them it was that is refused. */
  refused: (why: readonly Reason[]) => Reason;
  preview: () => Promise<P>;
}

export const positionLeg = (tickets: readonly number[], preview: PlannedStep["preview"]): PlannedStep => ({
  label: `${tickets.length > 1 ? "positions" : "position"} ${tickets.join(", ")}`,
  refused: (why) => because("position_refused", { tickets, why }),
  preview,
});

export const orderLeg = (ticket: number, preview: PlannedStep["preview"]): PlannedStep => ({
  label: `order ${ticket}`,
  refused: (why) => because("order_refused", { ticket, why }),
  preview,
});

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
  const refused: Reason[] = [];
  for (const { label, refused: asRefused, preview } of steps) {
    if (unfit(guard, era)) break;
    try {
      const made = await preview();
      legs.push({
        label,
        preview: { ...guard.previews.take(made.confirm_token), expiresAt: Number.POSITIVE_INFINITY },
      });
      previews.push(made);
    } catch (error) {
      refused.push(asRefused(reasonsOf(error)));
    }
  }
  const reason = unfit(guard, era);
  if (reason) throw guard.refusal(asked, symbol, [reason]);
  return { legs, previews, refused };
}

/** Why the steps can't be confirmed together any more: their caller was paused, or the first ones were dropped. */
function unfit(guard: TradeGuard, era: number): Reason | undefined {
  if (era !== guard.era) return because("limits_changed");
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
  if (refused.length > 0) throw new Refusal(refused);
  return { legs, previews };
}

function shortfall(steps: readonly BundleStep[], failed: number): { warning: string; why: readonly Reason[] } {
  const total = steps.length;
  const unsure = steps.filter(({ fate }) => fate === "unknown").length;
  const reason =
    unsure > 0
      ? because("steps_unsure", { unsure, total, failed: failed - unsure })
      : because("steps_failed", { failed, total });
  return { warning: toAi(reason), why: [reason] };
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
  let unwritten: Unwritten | undefined;
  // A terminal that is gone for some seconds must not leave half a grid.
  const persist = guardPersistence(guard);
  for (const leg of bundle.legs) {
    const { step, unlogged } = await confirmStep(guard, leg, persist);
    unwritten ??= unlogged;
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
    ...(failed > 0 && shortfall(steps, failed)),
  } satisfies TradeReply;
  return {
    mode,
    executed: !dryRun && steps.some((step) => step.sent),
    ...(dryRun
      ? { note: "DRY_RUN: the broker accepted the requests, but nothing was sent." }
      : { fate: jointFate(steps) }),
    ...unwritten,
    result,
  };
}

export function bundleRow({ token, kind, symbol, grid_id, account }: Bundle) {
  const request = kind === "bulk" ? { bulk: true } : { grid_id };
  return { token, action: kind, symbol, request, account };
}

function refuseStopped(guard: TradeGuard, bundle: Bundle): void {
  const reason =
    (bundle.declined && because("declined")) ??
    aiStopReason(guard, bundle.kind === "grid") ??
    (guard.now() > bundle.expiresAt ? guard.expired() : undefined);
  if (!reason) return;
  guard.auditSafe("rejected", { ...bundleRow(bundle), detail: { reasons: [toAi(reason)] } });
  throw new Refusal([reason]);
}

async function confirmStep(
  guard: TradeGuard,
  { label, preview }: BundleLeg,
  persist: Persist,
): Promise<{ step: BundleStep; unlogged?: Unwritten }> {
  try {
    const { executed, fate, result, audit_error, why } = await persist(() => confirmNow(guard, preview));
    const order = typeof result.order === "number" && { order: result.order };
    const unlogged = audit_error === undefined ? undefined : { audit_error, why };
    return { step: { step: label, sent: executed, ...(fate && { fate }), ...order }, unlogged };
  } catch (error) {
    return { step: { step: label, sent: false, fate: fateOf(error), ...problemOf(error) } };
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
  const unset = (reason: Reason) => ({ set: false, target, note: toAi(reason), why: [reason] }) as const;
  if (dryRun) return unset(because("grid_target_simulated"));
  const sent = steps.flatMap((step) => (step.sent && step.order !== undefined ? [step.order] : []));
  // Left out, an order whose answer was lost would stay open when the others close.
  const found = steps.some(({ fate }) => fate === "unknown") ? await membersOf(guard, bundle.grid_id) : [];
  const tickets = [...new Set([...sent, ...found])];
  if (tickets.length === 0) return unset(because("grid_unsent"));

  const request: TradeRequest = { action: "basket", id: bundle.grid_id, target, tickets: tickets.join(",") };
  const row = { ...bundleRow(bundle), action: "basket", request };
  try {
    const setTarget = async () => {
      const stop = guard.mode === "DRY_RUN" ? because("simulation_began") : aiStopReason(guard);
      if (stop) throw new Refusal([stop]);
      await guard.broker.trade(request, false);
    };
    await guardPersistence(guard)(setTarget, { twice: true });
    guard.auditSafe("executed", { ...row, detail: { tickets } });
    return { set: true, target, tickets };
  } catch (error) {
    const lost = error instanceof NoAnswerError;
    guard.auditSafe(lost ? "unknown" : "failed", { ...row, detail: { error: errorText(error) } });
    const reason = because(lost ? "grid_target_unsure" : "grid_target_unset", { why: reasonsOf(error) });
    return { set: false, target, error: toAi(reason), why: [reason] };
  }
}
