/*
 * Fills a result with samples of the drawing elements: toned lines, a cloud, shifted plots, marks,
 * boxes, levels, background stripes and a volume profile. A ten-bar average gives each bar its
 * tone, and the marks come from the changes of that tone. Boxes, levels and profile hang on the
 * last bars, so each group has its own check on the number of bars.
 */
import { sma2 } from "../averages.ts";
import type { ProfileRow, StudyBox, StudyDraw, StudyMark, StudyTone } from "../records.ts";
import type { Study } from "../study.ts";

/** Shows every element that a study can draw; for trying the chart's painters, never offered. */
export const drawcheck: Study = {
  id: "drawcheck",
  short: "DrawCheck",
  category: "trend",
  aliases: "",
  hidden: true,
  pane: false,
  digits: "price",
  title: [],
  inputs: [],
  plots: [
    { key: "mid", kind: "line", color: 0, width: 2 },
    { key: "a", kind: "line", color: 1, width: 1 },
    { key: "b", kind: "line", color: 2, width: 1 },
  ],
  updates: "whole",
  compute(bars) {
    const n = bars.length;
    const { high, low, close, volume } = bars;
    const mid = sma2(close, 10);

    const tone: (StudyTone | null)[] = [];
    const marks: StudyMark[] = [];
    for (let i = 0; i < n; i++) {
      // A tone needs two known averages next to each other, so the first bar that has an average
      // still gets null.
      const missing = i === 0 || Number.isNaN(mid[i]) || Number.isNaN(mid[i - 1]);
      tone.push(missing ? null : mid[i] >= mid[i - 1] ? "up" : "down");
      // A mark needs a change between two known tones. Without the null checks, the step from no
      // tone to the first one would count as a turn.
      if (i < 2 || !tone[i] || !tone[i - 1] || tone[i] === tone[i - 1]) continue;
      if (tone[i] === "up") marks.push({ i, v: low[i], dir: 1, tone: "up" });
      else marks.push({ i, v: high[i], dir: -1, tone: "down" });
    }

    const draw: StudyDraw = {
      lineTones: { mid: tone },
      clouds: [{ a: "a", b: "b", up: "up", down: "down" }],
      shift: { a: 5, b: 5 },
      boxes: [],
      hlines: [],
      marks,
      bg: Array.from({ length: n }, (_, i) => (i % 24 < 6 ? 3 : null)),
    };
    // Both boxes count back from the end, so n - 40 must be a valid index. With 41 bars the first
    // spans 1 to 11 and the open one begins at 21.
    if (n > 40) {
      const box = (i1: number): Omit<StudyBox, "i2" | "tone"> => ({ i1, top: high[i1], bottom: low[i1] });
      draw.boxes = [
        { ...box(n - 40), i2: n - 30, tone: "down", text: "box", faded: true },
        { ...box(n - 20), i2: null, tone: "up", text: "open box" },
      ];
    }
    // `Math.max` over no values gives -Infinity, so without bars there are neither levels nor a
    // profile.
    if (n > 0) {
      const first = Math.max(0, n - 60);
      const hi = Math.max(...high.subarray(first));
      const lo = Math.min(...low.subarray(first));
      const line = { i1: first, i2: null, tone: 4, dash: 1 } as const;
      draw.hlines = [
        { ...line, v: hi, text: "HI" },
        { ...line, v: lo, text: "LO" },
      ];
      const step = (hi - lo) / 12;
      const rows = Array.from({ length: 12 }, (_, r): ProfileRow => {
        const row = { lo: lo + r * step, hi: lo + (r + 1) * step, vol: 0, tone: 0 };
        for (let i = first; i < n; i++) {
          // A bar gives its whole volume to the row that holds its middle price. The lower edge
          // belongs to a row and the upper one to the next: between 100 and 112 a step is 1, and a
          // middle of 103 falls into row 3.
          const price = (high[i] + low[i]) / 2;
          if (price >= row.lo && price < row.hi) row.vol += volume[i];
        }
        return row;
      });
      draw.profile = { rows, width: 0.22 };
    }
    return { plots: { mid, a: sma2(close, 20), b: sma2(close, 40) }, draw };
  },
};
