import { isAppScreen } from "../../shared/app-screens.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { namedSymbols, type RoutineStep } from "../../shared/routines.ts";
import { isChartKind } from "../base/chart/kinds/chart-kinds.ts";
import { callTool } from "../base/data/call-tool.ts";
import { isScriptStudy, offeredStudies } from "../studies/definitions.ts";
import { ROUTINE_PANEL_TABS } from "./steps.ts";

const same = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();

function problemOf(step: RoutineStep, workspaces: readonly string[]): Phrase | false {
  switch (step.do) {
    case "workspace":
      return !workspaces.some((name) => same(name, step.name)) && "Langkah {n}: pilih workspace yang tersimpan.";
    case "style":
      return !isChartKind(step.kind) && "Langkah {n}: pilih jenis chart.";
    case "screen":
      if (!isAppScreen(step.screen)) return "Langkah {n}: layar itu tidak ada.";
      return !!step.tab && !ROUTINE_PANEL_TABS.includes(step.tab) && "Langkah {n}: tab panel itu tidak ada.";
    case "indicator": {
      const known = isScriptStudy(step.type) || offeredStudies().some(({ id }) => id === step.type);
      return !known && "Langkah {n}: indikator itu tidak ada di aplikasi.";
    }
    case "ask_ai":
      return !step.prompt.trim() && "Langkah {n}: tulis permintaan untuk AI.";
    default:
      return false;
  }
}

/** What the steps are checked against: the active account's workspaces, and what its broker adds to symbols' names. */
export interface StepsGround {
  workspaces: readonly string[];
  suffix: string;
}

/** The first thing that would stop these steps when they are played. */
export async function validateRoutineSteps(
  steps: readonly RoutineStep[],
  { workspaces, suffix }: StepsGround,
): Promise<string | undefined> {
  for (const [at, step] of steps.entries()) {
    const problem = problemOf(step, workspaces);
    if (problem) return t(problem, { n: at + 1 });
  }
  for (const symbol of namedSymbols(steps)) {
    const found = await callTool("list_symbols", { market_watch_only: false, filter: symbol, limit: 5000 }).catch(
      failed,
    );
    // A routine can be written with the terminal away; its symbols are checked again when it is played.
    if (!found.ok) return undefined;
    if (!found.data.symbols.some((one) => same(one.symbol, symbol) || same(one.symbol, symbol + suffix))) {
      return t("Simbol {symbol} tidak ada di broker akun ini. Pilih dari daftar.", { symbol });
    }
  }
  return undefined;
}
