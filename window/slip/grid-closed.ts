import { NOISE } from "../../core/analysis/round.ts";
import type { ToolAnswer } from "../base/data/tools.ts";

type Lots = Pick<ToolAnswer<"get_positions">["positions"][number], "ticket" | "volume">;

export interface ListedGrid extends Pick<ToolAnswer<"list_grids">[number], "closed_result" | "waiting"> {
  positions: readonly Lots[];
}

/**
 * What a grid's closed positions have brought, beside what is `open` by now; nothing if none has closed. NaN where that isn't
 * known, as for a moment once more has closed: its result must not be missing in silence.
 */
export function closedOfGrid({ positions, closed_result }: ListedGrid, open: readonly Lots[]): number | undefined {
  const lots = new Map(open.map(({ ticket, volume }) => [ticket, volume]));
  const isBehind = positions.some(({ ticket, volume }) => (lots.get(ticket) ?? 0) < volume - NOISE);
  return isBehind || closed_result === null ? Number.NaN : closed_result;
}
