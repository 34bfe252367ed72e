import { type Phrase, t } from "../../shared/i18n/t.ts";
import { labelOf } from "../../shared/tool-labels.ts";
import { putBackText } from "../../shared/undo-parts.ts";
import type { UiActionRecord } from "./ui-action.ts";

/** The tools that ask the window for these: their names are what its user reads of them elsewhere. */
const TOOLS = new Map([
  ["view_set", "set_chart_view"],
  ["indicator_add", "add_chart_indicator"],
  ["indicator_update", "update_chart_indicator"],
  ["indicator_remove", "remove_chart_indicator"],
  ["layout_set", "set_chart_layout"],
  ["style_set", "set_chart_style"],
  ["workspace_open", "load_workspace"],
  ["workspace_save", "save_workspace"],
  ["settings_set", "update_settings"],
]);

/** What an AI did in the window, or to its user's data. */
export function windowDeed({ op, what }: UiActionRecord): string {
  // Nothing is known of a control that was never reached but the number by which the AI called it.
  if (/^(e\d+)?$/.test(what) && op.startsWith("ui_")) return labelOf(op, {});
  const tool = TOOLS.get(op) ?? (op.startsWith("delete_") ? op : undefined);
  if (!tool) return what;
  return [labelOf(tool, {}), what !== op && what].filter(Boolean).join(": ");
}

/** What the log counts of an undo. */
const COUNTED: Record<string, Phrase> = {
  data: "{n} perubahan data",
  "orders left": "{n} order atau perubahan posisi darinya tidak dikembalikan",
  "conditional orders waiting": "{n} order bersyarat darinya masih menunggu: lihat Otomasi",
  "work going on": "{n} pekerjaan yang dimulainya masih berjalan dan bisa mengirim order: lihat Tim dan Terminal",
  "changed again": "{n} perubahan tetap karena sudah diubah lagi atau dipakai yang lain",
};

export function windowDetail({ op, detail }: UiActionRecord): string {
  if (op !== "undo") return detail;
  const parts = detail.split(", ").filter(Boolean);
  const counted = parts.flatMap((part) => {
    const [, what = "", n] = /^(.+) (\d+)$/.exec(part) ?? [];
    return Object.hasOwn(COUNTED, what) ? t(COUNTED[what], { n: Number(n) }) : [];
  });
  return [putBackText(parts.filter((part) => !/ \d+$/.test(part))), ...counted].filter(Boolean).join(". ");
}
