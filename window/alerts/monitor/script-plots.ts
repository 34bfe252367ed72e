import { t } from "../../../shared/i18n/t.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { unlessItCrashed } from "../../studies/scripts/crash-guard.ts";
import type { ScriptRunResult } from "../../studies/scripts/protocol.ts";
import { runErrorText, runScript } from "../../studies/scripts/run-script.ts";
import { numbersOf } from "../../studies/scripts/script-runs.ts";
import { scriptOf } from "../../studies/scripts/script-study.ts";
import type { PlotValues } from "../readings.ts";
import type { AlertSource, PriceAlert } from "../records.ts";
import { noteScript } from "../script-trouble.ts";
import type { AlertBars } from "./bars.ts";

export const plotKey = ({ type, plot, inputs }: AlertSource): string => JSON.stringify([type, plot, inputs]);

interface Wanted {
  alert: PriceAlert;
  source: AlertSource;
  held: AlertBars;
}

/** What the run gave for the plot, or why it gave nothing. */
function valuesOf({ plot, name }: AlertSource, result: ScriptRunResult): PlotValues | string {
  if (!result.ok) {
    return t("{name} gagal, jadi alert ini tidak berbunyi: {error}", { name, error: runErrorText(result) });
  }
  const values = result.out.plots[Number(plot.slice(1))]?.values;
  return values ?? t("{name} tidak ada lagi di script-nya: alert ini tidak berbunyi.", { name });
}

/**
 * Works out the plots that their bars don't have yet, and notes why one can't be. A run that fails leaves an empty one,
 * until the bars are read anew.
 */
export async function runScriptPlots(wanted: readonly Wanted[]): Promise<void> {
  const isMissing = ({ source, held }: Wanted) => held.bars.length > 0 && !held.scriptPlots.has(plotKey(source));
  if (!wanted.some(isMissing)) return;
  const answer = await callTool("list_chart_scripts");
  if (!answer.ok) return;
  for (const one of wanted) {
    if (!isMissing(one)) continue;
    const { alert, source, held } = one;
    const script = scriptOf(source.type, answer.data.scripts);
    const values = script
      ? valuesOf(source, await unlessItCrashed(script, () => runScript(script.code, held.bars, numbersOf(source))))
      : t("Script untuk {name} sudah dihapus: alert ini tidak berbunyi.", { name: source.name });
    const failed = typeof values === "string";
    held.scriptPlots.set(plotKey(source), failed ? [] : values);
    noteScript(alert, source, failed ? values : undefined);
  }
}
