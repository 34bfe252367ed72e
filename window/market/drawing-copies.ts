import { round } from "../../core/analysis/round.ts";
import type { ChartDrawing, DrawingPoint } from "../../shared/drawings.ts";
import { t } from "../../shared/i18n/t.ts";
import { clockAhead } from "../account/server-clock.ts";
import { DAY_SECONDS } from "../base/chart/candle-time.ts";
import { store } from "../base/state/store.ts";
import { modifierName } from "../base/widgets/keys.ts";
import { kindName } from "../drawings/kinds/index.ts";
import type { MenuScope } from "./menus/scope.ts";
import { setNote } from "./messages.ts";
import { offerRisk, riskOf } from "./trading/planned-order.ts";
import { plannedPosition } from "./trading/position-draft.ts";

type Chart = Pick<MenuScope, "editor" | "digits" | "plan" | "baseName" | "lastClose">;

interface Copied {
  drawing: ChartDrawing;
  /** The symbol without the suffix of its account's broker. */
  of: string;
  account: string | undefined;
}

/** One for the whole window, also across symbols. */
export const copiedDrawing = store<Copied | null>(null);

const BARS_LATER = 3;

export function copyDrawing({ baseName, editor }: Pick<Chart, "baseName" | "editor">, drawing: ChartDrawing): void {
  copiedDrawing.set({ drawing, of: baseName(drawing.symbol), account: editor.drawings.account });
  setNote(t("{name} disalin. {mod}+V untuk menempel.", { name: kindName(drawing.kind), mod: modifierName() }));
}

/** With a price the copy's first point lies there; without one it lies a little lower and later, so that both are seen. */
export function duplicateDrawing(chart: Chart, drawing: ChartDrawing, price?: number): void {
  const { points } = drawing;
  const [first, second = first] = points;
  const lower = 0.15 * Math.abs(second.p - first.p) || 0.0005 * first.p;
  const up = price === undefined ? -lower : price - first.p;
  const later = price === undefined ? Math.round(BARS_LATER * chart.plan.seconds) : 0;
  const moved = points.map(({ t, p }) => ({ t: t + later, p: p + up }));
  addCopy(chart, drawing, moved);
}

/** The drawing as it stands by the clock of this chart's broker. A day's candle has the same date on all of them. */
function onClockHere({ editor, plan }: Chart, { drawing, account }: Copied): ChartDrawing {
  const ahead = clockAhead(editor.drawings.account, account);
  const onDays = plan.seconds >= DAY_SECONDS && drawing.points.every(({ t }) => t % DAY_SECONDS === 0);
  return onDays ? drawing : { ...drawing, points: drawing.points.map(({ t, p }) => ({ t: t + ahead, p })) };
}

/**
 * On another account a copy lies where its drawing does, since that isn't there.
 *
 * The prices of another symbol may be far off this chart. There a copy begins at `price`, else at the latest one, and is
 * as high in percent as its drawing.
 */
export function pasteDrawing(chart: Chart, copied: Copied, price?: number): void {
  const { editor, baseName, lastClose } = chart;
  const drawing = onClockHere(chart, copied);
  const start = price ?? lastClose;
  if (baseName(editor.drawings.symbol) === copied.of || start === undefined) {
    const inPlace = editor.drawings.account === copied.account ? undefined : drawing.points[0].p;
    duplicateDrawing(chart, drawing, price ?? inPlace);
    return;
  }
  const scale = start / drawing.points[0].p;
  const moved = drawing.points.map(({ t, p }) => ({ t, p: p * scale }));
  addCopy(chart, drawing, moved);
}

function addCopy({ editor, digits }: Chart, drawing: ChartDrawing, points: readonly DrawingPoint[]): void {
  const { kind, text, color, width, style } = drawing;
  const rounded = points.map(({ t, p }) => ({ t, p: round(p, digits) }));
  if (plannedPosition(drawing)) offerRisk(riskOf(drawing.id));
  void editor.create({ kind, points: rounded, text, color, width, style }, true);
}
