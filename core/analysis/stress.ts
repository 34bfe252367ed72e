import { because, toAi } from "../../shared/refusals/refusals.ts";
import type { AccountInfo, PendingOrder, Position, SymbolInfo } from "../bridge/records.ts";
import { isChangedAtItsPrice, worthAt } from "./money-per-price.ts";
import { directionOf, lotsOf, netLotsOf, orderSide, referencePrice } from "./positions.ts";
import { round } from "./round.ts";
import { exact, sum } from "./sum.ts";

const NICE = [1, 1.5, 2, 2.5, 3, 4, 5, 7.5, 10];
/** Shares of the price: against the position, and in its favour. */
const DEFAULT_MOVES = [0.1, 0.05, 0.025, 0.01, -0.01, -0.025];
/** How many times the price a rise is followed. */
const HIGHEST_RISE = 1000;

const STOP_OUT_NOTE =
  "stop_out_price counts the pending orders that fill on the way; analyze_grid estimates one without them.";

const PROTECTION_NOTE =
  "Pending orders that would protect what is open may not fill, or may be stopped out before the price gets there: each scenario and stop_out_price take the worse of with and without them. What they lose at their own stop is not counted.";

const NETTING_NOTE =
  "This is a netting account, where an order that fills adds to the symbol's one position, takes lots off it or turns it round, and may replace its levels. Here each order is counted as a position of its own beside it, with its own take profit: once one has filled, the account can stand otherwise than told.";

/** From the best to the worst. */
const STATUSES = ["ok", "margin_call", "unknown", "stop_out"] as const;
type StressStatus = (typeof STATUSES)[number];

export interface StressRow {
  move: number;
  price: number;
  filled_orders: number;
  filled_lots: number;
  net_lots: number;
  floating: number;
  equity: number;
  margin: number | null;
  margin_level_pct: number | null;
  /** "unknown": orders fill whose margin nobody has told, and it may take all that is free. */
  status: StressStatus;
}

export interface StressTestResult {
  symbol: string;
  price_now: number;
  value_per_point_per_lot: number;
  margin_per_lot: number | null;
  rows: StressRow[];
  /** Null when no move within reach stops the account out. */
  stop_out_price: number | null;
  stop_out_move: number | null;
  /** An order waits nearer than it whose margin isn't known: it may come as soon as that fills. */
  stop_out_unknown: boolean;
  /** Some figure is worse without the orders that would protect what is open, and is told without them. */
  protection_left_out: boolean;
  /** On a netting account they would join what they are counted beside. */
  joins_left_out: boolean;
  notes: string[];
}

/** An order that the price fills on its way. */
export interface StressOrder
  extends Pick<PendingOrder, "ticket" | "symbol" | "type" | "volume" | "price_open" | "sl" | "tp"> {
  /** It isn't at the broker yet: it is sent once the price meets its condition. */
  isConditional?: true;
}

export interface StressInput {
  symbol: string;
  /** Of the whole account, as the orders are. */
  positions: readonly Position[];
  orders: readonly StressOrder[];
  account: AccountInfo;
  info: SymbolInfo;
  /** What a move of 1.0 in price makes on one lot. */
  valuePerPoint: number;
  /** What a further lot takes, as the terminal tells it; null where it doesn't. */
  marginPerLot: number | null;
  /** What the positions on other symbols take of the margin, where that is known. */
  marginElsewhere?: number;
  moves?: readonly number[];
  /** An order of the symbol changes its one position. */
  isNetting?: boolean;
}

/** The nearest distance that a person would name; of two as near, the smaller. */
export function niceMove(distance: number): number {
  if (!(distance > 0)) return 0;
  const magnitude = 10 ** Math.floor(Math.log10(distance));
  const off = (nice: number) => exact(Math.abs(distance / magnitude - nice));
  return round(NICE.reduce((best, nice) => (off(nice) < off(best) ? nice : best)) * magnitude, 6);
}

const adverseTo = (netLots: number): 1 | -1 => (netLots >= 0 ? -1 : 1);

export function defaultMoves(price: number, netLots: number): number[] {
  const moves = DEFAULT_MOVES.map((share) => adverseTo(netLots) * Math.sign(share) * niceMove(price * Math.abs(share)));
  return [...new Set(moves)].filter((move) => move !== 0).sort((a, b) => a - b);
}

/** Whether the price opens this order. */
export function fills({ type, price_open }: Pick<PendingOrder, "type" | "price_open">, price: number): boolean {
  if (type === "BUY_LIMIT" || type === "SELL_STOP" || type === "SELL_STOP_LIMIT") return price <= price_open;
  return (type === "SELL_LIMIT" || type === "BUY_STOP" || type === "BUY_STOP_LIMIT") && price >= price_open;
}

/** Those that a move can still close at their take profit. */
const targetedOf = (positions: readonly Position[], info: SymbolInfo) =>
  positions.filter(({ type, tp }) => {
    const direction = directionOf(type);
    return tp > 0 && (tp - referencePrice(info, direction)) * direction > 0;
  });

const sidesOf = (positions: readonly Position[]): number => new Set(positions.map(({ type }) => type)).size;

function worse(one: StressRow, other: StressRow): StressRow {
  const further = STATUSES.indexOf(other.status) - STATUSES.indexOf(one.status);
  return further > 0 || (further === 0 && other.equity < one.equity) ? other : one;
}

/**
 * What moves of one symbol would do to the account, with the orders that they would fill on their way, and all that they
 * would close at its take profit: the other side of a hedge, or of two grids, then runs alone.
 */
export function stressTest(input: StressInput): StressTestResult {
  const { symbol, account, info, valuePerPoint, marginPerLot } = input;
  const pending = input.orders.filter((order) => order.symbol === symbol);
  const mine = input.positions.filter((position) => position.symbol === symbol);
  const netLots = netLotsOf(mine);
  const profitNow = sum(mine, ({ profit }) => profit);
  const changedAtPrice = isChangedAtItsPrice(info, account);
  const now = referencePrice(info, netLots);
  const worthOf = (end: number) => (changedAtPrice && end > 0 ? now / end : 1);
  const waiting = pending.filter((order) => !fills(order, now));
  const targeted = targetedOf(mine, info);
  const isHedge = sidesOf(mine) > 1;
  const isAlone = mine.length === input.positions.length;
  const elsewhere = isAlone ? 0 : input.marginElsewhere && Math.min(account.margin, input.marginElsewhere);
  const inUse =
    elsewhere === undefined
      ? Math.min(account.margin, Math.abs(netLots) * (marginPerLot ?? 0))
      : account.margin - elsewhere;
  // An order against an open side protects it only if it fills and holds: nobody can count on that.
  const unprotected = (["BUY", "SELL"] as const)
    .filter((side) => mine.some(({ type }) => type === side))
    .map((side) => waiting.filter(({ type }) => orderSide(type) === side))
    .filter((orders) => orders.length < waiting.length);
  const scenario = (move: number) =>
    [waiting, ...unprotected].map((orders) => scenarioWith(orders, move)).reduce(worse);

  function scenarioWith(orders: readonly StressOrder[], move: number): StressRow {
    // A move that ends right on an order's price fills it.
    const price = exact(now + move);
    // What runs against the net side closes at the other side of the spread.
    const closingPrice = (lots: number) => exact(referencePrice(info, lots) + move);
    let filled_orders = 0;
    let filled_lots = 0;
    let net_lots = netLots;
    const worth = worthOf(price);
    let change = netLots * move * valuePerPoint * worth + profitNow * (worth - 1);
    let taken = 0;
    let opened = 0;
    let closedLots = 0;
    for (const order of orders) {
      if (!fills(order, price)) continue;
      const { tp, price_open, volume } = order;
      const lots = directionOf(orderSide(order.type)) * volume;
      const there = closingPrice(lots);
      const closed = tp > 0 && (there - tp) * lots >= 0;
      const end = closed ? tp : there;
      const result = lots * (end - price_open) * valuePerPoint * worthOf(end);
      change += result;
      filled_orders += 1;
      filled_lots += volume;
      if (closed) taken += result;
      else {
        net_lots += lots;
        opened += volume;
      }
    }
    const left = new Set(mine);
    for (const position of targeted) {
      const { type, volume, tp, profit, swap } = position;
      const lots = directionOf(type) * volume;
      if ((closingPrice(lots) - tp) * lots < 0) continue;
      const atTarget = (profit + lots * (tp - referencePrice(info, lots)) * valuePerPoint) * worthOf(tp);
      change += atTarget - (profit + lots * move * valuePerPoint) * worth;
      net_lots -= lots;
      closedLots += volume;
      left.delete(position);
      // What is closed takes its swap along.
      taken += atTarget + swap;
    }
    const equity = exact(account.equity + change);
    // What brokers charge for a hedge differs: what it leaves is known only once one side stands alone, at its full margin.
    const ofHedge = sidesOf([...left]) > 1 ? 0 : Math.max(0, inUse - lotsOf([...left]) * (marginPerLot ?? 0));
    const freed =
      marginPerLot === null || closedLots === 0 ? 0 : isHedge ? ofHedge : (inUse * closedLots) / lotsOf(mine);
    // Many brokers charge a hedge only for what its sides differ by, and what then runs alone takes its full margin.
    const alone = isHedge && closedLots > 0 ? (elsewhere ?? 0) + Math.abs(net_lots) * (marginPerLot ?? 0) : 0;
    // The margin of other symbols counts even where this symbol's own isn't known.
    const least = exact(Math.max(alone, account.margin - freed + opened * (marginPerLot ?? 0)));
    const levelAtMost = least > 0 ? exact((equity / least) * 100) : null;
    const known = statusOf(account, equity, levelAtMost);
    const isUnknown = marginPerLot === null && opened > 0;
    const margin = isUnknown || (marginPerLot === null && account.margin === 0) ? null : least;
    const level = isUnknown ? null : levelAtMost;
    const status = isUnknown && known !== "stop_out" && account.stop_out_mode !== "money" ? "unknown" : known;
    const floating = account.profit + change - taken;
    return {
      move,
      price,
      filled_orders,
      filled_lots,
      net_lots,
      floating,
      equity,
      margin,
      margin_level_pct: level,
      status,
    };
  }

  /**
   * The first price that way at which the broker would close, in whole points from now. Between the prices at which an
   * order fills or a target is met, the equity only rises or only falls.
   */
  function firstStopOut(direction: 1 | -1): StressRow | undefined {
    const points = 10 ** info.digits;
    const after = (count: number) => scenario((direction * count) / points);
    const countTo = (price: number) => Math.ceil(exact((price - now) * direction * points));
    const metAt = ({ type, tp }: Pick<StressOrder | Position, "type" | "tp">) =>
      tp + now - referencePrice(info, directionOf(orderSide(type)));
    const turns = [...waiting.map(({ price_open }) => price_open), ...[...waiting, ...targeted].map(metAt)];
    const last = direction === 1 ? countTo(now * HIGHEST_RISE) : countTo(0) - 1;
    const ends = turns.map(countTo).filter((count) => count > 0 && count < last);
    let safe = -1;
    for (const end of [0, ...ends.sort((a, b) => a - b), last]) {
      if (after(end).status !== "stop_out") {
        safe = end;
        continue;
      }
      let out = end;
      while (out - safe > 1) {
        const middle = Math.floor((safe + out) / 2);
        if (after(middle).status === "stop_out") out = middle;
        else safe = middle;
      }
      return rounded(after(out), info.digits);
    }
    return undefined;
  }

  const adverse = adverseTo(netLots);
  // What runs against the positions may fill orders, or leave one side of a hedge alone, in either direction.
  const canOpenUp = waiting.length > 0 || (targeted.length > 0 && isHedge);
  const found = [
    (netLots !== 0 || canOpenUp) && firstStopOut(adverse),
    canOpenUp && firstStopOut(adverse === 1 ? -1 : 1),
  ];
  const [stopOut] = found.filter((row) => !!row).sort((a, b) => Math.abs(a.move) - Math.abs(b.move));
  const reach = Math.abs(stopOut?.move ?? Number.POSITIVE_INFINITY);
  const isUntold = marginPerLot === null && account.stop_out_mode !== "money";
  const moves = input.moves?.length ? input.moves : defaultMoves(now, netLots);
  const rows = moves.map((move) => rounded(scenario(move), info.digits));
  const joins_left_out = input.isNetting === true && waiting.length > 0 && mine.length + waiting.length > 1;
  const isWithoutSome = ({ price, filled_orders }: StressRow) =>
    waiting.filter((order) => fills(order, price)).length > filled_orders;
  const protection_left_out = [...rows, ...(stopOut ? [stopOut] : [])].some(isWithoutSome);
  return {
    symbol,
    price_now: now,
    value_per_point_per_lot: round(valuePerPoint),
    margin_per_lot: marginPerLot === null ? null : round(marginPerLot),
    rows,
    stop_out_price: stopOut?.price ?? null,
    stop_out_move: stopOut?.move ?? null,
    stop_out_unknown: isUntold && waiting.some(({ price_open }) => Math.abs(price_open - now) <= reach),
    protection_left_out,
    joins_left_out,
    notes: [
      ...notesOf(input, pending, targeted.length),
      ...(joins_left_out ? [NETTING_NOTE] : []),
      ...(protection_left_out ? [PROTECTION_NOTE] : []),
      ...(stopOut ? [STOP_OUT_NOTE] : []),
    ],
  };
}

function statusOf(account: AccountInfo, equity: number, marginLevel: number | null): StressStatus {
  const measure = account.stop_out_mode === "money" ? equity : marginLevel;
  if (measure === null) return equity <= 0 ? "stop_out" : "ok";
  if (measure <= (account.stop_out_level ?? 0)) return "stop_out";
  return account.margin_call_level !== undefined && measure <= account.margin_call_level ? "margin_call" : "ok";
}

function rounded(row: StressRow, digits: number): StressRow {
  return {
    ...row,
    move: round(row.move, digits),
    price: round(row.price, digits),
    filled_lots: exact(row.filled_lots),
    net_lots: exact(row.net_lots),
    floating: round(row.floating),
    equity: round(row.equity),
    margin: row.margin && round(row.margin),
    margin_level_pct: row.margin_level_pct && round(row.margin_level_pct),
  };
}

function notesOf(
  { symbol, positions, account, info, valuePerPoint, marginPerLot }: StressInput,
  orders: readonly StressOrder[],
  targeted: number,
): string[] {
  const notes: string[] = [];
  if (!(valuePerPoint > 0)) notes.push(toAi(because("no_tick_value", { symbol, what: "what a move costs" })));
  if (marginPerLot === null && (account.margin > 0 || orders.length > 0)) {
    notes.push(
      `The margin per lot of ${symbol} is not known: stop-out uses the margin in use now. Orders that fill would add to it, so stop-out can come earlier, and where some have filled, nobody knows the margin level.`,
    );
  } else if (!marginPerLot && !(account.margin > 0)) {
    notes.push(
      positions.length > 0
        ? "The account reports 0 margin used (e.g. unlimited leverage on small Exness accounts), so margin level cannot be computed and stop-out is taken as equity reaching zero. If the broker raises margin (weekends, news), stop-out can come much earlier."
        : "No margin in use: margin level cannot be estimated.",
    );
  }
  const hasStop = (one: Pick<Position, "symbol" | "sl">) => one.symbol === symbol && one.sl > 0;
  const atStop = ({ sl, price_open, volume }: Pick<Position, "sl" | "price_open" | "volume">, side: "BUY" | "SELL") =>
    directionOf(side) * (sl - price_open) * volume * valuePerPoint * worthAt(sl, info, account.currency);
  const stopped = positions.filter(hasStop);
  const ordersStopped = orders.filter(hasStop);
  if (stopped.length > 0 || ordersStopped.length > 0) {
    const result = round(sum(stopped, (position) => atStop(position, position.type) + position.swap));
    const ofOrders = round(sum(ordersStopped, (order) => atStop(order, orderSide(order.type))));
    const told = [
      "Stop losses are not applied: positions are held past them.",
      stopped.length > 0 &&
        `${stopped.length} position(s) on ${symbol} have one, and would close there with ${result} together.`,
      ordersStopped.length > 0 &&
        `${ordersStopped.length} order(s) on ${symbol} that wait have one, and once filled would close there with ${ofOrders} together.`,
    ];
    notes.push(told.filter(Boolean).join(" "));
  }
  const conditional = orders.filter(({ isConditional }) => isConditional).length;
  const pending = orders.length - conditional;
  if (pending > 0) {
    notes.push(`${pending} pending order(s) on ${symbol} are filled in the scenarios when the price reaches them.`);
  }
  if (conditional > 0) {
    notes.push(
      `${conditional} conditional order(s) on ${symbol} are sent and filled in the scenarios when the price reaches them.`,
    );
  }
  if (targeted > 0) {
    notes.push(
      `${targeted} position(s) on ${symbol} are closed in the scenarios when the price reaches their take profit, or their grid its total target.`,
    );
  }
  return [...notes, "Other symbols are assumed to stand still; swap and spread widening are ignored."];
}
