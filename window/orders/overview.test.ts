/*
 * Pins down three small rules behind the overview: how a floating result divides the bar, how a
 * deal's reason is worded, and which clock an event's time is on. All three are called directly
 * with plain values, without drawing anything.
 */
import { expect, test } from "vitest";
import { dealCloseReason } from "../../shared/deal-reason.ts";
import { eventTime } from "./event-text.ts";
import { floatingSplit } from "./floating-split.ts";

// The bar of a gain is its part of balance and gain together, 1000 of 2000, while its share is of
// the balance alone. In the row with -12.6 the bar keeps 0.42 and the share is rounded to 0.4.
test.each<[string, number, number, ReturnType<typeof floatingSplit>]>([
  ["a loss is cut out of the balance", 1000, -250, { bar: 25, share: 25, shown: true }],
  ["a gain stands beside it", 1000, 1000, { bar: 50, share: 100, shown: true }],
  ["a loss beyond the balance fills the bar", 100, -250, { bar: 100, share: 250, shown: true }],
  ["less than half a cent is none", 1000, -0.004, { bar: 0.0004, share: 0.0004, shown: false }],
  ["less than a percent isn't told as none", 3000, -12.6, { bar: 0.42, share: 0.4, shown: true }],
  ["an empty balance has no share", 0, -5, { bar: 0, share: undefined, shown: false }],
])("floating: %s", (_, balance, floating, expected) => {
  // Rounded to six decimals, so that a binary remainder of the division can't fail the exact
  // comparison.
  const { bar, ...rest } = floatingSplit(balance, floating);
  expect({ bar: Number(bar.toFixed(6)), ...rest }).toEqual(expected);
});

// `own` is given only with EXPERT: an unknown origin must not be worded as another EA's when
// opening. ROLLOVER shows that a reason without wording comes back as it is.
test.each<[string, unknown, string, string]>([
  ["TP", undefined, "kena TP", "kena TP"],
  ["SO", undefined, "stop out", "stop out"],
  ["CLIENT", undefined, "ditutup manual di MT5", "manual di MT5"],
  ["EXPERT", true, "ditutup ZUV", "lewat ZUV"],
  ["EXPERT", false, "ditutup EA", "lewat EA lain"],
  ["EXPERT", undefined, "ditutup EA", "lewat EA"],
  ["OTHER", undefined, "", ""],
  ["ROLLOVER", undefined, "ROLLOVER", "ROLLOVER"],
])("a deal's reason %s (own: %s)", (reason, own, closing, opening) => {
  expect([dealCloseReason(reason, true, own), dealCloseReason(reason, false, own)]).toEqual([closing, opening]);
});

// The first event's own time is already 10:00 on the broker's clock, so the offset of one hour
// must not move it. The second has only its arrival at 07:00 UTC, to which three hours are added.
test("an event without a time of its own counts from its arrival, on the broker's clock too", () => {
  const received_at = "2024-06-03T07:00:00.000Z";
  expect(eventTime({ received_at, data: { time: 1_717_408_800 } }, 3_600_000)).toBe("2024-06-03T10:00:00.000Z");
  expect(eventTime({ received_at, data: {} }, 10_800_000)).toBe("2024-06-03T10:00:00.000Z");
});
