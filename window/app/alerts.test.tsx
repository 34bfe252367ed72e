/*
 * Checks which symbol Alerts passes to its screen after a switch of accounts: that of the
 * account's own stored chart, or else the one last chosen.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { setCurrentAccountKey } from "../base/state/account-key.ts";
import { fakeStorage } from "../base/state/testing.ts";
import { Alerts } from "./alerts.tsx";

vi.mock("../alerts/screen.tsx", () => ({ AlertsScreen: ({ chartSymbol }: { chartSymbol: string }) => chartSymbol }));

test.each([
  ["with the symbol of its own chart", "demo:1", "XAUUSD"],
  ["where it has none yet, with that of the account before", "demo:2", "BTCUSD"],
])("after a switch of accounts a new alert begins %s", (_, account, symbol) => {
  const storage = fakeStorage();
  storage.set("zuv.symbol", "BTCUSD");
  storage.set("zuv.multi.demo:1", JSON.stringify({ lay: "x", slots: [{ symbol: "XAUUSD", tf: "H1" }], sync: {} }));
  setCurrentAccountKey(account);
  expect(renderToStaticMarkup(<Alerts />)).toBe(symbol);
});
