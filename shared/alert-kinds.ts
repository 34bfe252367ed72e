import { type Phrase, t } from "./i18n/t.ts";
import { money, number } from "./refusals/wording.ts";

/** What an alert that the expert keeps waits for, followed by its threshold. */
const ALERT_KINDS = {
  price_above: "harga naik ke atas",
  price_below: "harga turun ke bawah",
  margin_level_below: "margin level di bawah",
  floating_below: "floating di bawah",
  equity_below: "equity di bawah",
} as const satisfies Record<string, Phrase>;

/** Whether the expert would fire the alert within a second, for good. Without a position the margin level is 0. */
export function isAlreadyTrue(kind: keyof typeof ALERT_KINDS, current: number, threshold: number): boolean {
  if (kind === "price_above") return current >= threshold;
  return kind === "margin_level_below" ? current > 0 && current < threshold : current <= threshold;
}

/** Whether its threshold is an amount in the account's currency. */
export const isMoneyKind = (kind: unknown): boolean => kind === "floating_below" || kind === "equity_below";

/** An account that is worth so many times more hardly comes down to that: the amount was meant in another currency. */
const FAR_ABOVE = 10;
/** How many times the price, or what part of it, a level may be before it seems to be meant for another symbol. */
const FARTHEST = 2;
/** What part of the price a move may be before it seems to be given in pips. */
const LARGEST_MOVE = 0.1;

/** Whether the account would have lost nearly all before its equity or its floating result, now `current`, came to that. */
export const isFarAmount = (threshold: number, current: number, equity: number): boolean =>
  (equity + threshold - current) * FAR_ABOVE < equity;

export const isFarLevel = (level: number, price: number): boolean =>
  level > price * FARTHEST || level * FARTHEST < price;

export const isFarMove = (distance: number, price: number): boolean => distance > price * LARGEST_MOVE;

/** Of the desktop notices about what an expert's alert has rung for: the window's alert whose copy that is has one, too. */
export const eaAlertTag = (account: string, id: number): string => `ea alert ${id} ${account}`;

/** None for a kind that only a newer expert knows. */
export const alertKindPhrase = (kind: unknown): Phrase | undefined =>
  typeof kind === "string" && Object.hasOwn(ALERT_KINDS, kind)
    ? ALERT_KINDS[kind as keyof typeof ALERT_KINDS]
    : undefined;

/** While it waits: in English, that the price rose would say that it has fired. */
const WAITING: Record<string, Phrase> = { price_above: "Harga naik ke atas", price_below: "Harga turun ke bawah" };

export interface EaAlertWords {
  symbol?: string;
  kind: string;
  threshold: number;
  /** The account's. */
  currency?: string;
  /** What the threshold is in dollars, where that is another currency. */
  usd?: number;
}

/** An alert that the expert keeps, as it was set. */
export function eaAlertText({ symbol, kind, threshold, currency, usd }: EaAlertWords): string {
  const phrase = WAITING[kind] ?? alertKindPhrase(kind);
  const value = isMoneyKind(kind)
    ? [money(threshold), currency, usd !== undefined && `(≈ ${money(usd)} USD)`]
    : [number(threshold)];
  return [symbol, phrase ? t(phrase).toLowerCase() : kind, ...value].filter(Boolean).join(" ");
}
