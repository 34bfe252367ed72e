import { decimalsOf, withDecimalSign } from "../../base/format.ts";
import { typedMinutes } from "../../base/numbers.ts";
import type { OrderDraft } from "../../base/order-draft.ts";
import { routeFromHash } from "../../base/routes.ts";
import { lotDigits, typedLot, type VolumeRules } from "../../base/typed-lot.ts";
import { priceText, typedPrice } from "../../base/typed-price.ts";
import { ORDER_TYPES, type OrderKind, orderTypeOf } from "./order-types.ts";

export type OrderField = "lot" | "price" | "limitPrice" | "sl" | "tp" | "expiry";

/** The single order as it stands in the fields. */
export interface TypedOrder extends Record<OrderField, string> {
  symbol: string;
  kind: OrderKind;
  /** Its lot was typed or came with a draft. Until then it is the least that the symbol allows. */
  hasLot?: true;
  /** The price was typed, or a preview asked for: what is wrong with it may be said. */
  touched: boolean;
  /** Where it was refused for want of a stop loss: sending it leads back there. */
  refusedAt?: string;
  /** What stood half-typed in the form then: it comes back once this one was sent. */
  before?: TypedOrder;
  insteadOf?: OrderDraft["insteadOf"];
  noLot?: OrderDraft["noLot"];
  changer?: OrderDraft["changer"];
  /** Which levels were taken from the chart, for the entry that is still to come. */
  taken?: { sl?: true; tp?: true };
}

/** For a symbol whose digits aren't known, and for what isn't a price. */
export const ANY_DIGITS = 8;

export const figureField = (value: number | undefined): string =>
  value ? priceText(value, decimalsOf(Number(value.toFixed(ANY_DIGITS)))) : "";

export const lotField = (lot: number): string => (lot ? withDecimalSign(lotDigits(lot)) : "");

const FIRST_LOT = 0.01;

export const firstOrder = (): TypedOrder => ({
  symbol: "XAUUSD",
  kind: "market_buy",
  lot: lotField(FIRST_LOT),
  price: "",
  limitPrice: "",
  sl: "",
  tp: "",
  expiry: "",
  touched: false,
});

/**
 * Every price was the other symbol's: a stop for gold below an order for bitcoin would protect nothing. So was the lot:
 * 12 shares would become 12 lots of a currency. Nor may the broker remove an order at an end that was meant for another.
 */
export const withSymbol = (order: TypedOrder, symbol: string): TypedOrder =>
  symbol === order.symbol ? order : { ...firstOrder(), symbol, kind: order.kind };

export const withLot = (order: TypedOrder, lot: string): TypedOrder => ({ ...order, lot, hasLot: true });

/** A lot that was worked out for a risk is so no longer once it, its stop loss or its price is another. */
const withoutRisk = ({ insteadOf, ...order }: TypedOrder): TypedOrder => ({
  ...order,
  noLot: undefined,
  insteadOf: insteadOf && { price: insteadOf.price, risk: 0 },
});

/** What was typed or chosen, laid over the order. */
export function withFields(order: TypedOrder, fields: Partial<TypedOrder>): TypedOrder {
  const isNew = (name: keyof TypedOrder) => name in fields && fields[name] !== order[name];
  const changed = { ...order, ...fields };
  if (isNew("kind")) return { ...changed, insteadOf: undefined, noLot: undefined };
  const risked = isNew("lot") || isNew("sl") || isNew("price") ? withoutRisk(changed) : changed;
  return fields.lot === undefined ? risked : withLot(risked, fields.lot);
}

/** The order as its fields show it, with the least lot of its symbol where none was given. */
export const withLeastLot = (order: TypedOrder, least = 0): TypedOrder =>
  order.hasLot || !(least > FIRST_LOT) ? order : { ...order, lot: lotField(least) };

const isBegun = ({ hasLot, price, sl, tp }: TypedOrder) => Boolean(hasLot || price || sl || tp);

const isOrderForm = (hash: string | undefined) => hash !== undefined && routeFromHash(hash) === "order";

/**
 * An entry begins another order: nothing of the one before belongs to it, and least of all its lot. Only the levels that
 * were taken from the chart for it do, unless it brings its own.
 */
export function withDraft(order: TypedOrder, draft: OrderDraft): TypedOrder {
  const { side, type, price, sl, tp, volume, refusedAt, insteadOf, noLot, changer } = draft;
  const begun = withSymbol(order, draft.symbol ?? order.symbol);
  if (draft.grid) return begun;
  if (!side && !type) {
    const taken = { ...begun.taken, ...(sl && { sl: true as const }), ...(tp && { tp: true as const }) };
    const levels = {
      ...(sl && { sl: figureField(sl) }),
      ...(tp && { tp: figureField(tp) }),
      ...(changer && { changer }),
    };
    return { ...withFields(begun, levels), taken };
  }
  // On the wrong side of this entry they stay as well: the preview says so, and an empty stop would say nothing.
  const taken = sl || tp || refusedAt ? undefined : begun.taken;
  // Refused in this form itself, it is the order that stands here, and still came from where it came from.
  const left = order.refusedAt ? order.before : isBegun(order) ? order : undefined;
  const before = refusedAt && left && { before: left };
  const base = isOrderForm(refusedAt) ? begun : { ...firstOrder(), symbol: begun.symbol, refusedAt, ...before };
  return {
    ...(volume === undefined ? base : withLot(base, lotField(volume))),
    kind: orderTypeOf(side ?? "BUY", type ?? "market"),
    price: figureField(price),
    sl: taken?.sl ? begun.sl : figureField(sl),
    tp: taken?.tp ? begun.tp : figureField(tp),
    insteadOf,
    noLot,
    changer: changer ?? (taken ? begun : base).changer,
    taken,
  };
}

/**
 * The figures of the fields that the order's kind has, 0 for the others and the empty ones. What can't be read is named
 * and holds the order back: a mistyped stop loss must never become an order without one.
 */
export function readOrder(order: TypedOrder, digits: number, rules: VolumeRules | undefined) {
  const { type } = ORDER_TYPES[order.kind];
  const unreadable: OrderField[] = [];
  const read = (field: OrderField, decimals: number, counts = true) => {
    const value = counts ? typedPrice(order[field], decimals) : 0;
    if (value === undefined) unreadable.push(field);
    return value ?? 0;
  };
  const lot = typedLot(order.lot, rules);
  if (Number.isNaN(lot)) unreadable.push("lot");
  const expiry = type === "market" ? 0 : typedMinutes(order.expiry);
  if (Number.isNaN(expiry)) unreadable.push("expiry");
  return {
    lot: lot || 0,
    price: read("price", digits, type !== "market"),
    limitPrice: read("limitPrice", digits, type === "stop_limit"),
    sl: read("sl", digits),
    tp: read("tp", digits),
    expiry: expiry || 0,
    unreadable,
  };
}

export type OrderFigures = ReturnType<typeof readOrder>;

/** The field of the price at which the order enters; none for one at the market. The trigger of a stop-limit order isn't it. */
export function entryField(kind: OrderKind): "price" | "limitPrice" | undefined {
  const { type } = ORDER_TYPES[kind];
  if (type === "market") return undefined;
  return type === "stop_limit" ? "limitPrice" : "price";
}

export function previewArgs({ symbol, kind }: TypedOrder, figures: OrderFigures) {
  const { side, type } = ORDER_TYPES[kind];
  return {
    symbol,
    side,
    type,
    volume: figures.lot,
    price: figures.price || undefined,
    limit_price: figures.limitPrice || undefined,
    expires_in_minutes: figures.expiry || undefined,
    sl: figures.sl || undefined,
    tp: figures.tp || undefined,
  };
}
