/*
 * Renders the whole panel to static markup, with app context and symbol figures mocked, and reads
 * the text that follows the label for the loss at all stops.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import type { ListedPosition } from "../../closing/position-rules.ts";
import { PositionsPanel } from "./positions-panel.tsx";

vi.mock("../../base/app-context.ts", () => ({ useApp: () => ({ currency: "USD" }), useAccount: () => ({}) }));
// No worths, so the result at the stop must come from the position's own profit.
vi.mock("./use-symbol-figures.ts", () => ({ useDigits: () => ({}), useQuotes: () => ({}), useWorths: () => ({}) }));

test.each([undefined, "told"])("beside the loss at all stops stands that waiting orders replace them (%s)", (told) => {
  const gold: ListedPosition = {
    ...{ ticket: 1, symbol: "XAUUSD", type: "SELL", volume: 0.1, price_open: 2000, price_current: 2001, profit: -10 },
    ...{ sl: 2020, tp: 0, swap: 0, magic: 0, comment: "", time: "", levels_to_be_replaced: told },
  };
  const none = () => {};
  const markup = renderToStaticMarkup(
    <PositionsPanel
      {...{
        account: "main",
        chartSymbol: "XAUUSD",
        chartNews: {} as never,
        nameOf: String,
        all: [gold],
        allOrders: [],
      }}
      {...{ can: () => false, digits: 2, quote: undefined, onChanged: none, onHold: none }}
      {...{ onCancelOrder: none, onOpenSymbol: none, onEditLevels: none }}
    />,
  );
  const sums = markup.split("Jika semua SL kena")[1];
  // A SELL that lost 10 on a rise of 1 loses 10 per unit, so the stop 20 above its opening price
  // makes -200. The text has a true minus sign and a decimal comma.
  expect(sums).toContain("−200,00");
  expect(sums.includes("Akun netting: order XAUUSD yang menunggu mengganti SL dan TP")).toBe(told !== undefined);
});
