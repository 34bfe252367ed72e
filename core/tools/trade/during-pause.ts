import { setTimeout as sleep } from "node:timers/promises";
import { conditionedOrder, conditionText } from "../../../shared/condition-text.ts";
import { oneLine } from "../../../shared/one-line.ts";
import type { TradingAccount } from "../../accounts/trading-account.ts";
import { type AutomationOf, SKIPPED_IN_PAUSE } from "../../automation/records.ts";
import type { Runtime } from "../../runtime.ts";
import { askedByTask } from "../work-left.ts";

/** The answer to a stop doesn't wait any longer for a terminal. */
const LIST_MS = 2000;

const told = (rt: Runtime, { id, account, data }: AutomationOf<"task">) => ({
  id,
  account,
  prompt: oneLine(askedByTask(rt, data) ?? data.prompt, 100),
});

/** The tasks whose next run will be skipped if trading by AI is still paused by then. No routine is that asks no AI. */
export function dueMeanwhile(rt: Runtime) {
  const tasks = rt.automations
    .list("task", { status: "pending" })
    .filter(({ data }) => askedByTask(rt, data) !== undefined)
    .sort((a, b) => Date.parse(a.due_at) - Date.parse(b.due_at))
    .map((row) => ({ ...told(rt, row), next_run: row.due_at }));
  if (tasks.length === 0) return undefined;
  const note =
    "A scheduled task that comes due during the pause is SKIPPED, and not made up for after it: tell the user what it was to do.";
  return { tasks, note };
}

/** The tasks whose last run was skipped for a pause that began then. */
export function skippedSince(rt: Runtime, since: string) {
  const tasks = ["missed", "pending", "done"]
    .flatMap((status) => rt.automations.list("task", { status }))
    .filter(({ data }) => data.last_result === SKIPPED_IN_PAUSE && (data.left_out_at ?? "") >= since)
    .map((row) => ({ ...told(rt, row), next_run: row.status === "pending" ? row.due_at : null }));
  if (tasks.length === 0) return undefined;
  const note =
    "These scheduled tasks came due during the pause and did NOT run: tell the user. One without next_run won't run any more: do its work now if it is still wanted, or set it anew with schedule_task.";
  return { tasks, note };
}

const armed = ({ id, account, data }: AutomationOf<"conditional">) => ({
  id,
  account,
  order: conditionText(conditionedOrder(data.order, data.symbol), data.condition),
});

/** The conditional orders that a pause ends if their conditions come true in it. */
export function armedMeanwhile(rt: Runtime) {
  const orders = rt.automations.list("conditional", { status: "pending" }).map(armed);
  if (orders.length === 0) return undefined;
  const note =
    "A conditional order whose condition comes true during the pause is USED UP: it isn't sent, not even after the pause. Tell the user.";
  return { orders, note };
}

/** Those that were given up since a pause began. */
export function usedUpSince(rt: Runtime, since: string) {
  const orders = rt.automations
    .list("conditional", { status: "failed" })
    .filter(({ data }) => (data.ended_at ?? data.triggered_at ?? "") >= since)
    .map((row) => ({ ...armed(row), why: row.data.error }));
  if (orders.length === 0) return undefined;
  const note =
    "These conditional orders ended during the pause and don't wait any more: tell the user. Set one anew only if they still want it.";
  return { orders, note };
}

/** The orders that wait at the brokers: a pause leaves them there, and takes away every AI's way to cancel them. */
export async function leftAtBroker({ accounts, waitingOrders }: Runtime) {
  const count = async ({ key, broker }: TradingAccount) => {
    const late = sleep(LIST_MS, undefined, { ref: false });
    const listed = await Promise.race([broker.getPendingOrders(), late]).catch(() => undefined);
    // As they were last seen, where the terminal is away.
    return { account: key, pending_orders: (listed ?? waitingOrders.waiting(key)).length };
  };
  const counts = await Promise.all([...accounts.values()].map(count));
  const waiting = counts.filter(({ pending_orders }) => pending_orders > 0);
  if (waiting.length === 0) return undefined;
  const note =
    "These orders still wait at the broker and can open positions. No AI can cancel them during the pause: tell the user, who can do so in the app or in MT5.";
  return { waiting, note };
}
