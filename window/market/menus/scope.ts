import type { TimeframeInfo } from "../../base/chart/timeframes.ts";
import type { OrderDraft } from "../../base/order-draft.ts";
import type { DrawingEditor } from "../../drawings/editor.ts";
import type { MarketStudies } from "../studies/context.tsx";

/** What the chart's menus work with, as it stands when one of them opens. */
export interface MenuScope {
  symbol: string;
  /** The chart still shows the candles and the drawings of the symbol before. */
  awaited: boolean;
  digits: number;
  /** The step of the symbol's prices, if it is known. */
  tickSize?: number;
  plan: TimeframeInfo;
  /** None without a live price of the symbol that the candles show. */
  bid: number | undefined;
  ask: number | undefined;
  /** Of the candles that the chart shows. */
  lastClose: number | undefined;
  /** Any name without the broker's suffix. */
  baseName(name: string): string;
  editor: DrawingEditor;
  studies: MarketStudies;
  lot: number;
  orderAtPrice(side: "BUY" | "SELL", type: "limit" | "stop", price: number): void;
  draftOrder(draft: OrderDraft): void;
}

/** A limit or a stop order waits below the bid or above the ask: at a price between them, every one is refused. */
export const canWaitAt = ({ bid, ask }: Pick<MenuScope, "bid" | "ask">, price: number): boolean =>
  bid !== undefined && ask !== undefined && (price < bid || price > ask);
