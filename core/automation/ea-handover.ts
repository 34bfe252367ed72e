import { z } from "zod";
import { because, Refusal, reasonsOf, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { OrderError } from "../../shared/result.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import type { EaCondParams } from "../bridge/records.ts";
import type { CondOrder } from "../risk/conditional.ts";
import type { Runtime } from "../runtime.ts";
import { watchHere } from "./ea-conditions.ts";
import { expertsShare } from "./ea-room.ts";
import { eaCondsDirty } from "./ea-state.ts";
import { endOf, isWithAnother, sendGuard, toldNow } from "./ea-told.ts";
import type { ConditionalRow } from "./outcome.ts";
import type { ConditionalOrder } from "./records.ts";
import { endUnheld, settle } from "./settle.ts";
import { cancelledBy } from "./store.ts";

const added = z.object({ status: z.string() });

export function eaParams(
  id: number,
  { condition, after_bar }: Pick<ConditionalOrder, "condition" | "after_bar">,
  dueAt: string,
  createdBy: string,
  order: CondOrder,
): EaCondParams {
  return {
    id,
    cond: condition.type,
    level: condition.level,
    ...(condition.timeframe && { tf: condition.timeframe }),
    after: after_bar,
    due: endOf(dueAt),
    by: createdBy,
    ...order,
  };
}

/** Reads the row again: the runner may have changed it while a tool waited for the expert. */
function reread(rt: Runtime, row: ConditionalRow): ConditionalRow {
  const now = rt.automations.get(row.id);
  return now?.kind === "conditional" ? now : row;
}

/**
 * Gives a new order to the expert, unless this program has to watch it, and answers its row; if the expert surely doesn't hold it
 * after a failure, the row is gone, or again what it was `before`. Runs in the account's context.
 */
export async function handToExpert(rt: Runtime, row: ConditionalRow, before?: ConditionalRow): Promise<ConditionalRow> {
  const { key, broker, guard } = rt.account();
  const params = eaParams(row.id, row.data, row.due_at, row.created_by, guard.condRequest(row.data.order));
  let unanswered = false;
  async function add(): Promise<string> {
    unanswered = true;
    const { status } = added.parse(await broker.condAdd(params));
    unanswered = false;
    return status;
  }
  try {
    if (!(await expertsShare(rt, key)).has(row.id)) {
      rt.automations.note(row.id, { data: { ...reread(rt, row).data, ea_params: params } });
      watchHere(rt, row);
      return reread(rt, row);
    }
    // The limits first: the order may come true in the very next tick.
    await sendGuard(rt);
    // An entry of an earlier install may have the same id.
    if ((await add()) !== "pending") {
      await broker.condDel(row.id);
      const status = await add();
      if (status !== "pending") throw new Error(`the EA answered ${status}`);
    }
  } catch (error) {
    await takeBack(rt, row, reasonsOf(error), unanswered, before);
  } finally {
    eaCondsDirty(key);
  }
  rt.automations.note(row.id, {
    data: { ...reread(rt, row).data, ea_params: params, ea_expert: rt.bridge.expertOf(key), ...toldNow(rt) },
  });
  return reread(rt, row);
}

/**
 * The expert may hold this cancelled order, and send it, until it answers again: the row says so for as long. Answers the
 * error that tells it.
 */
function stillHeld(rt: Runtime, row: ConditionalRow, reason: Reason): OrderError {
  const { status, data } = reread(rt, row);
  const told = { error: toAi(reason), why: [reason] };
  if (status === "cancelled") rt.automations.note(row.id, { data: { ...data, ...told } });
  return new OrderError(told.error, { fate: "unknown", why: told.why, conditional: row.id });
}

/**
 * Removes an order that could not be handed over, and throws why. If the expert has carried it out already, the row
 * stays and nothing is thrown. `mayHold`: the expert never said whether it took the order.
 */
async function takeBack(
  rt: Runtime,
  row: ConditionalRow,
  why: readonly Reason[],
  mayHold: boolean,
  before?: ConditionalRow,
): Promise<void> {
  const taken = await rt
    .account()
    .broker.condDel(row.id)
    .catch(() => undefined);
  if (mayHold && taken?.status && taken.status !== "pending") await settle(rt, reread(rt, row), taken);
  if (reread(rt, row).data.triggered_at) return;
  const maybe = mayHold && taken === undefined;
  const reason = because("conditional_untaken", { why, maybe });
  if (maybe) {
    rt.automations.note(row.id, { status: "cancelled" }, "pending");
    rt.automations.note(row.id, { data: { ...reread(rt, row).data, ...toldNow(rt) } });
    throw stillHeld(rt, row, reason);
  }
  if (before) rt.automations.put(before);
  else rt.automations.remove(row.id);
  throw new Refusal([reason]);
}

/**
 * Takes a waiting order out of the expert, and answers whether it is cancelled. It is so on disk before the expert is
 * asked: were it still waiting there when the program is killed, the next start would give it to the expert again. If the
 * expert was too late, the row notes what became of the order. If its answer is lost, the order stays cancelled. On a full
 * disk it is taken out all the same, and its user is told what a restart would do.
 */
export async function takeFromExpert(rt: Runtime, row: ConditionalRow): Promise<boolean> {
  const { key, broker } = rt.account();
  const cancelled = { ...reread(rt, row).data, ...cancelledBy() };
  if (!rt.automations.note(row.id, { status: "cancelled", data: cancelled }, "pending")) return false;
  if (isWithAnother(rt, row)) throw stillHeld(rt, row, because("conditional_with_another", { cancelled: true }));
  try {
    const taken = await broker.condDel(row.id);
    if (taken.status && taken.status !== "pending") await settle(rt, reread(rt, row), taken);
    else if (!taken.status && reread(rt, row).status === "cancelled") await endUnheld(rt, reread(rt, row), Date.now());
  } catch (error) {
    eaCondsDirty(key);
    if (!(error instanceof NoAnswerError)) {
      rt.automations.note(row.id, { status: "pending" }, "cancelled");
      throw error;
    }
    // The expert's list may have shown meanwhile what became of it.
    const { status, data } = reread(rt, row);
    const isHeld = status === "cancelled" && data.ended_at === undefined;
    if (isHeld) throw stillHeld(rt, row, because("conditional_cancel_unanswered"));
  }
  const { status, data } = reread(rt, row);
  if (status !== "cancelled") return false;
  rt.automations.note(row.id, { data: { ...data, ended_at: new Date().toISOString() } });
  return true;
}
