import { changedText } from "../../shared/changed-levels.ts";
import type { ChatTranscriptItem, ToolStep } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import { type BundleStep, closesOf, countReply } from "../../shared/orders.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
import { number } from "../../shared/refusals/wording.ts";
import { quoted } from "../fences.ts";

/** Answers nothing while the user may still answer the preview with this token. `byClick`: its slip opened by a click of the chat. */
export type OutcomeOf = (token: string, byClick: boolean) => ToolStep["outcome"];

/** A model that reads on needs only these. */
const MOST = 8;
/** Why orders of one grid didn't go; the same reason is told once. */
const MOST_REASONS = 3;

/** Adds to each order that was prepared what became of it. */
export const withOutcomes = (items: ChatTranscriptItem[], outcomeOf: OutcomeOf): ChatTranscriptItem[] =>
  items.map((item) => {
    const outcome = item.kind === "tool" && item.token ? outcomeOf(item.token, item.name.startsWith("ui_")) : undefined;
    return outcome ? { ...item, outcome } : item;
  });

/** Whether its user has declined all that an answer has prepared. */
export function isDeclined(steps: readonly ToolStep[]): boolean {
  const prepared = steps.filter(({ token }) => token);
  return (
    prepared.length > 0 &&
    prepared.every(({ outcome }) => outcome && !outcome.ok && isFor(outcome.why, "declined", "declined_late"))
  );
}

/** Whether orders that an answer has prepared or pressed for went out, and none of it may still. */
export function isCarriedOut(steps: readonly ToolStep[]): boolean {
  const ends = steps.flatMap(({ token, outcome, answers = [] }) => (token ? [...answers, outcome] : answers));
  const isOver = ends.every((end) => end && (end.ok ? end.data?.fate : end.fate) !== "unknown");
  return isOver && ends.some((end) => end?.ok && end.data?.fate !== "refused");
}

/** The prices of a previewed order, or what changes of them: its line has none, and two orders may differ by nothing else. */
export function pricesOf(preview: Record<string, unknown>): string {
  const { about, trigger_price: trigger, entry_price: entry, price, sl, tp } = preview;
  const { when_price_reaches: reached, stop_moves_to: to } = recordOf(preview.break_even);
  const { starts_when_price_reaches: from, stop_follows_at_distance: distance } = recordOf(preview.trailing);
  const changes = Object.entries({ price, sl, tp }).filter(([, level]) => {
    const { from, to } = recordOf(level);
    return from !== to;
  });
  if (changes.length > 0) return changedText(Object.fromEntries(changes));
  const waits = typeof entry === "number" && recordOf(about).type !== "market";
  return [
    typeof trigger === "number" && `trigger ${number(trigger)}`,
    waits && t("harga {price}", { price: number(entry) }),
    typeof sl === "number" && sl > 0 && `SL ${number(sl)}`,
    typeof tp === "number" && tp > 0 && `TP ${number(tp)}`,
    typeof reached === "number" &&
      `break-even: ${t("SL pindah ke {to} saat harga mencapai {at}", { to: number(Number(to)), at: number(reached) })}`,
    typeof from === "number" &&
      `trailing stop: ${t("{distance} di belakang harga, mulai di {at}", { distance: number(Number(distance)), at: number(from) })}`,
  ]
    .filter(Boolean)
    .join(", ");
}

/** Why a position that was to close with others did not. */
const SKIPPED = new Map([
  ["not_profit", "tidak ditutup karena tidak untung"],
  ["gone", "sudah tertutup sebelumnya"],
  ["foreign", "tidak ditutup karena bukan milik asisten"],
]);

const reasonsOf = (steps: unknown): string[] =>
  [...new Set(((steps ?? []) as BundleStep[]).flatMap(({ error }) => error ?? []))].slice(0, MOST_REASONS);

function end(outcome: ToolStep["outcome"]): string {
  if (!outcome) return "belum dijawab pengguna, slipnya masih berlaku";
  if (!outcome.ok) {
    return `${outcome.fate === "unknown" ? "BELUM PASTI, mungkin terkirim" : "tidak terkirim"}: ${quoted(outcome.error, 300)}`;
  }
  const { executed, mode, fate, result } = outcome.data!;
  const { order, fill_price: price, warning } = result;
  if (mode !== "LIVE") return "hanya divalidasi di mode simulasi, tidak terkirim";
  const count = countReply(result);
  const skipped = closesOf(result.skipped).map(
    ({ ticket, reason = "" }) => `posisi #${ticket} ${SKIPPED.get(reason) ?? "tidak ditutup"}`,
  );
  // The expert takes a request to close many even where it then closes none.
  const left = executed && !(count?.done === 0 && fate !== "unknown");
  return [
    left ? "terkirim ke broker" : "tidak terkirim",
    count && count.done < count.total && `${count.done} dari ${count.total} berhasil`,
    ...skipped,
    order && `order #${order}`,
    price && `harga ${price}`,
    fate === "unknown" && "sebagian BELUM PASTI",
    ...reasonsOf(result.steps).map((why) => quoted(why, 300)),
    warning && quoted(String(warning), 300),
  ]
    .filter(Boolean)
    .join(", ");
}

/** What may be open, and nobody knows, goes before what is; then what its user may still send. The rest is over. */
function urgency({ outcome }: ToolStep): number {
  if (!outcome) return 2;
  if (!outcome.ok) return outcome.fate === "unknown" ? 0 : 3;
  return { unknown: 0, sent: 1, refused: 3 }[outcome.data?.fate ?? "refused"];
}

/** What the model learns with the next question: it never sees its user's press on the slip. */
export function ordersNote(items: readonly ChatTranscriptItem[]): string {
  let question = 0;
  const asked = new Map<ToolStep, number>();
  for (const item of items) {
    if (item.kind === "user") question++;
    else if (item.kind === "tool" && item.token) asked.set(item, question);
  }
  const all = [...asked.keys()];
  if (all.length === 0) return "";
  // The last that its user asked for: it would go on with one that they have declined.
  const isLast = (order: ToolStep) => Number(asked.get(order) === asked.get(all.at(-1)!));
  const told = new Set(
    all
      .toReversed()
      .sort((a, b) => isLast(b) - isLast(a) || urgency(a) - urgency(b))
      .slice(0, MOST),
  );
  const lines = all
    .filter((order) => told.has(order))
    .map(({ preview = "", detail, account, outcome }) =>
      [quoted(preview), detail && `(${detail})`, account && `di akun ${quoted(account)}`, end(outcome)]
        .filter(Boolean)
        .join(" "),
    );
  const cut = all.length - lines.length;
  const rest = cut > 0 ? ` (${cut} lainnya tidak ditulis di sini: lihat get_positions dan get_trade_history)` : "";
  return ` Order yang Anda siapkan di percakapan ini, dari yang terlama${rest}: ${lines.join("; ")}.`;
}
