import { fixed } from "../../core/risk/volume.ts";
import { typedPrice } from "../base/typed-price.ts";

/** Of a position or an order; 0 where none is set. Only an order has a price that can be moved. */
export interface Levels {
  price?: number;
  sl: number;
  tp: number;
}
export type LevelName = keyof Levels;
export type LevelChanges = Partial<Levels>;
export type TypedLevels = Partial<Record<LevelName, string>>;

/**
 * What the person has changed. A level that wasn't touched is never among it: a stop that has trailed since the form
 * was opened must not be put back.
 */
export function levelChanges(now: Levels, typed: TypedLevels, digits: number) {
  const changes: LevelChanges = {};
  const unreadable: LevelName[] = [];
  for (const [name, text] of Object.entries(typed) as [LevelName, string][]) {
    const exact = typedPrice(text, digits);
    const value = fixed(exact ?? 0, digits);
    // Without a price there is no order; without a stop loss there is, but rounding must not take it away.
    if (exact === undefined || (value === 0 && (name === "price" || exact > 0))) unreadable.push(name);
    else if (value !== fixed(now[name] ?? 0, digits)) changes[name] = value;
  }
  return { changes, unreadable };
}
