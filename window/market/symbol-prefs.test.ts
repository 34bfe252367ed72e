/*
 * Checks how stored preferences are read when the text in localStorage isn't what the store
 * accepts, and how a broker's suffix is taken off a symbol's name.
 */
import { expect, test, vi } from "vitest";
import { suffixOf, withoutSuffix } from "../symbols/base-name.ts";
import { chosenTimeframe, panelTab } from "./state.ts";
import { baseShareOf, chartKindOf, kindOptionsOf, priceScaleOf } from "./symbol-prefs.ts";

// A value out of range falls back and isn't clamped: a reversal of 9 is above the maximum of 5 and
// reads as 3, while 1.6 lines are in range and round to 2.
test.each([
  ["zuv.tf", "X9", chosenTimeframe, "H1"],
  ["zuv.tf", "m240", chosenTimeframe, "H4"],
  ["zuv.mk.tab", "nowhere", panelTab, "analisis"],
  ["zuv.kind.EURUSD", "renko", chartKindOf("EURUSD"), "renko"],
  ["zuv.kind.EURUSD", "renko", chartKindOf("GBPUSD"), "candles"],
  ["zuv.baseline.EURUSD", "0.99", baseShareOf("EURUSD"), 0.5],
  [
    "zuv.kindopts.EURUSD",
    '{"box":0,"lines":1.6,"reversal":9}',
    kindOptionsOf("EURUSD"),
    { box: null, lines: 2, reversal: 3 },
  ],
  ["zuv.scale.EURUSD", '{"mode":"LOG","invert":"true"}', priceScaleOf("EURUSD"), { mode: "normal", invert: false }],
])("%s stored as %s", (key, text, value, read) => {
  // Answers for the row's key alone, so a store that asks for another key gets null and must give
  // its default.
  vi.stubGlobal("localStorage", { getItem: (asked: string) => (asked === key ? text : null) });
  expect(value.get()).toEqual(read);
});

// XAUUSDm shows the suffix "m", which EURUSDm then loses. GOLD doesn't continue XAUUSD, so there
// is no suffix to take off.
test.each([
  ["XAUUSD", "XAUUSDm", "EURUSDm", "EURUSD"],
  ["xauusd", "XAUUSD.c", "US30", "US30"],
  ["XAUUSD", "GOLD", "EURUSDm", "EURUSDm"],
])("where %s is %s, %s is named %s", (symbol, brokerSymbol, name, base) => {
  expect(withoutSuffix(name, suffixOf(symbol, brokerSymbol))).toBe(base);
});
