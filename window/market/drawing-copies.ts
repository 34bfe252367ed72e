import { round } from "../../core/analysis/round.ts";
import type { ChartDrawing } from "../../shared/drawings.ts";
import { t } from "../../shared/i18n/t.ts";
import { store } from "../base/state/store.ts";
import { modifierName } from "../base/widgets/keys.ts";
import { kindName } from "../drawings/kinds/index.ts";
import type { MenuScope } from "./menus/scope.ts";
import { setNote } from "./messages.ts";

/** One for the whole window, also across symbols. */
export const copiedDrawing = store<ChartDrawing | null>(null);

const BARS_LATER = 3;

export function copyDrawing(drawing: ChartDrawing): void {
  copiedDrawing.set(drawing);
  setNote(t("{name} disalin. {mod}+V untuk menempel.", { name: kindName(drawing.kind), mod: modifierName() }));
}

/** With a price the copy's first point lies there; without one it lies a little lower and later, so that both are seen. */
export function duplicateDrawing(
  { editor, digits, plan }: Pick<MenuScope, "editor" | "digits" | "plan">,
  { kind, points, text, color, width, style }: ChartDrawing,
  price?: number,
): void {
  const [first, second = first] = points;
  const lower = 0.15 * Math.abs(second.p - first.p) || 0.0005 * first.p;
  const up = price === undefined ? -lower : price - first.p;
  const later = price === undefined ? Math.round(BARS_LATER * plan.seconds) : 0;
  const moved = points.map((point) => ({ t: point.t + later, p: round(point.p + up, digits) }));
  void editor.create({ kind, points: moved, text, color, width, style }, true);
}
