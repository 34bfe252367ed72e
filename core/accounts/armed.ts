import { errorText } from "../../shared/error-text.ts";
import type { TeamCase } from "../../shared/team.ts";
import { unwanted } from "../automation/blocked.ts";
import { cancelledInExperts, isArmed, stillToRemove, underOldLimits, underOldMode } from "../automation/ea-told.ts";
import type { ConditionalRow } from "../automation/outcome.ts";
import { onAccount } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";
import { remember } from "../team/moves/order.ts";
import { end } from "../team/moves/turns.ts";
import { atBroker } from "../team/readings.ts";
import { ct } from "../text/ct.ts";

/** What waits or runs by itself on one account. */
export interface Armed {
  account: string;
  conditional_orders: number;
  /** The conditional orders that the expert keeps, and sends even while this program can't reach it. */
  kept_by_mt5: number;
  /** Those of them whose expert is out of reach and still goes by the mode, or the pause, of before. */
  under_old_mode?: number;
  /** Those that it would send within limits that have changed since. */
  under_old_limits?: number;
  /** Those that it would send though their user has written something since an AI has set them. */
  under_old_wishes?: number;
  watches: number;
  scheduled_tasks: number;
  /** They open nothing, but one press sets them going again. */
  paused_tasks?: number;
  team_cases: number;
  /** Those of them with an open position, which can't be cancelled. */
  guarding_cases?: number;
  /** Those of them that may still send an order. What others have sent is among the broker's orders and positions. */
  unsent_cases?: number;
  /** The numbers of those that began in LIVE: their orders, and the closes of what they guard, are real once it is back. */
  live_cases?: number[];
  /** The positions whose stop the broker has refused so far: the program tries again and again, but not in simulation. */
  positions_without_stop?: number[];
  /**
   * What nobody does while its terminal is away. The conditional orders count above as well. What its expert was given stands
   * still once that terminal has been on another account.
   */
  standing_still?: { conditional_orders: number; auto_stops: number; grid_targets: number };
  /** What its expert, which is out of reach, goes on with as long as its terminal runs on this account. */
  maybe_kept_by_mt5?: { auto_stops: number; grid_targets: number };
}

function begunLive(cases: readonly TeamCase[], account: string): number[] | undefined {
  const own = cases.filter((one) => one.account === account && !one.simulated);
  return own.length > 0 ? own.map(({ id }) => id) : undefined;
}

function withoutStop({ audit }: Runtime, account: string): number[] | undefined {
  const tickets = audit.owed.missingLevels(account).flatMap(({ ticket, sl }) => (sl ? ticket : []));
  return tickets.length > 0 ? tickets : undefined;
}

const tasksOf = ({ automations }: Runtime, account: string, status: "pending" | "paused") =>
  automations.list("task", { status, account });

const unlessNone = <Counts extends Record<string, number>>(counts: Counts): Counts | undefined =>
  Object.values(counts).some(Boolean) ? counts : undefined;

function whileAway(
  { audit, book, bridge }: Runtime,
  account: string,
  pending: readonly ConditionalRow[],
): Pick<Armed, "standing_still" | "maybe_kept_by_mt5"> {
  if (bridge.isConnected(account)) return {};
  const last = book.get(account)?.last;
  const rules = last?.positions || last?.orders ? audit.rules.inForce(account) : [];
  const count = (some: typeof rules) => ({
    auto_stops: some.filter(({ action }) => action === "auto").length,
    // No target that it never got.
    grid_targets: some.filter((rule) => rule.action === "basket" && rule.unset !== true).length,
  });
  return {
    standing_still: unlessNone({
      // The others may still be with an expert, which sends them by itself.
      conditional_orders: pending.filter(({ data }) => data.runner !== "ea").length,
      ...count(rules.filter(({ strayed }) => strayed)),
    }),
    maybe_kept_by_mt5: unlessNone(count(rules.filter(({ strayed }) => !strayed))),
  };
}

/** Whether anything is known to be open on the account, or kept by its expert, which acts on it by itself. */
export function isAtWork(rt: Runtime, account: string): boolean {
  const { audit, automations, book, waitingOrders } = rt;
  return (
    Boolean(book.get(account)?.last?.positions) ||
    waitingOrders.waiting(account).length > 0 ||
    automations.list("conditional", { status: "pending", account }).length > 0 ||
    cancelledInExperts(rt, account).length > 0 ||
    audit.rules.inForce(account).length > 0
  );
}

/** A removed account has none: they have all ended. */
function unheardOf(rt: Runtime, account: string, pending: readonly ConditionalRow[]): number | undefined {
  const kept = pending.filter(isArmed);
  if (kept.length === 0 || rt.bridge.isConnected(account)) return undefined;
  return rt.withAccount(account, () => kept.filter((row) => unwanted(rt, row).length > 0).length) || undefined;
}

/** The accounts on which anything waits or runs, and removed ones whose expert goes by the mode, or the pause, of before. */
export function armedAccounts(rt: Runtime): Armed[] {
  const watches = rt.watches.switchedOn();
  // A review only looks back on what is over.
  const cases = rt.team.running().filter(({ status }) => status !== "reviewing");
  const removed = cancelledInExperts(rt).flatMap(({ account }) => account ?? []);
  return [...new Set([...rt.accounts.keys(), ...removed])]
    .map((account) => {
      const pending = rt.automations.list("conditional", { status: "pending", account });
      const orders = [...pending, ...stillToRemove(rt, account)];
      const count = (rows: readonly { account: string | null }[]) =>
        rows.filter((row) => row.account === account).length;
      return {
        account,
        conditional_orders: orders.length,
        kept_by_mt5: orders.filter(({ data }) => data.runner === "ea").length,
        under_old_mode: underOldMode(rt, account).length || undefined,
        under_old_limits: underOldLimits(rt, account).length || undefined,
        under_old_wishes: unheardOf(rt, account, pending),
        watches: count(watches),
        scheduled_tasks: tasksOf(rt, account, "pending").length,
        paused_tasks: tasksOf(rt, account, "paused").length || undefined,
        team_cases: count(cases),
        guarding_cases: count(cases.filter(({ status }) => status === "active")) || undefined,
        unsent_cases: count(cases.filter((one) => !one.simulated && !atBroker(one))) || undefined,
        live_cases: begunLive(cases, account),
        positions_without_stop: withoutStop(rt, account),
        ...whileAway(rt, account, pending),
      };
    })
    .filter(({ account: _, ...counts }) => Object.values(counts).some(Boolean));
}

/**
 * Ends all that waits or runs on an account which its user removes, so that nothing acts there should it ever return.
 * Its terminal is away: orders that wait there are withdrawn as soon as it is back. An open position keeps its stop,
 * and the team goes on watching its own.
 */
export function disarm(rt: Runtime, account: string): void {
  const { automations, watches, team, hooks } = rt;
  for (const { id, data } of automations.list("conditional", { status: "pending", account })) {
    // Its expert may send it until it hears of this: only then has the order ended.
    if (data.runner === "ea") automations.note(id, { status: "cancelled" }, "pending");
    else automations.cancel(id);
  }
  const tasks = [...tasksOf(rt, account, "pending"), ...tasksOf(rt, account, "paused")];
  for (const { id } of tasks) automations.cancel(id);
  const on = watches.switchedOn().filter((watch) => watch.account === account);
  for (const watch of on) watches.setEnabled(watch, false, Date.now());
  if (on.length > 0) hooks.onWatchesChanged();
  for (const one of team.running()) if (one.account === account) endCase(rt, one);
}

function endCase({ team, accounts, log }: Runtime, { id, account, status }: TeamCase): void {
  const why = ct("Akunnya dihapus dari daftar.");
  const ended = { outcome: "cancelled", why, by: "user" } as const;
  const move = status === "waiting_entry" ? remember({ withdrawing: ended }) : end(ended.outcome, why, ended.by);
  try {
    onAccount(accounts.get(account)!, () => team.move(id, move));
  } catch (error) {
    // The case holds a position, or its order was on its way: the team looks after it when the account is back.
    log(`team case ${id} goes on: ${errorText(error)}`);
  }
}
