import type { Importance } from "../../news/news.ts";

/** One release on a card. Every text is ready: a card reads neither the calendar nor the clock. */
export interface ShareRow {
  id: number;
  currency: string;
  event: string;
  time: string;
  /** The same moment in other zones. */
  alt: string[];
  imp: Importance;
  /** None until the release is out. */
  actual: string | null;
  /** The sign of actual minus forecast. */
  vs: number;
  forecast: string;
  previous: string;
}

interface ShareGroup {
  label: string | undefined;
  rows: ShareRow[];
}

export interface OneCard {
  kind: "one";
  title: string;
  date: string;
  zone: string;
  row: ShareRow;
  alt: string;
  countdown: { left: string; asOf: string } | undefined;
  past: boolean;
}

export interface ListCard {
  kind: "list";
  title: string;
  date: string;
  meta: string;
  zone: string;
  groups: ShareGroup[];
  showFx: boolean;
}

export type ShareCard = OneCard | ListCard;

/** As much of a group as stands in one column. */
export interface PlacedGroup extends ShareGroup {
  column: number;
  /** From the top of the list. */
  top: number;
  /** The rows of the whole group, on all pages. */
  total: number;
}

export interface SharePage {
  card: ShareCard;
  groups: PlacedGroup[];
  /** Counted from 1. */
  n: number;
  of: number;
}

/** Stands where a web address would: the product has none yet, and a made-up one might be somebody else's. */
export const PRODUCT_SITE = "Zuvara · MetaTrader 5";
