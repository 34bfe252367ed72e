import { type Bars, nul } from "../bars.ts";
import { F, float, int, N, select } from "../inputs.ts";
import { daysOf, periodOf } from "../periods.ts";
import type { ProfileRow, StudyDraw } from "../records.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";
import { type VolumeProfileData, volumeProfile } from "./volume-profile.ts";

/** One profile of the newest bars, or one a day or week, whose levels then hold for the next. */
export const vp: Study = {
  id: "vp",
  short: "Volume Profile",
  category: "volume",
  popular: true,
  aliases: "volume profile vpvr vp poc vah val value area market profile tpo",
  pane: false,
  digits: "price",
  title: ["mode"],
  inputs: [
    select("mode", "range", ["range", "day", "week"]),
    int("look", 150, 20, 5000),
    int("rows", 24, 6, 120),
    float("va", 70, 50, 95, 1),
    int("max", 5, 1, 30),
  ],
  plots: [
    { key: "poc", kind: "line", color: 1, width: 1.5, hide: true },
    { key: "vah", kind: "line", color: 0, width: 1, hide: true },
    { key: "val", kind: "line", color: 0, width: 1, hide: true },
  ],
  days: ({ mode }) => (mode === "range" ? 0 : 2 * daysOf(mode)),
  events: ["above_vah", "below_val", "poc_up", "poc_down"],
  updates: "closed",
  compute(bars, inputs) {
    const n = bars.length;
    const plots = { poc: nul(n), vah: nul(n), val: nul(n) };
    if (n < 2) return { plots };
    const profileOf = (first: number, last: number) =>
      volumeProfile(bars, first, last, N(inputs, "rows"), F(inputs, "va") / 100);
    const show = ({ poc, vah, val }: VolumeProfileData, first: number, end: number) => {
      plots.poc.fill(poc, first, end);
      plots.vah.fill(vah, first, end);
      plots.val.fill(val, first, end);
    };

    if (inputs.mode !== "day" && inputs.mode !== "week") {
      const i1 = Math.max(0, n - N(inputs, "look"));
      const profile = profileOf(i1, n - 1);
      if (!profile) return { plots };
      show(profile, i1, n);
      const line = { i1, i2: null } as const;
      const draw: StudyDraw = {
        profile: { rows: rowsOf(profile), width: 0.26 },
        hlines: [
          { ...line, v: profile.poc, tone: 1, text: "POC" },
          { ...line, v: profile.vah, tone: 0, text: "VAH", dash: 1 },
          { ...line, v: profile.val, tone: 0, text: "VAL", dash: 1 },
        ],
      };
      // No events: these levels come from the very bars that would cross them.
      return { plots, draw };
    }

    const spans = spansOf(bars, inputs.mode).map(([i1, i2]) => ({ i1, i2, profile: profileOf(i1, i2) }));
    spans.forEach(({ i1, i2 }, at) => {
      const before = spans[at - 1]?.profile;
      // The gap at a period's first bar keeps its lines apart from those of the period before.
      if (before) show(before, i1 + 1, i2 + 1);
    });
    const profiles: StudyDraw["profiles"] = [];
    const hlines: StudyDraw["hlines"] = [];
    for (const { i1, i2, profile } of spans.slice(-N(inputs, "max"))) {
      if (!profile) continue;
      profiles.push({ i1, i2, rows: rowsOf(profile), width: 0.7 });
      hlines.push({ v: profile.poc, i1, i2, tone: 1, ...(i2 === n - 1 && { text: "POC" }) });
    }
    const events = merged(
      crossings(bars.close, plots.vah, "above_vah", null),
      crossings(bars.close, plots.val, null, "below_val"),
      crossings(bars.close, plots.poc, "poc_up", "poc_down"),
    );
    return { plots, events, draw: { profiles, hlines } };
  },
};

/** The first and the last bar of every day or week. */
function spansOf({ candles }: Bars, period: unknown): [number, number][] {
  const spans: [number, number][] = [];
  let running = Number.NaN;
  candles.forEach(({ time }, i) => {
    const key = periodOf(time, period);
    if (key === running) spans[spans.length - 1][1] = i;
    else spans.push([i, i]);
    running = key;
  });
  return spans;
}

/** The rows as drawn: the one with the most volume stands out, and the value area from the rest. */
function rowsOf({ lo, hi, rows, poc, vah, val }: VolumeProfileData): ProfileRow[] {
  const step = (hi - lo) / rows.length;
  return rows.map((vol, r) => {
    const row = { lo: lo + r * step, hi: lo + (r + 1) * step, vol };
    if (poc >= row.lo && poc < row.hi) return { ...row, tone: 1 };
    return { ...row, tone: row.lo >= val && row.hi <= vah ? 0 : 4 };
  });
}
