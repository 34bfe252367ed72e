/*
 * Renders the quick lot's hook for one account and symbol after another, and checks what it shows
 * once a lot was changed. The typed text, the kept lots and the AI's marks live in module stores
 * that outlast a test, so each test keeps to pairs of account and symbol of its own.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { asActor } from "../../base/data/actor.ts";
import { setCurrentAccountKey } from "../../base/state/account-key.ts";
import { noteListedName } from "../../symbols/listed-name.ts";
import { askAgain, quickMessage, sayOfLot } from "../messages.ts";
import { isLotOfAi, type QuickLot, quickLotField, useQuickLot } from "./quick-lot.ts";

let lot: QuickLot;
function Field({ symbol }: { symbol: string }) {
  lot = useQuickLot(symbol, undefined, undefined);
  return null;
}

/**
 * Static rendering runs no effects: a lot that is set stays in the typed text, and reaches the
 * kept one only through `putBack`.
 */
function lotOn(account: string, symbol = "XAUUSD"): QuickLot {
  setCurrentAccountKey(account);
  renderToStaticMarkup(<Field symbol={symbol} />);
  return lot;
}

test("a lot that an AI has set stays its own until the user has met it; it goes back to what it was", () => {
  lotOn("Real:2", "GBPUSD").setLotText("0.01");
  const before = quickLotField("Real:2", "GBPUSD").text;
  asActor({ source: "chat" }, () => {
    lotOn("Real:2", "GBPUSD").setLotText("0.15");
  });
  expect(isLotOfAi("Real:2", "GBPUSD")).toBe(true);
  quickLotField("Real:2", "GBPUSD").putBack(before);
  expect([lotOn("Real:2", "GBPUSD").lot, isLotOfAi("Real:2", "GBPUSD")]).toEqual([0.01, false]);
});

test("a lot that was typed on one account never stands ready on another, nor for another symbol", () => {
  lotOn("Cent:1").setLotText("3");
  // The typed text counts only where its kept lot is the field's own. The 3 belongs to Cent:1 with
  // XAUUSD, so the other two fall back to the least lot.
  const shown = [lotOn("Cent:1"), lotOn("Real:2"), lotOn("Cent:1", "EURUSD")].map(({ lot }) => lot);
  expect(shown).toEqual([3, 0.01, 0.01]);
});

test("what was said of a lot, or asked about a click with it, goes once that lot is changed", () => {
  const said = { text: "Lot changed to 0.01", bad: false };
  sayOfLot(said);
  expect(quickMessage.get()).toMatchObject(said);
  lotOn("Real:4").typeLot("0,1");
  expect(quickMessage.get()).toBeNull();
  askAgain("Lot 0.1 was set by an AI. Click once more.");
  quickLotField("Real:4", "XAUUSD").putBack("0.01");
  expect(quickMessage.get()).toBeNull();
});

test("a symbol has one lot, also where its chart came along from an account that calls it otherwise", () => {
  lotOn("Real:3").setLotText("0.4");
  noteListedName("Real:3", "XAUUSD", "XAUUSD.x");
  lotOn("Real:3", "XAUUSD.x").setLotText("0.02");
  // Both names lead to one kept lot, so what was set under XAUUSD.x replaces the 0.4.
  expect([lotOn("Real:3").lot, quickLotField("Real:3", "XAUUSD").text]).toEqual([0.02, "0.02"]);
});
