/*
 * Checks the pure functions behind the figures: texts, group names, chart layouts and the sums
 * over accounts. Nothing is rendered; the layouts are called with a width and judged by the labels
 * and positions they return. The expected texts are Indonesian, with a decimal comma and a true
 * minus sign, so they hold only under that locale.
 */
import { expect, test } from "vitest";
import type { AccountSnapshot, AccountView } from "../../shared/status.ts";
import { accountLine, accountTotals } from "./account-totals.ts";
import { barsLayout } from "./bars-layout.ts";
import { analyticDays } from "./choices.ts";
import { deepestBy, latestOf } from "./deepest.ts";
import { equityLayout } from "./equity-layout.ts";
import { GROUP_NAMES } from "./group-names.ts";
import { percentText, winRateText } from "./texts.ts";

const labels = (marks: { label: string }[]) => marks.map(({ label }) => label);

// 24 of 44 is 54.545…, cut to one decimal in a single step. No trades at all gives 0 / 0, which is
// not finite and so reads as a dash.
test("a percentage is rounded once", () => {
  expect([winRateText(24, 44), winRateText(0, 0), percentText(-1.15)]).toEqual(["54,5%", "–", "−1,15%"]);
});

// The running day counts as a whole one from its first minute, so 1 January is 1 both at 00:00 and
// at 23:59.
test("this year's days begin with one", () => {
  const clocks = ["2026-01-01T00:00Z", "2026-01-01T23:59Z", "2026-01-02T00:00Z"];
  expect(clocks.map((clock) => analyticDays("ytd", Date.parse(clock)))).toEqual([1, 1, 2]);
});

test.each([
  ["symbol", "XAUUSDm", { name: "XAUUSD" }],
  ["symbol", "US30.cash", { name: "US30.cash" }],
  ["session", "Late (21-24 UTC)", { name: "Larut malam", under: "04–07 WIB, 05–08 WITA, 06–09 WIT" }],
  ["hour", "09:00", { name: "09.00", under: "waktu server" }],
  ["weekday", "Monday", { name: "Senin" }],
] as const)("the %s %s is named for a reader", (by, group, name) => {
  expect(GROUP_NAMES[by]({ group }, [])).toEqual(name);
});

// XAUUSD and XAUUSDm shorten to the same name, so both stay whole, while EURUSDm has no rival in
// the table and loses its tail.
test("two symbols that would read the same are told by their whole names", () => {
  const groups = ["XAUUSD", "XAUUSDm", "EURUSDm"].map((group) => ({ group }));
  expect(groups.map((one) => GROUP_NAMES.symbol(one, groups).name)).toEqual(["XAUUSD", "XAUUSDm", "EURUSD"]);
});

// Twelve bars, of which only the first is large. Every top must equal the zero line's y, and names
// go back from index 11 in steps of four, so the newest bar is sure to have one.
test("losses hang from the zero line, and periods are named back from the newest", () => {
  const { grid, bars } = barsLayout([-12_500, ...Array(11).fill(-100)], 300);
  expect(labels(grid)).toEqual(["−14 rb", "0", "1.250"]);
  expect(new Set(bars.map(({ top }) => top))).toEqual(new Set([grid[1].y]));
  expect(bars.flatMap(({ named }, i) => (named ? [i] : []))).toEqual([3, 7, 11]);
  expect(bars.flatMap(({ extreme }, i) => (extreme ? [i] : []))).toEqual([0]);
  // The top line keeps its decimal, since as a whole number it would read as a second zero.
  expect(labels(barsLayout([-0.6], 300).grid)).toEqual(["−1", "0", "0,1"]);
});

// 696 is the width a chart is given for printing. The figure is centred on figureMiddle, so 30 to
// its left leaves room for half of the text.
test("nothing written at the first bars is cut off on paper", () => {
  const { bars } = barsLayout([-1234.5, ...Array(21).fill(1)], 696);
  expect(bars.findIndex(({ named }) => named)).toBe(3);
  expect(bars[0].figureMiddle).toBeGreaterThanOrEqual(30);
});

test.each([
  { values: [10_000, 10_400], scale: ["10.000", "10.100", "10.200", "10.300", "10.400"] },
  { values: [10_000, 30_000], scale: ["10 rb", "15 rb", "20 rb", "25 rb", "30 rb"] },
  { values: [148_000_000, 150_000_000], scale: ["148,0 jt", "148,5 jt", "149,0 jt", "149,5 jt", "150,0 jt"] },
  { values: [0], scale: ["−1,0", "−0,5", "0,0", "0,5", "1,0"] },
])("the scale of $values never says the same twice", ({ values, scale }) => {
  // Each point falls in a year of its own, so two points need the year in their dates and a single
  // point does without it.
  const curve = values.map((equity, i) => ({ time: `${2025 + i}-12-30T10:00:00Z`, equity, balance: equity }));
  const { grid, dates } = equityLayout(curve, 800);
  expect(labels(grid)).toEqual(scale);
  expect(labels(dates)).toEqual(values.length === 1 ? ["30 Des"] : ["30 Des 2025", "30 Des 2026"]);
});

// A single point is enough here, because the gutter depends on the last equity alone.
test("the latest equity has room beside the curve, however many digits it has", () => {
  const room = (equity: number) =>
    800 - equityLayout([{ time: "2025-12-30T10:00:00Z", equity, balance: equity }], 800).plotWidth;
  expect([room(10_000), room(98_767_055_039)]).toEqual([76, 131]);
});

// Four points put a date candidate on each of them; the second and third on the 30th are dropped
// because the candidate before them has the same day.
test("a curve of two days names each of them once", () => {
  const times = ["29T23", "30T01", "30T02", "30T03"];
  const curve = times.map((time) => ({ time: `2025-12-${time}:00:00Z`, equity: 1, balance: 1 }));
  expect(labels(equityLayout(curve, 800).dates)).toEqual(["29 Des", "30 Des"]);
});

/**
 * Builds a connected, real USD account with one open position; a test names only what differs. The
 * overrides are spread last, so they win over the defaults.
 */
function account(kept: Partial<AccountSnapshot>, view: Partial<AccountView> = {}): AccountView {
  const last: AccountSnapshot = {
    ...{ name: "", company: "", currency: "USD", leverage: 500, balance: 0, equity: 1500, floating: -100, at: "then" },
    ...{ margin_level: 900, positions: 1, orders: 0, margin_call_level: 100, stop_out_mode: null, trade_mode: null },
    ...{ usd_per_unit: null, ...kept },
  };
  return {
    ...{ key: "k", login: "1", server: "", alias: null, label: "1", color: 0, kind: null, demo: false, online: true },
    ...{ healthy: true, brokerUp: true, heartbeatAgeSec: 0, build: null, ea: null, lastSeen: "", last, ...view },
  };
}

test("only connected real money with a rate is added up", () => {
  const lines = [
    account({ currency: "USC", leverage: 100_000, margin_level: 5 }),
    account({ currency: "EUR", usd_per_unit: 2, positions: 0, margin_level: null }),
    account({ currency: "EUR" }),
    account({ margin_level: 150 }, { demo: true }),
    account({ margin_level: 10 }, { online: false }),
    account({ margin_level: 10 }, { brokerUp: false }),
  ].map((one) => accountLine(one, undefined));
  expect(lines.map(({ leftOut }) => leftOut)).toEqual([
    undefined,
    undefined,
    "no-rate",
    "demo",
    "offline",
    "no-broker",
  ]);
  // 1500 USC count as 15 and 1500 EUR at a rate of 2 as 3000, which makes 3015. Positions and
  // margin also take in the demo account and the one without a rate, as both are connected. The
  // lowest margin is the demo's 150: the 5 at a leverage of 100,000 is passed over, and so are the
  // unconnected accounts' 10s.
  expect(accountTotals(lines)).toMatchObject({
    equity: 3015,
    floating: -201,
    positions: 3,
    holders: 3,
    positionsAway: 2,
    lowestMargin: { figures: { margin_level_pct: 150 } },
  });
  // With no connected account left the sums are undefined, which a reader can tell from a real
  // zero.
  expect(accountTotals(lines.slice(4))).toMatchObject({ equity: undefined, positions: undefined });
});

// Only a strictly later reading replaces the told one: second 1 is older and second 2 is a tie, so
// both keep 1014, while second 3 brings 1000.
test("what the account held before the curve was read is no fall after it", () => {
  const held = (second: number, equity: number) => {
    return { time: `2026-03-02T10:00:0${second}Z`, equity, balance: 1000, floating: equity - 1000 };
  };
  const told = held(2, 1014);
  const latest = [held(1, 1000), held(2, 1000), held(3, 1000), undefined].map((one) => latestOf(told, one).equity);
  expect(latest).toEqual([1014, 1014, 1000, 1014]);
});

// At 690 the equity is 110 below the told 800, so the drawdown grows from 400 to 510 and passes
// the old 500. Its share is measured from a peak of 1000, hence 31%, and it replaces the 40%
// although it is smaller: the percentage goes with the larger amount.
test("the deepest figures keep up with a loss that grows after they were told", () => {
  const now = { time: "", balance: 1000, equity: 800, floating: -200, drawdown: 400, drawdown_pct: 20 };
  const stats = { max_drawdown: 500, max_drawdown_pct: 40, min_equity: 700 };
  const told = [800, 690, 400].map((lowest) => deepestBy({ now, stats }, lowest));
  expect(told).toEqual([
    stats,
    { ...stats, max_drawdown: 510, max_drawdown_pct: 31, min_equity: 690 },
    { max_drawdown: 800, max_drawdown_pct: 60, min_equity: 400 },
  ]);
});
