/*
 * Checks that a profit closed earlier in the day still counts during the day's last minute, with
 * clock, history and broker offset all fixed.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { useClosedProfit } from "./use-trade-profit.ts";

const DEAL = { entry: "OUT", type: "SELL", time: "2024-06-03T09:00:00Z", net: 25 };

vi.mock("../base/app-context.ts", () => ({ useApp: () => ({}), useAccount: () => ({}) }));
// Rounded up to the minute's end this is 23:59:59.999; one millisecond more would be tomorrow.
vi.mock("../base/clocks.ts", () => ({ useNow: () => Date.parse("2024-06-03T23:59:30+07:00") }));
vi.mock("../base/data/use-tool.ts", () => ({ useTool: () => ({ data: { deals: [DEAL] } }) }));
vi.mock("./server-clock.ts", () => ({ useServerClockOffset: () => 0 }));

const Today = () => useClosedProfit()?.today.net;

test("the day's last minute still counts the day's profit", () => {
  expect(renderToStaticMarkup(<Today />)).toBe("25");
});
