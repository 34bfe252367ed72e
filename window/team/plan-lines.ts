/*
 * Turns the plans on the team board into lines for a chart. `teamPlanLines` keeps the cases of one
 * symbol, comparing names without their suffix, and `linesOf` makes each case's levels into lines
 * for entry, stop and targets.
 */
import type { TeamBoardCase } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { stripSymbolSuffix } from "../account/account.ts";

type Planned = Pick<TeamBoardCase, "id" | "symbol" | "status" | "levels">;

/** A level of a plan, as a line on the chart. */
export interface PlanLine {
  /**
   * Built from case and level, such as "team:7:sl", so it stays unique when several cases share a
   * chart.
   */
  id: string;
  caseId: number;
  price: number;
  label: string;
  tip: string;
  /** The plan isn't approved yet. */
  dim: boolean;
}

function linesOf({ id, status, levels }: Planned): PlanLine[] {
  // A case without levels adds no line.
  if (!levels) return [];
  const { side, entry_from, entry_to, sl, tps } = levels;
  const line = (part: string, price: number, name: string): PlanLine => ({
    id: `team:${id}:${part}`,
    caseId: id,
    dim: status !== "approved",
    price,
    label: `${t("Tim #{id}", { id })} ${name}`,
    tip: t("Rencana analis, belum ada order. Lihat di layar Tim."),
  });
  // An entry at a single price gives one line; a range from 10 to 12 gives two, "e" at 10 and "e2"
  // at 12.
  const entry =
    entry_from === entry_to
      ? [line("e", entry_from, `${side} entry`)]
      : [
          line("e", entry_from, t("{side} entry dari", { side })),
          line("e2", entry_to, t("{side} entry sampai", { side })),
        ];
  // Ids count from 0 and labels from 1: two targets become tp0 "TP1" and tp1 "TP2". A lone target
  // is simply "TP".
  const targets = tps.map((price, at) => line(`tp${at}`, price, tps.length > 1 ? `TP${at + 1}` : "TP"));
  return [...entry, line("sl", sl, "SL"), ...targets];
}

/** The levels of the symbol's plans that have not become orders yet. */
export const teamPlanLines = (board: { cases: readonly Planned[] } | undefined, symbol: string): PlanLine[] =>
  (board?.cases ?? []).filter((one) => stripSymbolSuffix(one.symbol) === stripSymbolSuffix(symbol)).flatMap(linesOf);
