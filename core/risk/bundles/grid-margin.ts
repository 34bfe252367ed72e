import { because } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { sum } from "../../analysis/sum.ts";
import type { Side } from "../../bridge/records.ts";
import { filledAt, freeAt, freedAt, type Holding, levelAt, marginCallWarnings, type Standing } from "../stop-out.ts";
import { fixed } from "../volume.ts";
import type { GridLeg } from "./grid-legs.ts";

/** A grid as it was previewed, with what all of its orders take of the margin. */
export interface GridOfMargin {
  side: Side;
  legs: readonly GridLeg[];
  margin: number;
}

/** The account with the grid beside what it holds. */
export function withGrid(
  before: Omit<Standing, "marginPerLot">,
  { side, legs, margin }: GridOfMargin,
): Standing & { ofGrid: readonly Holding[] } {
  const ofGrid = legs.map(
    ({ type, price: from, volume, sl, tp }): Holding => ({
      ...{ side, volume, from, sl, tp },
      ...(type === "limit" && { waits: `${side}_LIMIT` }),
    }),
  );
  const marginPerLot = margin / sum(legs, ({ volume }) => volume);
  return { ...before, holdings: [...before.holdings, ...ofGrid], marginPerLot, ofGrid };
}

/**
 * Warns where the margin can't carry all orders of a grid, or only just. The slip asks again as the price moves: a first order
 * that opens at the market may lose more on the way to the last one by then.
 */
export function gridMarginWarnings(standing: Standing, { side, legs, margin }: GridOfMargin): Reason[] {
  const { account, info } = standing;
  // What the first orders lose on the way to the last one is free no more.
  const [first, last] = [legs[0], legs.at(-1)!].map(({ price }) => filledAt(side, price, info));
  const atFirst = account.free_margin + freedAt(standing, first);
  const free = fixed(Math.min(atFirst, margin + freeAt(standing, last)), 2);
  if (margin <= free) return marginCallWarnings(account, levelAt(standing, last));
  const facts = { margin: fixed(margin, 2), free: Math.max(0, free), currency: account.currency };
  return [because("grid_margin_short", facts)];
}
