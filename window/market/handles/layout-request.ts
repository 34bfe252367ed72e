/*
 * Turns a partial request for charts into a complete chart state, without applying it. Count,
 * slots, active chart and sync are checked in that order, and the first fault is returned as text.
 * What the request leaves out is taken from the present charts.
 */
import { CHART_COUNTS, layoutForCount, MAX_CHARTS } from "../../../shared/chart-layouts.ts";
import { parseTimeframe } from "../../base/chart/timeframes.ts";
import { applyChartLayout, type MultiChartState } from "../charts/arrangement.ts";

export interface LayoutRequest {
  charts?: number;
  slots?: { symbol?: string; timeframe?: string }[];
  /** Counted from 1. */
  active?: number;
  sync?: Record<string, unknown>;
}

const within = (n: number, most: number) => Number.isInteger(n) && n >= 1 && n <= most;

/** The charts as an AI asks for them, or what is wrong with its request. */
export function requestedLayout(
  now: MultiChartState,
  request: LayoutRequest,
  baseName: (name: string) => string,
): MultiChartState | string {
  const { slots: given = [], sync: switches = {} } = request;
  // A stated count wins; otherwise three slots mean three charts, an empty list means one, and no
  // list keeps the present count.
  const n = request.charts ?? (request.slots ? Math.max(given.length, 1) : now.slots.length);
  if (!within(n, MAX_CHARTS)) return `charts must be 1 to ${MAX_CHARTS}`;
  if (!CHART_COUNTS.includes(n)) return `no layout has ${n} charts; the counts are ${CHART_COUNTS.join(", ")}`;
  if (given.length > n) return `${given.length} slots were given for ${n} chart(s)`;

  // An equal count keeps the present arrangement, even if it isn't the standard one for that
  // count.
  const base = n === now.slots.length ? now : applyChartLayout(now, layoutForCount(n));
  // Copied, as the entries are replaced below and the present state must stay as it is.
  const slots = [...base.slots];
  for (const [at, { symbol, timeframe }] of given.entries()) {
    const tf = timeframe ? parseTimeframe(timeframe)?.id : slots[at].tf;
    if (!tf) return `chart ${at + 1}: unknown or unavailable timeframe "${timeframe}"`;
    slots[at] = { ...slots[at], symbol: symbol ? baseName(symbol) : slots[at].symbol, tf };
  }

  const { active = base.active + 1 } = request;
  if (!within(active, n)) return `active must be 1 to ${n}`;

  const sync: MultiChartState["sync"] & Record<string, boolean> = { ...base.sync };
  for (const [key, value] of Object.entries(switches)) {
    if (!Object.hasOwn(sync, key))
      return `unknown sync option "${key}"; the options are ${Object.keys(sync).join(", ")}`;
    // Anything but true switches it off, even the text "true"; undefined leaves it as it was.
    if (value !== undefined) sync[key] = value === true;
  }
  // If another chart is given a symbol or timeframe of its own, that can't stay synced with the active chart.
  const main = slots[active - 1];
  const ownSymbol = given.some(({ symbol }, at) => symbol && slots[at].symbol !== main.symbol);
  const ownTimeframe = given.some(({ timeframe }, at) => timeframe && slots[at].tf !== main.tf);
  // An explicit true in the request wins over this, even if the symbols differ.
  if (ownSymbol && !switches.symbol) sync.symbol = false;
  if (ownTimeframe && !switches.tf) sync.tf = false;
  return { ...base, slots, active: active - 1, sync };
}
