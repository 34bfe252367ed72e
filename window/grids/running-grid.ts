import type { GridGroup } from "../../core/risk/bundles/group-grids.ts";
import { t } from "../../shared/i18n/t.ts";
import { decimalsOf } from "../format.ts";
import { sideWord } from "./grid-kinds.ts";

/** What `groupGrids` makes of the window's lists. */
export type RunningGrid = GridGroup<string>;

const clockOfIso = (iso: string): string => /T(\d\d:\d\d)/.exec(iso)?.[1] ?? "";

export const gridTitle = ({ started }: RunningGrid): string => t("Grid {time}", { time: clockOfIso(started) });

export function gridTypeText({ orders: [order], side }: RunningGrid): string {
  if (!order) return sideWord(side);
  return order.type
    .split("_")
    .map((word) => word[0] + word.slice(1).toLowerCase())
    .join(" ");
}

/** In the order in which a limit grid fills. */
export function gridMembers({ positions, orders, side }: RunningGrid) {
  return [...positions, ...orders].sort((a, b) => (side === "BUY" ? -1 : 1) * (a.price_open - b.price_open));
}

/** For a symbol whose facts aren't at hand: as many decimals as its grids' prices show. */
export function gridDigits(grids: readonly RunningGrid[], symbol: string): number {
  const members = grids.filter((grid) => grid.symbol === symbol).flatMap(gridMembers);
  return Math.max(2, ...members.map(({ price_open }) => decimalsOf(price_open)));
}
