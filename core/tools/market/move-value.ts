import { refuse } from "../../../shared/refusals/refusals.ts";
import { moneyPerPrice } from "../../analysis/money-per-price.ts";
import type { Side, SymbolInfo } from "../../bridge/records.ts";

/** What a move of 1.0 makes on one lot. Without a tick value every amount would read as nothing, so that is refused. */
export function moveValue(info: SymbolInfo): number {
  const value = moneyPerPrice(info);
  if (value > 0) return value;
  throw refuse("no_tick_value", { symbol: info.symbol, what: "the money of a move" });
}

/** What holding one lot over a night earns, if the swap is quoted in points; nothing where the expert tells no swap. */
export function swapPerLotNight(info: SymbolInfo, side: Side): number | undefined {
  const rate = side === "BUY" ? info.swap_long : info.swap_short;
  return rate === undefined ? undefined : rate * info.point * moveValue(info);
}
