import { t } from "../../shared/i18n/t.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { formatNumber, formatSigned } from "../base/format.ts";
import type { SlipUnits } from "./figures.ts";
import { newOrderSymbol } from "./order-line.ts";
import type { SlipPreview } from "./preview.ts";

/** Prices always move a little; so many spreads away, the figures on the slip are another order's. */
const MOVED_SPREADS = 5;

const MARKET_ORDER = /^(BUY|SELL) MARKET\b/;

interface SlipMovedPriceProps {
  preview: SlipPreview;
  units: SlipUnits;
  account?: string;
}

type Quote = Pick<ToolAnswer<"get_symbol_info">, "bid" | "ask">;

/** The price at which an order at the market would go now, and its loss at the stop, once the price has moved on. */
export function movedPrice(
  { order = "", entry_price: entry, sl, value_per_1_price_move: value }: SlipPreview,
  { bid, ask }: Quote,
): { price: number; atStop?: number } | undefined {
  const [, side] = MARKET_ORDER.exec(order) ?? [];
  if (!side || typeof entry !== "number" || !(bid > 0 && ask > 0)) return undefined;
  const price = side === "BUY" ? ask : bid;
  if (!(Math.abs(price - entry) > MOVED_SPREADS * (ask - bid))) return undefined;
  if (typeof sl !== "number" || !sl || typeof value !== "number") return { price };
  return { price, atStop: (side === "BUY" ? sl - price : price - sl) * value };
}

/** Says that an order at the market would no longer go at the price on its slip. */
export function SlipMovedPrice({ preview, units, account }: SlipMovedPriceProps) {
  const symbol = MARKET_ORDER.test(preview.order ?? "") ? newOrderSymbol(preview.order) : undefined;
  const { data, stale } = useTool("get_symbol_info", { symbol: symbol ?? "", account }, 1000, Boolean(symbol));
  const moved = data && !stale ? movedPrice(preview, data) : undefined;
  if (!moved) return null;
  const price = formatNumber(moved.price, units.digits);
  return (
    <p className="slip-caution" role="status">
      {moved.atStop === undefined
        ? t("Harga sudah bergerak ke {price}. Order ini akan terisi di sekitar harga itu.", { price })
        : t("Harga sudah bergerak ke {price}. Bila terisi di sana, hasil jika kena SL {result}.", {
            price,
            result: `${formatSigned(moved.atStop)} ${units.currency}`.trimEnd(),
          })}
    </p>
  );
}
