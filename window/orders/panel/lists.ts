import { PROFIT_FILTERS } from "../../closing/close-ask.ts";
import { isBuyOrder, isLimitOrder, type ListedOrder, type ListedPosition } from "../../closing/position-rules.ts";
import { type OrderSort, POSITION_SORTERS, type PositionsViewState, type ToolboxSort } from "../list-views.ts";

type Entry = ListedPosition | ListedOrder;

export type Quote = Readonly<Record<"bid" | "ask", number>>;

/** The price now that would fill an order; none while it isn't known. */
export type PriceFor = (order: ListedOrder) => number | undefined;

/** The ask fills what buys, the bid what sells. */
export const pricesFor =
  (quotes: Readonly<Partial<Record<string, Quote>>>): PriceFor =>
  (order) =>
    quotes[order.symbol]?.[isBuyOrder(order) ? "ask" : "bid"] || undefined;

/** The one symbol that is shown; none for all. */
export const scopeOf = ({ all, sym }: PositionsViewState, chartSymbol: string): string | undefined =>
  (!all && (sym || chartSymbol)) || undefined;

/** The user has chosen no symbol by name: another active chart brings other rows. */
export const followsChart = ({ all, sym }: PositionsViewState): boolean => !all && !sym;

export const inScope = <Row extends Entry>(rows: readonly Row[], scope: string | undefined): readonly Row[] =>
  scope === undefined ? rows : rows.filter(({ symbol }) => symbol === scope);

/** The chosen symbol stays among them when its last position has gone. */
export function symbolChoices(chartSymbol: string, entries: readonly Entry[], scope = ""): string[] {
  return [...new Set([chartSymbol, ...entries.map(({ symbol }) => symbol), scope])].filter(Boolean);
}

/** The one side that is shown; none for both. */
export const sideOf = ({ buy, sell }: PositionsViewState) => (buy === sell ? undefined : buy ? "BUY" : "SELL");

export const ORDER_FILTERS = {
  all: () => true,
  limit: isLimitOrder,
  stop: (order: ListedOrder) => !isLimitOrder(order),
};

/** The kinds of orders that these let through; none for all. */
export const KINDS_SHOWN: Record<keyof typeof ORDER_FILTERS, ListedOrder["type"][] | undefined> = {
  all: undefined,
  limit: ["BUY_LIMIT", "SELL_LIMIT"],
  stop: ["BUY_STOP", "SELL_STOP", "BUY_STOP_LIMIT", "SELL_STOP_LIMIT"],
};

export function shownPositions(
  scoped: readonly ListedPosition[],
  view: PositionsViewState,
  can: (position: ListedPosition) => boolean,
): ListedPosition[] {
  const side = sideOf(view);
  return scoped
    .filter((one) => PROFIT_FILTERS[view.f](one) && (!side || one.type === side) && (!view.own || can(one)))
    .sort(POSITION_SORTERS[view.sort]);
}

export function shownOrders(
  scoped: readonly ListedOrder[],
  view: PositionsViewState,
  can: (order: ListedOrder) => boolean,
  priceFor: PriceFor,
): ListedOrder[] {
  const side = sideOf(view);
  /** As a share of the price: a point of gold is nearer than a point of a currency. */
  const distance = (order: ListedOrder) => Math.abs((priceFor(order) ?? order.price_open) / order.price_open - 1);
  const keys: Record<OrderSort, (order: ListedOrder) => number> = {
    near: distance,
    far: (order) => -distance(order),
    priceDesc: (order) => -order.price_open,
    priceAsc: (order) => order.price_open,
    newest: (order) => -order.ticket,
    lot: (order) => -order.volume,
  };
  const key = keys[view.osort];
  return scoped
    .filter((one) => ORDER_FILTERS[view.of](one) && (!side || isBuyOrder(one) === (side === "BUY")))
    .filter((one) => !view.own || can(one))
    .sort((a, b) => key(a) - key(b));
}

/** What is equal in the column stays in the order that it had. */
export function sortedByColumn<Row extends Entry>(
  rows: readonly Row[],
  sort: ToolboxSort | undefined,
  nameOf: (symbol: string) => string,
  priceFor: PriceFor,
): readonly Row[] {
  if (!sort) return rows;
  const keys: Record<ToolboxSort["col"], (entry: Entry) => string | number> = {
    sym: (entry) => nameOf(entry.symbol),
    type: (entry) => entry.type,
    lot: (entry) => entry.volume,
    price: (entry) => entry.price_open,
    sl: (entry) => entry.sl,
    tp: (entry) => entry.tp,
    now: (entry) => ("time_setup" in entry ? (priceFor(entry) ?? 0) : entry.price_current),
    time: (entry) => ("time_setup" in entry ? entry.time_setup : entry.time),
    pl: (entry) => ("time_setup" in entry ? entry.ticket : entry.profit),
  };
  return rows.toSorted((one, other) => {
    const [a, b] = [keys[sort.col](one), keys[sort.col](other)];
    return sort.dir * (typeof a === "string" ? a.localeCompare(String(b)) : a - Number(b));
  });
}
