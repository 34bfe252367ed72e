import { expect, test } from "vitest";
import { brokerCandles } from "../../analysis/testing.ts";
import { readCandles } from "./read-candles.ts";
import "../../../test/owners-call.ts";

const history = brokerCandles(Array.from({ length: 2600 }, (_, i) => i));

/** `back` is how many candles from the newest of the history a request's page ends. */
function terminal(back: (start: number) => number) {
  const asked: string[] = [];
  const getCandles = async (_symbol: string, _timeframe: string, count: number, start = 0) => {
    asked.push(`${count}@${start}`);
    // Counted from the newest end. The lower bound of 0 matters on the last page: a negative start
    // would make slice count from the end and return nothing.
    const end = history.length - back(start);
    return history.slice(Math.max(0, end - count), end);
  };
  return { asked, getCandles };
}

// Columns: name, count, until, back, the requests expected as count@start, and the slice of
// history expected. In the fourth case the first page ends one candle early, so the pages share
// candle 1599 and 2000 asked give 1999.
test.each<[string, number, number | undefined, (start: number) => number, string, number, number]>([
  ["the last page is as short as needed", 2100, undefined, (start) => start, "1000@0 1000@1000 100@2000", 500, 2600],
  ["a short page ends the history", 5000, undefined, (start) => start, "1000@0 1000@1000 1000@2000", 0, 2600],
  [
    "a page that reaches the time is the last",
    5000,
    history[700].time,
    (start) => start,
    "1000@0 1000@1000",
    600,
    2600,
  ],
  ["a candle opens between two pages", 2000, undefined, (start) => start || 1, "1000@0 1000@1000", 600, 2599],
  ["an old expert ignores the start", 50_000, undefined, () => 0, "1000@0 1000@1000", 1600, 2600],
])("%s", async (_name, count, until, back, asked, from, to) => {
  const broker = terminal(back);
  expect(await readCandles(broker, "XAUUSD", "H1", count, until)).toEqual(history.slice(from, to));
  expect(broker.asked.join(" ")).toBe(asked);
});
