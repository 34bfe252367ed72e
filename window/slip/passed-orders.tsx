import { t } from "../../shared/i18n/t.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { hasPassed } from "./has-passed.ts";
import { newOrderSymbol, type SlipPreview } from "./preview.ts";

type Quote = Pick<ToolAnswer<"get_symbol_info">, "bid" | "ask">;

/** Of the orders that would wait, those on whose other side the price is by now: no broker takes them there. */
export function passedOrders(preview: SlipPreview, quote: Quote): number[] {
  const { about, legs, trigger_price, entry_price } = preview;
  if (!(quote.bid > 0 && quote.ask > 0)) return [];
  const single = { n: 1, type: about.type, price: trigger_price ?? entry_price };
  return (legs ?? [single]).flatMap(({ n, type, price }) => {
    if (!type || type === "market" || typeof price !== "number") return [];
    return hasPassed({ side: about.side, type, price }, quote) ? n : [];
  });
}

/** Says which orders the price has passed since the preview. */
export function SlipPassedOrders({ preview, account }: { preview: SlipPreview; account?: string }) {
  const { about, legs } = preview;
  const isNew = newOrderSymbol(preview) !== undefined;
  const { data, stale } = useTool("get_symbol_info", { symbol: about.symbol, account }, 1000, isNew);
  const passed = isNew && data && !stale ? passedOrders(preview, data) : [];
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
