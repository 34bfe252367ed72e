/*
 * Renders the chart to static markup, once with a single point and once with an empty curve, and
 * expects the left-out symbols to be named both times, without the line on missing history.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { type EquityAnswer, EquityChart } from "./equity-chart.tsx";

test.each([
  ["beside the drawdown", ["2026-03-01T00:00:00Z"], "Drawdown terdalam"],
  ["where none has candles, instead of an account without a past", [], ""],
])("symbols that the curve leaves out are named %s", (_, times, beside) => {
  const held = { balance: 100, equity: 100, floating: 0 };
  const answer = {
    currency: "USD",
    timeframe: "H1",
    now: { ...held, time: "2026-03-02T00:00:00Z", drawdown: 0, drawdown_pct: 0 },
    stats: { max_drawdown: 0, max_drawdown_pct: null, min_equity: 100 },
    unvalued_symbols: ["XAUUSD", "US30"],
    curve: times.map((time) => ({ ...held, time })),
  } as unknown as EquityAnswer;
  // With the tags gone, neighbouring texts join without a space, so the warning's full stop is
  // directly followed by `beside`.
  const text = renderToStaticMarkup(<EquityChart answer={answer} />).replace(/<[^>]*>/g, "");
  expect(text).toContain(`tidak ikut dihitung di kurva equity: XAUUSD, US30.${beside}`);
  expect(text).not.toContain("Belum ada riwayat");
});
