/*
 * Checks which tags and tick figures find room on the price axis, and how ticks and times are
 * worded. The placement cases sit right at the limits, with a price p at height 400 - p.
 */
import { expect, test } from "vitest";
import type { AxisTag } from "../layer.ts";
import { axisTimeLabel } from "./axis-time-label.ts";
import { tickDecimals } from "./backdrop.ts";
import type { ChartFrame } from "./frame.ts";
import { labelledTicks, placeTags, shownTags } from "./placement.ts";
import { frameOf } from "./testing.ts";

const tag = (price: number, yields?: boolean): AxisTag => ({ price, color: "", yields });

// Tags are 20 high and need a pixel between them. The last price at 200 covers 190 to 210, so 180
// is refused and 179 fits; a countdown stretches that to 224, which moves the limit to 165.
test.each<[Partial<ChartFrame>, AxisTag[], number[]]>([
  [{}, [100, 115, 130].map((price) => tag(price)), [100, 130]],
  [{}, [tag(100, true), tag(115), tag(500)], [115]],
  [{ bid: 200 }, [180, 179, 220, 221].map((price) => tag(price)), [179, 221]],
  [{ bid: 200, bidNote: "00:10" }, [180, 166, 165].map((price) => tag(price)), [165]],
])("tags never overlap, and those that yield come last: %j %j", (changes, tags, placed) => {
  const frame = frameOf({ ...changes, tags });
  expect(placeTags(frame, shownTags(frame)).map((shown) => shown.tag.price)).toEqual(placed);
});

test("a tick's figure gives way to lines, to the last price and to its countdown", () => {
  const frame = frameOf({ ticks: [90, 116, 170, 175, 210, 216], bid: 200, bidNote: "00:10", tags: [tag(100)] });
  // The tag at 100 blocks ticks less than 16 away, so 90 goes and 116 stays. The last price with
  // its countdown blocks heights between 184 and 230, both ends free, which spares 216 and 170.
  expect(labelledTicks(frame, shownTags(frame))).toEqual([116, 170, 216]);
});

test("ticks finer than the symbol's digits get the decimals that tell them apart", () => {
  expect([tickDecimals([2000, 2050], 2), tickDecimals([1.1, 1.11], 2), tickDecimals([1.1, 1.105], 2)]).toEqual([
    2, 2, 3,
  ]);
});

const DAY = 86_400;
// A long label ignores sameDay, bars under a minute add seconds, and a time that cannot be read
// comes back unchanged.
test.each([
  ["09:05", 60, {}, "07/03 09:05"],
  ["09:05", 60, { sameDay: true }, "09:05"],
  ["09:05", 60, { sameDay: true, long: true, mdy: true }, "03/07 09:05"],
  ["09:05", 30, { h12: true }, "07/03 9:05:00 AM"],
  ["00:30", 60, { h12: true, sameDay: true }, "12:30 AM"],
  ["12:00", 60, { h12: true, sameDay: true }, "12:00 PM"],
  ["09:05", DAY, {}, "7 Mar"],
  ["09:05", DAY, { years: true }, "7 Mar 25"],
  ["09:05", DAY, { long: true }, "7 Mar 2025"],
  ["09:05", 7 * DAY, {}, "7 Mar 25"],
  ["09:05", 30 * DAY, {}, "Mar 25"],
  ["noon", 60, {}, "2025-03-07Tnoon:00Z"],
])("the time %s of a bar of %d s with %j", (clock, seconds, options, label) => {
  expect(axisTimeLabel(`2025-03-07T${clock}:00Z`, seconds, options)).toBe(label);
});
