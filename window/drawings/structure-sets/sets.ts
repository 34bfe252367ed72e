/*
 * Groups drawings into structure sets by the timeframe that follows a common prefix in their `set`
 * field, and asks for such a set to be drawn through a tool call. Sets are worked out from the
 * list on each call, so nothing has to be kept in step with the drawings.
 */
import { analysisSet } from "../../../core/analysis/chart-analysis.ts";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { type Lang, t } from "../../../shared/i18n/t.ts";
import { failed } from "../../../shared/result.ts";
import type { Timeframe } from "../../../shared/timeframes.ts";
import { callTool } from "../../base/data/call-tool.ts";
import type { ToolArgs } from "../../base/data/tools.ts";

const STRUCTURE_SET_PREFIX = analysisSet("");

export interface StructureSet {
  tf: string;
  drawings: ChartDrawing[];
}

/**
 * Undefined means that the drawing belongs to no structure set. Callers compare with undefined, so
 * a name that ends right after the prefix still counts as a set.
 */
const timeframeOf = ({ set }: ChartDrawing) =>
  set?.startsWith(STRUCTURE_SET_PREFIX) ? set.slice(STRUCTURE_SET_PREFIX.length) : undefined;

export const isStructureDrawing = (drawing: ChartDrawing): boolean => timeframeOf(drawing) !== undefined;

/** That of the chart's timeframe first, the others by name. */
export function structureSetsOf(list: readonly ChartDrawing[], chartTf: string): StructureSet[] {
  const timeframes = [...new Set(list.flatMap((drawing) => timeframeOf(drawing) ?? []))].sort();
  // The sort is stable, so the names keep their order behind the chart's own: on M15, the list H1,
  // H4, M15 becomes M15, H1, H4.
  return timeframes
    .sort((a, b) => Number(b === chartTf) - Number(a === chartTf))
    .map((tf) => ({ tf, drawings: list.filter((drawing) => timeframeOf(drawing) === tf) }));
}

/** Replaces the set of that symbol and timeframe. */
export async function drawStructureSet(
  symbol: string,
  timeframe: Timeframe,
  what: Pick<ToolArgs<"draw_chart_analysis">, "layers" | "density">,
): Promise<{ ok: true; drawn: number } | { ok: false; error: string }> {
  // A rejected call is turned into an answer too, so callers need only look at `ok`.
  const answer = await callTool("draw_chart_analysis", { symbol, timeframe, ...what }).catch(failed);
  return answer.ok ? { ok: true, drawn: answer.data.drawn } : answer;
}

export const structureExplainPrompt = (symbol: string, tf: string, lang: Lang): string =>
  (lang === "en" ? "Answer in English. " : "Jawab dalam bahasa Indonesia. ") +
  t(
    "Jelaskan set struktur {symbol} {tf} yang baru digambar di chart saya: tren dan bias saat ini, level dan zona mana yang paling penting, dan apa yang sebaiknya saya tunggu sebelum entry. Baca gambarnya dengan list_chart_drawings dan jangan menggambar ulang.",
    { symbol, tf },
  );
