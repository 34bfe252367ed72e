/**
 * Data shapes for sharing chart analyses: a ShareRequest goes in and comes back as a full
 * SharedAnalysis, while a FeedQuery is answered with an AnalysisPage of them.
 */
export interface SharedAnalysis {
  id: string;
  url: string;
  image: string;
  thumb: string;
  author: { id: string; name: string };
  title: string;
  symbol: string;
  pair: string;
  timeframe: string;
  direction: "BUY" | "SELL" | "NONE";
  entry?: number;
  sl?: number;
  tp?: number;
  rr?: number;
  price?: number;
  note?: string;
  visibility: "PUBLIC" | "LINK";
  createdAt: string;
  mine?: boolean;
}

export interface AnalysisAuthor {
  id: string;
  name?: string;
  perDay: number;
  leftToday: number;
}

export interface AnalysisPage {
  items: SharedAnalysis[];
  next?: string;
  total?: number;
}

export interface PairCounts {
  pairs: { pair: string; count: number }[];
  days: number;
}

/**
 * Picked fields stay as optional as in SharedAnalysis: the price levels and note may be left out,
 * but direction is required, if only as NONE.
 */
export type ShareRequest = Pick<
  SharedAnalysis,
  "title" | "symbol" | "timeframe" | "direction" | "entry" | "sl" | "tp" | "price" | "note" | "visibility"
>;

export interface ChartShot {
  preview: string;
  width: number;
  height: number;
}

export interface FeedQuery {
  pair?: string;
  author?: string;
  before?: string;
}
