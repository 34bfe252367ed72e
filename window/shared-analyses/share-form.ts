/*
 * Turns a broker's symbol into a plain pair name, and the texts of the share form into a request
 * with its verdicts. A request is built even when something stands in its way, so a caller has to
 * look at levelProblem and titleValid before posting it.
 */
import type { SharedAnalysis, ShareRequest } from "../../shared/analyses.ts";
import { t } from "../../shared/i18n/t.ts";
import { typedPrice, unreadableFigure } from "../base/typed-price.ts";
import { rewardToRisk } from "./outcome.ts";

const CURRENCY =
  "USD|EUR|GBP|JPY|AUD|NZD|CAD|CHF|SGD|HKD|CNH|SEK|NOK|DKK|PLN|MXN|ZAR|TRY|XAU|XAG|XPT|XPD|BTC|ETH|LTC|XRP|IDR";
/**
 * Anchored at the start only, so whatever follows the two codes is dropped: "EURUSDC" gives
 * "EURUSD".
 */
const CURRENCY_PAIR = new RegExp(`^(?:${CURRENCY}){2}`);

/** A broker's symbol without its suffix, as readers at other brokers know it. */
export function pairKey(symbol: string): string {
  const plain = /[A-Za-z0-9]+/.exec(symbol)?.[0] ?? "";
  // A lower-case tail goes only if a capital comes before it: "XAUUSDm" becomes "XAUUSD", while
  // "eurusd" is kept whole and raised to "EURUSD".
  const pair = (/^(.*?[A-Z].*?)[a-z]+$/.exec(plain)?.[1] ?? plain).toUpperCase();
  return CURRENCY_PAIR.exec(pair)?.[0] ?? pair;
}

/**
 * Levels come all together or not at all, and 0 counts as left out. An incomplete set is reported
 * before the direction is looked at.
 */
function checkAnalysisLevels(
  direction: SharedAnalysis["direction"],
  entry?: number,
  sl?: number,
  tp?: number,
): string | undefined {
  if (!entry && !sl && !tp) return undefined;
  if (!entry || !sl || !tp) return t("Isi entry, stop loss, dan take profit sekaligus, atau kosongkan ketiganya.");
  if (direction === "NONE")
    return t("Analisa tanpa arah tidak memakai level. Pilih Buy atau Sell, atau kosongkan level.");
  // Both comparisons are strict: for a Buy at 1.10, a stop at 1.09 and a target at 1.12 pass, but
  // a stop at 1.10 doesn't.
  if (direction === "BUY")
    return sl < entry && entry < tp ? undefined : t("Untuk Buy: stop loss di bawah entry, take profit di atas entry.");
  return tp < entry && entry < sl ? undefined : t("Untuk Sell: take profit di bawah entry, stop loss di atas entry.");
}

export interface ShareFields extends Pick<SharedAnalysis, "direction" | "visibility"> {
  name: string;
  title: string;
  entry: string;
  sl: string;
  tp: string;
  note: string;
}

export const EMPTY_FIELDS: ShareFields = {
  name: "",
  title: "",
  direction: "BUY",
  entry: "",
  sl: "",
  tp: "",
  note: "",
  visibility: "PUBLIC",
};

export interface SharedChart {
  /** The broker's own name. */
  symbol: string;
  timeframe: string;
  digits: number;
  /** The bid, while the quote is fresh. */
  price: number | undefined;
}

/** What would be posted, and what stands in its way. Levels are locked once posted, so none is guessed at. */
export function readShareForm(fields: ShareFields, { symbol, timeframe, digits, price }: SharedChart) {
  const { direction, visibility } = fields;
  const title = fields.title.trim();
  const typed = [fields.entry, fields.sl, fields.tp].map((text) => typedPrice(text, digits));
  // This makes a 0 undefined too, so an unreadable text can be told from it only in typed, which
  // is why the next line searches there first.
  const [entry, sl, tp] = typed.map((level) => level || undefined);
  const levelProblem = typed.includes(undefined) ? unreadableFigure() : checkAnalysisLevels(direction, entry, sl, tp);
  const note = fields.note.trim() || undefined;
  // Carries the broker's own symbol, not its pairKey.
  const request: ShareRequest = { title, symbol, timeframe, direction, entry, sl, tp, price, note, visibility };
  return {
    request,
    levelProblem,
    titleValid: title.length >= 3 && title.length <= 80,
    rr: entry && sl && tp && !levelProblem ? rewardToRisk(entry, sl, tp) : undefined,
  };
}
