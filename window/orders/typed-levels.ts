import { fixed } from "../../core/risk/volume.ts";
import { withDecimalSign } from "../format.ts";

/** A price as a field shows it: with the reader's decimal sign, and nothing between the thousands. */
export function priceText(price: number, digits: number): string {
  return price ? withDecimalSign(price.toFixed(digits)) : "";
}

/**
 * A price as people type it, with a decimal comma or point: 0 for an empty field, none for what can't be read. "2.350"
 * for a symbol with two decimals may mean thousands, and is not guessed at.
 */
export function typedPrice(text: string, digits: number): number | undefined {
  const typed = text.trim();
  if (typed === "") return 0;
  if (/^\d{1,3}(\.\d{3})+,\d+$/.test(typed)) return Number(typed.replaceAll(".", "").replace(",", "."));
  if (/^\d{1,3}(,\d{3})+\.\d+$/.test(typed)) return Number(typed.replaceAll(",", ""));
  const [, whole, decimals = ""] = /^(\d+)(?:[.,](\d+))?$/.exec(typed) ?? [];
  if (whole === undefined || (decimals.length === 3 && digits < 3 && whole.length <= 3)) return undefined;
  return Number(`${whole}.${decimals || 0}`);
}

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
