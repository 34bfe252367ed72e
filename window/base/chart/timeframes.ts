import { t } from "../../../shared/i18n/t.ts";
import { TIMEFRAMES, type Timeframe } from "../../../shared/timeframes.ts";

export const STANDARD_TIMEFRAMES: readonly Timeframe[] = TIMEFRAMES;
/** Offered beside the broker's own. */
export const EXTRA_TIMEFRAMES: readonly string[] = "T10 T100 T1000 S1 S5 S10 S15 S30 M45 MN3 MN6 MN12".split(" ");
export const DEFAULT_STARRED_TIMEFRAMES: readonly string[] = ["M1", "M5", "M15", "H1", "H4", "D1"];
export const TIMEFRAME_GROUPS = ["Tick", "Detik", "Menit", "Jam", "Hari"] as const;
export type TimeframeGroup = (typeof TIMEFRAME_GROUPS)[number];

export type TimeframeUnit = "T" | "S" | "M" | "H" | "D" | "W" | "MN";

const UNITS: Record<TimeframeUnit, { most: number; seconds: number; group: TimeframeGroup }> = {
  // No duration: it only sorts tick bars before all others.
  T: { most: 10_000, seconds: 1e-6, group: "Tick" },
  S: { most: 59, seconds: 1, group: "Detik" },
  M: { most: 720, seconds: 60, group: "Menit" },
  H: { most: 24, seconds: 3600, group: "Jam" },
  D: { most: 30, seconds: 86_400, group: "Hari" },
  W: { most: 12, seconds: 604_800, group: "Hari" },
  MN: { most: 12, seconds: 2_592_000, group: "Hari" },
};

interface Common {
  /** The normal form: "H1" for M60. */
  id: string;
  n: number;
  /** How many bars of `base` make one bar. */
  factor: number;
  /** A month counts 30 days. For bars of ticks a sort key only. */
  seconds: number;
  group: TimeframeGroup;
  label: string;
}

/** Bars of so many ticks or seconds, which the terminal builds from its tick history. */
interface TickTimeframe extends Common {
  tick: true;
  unit: "T" | "S";
  base: string;
}

interface CandleTimeframe extends Common {
  tick?: undefined;
  unit: Exclude<TimeframeUnit, "T" | "S">;
  /** The broker's timeframe whose candles are fetched. */
  base: Timeframe;
}

export type TimeframeInfo = TickTimeframe | CandleTimeframe;

/** How long a bar lasts; none for bars of ticks. */
export const barSeconds = ({ unit, seconds }: TimeframeInfo): number | undefined =>
  unit === "T" ? undefined : seconds;

export const isTimeframeUnit = (text: string): text is TimeframeUnit => Object.hasOwn(UNITS, text);

function split(id: string): { unit: TimeframeUnit; n: number } | null {
  const [, unit = "", digits] = /^([A-Z]+)(\d{1,5})$/.exec(id) ?? [];
  const n = Number(digits);
  return isTimeframeUnit(unit) && n >= 1 && n <= UNITS[unit].most ? { unit, n } : null;
}

const INTRADAY_BASES = TIMEFRAMES.map((id) => ({ id, ...split(id)! }))
  .filter(({ unit }) => unit === "M" || unit === "H")
  .map(({ id, unit, n }) => ({ id, seconds: n * UNITS[unit].seconds }));

const shortName = (id: string) => (id === "MN1" ? "MN" : id);

function candleTimeframe(unit: CandleTimeframe["unit"], n: number): CandleTimeframe {
  if (unit === "M" && n % 60 === 0) return candleTimeframe("H", n / 60);
  if (unit === "H" && n % 24 === 0) return candleTimeframe("D", n / 24);
  const id = `${unit}${n}`;
  const seconds = n * UNITS[unit].seconds;
  const common = { id, unit, n, seconds, group: UNITS[unit].group, label: shortName(id) };
  if (unit !== "M" && unit !== "H") return { ...common, base: `${unit}1`, factor: n };
  // M1 divides them all.
  const base = INTRADAY_BASES.findLast((base) => seconds % base.seconds === 0)!;
  return { ...common, base: base.id, factor: seconds / base.seconds };
}

/** "m45", " H4 ", "T100"; null for anything that isn't a timeframe. */
export function parseTimeframe(text: string): TimeframeInfo | null {
  const parts = split(text.trim().toUpperCase());
  if (!parts) return null;
  const { unit, n } = parts;
  if (unit !== "T" && unit !== "S") return candleTimeframe(unit, n);
  const id = `${unit}${n}`;
  const { seconds, group } = UNITS[unit];
  const label = unit === "T" ? t("{n} tick", { n }) : id;
  return { id, unit, n, base: id, factor: 1, seconds: n * seconds, group, label, tick: true };
}

/** What is typed on a chart: "15" is M15, "4h" is H4, "d" is D1, and a trailing "m" means months. */
export function parseTypedTimeframe(text: string): TimeframeInfo | null {
  const [typed, digits, letter] = /^(\d{0,5})([HDWMST]?)$/.exec(text.trim().toUpperCase()) ?? [];
  if (!typed || (digits.length > 4 && letter !== "S" && letter !== "T")) return null;
  const unit = letter === "M" ? "MN" : letter || "M";
  return parseTimeframe(unit + (digits || "1"));
}

/** The timeframes that these texts name, each once, shortest first. */
export function parseTimeframeList(ids: readonly string[]): TimeframeInfo[] {
  const byId = new Map(ids.flatMap((id) => parseTimeframe(id) ?? []).map((info) => [info.id, info]));
  return [...byId.values()].sort((a, b) => a.seconds - b.seconds);
}

export const normalizeTimeframeList = (ids: readonly string[]): string[] => parseTimeframeList(ids).map(({ id }) => id);

/** What a joined timeframe is made of, "3 × M15" for M45; empty for any other. */
export function timeframeParts(id: string): string {
  const info = parseTimeframe(id);
  return info && info.factor > 1 ? `${info.factor} × ${shortName(info.base)}` : "";
}
