/*
 * Checks how lists of broker symbols are named, sorted, searched and cut. Raw symbols from `item`
 * go through `marketRows` or `brokerRows`, and the resulting rows feed the functions that pick or
 * rank, so a change to those two shows up in several tests at once. Order is compared as one
 * string of short names, which makes each expectation a check of sorting as well as of content.
 */
import { expect, test } from "vitest";
import type { SymbolListItem } from "../../core/bridge/records.ts";
import { riskLimits } from "../dev/answers/risk.ts";
import {
  brokerRows,
  marketRows,
  matching,
  meantFirst,
  namedAsIn,
  otherSymbols,
  passes,
  quickRows,
  suggestions,
  withRecent,
} from "./rows.ts";

/**
 * The default path puts a symbol in the Forex group, and the description repeats its name, so a
 * search can hit either.
 */
const item = (symbol: string, more: Partial<SymbolListItem> = {}): SymbolListItem => ({
  symbol,
  description: `About ${symbol}`,
  path: "Forex\\Majors",
  in_market_watch: true,
  trade_allowed: true,
  ...more,
});
const bases = (rows: readonly { base: string }[]) => rows.map(({ base }) => base).join(" ");

test("Market Watch shows its symbols without the account's suffix, unless another one has that name", () => {
  const rows = marketRows(
    [item("XAUUSDc", { path: "CFD\\Gold" }), item("EURUSDc"), item("XAUUSD"), item("US500")],
    "c",
  );
  // XAUUSDc keeps its suffix because XAUUSD is listed too. Its folder fits both the gold and the
  // cfd pattern, and the earlier pattern wins.
  const shown = ["EURUSD Forex", "US500 Forex", "XAUUSD Forex", "XAUUSDc Logam"];
  expect(rows.map(({ base, group }) => `${base} ${group}`)).toEqual(shown);
  // GBPUSDc isn't in Market Watch and still loses its suffix; only a name that is shown as it
  // stands is left alone.
  const named = ["XAUUSDc", "XAUUSD", "EURUSDc", "GBPUSDc"].map(namedAsIn(rows, "c"));
  expect(named.join(" ")).toBe("XAUUSDc XAUUSD EURUSD GBPUSD");
  expect(bases(marketRows([item("EURUSD")], ""))).toBe("EURUSD");
});

test("of the broker's other symbols the account's own kind counts, those that can be traded first", () => {
  const away = (symbol: string, trade_allowed = true) => item(symbol, { in_market_watch: false, trade_allowed });
  // EURSEKc replaces the EURSEK found before it but keeps its place in the map, so the row is
  // tradable and still first.
  const found = brokerRows([away("EURSEK", false), away("EURSEKc"), away("EURHUF", false), item("EURUSDc")], "c");
  expect(found).toMatchObject([
    { base: "EURSEK", tradable: true },
    { base: "EURHUF", tradable: false },
  ]);
  // S100 to S140, of which only S100 can't be traded. With S140 watched, exactly 40 remain, so
  // nothing more is reported; with none watched, 41 exceed the limit.
  const many = brokerRows(
    Array.from({ length: 41 }, (_, i) => away(`S${100 + i}`, i > 0)),
    "",
  );
  const { rows, more } = otherSymbols(many, marketRows([item("S140")], ""));
  expect([rows.length, more, rows[0].base, rows.at(-1)?.base]).toEqual([40, false, "S101", "S100"]);
  expect(otherSymbols(many, []).more).toBe(true);
});

test("a typed name suggests the symbol itself, then its beginnings, Market Watch before the broker", () => {
  const watched = marketRows(
    ["AUDUSD", "USD", "USDJPY"].map((symbol) => item(symbol)),
    "",
  );
  const found = brokerRows(
    ["XUSDX", "USDZAR"].map((symbol) => item(symbol, { in_market_watch: false })),
    "",
  );
  expect(bases(suggestions(watched, found, "usd"))).toBe("USD USDJPY AUDUSD USDZAR XUSDX");
  expect(bases(matching(watched, "about usdj"))).toBe("USDJPY");
  const gold = marketRows([item("XAUUSDc", { description: "Gold" })], "c");
  // "xauusdc" is found by the start of the broker's name. "c" finds nothing: the short name and
  // description lack it, and the full name only ends with it.
  expect(["xauusdc", "c"].map((query) => bases(suggestions(gold, [], query)))).toEqual(["XAUUSD", ""]);
});

test.each([
  ["gbp", "GBPUSD GBPAUD GBPJPY EURGBP"],
  ["xa", "XAUUSD XAGUSD"],
  ["eurgbp", "EURGBP"],
])("Enter after %s takes what begins with it, first what is starred or allowed: %s", (query, order) => {
  const rows = marketRows(
    ["EURGBP", "GBPAUD", "GBPJPY", "GBPUSD", "XAGUSD", "XAUUSD"].map((symbol) => item(symbol)),
    "",
  );
  // The rank of the match outweighs stars and recent use: for "gbp", the recently used EURGBP
  // still comes last.
  const quick = quickRows(rows, ["XAUUSD"], ["EURGBP"]);
  const isAllowed = (base: string) => base === "GBPUSD";
  expect(bases(meantFirst(matching(rows, query), query, quick, isAllowed))).toBe(order);
});

test("the five last symbols are kept, and those that left Market Watch aren't offered", () => {
  // The second A moves to the front instead of appearing twice, and F then pushes out B as the
  // sixth.
  const recent = ["A", "B", "C", "A", "D", "E", "F"].reduce<string[]>(withRecent, []);
  expect(recent.join("")).toBe("FEDAC");
  expect(bases(quickRows(marketRows([item("A"), item("E"), item("Z")], ""), ["Z", "A"], recent))).toBe("Z A E");
});

test.each([
  ["XAUUSD", "XAUUSD.x", true],
  ["XAUUSD.x", "XAUUSD.x", true],
  ["BTCUSD", "BTCUSDc", true],
  ["XAUUSD.micro", "XAUUSD.micro", false],
])("%s passes limits that allow XAUUSD and BTCUSDc, if the broker calls it %s: %s", (base, brokerSymbol, passed) => {
  const server_limits = {
    ...riskLimits(),
    allowed_symbols: ["XAUUSD", "BTCUSDc"],
    magic: 1,
    order_magic: "ea" as const,
  };
  // Either list is enough: the short name in the first or the broker's name in the second. Both
  // compare whole names, so XAUUSD.micro fails although XAUUSD is allowed.
  const limits = { server_limits, allowed_here: ["XAUUSD.x", "BTCUSDc"] };
  expect(passes(limits, base, brokerSymbol)).toBe(passed);
});
