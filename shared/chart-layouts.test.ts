/*
 * Checks the table of layouts against the functions that read it: counting charts, choosing a
 * default, parsing and dividing the area.
 */
import { expect, test } from "vitest";
import {
  chartLayoutCells,
  chartLayoutsByCount,
  isChartLayout,
  layoutChartCount,
  layoutForCount,
  parseChartLayout,
  splitWeights,
} from "./chart-layouts.ts";

test("63 different layouts, each with as many charts as its row says, and they fill the area", () => {
  expect(new Set([...chartLayoutsByCount.values()].flat()).size).toBe(63);
  for (const [count, layouts] of chartLayoutsByCount) {
    for (const layout of layouts) {
      const cells = chartLayoutCells(layout);
      expect([layoutChartCount(layout), cells.length]).toEqual([count, count]);
      // Areas are fractions of the whole, so a sum near 1 means nothing is lost; halves and thirds
      // need the tolerance.
      expect(cells.reduce((area, { width, height }) => area + width * height, 0)).toBeCloseTo(1);
    }
  }
  // Spaces break the letter-for-letter match, and no row has 11 charts.
  expect(["c(x, x)", `c(${"x,".repeat(10)}x)`, 1].some(isChartLayout)).toBe(false);
});

test("a count without a layout gets the next smaller one", () => {
  // NaN compares false with every count, so it falls back to the single chart, as 0 does.
  expect([Number.NaN, 0, 2, 11, 13, 15, 99].map((n) => layoutChartCount(layoutForCount(n)))).toEqual([
    1, 1, 2, 10, 12, 14, 16,
  ]);
});

test("charts are numbered as they are written, and one beside a group gets more room", () => {
  // Each row is x, y, width, height, in the key order of the cells.
  expect(chartLayoutCells("c(x,r(x,x))").map(Object.values)).toEqual([
    [0, 0, 0.5, 1],
    [0.5, 0, 0.5, 0.5],
    [0.5, 0.5, 0.5, 0.5],
  ]);
  const root = parseChartLayout("c(x,r(c(x,x),c(x,x)),x)");
  expect(root !== "x" && splitWeights(root)).toEqual([1.5, 1, 1.5]);
});
