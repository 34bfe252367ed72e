import { expect, test } from "vitest";
import type { ChartLine } from "../chart-line.ts";
import { axisTimeLabel } from "./axis-time-label.ts";
import { tickDecimals } from "./backdrop.ts";
import type { ChartFrame } from "./frame.ts";
import { lineStyle } from "./line-style.ts";
import { labelledTicks, placeLabels, placeTags, placeZones, shownLines } from "./placement.ts";
import { frameOf, THEME } from "./testing.ts";

const line = (kind: ChartLine["kind"], price: number, more: Partial<ChartLine> = {}): ChartLine => ({
  id: `${kind}${price}`,
  kind,
  price,
  label: "x".repeat(100),
  ...more,
});

const wide = { label: "x".repeat(490) };

test.each<[string, Partial<ChartFrame>, string[]]>([
  ["stops stand side by side", { lines: [line("sl", 200), line("tp", 205)] }, ["right 992 191", "right 880 186"]],
  ["but not beyond 60 % of the plot", { lines: [line("sl", 200), line("sl", 205, wide)] }, ["right 992 191"]],
  ["of two entries the first", { lines: [line("entry", 200), line("entry", 210)] }, ["right 992 191"]],
  ["at the very top under its line", { lines: [line("entry", 395)] }, ["right 992 19"]],
  ["no stop over an entry", { lines: [line("entry", 200), line("sl", 210)] }, ["right 992 191"]],
  ["no entry over a stop", { lines: [line("sl", 200), line("entry", 210)] }, ["right 992 191"]],
  [
    "split: each side on its own",
    { lines: [line("entry", 200), line("sl", 200), line("tp", 200)], look: { labelSplit: true } },
    ["right 992 191", "left 96 191", "left 208 191"],
  ],
  [
    "left: under the legend, and short lines stay right",
    { lines: [line("entry", 380), line("entry", 100, { short: true })], look: { labelLeft: true } },
    ["left 96 34", "right 992 291"],
  ],
  ["none for alerts and for lines out of sight", { lines: [line("alert", 200), line("entry", 401)] }, []],
])("labels: %s", (_name, changes, expected) => {
  const frame = frameOf(changes);
  const placed = placeLabels(frame, shownLines(frame), (text) => text.length);
  expect(placed.map(({ side, x, y }) => `${side} ${x} ${y}`)).toEqual(expected);
});

test.each<[Partial<ChartFrame>, number[], number[]]>([
  [{}, [100, 115, 130], [100, 130]],
  [{ bid: 200 }, [180, 179, 220, 221], [179, 221]],
  [{ bid: 200, bidNote: "00:10" }, [180, 166, 165], [165]],
])("tags never overlap: %j", (changes, prices, tagged) => {
  const frame = frameOf({ ...changes, lines: prices.map((price) => line("alert", price)) });
  expect(placeTags(frame, shownLines(frame)).map((tag) => tag.line.price)).toEqual(tagged);
});

test("a tick's figure gives way to lines, to the last price and to its countdown", () => {
  const frame = frameOf({ ticks: [90, 116, 170, 175, 210, 216], bid: 200, bidNote: "00:10", lines: [line("sl", 100)] });
  expect(labelledTicks(frame, shownLines(frame))).toEqual([116, 170, 216]);
});

test("ticks finer than the symbol's digits get the decimals that tell them apart", () => {
  expect([tickDecimals([2000, 2050], 2), tickDecimals([1.1, 1.11], 2), tickDecimals([1.1, 1.105], 2)]).toEqual([
    2, 2, 3,
  ]);
});

test("zones are cut to the prices in sight, also on an inverted scale, and share no label's place", () => {
  const zone = (low: number, high: number) => ({ low, high, kind: "entry" as const, label: "z" });
  const zones = [zone(-50, 100), zone(10, 10.5), zone(400, 500)];
  expect(placeZones(frameOf({ zones, y: (price) => price }))).toEqual([
    { entry: true, top: 0, height: 100, label: { text: "z", y: 9 } },
    { entry: true, top: 10, height: 2, label: undefined },
  ]);
});

test.each([
  [line("entry", 1, { type: "BUY" }), { color: "blue", width: 3, alpha: 0.2, dash: [1, 3] }],
  [line("entry", 1, { type: "SELL" }), { color: "ink" }],
  [line("sl", 1, { dim: true }), { color: "down", alpha: 0.4 * 0.2, dash: [6, 4] }],
  [line("alert", 1), { color: "alert", width: 1, alpha: 1, dash: [5, 4] }],
  [line("alert", 1, { team: true, dim: true }), { color: "accent", alpha: 0.55, dash: [1, 3] }],
])("the user's style is for the user's own lines: $id", (given, style) => {
  expect(lineStyle(given, { buy: "blue", sl: "", width: 3, alpha: 0, dash: "dot" }, THEME)).toMatchObject(style);
});

const DAY = 86_400;
test.each([
  ["09:05", 60, {}, "07/03 09:05"],
  ["09:05", 60, { sameDay: true }, "09:05"],
  ["09:05", 60, { sameDay: true, long: true, mdy: true }, "03/07 09:05"],
  ["09:05", 30, { h12: true }, "07/03 9:05:00 AM"],
  ["00:30", 60, { h12: true, sameDay: true }, "12:30 AM"],
  ["12:00", 60, { h12: true, sameDay: true }, "12:00 PM"],
  ["09:05", DAY, {}, "7 Mar"],
  ["09:05", DAY, { long: true }, "7 Mar 2025"],
  ["09:05", 7 * DAY, {}, "7 Mar 25"],
  ["09:05", 30 * DAY, {}, "Mar 25"],
  ["noon", 60, {}, "2025-03-07Tnoon:00Z"],
])("the time %s of a bar of %d s with %j", (clock, seconds, options, label) => {
  expect(axisTimeLabel(`2025-03-07T${clock}:00Z`, seconds, options)).toBe(label);
});
