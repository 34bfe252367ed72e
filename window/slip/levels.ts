import { t } from "../../shared/i18n/t.ts";
import { decimalsOf, formatNumber } from "../base/format.ts";
import { digitsOf } from "../base/price-digits.ts";
import type { Level, SlipPreview } from "./preview.ts";

const PRICE_FIELDS = [
  "entry_price",
  "bid",
  "ask",
  "sl",
  "tp",
  "price",
  "opened_at",
  "price_now",
  "trigger_price",
  "new_sl",
  "new_tp",
] as const;

const sidesOf = (level: Level): unknown[] => (level && typeof level === "object" ? [level.from, level.to] : [level]);
const isPrice = (value: unknown): value is number => Number.isFinite(value) && (value as number) > 0;

/** Those of its symbol, or as many as the most exact price of the preview has. Netting makes prices of their own, with any number. */
export function slipDigits(preview: SlipPreview | undefined, ofSymbol = digitsOf(preview?.about.symbol)): number {
  if (ofSymbol !== undefined) return ofSymbol;
  const { legs = [], break_even, trailing } = preview ?? {};
  const ofRules = [break_even, trailing].flatMap((rule) => (rule && rule !== "off" ? Object.values(rule) : []));
  const ofLegs = legs.flatMap(({ price, sl, tp }) => [price, sl, tp]);
  const prices = [...PRICE_FIELDS.flatMap((field) => sidesOf(preview?.[field])), ...ofRules, ...ofLegs].filter(isPrice);
  return Math.min(8, Math.max(2, ...prices.map(decimalsOf)));
}

/** A price, stop loss or take profit, and what it changes to. */
export function levelChangeText(level: Level, digits: number): string {
  const shown = (value: unknown) => (isPrice(value) ? formatNumber(value, digits) : t("Tidak dipasang"));
  const [from, to = from] = sidesOf(level);
  if (isPrice(from) && to === 0) return t("{from} dihapus", { from: shown(from) });
  return from === to ? shown(from) : t("{from} menjadi {to}", { from: shown(from), to: shown(to) });
}
