/*
 * Checks on fake timers that a picture request made during a change of symbol waits for the new
 * candles. Each test starts with a loaded XAUUSD chart and a stubbed chart area of 800 by 600,
 * then switches to GBPUSD. The candles either come, and the picture is given, or they don't, and
 * it is refused.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fakeStorage } from "../../base/state/testing.ts";
import { chartViewHandle, reportLoaded, reportRange } from "../../market/handles/chart-view.ts";
import { registerChartView } from "../../market/handles/reach.ts";
import { resetScreenStores } from "../../market/screen-store.ts";
import { setSymbol } from "../../market/state.ts";
import { CHART_VIEW_OPS } from "./chart-view.ts";

beforeEach(() => {
  fakeStorage();
  vi.useFakeTimers();
  const getBoundingClientRect = () => ({ x: 0, y: 0, width: 800, height: 600 });
  vi.stubGlobal("document", { querySelector: () => ({ getBoundingClientRect }) });
  registerChartView(chartViewHandle((name) => name));
  reportLoaded({ symbol: "XAUUSD", tf: "H1", brokerSymbol: "XAUUSD" });
  reportRange(100, 200);
});
afterEach(() => {
  resetScreenStores();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ["come", { rect: { width: 800 }, symbol: "GBPUSD" }],
  ["don't come", { facts: { why: [{ code: "chart_not_pictured" }] } }],
])("an AI's picture never shows one symbol under another's name: its candles %s", async (come, answer) => {
  setSymbol("GBPUSD");
  // Caught at once, a refusal becomes its `facts`, so both cases compare in the same way and no
  // rejection is left unhandled while the timers advance.
  const asked = Promise.resolve(CHART_VIEW_OPS.rect({ target: "chart" })).catch(({ facts }) => ({ facts }));
  const answered = vi.fn();
  void asked.then(answered);
  await vi.advanceTimersByTimeAsync(1500);
  expect(answered).not.toHaveBeenCalled();
  if (come === "come") reportLoaded({ symbol: "GBPUSD", tf: "H1", brokerSymbol: "GBPUSD" });
  // With the 1500 ms before, this makes 5500 ms, which is past the 4500 ms that the chart gets to
  // settle.
  await vi.advanceTimersByTimeAsync(4000);
  expect(await asked).toMatchObject(answer);
});
