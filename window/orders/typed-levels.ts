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
interface TypedLevel {
  text: string;
  /** The level over which it was typed: it may be moved in MT5 meanwhile. */
  before: number;
}
export type TypedLevels = Partial<Record<LevelName, TypedLevel>>;

/**
 * What the person has changed. A level that wasn't touched is never among it: a stop that has trailed since the form
 * was opened must not be put back.
 */
export function levelChanges(now: Levels, typed: TypedLevels, digits: number) {
  const changes: LevelChanges = {};
  /** Of what is changed, as its user found it. */
  const before: LevelChanges = {};
  const unreadable: LevelName[] = [];
  for (const [name, level] of Object.entries(typed) as [LevelName, TypedLevel][]) {
    const exact = typedPrice(level.text, digits);
    const value = fixed(exact ?? 0, digits);
    // Without a price there is no order; without a stop loss there is, but rounding must not take it away.
    if (exact === undefined || (value === 0 && (name === "price" || exact > 0))) unreadable.push(name);
    else if (value !== fixed(now[name] ?? 0, digits)) {
      changes[name] = value;
      before[name] = level.before;
    }
  }
  return { changes, before, unreadable };
}
