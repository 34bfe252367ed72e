import type { Position, SymbolInfo } from "../bridge/records.ts";
import { isPair, moneyPerPrice } from "./money-per-price.ts";
import { floatingOf, midPrice, netLotsOf } from "./positions.ts";
import { round, roundOrNull } from "./round.ts";
import { exact, sum } from "./sum.ts";

function leaning(net: number): "long" | "short" | "flat" {
  if (net === 0) return "flat";
  return net > 0 ? "long" : "short";
}

/**
 * A bought pair is long its base currency and short its quote currency. An index, a share or oil is neither: its currency
 * only counts the profit. `infos`: of the symbols that are open.
 */
export function exposure(positions: readonly Position[], infos: ReadonlyMap<string, SymbolInfo>) {
  const units = new Map<string, number>();
  const add = (currency: string, amount: number) => units.set(currency, exact((units.get(currency) ?? 0) + amount));
  const rows = [...infos].map(([symbol, info]) => {
    const mine = positions.filter((position) => position.symbol === symbol);
    const netLots = netLotsOf(mine);
    const price = midPrice(info);
    const base = info.currency_base || symbol.slice(0, 3);
    const quote = info.currency_profit || symbol.slice(3, 6);
    const traded = netLots * info.contract_size;
    // What is priced in cents is traded in hundredths.
    const baseUnits = quote.toUpperCase() === "USC" ? traded / 100 : traded;
    const pair = isPair(base, quote);
    if (pair) {
      add(base, baseUnits);
      add(quote, -traded * price);
    }
    return {
      symbol,
      positions: mine.length,
      net_lots: netLots,
      direction: leaning(netLots),
      base_currency: pair ? base : null,
      quote_currency: quote,
      net_base_units: round(baseUnits, 4),
      notional_in_quote_currency: round(Math.abs(traded * price)),
      /** Null while the broker gives no tick value. */
      change_per_1pct_move: roundOrNull((moneyPerPrice(info, netLots) * price) / 100),
      floating: round(sum(mine, floatingOf)),
    };
  });
  return {
    per_symbol: rows.sort((a, b) => Math.abs(b.change_per_1pct_move ?? 0) - Math.abs(a.change_per_1pct_move ?? 0)),
    per_currency: [...units].map(([currency, net]) => ({
      currency,
      net_units: round(net, 4),
      direction: leaning(net),
    })),
  };
}
