import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import type { AlertLineChoice } from "../../alerts/dialog/draft.ts";
import { canBeLevel } from "../../alerts/drawn-lines.ts";
import { leadsOn } from "../../alerts/line-level.ts";
import type { AlertLine, AlertSource } from "../../alerts/records.ts";
import { plotSource } from "../../alerts/texts.ts";
import { type ChartKindId, chartKindLabel, isPriceChartKind } from "../../base/chart/kinds/chart-kinds.ts";
import { kindName } from "../../drawings/kinds/index.ts";
import { findStudy, isScriptStudy } from "../../studies/definitions.ts";
import type { StudyInstance } from "../../studies/instance.ts";
import type { PriceScaleMode } from "../symbol-prefs.ts";

/** A drawing that is still being stored has an id below 0, which nobody else knows. */
export const canFollow = (drawing: ChartDrawing): boolean => drawing.id > 0 && canBeLevel(drawing);

export const lineName = ({ text, kind }: ChartDrawing): string => text || kindName(kind);

/** What decides which way a sloping line takes over its chart. */
export interface ShownOn {
  kind: ChartKindId;
  scale: PriceScaleMode;
}

/**
 * Whether a line that `canFollow` is elsewhere for its alert than on a chart like this, which draws it straight on its own
 * scale, and over its own bars.
 */
export const isDrawnElsewhere = ({ points: [first, second] }: ChartDrawing, { kind, scale }: ShownOn): boolean =>
  first.p !== second.p && (scale === "log" || isPriceChartKind(kind));

/** Why a line that `canFollow` takes no alert on a chart like this. */
export function whyNoAlert(drawing: ChartDrawing, on: ShownOn): string | undefined {
  if (isDrawnElsewhere(drawing, on)) {
    return on.scale === "log"
      ? t("Garis miring di skala logaritmik tidak bisa dipasangi alert: alert menghitungnya di skala biasa")
      : t("Garis miring di chart {kind} tidak bisa dipasangi alert: alert membaca candle", {
          kind: chartKindLabel(on.kind),
        });
  }
  return leadsOn(drawing)
    ? undefined
    : t("Garis ini tidak sampai ke candle berikutnya: tarik ke kanan untuk memasang alert");
}

/** Those that take an alert, and those that `followed` has already. */
export function lineChoices(
  drawings: readonly ChartDrawing[],
  on: ShownOn,
  followed: readonly AlertLine[] = [],
): AlertLineChoice[] {
  const isFollowed = ({ id }: ChartDrawing) => followed.some(({ drawing }) => drawing === id);
  return drawings
    .filter((line) => canFollow(line) && (isFollowed(line) || !whyNoAlert(line, on)))
    .map((line) => ({ drawing: line.id, name: lineName(line) }));
}

const isOnChartBars = ({ tf: own }: StudyInstance, tf: string) => !own || own === tf;

/** Why a study takes no alert on a chart of this kind, where it has other values than over candles. */
export const whyNoStudyAlert = (study: StudyInstance, tf: string, kind: ChartKindId): string | undefined =>
  isPriceChartKind(kind) && isOnChartBars(study, tf)
    ? t("Indikator di chart {kind} tidak bisa dipasangi alert: alert membaca candle", { kind: chartKindLabel(kind) })
    : undefined;

/** An alert reads one timeframe, so a study that is computed on another one is not offered. */
export const sourceChoices = (studies: readonly StudyInstance[], tf: string, kind: ChartKindId): AlertSource[] =>
  studies.flatMap((study) => {
    const { type, inputs } = study;
    const readable = isOnChartBars(study, tf) && !whyNoStudyAlert(study, tf, kind) && !isScriptStudy(type);
    const def = readable ? findStudy(type) : undefined;
    return def?.plots.map((plot) => plotSource(def, inputs, plot)) ?? [];
  });
