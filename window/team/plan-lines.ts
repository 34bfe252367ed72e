import type { TeamBoardCase } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { stripSymbolSuffix } from "../account/account.ts";
import type { ChartLine } from "../base/chart/chart-line.ts";

type Planned = Pick<TeamBoardCase, "id" | "symbol" | "status" | "levels">;

function linesOf({ id, status, levels }: Planned): ChartLine[] {
  if (!levels) return [];
  const { side, entry_from, entry_to, sl, tps } = levels;
  const line = (part: string, price: number, name: string): ChartLine => ({
    id: `team:${id}:${part}`,
    kind: "alert",
    team: true,
    dim: status !== "approved",
    price,
    label: `${t("Tim #{id}", { id })} ${name}`,
    tip: t("Rencana analis, belum ada order. Lihat di layar Tim."),
  });
  const entry =
    entry_from === entry_to
      ? [line("e", entry_from, `${side} entry`)]
      : [
          line("e", entry_from, t("{side} entry dari", { side })),
          line("e2", entry_to, t("{side} entry sampai", { side })),
        ];
  const targets = tps.map((price, at) => line(`tp${at}`, price, tps.length > 1 ? `TP${at + 1}` : "TP"));
  return [...entry, line("sl", sl, "SL"), ...targets];
}

/** The levels of the symbol's plans that have not become orders yet. */
export const teamPlanLines = (board: { cases: readonly Planned[] } | undefined, symbol: string): ChartLine[] =>
  (board?.cases ?? []).filter((one) => stripSymbolSuffix(one.symbol) === stripSymbolSuffix(symbol)).flatMap(linesOf);
