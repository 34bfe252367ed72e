import { createContext, useContext, useEffect, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { TradePreview } from "../../shared/orders.ts";
import { callTool } from "../api.ts";
import { decimalsOf, formatNumber } from "../format.ts";
import { type CalendarEvent, highImpactSoon, type NewsCalendar } from "../frame/news.ts";
import type { Level, SlipPreview } from "./slip-preview.ts";

export interface SlipRequest {
  title: string;
  /** The preview tool; with a finished preview, the one that made it. */
  tool: string;
  args?: Record<string, unknown>;
  preview?: TradePreview;
  /** Decimals of prices; without them, as many as the preview's prices have. */
  digits?: number;
  /** The user closes the slip after its order went to the broker. */
  onDone?(): void;
  /** The slip closes, however it went. */
  onClose?(): void;
}

type OpenSlip = (request: SlipRequest) => void;

export const SlipContext = createContext<OpenSlip>(() => {});
export const useSlip = (): OpenSlip => useContext(SlipContext);

const PRICE_FIELDS = [
  "entry_price",
  "bid",
  "ask",
  "sl",
  "tp",
  "price",
  "opened_at",
  "price_now",
  "trigger_price",
] as const;

const sidesOf = (level: Level): unknown[] => (level && typeof level === "object" ? [level.from, level.to] : [level]);
const isPrice = (value: unknown): value is number => Number.isFinite(value) && (value as number) > 0;

/** As many decimals as the most exact price of the preview has. */
export function slipDigits(preview: SlipPreview | undefined): number {
  const prices = PRICE_FIELDS.flatMap((field) => sidesOf(preview?.[field])).filter(isPrice);
  return Math.min(8, Math.max(2, ...prices.map(decimalsOf)));
}

/** A price, stop loss or take profit, and what it changes to. */
export function levelChangeText(level: Level, digits: number): string {
  const shown = (value: unknown) => (isPrice(value) ? formatNumber(value, digits) : t("Tidak dipasang"));
  const [from, to = from] = sidesOf(level);
  return from === to ? shown(from) : t("{from} menjadi {to}", { from: shown(from), to: shown(to) });
}

/** The releases that move the price of an order's symbol now, on the account that the order is for. */
export function useSlipNews(symbol: string | undefined, account?: string): CalendarEvent[] {
  const [events, setEvents] = useState<CalendarEvent[]>([]);
  useEffect(() => {
    if (!symbol) return;
    let wanted = true;
    const args = { symbol, hours_ahead: 3, hours_back: 1, min_importance: "high", ...(account && { account }) };
    void callTool<NewsCalendar>("get_economic_calendar", args).then((answer) => {
      if (wanted && answer.ok) setEvents(highImpactSoon(answer.data?.events));
    });
    return () => {
      wanted = false;
    };
  }, [symbol, account]);
  return events;
}

export const legTypeLabel = (type: string): string =>
  type === "market" ? "Market" : type === "limit" ? "Limit" : "Stop";

/** "order 3" is the third of a grid; tickets are longer: "order 5120441", "positions 11, 12". */
export function stepLabel(step: string): string {
  const [, kind, list] = /^(order|positions?) ([\d, ]+)$/.exec(step) ?? [];
  if (!list) return step;
  if (kind === "order" && !list.includes(",") && Number(list) < 100) return t("Order ke-{n}", { n: list });
  return `${kind === "order" ? "Order" : t("Posisi")} #${list.replaceAll(", ", ", #")}`;
}

/** How many requests one confirmation sends; 0 for a single order. */
export function bundleStepCount({ legs, grid_action, bulk_action, steps }: SlipPreview): number {
  if (legs) return legs.length;
  return grid_action || bulk_action ? (steps?.length ?? 0) : 0;
}

/** The kinds of pending orders that are cancelled together by kind. */
export const PENDING_TYPES = [
  ["BUY_LIMIT", "Buy Limit"],
  ["SELL_LIMIT", "Sell Limit"],
  ["BUY_STOP", "Buy Stop"],
  ["SELL_STOP", "Sell Stop"],
] as const;
