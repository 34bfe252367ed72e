/*
 * Renders one component at a time to static markup, strips the tags and checks the text that is
 * left, so what counts here is wording and number format, not structure. UsdNote is rendered
 * directly, while event rows go through eventText, which puts a kind and its data into an
 * otherwise fixed event. The expected texts rely on the mocked app context, whose currency is USC.
 */
import type { ReactElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { UsdNote } from "../account/figures.tsx";
import { EventRow } from "./event-row.tsx";
import type { ListedEvent } from "./event-text.ts";

// Vitest hoists this call above the imports, so the components already get the mocked context when
// they load.
vi.mock("../base/app-context.ts", () => ({ useApp: () => ({ currency: "USC" }), useAccount: () => ({}) }));

/**
 * Tags are dropped without a space in their place, so texts of neighbouring elements run together.
 */
const textOf = (element: ReactElement) => renderToStaticMarkup(element).replace(/<[^>]*>/g, "");

// 1200 cents are 12 dollars. The last row is a tenth of a cent lost: it rounds to zero and must
// then carry no sign, although one is asked for.
test.each([
  [1200, false, "≈ 12,00 USD"],
  [1200, true, "≈ +12,00 USD"],
  [-1200, false, "≈ −12,00 USD"],
  [-0.1, true, "≈ 0,00 USD"],
])("%d cents in dollars (signed: %s) are %s", (value, signed, shown) => {
  expect(textOf(<UsdNote value={value} signed={signed} />)).toBe(shown);
});

const eventText = (kind: string, data: object, digits?: number) => {
  // The cast lets a test give just the data fields it is about.
  const event = { id: 1, kind, received_at: "2024-06-03T07:00:00.000Z", source: "push", account: null, data };
  return textOf(<EventRow event={event as ListedEvent} clockOffset={0} digits={digits} />);
};

test("a lot below 0.01 keeps its decimals", () => {
  // With two decimals this volume would read 0,00.
  const data = { entry: "IN", type: "BUY", volume: 0.004, symbol: "BTCUSD", price: 65_000 };
  expect(eventText("deal", data)).toContain("0,004 BTCUSD");
});

test.each(["OUT", "OUT_BY"])("a close (%s) is told by the side of its position, with what it brought", (entry) => {
  // A SELL deal closes a BUY position, hence BUY in the expected text. There is no net here, so
  // the result comes from profit.
  const data = { entry, type: "SELL", volume: 0.1, symbol: "XAUUSD", price: 4823.2, profit: -0.8 };
  expect(eventText("deal", data)).toMatch(/^.*Tutup .*BUY 0,10 XAUUSD.*−0,80/);
});

test("a deal that turned a position round is told as such, with what it brought", () => {
  const data = { entry: "INOUT", type: "SELL", volume: 0.5, symbol: "GBPUSD", price: 1.39879, reason: "CLIENT" };
  expect(eventText("deal", { ...data, net: 175.8 })).toMatch(
    /^.*Dibalik oleh .*SELL 0,50 GBPUSD di 1,39879, manual di MT5.*175,80/,
  );
});

test("an entry that was made while ZUV was closed is told as its own, and another's is not", () => {
  const data = { entry: "IN", type: "BUY", volume: 0.1, symbol: "XAUUSD", price: 4822 };
  expect(eventText("deal", { ...data, own: true })).toContain("lewat ZUV");
  expect(eventText("deal", { ...data, own: false })).not.toContain("lewat");
  // The number of a conditional order takes the place of the program's name, while an AI is added
  // behind it.
  expect(eventText("deal", { ...data, own: true, conditional: 4 })).toContain("lewat order bersyarat #4");
  expect(eventText("deal", { ...data, own: true, ai: "mcp:MT5" })).toContain("lewat ZUV, dari AI “MT5”");
});

test("a close is told with what it brought, as soon as that is known", () => {
  const data = { entry: "OUT", type: "SELL", volume: 0.1, symbol: "XAUUSD", price: 4822, profit: 5 };
  expect(eventText("deal", data)).toContain("+5,00");
  // Profit is still 5 in this data, so net has to win over it.
  expect(eventText("deal", { ...data, net: -25.7 })).toContain("−25,70");
});

test("prices keep their last zeros, and other figures get none", () => {
  const coin = { symbol: "PEPEUSD", threshold: 0.0000084 };
  expect(eventText("alert", { ...coin, kind: "price_above" }, 8)).toContain("0,00000840");
  // The eight digits belong to the symbol's price and must not turn an equity of 900 into
  // 900,00000000.
  expect(eventText("alert", { ...coin, kind: "equity_below", threshold: 900 }, 8)).toMatch(/ 900 USC$/);
});

// A level that goes to 0 is told as removed, and data without changes or a type as a cancelled
// order.
test.each([
  [
    { changed: { sl: { from: 1990, to: 1985 }, tp: { from: 2020, to: 0 } } },
    "SL 1.990,00 menjadi 1.985,00, TP 2.020,00 dihapus",
  ],
  [{ type: "BUY_LIMIT", volume: 0.01, price: 1980 }, "BUY LIMIT 0,01 dipasang di 1.980,00"],
  [{}, "Order dibatalkan"],
])("what an AI has done is told with its name: %o", (done, told) => {
  const data = { symbol: "XAUUSD", ticket: 5, ai: "mcp:Claude", ...done };
  expect(eventText("ai_change", data, 2)).toContain(`XAUUSD #5, dari AI “Claude”: ${told}`);
  const sent = eventText("ai_change", { ...data, conditional: 1 }, 2);
  expect(sent).toContain(`XAUUSD #5, lewat order bersyarat #1, dari AI “Claude”: ${told}`);
});

test("a grid that reached its target is told in words", () => {
  const told = eventText("basket", { id: 5, symbol: "XAUUSD", side: "BUY", target: 80, profit: 81.5 });
  expect(told).toContain("Grid BUY XAUUSD mencapai target total 80 USC dan ditutup");
  expect(told).toContain("+81,50");
  // Here closed_so_far stands in for profit, and the text speaks of a part closed, not of a closed
  // grid.
  const part = eventText("basket", { id: 5, symbol: "XAUUSD", side: "BUY", target: 80, closed_so_far: 18 });
  expect(part).toMatch(/mencapai target total 80 USC\. Yang sudah ditutup sejauh ini: .*\+18,00/);
});
