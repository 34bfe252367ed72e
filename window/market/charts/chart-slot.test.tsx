/*
 * Checks, with the app and market contexts mocked, that the stop labels of useSlotLines add up a
 * position and a waiting order which share one stop.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { gold } from "../../../core/analysis/sample-account.ts";

const GRID = { symbol: "XAUUSD", volume: 0.1, sl: 1990, tp: 0, magic: 0, comment: "ZUV grid 5", own: true };
vi.mock("../../base/app-context.ts", () => ({ useApp: () => ({ currency: "USD" }), useAccount: () => ({}) }));
vi.mock("../context.tsx", () => ({
  useMarket: () => ({}),
  usePositions: () => [{ ...GRID, ticket: 1, type: "BUY", price_open: 2000, price_current: 2000, profit: 0, time: "" }],
  useOrders: () => [{ ...GRID, ticket: 2, type: "BUY_LIMIT", price_open: 1998, time_setup: "" }],
}));

import { useSlotLines } from "./chart-slot.tsx";

let labels: string[];
function Plot() {
  labels = useSlotLines("XAUUSD", 2, gold()).flatMap(({ kind, label }) => (kind === "sl" ? label : []));
  return null;
}

test("a chart beside the active one counts a grid's waiting orders in the loss at their common stop, too", () => {
  renderToStaticMarkup(<Plot />);
  // At 0.1 lots the position loses 100 from 2000 to 1990, and the order would lose 80 from 1998:
  // both lines carry the sum, 180.
  expect(labels).toEqual(["SL ×2 −180,00 USD", "SL ×2 −180,00 USD"]);
});
