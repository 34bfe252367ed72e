import { groupBy } from "../../../core/analysis/group-by.ts";
import { type MoneyFacts, moneyPerPriceAt } from "../../../core/analysis/money-per-price.ts";
import { filledInto, gainAt, heldOnArrival } from "../../../core/analysis/netted.ts";
import { orNaN } from "../../../core/analysis/round.ts";
import { exact, sum } from "../../../core/analysis/sum.ts";
import type { SymbolInfo } from "../../../core/bridge/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import { roundTo } from "../../base/chart/view/numbers.ts";
import { formatNumber, formatSigned, lotText } from "../../base/format.ts";
import {
  canManage,
  type ListedOrder,
  type ListedPosition,
  type OwnershipLimits,
} from "../../closing/position-rules.ts";
import type { RunningGrid } from "../../grids/running-grid.ts";
import { atPrice } from "../trade-lines/arrange.ts";
import { nameLevels } from "../trade-lines/group-lines.ts";
import type { Reached, TradeLine } from "../trade-lines/trade-line.ts";

/** A line that was dropped at another price, while the slip asks about it. */
export interface HeldLine {
  line: TradeLine;
  price: number;
}

/** Of the whole account. */
export interface AccountTrades {
  positions: readonly ListedPosition[] | undefined;
  pending: readonly ListedOrder[] | undefined;
  /** Those that run. */
  grids: readonly RunningGrid[];
  currency?: string;
  plUnit?: "money" | "pips" | "percent";
  balance?: number;
}

export interface TradeLineInputs extends AccountTrades {
  /** Only trades of exactly this symbol get lines. */
  brokerSymbol: string | undefined;
  limits?: OwnershipLimits;
  info?: (MoneyFacts & Pick<SymbolInfo, "point" | "ask">) | null;
  digits: number;
  held?: HeldLine;
}

interface LineInputs extends TradeLineInputs {
  /** By owner. */
  kins: ReadonlyMap<string, Kin>;
}

interface Kin {
  id: number;
  /** The type of its orders, if all of them wait. */
  waits?: string;
}

/** What positions and pending orders have in common. */
interface Trade {
  owner: string;
  own: boolean;
  entry: number;
  volume: number;
  /** What it comes to at one of its levels. */
  reachedAt(price: number, kind: "sl" | "tp"): Reached;
  sl: number;
  tp: number;
  ticket: number;
  type: string;
  autoStop?: boolean;
  /** Its levels hold only until an order that waits has filled. */
  passing?: boolean;
  /** The type of an order that waits. */
  waits?: string;
}

const POINTS_A_PIP = 10;

/** Zero gets a plus too. */
const plusOrMinus = (value: number, decimals = 2) => (value >= 0 ? "+" : "") + formatNumber(value + 0, decimals);

/** Colours the end of a label. */
const toned = (text: string | undefined, gain = 0): Pick<TradeLine, "pl"> =>
  text && gain ? { pl: { chars: text.length, tone: gain > 0 ? "up" : "down" } } : {};

function positionResult(position: ListedPosition, { plUnit, info, balance = 0 }: TradeLineInputs): string {
  const { type, price_open, price_current } = position;
  const profit = orNaN(position.profit);
  if (plUnit === "pips" && info?.point) {
    const move = (price_current - price_open) * (type === "BUY" ? 1 : -1);
    return `${plusOrMinus(move / (POINTS_A_PIP * info.point), 1)} pips`;
  }
  return plUnit === "percent" && balance > 0 ? `${plusOrMinus((100 * profit) / balance)}%` : plusOrMinus(profit);
}

interface LevelResult {
  text: string;
  gain: number;
}

function levelResult(price: number, { gain, volume, swap }: Reached, inputs: TradeLineInputs): LevelResult | undefined {
  const { plUnit, info, balance = 0, currency = "" } = inputs;
  if (Number.isNaN(gain)) return undefined;
  if (plUnit === "pips" && info?.point) {
    return { text: `${formatSigned(gain / (POINTS_A_PIP * info.point), 1)} pips`, gain };
  }
  if (!info?.tick_value || !info.tick_size) return undefined;
  const money = roundTo(gain * moneyPerPriceAt(price, info, currency, volume) + swap, 2);
  const isPercent = plUnit === "percent" && balance > 0;
  const text = isPercent ? `${formatSigned((100 * money) / balance)}%` : `${formatSigned(money)} ${currency}`.trim();
  return { text, gain: money };
}

/** Whose a line is. The rest of an order that was filled in part waits on under the ticket of its position. */
const ownerOf = ({ ticket, type }: { ticket: number; type: string }) => (type.includes("_") ? "o" : "p") + ticket;

const isStopLimit = ({ type }: { type: string }) => type.endsWith("STOP_LIMIT");

/** A stop-limit order fills at its second price. Where that isn't known, neither is what its levels bring. */
function filledOf(order: ListedOrder, { pending = [] }: AccountTrades) {
  const price_open = isStopLimit(order) ? (order.limit_price ?? Number.NaN) : order.price_open;
  return filledInto({ ...order, price_open }, heldOnArrival(order, order.changes_position, pending));
}

/** The price fills stop orders on its way to their target, and limit orders only where it turns before. */
const stillWaitsAt = (kind: "sl" | "tp", type: string) => kind === "tp" && type.endsWith("_LIMIT");

/**
 * The trades whose levels may share a label: those of a grid, filled and waiting; outside of grids the positions of a
 * side, and the waiting orders of a type.
 */
function kinsOf({ positions = [], pending = [], grids, brokerSymbol }: TradeLineInputs) {
  // The results of orders that change one position can't be added up.
  const isNetted = pending.some((order) => order.symbol === brokerSymbol && "changes_position" in order);
  const ofGrids = isNetted ? [] : grids.map((grid) => [...grid.positions, ...grid.orders]);
  const inGrids = new Set(ofGrids.flat().map(ownerOf));
  const loose = [...positions, ...pending].filter((one) => one.symbol === brokerSymbol && !inGrids.has(ownerOf(one)));
  const kinOf = (one: ListedPosition | ListedOrder) => ("changes_position" in one ? ownerOf(one) : one.type);
  return [...ofGrids, ...groupBy(loose, kinOf).values()];
}

const typeText = (type: string) => type.replaceAll("_", " ");

function waitingType([first, ...others]: readonly { type: string }[]): string | undefined {
  const isOne = first.type.includes("_") && others.every(({ type }) => type === first.type);
  return isOne ? typeText(first.type) : undefined;
}

/** What trades come to together; the way that the price has gone is their average. */
function joined(levels: readonly Reached[]): Reached {
  const volume = sum(levels, (one) => one.volume);
  const gain = exact(sum(levels, (one) => one.gain * one.volume) / volume);
  return { gain, volume, swap: sum(levels, ({ swap }) => swap) };
}

const ticketText = ({ ticket }: Trade) => t("tiket #{ticket}", { ticket });

/** A level that isn't set stands at the entry, to be dragged out of it. */
function levelLine(trade: Trade, kind: "sl" | "tp", inputs: LineInputs): TradeLine {
  const { owner, own, entry, type } = trade;
  const name = kind.toUpperCase();
  const stillWaits = stillWaitsAt(kind, type);
  const reachedAt = (price: number) => ({ ...trade.reachedAt(price, kind), stillWaits });
  const note = (price: number) =>
    [formatNumber(price, inputs.digits), levelResult(price, reachedAt(price), inputs)?.text].filter(Boolean).join(", ");
  const line = { id: `${owner}:${kind}`, owner, own, kind, name, note, drag: own };
  const price = trade[kind];
  if (!(price > 0)) return { ...line, price: entry, label: name };
  const kin = inputs.kins.get(owner);
  const labelFor = (all: readonly Reached[]) => {
    // What still waits then brings nothing there, and counts only while nothing else has this level.
    const ended = all.filter((one) => !one.stillWaits);
    const levels = ended.length > 0 ? ended : all;
    const result = levelResult(price, levels.length > 1 ? joined(levels) : levels[0], inputs);
    // Without its type the level of a waiting order would seem to be a position's.
    const whose = [levels.length > 1 ? `${name} ×${levels.length}` : name, all.length > 1 ? kin?.waits : trade.waits];
    const label = [whose, result?.text].flat().filter(Boolean).join(" ");
    return { label, ...toned(result?.text, result?.gain) };
  };
  const reached = reachedAt(price);
  const tip = [
    ticketText(trade),
    kind === "sl" && trade.autoStop && t("stop otomatis"),
    trade.passing && t("hanya sampai order yang menunggu terisi"),
  ]
    .filter(Boolean)
    .join(", ");
  return { ...line, price, tip, kin: kin?.id, reached, labelFor, label: name };
}

type Head = Omit<TradeLine, "price">;

function linesOf(trade: Trade, head: Head, inputs: LineInputs): TradeLine[] {
  const { owner, own, entry, volume } = trade;
  const levels = (set: boolean) =>
    (["sl", "tp"] as const).filter((kind) => trade[kind] > 0 === set).map((kind) => levelLine(trade, kind, inputs));
  const tip = ticketText(trade);
  return [{ ...head, owner, own, volume, tip, price: entry, add: own ? levels(false) : undefined }, ...levels(true)];
}

function tradeOf(
  row: ListedPosition | ListedOrder,
  open: Parameters<typeof gainAt>[0] & Pick<Reached, "volume" | "swap">,
  { limits, info }: TradeLineInputs,
): Trade {
  const { ticket, type, price_open: entry, volume, sl, tp } = row;
  return {
    ...{ owner: ownerOf(row), own: canManage(row, limits) },
    ...{ entry, volume, sl, tp, ticket, type },
    reachedAt: (price, kind) => ({ gain: gainAt(open, kind, price, info), volume: open.volume, swap: open.swap }),
  };
}

function positionLines(position: ListedPosition, inputs: LineInputs): TradeLine[] {
  const { type, volume, profit } = position;
  const open = { ...position, swap: position.countedSwap ?? 0 };
  const trade = {
    ...tradeOf(position, open, inputs),
    autoStop: position.auto_stop,
    passing: !!position.levels_to_be_replaced,
  };
  const result = positionResult(position, inputs);
  const label = `${type} ${lotText(volume)} lot, ${result}`;
  return linesOf(trade, { id: trade.owner, kind: "entry", type, profit, label, ...toned(result, profit) }, inputs);
}

function orderLines(order: ListedOrder, inputs: LineInputs): TradeLine[] {
  const type = typeText(order.type);
  const trade = { ...tradeOf(order, filledOf(order, inputs), inputs), waits: type };
  // A stop-limit order has two prices, and its line shows only one.
  const drag = trade.own && !isStopLimit(order);
  const limit = order.limit_price ? `, limit ${formatNumber(order.limit_price, inputs.digits)}` : "";
  const label = `${type} ${lotText(order.volume)} lot${limit}`;
  return linesOf(trade, { id: `${trade.owner}:price`, kind: "pending", type, label, drag }, inputs);
}

function averageLine(side: "BUY" | "SELL", all: readonly ListedPosition[], inputs: TradeLineInputs): TradeLine[] {
  const positions = all.filter(({ type }) => type === side);
  const volume = sum(positions, (one) => one.volume);
  if (positions.length < 2 || !(volume > 0)) return [];
  const profit = roundTo(
    sum(positions, (one) => orNaN(one.profit)),
    2,
  );
  const price_open = sum(positions, (one) => one.price_open * one.volume) / volume;
  const price = roundTo(price_open, inputs.digits);
  const pl = positionResult({ ...positions[0], price_open, profit }, inputs);
  const figures = { side, n: positions.length, lot: lotText(volume), pl };
  const label = t("Rata-rata {side} · {n} posisi · {lot} lot · {pl}", figures);
  return [{ id: `avg:${side}`, kind: "avg", type: side, volume, profit, price, label, ...toned(pl, profit) }];
}

function withHeld(lines: TradeLine[], { line, price }: HeldLine, digits: number): TradeLine[] {
  const held = { ...atPrice(line, price, digits, true), add: undefined };
  const at = lines.findIndex(({ id }) => id === line.id);
  return at < 0 ? [...lines, held] : lines.with(at, held);
}

/** The lines of one symbol's positions and pending orders, their levels, and each side's average. */
export function tradeLines(given: TradeLineInputs): TradeLine[] {
  const kins = kinsOf(given);
  const inputs = {
    ...given,
    kins: new Map(
      kins.flatMap((members, id) => {
        const kin = { id, waits: waitingType(members) };
        return members.map((one) => [ownerOf(one), kin] as const);
      }),
    ),
  };
  const { brokerSymbol, digits, held } = inputs;
  const here = <Row extends { symbol: string }>(rows: readonly Row[] = []) =>
    rows.filter(({ symbol }) => symbol === brokerSymbol);
  const positions = here(inputs.positions);
  const lines = [
    ...positions.flatMap((position) => positionLines(position, inputs)),
    ...here(inputs.pending).flatMap((order) => orderLines(order, inputs)),
    ...averageLine("BUY", positions, inputs),
    ...averageLine("SELL", positions, inputs),
  ];
  return nameLevels(held ? withHeld(lines, held, digits) : lines);
}
