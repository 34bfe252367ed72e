import { expect, test } from "vitest";
import { chartAreaMenu, plusButtonMenu } from "./chart-menu.ts";
import type { MenuScope } from "./scope.ts";

test("the menus offer only prices that the broker takes, also where the chart was painted before it knew their step", () => {
  const scope = { symbol: "USTEC", digits: 1, tickSize: 0.5, bid: 27_600, lot: 0.01 };
  const editor = { drawings: { list: [] } };
  const market = { ...scope, editor, studies: { list: [] } } as unknown as MenuScope;
  const at = { price: 27_571.4, time: 0, timeText: "", candle: false, x: 0, y: 0, clientX: 0, clientY: 0, reset() {} };
  const labels = [...chartAreaMenu(market, at), ...plusButtonMenu(market, at.price)].map(({ label }) => label);
  expect(labels.filter((label) => label.includes("27.571,5"))).toHaveLength(9);
  expect(labels.join()).not.toContain("27.571,4");
});
