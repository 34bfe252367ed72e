/*
 * Renders the account note to static markup over a mocked app context and tool answer, and looks
 * for whole sentences in the result. Static rendering runs no effects, so what the note loads in
 * an effect can't appear here. The tests share one `app` object and the second changes it in
 * place, so the first has to run before it.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { AccountChoiceNote } from "./choice-note.tsx";

/**
 * Hoisted along with `vi.mock`, which is moved above the imports and whose factory hands this
 * object out.
 */
const app = vi.hoisted(() => {
  const [before, between, active] = ["Old", "Mid", "New"].map((server) => ({
    key: `${server}:7`,
    label: `7 @ ${server}`,
    kind: "real",
  }));
  const alertsOut = [{ kind: "equity_below", threshold: 9500 }];
  const status = { activeAccount: active.key, chosenAccount: before.key };
  return { status, active, accounts: [before, { ...between, alertsOut }, active] };
});
vi.mock("../base/app-context.ts", () => ({ useApp: () => app }));
vi.mock("../base/data/use-tool.ts", () => {
  // The zero has to stay out of the sentence: only the 2 and the 1 are expected below.
  const standing_still = { conditional_orders: 2, auto_stops: 1, grid_targets: 0 };
  return { useTool: () => ({ data: { armed: [{ account: "Old:7", conditional_orders: 2, standing_still }] } }) };
});

test("whoever finds another account in the place of theirs reads what stands still there, and on one in between", () => {
  const text = renderToStaticMarkup(<AccountChoiceNote />);
  expect(text).toContain("Akun 7 @ Old tidak terhubung saat 7 @ New tersambung.");
  expect(text).toContain(
    "Di akun 7 @ Old: order bersyarat yang tidak dipantau 2, stop otomatis yang tidak berjalan 1.",
  );
  expect(text).toContain("Di akun 7 @ Mid: alert EA yang tidak dipantau 1.");
});

test("on an account with the login of another, its user reads that the other's own limits don't hold", () => {
  const here = { ...app.active, online: true, limitsLeft: "7 @ Old" };
  // With the active account also the chosen one nothing stands in, so the note gets as far as
  // `limitsLeft`, which counts only while the account is online.
  Object.assign(app, { active: here, status: { activeAccount: here.key, chosenAccount: here.key } });
  expect(renderToStaticMarkup(<AccountChoiceNote />)).toContain("Batas risiko khusus 7 @ Old tidak berlaku di sini.");
});
