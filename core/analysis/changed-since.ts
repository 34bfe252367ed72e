import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { PendingOrder, Position } from "../bridge/records.ts";
import { NOISE } from "./round.ts";

type Entry = Pick<Position | PendingOrder, "type" | "price_open" | "sl" | "tp">;
type Level = "price" | "sl" | "tp";

/** Whether the entry would have more to lose with its stop at `to`; 0 is no stop. */
export function loosens({ type, sl }: Pick<Entry, "type" | "sl">, to: number | undefined): boolean {
  if (to === undefined || !(sl > 0)) return false;
  return to === 0 || (type.startsWith("BUY") ? to < sl - NOISE : to > sl + NOISE);
}

/**
 * The levels that were changed since the preview in which they were `seen`. They aren't put back by a yes that was meant for
 * the older ones, so the change isn't sent. A stop may still come nearer to the price, unless somebody has given it more room
 * since, or removed it.
 */
export function changedSince(
  entry: Entry,
  { price, sl, tp }: Partial<Record<Level, number>>,
  seen: Partial<Record<Level, number>> = {},
): Level[] {
  const isNewer = (now: number, then = now, to = now) => Math.abs(now - then) > NOISE && Math.abs(now - to) > NOISE;
  // An order that moves takes its stop along.
  const moved = price === undefined ? 0 : price - entry.price_open;
  const changed: Level[] = [];
  if (isNewer(entry.price_open, seen.price, price)) changed.push("price");
  const isWidened = loosens({ type: entry.type, sl: seen.sl ?? 0 }, entry.sl);
  if (isNewer(entry.sl, seen.sl, sl) && (isWidened || loosens(entry, sl && sl - moved))) changed.push("sl");
  if (isNewer(entry.tp, seen.tp, tp)) changed.push("tp");
  return changed;
}

/**
 * On a netting account others may turn a position round, or add to it, which moves its open price. What was prepared for the
 * one that it was `before` isn't meant for another. `byPrice`: nor for one with another open price.
 */
export function remadeSince(
  before: Pick<Position, "type" | "price_open">,
  { ticket, type: now, volume, price_open }: Pick<Position, "ticket" | "type" | "volume" | "price_open">,
  byPrice: boolean,
): Reason | undefined {
  const isSame = now === before.type && !(byPrice && Math.abs(price_open - before.price_open) > NOISE);
  return isSame ? undefined : because("position_remade", { ticket, now, volume });
}
