/*
 * Checks the sentences that tell a user what a newer slip changes and which slips still wait, with
 * previews that differ only in what each case overrides.
 */
import { expect, test } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { insteadText, waitingText } from "./instead.ts";
import type { SlipPreview } from "./preview.ts";

// The expected texts are English with decimal points, so the language has to be set before the
// tests run.
setLang("en");

const order = (volume: number, more: object = {}): SlipPreview =>
  ({
    about: { action: "open", symbol: "EURUSD", side: "BUY", type: "market" },
    order: `BUY MARKET ${volume} EURUSD`,
    entry_price: 1.1,
    sl: 1.095,
    tp: null,
    ...more,
  }) as SlipPreview;
const limit = { about: { action: "open", symbol: "EURUSD", side: "BUY", type: "limit" } };
/**
 * A modify carries its stop as a from/to pair, and only `to` is compared: 1.09 against 1.095,
 * while 1.08 never shows.
 */
const change = (sl: number) => order(0.02, { about: { action: "modify", ticket: 7 }, sl: { from: 1.08, to: sl } });

// Both slips share the larger number of decimals: the older stop 1.095 needs three, so 1.12 reads
// 1.120. A market order's entry price isn't compared, which leaves the last case without changes.
test.each([
  [
    "lots and stop",
    order(0.02),
    order(0.2, { sl: 1.09 }),
    ": BUY MARKET 0.02 EURUSD → BUY MARKET 0.20 EURUSD; SL 1.095 → 1.090.",
  ],
  [
    "a target more, and no stop",
    order(0.02),
    order(0.02, { sl: null, tp: 1.12 }),
    ": SL 1.095 → Not set; TP Not set → 1.120.",
  ],
  [
    "the price of a waiting order",
    order(0.02, limit),
    order(0.02, { ...limit, entry_price: 1.05 }),
    ": Price 1.100 → 1.050.",
  ],
  ["where a stop is moved to", change(1.09), change(1.095), ": SL 1.090 → 1.095."],
  ["the market's price alone", order(0.02), order(0.02, { entry_price: 1.2 }), "."],
])("a slip that has replaced another tells what is new: %s", (_, older, newer, changes) => {
  expect(insteadText(older, newer, "“Rook”")).toBe(`This slip replaces the earlier one from “Rook”${changes}`);
});

test("a slip names what waits behind it", () => {
  expect(waitingText([order(0.07)])).toMatch(/1 more slip from AIs to answer: BUY MARKET 0\.07 EURUSD\.$/);
  expect(waitingText([order(0.07)], () => "Demo")).toMatch(/0\.07 EURUSD \(Demo\)\.$/);
  // The order lines are equal here, so only the price behind @ tells the two apart.
  const alike = [1.1, 1.05].map((entry_price) => order(0.07, { ...limit, entry_price }));
  expect(waitingText(alike)).toMatch(/0\.07 EURUSD @ 1\.100, .*0\.07 EURUSD @ 1\.050\.$/);
  expect(waitingText([])).toBe("");
});
