/*
 * Checks when setEaAlert sets an expert's alert, refuses it or asks first, by its answer and by
 * the calls that reach a mocked callTool. Each test gives the mock its own tool answers, which
 * serve as the price or the account of that moment. One mock serves all tests, and the code under
 * test remembers an unanswered request between calls, so what one test leaves behind can reach the
 * next.
 */
import { expect, test, vi } from "vitest";
import { setEaAlert } from "./set.ts";

/**
 * Vitest moves vi.mock above the imports, so the function it hands out has to be hoisted too, or
 * it wouldn't exist yet.
 */
const callTool = vi.hoisted(() => vi.fn());
vi.mock("../../base/data/call-tool.ts", () => ({ callTool }));

test.each([
  ["floating_below", "200", "Floating di bawah 200,00 USC sudah terjadi: sekarang −35,20 USC"],
  ["floating_below", "-20", "sudah terjadi"],
  ["floating_below", "-200", undefined],
  ["equity_below", "1000", "sudah terjadi"],
  ["equity_below", "900", undefined],
  // No position is open.
  ["margin_level_below", "150", undefined],
  ["price_above", "4000", "sudah terjadi"],
  ["price_below", "4000", undefined],
] as const)("%s %s is set unless it would go off at once", async (kind, text, refused) => {
  const answers = {
    get_symbol_info: { bid: 4010, digits: 2 },
    get_account_summary: { floating_profit: -35.2, equity: 964.8, margin_level_pct: null, currency: "USC" },
  };
  // There is no entry for list_alerts, so its data is undefined; setOnce takes anything but an
  // array for an empty list and goes on to set_alert.
  callTool.mockImplementation(async (tool: keyof typeof answers) => ({ ok: true, data: answers[tool] }));
  const symbol = kind.startsWith("price") ? "XAUUSD" : undefined;
  const answer = await setEaAlert({ kind, text, symbol, account: "a" });
  if (refused) {
    expect(answer).toEqual({ ok: false, error: expect.stringContaining(refused) });
    expect(callTool).not.toHaveBeenCalledWith("set_alert", expect.anything());
  } else {
    expect(callTool).toHaveBeenLastCalledWith("set_alert", { kind, value: Number(text), account: "a", symbol });
  }
  // The check for calls that weren't made looks at all calls since the last clearing: a set_alert
  // left over from this row would fail a later one.
  callTool.mockClear();
});

test("a level that seems to be another symbol's is set once it is said again", async () => {
  callTool.mockImplementation(async () => ({ ok: true, data: { bid: 101_520, digits: 2 } }));
  const gold = { kind: "price_below", text: "4785", symbol: "BTCUSD", account: "a" } as const;
  expect(await setEaAlert(gold)).toEqual({ ok: false, error: expect.stringContaining("BTCUSD sekarang 101.520,00") });
  expect(callTool).not.toHaveBeenCalledWith("set_alert", expect.anything());
  await setEaAlert({ ...gold, saidAgain: true });
  expect(callTool).toHaveBeenLastCalledWith("set_alert", expect.objectContaining({ value: 4785, symbol: "BTCUSD" }));
});

test.each([
  ["equity_below", "800", true],
  ["equity_below", "8000000", false],
  ["floating_below", "-50000000", true],
  ["floating_below", "-5000000", false],
] as const)("%s %s on an account with 15 million rupiah is asked about: %s", async (kind, text, asks) => {
  const account = { floating_profit: 0, equity: 15_068_160, margin_level_pct: null, currency: "IDR" };
  callTool.mockImplementation(async () => ({ ok: true, data: account }));
  const wanted = { kind, text, account: "a" };
  expect((await setEaAlert(wanted)).ok).toBe(!asks);
  expect((await setEaAlert({ ...wanted, saidAgain: true })).ok).toBe(true);
});

test("one that the expert has got without an answer isn't set twice, but another like it is when it is wanted", async () => {
  const kept: object[] = [{ id: 0, kind: "price_above", threshold: 4866, symbol: "XAUUSD.x" }];
  let isLost = true;
  callTool.mockImplementation(async (tool, { kind, value }) => {
    if (tool === "get_symbol_info") return { ok: true, data: { bid: 4845, digits: 2, symbol: "XAUUSD.x" } };
    if (tool === "list_alerts") return { ok: true, data: kept };
    kept.push({ id: kept.length, kind, threshold: value, symbol: "XAUUSD.x" });
    return isLost ? { ok: false, error: "late" } : { ok: true };
  });
  const press = async () => {
    const { ok } = await setEaAlert({ kind: "price_above", text: "4866", symbol: "XAUUSD", account: "a" });
    return [ok, kept.length];
  };
  // Only id 0 is alike before this press. Id 1 is kept, its answer is lost, and [0] is remembered
  // as what was there before.
  expect(await press()).toEqual([false, 2]);
  isLost = false;
  // Id 1 is alike but not among the remembered [0], so it counts as the lost one, and nothing more
  // is set.
  expect(await press()).toEqual([true, 2]);
  // The success before cleared the memory: ids 0 and 1 both count as there already, and a third is
  // set.
  expect(await press()).toEqual([true, 3]);
});
