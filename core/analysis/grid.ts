/*
 * Sums up the open positions and waiting orders of one symbol: totals per side, the common
 * break-even, the result at a target price, a stop-out estimate and warnings. `analyzeGrid`
 * filters by symbol, derives the net lots and the money per price move, and hands these to the
 * helpers. The break-even is a straight line that takes the positions as unchanged until then. It
 * is therefore run again through `resultAtTarget` and `filledOnTheWay`, and a warning tells when
 * closings or fills on the way spoil it. A figure that cannot be worked out becomes null.
 */
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { AccountInfo, Position, SymbolInfo } from "../bridge/records.ts";
import { groupBy } from "./group-by.ts";
import { isChangedAtItsPrice, moneyPerPrice, moneyPerPriceAt } from "./money-per-price.ts";
import { directionOf, floatingOf, lotsOf, netLotsOf, orderSide, referencePrice } from "./positions.ts";
import { orNaN, round, roundOrNull } from "./round.ts";
import { fills, type StressOrder, stressTest } from "./stress.ts";
import { exact, sum } from "./sum.ts";

const LARGEST_SHOWN = 5;

/**
 * One direction's share of the grid. With no positions the lots are 0 and the prices are null.
 */
interface GridSideSummary {
  positions: number;
  lots: number;
  average_price: number | null;
  lowest_entry: number | null;
  highest_entry: number | null;
  floating: number;
  /** The average price, moved by the swap that is booked already. */
  breakeven_price: number | null;
}

export type GridAnalysis = ReturnType<typeof analyzeGrid>;

/**
 * Everything that is open on one symbol, whoever opened it. Figures are rounded only as they are answered.
 * `fillable`: the orders that a moving price can fill; a grid's target may cancel some before.
 */
export function analyzeGrid(
  symbol: string,
  positions: readonly Position[],
  orders: readonly StressOrder[],
  info: SymbolInfo,
  account: AccountInfo,
  targetPrice?: number,
  fillable = orders,
) {
  const { digits } = info;
  // NaN where the symbol has no usable tick value. It then runs through the sums and ends as null
  // in the answer.
  const perLot = moneyPerPrice(info);
  const mine = positions.filter((position) => position.symbol === symbol);
  const waiting = orders.filter((order) => order.symbol === symbol);
  // Conditional orders are kept out of the pending figures, but through `waiting` they still put a
  // condition on the stop-out note.
  const pending = waiting.filter(({ isConditional }) => !isConditional);
  const [buy, sell] = (["BUY", "SELL"] as const).map((type) => {
    const ofSide = mine.filter((position) => position.type === type);
    return side(ofSide, perLot, digits, directionOf(type));
  });
  const netLots = netLotsOf(mine);
  const floating = sum(mine, floatingOf);
  // The side of the quote depends on the net lots: the bid for a net long, the ask for a net
  // short.
  const price = referencePrice(info, netLots);
  // The explicit 0 keeps a balanced or empty grid at 0 even where `perLot` is NaN, since 0 * NaN
  // would be NaN.
  const perMove = netLots === 0 ? 0 : netLots * perLot;
  // At 2000 with -512 floating and 20 per move of 1 this gives 2000 + 25.6 = 2025.6. With nothing
  // net open the division by 0 yields NaN or an infinity, which becomes null.
  const breakeven = roundOrNull(price - floating / perMove, digits);
  const resultAt = (target: number) => resultAtTarget(mine, target, price, info, account);
  const [lowest_price, highest_price] = priceRange(pending, digits);
  return {
    symbol,
    currency: account.currency,
    price_now: { bid: info.bid, ask: info.ask },
    buy,
    sell,
    net_lots: netLots,
    floating_total: round(floating),
    value_per_1_price_move: roundOrNull(perMove),
    breakeven_price_all: breakeven,
    distance_to_breakeven: breakeven === null ? null : round(breakeven - price, digits),
    ...(targetPrice !== undefined && {
      result_at_target: resultAt(targetPrice),
    }),
    stop_out_estimate: stopOutEstimate(account, mine, perMove, info, waiting.length > 0),
    largest_positions: largest(mine),
    by_magic: byMagic(mine),
    pending_orders: { count: pending.length, lots: lotsOf(pending), lowest_price, highest_price },
    warnings: [
      ...warningsOf(mine, buy.lots > 0 && sell.lots > 0, Number.isNaN(perLot)),
      ...(breakeven === null
        ? []
        : breakevenWarnings(
            resultAt(breakeven),
            filledOnTheWay(fillable, breakeven, info, account, netLots),
            account.currency,
            Math.abs(perMove) / 10 ** digits,
          )),
    ],
  };
}

/** Whatever has its take profit or stop loss on the price's way to the target ends there. */
function resultAtTarget(
  positions: readonly Position[],
  target: number,
  price: number,
  info: SymbolInfo,
  account: AccountInfo,
) {
  // The move is shared by both sides of the quote, so the spread stays as wide as it is now.
  const move = target - price;
  const perLot = moneyPerPrice(info);
  const ends = positions.map((position) => {
    const { type, volume, sl, tp } = position;
    const direction = directionOf(type);
    // A position closes at its own side of the spread.
    const now = type === "BUY" ? info.bid : info.ask;
    // A move in the position's favour can meet its take profit, a move against it its stop loss.
    const level = move * direction > 0 ? tp : sl;
    // How far along the way the level lies: negative behind the price, above 1 beyond the target.
    // `exact` takes off binary noise, so that a level right at the target comes out as 1 and
    // counts as reached.
    const share = exact((level - now) / move);
    // A level of 0 means that none is set.
    const isClosed = level > 0 && share > 0 && share <= 1;
    const end = isClosed ? level : now + move;
    // The floating result holds everything up to the present price, so just the stretch from `now`
    // to the end is added.
    const result = floatingOf(position) + direction * volume * perLot * (end - now);
    // Where the money is changed at the symbol's own price, the result is rescaled to the price at
    // the end: from 1.25 down to 1.00 it counts 1.25 times.
    return { isClosed, result: result * (isChangedAtItsPrice(info, account) ? now / end : 1) };
  });
  const closed = ends.filter(({ isClosed }) => isClosed).length;
  return {
    price: target,
    result: roundOrNull(sum(ends, ({ result }) => result)),
    ...(closed > 0 && { closed_on_the_way: closed }),
  };
}

/** The break-even takes all positions as open until then, and no others. */
function breakevenWarnings(
  { price, result: ofOpen, closed_on_the_way: closed = 0 }: ReturnType<typeof resultAtTarget>,
  { orders: filled, result: ofFilled }: ReturnType<typeof filledOnTheWay>,
  currency: string,
  /** What the rounding of its price may make. */
  noise: number,
): Reason[] {
  // An unknown result turns into NaN, so the sum becomes null and no warning is given. Taken as a
  // number, null would count as 0.
  const result = roundOrNull(orNaN(ofOpen) + ofFilled);
  // If nothing closes or fills, the straight line holds. `noise` is the money in one step of the
  // last digit: at 20 per move of 1 and two digits, 0.2.
  if (closed + filled === 0 || result === null || Math.abs(result) <= noise) return [];
  return [because("breakeven_wont_hold", { price, closed, filled, result, currency })];
}

/**
 * What the orders bring that the price fills on its way to the target; one may meet its own stop or target there, too.
 * `netLots`: of what is open already, which tells whether the target is one of the bid or of the ask.
 */
export function filledOnTheWay(
  orders: readonly StressOrder[],
  target: number,
  info: SymbolInfo,
  { currency }: Pick<AccountInfo, "currency">,
  netLots: number,
) {
  const move = target - referencePrice(info, netLots);
  // Orders of other symbols drop out here, as the list is not filtered before. An order that the
  // present bid would fill already is not one met on the way.
  const filled = orders.filter(
    (order) => order.symbol === info.symbol && fills(order, target) && !fills(order, info.bid),
  );
  const result = sum(filled, ({ type, volume, price_open, sl, tp }) => {
    const direction = directionOf(orderSide(type));
    // A filled buy is valued at the bid and a filled sell at the ask, so each bears the spread.
    const there = (direction > 0 ? info.bid : info.ask) + move;
    const level = (there - price_open) * direction > 0 ? tp : sl;
    // The product is zero or negative when the level lies between the entry and the price there. A
    // buy at 1985 with its stop at 1984 and a price of 1980 gives -1 * 4, so it ends at 1984.
    const isClosed = level > 0 && (level - price_open) * (level - there) <= 0;
    const end = isClosed ? level : there;
    // The money per price is taken at the price where the order's trade ends, as the exchange rate
    // may depend on it.
    return direction * (end - price_open) * moneyPerPriceAt(end, info, currency, volume);
  });
  return { orders: filled.length, lots: lotsOf(filled), result };
}

/**
 * An empty side divides 0 by 0, and the NaN turns into null. Swap paid moves the break-even up for
 * longs and down for shorts, hence `direction`.
 */
function side(positions: readonly Position[], perLot: number, digits: number, direction: 1 | -1): GridSideSummary {
  const lots = lotsOf(positions);
  const average = sum(positions, ({ volume, price_open }) => volume * price_open) / lots;
  const swap = sum(positions, (position) => position.swap);
  const [lowest_entry, highest_entry] = priceRange(positions, digits);
  return {
    positions: positions.length,
    lots,
    average_price: roundOrNull(average, digits),
    lowest_entry,
    highest_entry,
    floating: round(sum(positions, floatingOf)),
    breakeven_price: roundOrNull(average - (direction * swap) / (lots * perLot), digits),
  };
}

function priceRange(entries: readonly { price_open: number }[], digits: number): (number | null)[] {
  const prices = entries.map(({ price_open }) => price_open);
  // Without entries the minimum and maximum are infinite, which rounds to null.
  return [Math.min(...prices), Math.max(...prices)].map((price) => roundOrNull(price, digits));
}

function stopOutEstimate(
  account: AccountInfo,
  positions: readonly Position[],
  perMove: number,
  info: SymbolInfo,
  waits: boolean,
) {
  const level = account.stop_out_level;
  // `!perMove` catches 0 and NaN alike: a balanced grid has no stop-out price, and an unpriced one
  // cannot tell it.
  if (!perMove || level === undefined) return null;
  const inMoney = account.stop_out_mode === "money";
  // In percent mode the level is a share of the margin: 5000 - 1000 * 50 / 100 = 4500. In money
  // mode it is the equity itself.
  const cushion = account.equity - (inMoney ? level : (account.margin * level) / 100);
  const { symbol, digits } = info;
  const valuePerPoint = moneyPerPrice(info);
  // The orders are left empty on purpose, since the note says that the estimate leaves fills out.
  const { stop_out_price: stopOut, stop_out_move: move } = stressTest({
    ...{ symbol, positions, orders: [], account, info, valuePerPoint, marginPerLot: null },
  });
  const survives = `The account survives ${perMove > 0 ? "a move to zero" : "any rise"} on this symbol at the current margin`;
  return {
    stop_out_level: inMoney ? `${level} ${account.currency}` : `${level}%`,
    equity_cushion: round(cushion),
    adverse_move: move === null ? round(cushion / Math.abs(perMove), digits) : Math.abs(move),
    approx_price: stopOut,
    note:
      stopOut !== null
        ? "Rough estimate: assumes margin does not change, no new positions, no stop loss hit first, and other symbols stand still. get_stress_test counts the pending orders that fill on the way."
        : waits
          ? `${survives}, if no pending or conditional order fills. get_stress_test counts those that fill on the way.`
          : `${survives}.`,
  };
}

function largest(positions: readonly Position[]) {
  // `toSorted` works on a copy, so the caller's list keeps its order.
  return positions
    .toSorted((a, b) => b.volume - a.volume)
    .slice(0, LARGEST_SHOWN)
    .map((position) => {
      const { ticket, type, volume, price_open, magic } = position;
      return { ticket, type, volume, price_open, floating: round(floatingOf(position)), magic };
    });
}

function byMagic(positions: readonly Position[]) {
  // The sort is stable, so groups with equal lots stay in the order in which their magic first
  // appeared.
  return [...groupBy(positions, ({ magic }) => magic)]
    .map(([magic, members]) => ({
      magic,
      positions: members.length,
      lots: lotsOf(members),
      floating: round(sum(members, floatingOf)),
    }))
    .sort((a, b) => b.lots - a.lots);
}

function warningsOf(positions: readonly Position[], hedged: boolean, unvalued: boolean): Reason[] {
  const warnings: Reason[] = [];
  const unprotected = positions.filter(({ sl }) => sl === 0).length;
  if (hedged) warnings.push(because("hedged"));
  if (unprotected > 0) warnings.push(because("positions_without_stop", { open: unprotected, all: positions.length }));
  // The length check also guards `positions[0]`; with nothing open there is no figure to miss.
  if (unvalued && positions.length > 0)
    warnings.push(because("no_tick_value", { symbol: positions[0].symbol, what: "break-even and stop-out" }));
  return warnings;
}
