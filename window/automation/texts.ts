import { z } from "zod";
import { directionOf } from "../../core/analysis/positions.ts";
import { exact } from "../../core/analysis/sum.ts";
import { conditionedOrder, conditionText } from "../../shared/condition-text.ts";
import { getLang, type Phrase, t } from "../../shared/i18n/t.ts";
import { heldFor } from "../../shared/refusals/permissions.ts";
import { because, isFor, toUser } from "../../shared/refusals/refusals.ts";
import { number } from "../../shared/refusals/wording.ts";
import type { AccountView } from "../../shared/status.ts";
import { leftOut } from "../../shared/task-result.ts";
import { hasBroker } from "../account/account.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { problemLine } from "../base/errors.ts";
import { formatSigned } from "../base/format.ts";
import { joined } from "../base/joined.ts";
import type { Status } from "../base/widgets/status-chip.tsx";
import { scheduleEndText, scheduleText } from "../schedule/texts.ts";
import { automationTimeText } from "../schedule/time-text.ts";
import { MODE_LABELS } from "../team/texts.ts";

/** What the rows of the table say. */

export type Task = ToolAnswer<"list_automations">["scheduled_tasks"][number];
export type Conditional = ToolAnswer<"list_automations">["conditional_orders"][number];
export type Plan = ToolAnswer<"get_trade_plans">["plans"][number];

type Words = Record<string, [Status["tone"], Phrase] | undefined>;

function statusOf(words: Words, status: string): Status {
  const [tone, text] = words[status] ?? ["off", "Dibatalkan"];
  return { tone, text: t(text) };
}

const CONDITIONAL_WORDS: Words = {
  pending: ["waiting", "Menunggu harga"],
  triggered: ["waiting", "Mengirim order"],
  sent: ["good", "Order terkirim"],
  dry_run: ["off", "Divalidasi broker, tidak dikirim"],
  failed: ["bad", "Gagal"],
  expired: ["off", "Kedaluwarsa"],
};

/** An order that may exist isn't shown by its row's status, which says that it waits, or has failed. */
export function conditionalStatus({
  status,
  fate,
  maybe_sent,
  unwatched,
}: Pick<Conditional, "status" | "fate" | "maybe_sent" | "unwatched">): Status {
  if (maybe_sent && status === "cancelled") {
    return { tone: "unsure", text: t("Dibatalkan, tetapi belum dihapus dari EA: mungkin terkirim") };
  }
  if (maybe_sent) return { tone: "unsure", text: t("MT5 tidak terhubung: mungkin sudah terkirim") };
  if (unwatched) return { tone: "unsure", text: t("Akun tidak terhubung: tidak ada yang menjaga order ini") };
  if (fate === "unknown") return { tone: "unsure", text: t("Belum pasti: periksa di MT5") };
  return statusOf(CONDITIONAL_WORDS, status);
}

export const conditionalOrderText = ({ symbol, order, condition }: Conditional): string =>
  conditionText(conditionedOrder(order, symbol), condition);

const STANDINGS = {
  waiting: "di broker menunggu sampai terisi atau dibatalkan",
  open: "sudah terisi, posisinya terbuka",
  closed: "sudah terisi, posisinya sudah ditutup",
  gone: "di broker tidak menunggu lagi",
} as const satisfies Record<string, Phrase>;

export function conditionalDetails(conditional: Conditional): string {
  const { order, status, runs_in, error, why, loss_if_sl: loss, order_now: now, unwatched } = conditional;
  const { type, sl, tp } = order;
  const pending = status === "pending";
  const keeper = runs_in === "mt5" ? t("dijaga EA di MT5") : t("dijaga ZUV");
  const lost = pending && loss && `${formatSigned(loss.amount)} ${loss.currency}`;
  const levels = [sl && joined(" ", `SL ${number(sl)}`, lost && `(${lost})`), tp && `TP ${number(tp)}`];
  // The plan's own end would be taken for the order's.
  const standing = pending && type !== "market" ? "waiting" : now;
  const stays = standing && t(STANDINGS[standing]);
  return joined(", ", ...levels, pending && !unwatched && keeper, stays, !pending && problemLine({ error, why }));
}

/** The price is past its level already, and the order leaves at the next close. */
export const conditionalPassed = ({ level_passed, why, condition, order: { type } }: Conditional): string =>
  level_passed ? toUser(because("conditional_level_passed", { condition, type, blocked: why !== undefined })) : "";

/** What would refuse the order if its condition came true now. */
export const conditionalBlock = ({ status, why }: Pick<Conditional, "status" | "why">): string =>
  status === "pending" && why
    ? joined(
        " ",
        t("Diblokir: {reason}", { reason: problemLine({ why }) }),
        isFor(why, "conditional_paused") && t("Order bersyarat yang terpicu selama jeda habis terpakai."),
      )
    : "";

/** Says "noted", not "triggered": what the expert sent while this program was closed is only noted later. */
export function conditionalWhen(
  order: Pick<Conditional, "status" | "expires_at" | "triggered_at" | "filled_at" | "ended_at">,
): string {
  const { status, expires_at, triggered_at, filled_at, ended_at } = order;
  if (filled_at) return t("terisi {time}", { time: automationTimeText(filled_at) });
  const noted = triggered_at ?? ended_at;
  if (noted && status !== "pending") return t("tercatat {time}", { time: automationTimeText(noted) });
  const waited = status === "pending" || status === "expired";
  return waited ? t("berlaku sampai {time}", { time: automationTimeText(expires_at) }) : "–";
}

const replySchema = z.object({
  order: z.number().optional(),
  fill_price: z.number().optional(),
  why: z.array(z.object({ code: z.string(), facts: z.looseObject({}) })).optional(),
});

type Answered = Pick<Conditional, "status" | "result">;
type Sent = Answered & Pick<Conditional, "condition" | "order">;

const replyOf = ({ status, result }: Answered) => (status === "sent" ? replySchema.safeParse(result).data : undefined);

/** What is wrong with the position that a sent order opened. */
export const conditionalTrouble = (order: Answered): string => problemLine({ why: replyOf(order)?.why });

/** How much worse a market order was filled than at the level that it waited for: the price may have jumped over that. */
function beyondLevel({ condition, order: { side, type } }: Sent, price: number): string {
  const worse = exact(directionOf(side) * (price - condition.level));
  if (type !== "market" || !condition.type.startsWith("price") || worse <= 0)
    return t("Terisi di {price}.", { price: number(price) });
  return t("Terisi di {price}, {gap} lebih buruk dari levelnya.", { price: number(price), gap: number(worse) });
}

/** What the broker made of an order that was sent. */
export function conditionalReceipt(order: Sent): string {
  const reply = replyOf(order);
  if (!reply) return "";
  const { order: ticket, fill_price: price } = reply;
  return joined(". ", ticket && t("Tiket {ticket}", { ticket }), price && beyondLevel(order, price));
}

/** Of a task that opens nothing by itself, for its user's own words or those of its request. */
export const heldTaskText = (held: NonNullable<Task["waits_for"]>): string =>
  t("Order barunya menunggu klik Anda di slip, {why}. Penutupan posisi tidak menunggu.", {
    why: heldFor(held)[getLang()],
  });

/** Why the last run was left out, broken off or failed; empty when it wasn't. */
export function taskSkipNote({
  last_result: result,
  why,
  refused,
  case: opened,
}: Pick<Task, "last_result" | "why" | "refused" | "case">): string {
  const missing = leftOut(result ?? "", problemLine({ why }));
  if (missing) return missing;
  if (refused) return t("Terakhir ada yang belum terlaksana: {list}", { list: refused.join("; ") });
  if (result?.endsWith("without MT5")) return t("Terakhir diserahkan ke AI tanpa MT5: lihat apa yang belum dikerjakan");
  return opened?.outcome === "failed" ? t("Terakhir: peluangnya gagal. Lihat di Tim") : "";
}

/** A task counts as having run only if its last run was neither left out nor broken off. */
export function taskStatus(
  task: Pick<
    Task,
    "status" | "runs" | "last_result" | "why" | "refused" | "case" | "cut_short" | "starts_now" | "under_way"
  >,
): Status {
  if (task.starts_now) return { tone: "waiting", text: t("Segera dimulai") };
  if (task.under_way && (task.status === "pending" || task.status === "done")) {
    return { tone: "waiting", text: t("Sudah dimulai") };
  }
  const ran = task.runs > 0 && !taskSkipNote(task);
  const words: Words = {
    paused: ["off", "Dijeda"],
    pending: ran ? ["good", "Terakhir: berjalan"] : ["waiting", "Menunggu"],
    done: ran
      ? ["good", "Sudah berjalan"]
      : task.cut_short || task.refused
        ? ["unsure", "Mungkin belum selesai"]
        : ["off", "Selesai"],
    missed: ["bad", "Terlewat"],
  };
  return statusOf(words, task.status);
}

/** Its prompt is typed to the AI in the terminal, and answered there. */
export const asksTerminal = ({ routine, team }: Pick<Task, "routine" | "team">): boolean =>
  routine === undefined && !team;

/**
 * What a task still waits for whose time has come: its account's terminal, and but for a routine its broker; then a prompt
 * an AI that takes it, a routine that account on the screen, and a team case the end of another.
 */
export function waitsFor(
  task: Pick<Task, "status" | "next_run" | "routine" | "team">,
  { account, shown }: { account: Pick<AccountView, "online" | "brokerUp"> | undefined; shown: boolean },
  now: number,
): "ai" | "mt5" | "screen" | "place" | undefined {
  if (task.status !== "pending" || !task.next_run || Date.parse(task.next_run) > now) return undefined;
  if (account && !(task.routine === undefined ? hasBroker(account) : account.online)) return "mt5";
  if (asksTerminal(task)) return "ai";
  if (task.team) return "place";
  return shown ? undefined : "screen";
}

/** A task that runs once is done as soon as its AI has begun, and can be cancelled for as long as that is at work. */
export const canCancel = ({ status, at_work }: Pick<Task, "status" | "at_work">): boolean =>
  status === "pending" || status === "paused" || at_work === true;

export const runsOnce = ({ schedule }: Pick<Task, "schedule">): boolean => !schedule || schedule.kind === "once";

/** A repeating task whose own time is as near as this would do the same twice in a row. */
const SOON_MS = 2 * 60_000;

/** What its user has to know before they run a task at once; nothing where that is only one run more. */
export function runNowQuestion(
  task: Pick<Task, "schedule" | "next_run" | "orders_sent">,
  now: number,
): { title: string; text: string } | undefined {
  const { next_run: next, orders_sent: n } = task;
  if (n) {
    return {
      title: t("Jalankan lagi?"),
      text: t(
        "AI di Terminal sudah mengirim {n} order sejak tugas ini dimulai. Periksa dulu: bila dijalankan lagi, order yang sama bisa terkirim dua kali.",
        { n },
      ),
    };
  }
  const left = next === null ? 0 : Date.parse(next) - now;
  const time = automationTimeText(next);
  // Who only wants to try it would lose the run that they planned.
  if (left > 0 && runsOnce(task)) {
    return {
      title: t("Jalankan sekarang, bukan nanti?"),
      text: t(
        "Tugas ini hanya berjalan sekali. Setelah dijalankan sekarang, tugas ini tidak berjalan lagi pada {time}.",
        { time },
      ),
    };
  }
  if (left <= 0 || left > SOON_MS) return undefined;
  return {
    title: t("Jalankan dua kali?"),
    text: t(
      "Tugas ini akan berjalan sendiri pada {time}. Bila dijalankan sekarang juga, tugas ini berjalan dua kali.",
      { time },
    ),
  };
}

/** A paused task keeps its schedule, but a single run whose time has passed meanwhile goes on only with a new one. */
export const canReschedule = (task: Pick<Task, "status" | "schedule">): boolean =>
  task.status === "paused" ? runsOnce(task) : task.status === "pending" && task.schedule !== null;

export const taskScheduleLine = ({ schedule, team }: Task): string =>
  joined(
    ". ",
    team && `${t("Mode")}: ${t(MODE_LABELS[team.mode])}`,
    schedule ? scheduleText(schedule) : t("Sekali"),
    schedule && scheduleEndText(schedule),
  );

const PLAN_WORDS: Words = {
  expired: ["off", "Kedaluwarsa"],
  stopped: ["off", "Gugur: harga sudah menyentuh SL-nya"],
  planned: ["off", "Direncanakan"],
  active: ["good", "Aktif"],
  done: ["off", "Selesai"],
};

export const planStatus = ({ status, expired, stop_met }: Plan): Status =>
  statusOf(PLAN_WORDS, expired ? "expired" : stop_met ? "stopped" : status);

/** As far as the program can tell; what else makes a plan void stands in its words alone. */
export const isOpenPlan = ({ status, expired, stop_met }: Plan): boolean =>
  status === "active" || (status === "planned" && !expired && !stop_met);

export const planText = ({ id, side, symbol, entry_from: from, entry_to: to }: Plan): string =>
  `#${id} ${side} ${symbol} ${from === to ? number(from) : `${number(from)} – ${number(to)}`}`;

export const planDetails = ({ sl, tps, invalidation, outcome }: Plan): string =>
  joined(
    ". ",
    `SL ${number(sl)}`,
    tps.length > 0 && `TP ${tps.map(number).join("; ")}`,
    invalidation && t("Batal bila: {text}", { text: invalidation }),
    outcome,
  );
