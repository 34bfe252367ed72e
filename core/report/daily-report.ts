import { because, refuse, toAi } from "../../shared/refusals/refusals.ts";
import { WIB_MS } from "../../shared/wib.ts";
import { filledWith } from "../analysis/deals.ts";
import { closedTradeSteps } from "../analysis/performance/closed-trades.ts";
import { round } from "../analysis/round.ts";
import { exact, sum } from "../analysis/sum.ts";
import type { AutomationOf } from "../automation/records.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import { inTurns } from "../in-turns.ts";
import type { Runtime } from "../runtime.ts";
import type { AuditEntry, AuditLog, AuditOutcome } from "../store/audit.ts";
import { MAX_CASES } from "../team/store.ts";
import { ct } from "../text/ct.ts";
import { asItWent } from "../tools/agent/started.ts";
import { withStopMet } from "../tools/agent/stop-met.ts";
import { actionRow, closedRow, conditionalRow, planRow, storedDeal, taskRow } from "./daily-rows.ts";
import { pastOffset } from "./past-offset.ts";
import { uiActionRecord } from "./ui-action.ts";

const DAY_MS = 86_400_000;
/** Of a busier day the older part is left out. */
const MOST = { actions: 2000, decisions: 200, plans: 100, automations: 200, app: 400 };
/** Their profits are summed up, so that none may be missing. */
const ALL = 1_000_000;

export type DailyReportData = Awaited<ReturnType<typeof buildDailyReport>>;

/**
 * What AIs did on the account in context during one day in WIB. It needs no terminal: all but the costs of closed
 * positions and what closed while the terminal was away is stored.
 */
export async function buildDailyReport(rt: Runtime, daysAgo: number, now = Date.now()) {
  const { key: account, broker } = rt.account();
  if (!account) throw refuse("no_account");
  const day = new Date(now + WIB_MS - daysAgo * DAY_MS).toISOString().slice(0, 10);
  const start = Date.parse(day) - WIB_MS;
  const end = start + DAY_MS;
  const [since, until] = [new Date(start), new Date(end)];
  const inDay = (...times: (string | undefined)[]) =>
    times.some((time) => time && Date.parse(time) >= start && Date.parse(time) < end);
  const isLater = (time: string | undefined) => time !== undefined && Date.parse(time) >= end;

  const [info, deals, uiActions] = await Promise.all([
    broker.getAccount().catch(() => undefined),
    broker.getHistory(0, true).catch(() => undefined),
    rt.hooks.app?.({ op: "ui_actions", since: start, until: end }).catch(() => undefined),
  ]);
  // While its terminal is away, the broker's clock is known from the deals that were heard.
  const ahead = serverUtcOffsetHours(info?.server_time || (rt.events.brokerTimeAt(Date.now()) ?? Date.now() / 1000));
  const offset = 3600 * pastOffset(rt.events, (start + end) / 2000 + 3600 * ahead, ahead, now);
  const atBroker = { sinceUnix: start / 1000 + offset, untilUnix: end / 1000 + offset };
  const trades = new Map((await inTurns(closedTradeSteps(deals ?? []))).map((trade) => [trade.ticket, trade]));
  const stored = rt.events.recent({ kind: "deal", ...atBroker, limit: ALL });
  const filling =
    deals?.filter(({ time }) => time >= atBroker.sinceUnix) ??
    stored.flatMap(({ data }) => storedDeal.safeParse(data).data ?? []);
  const lotsBy = (deal: number) => exact(sum(filledWith(filling, deal), ({ volume }) => volume));
  const isAway = !info || !deals || info.broker_connected === false;
  const plans = await Promise.all(
    rt.plans
      .list({ status: "all", limit: MOST.plans }, new Date(Math.min(now, end)))
      .filter((plan) => inDay(plan.created_at, plan.updated_at))
      .map((plan) => withStopMet(rt, plan)),
  );
  const pause = rt.aiPause();
  const cases = rt.team.list({ limit: MAX_CASES }).filter((one) => inDay(one.created_at));
  const decisions = rt.journal.list({ tag: "ai", since, until, limit: ALL });
  return {
    app: uiActionRecord
      .array()
      .catch([])
      .parse(uiActions)
      .filter((action) => (action.account ?? account) === account)
      .slice(-MOST.app),
    account,
    mode: rt.mode,
    day,
    paused: pause ? pause.reason || ct("dijeda") : null,
    currency: info?.currency || (rt.book.get(account)?.last?.currency ?? ""),
    warnings: isAway ? [because("closes_unread")] : [],
    actions: asKnownNow(rt.audit, account, rt.audit.byAi(account, since, until, MOST.actions))
      .reverse()
      .map((row) => actionRow(asPreviewed(rt.audit, row), lotsBy)),
    decisions_not_shown: Math.max(0, decisions.length - MOST.decisions),
    decisions: decisions
      .slice(0, MOST.decisions)
      .reverse()
      .map(({ at, symbol, ticket, note, mode }) => ({ at, symbol, ticket, note, mode })),
    // When the price met a plan's stop isn't kept.
    plans: plans.map((plan) => planRow(plan, isLater(plan.updated_at) || (daysAgo > 0 && plan.stop_met === true))),
    automations: [
      ...conditionalsOf(rt, account)
        .map((row) => ({ row, ended: row.data.triggered_at ?? row.data.ended_at ?? expiryOf(row) }))
        .filter(({ row, ended }) =>
          inDay(row.account === account ? row.created_at : undefined, row.data.ended_at, ended),
        )
        .map(({ row, ended }) => conditionalRow(row, isLater(ended))),
      ...rt.automations
        .list("task", { limit: MOST.automations })
        .filter(
          ({ account: of, created_at, data: { days, last_run, left_out_at, ended_at } }) =>
            (of ?? account) === account &&
            ((days ? day in days : inDay(last_run, left_out_at)) || inDay(created_at, ended_at)),
        )
        .map((row) => taskRow(asItWent(rt, row), { day, inDay, isToday: daysAgo === 0, cases })),
    ],
    cases: cases.length,
    closed: stored.reverse().flatMap((event) => closedRow(event, offset, trades) ?? []),
  };
}

/** What is known by now to have gone through, or not, is no longer told as unknown, nor told twice. */
function asKnownNow(audit: AuditLog, account: string, rows: readonly AuditEntry[]): AuditEntry[] {
  const told = new Set<number>();
  const known = rows.map((row): AuditEntry => {
    const { token, outcome } = row;
    if (outcome !== "unknown" || !token) return row;
    const later = audit.of(token).filter(({ id, action }) => id > row.id && action === row.action);
    const done = later.find(({ outcome }) => outcome === "executed");
    const undone = later.find(({ outcome }) => outcome === "failed");
    for (const end of [done, undone]) if (end) told.add(end.id);
    const order = audit.sentWith([token], account).get(token);
    if (done || order)
      return { ...row, outcome: "executed", detail: done?.detail ?? { order, ...audit.lost.fillOf(token) } };
    return undone ? { ...row, outcome: "failed", detail: undone.detail } : row;
  });
  return known.filter(({ id }) => !told.has(id));
}

/** What became of several changes at once is noted without what they were: their preview tells that. */
function asPreviewed(audit: AuditLog, row: AuditEntry): AuditEntry {
  const { action, token } = row;
  if (!token || (action !== "bulk" && action !== "grid_action")) return row;
  const preview = audit.of(token).find(({ outcome }) => outcome === "previewed");
  return { ...row, action: preview?.action ?? action };
}

/** Also those of others that the expert was done with here, since MT5 had been logged in to this account meanwhile. */
function conditionalsOf({ automations }: Runtime, account: string): AutomationOf<"conditional">[] {
  const limit = MOST.automations;
  const others = automations.list("conditional", { limit }).filter(({ data }) => data.done_on === account);
  return [...automations.list("conditional", { account, limit }), ...others];
}

const expiryOf = ({ status, due_at }: AutomationOf<"conditional">) => (status === "expired" ? due_at : undefined);

/** The report's facts as numbers, for the caller who doesn't open the page. */
export function dailyFigures({ day, account, app, actions, decisions, plans, automations, ...rest }: DailyReportData) {
  const { closed, currency, warnings } = rest;
  // The user's own answers to what an AI prepared are listed, but are no orders by an AI.
  const count = (wanted: AuditOutcome, ofKind?: (typeof actions)[number]["kind"]) =>
    actions.filter(({ source, outcome, kind }) => source !== null && outcome === wanted && (ofKind ?? kind) === kind)
      .length;
  const closes = count("executed", "close");
  const changes = count("executed", "change");
  const done = app.filter(({ ok }) => ok).length;
  const unknown = count("unknown");
  return {
    day,
    account,
    app_actions: { done, refused: app.length - done },
    orders: {
      sent: count("executed", "order"),
      ...(closes > 0 && { closes }),
      // Of levels, rules and waiting orders.
      ...(changes > 0 && { changes }),
      dry_run: count("dry_run", "order"),
      refused: count("rejected"),
      failed: count("failed"),
      prepared: count("previewed"),
      ...(unknown > 0 && { unknown }),
    },
    decisions: decisions.length + rest.decisions_not_shown,
    plans: plans.length,
    automations: automations.length,
    closed: { count: closed.length, net: round(sum(closed, ({ profit }) => profit)), currency },
    warnings: warnings.map(toAi),
  };
}
