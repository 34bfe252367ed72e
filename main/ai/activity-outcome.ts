import { z } from "zod";
import { exact, sum } from "../../core/analysis/sum.ts";
import { isStillToRemove, isTakenBack } from "../../core/automation/ea-told.ts";
import type { ConditionalRow } from "../../core/automation/outcome.ts";
import { readJson } from "../../core/store/json.ts";
import { PREVIEW_TOOLS, SENDING_TOOLS } from "../../core/tools/rights.ts";
import type { AiRunStep } from "../../shared/ai-activity.ts";
import { eaAlertText } from "../../shared/alert-kinds.ts";
import { changedText } from "../../shared/changed-levels.ts";
import { deedOf } from "../../shared/deed.ts";
import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import { oneLine } from "../../shared/one-line.ts";
import { type BundleStep, closesOf, countEntries, countReply } from "../../shared/orders.ts";
import { isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { OrderFacts } from "../../shared/result.ts";
import { textOf } from "../../shared/text-of.ts";

type Outcome = Pick<AiRunStep, "ok" | "more" | "sent" | "unsure" | "spent" | "waits">;
type Answer = Record<string, unknown>;

const QUIET: Outcome = { ok: true, more: "" };

const read = (text: string): Answer => recordOf(readJson(z.unknown(), text, undefined));

/** How a call ended: its answer's JSON, or its error and what that tells about the order. */
export interface CallEnd extends OrderFacts {
  ok: boolean;
  text: string;
}

const hasLeft = ({ sent, fate }: Pick<BundleStep, "sent" | "fate">): boolean => sent || fate === "unknown";

/** How many orders and changes of positions reached the broker, by the answer to what sent them; in doubt they did. */
export function sentIn({ executed, fate, dry_run, status, legs, result }: Answer): number {
  if (fate !== "unknown" && (executed === false || dry_run === true || status === "pending")) return 0;
  if (Array.isArray(legs)) return legs.filter(hasLeft).length;
  const { steps, sent } = recordOf(result);
  // One step may close several positions.
  if (Array.isArray(steps)) return sum(steps.filter(hasLeft), (step) => step.closed || countEntries([step]).total);
  return Array.isArray(sent) ? sent.length : 1;
}

/** The same by how a sending tool ended. */
export const sentBy = ({ ok, text, fate }: CallEnd): number => (ok ? sentIn(read(text)) : Number(fate === "unknown"));

/** What went wrong beside an order that was sent: its reasons in the user's words, where it gives them. */
const warningOf = ({ why, warning }: Answer): string =>
  Array.isArray(why) && textOf(warning) ? (why as Reason[]).map(toUser).join(" ") : textOf(warning);

/** The positions and orders that it was asked for, and that the limits keep for their user. */
const leftOutText = ({ left_out }: Answer): string =>
  Number(left_out) > 0 ? `${t("Dilewati, bukan milik asisten")}: ${textOf(left_out)}` : "";

/** Whether a preview that went well leaves out some of what it was asked for. */
export const leavesSomeOut = ({ ok, text }: CallEnd): boolean => ok && leftOutText(read(text)) !== "";

function sendingOutcome(answer: Answer): Outcome {
  const { legs, total_volume, mode, executed } = answer;
  const result = recordOf(answer.result);
  const changed = Array.isArray(result.steps) ? result.steps.map((step) => recordOf(step).changed) : [result.changed];
  const changes = oneLine([...new Set(changed.map((one) => changedText(one)))].filter(Boolean).join(", "), 120);
  const warning = warningOf(answer) || warningOf(result);
  const ticket = textOf(result.ticket) || textOf(result.order);
  const price = textOf(result.price);
  // The expert takes a request to close many even where it then closes none.
  const closed = Array.isArray(result.sent) ? countReply(result) : undefined;
  const trial = executed !== true && mode !== "LIVE";
  const orders = Array.isArray(legs) ? legs.map(recordOf) : [];
  // One whose answer was lost may be among those that went.
  const missing = orders.filter(({ error, note, fate }) => (error ?? note) !== undefined && fate !== "unknown");
  const volume = exact(Number(total_volume) - sum(missing, (order) => Number(order.volume)));
  const n = orders.length - missing.length;
  const isOpenStill =
    closesOf(result.skipped).some(({ reason }) => reason !== "gone" && reason !== "not_profit") ||
    (Array.isArray(result.why) && isFor(result.why as Reason[], "closed_in_part"));
  // Of a grid some orders may have been turned down, too.
  const leftOut = leftOutText(answer);
  const isWhole = missing.length === 0 && !(Number(result.failed) > 0) && !isOpenStill && !leftOut;
  const parts = [
    n > 0 && t("{n} order, total {volume} lot", { n, volume: textOf(volume) }),
    ticket && t("tiket {ticket}", { ticket }),
    price && t("harga {price}", { price }),
    changes,
    closed && closed.done < closed.total && t("{done} dari {total} berhasil", closed),
    leftOut,
    trial && isWhole && t("mode uji coba: lolos pemeriksaan, tidak dikirim"),
    oneLine(warning, 120),
  ];
  const more = parts.filter(Boolean).join(", ");
  if (answer.fate === "unknown") {
    return executed === true ? { ok: true, more, sent: "live", unsure: true } : { ok: false, more, unsure: true };
  }
  if (closed?.done === 0 && !trial) return { ok: false, more };
  if (trial || executed === true) return { ok: isWhole, more, sent: trial ? "dry" : "live" };
  // Every order was turned down, or there was nothing to do.
  return warning ? { ok: false, more: oneLine(warning, 180) } : { ok: !leftOut, more };
}

/** Their answers tell the alert as it stands now. */
export const ALERT_TOOLS: ReadonlySet<string> = new Set(["set_alert", "update_alert", "pause_alert"]);

/** What these remove or switch the AI gave as a number, and may have confused: their answers tell in words which it was. */
const BY_NUMBER: ReadonlySet<string> = new Set([
  "delete_alert",
  "delete_journal_note",
  "delete_chart_drawing",
  "delete_chart_script",
  "delete_context_item",
  "delete_watchlist",
  "cancel_automation",
  "update_task",
]);

/** The account's key, where a call prepared, armed or sent an order or set an alert, or was to. */
export function accountOf(tool: string, { ok, text, account }: CallEnd): string | undefined {
  if (PREVIEW_TOOLS.has(tool) || SENDING_TOOLS.has(tool) || tool === "set_alert") {
    return (ok ? textOf(read(text).account) : account) || undefined;
  }
  // An alert is found by its id on any account: a call that failed may not have been made on its own.
  return (ok && ALERT_TOOLS.has(tool) && textOf(read(text).account)) || undefined;
}

/** What sends the order that this call has prepared. */
export const preparedBy = (tool: string, { ok, text }: CallEnd): string | undefined =>
  (PREVIEW_TOOLS.has(tool) && ok && textOf(read(text).confirm_token)) || undefined;

/** What an action is about, where the symbol alone would say more than was done. */
const WHAT: Readonly<Record<string, string>> = {
  modify: "SL/TP",
  bulk_clear_sl: "SL",
  bulk_clear_tp: "TP",
  grid_cancel: "Grid",
  grid_close: "Grid",
  grid_close_all: "Grid",
  grid_modify: "Grid",
};

/** What the order that a call has prepared, or sent at once, does to what lies at the broker already. */
export function changesOf(tool: string, args: Answer, { ok, text }: CallEnd): AiRunStep["changes"] {
  if (tool === "close_all_now") {
    return { deed: "close", what: args.only_profit ? t("semua posisi untung") : t("semua posisi") };
  }
  if (!ok || !PREVIEW_TOOLS.has(tool)) return undefined;
  const { about, stays_open, only_profit, of_all, positions } = read(text);
  const n = of_all ? 0 : Number(positions);
  const { action, side, symbol } = recordOf(about);
  const deed = deedOf({ about: { action: textOf(action) } });
  const on = !textOf(symbol) || symbol === "*" ? t("beberapa simbol") : textOf(symbol);
  // Others of the symbol may stay open.
  const some = only_profit ? t("posisi untung") : n > 0 && t("{n} posisi", { n });
  const what = [WHAT[textOf(action)], textOf(side), on, some && `(${some})`].filter(Boolean).join(" ");
  return deed && { deed, what, ...(stays_open !== undefined && { isPart: true }) };
}

/** What became of a conditional order; undefined while it waits. */
export function conditionalOutcome(row: ConditionalRow): Outcome | undefined {
  const { status, data } = row;
  if (status === "pending" || status === "triggered" || isStillToRemove(row)) return undefined;
  if (status === "failed") {
    const { error = "", why, fate } = data;
    return outcomeOf("confirm_trade", { ok: false, text: error, why, fate });
  }
  if (isTakenBack(row)) return { ok: false, more: oneLine((data.why ?? []).map(toUser).join(" "), 180) };
  const executed = status === "sent";
  // One that was cancelled, or whose time is over, has nothing to tell.
  if (!executed && status !== "dry_run") return QUIET;
  return sendingOutcome({ mode: executed ? "LIVE" : "DRY_RUN", executed, result: data.result });
}

/** Whether the window held back or refused what an AI pressed: nothing was sent or changed by it. */
export const wasUntaken = (tool: string, answer: () => Answer): boolean =>
  tool.startsWith("ui_") && answer().done === false;

/** Of a deletion that found nothing: its AI reads that in the answer, and its user would take it for done. */
export const undeletedText = (tool: string, answer: () => Answer): string =>
  /^(delete|remove)_/.test(tool) && !(answer().removed ?? true) ? t("Tidak ada yang dihapus.") : "";

/**
 * A press on Buy that has only opened a question would else read as an order. What may still go out has a fate. The user may
 * answer that question later: the line has to stay true then.
 */
export function idleNote({ action, outcome, fate }: Answer): string {
  const isIdle = textOf(outcome) && !fate && action !== "set_value" && action !== "select";
  return isIdle ? t("Langkah ini sendiri tidak mengirim atau menutup apa pun.") : "";
}

/** Whoever has stopped everything would take these for cancelled. */
function leftAtBrokerText({ waiting }: Answer): string {
  const n = Array.isArray(waiting) ? sum(waiting, (account) => Number(recordOf(account).pending_orders)) : 0;
  return n > 0
    ? t("{n} order masih menunggu di broker dan bisa terisi: selama jeda hanya Anda yang bisa membatalkannya", { n })
    : "";
}

/** What a call that went well was about, where that stands only in its answer. */
export function detailOf(tool: string, answer: () => Answer): string {
  if (PREVIEW_TOOLS.has(tool)) return leftOutText(answer());
  if (tool.startsWith("ui_") || tool === "highlight_ui") {
    const { target: told, about } = answer();
    const target = textOf(told)
      .replace(/\s*\([^()]*\)\s*$/, "")
      .trim();
    const name = target && target !== "(unnamed)" && `“${oneLine(target, 60)}”`;
    const what = [name, oneLine(textOf(about), 80)].filter(Boolean).join(", ");
    return [what, idleNote(answer())].filter(Boolean).join(". ");
  }
  if (ALERT_TOOLS.has(tool)) {
    const { condition, symbol, kind, threshold, threshold_usd, currency } = answer();
    if (typeof threshold !== "number") return oneLine(textOf(condition), 180);
    const usd = typeof threshold_usd === "number" ? threshold_usd : undefined;
    return eaAlertText({ symbol: textOf(symbol), kind: textOf(kind), threshold, currency: textOf(currency), usd });
  }
  if (BY_NUMBER.has(tool)) return oneLine(textOf(answer().which), 180);
  if (tool === "pause_trading") {
    const { reason, left_at_broker } = answer();
    return [leftAtBrokerText(recordOf(left_at_broker)), oneLine(textOf(reason), 180)].filter(Boolean).join(". ");
  }
  if (tool === "calc_lot_size") {
    const { lot, volume, lots } = answer();
    const size = textOf(lot) || textOf(volume) || textOf(lots);
    return size && t("{lot} lot", { lot: size });
  }
  if (tool === "save_trade_plan") {
    const { id } = answer();
    return textOf(id) && t("rencana #{id}", { id: textOf(id) });
  }
  // The tick beside it would say that it runs.
  if (tool === "save_watch" && recordOf(answer().saved).enabled === false) {
    return t("disimpan dalam keadaan mati, nyalakan di Otomasi > Pantau");
  }
  if (tool === "set_preference") {
    const { created_by, beside } = answer();
    // With their own words in the question, it is the user's wish already. The line stands there long after they confirm another.
    if (created_by !== "user") return t("baru berlaku setelah Anda sahkan di Pengaturan > AI > Konteks AI");
    return beside
      ? t("ditambahkan di samping keinginan Anda sebelumnya, yang tidak diganti (Pengaturan > AI > Konteks AI)")
      : "";
  }
  return "";
}

/** Of an earlier order, its user may know from nowhere else once the program was started anew. */
const isNews = ({ code, facts }: Reason): boolean => code === "order_unread" && recordOf(facts).isTold !== true;

/** How a step ended, in the words that its user reads. Most answers are only the AI's to read, and stay unread here. */
export function outcomeOf(tool: string, { ok, text, fate, spent, why, conditional }: CallEnd): Outcome {
  if (!ok) {
    const { error, message } = read(text);
    return {
      ok,
      more: oneLine(why?.map(toUser).join(" ") || textOf(error) || textOf(message) || text, 180),
      ...((fate === "unknown" || why?.some(isNews)) && { unsure: true }),
      ...(conditional !== undefined && { waits: conditional }),
      ...((spent || isFor(why, "order_on_its_way", "part_unread")) && { spent: true }),
    };
  }
  if (tool === "set_conditional_order") {
    const { id } = read(text);
    return { ok, more: textOf(id) && t("menunggu syarat, #{id}", { id: textOf(id) }), waits: Number(id) || undefined };
  }
  if (SENDING_TOOLS.has(tool)) {
    const answer = read(text);
    return Object.keys(answer).length > 0 ? sendingOutcome(answer) : QUIET;
  }
  const answer = () => read(text);
  const undeleted = undeletedText(tool, answer);
  return { ok: !wasUntaken(tool, answer) && !undeleted, more: undeleted || detailOf(tool, answer) };
}
