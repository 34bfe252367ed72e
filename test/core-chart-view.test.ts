/*
 * Sends times and unusable input to set_chart_view and looks at what reaches a mocked window.
 * Core, terminal and mock are shared by the cases, so a case reads the last call only or clears
 * the mock first.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { startCore } from "./core-runtime.ts";

const chartView = vi.fn(async () => ({ symbol: "XAUUSDm", timeframe: "H4", visible: null }));
let core: Awaited<ReturnType<typeof startCore>>;

beforeAll(async () => {
  core = await startCore({ hooks: { app: chartView } });
  await core.terminal({ suffix: "m" });
});
afterAll(() => core.stop());

const NOON = Date.UTC(2026, 2, 2, 12) / 1000;

// The .7 is dropped, not rounded up. A time without a zone counts as UTC: read as Jakarta time,
// 12:00 would become 05:00 UTC.
test.each([NOON, NOON * 1000, `${NOON}.7`, "2026-03-02T12:00:00Z", "2026-03-02 12:00", "2026-03-02T19:00+07:00"])(
  "%j is the same moment, wherever this computer stands",
  async (at) => {
    vi.stubEnv("TZ", "Asia/Jakarta");
    // The time zone is put back even when the call fails.
    await core.call("set_chart_view", { symbol: "xauusd", timeframe: " h4 ", at }).finally(vi.unstubAllEnvs);
    expect(chartView).toHaveBeenLastCalledWith({
      op: "view_set",
      ...{ symbol: "XAUUSDm", timeframe: "H4", at: NOON },
    });
  },
);

test.each([
  [{ at: "last week" }, "at: give an ISO 8601 time or unix seconds"],
  [{ from: NOON }, "from and to go together"],
  [{ from: NOON, to: NOON }, "to must be after from"],
  [{ at: NOON, back_seconds: 60 }, "give one of at, from + to, or back_seconds"],
  [{ chart: 2 }, "nothing to change on that chart"],
  [{}, "nothing to change: give symbol"],
  [{ symbol: "NOSUCH" }, "NOSUCH"],
])("%j never reaches the chart", async (input, refusal) => {
  chartView.mockClear();
  await expect(core.call("set_chart_view", input)).rejects.toThrow(refusal);
  expect(chartView).not.toHaveBeenCalled();
});
