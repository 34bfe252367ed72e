import type { PagePoint } from "../../base/chart/geometry.ts";
import type { TradeLine } from "./trade-line.ts";

/** What the hand asks of a trade's lines. Nothing is changed here: a moved line returns until its data change. */
export interface TradeLineActions {
  /**
   * A line was dropped at another price, rounded to the digits; `line` has the one from which it was taken. Without this
   * the lines are only painted.
   */
  onMove?: (line: TradeLine, price: number) => void;
  /** A line's trade or level changed so much under the hand that the move was given up. */
  onLost?: () => void;
  /**
   * The close button of an own position's entry, and its text. Not `aimed`: it had only just come under the pointer, which
   * may have meant the dot or the button that was there.
   */
  onClose?: (line: TradeLine, aimed: boolean) => void;
  closeTitle?: string;
  onMenu?: (line: TradeLine, at: PagePoint) => void;
}
