import { locale } from "../../shared/i18n/t.ts";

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

/** Two decimals, or all that a smaller lot has; not those that adding lots up leaves behind. */
export const lotText = (lot: number): string => formatNumber(lot, Math.max(2, decimalsOf(Number(lot.toFixed(8)))));

/** Digits for a field, with the reader's decimal sign in place of the point. */
export const withDecimalSign = (digits: string): string => digits.replace(".", formatNumber(0.5, 1)[1]);

/** A figure of a news release: whole, or with two decimals. */
export const figureText = (value: Figure): string => formatNumber(value, Number.isInteger(value) ? 0 : 2);

/** A price of 0 means that none is set. */
export const formatPrice = (value: Figure, decimals: number): string => (value ? formatNumber(value, decimals) : NONE);

/** The digits as they stand in the text: the broker's times are written as if they were UTC, and shown as they are. */
export function formatTime(iso: string | null | undefined, withDate = true): string {
  if (!iso) return NONE;
  const parts = /^\d{4}-(\d\d)-(\d\d)T(\d\d:\d\d)/.exec(iso);
  if (!parts) return iso;
  const [, month, day, clock] = parts;
  return withDate ? `${day}/${month} ${clock}` : clock;
}

export function formatDate(iso: string | null | undefined): string {
  if (!iso) return NONE;
  const date = new Date(iso);
  if (Number.isNaN(date.getTime())) return iso;
  return date.toLocaleDateString(locale(), { day: "numeric", month: "long", year: "numeric" });
}

export function decimalsOf(value: number): number {
  return String(value).split(".")[1]?.length ?? 0;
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

/** The window's clocks have 24 hours, as the broker's and the charts' have: "15:25", in Indonesian "15.25". */
export const CLOCK = { hour: "2-digit", minute: "2-digit", hourCycle: "h23" } as const;

/** Hours and minutes on this computer's clock. */
export const localClock = (ms: number): string => new Date(ms).toLocaleTimeString(locale(), CLOCK);

/** "Dec 21, 15:25" on this computer's clock; `more` adds the year or the seconds. */
export const localMoment = (time: string | number, more?: Intl.DateTimeFormatOptions): string =>
  new Date(time).toLocaleString(locale(), { day: "numeric", month: "short", ...CLOCK, ...more });

/** "Minggu" … "Sabtu"; 0 is Sunday. */
export const weekdayLong = (day: number): string => dateName(Date.UTC(2023, 0, 1 + day), { weekday: "long" });

const twoDigits = (part: number) => String(part).padStart(2, "0");

/** "14.05" on this computer's clock, in either language: as the schedules and the AI desks write their times. */
export function clockText(time: string | number): string {
  const date = new Date(time);
  return `${twoDigits(date.getHours())}.${twoDigits(date.getMinutes())}`;
}

/** By this computer's calendar, whose days don't all have 24 hours. */
export const isToday = (time: string | number, now = Date.now()): boolean =>
  new Date(time).toDateString() === new Date(now).toDateString();

/** "14.05" today, "21/12 14.05" on any other day. */
export function dayClockText(time: string | number): string {
  if (isToday(time)) return clockText(time);
  const date = new Date(time);
  return `${twoDigits(date.getDate())}/${twoDigits(date.getMonth() + 1)} ${clockText(time)}`;
}
