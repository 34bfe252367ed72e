import type { TradingAccount } from "../accounts/trading-account.ts";
import { groupBy } from "../analysis/group-by.ts";
import type { EaAlert } from "../bridge/records.ts";
import { onAccount } from "../call/call.ts";
import { noteAlerts } from "../risk/lost-rules.ts";
import { isAlike } from "../risk/own-alerts.ts";
import type { Runtime } from "../runtime.ts";
import type { AlertsBack, MadeAlert } from "./records.ts";

/** From a try that failed to the next. */
const AGAIN_MS = 60_000;

interface Outcome {
  done: number;
  /** Those that somebody has set again. */
  kept: number;
  left: AlertsBack;
  /** Why each of these is left. */
  errors: ReadonlyMap<MadeAlert, unknown>;
}

export async function madeAlerts(rt: Runtime, { key, broker }: TradingAccount): Promise<MadeAlert[]> {
  const listed = await broker.listAlerts();
  const rules = rt.audit.rules.of(key).filter((rule) => rule.action === "alert");
  const makers = new Map(rules.map(({ id, by }) => [id, by]));
  return listed.map((alert) => ({ ...alert, by: alert.state === "active" ? makers.get(alert.id) : undefined }));
}

type Made = Parameters<typeof isAlike>[0] & Pick<MadeAlert, "id" | "by">;

/** Whoever changes an alert or puts it back gives it another number: an AI's is known by what it is, and by its maker. */
export const isSameAlert = (one: Made, other: Made): boolean =>
  isAlike(one, other) && (one.id === other.id || (one.by !== undefined && one.by === other.by));

const count = ({ set, deleted }: AlertsBack): number => set.length + deleted.length;

/** What is still to be done. An alert that has fired is neither deleted nor armed again. */
async function undone(rt: Runtime, account: TradingAccount, { set, deleted }: AlertsBack): Promise<AlertsBack> {
  const listed = await madeAlerts(rt, account);
  const waiting = listed.filter(({ state }) => state === "active");
  // What another AI has set may still go.
  const users = waiting.filter(({ id, by }) => !by && !set.some((alert) => alert.id === id));
  return {
    set: set.flatMap((alert) => {
      const now = waiting.find((one) => isSameAlert(one, alert));
      if (now?.id === alert.id) return alert;
      return now ?? [];
    }),
    deleted: deleted.flatMap((alert) => {
      const { became, ...old } = alert;
      if (users.some((one) => isAlike(one, alert))) return [];
      if (!became) return alert;
      // Once this one is put back, the other is gone.
      return listed.some((one) => isSameAlert(one, became)) ? old : [];
    }),
  };
}

async function carryOut(rt: Runtime, account: TradingAccount, asked: AlertsBack): Promise<Outcome> {
  const { key, broker } = account;
  const todo = await undone(rt, account, asked);
  // Else what the expert has lost, or is to lose now, would be set again.
  for (const rule of rt.audit.rules.of(key)) {
    const isMeant = (alert: MadeAlert) => rule.action === "alert" && isSameAlert(rule, alert);
    if ([...asked.set, ...todo.set].some(isMeant)) rt.audit.rules.drop(key, rule);
  }
  const errors = new Map<MadeAlert, unknown>();
  const setBy = new Map<number, string | undefined>();
  const returned: EaAlert[] = [];
  const each = (alerts: readonly MadeAlert[], putBack: (alert: MadeAlert) => Promise<unknown>) =>
    alerts.map((alert) => putBack(alert).catch((error) => errors.set(alert, error)));
  await Promise.all([
    ...each(todo.set, ({ id }) => broker.deleteAlerts(id)),
    ...each(todo.deleted, async ({ kind, threshold, symbol, by }) => {
      const alert = await broker.setAlert(kind, threshold, symbol || undefined);
      setBy.set(alert.id, by);
      returned.push(alert);
    }),
  ]);
  if (returned.length > 0) rt.hooks.onEaAlerts({ op: "ea_returned", account: key, returned });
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
  // Rounds don't wait for each other.
  for (const { id } of due) automations.patch(id, { due: now + AGAIN_MS });
  await Promise.all(
    [...groupBy(due, ({ account }) => account)].map(async ([key, rows]) => {
      const account = rt.accounts.get(key ?? "");
      if (!account) return;
      // What one of them sets again may be what the next one takes back.
      for (const { id, data } of rows.toReversed()) {
        const { left } = await onAccount(account, () => carryOut(rt, account, data));
        if (count(left) > 0) automations.patch(id, { data: left });
        else automations.remove(id);
      }
    }),
  );
}
