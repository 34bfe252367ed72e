import { expect, test } from "vitest";
import type { HistoryDeal } from "../account/closed-profit.ts";
import { withoutEarlier, withoutLater } from "./closed-result.tsx";

const time = (second: number) => new Date(second * 1000).toISOString();
const deal = (ticket: number, position_id: number, volume: number, at: number) =>
  ({ ticket, position_id, volume, time: time(at) }) as HistoryDeal;

test("of a position that closed in part, only the lots that this closed are counted", () => {
  const [before, first, other, second, later] = [
    deal(1, 7, 0.01, 5),
    deal(2, 7, 0.02, 10),
    deal(3, 8, 0.04, 10),
    deal(4, 7, 0.01, 11),
    deal(5, 7, 0.03, 12),
  ];
  expect(withoutLater([later, second, other, first, before], 10_000, new Map([[7, 0.03]]))).toEqual([
    first,
    other,
    second,
  ]);
});

test("of a position that closed whole, a part that others had closed right before isn't counted", () => {
  const [before, first, other, second] = [
    deal(1, 7, 0.03, 9),
    deal(2, 7, 0.01, 10),
    deal(3, 8, 0.04, 10),
    deal(4, 7, 0.01, 10),
  ];
  expect(withoutEarlier([before, first, other, second], new Map([[7, 0.02]]))).toEqual([second, other, first]);
});
