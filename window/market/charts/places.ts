import type { ChartPlace } from "../../base/chart/props.ts";
import { FIRST_CHART } from "./arrangement.ts";

const places = new Map<string, ChartPlace>();

/** Where a chart looks in time. It outlives the screen, not the window: after a start all show their newest candles. */
export function placeOf(account: string | undefined, chart: string = FIRST_CHART): ChartPlace {
  const key = JSON.stringify([account, chart]);
  const place = places.get(key) ?? {};
  places.set(key, place);
  return place;
}
