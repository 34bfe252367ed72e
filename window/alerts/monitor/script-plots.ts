import { callTool } from "../../base/data/call-tool.ts";
import { unlessItCrashed } from "../../studies/scripts/crash-guard.ts";
import { runScript } from "../../studies/scripts/run-script.ts";
import { numbersOf } from "../../studies/scripts/script-runs.ts";
import { scriptOf } from "../../studies/scripts/script-study.ts";
import type { AlertSource } from "../records.ts";
import type { AlertBars } from "./bars.ts";

export const plotKey = ({ type, plot, inputs }: AlertSource): string => JSON.stringify([type, plot, inputs]);

/** Works out the plots that their bars don't have yet. A run that fails leaves an empty one, until the bars are new. */
export async function runScriptPlots(wanted: readonly { source: AlertSource; held: AlertBars }[]): Promise<void> {
  const isMissing = ({ source, held }: (typeof wanted)[number]) =>
    held.bars.length > 0 && !held.scriptPlots.has(plotKey(source));
  if (!wanted.some(isMissing)) return;
  const answer = await callTool("list_chart_scripts");
  for (const one of wanted) {
    const { source, held } = one;
    const script = answer.ok && isMissing(one) && scriptOf(source.type, answer.data.scripts);
    if (!script) continue;
    const result = await unlessItCrashed(script, () => runScript(script.code, held.bars, numbersOf(source)));
    const plot = result.ok ? result.out.plots[Number(source.plot.slice(1))] : undefined;
    held.scriptPlots.set(plotKey(source), plot?.values ?? []);
  }
}
