import { z } from "zod";
import { conditionedOrder } from "../../../shared/condition-text.ts";
import { oneLine } from "../../../shared/one-line.ts";
import { because, isFor, refuse, remarks, toAi } from "../../../shared/refusals/refusals.ts";
import { uiSourceOf } from "../../../shared/settings.ts";
import { wibMoment } from "../../../shared/wib.ts";
import { armedAccounts } from "../../accounts/armed.ts";
import { takeFromExpert } from "../../automation/ea-handover.ts";
import { isInNewerExpert, isStillToRemove, maySendUnheard, stillToRemove } from "../../automation/ea-told.ts";
import type { ConditionalRow } from "../../automation/outcome.ts";
import { type AutomationOf, CUT_SHORT, type TeamRequest } from "../../automation/records.ts";
import { legacySchedule, taskSchedule, toldRepeat } from "../../automation/schedule.ts";
import { type Standing, standingOrders } from "../../automation/sent-orders.ts";
import { byAi, callerNamed, lastingName, theCall } from "../../call/call.ts";
import { opening } from "../../risk/declined.ts";
import type { Runtime } from "../../runtime.ts";
import { toBeRead } from "../routines/play.ts";
import { askedMode } from "../team/open-case.ts";
import { defineTool } from "../tool.ts";
import { askedByTask } from "../work-left.ts";
import { isBeingSet, isHeldBack, runsIn } from "./conditional.ts";
import { asItWent, caseOf, goesOn, isOnlyAtWork, isUnderWay, stopStarted } from "./started.ts";
import { nextRunOf, ordersWait, ownTime, wasCut } from "./tasks.ts";
import { isAsked, taskAccount, waitingWork, workText } from "./waiting-work.ts";

const MAX_LISTED = 50;

/** Why the order may exist at the broker, though its row says that it waits, or was cancelled. */
function whyMaybeSent(rt: Runtime, row: ConditionalRow): string | undefined {
  if (maySendUnheard(rt, row)) return "MT5 is not connected: its EA may have sent this order already";
  return isStillToRemove(row) ? "the EA has not removed this cancelled order yet, and may still send it" : undefined;
}

function shownOrder(rt: Runtime, row: ConditionalRow, now: Standing | undefined) {
  const { id, status, data, due_at, created_by, client, created_at } = row;
  const { symbol, condition, order, note, error, why, fate, result, triggered_at, ended_at, blocked = [] } = data;
  const what = { id, status, runs_in: runsIn(data), symbol, condition, order };
  const maybe_sent = whyMaybeSent(rt, row);
  const isUnwatched = status === "pending" && !data.runner && !!row.account && !rt.bridge.isConnected(row.account);
  return {
    ...what,
    // Those of all accounts stand together while none is active.
    ...(!rt.account().key && { account: row.account }),
    ...(data.loss_if_sl && { loss_if_sl: data.loss_if_sl }),
    ...(status === "pending" &&
      data.level_passed && {
        level_passed: toAi(because("conditional_level_passed", { condition, type: order.type })),
      }),
    ...(isUnwatched && { unwatched: "its account is not connected: nobody watches this order until it is" }),
    ...(status === "pending" &&
      !isUnwatched &&
      isHeldBack(data) &&
      !isFor(blocked, "conditional_unwanted", "conditional_plan_cancelled") && {
        needs_app: "the EA keeps only what surely fits into the limits",
      }),
    ...(isBeingSet(row) && { being_set: "MT5 has not taken it yet: look again in some seconds" }),
    ...(maybe_sent && { maybe_sent }),
    expires_at: due_at,
    created_by,
    ...(client && { client }),
    created_at,
    triggered_at: data.is_fill ? undefined : triggered_at,
    filled_at: data.is_fill && triggered_at,
    ended_at,
    ...cancellerOf(row),
    note,
    error,
    ...(why && { why }),
    ...(status === "pending" && blocked.length > 0 && remarks("blocked_by", blocked)),
    fate,
    result,
    ...(now && { order_now: now }),
  };
}

/** Who has cancelled it. Its user's own doing is news to an AI alone. */
const cancellerOf = ({
  status,
  data: { ended_by: created_by, ended_client: client },
}: ConditionalRow | AutomationOf<"task">) =>
  status === "cancelled" && created_by && (created_by !== "user" || byAi())
    ? { cancelled_by: { created_by, client } }
    : {};

/** Who has changed what another had made. A time that its user gives an AI's task makes it no less that AI's. */
function changerOf({ created_by, client, made_by, data }: AutomationOf<"task">) {
  if (made_by) return { created_by, client };
  const { timed_by = "user", timed_client } = data;
  const isMakers = timed_by === created_by && timed_client === client;
  return timed_by !== "user" && !isMakers ? { created_by: timed_by, client: timed_client } : undefined;
}

/** While a task that was made with a delay is paused, no next run tells what time it was meant for. */
function shownSchedule(row: AutomationOf<"task">) {
  const due = ownTime(row);
  const delayed = () => legacySchedule("once", wibMoment(Date.parse(due)).slice(11), due);
  return taskSchedule(row) ?? (row.status === "paused" ? delayed() : undefined) ?? null;
}

/** Resumed, it would have no run left. */
const isOver = (row: AutomationOf<"task">): boolean =>
  (taskSchedule(row)?.kind ?? "once") === "once" && Date.parse(ownTime(row)) <= Date.now();

function shownTask(rt: Runtime, stored: AutomationOf<"task">) {
  const row = asItWent(rt, stored);
  const { id, account, status, data, created_by, client } = row;
  const { prompt, at_wib = null, runs, last_run = null, last_result = null, last_why: why, refused } = data;
  const opened = caseOf(rt, row);
  const changed_by = changerOf(row);
  const modeOf = (team: TeamRequest) =>
    askedMode(team, uiSourceOf(created_by) !== undefined) ?? rt.hooks.teamSettings().mode;
  const team = data.team && { ...data.team, mode: modeOf(data.team) };
  const what = { id, account, status, prompt, repeat: toldRepeat(data), at_wib, schedule: shownSchedule(row), team };
  return {
    ...what,
    next_run: nextRunOf(row),
    ...(status === "paused" && isOver(row) && { time_passed: true }),
    runs,
    last_run,
    last_result,
    ...(status === "pending" && data.forced && { starts_now: true }),
    ...(isUnderWay(rt, row) && { under_way: true }),
    ...(isOnlyAtWork(rt, row) && { at_work: true }),
    ...(wasCut(row) && { cut_short: "look at what it left undone; update_task with run_now runs it again" }),
    ...(last_result === CUT_SHORT && data.cut_sent && { orders_sent: data.cut_sent }),
    ...(["pending", "paused"].includes(status) && ordersWait(rt, data)),
    ...(status === "paused" &&
      data.paused_by && { paused_by: { created_by: data.paused_by, client: data.paused_client } }),
    ...cancellerOf(row),
    ...(why && { why }),
    ...(refused && { refused }),
    ...(opened && { case: { id: opened.id, status: opened.status, outcome: opened.outcome } }),
    created_by,
    ...(client && { client }),
    ...(changed_by && { changed_by }),
    routine: data.routine,
    ...(data.routine !== undefined && { asks_ai: askedByTask(rt, data) }),
    ...(data.routine !== undefined && status === "pending" && toBeRead(rt, data.routine, account)),
    ...(data.from_routine !== undefined && { from_routine: data.from_routine }),
  };
}

/**
 * Newest first. Those that still wait are listed however old they are, so that somebody can see and stop them, and so are
 * these `others`.
 */
function listed<K extends "conditional" | "task">(
  { automations }: Runtime,
  kind: K,
  waiting: string[],
  onlyWaiting: boolean,
  account?: string,
  others: AutomationOf<K>[] = [],
): AutomationOf<K>[] {
  const rows = [...waiting, ...(onlyWaiting ? [] : [undefined])].flatMap((status) =>
    automations.list(kind, { status, account, limit: MAX_LISTED }),
  );
  return [...new Map([...rows, ...others].map((row) => [row.id, row])).values()].sort((a, b) => b.id - a.id);
}

/** Answers whether that has cancelled the order already. */
async function withdraw(rt: Runtime, row: ConditionalRow): Promise<boolean> {
  const { key, broker } = rt.account();
  if (row.account !== key) throw refuse("conditional_order_elsewhere", { number: row.id });
  if (row.data.runner !== "ea" || row.status !== "pending") return false;
  if (!broker.condSupported()) {
    throw refuse("conditional_order_out_of_reach", { number: row.id });
  }
  return takeFromExpert(rt, row);
}

/** What conditional orders and scheduled tasks have in common: one list, one way to cancel. */
export const automationTools = [
  defineTool({
    name: "list_automations",
    title: "Conditional orders and scheduled tasks",
    description:
      "What is set to happen on its own, newest first: conditional orders of this account (runs_in says whether the EA keeps it or the app, blocked_by what would refuse a waiting one now) and scheduled tasks. armed counts what waits or runs on each account; under_old_mode and under_old_limits are conditional orders whose MT5 is out of reach and has not heard of a changed mode, AI pause or limit. Read only.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    whileNoneActive: true,
    input: { kind: z.enum(["all", "conditional", "task"]).default("all"), only_waiting: z.boolean().default(true) },
    async run({ kind, only_waiting }, rt) {
      const account = rt.account().key || undefined;
      const orders = listed(rt, "conditional", ["pending"], only_waiting, account, stillToRemove(rt, account));
      const tasks = listed(rt, "task", ["pending", "paused"], only_waiting);
      const now = await standingOrders(rt, kind === "task" ? [] : orders);
      return {
        mode: rt.mode,
        conditional_orders: kind === "task" ? [] : orders.map((row) => shownOrder(rt, row, now.get(row.id))),
        scheduled_tasks: kind === "conditional" ? [] : tasks.map((row) => shownTask(rt, row)),
        armed: armedAccounts(rt),
      };
    },
  }),

  defineTool({
    name: "cancel_automation",
    title: "Cancel a conditional order or a scheduled task",
    description:
      "Cancels one waiting conditional order or scheduled task by its id (from list_automations). Nothing at the broker changes: a conditional order that already sent its order is a normal position or order now. One kept by the EA (runs_in = mt5) can only be cancelled while MT5 is connected.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "tasks",
    decides: true,
    unasked: "auto-orders",
    sparesAccount: () => true,
    repeatable: true,
    whileNoneActive: true,
    input: { id: z.int().positive() },
    ends: ({ id }, rt) => waitingWork(rt, id),
    foundOn: ({ id }, rt) => taskAccount(rt, id),
    async run({ id }, rt) {
      const row = rt.automations.get(id);
      if (!isAsked(row)) throw refuse("automation_gone", { number: id });
      const account = rt.account().key || row.account;
      const isWithdrawn =
        row.kind === "conditional" && !!account && (await rt.withAccount(account, () => withdraw(rt, row)));
      const isCancelled =
        isWithdrawn || rt.automations.cancel(id) || (isOnlyAtWork(rt, row) && rt.automations.cancel(id, "done"));
      if (isCancelled) stopStarted(rt, row, theCall().by.kind === "owner");
      if (isCancelled && row.kind === "conditional" && account) {
        const { symbol, order } = row.data;
        const why = because("conditional_cancelled", { number: id, side: order.side, volume: order.volume, symbol });
        rt.waitingOrders.noteCancelled(account, { symbol, why, conditional: id, by: lastingName() });
        const { condition } = row.data;
        const maker = callerNamed(row.created_by, row.client);
        const { declined } = (rt.accounts.get(account) ?? rt.detached).guard;
        declined.noteEnded({ id, account, conditional: { order, condition } }, theCall().by, [maker], opening(symbol));
      }
      const ended = rt.automations.get(id) ?? row;
      const going = goesOn(rt, ended);
      if (isCancelled) {
        if (!rt.automations.isWritten(id)) throw refuse("cancel_not_kept");
        if (row.kind === "conditional" && isInNewerExpert(rt, row)) throw refuse("conditional_in_newer");
        return {
          cancelled: true,
          id,
          kind: row.kind,
          account: row.account,
          which: oneLine(workText(row), 200),
          ...(going && { goes_on: going }),
        };
      }
      const order = row.kind === "conditional" ? conditionedOrder(row.data.order, row.data.symbol) : undefined;
      if (order && ended.status === "triggered") throw refuse("conditional_order_leaving", { number: id, order });
      // "failed" alone would hide an order that may exist.
      const doubt = ended.kind === "conditional" && ended.data.fate === "unknown" ? ended.data.error : undefined;
      throw refuse("automation_over", { number: id, status: ended.status, order, doubt, case: going?.case });
    },
  }),
];
