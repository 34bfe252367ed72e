import { shiftPlot } from "../../../core/studies/catalogue.ts";
import type { Candle } from "../../../core/studies/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import type { StudyView } from "../../base/chart/study-view.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { emptyView } from "../compute.ts";
import { findStudy, type StudyDefinition } from "../definitions.ts";
import { type StudyInstance, styleOf } from "../instance.ts";
import type { ScriptOutput, ScriptRunResult, Values } from "./protocol.ts";
import { runErrorText } from "./run-script.ts";

export type ChartScript = ToolAnswer<"list_chart_scripts">["scripts"][number];

export interface ScriptRun {
  result: ScriptRunResult;
  /** What it ran on. */
  bars: readonly Candle[];
}

/** The script as a type of study. */
export const scriptType = ({ id }: Pick<ChartScript, "id">) => `script:${id}`;

export const scriptOf = (type: string, scripts: readonly ChartScript[] | undefined): ChartScript | undefined =>
  scripts?.find((script) => scriptType(script) === type);

/** A script as a study. Its inputs and plots are those of `out`, else those that were known of it before. */
export function scriptStudyDefinition(script: ChartScript, out?: ScriptOutput): StudyDefinition {
  const id = scriptType(script);
  const known = findStudy(id);
  const pane = out?.pane ?? known?.pane ?? false;
  return {
    ...{ id, name: script.name, short: script.name, about: t("Script saya"), category: "mine", aliases: "" },
    ...{ pane, digits: pane ? 2 : "price", title: [], events: [] },
    inputs:
      out?.inputs.map(({ label, def }) => ({ key: label, label, type: "float", def, step: 0.1 })) ??
      known?.inputs ??
      [],
    plots: out?.plots.map(({ values: _, ...plot }, index) => ({ ...plot, key: `p${index}` })) ?? known?.plots ?? [],
    levels: out ? () => out.levels : known?.levels,
    calc: () => ({ plots: {} }),
  };
}

/**
 * By how many places the bars of a run stand further right among those shown: history was loaded, or the oldest bar has
 * slid out. None when they are another symbol's or timeframe's.
 */
function shiftOf(ran: readonly Candle[], shown: readonly Candle[]): number | undefined {
  const placeOf = (bar: Candle | undefined, among: readonly Candle[]) => {
    const at = among.findIndex(({ time, open }) => time === bar?.time && open === bar.open);
    return at < 0 ? undefined : at;
  };
  const [later, earlier] = [placeOf(ran[0], shown), placeOf(shown[0], ran)];
  const shift = later ?? (earlier === undefined ? undefined : -earlier);
  if (shift === undefined) return undefined;
  // Two timeframes can begin with the same time and price, but don't go on so.
  const second = Math.max(0, -shift) + 1;
  return ran[second] && shown[second + shift] && ran[second].time !== shown[second + shift].time ? undefined : shift;
}

/** What a script's last run drew, on the bars that the chart shows now. */
export function scriptStudyView(
  study: StudyInstance,
  script: ChartScript,
  run: ScriptRun | undefined,
  bars: readonly Candle[],
  digits: number,
): StudyView {
  const out = run?.result.ok ? run.result.out : undefined;
  const def = scriptStudyDefinition(script, out);
  const view = emptyView(study, def, digits);
  if (run && !run.result.ok) return { ...view, error: runErrorText(run.result) };
  const shift = run && shiftOf(run.bars, bars);
  if (!out || shift === undefined) return view;

  const moved = (values: Values) => shiftPlot(values, shift);
  return {
    ...view,
    plots: def.plots.map((plot, i) => ({ ...plot, ...styleOf(plot, study.style), values: moved(out.plots[i].values) })),
    extra: {
      bg: out.bg ? moved(out.bg) : undefined,
      labels: out.labels.map((label) => ({ ...label, i: label.i + shift })),
      boxes: out.boxes.map((box) => ({ ...box, i1: box.i1 + shift, i2: box.i2 + shift })),
      table: out.table ?? undefined,
    },
  };
}
