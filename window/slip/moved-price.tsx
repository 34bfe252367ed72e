import { useEffect } from "react";
import { type MoneyFacts, moneyPerPrice, worthAt } from "../../core/analysis/money-per-price.ts";
import { directionOf } from "../../core/analysis/positions.ts";
import { orNaN } from "../../core/analysis/round.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { formatNumber, formatSigned } from "../base/format.ts";
import type { SlipUnits } from "./figures.ts";
import { marketEntry, type SlipPreview } from "./preview.ts";

/** Prices always move a little; so many spreads away, the figures on the slip are another order's. */
const MOVED_SPREADS = 5;
/** However wide the spread is: a loss at the stop that has grown by more than this part isn't what the slip says. */
const GROWN_LOSS = 0.2;

interface SlipMovedPriceProps {
  preview: SlipPreview;
  units: SlipUnits;
  account?: string;
  /** Told what the market stands at for the order. */
  onPrice(price: number): void;
}

type Quote = MoneyFacts & Pick<ToolAnswer<"get_symbol_info">, "ask">;

/** The price at which an order at the market would go now, and its loss at the stop, once the price has moved on. */
export function movedPrice(
  preview: SlipPreview,
  quote: Quote,
  currency: string,
): { price: number; atStop?: number } | undefined {
  const { bid, ask } = quote;
  const { about, sl, value_per_1_price_move, legs, loss_if_all_sl } = preview;
  const entry = marketEntry(preview);
  if (typeof entry !== "number" || !(bid > 0 && ask > 0)) return undefined;
  const direction = directionOf(about.side === "BUY" ? "BUY" : "SELL");
  const price = direction > 0 ? ask : bid;
  const worse = (price - entry) * direction;
  const hasMoved = Math.abs(worse) > MOVED_SPREADS * (ask - bid);

  const marketLots = legs?.reduce((sum, { type, volume }) => (type === "market" ? sum + volume : sum), 0);
  const perPriceNow = marketLots === undefined ? orNaN(value_per_1_price_move) : moneyPerPrice(quote, marketLots);
  const stop = legs ? legs.find(({ type }) => type === "market")?.sl : sl;
  const end = typeof stop === "number" ? stop : 0;
  const perPrice = perPriceNow * worthAt(end, quote, currency);
  const toStop = !legs && end > 0 ? (end - entry) * direction : Number.NaN;
  const told = legs ? orNaN(loss_if_all_sl) : toStop * perPrice;
  const further = worse * perPrice;
  if (Number.isNaN(told - further)) return hasMoved ? { price } : undefined;
  return hasMoved || further > GROWN_LOSS * Math.abs(told) ? { price, atStop: told - further } : undefined;
}

/** Says that an order at the market would no longer go at the price on its slip. */
export function SlipMovedPrice({ preview, units, account, onPrice }: SlipMovedPriceProps) {
  const { about } = preview;
  const { symbol } = about;
  const { data, stale } = useTool("get_symbol_info", { symbol, account }, 1000, marketEntry(preview) !== undefined);
  const now = data && !stale && (about.side === "BUY" ? data.ask : data.bid);
  useEffect(() => {
    if (now) onPrice(now);
  }, [now, onPrice]);
  const moved = data && !stale ? movedPrice(preview, data, units.currency) : undefined;
  if (!moved) return null;
  const price = formatNumber(moved.price, units.digits);
  return (
    <p className="slip-caution" role="status">
      {moved.atStop !== undefined && moved.atStop >= 0
        ? t("Harga sudah di {price}, melewati stop loss order ini. Broker akan menolaknya.", { price })
        : moved.atStop === undefined
          ? t("Harga sudah bergerak ke {price}. Order ini akan terisi di sekitar harga itu.", { price })
          : t("Harga sudah bergerak ke {price}. Bila terisi di sana, hasil jika kena SL {result}.", {
              price,
              result: `${formatSigned(moved.atStop)} ${units.currency}`.trimEnd(),
            })}
    </p>
  );
}
