import { round } from "../../analysis/round.ts";
import { stepDecimals } from "../../risk/volume.ts";
import { coreLang, ct } from "../../text/ct.ts";

/** Stands for a figure that is missing, which is never shown as 0. */
export const NONE = "–";

export type Figure = number | null | undefined;
export type Tone = "gain" | "loss";

const MONTHS = [
  ...(["Januari", "Februari", "Maret", "April", "Mei", "Juni"] as const),
  ...(["Juli", "Agustus", "September", "Oktober", "November", "Desember"] as const),
];

/** Without `Intl`, which takes several times as long: a table of ten years has fifty thousand figures. */
function digitsOf(value: number, decimals: number): string {
  const [thousands, point] = coreLang() === "en" ? ",." : ".,";
  const plain = round(Math.abs(value), decimals).toFixed(decimals);
  let at = plain.length - (decimals && decimals + 1);
  let tail = decimals ? point + plain.slice(at + 1) : "";
  for (; at > 3; at -= 3) tail = thousands + plain.slice(at - 3, at) + tail;
  return plain.slice(0, at) + tail;
}

const isKnown = (value: Figure): value is number => Number.isFinite(value);

/** The sign of a value as it is written: none for one that rounds to 0. */
export function signOf(value: number, decimals: number, plus: boolean): string {
  if (Math.abs(value) * 10 ** decimals < 0.5) return "";
  if (value < 0) return "−";
  return plus ? "+" : "";
}

export const fmt = (value: Figure, decimals = 2): string =>
  isKnown(value) ? signOf(value, decimals, false) + digitsOf(value, decimals) : NONE;

export const signed = (value: Figure, decimals = 2): string =>
  isKnown(value) ? signOf(value, decimals, true) + digitsOf(value, decimals) : NONE;

/** A change in percent, with its sign. */
export const pct = (value: Figure): string => (isKnown(value) ? `${signed(value)}%` : NONE);

/** A part of a whole in percent. */
export const share = (value: Figure, decimals = 2): string => (isKnown(value) ? `${fmt(value, decimals)}%` : NONE);

export const winRate = (wins: number, trades: number): string => share(trades > 0 ? (wins / trades) * 100 : null, 1);

/** Two decimals, and the third where a broker trades in thousandths. */
export const lots = (volume: number): string => fmt(volume, Math.round(volume * 1000) % 10 === 0 ? 2 : 3);

/** With as many decimals as it came with, and two at least: 4815 as "4.815" could be read as less than five. */
export const priceText = (price: number): string => fmt(price, Math.max(2, stepDecimals(price)));

export const tone = (value: number): Tone => (value >= 0 ? "gain" : "loss");

/** For a sentence that says which way an amount went. */
export const movement = (value: number, decimals = 2) => ({
  dir: ct(value >= 0 ? "naik " : "turun "),
  amount: fmt(Math.abs(value), decimals),
});

/** Of a month (2026-10), a day or a time. */
export function longDate(date: string | null, withYear = true): string {
  if (!date) return NONE;
  const [year, month, day] = date.slice(0, 10).split("-");
  const name = ct(MONTHS[Number(month) - 1]);
  if (!day) return `${name} ${year}`;
  return `${Number(day)} ${name}${withYear ? ` ${year}` : ""}`;
}

/** For an axis: "22 Okt" of a day, "Okt 2026" of a month. */
export function shortDate(date: string): string {
  const [year, month, day] = date.split("-");
  const name = ct(MONTHS[Number(month) - 1]).slice(0, 3);
  return day ? `${Number(day)} ${name}` : `${name} ${year}`;
}

export function minutes(count: Figure): string {
  if (!isKnown(count)) return NONE;
  if (count < 60) return fmt(count, 0) + ct(" mnt");
  return count < 1440 ? fmt(count / 60, 1) + ct(" jam") : fmt(count / 1440, 1) + ct(" hari");
}

type Part = string | false | null | undefined;

/** Joins the parts that aren't empty. */
export const joined = (separator: string, ...parts: Part[]): string => parts.filter(Boolean).join(separator);
export const sentences = (...parts: Part[]): string => joined(" ", ...parts);

/** Unix seconds of the broker's clock, as that clock showed them. */
export function timeText(time: number | null): string {
  if (time === null) return NONE;
  const iso = new Date(time * 1000).toISOString();
  return `${longDate(iso)} ${iso.slice(11, 16)}`;
}
