import { type FxInfo, isRupiah } from "../../broker/usd-rates.ts";
import { ct } from "../../text/ct.ts";
import { RATE_WITHOUT_RUPIAH } from "../../text/passages.ts";
import { type Figure, fmt, joined, longDate, signOf } from "./format.ts";

/** What one unit of the account's currency is worth in the two others; null for what is unknown or would say nothing. */
export function otherCurrencies({ currency, usd_per_unit: usd, idr_per_usd: idr }: FxInfo) {
  return { usd: usd === 1 ? null : usd, idr: usd === null || idr === null || isRupiah(currency) ? null : usd * idr };
}

export function rupiah(amount: number): string {
  if (Math.abs(amount) >= 1e9) return fmt(amount / 1e9) + ct(" miliar");
  return Math.abs(amount) >= 1e6 ? fmt(amount / 1e6) + ct(" juta") : fmt(amount, 0);
}

function converted(fx: FxInfo, amount: Figure, plus: boolean, separator: string): string {
  if (typeof amount !== "number") return "";
  const { usd, idr } = otherCurrencies(fx);
  const size = Math.abs(amount);
  return joined(
    separator,
    usd !== null && `${signOf(amount * usd, 2, plus)}${fmt(size * usd)}\u00a0USD`,
    idr !== null && `Rp\u00a0${signOf(amount * idr, 0, plus)}${rupiah(size * idr).replace(" ", "\u00a0")}`,
  );
}

/** An amount in USD and rupiah, for the line under it. Empty where no rate is known, and for 0. */
export function conv(fx: FxInfo, amount: Figure, withSign = false): string {
  const text = amount ? converted(fx, amount, withSign, ", ") : "";
  return text && `≈\u00a0${text}`;
}

/** A sentence about an amount in the other currencies; empty where no rate is known. */
export function convSentence(fx: FxInfo, amount: number, say: (amount: string) => string, withSign = false): string {
  const text = converted(fx, amount, withSign, ct(" atau "));
  return text && say(text);
}

/** After a headline that has said in words which way the amount went, or has given it `withSign`. */
export const equalsSentence = (fx: FxInfo, amount: number, withSign: boolean): string =>
  convSentence(fx, withSign ? amount : Math.abs(amount), (amount) => ct("Setara {amount}.", { amount }), withSign);

/** The rates that the page used, or why it shows none. */
export function rateNote({ currency, usd_per_unit: usd, idr_per_usd: idr, idr_source, idr_time }: FxInfo): string {
  if (usd === null)
    return ct("Nilai USD dan rupiah tidak ditampilkan karena kurs {cur} belum diketahui.", { cur: currency });
  const perUsd = 1 / usd;
  const decimals = perUsd >= 1000 || Number.isInteger(perUsd) ? 0 : 4;
  const units = usd === 1 || isRupiah(currency) ? "" : ` = ${fmt(perUsd, decimals)} ${currency}`;
  if (idr === null) return ct(RATE_WITHOUT_RUPIAH, { units });
  return ct(
    "Kurs yang dipakai: 1 USD{units} = Rp {rate}, dari {source} ({date}). Nilai USD dan rupiah adalah perkiraan dengan kurs hari ini, bukan kurs saat transaksi.",
    { units, rate: fmt(idr, 0), source: idr_source ?? "", date: longDate(idr_time) },
  );
}
