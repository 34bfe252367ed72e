import type { MoneyFacts } from "../../../core/analysis/money-per-price.ts";
import type { ChartNews } from "../../closing/close-desk.ts";
import type { ListedOrder, ListedPosition } from "../../closing/position-rules.ts";
import type { LevelName } from "../typed-levels.ts";
import type { Quote } from "./lists.ts";

/** A position ("p") or an order ("o") whose levels the person wants to change, as they are now. */
interface LevelsEditRequest {
  kind: "p" | "o";
  ticket: number;
  sl: number;
  tp: number;
  /** Only an order's can be changed. */
  price?: number;
  digits: number;
  focus: LevelName;
}

export interface PositionsPanelProps {
  /** The key of the account whose entries they are. */
  account: string;
  /** The broker's name of the chart's symbol; empty when there is none. */
  chartSymbol: string;
  chartNews: ChartNews;
  nameOf(symbol: string): string;
  all: readonly ListedPosition[];
  allOrders: readonly ListedOrder[];
  /** Whether the program may manage it. */
  can(entry: ListedPosition | ListedOrder): boolean;
  /** Of the chart's symbol, as is `quote`. */
  digits: number;
  quote: Quote | undefined;
  /** None while they aren't known. */
  balance?: number;
  equity?: number;
  /** One table of both, in place of cards. */
  table?: boolean;
  onChanged(): void;
  /** True pauses the reading of positions; false has them read at once. */
  onHold(held: boolean): void;
  onCancelOrder(ticket: number, digits: number): void;
  onOpenSymbol(symbol: string): void;
  onEditLevels(request: LevelsEditRequest): void;
}

/** The same record for as long as the panel lives, so that no row is drawn again for it. */
export interface RowActions extends Pick<PositionsPanelProps, "onCancelOrder" | "onOpenSymbol"> {
  onClose(ticket: number): void;
  onEdit(entry: ListedPosition | ListedOrder, digits: number, focus: LevelName): void;
}

export interface RowProps {
  name: string;
  digits: number;
  onChart: boolean;
  managed: boolean;
  actions: RowActions;
}

export interface PositionRowProps extends RowProps {
  position: ListedPosition;
  /** What tells the money of a price move. */
  worth: MoneyFacts | undefined;
  currency: string;
  closed: boolean;
  busy: boolean;
  instant: boolean;
}

export interface OrderRowProps extends RowProps {
  order: ListedOrder;
  /** The price that would fill it. */
  now: number | undefined;
}
