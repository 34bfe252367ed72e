import type { ChartLine } from "../chart-line.ts";
import type { PagePoint } from "../geometry.ts";
import type { TradeLineMode } from "./group-lines.ts";

/** What the hand asks of a chart's lines. The chart changes nothing itself: a moved line returns until its data change. */
export interface LineActions {
  /** A line was dropped at another price, rounded to the digits. Without this the lines are only painted. */
  onLineMove?: (line: ChartLine, price: number) => void;
  /** The close button of an own position's entry, and its text. */
  onLineClose?: (line: ChartLine) => void;
  closeTitle?: string;
  onLineMenu?: (line: ChartLine, at: PagePoint) => void;
  /** `id` is the line's without its "a:". By keys `at` is (0, 0). */
  onAlertAct?: (id: string, action: "delete" | "menu", at: PagePoint) => void;
  onTeamLine?: (caseId: number) => void;
}

export interface LineProps extends LineActions {
  lines?: readonly ChartLine[];
  tradeMode?: TradeLineMode;
}
