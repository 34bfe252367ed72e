import { round } from "../../core/analysis/round.ts";
import type { EquityAnswer, Held } from "./equity-chart.tsx";

type Told = Pick<EquityAnswer["stats"], "max_drawdown" | "max_drawdown_pct" | "min_equity">;

/**
 * What the account holds, as far as is known: the answer may have come after `held` was read, and a rise between the two would
 * read as a fall.
 */
export const latestOf = (told: Held, held: Held | undefined): Held => (held && held.time > told.time ? held : told);

/** The answer's deepest figures, now that the account was worth so little since. */
export function deepestBy({ now, stats }: { now: EquityAnswer["now"]; stats: Told }, lowest: number): Told {
  const min_equity = stats.min_equity === null ? null : Math.min(stats.min_equity, lowest);
  const max_drawdown = round(now.drawdown + now.equity - lowest);
  if (!(max_drawdown > stats.max_drawdown)) return { ...stats, min_equity };
  const left = now.equity > 0 ? Math.max(0, lowest) / now.equity : 0;
  return { min_equity, max_drawdown, max_drawdown_pct: 100 - (100 - now.drawdown_pct) * left };
}
