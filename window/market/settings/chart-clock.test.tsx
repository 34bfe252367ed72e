/*
 * Checks that a news marker's label follows the chart's clock setting, first on broker time and
 * then on the computer's.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { fakeStorage } from "../../base/state/testing.ts";

// Vitest lifts these mocks above the imports, so the hook under test loads with them.
vi.mock("../../account/server-clock.ts", () => ({ useServerClockOffset: () => 3 * 3_600_000 }));
vi.mock("../../base/data/use-tool.ts", () => ({
  useTool: () => ({ data: { events: [{ currency: "USD", event: "NFP", time: "2024-06-03T15:30:00Z" }] } }),
}));
vi.mock("../context.tsx", () => ({ useMarket: () => ({ symbol: "XAUUSD" }) }));

import { chartSettings } from "../../base/chart-settings.ts";
import { useNewsMarkers } from "../plot/use-news-markers.ts";

const Named = () => useNewsMarkers()![0].label;

test("a release is named by the clock that the charts show", ({ onTestFinished }) => {
  fakeStorage();
  vi.setSystemTime("2024-06-03T12:00:00Z");
  // Minus 420 minutes is seven hours ahead of UTC: 15:30 at the broker is 12:30 UTC and 19:30
  // here.
  const zone = vi.spyOn(Date.prototype, "getTimezoneOffset").mockReturnValue(-420);
  onTestFinished(() => {
    zone.mockRestore();
    vi.useRealTimers();
  });
  expect(renderToStaticMarkup(<Named />)).toBe("USD NFP, 3 Jun, 15.30");
  chartSettings.patch({ tz: "local" });
  expect(renderToStaticMarkup(<Named />)).toBe("USD NFP, 3 Jun, 19.30");
});
