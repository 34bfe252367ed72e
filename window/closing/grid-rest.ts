import { restOfGrid } from "../../core/analysis/grid-target.ts";
import type { TradePreview } from "../../shared/orders.ts";
import { because, isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { useTool } from "../base/data/use-tool.ts";
import type { ListedPosition } from "./position-rules.ts";

/** What the preview of a close told of the rest of a grid, for a receipt. */
export const gridRestNotes = ({ why = [] }: TradePreview<{ why?: readonly Reason[] }>): string[] =>
  why.filter((reason) => isFor([reason], "grid_rest_closes")).map(toUser);

/** Of each grid that the expert closes once these positions are closed. */
export function useGridRests(closing: readonly ListedPosition[]): readonly string[] {
  const grids = useTool("list_grids", undefined, 2000, closing.length > 0).data ?? [];
  const lots = new Map(closing.map(({ ticket, volume }) => [ticket, volume]));
  return grids.flatMap(({ positions, basket_profit: target }) => {
    const rest = restOfGrid(positions, lots);
    return target && rest !== undefined && rest >= target ? toUser(because("grid_rest_closes", { rest, target })) : [];
  });
}
