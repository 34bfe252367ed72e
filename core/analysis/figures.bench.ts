import { computePerformance } from "./performance/summary.ts";
import { account, gold, order, position, tenYearsOfDeals, unix } from "./sample-account.ts";
import { stressTest } from "./stress.ts";

/** A tool is called now and then, so the slowest run counts: the first, before anything is compiled. */
function within(boundMs: number, work: () => unknown): { figure: string; ok: boolean } {
  const times = Array.from({ length: 5 }, () => {
    const started = performance.now();
    work();
    return performance.now() - started;
  });
  const [best, worst] = [Math.min(...times), Math.max(...times)];
  return { figure: `${best.toFixed(0)} to ${worst.toFixed(0)} ms`, ok: worst < boundMs };
}

function manyDeals() {
  const deals = tenYearsOfDeals(unix("2016-01-04T00:00"));
  return within(300, () => computePerformance(deals, "daily"));
}

/** Every symbol, as the risk report asks; shorts that are never stopped out take the longest search. */
function manyOrders() {
  const symbols = Array.from({ length: 50 }, (_, i) => `S${i}`);
  const infos = new Map(symbols.map((symbol) => [symbol, gold({ symbol })]));
  const positions = symbols.map((symbol) => position("SELL", 0.1, 2000, { symbol }));
  const orders = Array.from({ length: 200 }, (_, i) => order("SELL_LIMIT", 0.01, 2010 + i, "S0"));
  const state = { positions, orders, account: account({ equity: 1e9, margin: 10_000, stop_out_level: 50 }) };
  return within(200, () => {
    for (const [symbol, info] of infos) {
      stressTest({ ...state, symbol, info, valuePerPoint: 100, marginPerLot: 2000 });
    }
  });
}

export const benches = [
  { what: "Performance of 100,000 deals by day", bound: "300 ms", run: manyDeals },
  { what: "Stress tests of 50 symbols with 200 waiting orders", bound: "200 ms", run: manyOrders },
];
