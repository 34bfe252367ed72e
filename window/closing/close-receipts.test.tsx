/*
 * Renders the receipts to static markup to pin down what a partly refused close says as its
 * positions go. The list of open positions is mocked and differs by case. The receipt itself, with
 * both tickets refused, stays the same.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { AppContext, type AppContextValue } from "../base/app-context.ts";
import { setCurrentAccountKey } from "../base/state/account-key.ts";
import { CloseReceipts } from "./close-receipts.tsx";
import { pushCloseReceipt } from "./receipts.ts";

setLang("en");

/**
 * The mocked hook reads this while rendering, so a case has to set it before the markup is made.
 */
let open: number[];
vi.mock("./use-listed-positions.ts", () => ({
  useListedPositions: () => ({ positions: open.map((ticket) => ({ ticket })) }),
}));
vi.mock("../account/use-trade-profit.ts", () => ({
  useTradeProfit: () => undefined,
  useDealsElsewhere: () => undefined,
}));
vi.mock("../account/server-clock.ts", () => ({
  useServerClockOffset: () => undefined,
  lastClockOffset: () => undefined,
}));

test.each([
  [
    [1, 2],
    ["loss copyable: Failed: 2 positions still open.", "loss copyable: No answer."],
  ],
  [[2], ["loss copyable: Failed: 1 position still open.", "loss copyable: No answer.", "Closed by now: #1."]],
  [[], ["muted copyable: No answer.", "Closed by now: #1, #2."]],
])("a refused close of several tells how many of them are open now (%j)", (now, told) => {
  open = now;
  // It has to equal the receipt's account, or nothing would count as closed since.
  setCurrentAccountKey("A");
  const left = { rows: [], validated: 0, notes: ["No answer."], open: [1, 2], refused: [1, 2] };
  pushCloseReceipt({ kind: "TUTUP SEMUA", account: "A", begun: 0, asked: 2, ...left });
  const app = { accounts: [], currency: "USD" } as unknown as AppContextValue;
  const card = renderToStaticMarkup(
    <AppContext value={app}>
      <CloseReceipts />
    </AppContext>,
  );
  // Keeps each paragraph's class beside its text, so a refusal's change from loss to muted is
  // checked too.
  const lines = [...card.matchAll(/<p(?: class="([^"]*)")?>(.*?)<\/p>/g)];
  expect(lines.map(([, tone, text]) => (tone ? `${tone}: ${text}` : text))).toEqual(told);
});
