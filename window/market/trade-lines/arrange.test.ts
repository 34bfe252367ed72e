/*
 * Checks which trade lines arrangeLines gives to be drawn, in what order, short or in full, and
 * with what labels. Most cases share the trades in LINES and vary the mode and the state of the
 * hand: what is hovered, picked or dragged.
 */
import { expect, test } from "vitest";
import { arrangeLines } from "./arrange.ts";
import type { TradeLineMode } from "./group-lines.ts";
import { entry, level, yOf } from "./testing.ts";
import type { HandState } from "./trade-hand.ts";
import type { TradeLine } from "./trade-line.ts";

/**
 * Made for grouping: p1 and p3 are buys 10 apart and merge, p2 lies between them but is a sell,
 * and p4 is a buy 18 above p3, too far to join. The take profit of p2 is only an addition to its
 * entry, so it has no line of its own until it is dragged.
 */
const LINES: TradeLine[] = [
  entry("p1", "BUY", 300, { profit: 10 }),
  level("p1", "sl", 200),
  entry("p2", "SELL", 305, { add: [{ ...level("p2", "tp", 305), note: (price) => `${price}, +5` }] }),
  entry("p3", "BUY", 310, { profit: -25.5, volume: 0.2 }),
  entry("p4", "BUY", 328),
  { id: "avg:BUY", kind: "avg", price: 312, label: "" },
];
const arranged = (mode: TradeLineMode, state: HandState = {}, lines = LINES) =>
  arrangeLines(lines, mode, { y: yOf, digits: 1 }, state).draw;
/** Short lines in brackets. */
const shown = (draw: readonly TradeLine[]) => draw.map(({ id, short }) => (short ? `(${id})` : id)).join(" ");

// Hovering p2 merely draws it in full. Picking p1 takes it out of its group, and p3, now alone, is
// a short line again and no group.
test.each<[TradeLineMode, HandState, string]>([
  ["hidden", {}, ""],
  ["all", {}, "p1 p1:sl p2 p3 p4 avg:BUY"],
  ["compact", {}, "(p1:sl) (p2) (p4) avg:BUY (g:BUY:p3)"],
  ["compact", { hovered: "p2" }, "(p1:sl) p2 (p4) avg:BUY (g:BUY:p3)"],
  ["compact", { picked: "p1" }, "p1 p1:sl (p2) (p3) (p4) avg:BUY"],
])("mode %s with %j paints %s", (mode, state, ids) => expect(shown(arranged(mode, state))).toBe(ids));

test("a group's line tells its lots, prices and profit", () => {
  // The price is the middle of 300 and 310, not weighted by lots. The profit is 10 - 25.5 = -15.5,
  // and its text of 6 characters is what `chars` counts.
  expect(arranged("compact").at(-1)).toMatchObject({
    price: 305,
    tag: "×2",
    label: "BUY ×2 · 0,30 lot · 300,0 – 310,0 · −15,50",
    pl: { chars: 6, tone: "down" },
  });
  // Here 0.005 and 0.1 lot need a third decimal, where the sum above is written with two. Orders
  // have no profit, so the label ends with the prices.
  const orders = [entry("o1", "BUY LIMIT", 100, { volume: 0.005 }), entry("o2", "BUY LIMIT", 101)];
  expect(arranged("compact", {}, orders)[0].label).toBe("BUY LIMIT ×2 · 0,105 lot · 100,0 – 101,0");
  // Two orders at one price give that price once, not a range from 100 to 100.
  const legs = [entry("o1", "BUY LIMIT", 100), entry("o2", "BUY LIMIT", 100)];
  expect(arranged("compact", {}, legs)[0].label).toMatch(/ lot · 100,0$/);
});

test("a level that waits for confirmation is seen in full, though its trade is in a group", () => {
  // Only the held level loses its brackets; its entry p1 stays within the group.
  const lines = LINES.map((line) => (line.id === "p1:sl" ? { ...line, hold: true } : line));
  expect(shown(arranged("compact", {}, lines))).toBe("p1:sl (p2) (p4) avg:BUY (g:BUY:p3)");
});

test("a dragged handle is painted as the level that it would set", () => {
  // With pressY the drag is the pointer's. Without it the label also says that confirmation is
  // awaited, and a drag that hasn't moved yet paints no level.
  const drag = { id: "p2:tp", from: 200, price: 250, pressY: 9, moved: true };
  expect(arranged("all", { drag }).at(-1)).toMatchObject({ kind: "tp", price: 250, label: "TP 250, +5" });
  const byKeys = arranged("all", { drag: { ...drag, pressY: undefined } }).at(-1);
  expect(byKeys?.label).toBe("TP 250, +5, menunggu konfirmasi");
  expect(shown(arranged("all", { drag: { ...drag, moved: false } }))).not.toContain("p2:tp");
});

test("a dragged order doesn't melt into the one that it passes", () => {
  const orders = [entry("o1", "BUY LIMIT", 100), entry("o2", "BUY LIMIT", 200)];
  // At 199 the dragged order is 1 away from the other, as near as the two that merge at 100 and
  // 101 above. It stays apart, in full, and is drawn last.
  const drag = { id: "o1:price", from: 190, price: 199, moved: true };
  expect(shown(arranged("compact", { drag }, orders))).toBe("(o2:price) o1:price");
});
