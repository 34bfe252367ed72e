import { type BundleStep, countEntries } from "../../../shared/orders.ts";
import { because, isFor, Refusal, toAi } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { type Problem, problemOf } from "../../../shared/result.ts";
import type { TradeReply, TradeRequest } from "../../bridge/records.ts";
import type { ConfirmResult } from "../confirm.ts";
import { closedBefore } from "../own-closes.ts";
import { ticketsOf } from "../turns.ts";
import { changesLevels, positionsLabel } from "./bundle.ts";

/** What to look for when steps have failed. `account` is its name for a user who has several. */
export function shortfall(
  steps: readonly BundleStep[],
  requests: readonly (TradeRequest | undefined)[],
  account: string | undefined,
): { warning: string; why: readonly Reason[] } {
  const { total, failed, unsure } = countEntries(steps);
  // All went through, and there is something to say of some, such as that only a part of a position closed.
  if (failed === 0) {
    const why = steps.flatMap((step) => step.why ?? []);
    return { warning: why.map(toAi).join("; "), why };
  }
  const isChange = requests.every(changesLevels);
  const undone = steps.filter(({ error }) => error !== undefined);
  // Nothing else is to be looked for where all of these had filled before their cancel.
  if (!isChange && undone.every(({ why }) => isFor(why, "order_filled", "order_closed"))) {
    const why = undone.flatMap((step) => step.why ?? []);
    return { warning: why.map(toAi).join("; "), why };
  }
  const why =
    unsure > 0
      ? [because("steps_unsure", { unsure, total, failed: failed - unsure, account })]
      : isChange
        ? levelsKept(steps, total)
        : [because("steps_failed", { failed, total })];
  return { warning: why.map(toAi).join("; "), why };
}

/** What closed or was cancelled before it could get new levels keeps none. */
function levelsKept(steps: readonly BundleStep[], total: number): Reason[] {
  const isGone = ({ why }: BundleStep) =>
    isFor(why, "order_gone", "ea_order_gone", "order_closed", "position_gone", "ea_position_gone");
  const kept = steps.filter((step) => step.error !== undefined && !isGone(step));
  const gone = steps.filter(isGone).length;
  return [
    ...(kept.length > 0 ? [because("levels_kept", { failed: kept.length, total, why: reasonsAmong(kept) })] : []),
    ...(gone > 0 ? [because("levels_gone", { gone, total })] : []),
  ];
}

/** The step of what had gone before its turn: its stop, or its user in MT5, was first, and what was asked for is so. */
export function goneStep(label: string, request: TradeRequest | undefined, why: readonly Reason[] = []) {
  const isGone =
    (request?.action === "cancel" && isFor(why, "order_gone", "ea_order_gone")) ||
    (request?.action === "close" && isFor(why, "position_gone", "ea_position_gone"));
  return isGone
    ? ({ step: label, sent: true, fate: "sent", gone: ticketsOf(request) } satisfies BundleStep)
    : undefined;
}

/** Why a request hasn't left; where it was about what is at the broker already, that stays as it was. */
export function undone(request: TradeRequest, reason: Reason): Reason {
  if (request.action === "open" || !isFor([reason], "sending_stopped", "rest_unsent")) return reason;
  const deed = request.action === "cancel" ? "cancel" : request.action.startsWith("close") ? "close" : "change";
  return because("step_undone", { deed, isStopped: isFor([reason], "sending_stopped") });
}

export const hasLeft = (steps: readonly Pick<BundleStep, "sent" | "fate">[]): boolean =>
  steps.some(({ sent, fate }) => sent || fate === "unknown");

/** Whoever reads that no order was sent, though some of those before it were, would ask for all of them again. */
export function asRest<Step extends Partial<Problem>>(step: Step, before: Parameters<typeof hasLeft>[0]): Step {
  const { why = [] } = step;
  if (!hasLeft(before) || !isFor(why, "ai_paused", "ai_orders_held", "declined_ask_first", "terminal_prepares"))
    return step;
  const rest = why.map(({ code, facts }) => ({ code, facts: { ...facts, rest: true } }));
  return { ...step, ...problemOf(new Refusal(rest)) };
}

const numbersIn = ({ step }: BundleStep): readonly string[] => step.match(/\d+/g) ?? [];

/**
 * Each order once, by its last step; one that had filled before its cancel as the position that was closed instead. Of those
 * that filled only in part, `waiting` are still there.
 */
export function toldOnce(steps: readonly BundleStep[], waiting: readonly number[]): BundleStep[] {
  const closed = new Set(steps.filter(({ step }) => step.startsWith("position")).flatMap(numbersIn));
  for (const ticket of waiting) closed.delete(String(ticket));
  const lasts = new Map(steps.map((one) => [one.step, one]));
  return steps.filter(
    (one) => lasts.get(one.step) === one && !(one.step.startsWith("order") && closed.has(numbersIn(one)[0])),
  );
}

/** Once each, with the figures of the first step that it kept from being done. */
function reasonsAmong(steps: readonly BundleStep[]): readonly Reason[] {
  const all = steps.flatMap(({ error, why = [] }) => (error === undefined ? [] : why));
  return all.filter(({ code }, i) => all.findIndex((other) => other.code === code) === i);
}

/** What became of a step that was answered. */
export function answeredStep(
  label: string,
  request: TradeRequest | undefined,
  { executed, fate, result }: ConfirmResult,
): BundleStep {
  const { order, deal, filled_volume, changed, warning, sent } = result;
  const numbers = {
    ...(typeof order === "number" && { order }),
    ...(deal && { deal }),
    ...(filled_volume && { filled_volume }),
    ...(changed && { changed }),
  };
  const closed = Array.isArray(sent) && { closed: sent.length };
  const unclosed = warning !== undefined && { error: warning, why: result.why };
  const step = { step: label, sent: executed, ...(fate && { fate }), ...numbers, ...closed, ...unclosed };
  return { ...step, ...withoutGone(request, result) };
}

/** Of positions that were to close together, some may have been closed before. */
function withoutGone(request: TradeRequest | undefined, result: TradeReply): Partial<BundleStep> {
  const gone = closedBefore(result);
  if (request?.action !== "close_many" || gone.length === 0) return {};
  const closed = request.tickets
    .split(",")
    .map(Number)
    .filter((ticket) => !gone.includes(ticket));
  return { gone, ...(closed.length > 0 ? { step: positionsLabel(closed) } : { closed: gone.length }) };
}
