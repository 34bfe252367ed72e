import { expect, test, vi } from "vitest";
import { setLang } from "../../../shared/i18n/t.ts";
import { because } from "../../../shared/refusals/refusals.ts";
import type { IpcResult } from "../../../shared/result.ts";
import { CLICK, filled, heldCalls, LOST, refusal, VALIDATED } from "../quick-queue/testing.ts";
import { QuickOrders, type QuickPress } from "./quick-orders.ts";

setLang("id");
const NOW = 100_000;
const ORDER = { account: "main", symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1 };
const previewed = (mode = "LIVE"): IpcResult => ({ ok: true, data: { mode, confirm_token: "token" } });

function openButtons(at = 0, toAccount = false) {
  const tool = heldCalls();
  let now = NOW;
  const later = (ms: number) => (now += ms);
  const heard = { openSlip: vi.fn(), enqueue: vi.fn(), say: vi.fn(), sent: vi.fn(), unsure: vi.fn() };
  const takeChartChange = vi.fn(() => ({ at: 0, toAccount: false })).mockReturnValueOnce({ at, toAccount });
  const orders = new QuickOrders({ ...heard, call: tool.call, now: () => now, takeChartChange, hush() {} });
  const press = (how: Partial<QuickPress> = {}) =>
    void orders.sendQuickOrder(CLICK, { mode: "one", seen: true, repeated: false, openSlip: heard.openSlip, ...how });
  return { ...tool, ...heard, orders, press, later };
}

test("a double click opens one slip, for the account that was shown", () => {
  const { press, openSlip, calls } = openButtons();
  press({ mode: "slip" });
  press({ mode: "slip", repeated: true });
  expect(openSlip.mock.calls).toEqual([
    [{ title: "Buy market 0,10 lot", tool: "preview_order", args: ORDER, digits: 2 }],
  ]);
  expect(calls).toEqual([]);
});

test("Beast sends nothing before its question is answered, nor the click that asked it", () => {
  const { press, orders, enqueue } = openButtons();
  press({ mode: "beast", seen: false });
  expect(orders.asking.get()).toBe(true);
  press({ mode: "beast" });
  orders.asking.set(false);
  expect(enqueue).not.toHaveBeenCalled();
  press({ mode: "beast" });
  press({ mode: "beast", repeated: true });
  expect(enqueue).toHaveBeenCalledTimes(2);
});

test("one click is one order, however the hand goes on", async () => {
  const { press, answer, calls, orders } = openButtons();
  press();
  press();
  await answer(previewed());
  press();
  expect(orders.flying.get()).toBe("BUY");
  await answer(filled(1));
  // The broker was quicker than the second half of a double click.
  press({ repeated: true });
  expect(calls).toEqual([
    ["preview_order", ORDER],
    ["confirm_trade", { confirm_token: "token" }],
  ]);
});

const GONE = "Buy 0,10 lot terkirim, order #7.";
test.each<[(IpcResult | Error)[], said: string | undefined, end: "sent" | "checked" | "bad" | "unsure"]>([
  [[previewed(), filled(2350.5)], `${GONE} Terisi di 2.350,50, selisih +0,30 dari harga saat klik.`, "sent"],
  [[previewed(), filled(2350.2)], `${GONE} Terisi di 2.350,20, sama dengan harga saat klik.`, "sent"],
  [[previewed(), filled(0)], GONE, "sent"],
  [[previewed("DRY_RUN"), VALIDATED], "Mode simulasi: Buy 0,10 lot divalidasi broker, tidak dikirim.", "checked"],
  [[refusal(because("as_it_came", { words: "no" }))], "Buy 0,10 lot tidak dikirim. no", "bad"],
  [[new Error("broken")], "Buy 0,10 lot tidak dikirim. broken", "bad"],
  [[previewed(), refusal(because("as_it_came", { words: "no" }))], "Buy 0,10 lot gagal dikirim. no", "bad"],
  [[previewed(), LOST], undefined, "unsure"],
  [[previewed(), new Error("broken")], undefined, "unsure"],
])("one-click answered %j says %s", async (replies, said, end) => {
  const { press, answer, say, sent, unsure, calls, orders } = openButtons();
  press();
  for (const reply of replies) await answer(reply);
  expect(say.mock.calls).toEqual(said ? [[said, end === "bad"]] : []);
  expect([sent.mock.calls.length > 0, unsure.mock.calls.length > 0]).toEqual([end === "sent", end === "unsure"]);
  expect([calls.length, orders.flying.get()]).toEqual([replies.length, undefined]);
});

test.each([
  ["one", 2499, 0],
  ["beast", 2499, 0],
  ["beast", 2500, 1],
] as const)("in mode %s, %i ms after another chart became active, a click sends %i", (mode, ago, first) => {
  const { press, calls, enqueue, later } = openButtons(NOW - ago);
  const out = () => calls.length + enqueue.mock.calls.length;
  press({ mode });
  expect(out()).toBe(first);
  later(699);
  press({ mode });
  expect(out()).toBe(2 * first);
  later(1);
  press({ mode });
  expect(out()).toBe(2 * first + 1);
});

test.each([
  [false, "Chart aktif baru berganti ke XAUUSD. Klik Buy sekali lagi untuk mengirim."],
  [true, "Akun aktif baru berganti. Klik Buy sekali lagi untuk mengirim ke akun ini."],
])("a click that is held back tells what has changed (the account: %s)", (toAccount, said) => {
  const { press, say } = openButtons(NOW, toAccount);
  press();
  expect(say.mock.calls).toEqual([[said, true]]);
});
