/*
 * Checks on one small history that withoutLater keeps to the lots a close has taken itself.
 */
import { expect, test } from "vitest";
import type { HistoryDeal } from "../account/closed-profit.ts";
import { withoutLater } from "./closed-result.tsx";

test("of a position that closed in part, only the lots that this closed are counted", () => {
  const time = (second: number) => new Date(second * 1000).toISOString();
  const deal = (ticket: number, position_id: number, volume: number, at: number) =>
    ({ ticket, position_id, volume, time: time(at) }) as HistoryDeal;
  const [before, first, other, second, later] = [
    deal(1, 7, 0.01, 5),
    deal(2, 7, 0.02, 10),
    deal(3, 8, 0.04, 10),
    deal(4, 7, 0.01, 11),
    deal(5, 7, 0.03, 12),
  ];
  // Position 7 may count 0.03 lots from 10 s on: tickets 2 and 4 use them up, so ticket 5 falls
  // out, and ticket 1 is too early. Position 8 has no limit.
  expect(withoutLater([later, second, other, first, before], 10_000, new Map([[7, 0.03]]))).toEqual([
    first,
    other,
    second,
  ]);
});
