import type { ChatTranscriptItem, ToolStep } from "../../shared/chat.ts";
import { quoted } from "../fences.ts";

/** Answers nothing while the user may still answer the preview with this token. */
export type OutcomeOf = (token: string) => ToolStep["outcome"];

/** A model that reads on needs only the last ones. */
const MOST = 8;

/** Adds to each order that was prepared what became of it. */
export const withOutcomes = (items: ChatTranscriptItem[], outcomeOf: OutcomeOf): ChatTranscriptItem[] =>
  items.map((item) => {
    const outcome = item.kind === "tool" && item.token ? outcomeOf(item.token) : undefined;
    return outcome ? { ...item, outcome } : item;
  });

function end(outcome: ToolStep["outcome"]): string {
  if (!outcome) return "belum dijawab pengguna, slipnya masih berlaku";
  if (!outcome.ok) {
    return `${outcome.fate === "unknown" ? "BELUM PASTI, mungkin terkirim" : "tidak terkirim"}: ${quoted(outcome.error, 300)}`;
  }
  const { executed, mode, fate, result } = outcome.data!;
  const { order, fill_price: price, warning } = result;
  if (mode !== "LIVE") return "hanya divalidasi di mode simulasi, tidak terkirim";
  return [
    executed ? "terkirim ke broker" : "tidak terkirim",
    order && `order #${order}`,
    price && `harga ${price}`,
    fate === "unknown" && "sebagian BELUM PASTI",
    warning && quoted(String(warning), 300),
  ]
    .filter(Boolean)
    .join(", ");
}

/** What the model learns with the next question: it never sees its user's press on the slip. */
export function ordersNote(items: readonly ChatTranscriptItem[]): string {
  const orders = items.flatMap((item) => (item.kind === "tool" && item.token ? item : [])).slice(-MOST);
  if (orders.length === 0) return "";
  const lines = orders.map(({ preview = "", outcome }) => `${quoted(preview)} ${end(outcome)}`);
  return ` Order yang Anda siapkan di percakapan ini, dari yang terlama: ${lines.join("; ")}.`;
}
