import { isInsideSpread } from "../../core/analysis/lost-distance.ts";
import { orNaN, round } from "../../core/analysis/round.ts";
import { t } from "../../shared/i18n/t.ts";
import { because, isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { formatAmount } from "../base/format.ts";
import type { SlipUnits } from "./figures.ts";
import type { Level, SlipPreview } from "./preview.ts";

/** Spreads always breathe; so many times as wide, the cost on the slip is another one. */
const MOST_TIMES = 2;
/** Of the price. A spread below this is a narrow one, whatever it was before. */
const NARROW = 0.0001;

const after = (level: Level): number => orNaN(typeof level === "object" ? level?.to : level);

/** Of the orders that will wait: where each fills, and its stop. */
function waiting({ about, legs, entry_price, price, limit_price, sl }: SlipPreview) {
  if (legs) return legs.filter(({ type }) => type !== "market").map((leg) => ({ from: leg.price, sl: orNaN(leg.sl) }));
  if (about.action === "modify_order") {
    return [{ from: limit_price === undefined ? after(price) : orNaN(limit_price), sl: after(sl) }];
  }
  return about.type === "market" ? [] : [{ from: orNaN(entry_price), sl: after(sl) }];
}

/** What a spread that is wider than on the slip costs by now, and whether it would stop out a waiting order as it fills. */
export function widerSpread(preview: SlipPreview, quote: Pick<ToolAnswer<"get_symbol_info">, "bid" | "ask">) {
  const { ask, bid, spread_cost, value_per_1_price_move, why } = preview;
  const [before, spread] = [orNaN(ask) - orNaN(bid), quote.ask - quote.bid];
  if (!(quote.bid > 0 && spread > before)) return undefined;
  const isCostlier = spread_cost !== undefined && spread > Math.max(before * MOST_TIMES, quote.bid * NARROW);
  const isInside = ({ from, sl }: { from: number; sl: number }) => sl > 0 && isInsideSpread(Math.abs(from - sl), quote);
  return {
    spread,
    cost: isCostlier ? spread * orNaN(value_per_1_price_move) : undefined,
    stopsOut: !isFor(why, "stop_inside_spread") && waiting(preview).some(isInside),
  };
}

interface SlipWiderSpreadProps {
  preview: SlipPreview;
  units: SlipUnits;
  account?: string;
}

/** Says that the spread has widened since the preview. */
export function SlipWiderSpread({ preview, units, account }: SlipWiderSpreadProps) {
  const { symbol } = preview.about;
  const { data, stale } = useTool("get_symbol_info", { symbol, account }, 1000, preview.ask !== undefined);
  const wider = data && !stale ? widerSpread(preview, data) : undefined;
  const texts: string[] = [];
  if (wider?.cost) {
    const cost = `${formatAmount(wider.cost)} ${units.currency}`.trimEnd();
    texts.push(t("Spread melebar sejak preview ini. Biayanya sekarang {cost}.", { cost }));
  }
  if (wider?.stopsOut) texts.push(toUser(because("stop_inside_spread", { spread: round(wider.spread, units.digits) })));
  return (
    texts.length > 0 && (
      <p className="slip-caution" role="status">
        {texts.join("\n")}
      </p>
    )
  );
}
