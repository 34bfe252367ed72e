/*
 * Checks how `cardsAndLines` divides findings and actions, and the order it gives them. Both tests
 * share one made-up board of six findings with the ids 100 down to 95.
 */
import { expect, test } from "vitest";
import type { WatchBoardAction } from "../../shared/desks.ts";
import { madeUpBoard } from "../dev/watch-data.ts";
import { cardsAndLines } from "./history.ts";

// Waiting, of unknown fate, won just now, lost the day before, refused, open.
const { findings } = madeUpBoard(1, 6, 0);
/**
 * The moment finding 98 closed, so it has ended "today" on whatever day the tests run.
 */
const now = Date.parse(findings[2].outcome!.closed_at);

/**
 * Each action is `id` milliseconds after `now`, so a higher id is a newer action.
 */
const action = (id: number, status: WatchBoardAction["status"]): WatchBoardAction => ({
  ...{ id, status, watch: "Gold", ticket: 7, do: "close", text: "Closed." },
  created_at: new Date(now + id).toISOString(),
});

test("what goes on is a card before what has ended today, the rest a line, newest first", () => {
  // Action 3 is still new, so it must be missing from the lines.
  const actions = [action(3, "new"), action(2, "unknown"), action(1, "done")];
  const { cards, lines } = cardsAndLines({ findings, actions }, [], now);
  // Finding 100 waits and ranks 2, 99 and 95 go on and rank 1, 98 has ended and ranks 0. Equal
  // ranks keep the order they came in.
  expect(cards.map(({ id }) => id)).toEqual([100, 99, 95, 98]);
  expect(cardsAndLines({ findings: findings.toReversed(), actions }, [], now).cards[0].id).toBe(100);
  expect(lines.map(({ key, tone }) => `${key} ${tone ?? "plain"}`)).toEqual([
    "a2 warn",
    "a1 plain",
    "f97 plain",
    "f96 loss",
  ]);
});

test("a line that is being corrected becomes a card, and twelve lines are kept", () => {
  // Twenty actions and finding 96 make 21 lines, of which the newest 12 stay; 97 has become a
  // card.
  const actions = Array.from({ length: 20 }, (_, id) => action(id, "done"));
  const { cards, lines } = cardsAndLines({ findings, actions }, [97], now);
  expect([cards.map(({ id }) => id).includes(97), lines.length, lines[0].key]).toEqual([true, 12, "a19"]);
});
