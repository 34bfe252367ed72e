/*
 * Times two steps that the position list goes through with 500 made-up rows: sorting them, and
 * comparing a new answer with the last one. Each bench returns a readable figure and whether it
 * stayed under the shared bound; the second also checks that unchanged rows keep their identity,
 * on which memoized rows depend.
 */
import { replaceEqualDeep } from "@tanstack/react-query";
import type { ListedPosition } from "../closing/position-rules.ts";
import { POSITION_SORTERS } from "./list-views.ts";

const SYMBOLS = ["XAUUSD", "EURUSD", "GBPJPY", "BTCUSD", "US500"];

const positions: ListedPosition[] = Array.from({ length: 500 }, (_, i) => {
  // Multiplying by a prime mixes the order but gives the same rows in every run. Prices lie
  // between 1 and 997; row 1 gets 7919 % 997 + 1 = 941. The tickets below stay unique, as 7919
  // shares no factor with 500.
  const price = 1 + ((i * 7919) % 997);
  return {
    ticket: 51_000_000 + ((i * 7919) % 500),
    symbol: SYMBOLS[i % SYMBOLS.length],
    type: i % 2 ? "BUY" : "SELL",
    volume: (1 + (i % 9)) / 100,
    price_open: price,
    price_current: price + 0.5,
    sl: 0,
    tp: 0,
    profit: ((i * 104_729) % 1000) - 500,
    swap: 0,
    magic: 770_077,
    own: true,
    comment: "",
    time: "2024-06-03T10:00:00.000Z",
  };
});

/** The slowest call counts: the first one is the person's too. */
function slowest(calls: (() => void)[]): number {
  const times = calls.map((call) => {
    const started = performance.now();
    call();
    return performance.now() - started;
  });
  return Math.max(...times);
}

const BOUND_MS = 10;
const bound = `under ${BOUND_MS} ms`;
const within = (took: number) => ({ figure: `${took.toFixed(1)} ms`, ok: took < BOUND_MS });

export const benches = [
  {
    what: "500 positions sorted, the slowest of all orders",
    bound,
    run: () => {
      // The first comparison of texts in a process loads the language's rules, once.
      "a".localeCompare("b");
      // `toSorted` copies, so each sorter starts from the same mixed order.
      return within(slowest(Object.values(POSITION_SORTERS).map((sorter) => () => void positions.toSorted(sorter))));
    },
  },
  {
    what: "a new look at 500 positions compared with the last",
    bound: `${bound}, and only the changed row is new`,
    run: () => {
      const answer = structuredClone(positions);
      answer[7].profit += 1;
      let kept = positions;
      const took = slowest([
        () => {
          kept = replaceEqualDeep(positions, answer);
        },
      ]);
      // Counts rows by identity: only row 7 may be a new object.
      const changed = kept.filter((row, i) => row !== positions[i]).length;
      const unchanged = replaceEqualDeep(positions, structuredClone(positions)) === positions;
      return { figure: `${took.toFixed(1)} ms, ${changed} new`, ok: took < BOUND_MS && changed === 1 && unchanged };
    },
  },
];
