/*
 * Renders LimitsPanel from sample limits and looks for single rows in the markup, above all for
 * how 0, null and a real figure differ.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { riskLimits } from "../../dev/answers/risk.ts";
import { LimitsPanel } from "./limits-panel.tsx";

/**
 * The EA's max_lot of 0 stands for no limit of its own; max_entries is left out so that a test can
 * add it.
 */
const LIMITS = {
  server_limits: riskLimits(),
  ea_limits: { can_trade_now: true, max_lot: 0 },
  assistant_entries_now: 3,
} as Parameters<typeof LimitsPanel>[0]["limits"];

// With 0 left the row must still appear, since that is when it matters most. With null there is no
// row, and the search gives undefined.
test.each([
  [33, "33,00 USD"],
  [0, "0,00 USD"],
  [null, undefined],
])("a limit on the day's loss with %s left", (left, shown) => {
  const panel = renderToStaticMarkup(<LimitsPanel limits={LIMITS} dayLeft={left} warnings={[]} error={undefined} />);
  expect(/Sisa rugi harian<\/dt><dd>([^<]*)/.exec(panel)?.[1]).toBe(shown);
});

// The sample allows 20 entries. An EA limit of 0 doesn't count, so 20 stays; one of 4 is smaller
// and wins.
test.each([
  [0, "3 dari 20"],
  [4, "3 dari 4"],
])("with %d entries at most in the EA, the stricter limit on them is shown", (max_entries, shown) => {
  const limits = { ...LIMITS!, ea_limits: { ...LIMITS!.ea_limits, max_entries } } as typeof LIMITS;
  const panel = renderToStaticMarkup(<LimitsPanel limits={limits} dayLeft={null} warnings={[]} error={undefined} />);
  expect(panel).toContain(`<dd>${shown}</dd>`);
});

test("the hours of new orders are written as the window writes a clock", () => {
  const panel = renderToStaticMarkup(<LimitsPanel limits={LIMITS} dayLeft={null} warnings={[]} error={undefined} />);
  expect(panel).toContain("<dd>08.00–23.00</dd>");
});

test.each([
  [4, true],
  [null, false],
])("a limit of %s orders an hour is listed: %s", (max_orders_per_hour, isListed) => {
  const limits = { ...LIMITS!, server_limits: { ...LIMITS!.server_limits, max_orders_per_hour } };
  const panel = renderToStaticMarkup(<LimitsPanel limits={limits} dayLeft={null} warnings={[]} error={undefined} />);
  expect(panel.includes("<dt>Order baru per jam maks.</dt>")).toBe(isListed);
});
