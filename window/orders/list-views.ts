import { z } from "zod";
import type { Phrase } from "../../shared/i18n/t.ts";
import { fields, keyOf } from "../base/state/schemas.ts";
import { stored, storedBy } from "../base/state/stored.ts";
import type { ListedPosition } from "../closing/position-rules.ts";

type Sorter = (a: ListedPosition, b: ListedPosition) => number;

const byProfit: Sorter = (a, b) => b.profit - a.profit;

export const POSITION_SORTERS = {
  plDesc: byProfit,
  plAsc: (a, b) => a.profit - b.profit,
  sym: (a, b) => a.symbol.localeCompare(b.symbol) || byProfit(a, b),
  openDesc: (a, b) => b.price_open - a.price_open,
  openAsc: (a, b) => a.price_open - b.price_open,
  newest: (a, b) => b.ticket - a.ticket,
  oldest: (a, b) => a.ticket - b.ticket,
  lot: (a, b) => b.volume - a.volume || byProfit(a, b),
} as const satisfies Record<string, Sorter>;

export type PositionSort = keyof typeof POSITION_SORTERS;

/** In the order in which they are offered. */
export const POSITION_SORT_LABELS = {
  plDesc: "P/L tertinggi dulu",
  plAsc: "P/L terendah dulu",
  sym: "Simbol A sampai Z",
  openDesc: "Harga buka tertinggi",
  openAsc: "Harga buka terendah",
  newest: "Terbaru dulu",
  oldest: "Terlama dulu",
  lot: "Lot terbesar",
} as const satisfies Record<PositionSort, Phrase>;

export const ORDER_SORT_LABELS = {
  near: "Terdekat dari harga",
  far: "Terjauh dari harga",
  priceDesc: "Harga order tertinggi",
  priceAsc: "Harga order terendah",
  newest: "Terbaru dulu",
  lot: "Lot terbesar",
} as const satisfies Record<string, Phrase>;

const viewState = fields({
  /** Positions or pending orders. */
  kind: z.enum(["pos", "ord"]).catch("pos"),
  f: z.enum(["all", "win", "lose"]).catch("all"),
  of: z.enum(["all", "limit", "stop"]).catch("all"),
  sort: keyOf(POSITION_SORTERS).catch("plDesc"),
  osort: keyOf(ORDER_SORT_LABELS).catch("near"),
  /** If `buy` and `sell` are equal, both sides are shown. */
  buy: z.boolean().catch(false),
  sell: z.boolean().catch(false),
  /** Only what the program may manage. */
  own: z.boolean().catch(false),
  /** Every symbol, or the one in `sym`; the chart's while that is empty. */
  all: z.boolean().catch(true),
  sym: z.string().catch(""),
});

export type PositionsViewState = z.infer<typeof viewState>;
export type OrderSort = keyof typeof ORDER_SORT_LABELS;

/**
 * The positions panel and the toolbox each remember their own, for each account: closing all closes what the filters
 * leave, and whoever has set them on one account doesn't think of them on the next.
 */
export const positionsView = storedBy((account: string) => `zuv.pos.view.${account}`, viewState);
export const toolboxView = storedBy((account: string) => `zuv.toolbox.view.${account}`, viewState);

export const TOOLBOX_SORT_COLUMNS = ["sym", "type", "lot", "price", "sl", "tp", "now", "time", "pl"] as const;

const columnSort = z.object({
  col: z.enum(TOOLBOX_SORT_COLUMNS),
  /** 1 for ascending. */
  dir: z.literal([1, -1]),
});

export type ToolboxSort = z.infer<typeof columnSort>;

export const toolboxSort = stored("zuv.toolbox.sort", columnSort.optional(), undefined);

/** After a click on a column's heading: ascending, descending, not sorted. */
export function nextToolboxSort(now: ToolboxSort | undefined, col: ToolboxSort["col"]): ToolboxSort | undefined {
  if (now?.col !== col) return { col, dir: 1 };
  return now.dir === 1 ? { col, dir: -1 } : undefined;
}
