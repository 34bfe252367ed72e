import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { AccountChoiceNote } from "./choice-note.tsx";

const app = vi.hoisted(() => {
  const [before, active] = ["Old", "New"].map((server) => ({
    key: `${server}:7`,
    label: `7 @ ${server}`,
    kind: "real",
  }));
  const alertsOut = [{ kind: "equity_below", threshold: 9500 }];
  const status = { activeAccount: active.key, chosenAccount: before.key };
  return { status, active, accounts: [{ ...before, alertsOut }, active] };
});
vi.mock("../base/app-context.ts", () => ({ useApp: () => app }));

test("whoever finds another account in the place of theirs reads which alerts nobody watches any more", () => {
  expect(renderToStaticMarkup(<AccountChoiceNote />)).toContain("1 alert EA milik 7 @ Old tidak dipantau lagi.");
});
