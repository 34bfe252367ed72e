import { formatNumber } from "../../base/format.ts";
import { type ArrangedLines, groupTradeLines, type TradeLineMode } from "./group-lines.ts";
import { findLine, type HandState } from "./trade-hand.ts";
import type { TradeLine } from "./trade-line.ts";

/** The dragged line at its new price. `hold` keeps it out of the groups that it passes. */
function atPrice(line: TradeLine, price: number, digits: number): TradeLine {
  const label = `${line.name ?? line.label} ${line.note?.(price) ?? formatNumber(price, digits)}`;
  return { ...line, price, label, pl: undefined, hold: true };
}

/** What is painted of the lines while the hand does this to them. */
export function arrangeLines(
  lines: readonly TradeLine[],
  mode: TradeLineMode,
  { y, digits }: { y: (price: number) => number; digits: number },
  { hovered, selected, picked, drag }: HandState,
): ArrangedLines {
  const dragged = drag && findLine(lines, drag.id);
  const shown =
    dragged && drag.moved ? [...lines.filter((line) => line !== dragged), atPrice(dragged, drag.price, digits)] : lines;
  return groupTradeLines(shown, mode, y, digits, picked, new Set([hovered, selected, dragged?.owner]));
}
