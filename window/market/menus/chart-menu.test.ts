/*
 * Checks the chart's menus by their labels, and by whether their entries can run, without running
 * one. Prices, order entries and the count of locked drawings are covered.
 */
import { expect, onTestFinished, test } from "vitest";
import { canRun } from "../../base/widgets/commands.ts";
import { lockAll } from "../../drawings/prefs.ts";
import { chartAreaMenu, deleteAllMenu, plusButtonMenu } from "./chart-menu.ts";
import type { MenuScope } from "./scope.ts";

const AT = { time: 0, timeText: "", candle: false, x: 0, y: 0, clientX: 0, clientY: 0, reset() {} };

/**
 * The cast lets a scope hold just what building the menus reads; `draftOrder` and `orderAtPrice`
 * are missing, so running an order entry would fail.
 */
function scopeWith(facts: Partial<MenuScope>, locks: boolean[] = []): MenuScope {
  const editor = { drawings: { list: locks.map((locked, id) => ({ id, locked })) } };
  return { symbol: "USTEC", digits: 1, lot: 0.01, editor, studies: { list: [] }, ...facts } as unknown as MenuScope;
}

test("the menus offer only prices that the broker takes, also where the chart was painted before it knew their step", () => {
  const market = scopeWith({ tickSize: 0.5, bid: 27_600 });
  const at = { ...AT, price: 27_571.4 };
  const labels = [...chartAreaMenu(market, at), ...plusButtonMenu(market, at.price)].map(({ label }) => label);
  // Five come from the chart's menu (copy, alert, two orders, new order) and four from the plus
  // button's (alert, two drafts, line). A copied drawing would add a tenth.
  expect(labels.filter((label) => label.includes("27.571,5"))).toHaveLength(9);
  expect(labels.join()).not.toContain("27.571,4");
});

test.each([
  [27_599, 5],
  [27_600, 0],
  [27_601, 0],
  [27_602, 0],
  [27_603, 5],
])("with a bid of 27,600 and an ask of 27,602, orders that wait at %d have %d entries to choose", (price, n) => {
  const scope = scopeWith({ bid: 27_600, ask: 27_602 });
  const entries = [...chartAreaMenu(scope, { ...AT, price }), ...plusButtonMenu(scope, price)];
  // Five are three in the chart's menu and two drafts. From bid to ask, both included, none can
  // run.
  expect(entries.filter((item) => /limit|stop|Order baru/.test(item.label) && canRun(item))).toHaveLength(n);
});

test.each([
  [[false, false], false, "Ya, hapus 2 gambar"],
  [[false, true], false, "Ya, hapus 2 gambar (1 terkunci)"],
  [[false, true], true, "Ya, hapus 2 gambar (2 terkunci)"],
])("the question before all drawings go names the locked ones among them (%#)", (locks, all, label) => {
  lockAll.set(all);
  // The lock is shared state and would reach into later tests.
  onTestFinished(() => void lockAll.set(false));
  expect(deleteAllMenu(scopeWith({}, locks).editor)[0].label).toBe(label);
});
