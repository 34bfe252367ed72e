import { changedSince, remadeSince } from "../../core/analysis/changed-since.ts";
import { closingCommission } from "../../core/analysis/closing-commission.ts";
import { moneyPerPrice, moneyPerPriceAt } from "../../core/analysis/money-per-price.ts";
import { filledInto, gainAt, heldOnArrival } from "../../core/analysis/netted.ts";
import { goesBy, orderSide } from "../../core/analysis/positions.ts";
import { orNaN, round } from "../../core/analysis/round.ts";
import type { Side } from "../../core/bridge/records.ts";
import { gridMarginWarnings, withGrid } from "../../core/risk/bundles/grid-margin.ts";
import { type Funds, ofOrder, ofPosition } from "../../core/risk/stop-out.ts";
import { because, isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { isInProfit } from "./figures.ts";
import { closedOfGrid, type ListedGrid } from "./grid-closed.ts";
import { hasPassed } from "./has-passed.ts";
import { hedgeReasons } from "./hedge-reasons.ts";
import { heldNow } from "./held-now.ts";
import type { MovedPrice } from "./moved-price.tsx";
import {
  closedPosition,
  isChange,
  type Level,
  newOrderSymbol,
  type SlipPendingOrder as Order,
  type SlipPosition as Position,
  type SlipPreview,
  stepTickets,
  turnedRound,
} from "./preview.ts";

type SymbolFacts = ToolAnswer<"get_symbol_info">;

/** What lies at the broker by now; nothing for what hasn't been read. */
export interface Surroundings {
  positions: readonly Position[] | undefined;
  orders: readonly Order[] | undefined;
  facts: SymbolFacts | undefined;
  /** The one that a yes closes. */
  grid: ListedGrid | undefined;
  /** What speaks against a new order by the day's limit. */
  day: readonly Reason[] | undefined;
  /** The account's, for the margin of a new grid. */
  funds: Funds | undefined;
  /** The account's. */
  currency: string;
}

/**
 * A new order's stop, and what the day loses there, from where the price has `moved` to, with the commission; of a grid, the
 * farthest one and the loss of all its orders.
 */
export function lostAtStop(
  preview: SlipPreview,
  moved?: Pick<MovedPrice, "atStop">,
): { symbol: string; sl: number; loss: number } | undefined {
  const { about, legs, sl, loss_if_sl, loss_if_all_sl, commission } = preview;
  const symbol = newOrderSymbol(preview);
  const lost = legs ? loss_if_all_sl : loss_if_sl;
  const stops = legs ? legs.flatMap((leg) => leg.sl ?? []) : typeof sl === "number" ? [sl] : [];
  if (!symbol || typeof lost !== "number" || stops.length === 0) return undefined;
  const loss = (typeof commission === "number" ? commission : 0) - (moved?.atStop ?? lost);
  return { symbol, sl: about.side === "BUY" ? Math.min(...stops) : Math.max(...stops), loss };
}

const isOfDay = (reason: Reason) => isFor([reason], "day_loss_at_stops");
const isOfMargin = (reason: Reason) =>
  isFor([reason], "grid_margin_short", "near_margin_call", "near_margin_call_in_money");

/** With what is told by now in place of what the preview told of it. */
const toldAnew = (why: readonly Reason[], now: readonly Reason[] | undefined, isIt: typeof isOfDay) =>
  now ? [...why.filter((reason) => !isIt(reason)), ...now.filter(isIt)] : why;

/** What speaks against a new grid by its margin, with its first order at the price of now if that opens at the market. */
function marginNow(
  { about, legs, margin }: SlipPreview,
  { positions = [], orders = [], facts: info, funds: account }: Surroundings,
): readonly Reason[] | undefined {
  if (!legs || typeof margin !== "number" || !info || !account) return undefined;
  const [side, now]: [Side, number] = about.side === "BUY" ? ["BUY", info.ask] : ["SELL", info.bid];
  const grid = { side, margin, legs: legs.map((leg) => (leg.type === "market" ? { ...leg, price: now } : leg)) };
  const isMine = (one: { symbol: string }) => one.symbol === about.symbol;
  const holdings = [...positions.filter(isMine).map(ofPosition), ...orders.filter(isMine).map(ofOrder)];
  return gridMarginWarnings(withGrid({ account, info, holdings }, grid), grid);
}

/** The tickets of the positions that a yes closes; a waiting order of a grid that fills meanwhile is closed as well. */
export function closedTickets({ about, tickets, grid_action, steps }: SlipPreview): readonly number[] {
  if (tickets) return tickets;
  if (about.action === "close" && about.ticket) return [about.ticket];
  const closes = grid_action === "close" || grid_action === "close_all";
  return closes ? stepTickets(steps) : [];
}

/** Whether the slip has anything that others or the price change while it stands there. */
export const followsEntry = (preview: SlipPreview): boolean =>
  closedTickets(preview).length > 0 ||
  preview.bulk_action !== undefined ||
  ["open", "grid", "modify", "modify_order", "cancel", "auto"].includes(preview.about.action);

/**
 * The preview with its position or order as it is by now, and not as it was when the preview was made. What a yes sends
 * stays; everything else follows. None while that isn't known, or when the entry is gone.
 */
export function previewNow(preview: SlipPreview, around: Surroundings): SlipPreview | undefined {
  const { positions, orders, facts, grid, day, currency } = around;
  const { about, estimated_result } = preview;
  if (newOrderSymbol(preview)) {
    if (!positions || !orders) return undefined;
    const why = toldAnew(heldNow(preview, positions, orders), day, isOfDay);
    return { ...preview, why: toldAnew(why, marginNow(preview, around), isOfMargin) };
  }
  if (preview.bulk_action) {
    const tickets = stepTickets(preview.steps);
    const entries = [...(orders ?? []), ...(positions ?? [])].filter(({ ticket }) => tickets.includes(ticket));
    return { ...preview, entries };
  }
  const closed = closedTickets(preview);
  if (closed.length > 0) {
    const open = positions?.filter((position) => closed.some((ticket) => goesBy(position, ticket))) ?? [];
    if (open.length === 0 || typeof estimated_result !== "number") return undefined;
    if (about.action === "close") return closeNow(preview, open[0], positions!);
    return {
      ...preview,
      ...closeManyNow(preview, open, positions!),
      ...(grid && { closed_result: closedOfGrid(grid, positions!) }),
      // An order that has filled in part waits all the same.
      ...(grid && preview.orders && { orders: grid.waiting }),
    };
  }
  const { order: line = "" } = preview;
  if (about.action === "cancel") {
    const waiting = orders?.find(({ ticket }) => ticket === about.ticket);
    // One that has been moved since isn't cancelled: its price stays the one that was asked about.
    return waiting && { ...preview, order: line.replace(/^(CANCEL \S+) \S+/, `$1 ${waiting.volume}`) };
  }
  const entry = (about.action === "modify_order" ? orders : positions)?.find((one) => goesBy(one, about.ticket));
  if (!entry || !facts || ("swap" in entry && lastsNot(preview, entry))) return undefined;
  const listed = {
    ...{ ...preview, order: asListed(line, entry), ...commissionNow(preview, [entry]) },
    ...(preview.opened_at !== undefined && { opened_at: entry.price_open }),
  };
  if (about.action === "auto") return ruleNow(listed, entry as Position, facts, currency);
  return changeNow(listed, entry, facts, currency, orders);
}

/** Why a yes can't close this position any more, or change it, as it was prepared. */
export function lastsNot(
  preview: Pick<SlipPreview, "about" | "order" | "volume" | "held" | "opened_at">,
  position: Pick<Position, "ticket" | "type" | "volume" | "price_open">,
): Reason | undefined {
  const { ticket, type, volume: left } = position;
  const { about, order = "", opened_at = position.price_open } = preview;
  const changed = /^(?:MODIFY|AUTOMATIC STOP for|REMOVE automatic stop rule of) (BUY|SELL) \d/.exec(order);
  if (changed) {
    return remadeSince({ type: changed[1] as Side, price_open: opened_at }, position, about.action === "auto");
  }
  const held = closedPosition(preview) ?? preview.held?.find((one) => one.ticket === ticket);
  const { volume = held?.volume ?? 0 } = preview;
  if (!held) return undefined;
  const isRest = volume < held.volume && left <= volume;
  return (
    turnedRound(ticket, held.side, type) ??
    (isRest ? because("part_is_rest", { ticket, volume, held: held.volume, left }) : undefined)
  );
}

/** Of the lots that are there by now, as the broker last charged them. */
const commissionNow = (
  { commission_per_lot: perLot }: SlipPreview,
  closing: readonly Pick<Position, "symbol" | "volume">[],
) =>
  perLot && {
    ...{ commission: undefined, commission_not_known_for: undefined },
    ...closingCommission(closing, (symbol) => perLot[symbol], true),
  };

const floatingOf = ({ profit, swap }: Position): number => orNaN(profit) + orNaN(swap);

/** Of a hedge, others may have closed the side that stays, or given it a stop. */
const whyNow = ({ why = [] }: SlipPreview, all: readonly Position[], closed: readonly Lots[]): readonly Reason[] => [
  ...hedgeReasons(all, closed),
  ...why.filter((reason) => !isFor([reason], "hedge_loosened")),
];

function closeNow(preview: SlipPreview, position: Position, all: readonly Position[]): SlipPreview | undefined {
  if (lastsNot(preview, position)) return undefined;
  const { volume: asked = position.volume, order = "" } = preview;
  const { volume: whole = position.volume } = closedPosition(preview) ?? {};
  // A whole position is closed with what it holds by then.
  const volume = asked === whole ? position.volume : asked;
  return {
    ...preview,
    volume,
    resized: resizedOf([{ ticket: position.ticket, volume: whole }], [position]),
    order: asListed(order, position).replace(/^CLOSE \S+/, `CLOSE ${volume}`),
    why: whyNow(preview, all, [{ ticket: position.ticket, volume }]),
    opened_at: position.price_open,
    price_now: position.price_current,
    sl: position.sl || null,
    tp: position.tp || null,
    estimated_result: round((floatingOf(position) * volume) / position.volume),
    swap_included: round((orNaN(position.swap) * volume) / position.volume),
    ...commissionNow(preview, [{ symbol: position.symbol, volume }]),
  };
}

function closeManyNow(preview: SlipPreview, open: readonly Position[], all: readonly Position[]) {
  const { only_profit, held = [], order = "" } = preview;
  const symbols = [...new Set(open.map(({ symbol }) => symbol))].join(", ");
  const counted = only_profit ? open.filter(isInProfit) : open;
  const estimated_result = round(counted.reduce((sum, one) => sum + floatingOf(one), 0));
  const swap_included = round(counted.reduce((sum, { swap }) => sum + orNaN(swap), 0));
  const resized = resizedOf(held, open);
  return {
    ...{ open, resized, positions: open.length, estimated_result, swap_included },
    order: order.replace(/^(CLOSE )\d+( positions[^:]*: ).+$/, `$1${open.length}$2${symbols}`),
    why: whyNow(preview, all, counted),
    ...commissionNow(preview, counted),
  };
}

type Lots = Pick<Position, "ticket" | "volume">;

function resizedOf(held: readonly Lots[], open: readonly Lots[]): SlipPreview["resized"] {
  const before = new Map(held.map(({ ticket, volume }) => [ticket, volume]));
  const changed = open.flatMap(({ ticket, volume: to }) => {
    const from = before.get(ticket) ?? to;
    return from === to ? [] : { ticket, from, to };
  });
  return changed.length > 0 ? changed : undefined;
}

const follow = <L>(level: L, now: number): L =>
  isChange(level) ? { ...level, from: now, ...(level.stays && { to: now }) } : level;

/** What is open brings if it closes at one of its levels. */
function resultsOf(
  open: Pick<Position, "volume" | "price_open" | "swap"> & Pick<Position | Order, "type">,
  facts: SymbolFacts,
  currency: string,
) {
  const perPrice = (level: number) => moneyPerPriceAt(level, facts, currency, open.volume);
  return (kind: "sl" | "tp", level: number) =>
    level && open.price_open ? round(gainAt(open, kind, level, facts) * perPrice(level) + orNaN(open.swap)) : null;
}

function ruleNow(preview: SlipPreview, position: Position, facts: SymbolFacts, currency: string): SlipPreview {
  const { break_even: rule } = preview;
  const resultAt = resultsOf(position, facts, currency);
  return {
    ...preview,
    price_now: position.price_current,
    ...(rule &&
      rule !== "off" &&
      moneyPerPrice(facts) > 0 && { result_at_break_even: resultAt("sl", rule.stop_moves_to) }),
    swap_included: round(orNaN(position.swap)),
  };
}

function changeNow(
  preview: SlipPreview,
  entry: Position | Order,
  facts: SymbolFacts,
  currency: string,
  orders: readonly Order[] = [],
): SlipPreview {
  const { price_open } = entry;
  const [price, sl, tp] = [
    follow(preview.price, price_open),
    follow(preview.sl, entry.sl),
    follow(preview.tp, entry.tp),
  ];
  const target = (level: Level) => (isChange(level) ? level.to : 0);
  // The trigger of a stop-limit order isn't its entry.
  const limit_price = "limit_price" in entry ? entry.limit_price : undefined;
  const entered = limit_price === undefined ? target(price) || price_open : limit_price;
  const found = (order: Order) =>
    heldOnArrival({ ...order, price_open: target(price) || price_open }, order.changes_position, orders);
  const open = "swap" in entry ? entry : filledInto({ ...entry, price_open: entered ?? Number.NaN }, found(entry));
  const resultAt = resultsOf(open, facts, currency);
  return {
    ...preview,
    ...{ price, limit_price, sl, tp },
    overtaken: overtakenLevels(preview, entry),
    passed: passedLevel({ price, sl, tp }, entry, facts),
    swap_included: round(orNaN(open.swap)),
    ...("price_current" in entry && preview.price_now !== undefined && { price_now: entry.price_current }),
    ...(moneyPerPrice(facts) > 0 && {
      result_at_sl: resultAt("sl", target(sl)),
      result_at_tp: resultAt("tp", target(tp)),
    }),
  };
}

/** The stops of a waiting order are measured from its own price, which the market may pass. */
function passedLevel(
  { price, sl, tp }: Record<"price" | "sl" | "tp", Level>,
  { type }: Position | Order,
  quote: SymbolFacts,
): number | undefined {
  const side = orderSide(type);
  // What closes a position is an order of the other side.
  const closing = side === "BUY" ? "SELL" : "BUY";
  const waiting =
    type === "BUY" || type === "SELL"
      ? [
          { side: closing, type: "stop", level: sl },
          { side: closing, type: "limit", level: tp },
        ]
      : [{ side, type: type.endsWith("_LIMIT") ? "limit" : "stop", level: price }];
  const moved = waiting.flatMap(({ level, ...one }) =>
    isChange(level) && !level.stays && level.to > 0 ? { ...one, price: level.to } : [],
  );
  return quote.bid > 0 && quote.ask > 0 ? moved.find((one) => hasPassed(one, quote))?.price : undefined;
}

function overtakenLevels(
  { price, sl, tp }: SlipPreview,
  entry: Position | Order,
): NonNullable<SlipPreview["overtaken"]> {
  const given = Object.entries({ price, sl, tp }).flatMap(([name, level]) =>
    isChange(level) ? [{ name, level }] : [],
  );
  const seen = Object.fromEntries(given.map(({ name, level }) => [name, level.from]));
  const change = Object.fromEntries(given.flatMap(({ name, level }) => (level.stays ? [] : [[name, level.to]])));
  const now = { price: entry.price_open, sl: entry.sl, tp: entry.tp };
  return changedSince(entry, change, seen).map((name) => ({ name, from: seen[name], to: now[name] }));
}

/** Others may have closed a part of the position, and a stop-limit order whose trigger was reached is a limit order. */
const asListed = (order: string, { type, volume }: Pick<Position | Order, "type" | "volume">): string =>
  order.replace(
    /(?:BUY|SELL)[A-Z_ ]* [\d.]+(?= \S+ \((?:ticket|order) \d+\)$)/,
    `${type.replaceAll("_", " ")} ${volume}`,
  );
