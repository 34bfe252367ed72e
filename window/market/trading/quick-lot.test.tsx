import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { setCurrentAccountKey } from "../../base/state/account-key.ts";
import { type QuickLot, useQuickLot } from "./quick-lot.ts";

let lot: QuickLot;
function Field({ symbol }: { symbol: string }) {
  lot = useQuickLot(symbol, undefined, undefined);
  return null;
}

function lotOn(account: string, symbol = "XAUUSD"): QuickLot {
  setCurrentAccountKey(account);
  renderToStaticMarkup(<Field symbol={symbol} />);
  return lot;
}

test("a lot that was typed on one account never stands ready on another, nor for another symbol", () => {
  lotOn("Cent:1").setLotText("3");
  const shown = [lotOn("Cent:1"), lotOn("Real:2"), lotOn("Cent:1", "EURUSD")].map(({ lot }) => lot);
  expect(shown).toEqual([3, 0.01, 0.01]);
});
