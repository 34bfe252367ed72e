import { z } from "zod";
import { changedText } from "../../shared/changed-levels.ts";
import { conditionedOrder, conditionText } from "../../shared/condition-text.ts";
import { t } from "../../shared/i18n/t.ts";
import { senderText } from "../../shared/refusals/permissions.ts";
import { because, toUser } from "../../shared/refusals/refusals.ts";
import { number } from "../../shared/refusals/wording.ts";
import { errorIn, leftOut } from "../../shared/task-result.ts";
import { taskText } from "../../shared/task-text.ts";
import { endedPhrase, type TeamCase } from "../../shared/team.ts";
import type { ClosedTrade } from "../analysis/performance/closed-trades.ts";
import { exact } from "../analysis/sum.ts";
import { type AutomationOf, CUT_SHORT, type ScheduledTask } from "../automation/records.ts";
import type { Side } from "../bridge/records.ts";
import type { AuditEntry } from "../store/audit.ts";
import type { StoredEvent } from "../store/events.ts";
import type { TradePlan } from "../store/plans.ts";
import { coreLang, ct } from "../text/ct.ts";
import type { CorePhrase } from "../text/en/index.ts";
import { signed } from "./page/format.ts";

const MAX_DETAIL = 300;

/** Stored requests, details and events have many shapes; what one of them doesn't hold reads as missing. */
const lenient = <T>(schema: z.ZodType<T>) => schema.optional().catch(undefined);
const [text, figure] = [lenient(z.string()), lenient(z.number())];

const asked = z.object({ side: text, volume: figure, type: text, ticket: figure, tickets: text }).catch({});
const fill = z.object({ order: figure, deal: figure, fill_price: figure, filled_volume: figure });
const closedEach = lenient(z.array(z.object({ ticket: z.number() })));
const reason = z.object({ code: z.string(), facts: z.looseObject({}) });
const told = fill
  .extend({
    changed: z.unknown().optional(),
    sent: closedEach,
    reasons: lenient(z.array(z.string())),
    error: text,
    why: lenient(z.array(reason)),
    result: lenient(fill),
  })
  .catch({});
const closingDeal = z.object({
  deal: figure,
  time: z.number(),
  symbol: z.string().catch(""),
  type: z.enum(["BUY", "SELL"]),
  entry: text,
  volume: z.number().catch(0),
  profit: z.number(),
  swap: z.number().catch(0),
  commission: z.number().catch(0),
});

/** The deal of an event, as the broker's history lists it. */
export const storedDeal = z
  .object({
    deal: z.number(),
    position_id: z.number(),
    entry: z.enum(["IN", "OUT", "INOUT", "OUT_BY"]),
    volume: z.number(),
    time: z.number(),
  })
  .transform(({ deal: ticket, ...deal }) => ({ ticket, ...deal }));

const words = (...parts: (string | number | false | undefined)[]) => parts.filter(Boolean).join(" ");

/** What changes an entry or watches over it, and is no order of its own. */
const CHANGES = new Set([
  ...["modify", "set_levels", "modify_order", "cancel", "auto", "basket"],
  ...["bulk_cancel_pending", "bulk_clear_sl", "bulk_clear_tp", "grid_modify", "grid_cancel"],
]);

const CLOSES = new Set(["close", "close_many", "grid_close", "grid_close_all"]);

const ACTIONS = new Map<string, CorePhrase>([
  ["open", "buka"],
  ["conditional", "order bersyarat"],
  ["close", "tutup"],
  ["close_many", "tutup beberapa posisi"],
  ["modify", "ubah SL/TP"],
  ["set_levels", "ubah SL/TP"],
  ["modify_order", "ubah order"],
  ["cancel", "batalkan order"],
  ["bulk_cancel_pending", "batalkan order pending"],
  ["bulk_clear_sl", "hapus SL"],
  ["bulk_clear_tp", "hapus TP"],
  ["bracket", "buka"],
  ["grid", "buka"],
  ["grid_modify", "ubah SL/TP"],
  ["grid_cancel", "batalkan order pending"],
  ["grid_close", "tutup"],
  ["grid_close_all", "tutup"],
  ["auto", "stop otomatis"],
  ["basket", "target total grid"],
]);

/** `lotsBy`: all that the order of this deal has filled; 0 where its deals aren't known. What closed in parts names no deal. */
export function actionRow(
  { at, source, client, action, symbol, outcome, request, detail }: AuditEntry,
  lotsBy: (deal: number) => number,
) {
  const { side, volume, type, tickets, ticket = tickets?.includes(",") ? undefined : tickets } = asked.parse(request);
  const { reasons, error, why, result, changed, sent = [], ...own } = told.parse(detail);
  const { order, deal, fill_price: price, filled_volume = 0 } = result ?? own;
  const word = ACTIONS.get(action === "close_many" && ticket ? "close" : action);
  // The reasons of a preview or an answer are remarks, and not why it failed.
  const failed = reasons?.join("; ") || error;
  const problem = failed && (why?.map(toUser).join(" ") || failed);
  const levels = changedText(changed);
  const lots = deal ? lotsBy(deal) : filled_volume;
  const isPart = lots > 0 && volume !== undefined && lots < volume;
  const part = isPart && toUser(because("filled_in_part", { filled: lots, volume }));
  const closed = tickets?.includes(",") && sent.map((each) => `#${each.ticket}`).join(", ");
  const filled = [words(order && `#${order}`, price && `@ ${number(price)}`), part, closed].filter(Boolean).join(". ");
  return {
    at,
    source,
    client,
    kind: CLOSES.has(action) ? ("close" as const) : CHANGES.has(action) ? ("change" as const) : ("order" as const),
    action: words(
      action.startsWith("grid") && "Grid:",
      word ? ct(word) : action,
      side,
      volume && number(volume),
      type !== "market" && type,
      ticket && `#${ticket}`,
    ),
    symbol,
    outcome,
    detail: words(levels, problem || (!levels && filled)).slice(0, MAX_DETAIL),
  };
}

/** The AI by which it stands like that; none for its user. */
const standsBy = (by: string | undefined, client: string | undefined) =>
  by && by !== "user" ? { by, client } : undefined;

/** `later`: it has changed again since that day, whose own state isn't kept. */
export function planRow(plan: TradePlan & { stop_met?: true }, later: boolean) {
  const { id, symbol, side, entry_from: from, entry_to: to, sl, outcome, changed_by, cancelled_by } = plan;
  const now = plan.expired ? ("expired" as const) : plan.stop_met ? ("stopped" as const) : plan.status;
  const status = later ? ("created" as const) : now;
  const entry = from === to ? number(from) : `${number(from)} – ${number(to)}`;
  const levels = { sl: number(sl), tps: plan.tps.map(number).join("; ") };
  return {
    id,
    symbol,
    side,
    status,
    entry,
    ...levels,
    by: plan.created_by,
    client: plan.client,
    changer: changed_by && { by: changed_by.created_by, client: changed_by.client },
    ender: status === "cancelled" ? standsBy(cancelled_by?.created_by, cancelled_by?.client) : undefined,
    outcome: later ? null : outcome,
  };
}

/** `later`: it ended after that day. */
export function conditionalRow(row: AutomationOf<"conditional">, later: boolean) {
  const { id, data, created_by: by, client } = row;
  const status = later ? "pending" : row.status;
  const { symbol, order, condition, error, result } = data;
  // A sent order tells with its result what its user must know, such as that it went out on another account.
  const why = data.why ?? told.parse(result).why;
  const asked = conditionText(conditionedOrder(order, symbol), condition);
  const problem = !later && (why?.map(toUser).join(" ") ?? error);
  const ender = status === "cancelled" ? standsBy(data.ended_by, data.ended_client) : undefined;
  return { id, kind: ct("order bersyarat"), what: words(asked, problem && `(${problem})`), status, ender, by, client };
}

/** What became of a case that a task has opened. */
function caseText({ id, status, outcome, execution, hand }: TeamCase): string {
  const isOver = status === "done" || status === "reviewing";
  const r = execution?.r ?? null;
  const how = !isOver
    ? ct("masih berjalan")
    : outcome && outcome !== "executed"
      ? hand.taken_by
        ? t("Diambil alih {ai}", { ai: senderText(hand.taken_by, coreLang()) })
        : t(endedPhrase(outcome, execution !== null))
      : r === null
        ? t("Selesai")
        : t("Selesai, {r}R", { r: signed(r) });
  return ct("peluang #{id}: {how}", { id, how });
}

const RAN = /^(sent to the terminal AI|started an AI in the terminal|playing the routine|opening the team case)$/;

/**
 * How the last run of a day went. Why it was left out, or whether its AI was refused something, is kept only of a task's newest
 * run: `isNewest`.
 */
function runText(result: string, { last_result, last_why, refused }: ScheduledTask, isNewest: boolean): string {
  const isUnfinished = isNewest && (refused || last_result === CUT_SHORT);
  if (RAN.test(result)) return t(isUnfinished ? "Mungkin belum selesai" : "Sudah berjalan");
  if (result.endsWith("without MT5")) return t("Terakhir diserahkan ke AI tanpa MT5: lihat apa yang belum dikerjakan");
  const why = result === last_result && last_why ? last_why.map(toUser).join(" ") : errorIn(result);
  return leftOut(result, why) ?? result;
}

interface TaskDay {
  /** In WIB. */
  day: string;
  /** Whether a moment was on it. */
  inDay: (...times: (string | undefined)[]) => boolean;
  isToday: boolean;
  /** The team cases that were opened on it, the newest first. */
  cases: readonly TeamCase[];
}

export function taskRow(
  { id, data, status, created_by: by, client }: AutomationOf<"task">,
  { day, inDay, isToday, cases }: TaskDay,
) {
  const { days, last_run, left_out_at, last_result, ended_at } = data;
  // Until each day's result was kept, only the latest was.
  const noted = days?.[day] ?? (!days && inDay(last_run, left_out_at) ? last_result : undefined);
  const { team, case: latest } = data;
  // Only the case that it opened last is noted with the task; those of earlier days are known by what they were asked.
  const opened =
    noted === "opening the team case" &&
    (cases.find(({ id }) => id === latest) ??
      cases.find((one) => one.trigger === "task" && one.symbol === team?.symbol && one.request === team.request));
  const result = opened ? caseText(opened) : noted && runText(noted, data, inDay(last_run));
  const ended = inDay(ended_at) ? "cancelled" : isToday ? status : "created";
  const state = result && ended === "cancelled" ? `${result}, ${ct("jadwal dibatalkan")}` : (result ?? ended);
  const paused = state === "paused" ? standsBy(data.paused_by, data.paused_client) : undefined;
  const ender = ended === "cancelled" ? standsBy(data.ended_by, data.ended_client) : paused;
  return { id, kind: ct("tugas terjadwal"), what: taskText(data), status: state, ender, by, client };
}

/**
 * Nothing for a deal that closes nothing. `offset`: the seconds that the broker's clock is ahead of UTC. `trades`: by its
 * ticket, what a close has closed and left after all costs, which an event doesn't tell.
 */
export function closedRow({ data }: StoredEvent, offset: number, trades: ReadonlyMap<number | undefined, ClosedTrade>) {
  const deal = closingDeal.safeParse(data).data;
  if (!deal || deal.entry === "IN") return undefined;
  const side: Side = deal.type === "BUY" ? "SELL" : "BUY";
  const at = new Date((deal.time - offset) * 1000).toISOString();
  const trade = trades.get(deal.deal);
  return {
    at,
    symbol: deal.symbol,
    side,
    volume: trade?.volume ?? deal.volume,
    profit: trade?.net ?? exact(deal.profit + deal.swap + deal.commission),
  };
}
