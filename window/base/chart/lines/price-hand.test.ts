/*
 * Checks when a drag yields a new price and which one, by driving a hand through presses, pulls
 * and key steps with a bare store behind it. No chart is needed, since `pull` takes the height and
 * the price as separate arguments.
 */
import { expect, test } from "vitest";
import { store } from "../../state/store.ts";
import { type PriceDrag, PriceHand } from "./price-hand.ts";

const newHand = () => new PriceHand(store<PriceDrag | undefined>(undefined));
const line = { id: "p1:sl", price: 1.2345 };
const other = { id: "p1:tp", price: 1.25 };

// The press is at 100 and the slack is 3: 103 is still a tremor, 104 a move. Once moved, the slack
// no longer counts, so a return to 101 reports its price.
test.each<[string, (hand: PriceHand) => void, number | undefined]>([
  ["a tremor of three pixels", (hand) => hand.pull(line, 103, 1.23), undefined],
  ["a move", (hand) => hand.pull(line, 104, 1.23), 1.23],
  ["a move back near the press", (hand) => [hand.pull(line, 140, 1.2), hand.pull(line, 101, 1.2344)], 1.2344],
  ["a move back to its price", (hand) => [hand.pull(line, 140, 1.2), hand.pull(line, 100, 1.2345)], undefined],
  ["a move given up", (hand) => [hand.pull(line, 140, 1.2), hand.cancel(), hand.pull(line, 150, 1.1)], undefined],
  ["a move over another line", (hand) => hand.pull(other, 140, 1.2), undefined],
])("a press, %s and a release", (_, moves, reported) => {
  const hand = newHand();
  hand.press(line, 100);
  moves(hand);
  // Dropping another line must leave this drag alone, and a second drop of the same line must
  // report nothing.
  expect(hand.drop(other)).toBeUndefined();
  expect(hand.drop(line)).toBe(reported);
  expect(hand.drop(line)).toBeUndefined();
});

test("where prices go in steps, keys do as well", () => {
  const hand = newHand();
  const index = { id: "p1:sl", price: 5000.25 };
  // A point of 0.01 is less than a step, so each -1 takes a whole 0.25: 5000.25, 5000, 4999.75.
  // Then 100 points add 1, which makes 5000.75.
  for (const points of [-1, -1, 100]) hand.nudge(index, points, { digits: 2, tickSize: 0.25 });
  expect(hand.drop(index)).toBe(5000.75);
});

test("keys add up in whole points, and a pointer that passes by leaves them alone", () => {
  const hand = newHand();
  // 109 points of 0.0001 on 1.2345 make 1.2454. The pull after it does nothing, as a move by keys
  // has no `pressY`.
  for (const points of [10, 100, -1]) hand.nudge(line, points, { digits: 4 });
  hand.pull(line, 300, 1.1);
  expect(hand.drop(line)).toBe(1.2454);
});

test("a line that is moved under the hand was taken from where it stood", () => {
  const hand = newHand();
  // The same id at a new price, as when the data change during a drag.
  const movedLine = { ...line, price: 1.24 };
  hand.press(line, 100);
  hand.pull(movedLine, 140, 1.2);
  expect(hand.dragOf(movedLine)).toMatchObject({ from: line.price, price: 1.2 });
  hand.cancel();
  hand.nudge(line, 10, { digits: 4 });
  hand.nudge(movedLine, 10, { digits: 4 });
  expect(hand.dragOf(movedLine)?.from).toBe(line.price);
});
