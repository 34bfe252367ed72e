/*
 * Follows deals from the trade history to what the chart draws: deals become marks, marks on one
 * candle and side become one triangle, and such a group becomes the lines of its tip. A deal is
 * placed by its bar offset from a fixed start, so a test states just where it falls.
 */
import { expect, it } from "vitest";
import { timeOfSeconds } from "../../base/chart/candle-time.ts";
import { bareChart, HOUR, START } from "../../base/chart/view/testing.ts";
import { execMarkTip, tradeExecMarks } from "./exec-marks.ts";
import { execShapes } from "./exec-shapes.ts";

const at = (bar: number) => START + Math.round(bar * HOUR);
const deal = (ticket: number, bar: number, type = "BUY") => {
  return { ticket, time: timeOfSeconds(at(bar)), type, price: 1400, volume: 0.1, net: -12.5 };
};

it("makes one mark of each real deal, oldest first", () => {
  // Each of these fails on one point alone: its type is no trade, its price is zero, or it has no
  // time.
  const unusable = [deal(4, 1, "BALANCE"), { ...deal(5, 1), price: 0 }, { ...deal(6, 1), time: null }];
  expect(tradeExecMarks([deal(2, 1, "SELL"), deal(1, 2), ...unusable], [deal(1, 2)])).toMatchObject([
    { ticket: 2, t: at(1), side: "SELL", closing: true, net: -12.5 },
    { ticket: 1, closing: false, net: null },
  ]);
});

it("tells the first four executions of a group", () => {
  const execs = tradeExecMarks(
    [2, 3, 4, 5, 6].map((ticket) => deal(ticket, 0)),
    [{ ...deal(1, 0), volume: 0.001 }],
  );
  expect(execMarkTip({ index: 0, side: "BUY", execs }, 2).split("\n")).toEqual([
    "Buy 0,001 lot di 1.400,00, membuka posisi",
    ...Array(3).fill("Buy 0,10 lot di 1.400,00, menutup posisi (−12,50)"),
    "dan 2 lainnya",
  ]);
});

it.each([false, true])("one triangle a candle and side points at it from beyond its wick (inverted: %s)", (invert) => {
  const plot = bareChart({ scale: { mode: "normal", invert } }).plot();
  // Tickets 3 and 5 share bar 440 and side, so they make one triangle of two; ticket 4 sells in
  // that bar and gets its own. Tickets 1 and 2 give no shape.
  const execs = tradeExecMarks([deal(1, -3), deal(2, 100), deal(3, 440), deal(4, 440.5, "SELL"), deal(5, 440.9)]);
  const down = invert ? -1 : 1;
  const [low, high] = [plot.scale.y(1439), plot.scale.y(1441)];
  expect(execShapes(execs, plot).map(({ group, tip, base }) => [group.execs.length, tip, base])).toEqual([
    [2, low + 5 * down, expect.closeTo(low + 11.4 * down)],
    [1, high - 5 * down, expect.closeTo(high - 11.4 * down)],
  ]);
});
