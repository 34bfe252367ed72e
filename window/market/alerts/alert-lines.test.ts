/*
 * Checks how alerts become chart lines, how a dropped line changes its alert, and which studies
 * are offered as an alert's source.
 */
import { expect, test } from "vitest";
import { alertWith, studySource } from "../../alerts/testing.ts";
import { findStudy } from "../../studies/definitions.ts";
import { newStudyInstance } from "../../studies/instance.ts";
import { alertLines, alertOfLine, movedAlert } from "./alert-lines.ts";
import { sourceChoices, whyNoStudyAlert } from "./choices.ts";

/**
 * `price` is the upper bound and `price2` the lower one. It has fired, so both its lines are dim.
 */
const CHANNEL = alertWith({ id: "c", op: "inside", price: 1.2, price2: 1.1, state: "fired" });
const list = [
  CHANNEL,
  alertWith({ id: "ai", symbol: "EURUSDm" }),
  alertWith({ id: "study", source: studySource("rsi", "rsi") }),
  alertWith({ id: "gold", symbol: "XAUUSD" }),
];
const chart = { list, chart: { symbol: "EURUSD", brokerSymbol: "EURUSDm" }, show: true, activeOnly: false };

test("the plain alerts of the symbol are lines, under either of its names; a channel is two", () => {
  expect(alertLines(chart)).toMatchObject([
    { id: "a:c", price: 1.2, dim: true, tip: "Terpicu" },
    { id: "a:c~lo", price: 1.1, dim: true },
    { id: "a:ai", dim: false, tip: undefined },
  ]);
  // The fired channel drops out with both of its lines.
  expect(alertLines({ ...chart, activeOnly: true })).toMatchObject([{ id: "a:ai" }]);
  expect(alertLines({ ...chart, show: false })).toEqual([]);
});

test("a channel's lower line stands for its alert, and may be dragged past the upper one", () => {
  expect(alertOfLine(list, "a:c~lo")).toBe(CHANNEL);
  // The lower line passes the upper one, so the bounds are sorted anew: 1.3 above, the untouched
  // 1.2 below.
  expect(movedAlert(CHANNEL, "a:c~lo", 1.3)).toEqual({ price: 1.3, price2: 1.2, state: "active" });
  // Dropped right on the other line, the channel would have no height, so there is no change.
  expect(movedAlert(CHANNEL, "a:c~lo", 1.2)).toBeUndefined();
  // Only a fired alert becomes active by being moved; a paused one stays paused.
  expect(movedAlert(alertWith({ state: "paused" }), "a:a", 1.3)).toEqual({ price: 1.3, state: "paused" });
});

test("of the chart's studies, those can be watched that are drawn from its own candles", () => {
  const ema = newStudyInstance(findStudy("ema")!);
  const names = (tf: string) => sourceChoices([ema, { ...ema, tf: "H4" }], tf, "heikin").map(({ name }) => name);
  // The first study has no timeframe of its own and fits any chart; the copy is tied to H4 and
  // fits only that.
  expect([names("M15"), names("H4")]).toEqual([["EMA 20"], ["EMA 20", "EMA 20"]]);
  // Over bricks it has other values than an alert would read.
  expect(sourceChoices([ema], "H4", "renko")).toEqual([]);
  // Tied to H4 on an M15 chart, the study isn't computed from the bricks, so they are no reason to
  // refuse it. Without a timeframe of its own it is.
  const refused = ["H4", null].map((own) => whyNoStudyAlert({ ...ema, tf: own }, "M15", "renko") !== undefined);
  expect(refused).toEqual([false, true]);
});
