import { useEffect } from "react";
import { type MoneyFacts, moneyPerPrice, worthAt } from "../../core/analysis/money-per-price.ts";
import { directionOf } from "../../core/analysis/positions.ts";
import { orNaN } from "../../core/analysis/round.ts";
import { sum } from "../../core/analysis/sum.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { formatNumber, formatSigned } from "../base/format.ts";
import type { SlipUnits } from "./figures.ts";
import { passedOrders } from "./passed-orders.tsx";
import { marketEntry, type SlipPreview } from "./preview.ts";

/** Prices always move a little; so many spreads of the preview away, the figures on the slip are another order's. */
const MOVED_SPREADS = 5;
/** Of the price. Some accounts have no spread at all for a moment, and prices move all the same. */
const LEAST_SPREAD = 0.00002;
/** However wide the spread is: a level that lies further off, or nearer, by more than this part isn't what the slip says. */
const WORSE_BY = 0.2;

interface SlipMovedPriceProps {
  preview: SlipPreview;
  units: SlipUnits;
  account?: string;
  /** Told what the market stands at for the order. */
  onPrice(price: number): void;
}

type Quote = MoneyFacts & Pick<ToolAnswer<"get_symbol_info">, "ask">;

export interface MovedPrice {
  price: number;
  /** The results at the stop and at the target, of a grid those of all its orders that can still go. */
  atStop?: number;
  atTarget?: number;
  /** The level that the price has reached: the broker refuses the order. */
  passed?: "stop loss" | "take profit";
}

/** The price at which an order at the market would go now, and what it would bring, once the price has moved on. */
export function movedPrice(preview: SlipPreview, quote: Quote, currency: string): MovedPrice | undefined {
  const { bid, ask } = quote;
  const { about, value_per_1_price_move, legs = [], loss_if_all_sl, profit_if_all_tp } = preview;
  const entry = marketEntry(preview);
  if (typeof entry !== "number" || !(bid > 0 && ask > 0)) return undefined;
  const direction = directionOf(about.side === "BUY" ? "BUY" : "SELL");
  const [price, closing] = direction > 0 ? [ask, bid] : [bid, ask];
  const worse = (price - entry) * direction;

  const first = legs.find(({ type }) => type === "market");
  const { sl, tp } = first ?? preview;
  const [stop, target] = [sl, tp].map((level) => (typeof level === "number" && level > 0 ? level : Number.NaN));
  const isWorse = [stop, target].some((level) => worse > WORSE_BY * Math.abs(level - entry));
  // In the news the spread of now would let the price run as far as it likes.
  const spread = Math.max(orNaN(preview.ask) - orNaN(preview.bid), entry * LEAST_SPREAD);
  if (!isWorse && Math.abs(worse) <= MOVED_SPREADS * spread) return undefined;

  const perPrice = first ? moneyPerPrice(quote, first.volume) : orNaN(value_per_1_price_move);
  // What a unit of price is worth may hang on the price at which that was worked out.
  const facts = first ? quote : { ...quote, bid: preview.bid ?? bid };
  const resultAt = (level: number, ofGrid: number) => {
    const worth = perPrice * worthAt(orNaN(level), facts, currency);
    return first ? ofGrid - worse * worth : (level - price) * direction * worth;
  };
  const gone = passedOrders(preview, quote);
  const refused = legs.filter(({ n }) => gone.includes(n));
  const ofRest = (all: number | null | undefined, of: "loss_if_sl" | "profit_if_tp") =>
    orNaN(all) - sum(refused, (leg) => orNaN(leg[of]));
  const atStop = resultAt(stop, ofRest(loss_if_all_sl, "loss_if_sl"));
  const atTarget = resultAt(target, ofRest(profit_if_all_tp, "profit_if_tp"));
  return {
    price,
    ...(!Number.isNaN(atStop) && { atStop }),
    ...(!Number.isNaN(atTarget) && { atTarget }),
    ...((price - stop) * direction <= 0 && { passed: "stop loss" }),
    ...((target - closing) * direction <= 0 && { passed: "take profit" }),
  };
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
  return (
    <p className="slip-caution" role="status">
      {movedText(moved, units, preview.legs !== undefined)}
    </p>
  );
}

function movedText({ price: now, atStop, atTarget, passed }: MovedPrice, units: SlipUnits, ofGrid: boolean): string {
  const price = formatNumber(now, units.digits);
  if (passed) {
    return ofGrid
      ? t("Harga sudah di {price}, melewati {level} order pertama. Broker akan menolak order itu.", {
          price,
          level: passed,
        })
      : t("Harga sudah di {price}, melewati {level} order ini. Broker akan menolaknya.", { price, level: passed });
  }
  const money = (result: number) => `${formatSigned(result)} ${units.currency}`.trimEnd();
  const results = [
    ...(atStop === undefined ? [] : [t("jika kena SL {result}", { result: money(atStop) })]),
    ...(atTarget === undefined ? [] : [t("jika kena TP {result}", { result: money(atTarget) })]),
  ].join(", ");
  return results
    ? t("Harga sudah bergerak ke {price}. Bila terisi di sana, hasil {results}.", { price, results })
    : t("Harga sudah bergerak ke {price}. Order ini akan terisi di sekitar harga itu.", { price });
}
