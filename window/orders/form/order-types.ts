/*
 * Defines the kinds of order as pairs of side and type, and the price rules that follow from them.
 * ORDER_TYPES is the one source: the OrderKind type, both lists and the lookup in orderTypeOf are
 * derived from it. orderTypeHint explains a kind beforehand, and checkOrderPrice judges the typed
 * prices by the same bid and ask rules, so a change to one has to be made in the other too.
 */
import type { OrderType, Side } from "../../../core/bridge/records.ts";
import { t } from "../../../shared/i18n/t.ts";

/** The labels are the terminal's own, in every language. */
export const ORDER_TYPES = {
  market_buy: { side: "BUY", type: "market", label: "Market Buy" },
  market_sell: { side: "SELL", type: "market", label: "Market Sell" },
  buy_limit: { side: "BUY", type: "limit", label: "Buy Limit" },
  sell_limit: { side: "SELL", type: "limit", label: "Sell Limit" },
  buy_stop: { side: "BUY", type: "stop", label: "Buy Stop" },
  sell_stop: { side: "SELL", type: "stop", label: "Sell Stop" },
  buy_stop_limit: { side: "BUY", type: "stop_limit", label: "Buy Stop Limit" },
  sell_stop_limit: { side: "SELL", type: "stop_limit", label: "Sell Stop Limit" },
} as const satisfies Record<string, { side: Side; type: OrderType; label: string }>;

export type OrderKind = keyof typeof ORDER_TYPES;

/**
 * The keys keep the order of the table, so moving a line there moves it in these lists as well.
 */
export const ALL_ORDER_TYPES = Object.keys(ORDER_TYPES) as OrderKind[];
export const BASIC_ORDER_TYPES = ALL_ORDER_TYPES.filter((kind) => ORDER_TYPES[kind].type !== "stop_limit");

/**
 * A pair that isn't in the table gives market_buy, whatever its side.
 */
export const orderTypeOf = (side: string, type: string): OrderKind =>
  ALL_ORDER_TYPES.find((kind) => ORDER_TYPES[kind].side === side && ORDER_TYPES[kind].type === type) ?? "market_buy";

/** How the kind behaves against the prices of now, which come formatted. */
export function orderTypeHint(kind: OrderKind, bid: string, ask: string): string {
  // There is no default case, so under strict null checks a kind added to the table won't compile
  // until it has a hint here.
  switch (kind) {
    case "market_buy":
      return t("Beli sekarang di harga ask {ask}.", { ask });
    case "market_sell":
      return t("Jual sekarang di harga bid {bid}.", { bid });
    case "buy_limit":
      return t("Harga order di bawah bid {bid}: menunggu harga turun lalu beli.", { bid });
    case "sell_limit":
      return t("Harga order di atas ask {ask}: menunggu harga naik lalu jual.", { ask });
    case "buy_stop":
      return t("Harga order di atas ask {ask}: beli saat harga menembus ke atas.", { ask });
    case "sell_stop":
      return t("Harga order di bawah bid {bid}: jual saat harga menembus ke bawah.", { bid });
    case "buy_stop_limit":
      return t(
        "Trigger di atas ask {ask}; setelah tersentuh, buy limit dipasang di harga limit (sama dengan atau di bawah trigger).",
        { ask },
      );
    case "sell_stop_limit":
      return t(
        "Trigger di bawah bid {bid}; setelah tersentuh, sell limit dipasang di harga limit (sama dengan atau di atas trigger).",
        { bid },
      );
  }
}

/** The first thing that is wrong with a pending order's prices; a price of 0 is none. */
export function checkOrderPrice(
  kind: OrderKind,
  price: number,
  limitPrice: number,
  bid: number,
  ask: number,
): string | undefined {
  const { side, type } = ORDER_TYPES[kind];
  const buy = side === "BUY";
  // Leaves before the price is looked at, so one left over from another kind doesn't matter.
  if (type === "market") return undefined;
  if (!price) return t("Isi harga order.");
  // Equality is refused: with a bid of 100 a buy limit at 100 fails and one at 99.99 passes.
  if (type === "limit") {
    if (buy) return price >= bid ? t("Buy Limit harus di bawah harga bid sekarang.") : undefined;
    return price <= ask ? t("Sell Limit harus di atas harga ask sekarang.") : undefined;
  }
  // Stop and stop-limit orders share this check of the trigger. With an ask of 101, a buy
  // stop-limit at 101 is told about its trigger even if the limit price is missing too.
  if (buy && price <= ask) return t("Harga Buy Stop harus di atas harga ask sekarang.");
  if (!buy && price >= bid) return t("Harga Sell Stop harus di bawah harga bid sekarang.");
  if (type === "stop") return undefined;
  if (!limitPrice) return t("Isi harga limit.");
  // Here equality is allowed: with a trigger of 102, a limit of 102 passes and 102.01 doesn't.
  if (buy && limitPrice > price) return t("Untuk Buy Stop Limit, harga limit harus sama dengan atau di bawah trigger.");
  if (!buy && limitPrice < price)
    return t("Untuk Sell Stop Limit, harga limit harus sama dengan atau di atas trigger.");
  return undefined;
}
