import { t } from "../../../shared/i18n/t.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { unlessItCrashed } from "../../studies/scripts/crash-guard.ts";
import type { ScriptOutput, ScriptRunResult } from "../../studies/scripts/protocol.ts";
import { runErrorText, runScript } from "../../studies/scripts/run-script.ts";
import { numbersOf } from "../../studies/scripts/script-runs.ts";
import { scriptOf } from "../../studies/scripts/script-study.ts";
import type { PlotValues } from "../readings.ts";
import type { AlertSource, PriceAlert } from "../records.ts";
import { noteScript, type ScriptTrouble } from "../script-trouble.ts";
import { patchConditions } from "../store.ts";
import type { AlertBars } from "./bars.ts";

export const plotKey = ({ type, plot, label, name, inputs }: AlertSource): string =>
  JSON.stringify([type, plot, label ?? { name }, inputs]);

interface Wanted {
  alert: PriceAlert;
  source: AlertSource;
  held: AlertBars;
}

/**
 * The label for an old alert, which has none and would go on with whatever its script draws at that place. Its name may
 * tell it: the script may have been changed since.
 */
function labelFor({ name, plot }: AlertSource, { plots }: ScriptOutput): string | undefined {
  const told = plots.find(({ label }) => name.endsWith(` (${label})`));
  return (told ?? plots[Number(plot.slice(1))])?.label;
}

/**
 * What the run gave for the plot, or why it gave nothing. A script that was changed may draw another plot in this one's
 * place, or have lost an input and go by its default: neither is what the alert was set on.
 */
function valuesOf(source: AlertSource, result: ScriptRunResult): PlotValues | ScriptTrouble {
  const { plot, label, name } = source;
  if (!result.ok) {
    const { error, line } = result;
    return {
      text: t("{name} gagal, jadi alert ini tidak berbunyi: {error}", { name, error: runErrorText(result) }),
      ai: `its script ${name} fails${line === undefined ? "" : ` at line ${line}`}: ${error}`,
    };
  }
  const { plots, inputs } = result.out;
  const lost = Object.keys(numbersOf(source)).find((input) => !inputs.some(({ label }) => label === input));
  if (lost) {
    return {
      text: t("Script untuk {name} tidak punya input {input} lagi: alert ini tidak berbunyi.", { name, input: lost }),
      ai: `its script no longer has the input "${lost}" of ${name}`,
    };
  }
  const inPlace = plots[Number(plot.slice(1))];
  const named = inPlace?.label === label ? inPlace : plots.find((one) => one.label === label);
  if (named) return named.values;
  // Where the script drew one line alone, the alert's name is the script's.
  const line = label ?? name;
  return {
    text: t("{name} tidak ada lagi di script-nya: alert ini tidak berbunyi.", { name: line }),
    ai: `its script no longer draws ${line}`,
  };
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
    const { alert, held } = one;
    let { source } = one;
    const script = scriptOf(source.type, answer.data.scripts);
    const result =
      script && (await unlessItCrashed(script, () => runScript(script.code, held.bars, numbersOf(source))));
    const label = result?.ok && source.label === undefined ? labelFor(source, result.out) : undefined;
    if (label !== undefined) {
      const key = plotKey(source);
      source = { ...source, label };
      patchConditions((condition) => condition.source && plotKey(condition.source) === key && { source });
    }
    const values = result
      ? valuesOf(source, result)
      : {
          text: t("Script untuk {name} sudah dihapus: alert ini tidak berbunyi.", { name: source.name }),
          ai: `the script of ${source.name} has been deleted`,
        };
    const trouble = "ai" in values ? values : undefined;
    const found = "ai" in values ? [] : values;
    // The rest of this pass may still ask with the source as it was.
    held.scriptPlots.set(plotKey(one.source), found).set(plotKey(source), found);
    noteScript(alert, source, trouble);
  }
}
