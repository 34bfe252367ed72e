import { t } from "../../../shared/i18n/t.ts";
import { awaitsEnter } from "../../base/chart/lines/price-hand.ts";
import { formatNumber } from "../../base/format.ts";
import { type ArrangedLines, groupTradeLines, nameLevels, type TradeLineMode } from "./group-lines.ts";
import { findLine, type HandState } from "./trade-hand.ts";
import type { TradeLine } from "./trade-line.ts";

/** The line at its new price. `hold` keeps it out of the groups that it passes; `waits` says that nothing was sent. */
export function atPrice(line: TradeLine, price: number, digits: number, waits: boolean): TradeLine {
  const where = `${line.name ?? line.label} ${line.note?.(price) ?? formatNumber(price, digits)}`;
  const label = waits ? `${where}, ${t("menunggu konfirmasi")}` : where;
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
    dragged && drag.moved
      ? nameLevels([
          ...lines.filter((line) => line !== dragged),
          atPrice(dragged, drag.price, digits, awaitsEnter(drag)),
        ])
      : lines;
  return groupTradeLines(shown, mode, y, digits, picked, new Set([hovered, selected, dragged?.owner]));
}
