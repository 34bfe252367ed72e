import type { TradingAccount } from "../accounts/trading-account.ts";
import type { EaAlert } from "../bridge/records.ts";
import { onAccount } from "../call/call.ts";
import { noteAlerts } from "../risk/lost-rules.ts";
import { isAlike } from "../risk/own-alerts.ts";
import type { Runtime } from "../runtime.ts";
import type { AlertsBack } from "./records.ts";

/** From a try that failed to the next. */
const AGAIN_MS = 60_000;

interface Outcome {
  done: number;
  /** Those that somebody has set again. */
  kept: number;
  left: AlertsBack;
  /** Why each of these is left. */
  errors: ReadonlyMap<EaAlert, unknown>;
}

const count = ({ set, deleted }: AlertsBack): number => set.length + deleted.length;

/** What is still to be done. An alert that has fired is neither deleted nor armed again. */
async function undone(rt: Runtime, { key, broker }: TradingAccount, { set, deleted }: AlertsBack): Promise<AlertsBack> {
  const waiting = (await broker.listAlerts()).filter(({ state }) => state === "active");
  const byAis = rt.audit.expertRules(key).flatMap((rule) => (rule.action === "alert" && rule.by ? rule.id : []));
  // What another AI has set may still go.
  const users = waiting.filter(({ id }) => !byAis.includes(id) && !set.some((alert) => alert.id === id));
  return {
    set: set.filter((alert) => waiting.some((one) => one.id === alert.id && isAlike(one, alert))),
    deleted: deleted.filter((alert) => !users.some((one) => isAlike(one, alert))),
  };
}

async function carryOut(rt: Runtime, account: TradingAccount, asked: AlertsBack): Promise<Outcome> {
  const { key, broker } = account;
  const todo = await undone(rt, account, asked);
  const errors = new Map<EaAlert, unknown>();
  const setBy = new Map<number, undefined>();
  const each = (alerts: readonly EaAlert[], putBack: (alert: EaAlert) => Promise<unknown>) =>
    alerts.map((alert) => putBack(alert).catch((error) => errors.set(alert, error)));
  await Promise.all([
    ...each(todo.set, ({ id }) => {
      // Else it would be taken for one that the expert has lost, and be set again.
      rt.audit.dropExpertRule(key, { action: "alert", id });
      return broker.deleteAlerts(id);
    }),
    ...each(todo.deleted, async ({ kind, threshold, symbol }) => {
      const { id } = await broker.setAlert(kind, threshold, symbol || undefined);
      setBy.set(id, undefined);
    }),
  ]);
  const [set, deleted] = [todo.set, todo.deleted].map((alerts) => alerts.filter((alert) => errors.has(alert)));
  const failed = { set, deleted };
  // Where only the answer was lost, the expert has done it.
  const left = errors.size > 0 ? await undone(rt, account, failed).catch(() => failed) : failed;
  await noteAlerts(rt, account, setBy).catch(() => {});
  return { done: count(todo) - count(left), kept: asked.deleted.length - todo.deleted.length, left, errors };
}

/** What can't be done now is noted, and done as soon as it can be. */
export async function putAlertsBack(rt: Runtime, key: string, asked: AlertsBack): Promise<Outcome> {
  const account = rt.accounts.get(key);
  const tried = account && rt.bridge.isConnected(key) && (await carryOut(rt, account, asked).catch(() => undefined));
  const outcome = tried || { done: 0, kept: 0, left: asked, errors: new Map() };
  if (count(outcome.left) > 0) rt.automations.add("alerts_back", key, outcome.left, "user", Date.now());
  return outcome;
}

/** Does what had to wait for its terminal, also since before the program was closed. */
export async function putWaitingAlertsBack(rt: Runtime, now: number): Promise<void> {
  const { automations } = rt;
  const waiting = automations.list("alerts_back", { status: "pending" });
  const due = waiting.filter(
    ({ account, due_at }) => account && rt.bridge.isConnected(account) && Date.parse(due_at) <= now,
  );
  await Promise.all(
    due.map(async ({ id, account: key, data }) => {
      const account = rt.accounts.get(key ?? "");
      if (!account) return;
      // Rounds don't wait for each other.
      automations.patch(id, { due: now + AGAIN_MS });
      const { left } = await onAccount(account, () => carryOut(rt, account, data));
      if (count(left) > 0) automations.patch(id, { data: left });
      else automations.remove(id);
    }),
  );
}
