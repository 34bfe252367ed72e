import type { GridGroup } from "../../core/risk/bundles/group-grids.ts";
import { t } from "../../shared/i18n/t.ts";
import { formatDay, formatTime } from "../base/format.ts";
import { typeName } from "../base/type-name.ts";

/** What `groupGrids` makes of the window's lists. */
export type RunningGrid = GridGroup<string>;

/** To the second, since several are often made in one minute; with its day, unless that is today. */
export function gridTitle({ started }: RunningGrid): string {
  const isOfToday = formatTime(started, "day") === formatDay(Date.now());
  return t("Grid {time}", { time: formatTime(started, isOfToday ? "second" : "day and second") });
}

export const gridTypeText = ({ orders, side }: RunningGrid): string => typeName(orders.at(0)?.type ?? side);

/** One that has filled in part waits as well, under the ticket of its position. */
export const orderCount = ({ positions, orders }: RunningGrid): number =>
  new Set([...positions, ...orders].map(({ ticket }) => ticket)).size;

/** In the order in which a limit grid fills. */
export function gridMembers({ positions, orders, side }: RunningGrid) {
  return [...positions, ...orders].sort((a, b) => (side === "BUY" ? -1 : 1) * (a.price_open - b.price_open));
}
