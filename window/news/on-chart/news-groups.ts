import type { ChartGeometry } from "../../base/chart/geometry.ts";

const EDGE_PX = 4;
const GROUP_PX = 12;

export interface NewsDetail {
  currency: string;
  event: string;
  importance: "high" | "moderate" | "low" | "none";
  actual?: number | null;
  forecast?: number | null;
  previous?: number | null;
}

export interface NewsItem {
  /** Unix seconds of the broker's clock. */
  t: number;
  label: string;
  high?: boolean;
  detail?: NewsDetail;
}

export interface NewsGroup {
  x: number;
  items: NewsItem[];
}

type Across = Pick<ChartGeometry, "x" | "barAt" | "plotW">;

/** The releases that lie inside the plot, from left to right. */
export function placedNews(events: readonly NewsItem[], geo: Across): { x: number; item: NewsItem }[] {
  return events
    .map((item) => ({ item, x: geo.x(geo.barAt(item.t)) }))
    .filter(({ x }) => x >= EDGE_PX && x <= geo.plotW - EDGE_PX)
    .sort((a, b) => a.item.t - b.item.t);
}

/** Releases too close together to be pointed at one by one share a mark. */
export function groupNews(events: readonly NewsItem[], geo: Across): NewsGroup[] {
  const groups: NewsGroup[] = [];
  for (const { x, item } of placedNews(events, geo)) {
    const group = groups.at(-1);
    if (group && x - group.x < GROUP_PX) group.items.push(item);
    else groups.push({ x, items: [item] });
  }
  return groups;
}
