import { t } from "../../shared/i18n/t.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { hasPassed } from "./has-passed.ts";
import { newOrderSymbol, type SlipPreview } from "./preview.ts";

type Quote = Pick<ToolAnswer<"get_symbol_info">, "bid" | "ask">;

/**
 * Of the orders that would wait, those on whose other side the price is by now: no broker takes them there. `left`: so many
 * of them may be there already.
 */
export function passedOrders(preview: SlipPreview, quote: Quote, left = 0): number[] {
  const { about, legs, trigger_price, entry_price } = preview;
  if (!(quote.bid > 0 && quote.ask > 0)) return [];
  const single = { n: 1, type: about.type, price: trigger_price ?? entry_price };
  return (legs ?? [single]).flatMap(({ n, type, price }) => {
    if (n <= left || !type || type === "market" || typeof price !== "number") return [];
    return hasPassed({ side: about.side, type, price }, quote) ? n : [];
  });
}

interface SlipPassedOrdersProps {
  preview: SlipPreview;
  left: number;
  account?: string;
}

/** Says which orders the price has passed since the preview. */
export function SlipPassedOrders({ preview, left, account }: SlipPassedOrdersProps) {
  const { about, legs } = preview;
  const isNew = newOrderSymbol(preview) !== undefined;
  const { data, stale } = useTool("get_symbol_info", { symbol: about.symbol, account }, 1000, isNew);
  const passed = isNew && data && !stale ? passedOrders(preview, data, left) : [];
  return (
    passed.length > 0 && (
      <p className="slip-caution" role="status">
        {legs
          ? t("Harga sudah melewati order ke-{list}. Broker akan menolaknya, sisanya tetap dikirim.", {
              list: passed.join(", "),
            })
          : t("Harga sudah melewati order ini. Broker akan menolaknya.")}
      </p>
    )
  );
}
