/*
 * Renders the close-all dialog to static markup with its tool hooks mocked, and checks what it
 * warns of on accounts other than the active one. Effects don't run in such a render, so only the
 * first output is judged.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { AccountSummaryContext, AppContext, type AppContextValue } from "../base/app-context.ts";
import { CloseAllDialog } from "./close-dialog.tsx";

setLang("en");

const ANSWERS: Record<string, unknown> = {
  get_account_summary: { accounts: [{ account: "B", result: { open_positions: 0, pending_orders: 2 } }] },
  list_automations: { armed: [{ account: "C", conditional_orders: 1 }] },
};
// Vitest hoists this above the imports, so ANSWERS is read only when a render calls the hook. A
// tool without an entry gives undefined data, here no pending orders.
vi.mock("../base/data/use-tool.ts", () => {
  const answer = (name: string) => ({ data: ANSWERS[name] });
  return { useTool: answer, useToolForAll: answer };
});

test("whoever closes all reads what other accounts have, those that are away as well", () => {
  const account = (key: string, online: boolean, last: object) => ({ key, login: key, label: key, online, last });
  // A is active and left out. B's live answer replaces its last figures: positions 0 + 3 + 0 = 3,
  // pending orders 2 + 1 + 0 = 3, with D's null as zero.
  const accounts = [
    account("A", true, { positions: 1, orders: 5 }),
    account("B", true, { positions: 4, orders: 0 }),
    account("C", false, { positions: 3, orders: 1 }),
    // Kept by an earlier version.
    account("D", false, { positions: 0, orders: null }),
  ];
  const app = { accounts, active: accounts[0], mode: "LIVE" } as unknown as AppContextValue;
  const position = {
    ticket: 1,
    symbol: "XAUUSD",
    type: "BUY",
    volume: 0.1,
    profit: 1,
    countedSwap: -2,
    own: true,
  } as never;
  const nothing = () => {};
  const dialog = renderToStaticMarkup(
    <AppContext value={app}>
      <AccountSummaryContext value={{} as never}>
        <CloseAllDialog
          ask={{ kind: "close", tickets: [1], locked: 0 }}
          list={[position]}
          {...{ symbol: "XAUUSD", digits: 2, currency: "USD", busy: false, onCancel: nothing, onConfirm: nothing }}
        />
      </AccountSummaryContext>
    </AppContext>,
  );
  expect(dialog).toContain("Swap included: −2.00 USD");
  // Compares the whole list, so an extra plain warning fails too.
  expect([...dialog.matchAll(/<p class="warn">(.*?)<\/p>/g)].map(([, text]) => text)).toEqual([
    "Positions on other accounts stay open: 3 when last read.",
    "Still waiting on other accounts when last read: pending orders 3, conditional orders 1.",
  ]);
});
