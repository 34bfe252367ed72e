/*
 * Checks that a picture waits for the candles of the chosen symbol and is given up when they don't
 * come. Fake timers drive the waiting, and stubs stand in for the window's API and the page. Each
 * test starts with one symbol loaded and another chosen, so the chart counts as loading.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fakeStorage } from "../base/state/testing.ts";
import { chartViewHandle, reportLoaded } from "./handles/chart-view.ts";
import { registerChartView } from "./handles/reach.ts";
import { quickMessage } from "./messages.ts";
import { captureChartPicture, shareCapture, shareChartCapture } from "./pictures.ts";
import { resetScreenStores } from "./screen-store.ts";
import { setSymbol } from "./state.ts";

/**
 * Mocks are hoisted above the imports, so what their factory uses must be hoisted as well.
 */
const api = vi.hoisted(() => ({
  chartSnap: vi.fn(async () => ({ ok: true, data: { saved: true } })),
  analysisCapture: vi.fn(async () => ({ ok: true, data: {} })),
}));
vi.mock("../base/api.ts", () => ({ windowApi: api }));

beforeEach(() => {
  fakeStorage();
  vi.useFakeTimers();
  const getBoundingClientRect = () => ({ x: 0, y: 0, width: 800, height: 600 });
  const body = { classList: { add() {}, remove() {} } };
  vi.stubGlobal("document", { body, querySelector: () => ({ getBoundingClientRect }) });
  // Frames become timeouts of 16 ms, so advancing the fake clock moves them too.
  vi.stubGlobal("requestAnimationFrame", (next: () => void) => setTimeout(next, 16));
  registerChartView(chartViewHandle((name) => name));
  reportLoaded({ symbol: "XAUUSD", tf: "H1", brokerSymbol: "XAUUSD" });
  // Must differ from the symbol reported above, or nothing would be awaited.
  setSymbol("USDCHF");
});
afterEach(() => {
  resetScreenStores();
  vi.clearAllMocks();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("while the next symbol loads, a picture waits for its candles", async () => {
  const taken = [captureChartPicture("save"), shareChartCapture()];
  // Well within the 4500 ms that a picture waits, so neither call may have been made yet.
  await vi.advanceTimersByTimeAsync(1500);
  expect([api.chartSnap, api.analysisCapture].flatMap(({ mock }) => mock.calls)).toEqual([]);
  reportLoaded({ symbol: "USDCHF", tf: "H1", brokerSymbol: "USDCHF" });
  // Leaves room for the next look at the loading state, two frames of 16 ms and the 60 ms of
  // settling.
  await vi.advanceTimersByTimeAsync(1000);
  await Promise.all(taken);
  expect(api.chartSnap).toHaveBeenCalledWith(expect.objectContaining({ name: expect.stringMatching(/^USDCHF_H1_/) }));
  expect(shareCapture.get()).toMatchObject({ ok: true });
});

test("no picture is taken of a chart whose candles don't come", async () => {
  const taken = captureChartPicture("copy");
  // Past the limit of 4500 ms, so the wait has ended in failure.
  await vi.advanceTimersByTimeAsync(5000);
  await taken;
  expect(api.chartSnap).not.toHaveBeenCalled();
  expect(quickMessage.get()).toMatchObject({ bad: true, text: "Gambar gagal dibuat. Harga USDCHF belum datang." });
});
