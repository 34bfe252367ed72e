/*
 * Checks when the cross on a position's line closes directly and when it asks first. `Plot` runs
 * the hook once and keeps its actions; the test then presses under changing account states, and
 * reads `askedClose` for a question and the fake `zuv.tool` for a request.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import type { TradeLineActions } from "../trade-lines/actions.ts";

/**
 * Hoisted, so that the global is there before the imported modules load.
 */
const zuv = vi.hoisted(
  () => Object.assign(globalThis, { zuv: { tool: vi.fn(async () => ({ ok: false })), closing() {} } }).zuv,
);
vi.mock("../../base/app-context.ts", () => ({ useApp: () => ({}), useAccount: () => ({}) }));
vi.mock("../../slip/quick-settings.ts", () => ({ useInstantClose: () => true }));
vi.mock("../context.tsx", () => ({
  useMarket: () => ({ symbol: "XAUUSD", digits: 2, baseName: (name: string) => name }),
  useMarketCandles: () => ({}),
  usePositions: () => [{ ticket: 7, symbol: "XAUUSD", profit: 1 }],
  useOrders: () => [],
}));

import { followChoice } from "../../account/choice.ts";
import { setCurrentAccountKey } from "../../base/state/account-key.ts";
import { askedClose } from "./actions.ts";
import { useTradeLineActions } from "./use-market-trade-layers.ts";

vi.useFakeTimers();

let actions: TradeLineActions;
function Plot() {
  actions = useTradeLineActions();
  return null;
}

test("the cross of a position's line closes at one press, but asks right after a change of account, and until it is accepted", () => {
  // The second key makes this a change of account, from A to B.
  for (const account of ["A", "B"]) setCurrentAccountKey(account);
  // Rendered only once, so later presses must see the new state through these same actions.
  renderToStaticMarkup(<Plot />);
  const press = (aimed = true) => actions.onClose?.({ id: "p7", kind: "entry", price: 1, label: "" }, aimed);
  press();
  expect([askedClose.get(), zuv.tool.mock.calls]).toEqual([{ ticket: 7, isStray: false }, []]);
  askedClose.set(null);
  // Lets the time after the change run out, so that only the choice of A while B is active can
  // cause the next question.
  vi.advanceTimersByTime(3000);
  followChoice({ activeAccount: "B", chosenAccount: "A" });
  press();
  expect([askedClose.get(), zuv.tool.mock.calls]).toEqual([{ ticket: 7, isStray: false }, []]);
  askedClose.set(null);
  followChoice({ activeAccount: "B", chosenAccount: "B" });
  // Pressed as it had only just come under the pointer.
  press(false);
  expect([askedClose.get(), zuv.tool.mock.calls]).toEqual([{ ticket: 7, isStray: true }, []]);
  askedClose.set(null);
  press();
  expect(askedClose.get()).toBe(null);
  // Exactly one call also shows that the three earlier presses sent nothing.
  expect(zuv.tool).toHaveBeenCalledExactlyOnceWith("preview_close_position", { ticket: 7, account: "B" });
});
