import { getLang, locale } from "../../shared/i18n/t.ts";

/** The house style of every figure: what has no value shows "–", and minus is the true minus sign. */
const NONE = "–";
const MINUS = "−";

type Figure = number | null | undefined;

// The language changes only with a reload of the window.
const formats = new Map<string, Intl.NumberFormat>();

/** What is written as 0 has no sign. */
function numberFormat(decimals: number, signDisplay: "negative" | "exceptZero"): Intl.NumberFormat {
  const key = `${decimals} ${signDisplay}`;
  const known = formats.get(key);
  if (known) return known;
  const made = new Intl.NumberFormat(locale(), {
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
    signDisplay,
  });
  formats.set(key, made);
  return made;
}

export function formatNumber(value: Figure, decimals = 2): string {
  if (!Number.isFinite(value)) return NONE;
  return numberFormat(decimals, "negative").format(value!).replace("-", MINUS);
}

export function formatSigned(value: Figure, decimals = 2): string {
  if (!Number.isFinite(value)) return NONE;
  return numberFormat(decimals, "exceptZero").format(value!).replace("-", MINUS);
}

export const formatWithUnit = (value: Figure, unit: string, decimals = 2): string =>
  `${formatNumber(value, decimals)} ${unit}`;

/** Money and lots. */
export const formatAmount = (value: Figure): string => formatNumber(value, 2);

/** Two decimals, or as many as a smaller lot has, without the rounding errors of adding lots up. */
export const lotText = (lot: number): string => formatNumber(lot, Math.max(2, decimalsOf(Number(lot.toFixed(8)))));

/** Digits for a field, with the reader's decimal sign in place of the point. */
export const withDecimalSign = (digits: string): string => digits.replace(".", formatNumber(0.5, 1)[1]);

/** A figure of a news release: whole, or with two decimals. */
export const figureText = (value: Figure): string => formatNumber(value, Number.isInteger(value) ? 0 : 2);

/** A price of 0 means that none is set. */
export const formatPrice = (value: Figure, decimals: number): string => (value ? formatNumber(value, decimals) : NONE);

/**
 * With as many decimals as it came with, and at least those of its symbol. Where these aren't known, two: 4815 as "4.815"
 * could be read as less than five.
 */
export const givenPriceText = (price: Figure, digits = 2): string =>
  formatPrice(price, Math.max(digits, decimalsOf(price ?? 0)));

export function decimalsOf(value: number): number {
  const [digits, exponent = 0] = String(value).split("e");
  return Math.max(0, (digits.split(".")[1]?.length ?? 0) - Number(exponent));
}

export function utcOffsetLabel(hours: number): string {
  const minutes = Math.round(Math.abs(hours) * 60);
  const rest = minutes % 60;
  const sign = hours < 0 ? "-" : "+";
  return `UTC${sign}${Math.floor(minutes / 60)}${rest ? `:${String(rest).padStart(2, "0")}` : ""}`;
}

// Making a date format costs far more than using it, and lists name a day in every row.
const dateNames = new Map<string, string>();

function dateName(ms: number, options: Intl.DateTimeFormatOptions): string {
  const key = `${locale()} ${ms} ${JSON.stringify(options)}`;
  const name = dateNames.get(key) ?? new Date(ms).toLocaleDateString(locale(), { ...options, timeZone: "UTC" });
  dateNames.set(key, name);
  return name;
}

/** "Jan" … "Des"; 0 is January. */
export const monthShort = (month: number): string => dateName(Date.UTC(2024, month), { month: "short" });

/** "Min" … "Sab"; 0 is Sunday. */
export const weekdayShort = (day: number): string => dateName(Date.UTC(2023, 0, 1 + day), { weekday: "short" });

/** "Minggu" … "Sabtu"; 0 is Sunday. */
export const weekdayLong = (day: number): string => dateName(Date.UTC(2023, 0, 1 + day), { weekday: "long" });

/*
 * A time has one form for each length, in the reader's language: "15.25" or "15:25", "21 Des, 15.25" or "Dec 21, 15:25",
 * and "21 Des 2026" or "Dec 21, 2026". On another clock than this computer's, that clock's name follows.
 */

/** Every clock of the window has 24 hours, as the broker's and the charts' have. */
const CLOCK = { hour: "2-digit", minute: "2-digit", hourCycle: "h23" } as const;
const SECOND = { ...CLOCK, second: "2-digit" } as const;
const MOMENT = { day: "numeric", month: "short", ...CLOCK } as const;
const DAY = { day: "numeric", month: "short" } as const;
const DATE = { ...DAY, year: "numeric" } as const;

const timeFormats = new Map<string, Intl.DateTimeFormat>();

function written(time: string | number, options: Intl.DateTimeFormatOptions): string {
  const date = new Date(time);
  // Unlike a date, a format throws at an instant that no calendar has.
  if (Number.isNaN(date.getTime())) return typeof time === "string" && time ? time : NONE;
  const key = JSON.stringify(options);
  const format = timeFormats.get(key) ?? new Intl.DateTimeFormat(locale(), options);
  timeFormats.set(key, format);
  return format.format(date);
}

export const localClock = (time: string | number): string => written(time, CLOCK);

/** With its year, if that is an older one. `more` adds the year anyway, or the seconds. */
export function localMoment(time: string | number, more?: Intl.DateTimeFormatOptions): string {
  const isOlder = new Date(time).getFullYear() < new Date().getFullYear();
  return written(time, { ...MOMENT, ...(isOlder && { year: "numeric" }), ...more });
}

export const formatDate = (time: string | number | null | undefined): string => written(time ?? "", DATE);

export const formatDay = (time: string | number): string => written(time, DAY);

/** By this computer's calendar, whose days don't all have 24 hours. */
export const isToday = (time: string | number, now = Date.now()): boolean =>
  new Date(time).toDateString() === new Date(now).toDateString();

/** With its day, unless that is today. */
export const dayClockText = (time: string | number, now?: number): string =>
  isToday(time, now) ? localClock(time) : localMoment(time);

/** For what is less than a week ago: with its weekday, unless that is today. */
export const weekdayClock = (time: string | number, now?: number): string =>
  written(time, isToday(time, now) ? CLOCK : { weekday: "short", ...CLOCK });

/** An end this far ahead would read as one of these days. */
const FAR_MS = 300 * 86_400_000;

/** A broker's time: written as if it were UTC, and shown as it is. For where the clock is named already. */
export const formatTime = (
  iso: string | null | undefined,
  form: "moment" | "dated" | "clock" | "second" | "day" | "day and second" = "moment",
): string =>
  written(iso ?? "", {
    ...{
      moment: Date.parse(iso ?? "") - Date.now() > FAR_MS ? { ...MOMENT, ...DATE } : MOMENT,
      dated: { ...MOMENT, ...DATE },
      clock: CLOCK,
      second: SECOND,
      day: DAY,
      "day and second": { ...DAY, ...SECOND },
    }[form],
    timeZone: "UTC",
  });

/** A preview that an AI has made tells the broker's time without a Z. */
export const serverTimeText = (iso: string): string => `${formatTime(iso.replace(/:\d\d$/, "$&Z"))} server`;

/** "08:30" as the reader writes it. */
export const clockDigits = (clock: string): string => (getLang() === "en" ? clock : clock.replace(":", "."));
