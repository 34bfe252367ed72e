import { z } from "zod";
import { isChartLayout, layoutChartCount, layoutForCount, SINGLE_CHART } from "../../../shared/chart-layouts.ts";
import { parseTimeframe, type TimeframeInfo } from "../../base/chart/timeframes.ts";
import { fields, listOf } from "../../base/state/schemas.ts";

/** Several charts side by side, as values: what is stored of them, and what becomes of them when the layout changes. */

export const MAX_WORKSPACES = 8;

/** A new chart of a symbol gets the first of these on which the symbol isn't shown yet. */
const SLOT_TIMEFRAME_ORDER = ["M5", "M15", "H1", "H4", "D1", "M1", "M30", "W1"];

/** One symbol on several timeframes at once. */
export const READY_TIMEFRAME_SETS = [
  { id: "tf3", lay: "c(x,r(x,x))", tfs: ["M1", "M5", "M15"] },
  { id: "tf4", lay: "r(c(x,x),c(x,x))", tfs: ["M1", "M5", "M15", "H1"] },
] as const;

/** What a chart shows. The symbol is without the broker's suffix. */
export interface Slot {
  symbol: string;
  tf: string;
}

export const newChartId = (): string => crypto.randomUUID();
/** Of the chart that every account begins with. */
export const FIRST_CHART = "first";

/** `id` stays with a chart, whatever it shows and wherever a layout puts it. */
const chart = z.object({ symbol: z.string().min(1), tf: z.string(), id: z.string().default(newChartId) });

export const slotTimeframe = (tf: string): TimeframeInfo => parseTimeframe(tf) ?? parseTimeframe("H1")!;

const off = z.boolean().catch(false);
const sync = fields({ symbol: off, tf: off, cross: z.boolean().catch(true), draw: off, time: off });
/** What one chart hands on to the others. */
export type ChartSync = z.output<typeof sync>;
const DEFAULT_SYNC = sync.parse({});

/** The weights of a split's children, by its path: "0" is the root, "0.1" its second child. */
const splitSizes = z.record(z.string(), z.array(z.number().positive()).catch([])).catch({});
export type SplitSizes = z.output<typeof splitSizes>;

const shared = { lay: z.string().refine(isChartLayout), slots: listOf(chart), active: z.int().min(0).catch(0), sync };

function fitted<T extends { lay: string; slots: unknown[]; active: number }>(read: T): T {
  const slots = read.slots.slice(0, layoutChartCount(read.lay));
  return { ...read, slots, active: read.active < slots.length ? read.active : 0 };
}

const filled = ({ lay, slots }: { lay: string; slots: unknown[] }) => slots.length === layoutChartCount(lay);

/** A chart that a smaller layout has put away, and where it comes back. */
const putAway = chart.extend({ at: z.int().min(0) });

/** A single chart may come without slots. All the rest is kept for the next layout with several charts. */
export const multiChartRecord = z
  .object({ ...shared, away: listOf(putAway), sizes: z.record(z.string(), splitSizes).catch({}) })
  .transform(fitted)
  .refine((state) => state.lay === SINGLE_CHART || filled(state));

/** `sizes` is by layout, so that each keeps its own. */
export type MultiChartState = z.output<typeof multiChartRecord>;

export const ONE_CHART: MultiChartState = {
  lay: SINGLE_CHART,
  slots: [],
  active: 0,
  away: [],
  sizes: {},
  sync: DEFAULT_SYNC,
};

const workspace = z
  .object({ name: z.string().min(1), ...shared, sizes: splitSizes })
  .transform(fitted)
  .refine(filled);
export type ChartWorkspace = z.output<typeof workspace>;

export const workspaceList = listOf(workspace).transform((list) =>
  list.filter(({ name }, at) => list.findIndex((other) => other.name === name) === at).slice(0, MAX_WORKSPACES),
);

export const hasWorkspace = (list: readonly ChartWorkspace[], name: string): boolean =>
  list.some((one) => one.name === name);

export const roomForWorkspace = (list: readonly ChartWorkspace[], name: string): boolean =>
  list.length < MAX_WORKSPACES || hasWorkspace(list, name);

/** The active chart is the main one, and the others follow it in what is synced. */
export function withMainChart(state: MultiChartState, main: Slot): MultiChartState {
  const { lay, slots, active, sync } = state;
  if (lay === SINGLE_CHART) return { ...state, slots: [{ ...(slots[0] ?? { id: FIRST_CHART }), ...main }], active: 0 };
  const followed = slots.map((slot, at) => ({
    ...slot,
    symbol: at === active || sync.symbol ? main.symbol : slot.symbol,
    tf: at === active || sync.tf ? main.tf : slot.tf,
  }));
  return { ...state, slots: followed };
}

/**
 * The active chart survives a smaller layout. A larger one brings back the charts that were put away, and then shows the
 * active one's symbol on further timeframes.
 */
export function applyChartLayout(state: MultiChartState, lay: string): MultiChartState {
  const count = layoutChartCount(lay);
  const main = state.slots[state.active];
  const slots = state.slots.slice(0, count).with(Math.min(state.active, count - 1), main);
  const put = state.slots.flatMap((slot, at) => (slots.includes(slot) ? [] : { ...slot, at }));
  const away = [...put, ...state.away];
  for (const { at, ...slot } of away.splice(0, count - slots.length)) slots.splice(at, 0, slot);

  const isFree = (tf: string) => !slots.some((one) => one.symbol === main.symbol && one.tf === tf);
  while (slots.length < count) {
    slots.push({ symbol: main.symbol, tf: SLOT_TIMEFRAME_ORDER.find(isFree) ?? "H1", id: newChartId() });
  }
  return { ...state, lay, slots, away, active: slots.indexOf(main) };
}

/** If no layout has exactly one chart less, the last charts are put away. */
export function closeChartSlot(state: MultiChartState, index: number): MultiChartState {
  const slots = state.slots.toSpliced(index, 1);
  if (slots.length === 0) return state;
  const active = Math.min(state.active > index ? state.active - 1 : state.active, slots.length - 1);
  return applyChartLayout({ ...state, slots, active }, layoutForCount(slots.length));
}
