/*
 * Sorts bars into the hours of three trading sessions and keeps one box of highs and lows per
 * session and UTC day. `compute` shifts the bar times to UTC, grows the boxes bar by bar and
 * copies their range so far into the hidden plots. After the Asian hours, the first close above
 * that day's Asian range and the first below it become events. Charts whose bars last a day or
 * longer get empty plots.
 */
import { SESSIONS } from "../../analysis/trading-sessions.ts";
import { nul } from "../bars.ts";
import { F, int, N, select } from "../inputs.ts";
import type { StudyBox, StudyEnv, StudyEvent } from "../records.ts";
import type { Study } from "../study.ts";

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/**
 * The order matters where sessions overlap: the later entry overwrites the plots, so New York wins
 * over London.
 */
const BOXES = [
  { text: "Asia", hours: SESSIONS.asia, tone: 2 },
  { text: "London", hours: SESSIONS.london, tone: 0 },
  { text: "New York", hours: SESSIONS.new_york, tone: 1 },
] as const;

/** Where the market moved while Asia, London and New York traded, and its first closes out of the Asian range. */
export const sessions: Study = {
  id: "sessions",
  short: "Sessions",
  category: "levels",
  aliases: "sessions session asia london new york killzone kill zone range",
  pane: false,
  digits: "price",
  title: [],
  inputs: [select("tz", "auto", ["auto", "manual"]), int("off", 0, -12, 14), int("days", 5, 1, 30)],
  plots: [
    { key: "high", kind: "line", color: 4, width: 1, hide: true },
    { key: "low", kind: "line", color: 4, width: 1, hide: true },
  ],
  events: ["break_asia_high", "break_asia_low"],
  days: () => 1,
  updates: "closed",
  compute(bars, inputs, env) {
    const times = bars.candles.map(({ time }) => Date.parse(time));
    const plots = { high: nul(bars.length), low: nul(bars.length) };
    if (!withinDays(times)) return { plots };

    // Not `N`, which answers at least 1: an offset may be 0 or negative.
    const ahead = inputs.tz === "manual" ? Math.round(F(inputs, "off")) : sessionOffsetHours(env);
    // Rounds to quarter hours, so a measured offset of 5.48 hours counts as 5.5.
    const offset = (Math.round(ahead * 4) / 4) * HOUR;
    const events: StudyEvent[] = [];
    /** The boxes of each UTC day. */
    const days = new Map<number, StudyBox[]>();
    // The UTC day of the latest break each way. NaN differs from every day, so the first break
    // gets through.
    const broken = { high: Number.NaN, low: Number.NaN };
    for (let i = 0; i < bars.length; i++) {
      const utc = times[i] - offset;
      const day = Math.floor(utc / DAY);
      const hour = (utc - day * DAY) / HOUR;
      for (const { text, hours, tone } of BOXES) {
        // The opening hour belongs to the session, the closing hour doesn't. `hour` keeps its
        // fraction, so half past eight is 8.5.
        if (hour < hours[0] || hour >= hours[1]) continue;
        const today = days.get(day) ?? [];
        days.set(day, today);
        let box = today.find((one) => one.text === text);
        if (!box) {
          box = { i1: i, i2: i, top: bars.high[i], bottom: bars.low[i], tone, text };
          today.push(box);
        }
        box.i2 = i;
        box.top = Math.max(box.top, bars.high[i]);
        box.bottom = Math.min(box.bottom, bars.low[i]);
        plots.high[i] = box.top;
        plots.low[i] = box.bottom;
      }
      // Until the Asian hours end, the range still grows with each bar, so there is nothing
      // finished to break.
      if (hour < SESSIONS.asia[1]) continue;
      const asia = days.get(day)?.find(({ text }) => text === "Asia");
      if (!asia) continue;
      // Each direction counts once a day: after a range of 4 to 6, a close at 7 reports a break, a
      // following 8 doesn't, and a 3 still reports the other side.
      if (bars.close[i] > asia.top && broken.high !== day) {
        broken.high = day;
        events.push({ i, key: "break_asia_high" });
      } else if (bars.close[i] < asia.bottom && broken.low !== day) {
        broken.low = day;
        events.push({ i, key: "break_asia_low" });
      }
    }
    // A map keeps the order of insertion, so the last entries are the newest days. Days without a
    // session bar have no entry and don't use up the limit.
    const boxes = [...days.values()].slice(-N(inputs, "days")).flat();
    return { plots, events, draw: { boxes } };
  },
};

/** The broker's clock minus UTC; UTC while it isn't known. */
function sessionOffsetHours({ serverOffsetHours: hours }: StudyEnv): number {
  return hours !== undefined && Number.isFinite(hours) ? Math.max(-14, Math.min(14, hours)) : 0;
}

/** Whether the bars are shorter than a day. One gap says nothing: it may be a weekend. */
function withinDays(times: readonly number[]): boolean {
  // With two bars their one gap decides; with fewer, the differences are NaN and both comparisons
  // false.
  const [before, second, last] = times.slice(-3);
  return second - before < DAY || last - second < DAY;
}
