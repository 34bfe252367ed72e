/*
 * Tests the comparison with MetaTrader without a terminal: our own figures, slightly bent, stand
 * for its buffers, and a fake tool call plays the expert. The first test pins the window of
 * candles and the tolerances, the second how failures travel through a run.
 */
import { expect, test } from "vitest";
import { calcBuiltin } from "../../../core/studies/catalogue.ts";
import { realistic } from "../../../core/studies/testing.ts";
import { because, Refusal } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { failed } from "../../../shared/result.ts";
import { typedCalls } from "../../base/data/tools.ts";
import { compareWithMt5, parityRun } from "./compare.ts";
import { mt5ParityIndicators } from "./indicators.ts";

const candles = realistic(300);
const time = candles.map((candle) => candle.time);

/** Against our own figures, bent. */
function compared(id: string, bend: (value: number, bar: number, buffer: number) => number) {
  // The bend gets the buffer's index, which follows the order of the indicator's plots; a missing
  // value becomes 0 there but is skipped on our side.
  const indicator = mt5ParityIndicators().find((each) => each.id === id)!;
  const { plots } = calcBuiltin(id, candles, indicator.inputs)!;
  const buffers = Object.keys(indicator.plots).map((key, buffer) =>
    plots[key].map((value, bar) => bend(value ?? 0, bar, buffer)),
  );
  return compareWithMt5(indicator, candles, { time, buffers }, 2);
}

test("the last hundred closed candles count, each within its tolerance", () => {
  // Of bars 0 to 299, the newest is left out and the hundred before it are 199 to 298. An error of
  // 9 outside them is ignored, and 0.014 inside is below the tolerance of 0.015 for two digits.
  expect(compared("bb", (value, bar) => value + (bar === 299 || bar < 199 ? 9 : 0.014))?.ok).toBe(true);
  const off = compared("bb", (value, bar, buffer) => value + (bar === 199 && buffer === 2 ? 0.016 : 0));
  expect(off).toMatchObject({ ok: false, plot: "Bawah", at: time[199] });
  // Force Index is judged by share: 0.00009 of the value counts as about 0.009 and passes the
  // tolerance of 0.01, while 0.00011 counts as about 0.011.
  expect([1.00009, 1.00011].map((share) => compared("force", (value) => value * share)?.ok)).toEqual([true, false]);
});

test("one indicator's failure stays in its row; an expert that can read none ends the run", async () => {
  const last = async (why: Reason) => {
    const call = typedCalls(async (name, args) => {
      if (name === "get_candles") return { ok: true, data: { candles } };
      return args.name === "sma" ? { ok: true, data: { time: [], buffers: [[]] } } : failed(new Refusal([why]));
    });
    const steps = [];
    for await (const step of parityRun(call, { symbol: "X", timeframe: "H1", digits: 2, account: "a" }))
      steps.push(step);
    return steps.at(-1);
  };
  const rows = (await last(because("indicator_needs_ea")))?.rows;
  expect(rows).toHaveLength(27);
  expect(rows?.slice(0, 2)).toMatchObject([
    { error: "Tidak ada candle yang bisa dibandingkan." },
    { error: expect.stringContaining("EA ZUV 1.26") },
  ]);
  // The SMA has already given a row by then, so the empty list also takes that row back.
  expect(await last(because("indicators_need_ea"))).toEqual({
    rows: [],
    error: expect.stringContaining("EA ZUV 1.15"),
  });
});
