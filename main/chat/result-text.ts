import { t } from "../../shared/i18n/t.ts";
import { isRecord } from "../../shared/is-record.ts";
import { cutText } from "../cut-text.ts";

/** In characters. A model reads each answer again with every later question. */
const MOST = 60_000;

/** Of a moment, or of the day or month that a row sums up. */
const TIME = /^\d{4}-\d\d(-\d\d)?(T\d\d:\d\d|$)/;
const DAY_MS = 24 * 3_600_000;

/** How far from now a row is by its first time. Ahead by more than any broker's clock is what is still to come. */
function ageOf(row: unknown): number {
  const time = Object.values(Object(row)).find((value) => typeof value === "string" && TIME.test(value));
  const age = Date.now() - Date.parse(String(time));
  return age < -DAY_MS ? -age : age;
}

/** Leaves each list of dated rows its newest `count`, and notes what is `missing`. */
function newest(value: unknown, count: number, missing: string[], name = "rows"): unknown {
  if (Array.isArray(value)) {
    let rows: unknown[] = value;
    const ages = value.length > count ? value.map(ageOf) : [];
    if (ages.length > 0 && !ages.some(Number.isNaN)) {
      const byAge = [...ages.keys()].sort((a, b) => ages[a] - ages[b] || b - a);
      const kept = new Set(byAge.slice(0, count));
      rows = value.filter((_, at) => kept.has(at));
      missing.push(`${value.length - count} of ${value.length} ${name}`);
    }
    return rows.map((row) => newest(row, count, missing, name));
  }
  if (!isRecord(value)) return value;
  const parts = Object.entries(value).map(([key, part]) => [
    key,
    newest(part, count, missing, key === "rows" ? name : key),
  ]);
  return Object.fromEntries(parts);
}

function shortened(data: unknown, count: number): string {
  const missing: string[] = [];
  const left = newest(data, count, missing);
  const { shortened: before, ...rest } = isRecord(left) ? left : { answer: left };
  const note = `Too long to be read at once. The oldest are missing here: ${missing.join(", ")}. Ask for them by themselves, or for less.`;
  return JSON.stringify({ shortened: note, shortened_before: before, ...rest });
}

/**
 * What a tool has answered, as the model reads it. Of one that is too long the newest rows stay, whichever end of their
 * list they stand at: an order is worked out from those. What is missing is told before all else.
 */
export function resultText(data: unknown, most = MOST): string {
  const text = typeof data === "string" ? data : (JSON.stringify(data) ?? "");
  if (text.length <= most) return text;
  let fitting = "";
  // No row is shorter than two characters.
  for (let [fits, exceeds] = [0, most / 2]; exceeds - fits > 1; ) {
    const count = Math.floor((fits + exceeds) / 2);
    const tried = shortened(data, count);
    if (tried.length > most) exceeds = count;
    else [fits, fitting] = [count, tried];
  }
  return fitting || `${t("[dipotong: hasil terlalu panjang, minta data yang lebih sedikit]")}\n${cutText(text, most)}`;
}
