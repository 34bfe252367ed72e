/*
 * Presses the Sell and Buy buttons' sender by hand and checks what leaves, what is said and what
 * is held back. Each test opens its own `QuickOrders` with mocked listeners; its tool calls wait
 * until the test answers them, so that presses can fall between a preview, its confirmation and
 * the result. One-click orders show up in `calls`, Beast's in `enqueue` and slips in `openSlip`.
 * The active account, the chart's symbol and the held presses are module state that the tests
 * share, and time moves only when a test advances it.
 */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { beforeEach, expect, test, vi } from "vitest";
import { layoutForCount } from "../../../shared/chart-layouts.ts";
import { setLang } from "../../../shared/i18n/t.ts";
import { because } from "../../../shared/refusals/refusals.ts";
import type { IpcResult } from "../../../shared/result.ts";
import { noteVisit } from "../../account/choice.ts";
import { asActor } from "../../base/data/actor.ts";
import { setCurrentAccountKey } from "../../base/state/account-key.ts";
import { setExecutionMode } from "../../base/state/execution-mode.ts";
import { holdPresses, holdUntilHere } from "../../base/state/held-presses.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { whyNotTaken } from "../../base/state/untaken-presses.ts";
import { noteNewlyLive } from "../../slip/quick-settings.ts";
import {
  changeSlot,
  changeUnchosen,
  chooseLayout,
  chooseSymbol,
  followMainChart,
  mayMean,
  meetActiveChart,
} from "../charts/multi-chart.ts";
import { CLICK, filled, heldCalls, LOST, refusal, VALIDATED, validated } from "../quick-queue/testing.ts";
import { setSymbol } from "../state.ts";
import { useQuickLot } from "./quick-lot.ts";
import { QuickOrders, type QuickPress } from "./quick-orders.ts";

// The expected texts are Indonesian, and so are their numbers: 0,10 lot and 2.350,50.
setLang("id");
/**
 * What a preview is asked for after a default press, apart from the clicked price that one-click
 * adds.
 */
const ORDER = { account: "main", symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1 };
/** What comes before anybody has read that doesn't count. */
const PAUSE = " Tunggu sebentar dulu: klik yang beruntun tidak dihitung.";
/**
 * The mode is the one the preview was made in. The token has to come back in `confirm_trade`.
 */
const previewed = (mode = "LIVE"): IpcResult => ({ ok: true, data: { mode, confirm_token: "token" } });

// This replaces the clock as well as the timers, so holds, pauses and deadlines can be checked to
// the millisecond.
vi.useFakeTimers();
// No press is held any more for what the test before has changed.
beforeEach(() => void vi.advanceTimersByTime(3000));

/** An AI sets the lot for the clicks of these tests. */
function LotOfAi() {
  const { setLotText } = useQuickLot(CLICK.symbol, undefined, undefined);
  // Set while rendering, since a static render runs no effects. What counts is that it happens
  // inside `asActor`: that marks the lot as an AI's.
  asActor({ source: "chat" }, () => setLotText("0.1"));
  return null;
}

/**
 * A new sender has no order out and no question open, but what was noted in module state about
 * accounts, symbols and lots still applies to its presses.
 */
function openButtons() {
  const tool = heldCalls();
  const heard = {
    openSlip: vi.fn(),
    enqueue: vi.fn(),
    missed: vi.fn(),
    underWay: vi.fn(),
    say: vi.fn(),
    untaken: vi.fn(),
    refused: vi.fn(),
    askAgain: vi.fn(),
    held: vi.fn(),
    sent: vi.fn(),
    unsure: vi.fn(),
  };
  const orders = new QuickOrders({ ...heard, call: tool.call, hush() {} });
  // Without arguments this is a fresh single click in one-click mode, whose warning has been seen.
  // `how` is spread last, so a test names only what differs.
  const press = (how: Partial<QuickPress> = {}, account = CLICK.account, side = CLICK.side, symbol = CLICK.symbol) =>
    void orders.sendQuickOrder(
      { ...CLICK, account, side, symbol },
      {
        mode: "one",
        seen: true,
        repeated: false,
        age: 0,
        accountName: "Utama",
        openSlip: heard.openSlip,
        waysOn: () => [],
        ...how,
      },
    );
  return { ...tool, ...heard, orders, press };
}

test("a double click opens one slip, for the account that was shown", () => {
  const { press, openSlip, calls } = openButtons();
  press({ mode: "slip" });
  press({ mode: "slip", repeated: true });
  // The slip gets the order's arguments and asks for the preview itself, which is why no tool was
  // called from here.
  expect(openSlip.mock.calls).toEqual([
    [{ title: "Buy market 0,10 lot", tool: "preview_order", args: ORDER, digits: 2 }],
  ]);
  expect(calls).toEqual([]);
});

test("Beast sends nothing before its question is answered, nor the click that asked it", () => {
  const { press, orders, enqueue } = openButtons();
  press({ mode: "beast", seen: false });
  expect(orders.asking.get()).toBe(true);
  // While the question is open, a press counts neither as its answer nor as an order. Only the two
  // presses after it was closed are queued, the repeated one too: in Beast each click of a row is
  // an order.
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
  // Taken at the moment of the click, from which the order has five seconds to leave.
  const leaves_by = Date.now() + 5000;
  press();
  await answer(previewed());
  press();
  expect(orders.flying.get().get("main")).toBe("BUY");
  await vi.advanceTimersByTimeAsync(1200);
  await answer(filled(1));
  // These were on their way when the answer came: the second half of a double click, or the press of an impatient hand.
  press({ repeated: true });
  // The last of these comes 1200 ms after the answer, yet sends nothing: each press prolongs the
  // wait for the next one. Only the gap of 500 ms below ends it.
  for (let clicks = 0; clicks < 3; clicks++) {
    await vi.advanceTimersByTimeAsync(400);
    press();
  }
  expect(calls).toEqual([
    ["preview_order", { ...ORDER, clicked_price: CLICK.click }],
    ["confirm_trade", { confirm_token: "token", leaves_by }],
  ]);
  await vi.advanceTimersByTimeAsync(500);
  press();
  // The third call is the preview of a new order.
  expect(calls).toHaveLength(3);
});

test.each(["one", "beast"] as const)("a press that the window read late, as it hung, sends nothing (%s)", (mode) => {
  const { press, calls, enqueue, askAgain } = openButtons();
  press({ mode, age: 8300 });
  // The age is the time between the press and its handling. A second late press must not pass as
  // the answer to the question that the first one raised.
  press({ mode, age: 8000, repeated: true });
  expect([calls, enqueue.mock.calls]).toEqual([[], []]);
  expect(askAgain).toHaveBeenLastCalledWith("Jendela sempat macet. Klik Buy sekali lagi untuk mengirim.");
  // A fresh press goes out at once. No pause is asked for here, and the message doesn't speak of
  // one.
  press({ mode });
  expect(calls.length + enqueue.mock.calls.length).toBe(1);
});

test.each(["slip", "one", "beast"] as const)(
  "a press while nothing can be sent is told with its reason, and the next one of the row counts (%s)",
  (mode) => {
    const { press, calls, enqueue, openSlip, missed, say } = openButtons();
    const out = () => calls.length + enqueue.mock.calls.length + openSlip.mock.calls.length;
    press({ mode, unready: "MT5 tidak terhubung." });
    expect(say.mock.calls).toEqual([["main", "MT5 tidak terhubung. Klik Buy ini tidak mengirim apa pun.", true]]);
    // Only Beast counts a missed click, as only there each click was meant as an order of its own.
    expect([out(), missed.mock.calls.length]).toEqual([0, mode === "beast" ? 1 : 0]);
    // In the slip and one-click modes a repeated press otherwise sends nothing. Here it counts,
    // because the first of the row had no effect.
    press({ mode, repeated: true });
    expect(out()).toBe(1);
  },
);

test("a click is noted before anything is asked, until it is confirmed", async () => {
  const { press, answer, underWay, calls } = openButtons();
  const noted: [boolean, number][] = [];
  // The number of calls made so far shows the order of events: the note is there before the
  // preview is asked for, and is gone before `confirm_trade` is called.
  underWay.mockImplementation((_, isUnderWay) => noted.push([isUnderWay, calls.length]));
  press();
  await answer(previewed());
  expect(calls).toHaveLength(2);
  expect(noted).toEqual([
    [true, 0],
    [false, 1],
  ]);
});

test("an order that is out holds the clicks of its own account alone, which are told so", () => {
  const { press, calls, untaken } = openButtons();
  press();
  // An order that is out blocks by account, so a slow broker on one doesn't stop the other.
  press({}, "other");
  expect(calls.map(([, { account }]) => account)).toEqual(["main", "other"]);
  expect(untaken).not.toHaveBeenCalled();
  press();
  expect(untaken.mock.calls).toEqual([["Order sebelumnya masih dikirim. Klik Buy ini tidak mengirim apa pun."]]);
  expect(calls).toHaveLength(2);
});

test.each([
  ["SELL", filled(1)],
  ["BUY", filled(1)],
  ["SELL", refusal(because("as_it_came", { words: "Requote." }))],
] as const)("what is said of an order tells of a click on %s that came meanwhile (%#)", async (side, reply) => {
  const { press, answer, say } = openButtons();
  press();
  press({}, "main", side);
  // In the rows with SELL, this repeated press on Buy must not take the place of the Sell click in
  // what is said.
  press({ repeated: true });
  await answer(previewed());
  await answer(reply);
  const name = side === "SELL" ? "Sell" : "Buy";
  expect(say.mock.calls[0][1]).toContain(` Klik ${name} sesudahnya tidak mengirim apa pun.`);
});

test.each([false, true])(
  "a click right after the answer is told as one that sent nothing (double: %s)",
  async (repeated) => {
    const { press, answer, untaken, calls } = openButtons();
    press();
    await answer(previewed());
    await answer(filled(1));
    // The order's own message is out already and can't take up this click any more, so it is told
    // by itself.
    press({ repeated });
    expect(untaken.mock.calls).toEqual([["Klik Buy sesudahnya tidak mengirim apa pun."]]);
    expect(calls).toHaveLength(2);
  },
);

test("an order is told as late from three seconds on until its answer comes", async () => {
  const { press, answer, orders } = openButtons();
  press();
  await answer(previewed());
  // 2900 ms are still in time and 3100 are late. The answer then clears both the late note and the
  // order in flight, or the buttons would stay blocked.
  await vi.advanceTimersByTimeAsync(2900);
  expect(orders.late.get().size).toBe(0);
  await vi.advanceTimersByTimeAsync(200);
  expect(orders.late.get().get("main")).toMatchObject({ side: "BUY", symbol: "XAUUSD" });
  await answer(filled(1));
  expect([orders.late.get().size, orders.flying.get().size]).toEqual([0, 0]);
});

test("right after the answer a press on the same side still belongs to that order, and one on the other side is a new one", async () => {
  const { press, answer, calls } = openButtons();
  press();
  await answer(previewed());
  await answer(filled(1));
  press();
  expect(calls).toHaveLength(2);
  // The wait after an answer holds for the side of that order alone: whoever turns from Buy to
  // Sell isn't finishing a double click.
  press({}, "main", "SELL");
  expect(calls[2]).toMatchObject(["preview_order", { side: "SELL" }]);
  await vi.advanceTimersByTimeAsync(500);
  await answer(previewed());
  await answer(filled(2));
  await vi.advanceTimersByTimeAsync(500);
  press();
  // Two calls for the first Buy, two for the Sell, and the preview of the second Buy.
  expect(calls).toHaveLength(5);
});

test("while an order like it has no answer, one click opens the slip, which says so", async () => {
  const { press, answer, calls, openSlip } = openButtons();
  press();
  // The preview succeeds but brings a reason to look twice, so the token isn't used and the user
  // decides in the slip.
  const why = [because("order_still_out", { symbol: "XAUUSD", side: "BUY" })];
  await answer({ ok: true, data: { mode: "LIVE", confirm_token: "token", why } });
  expect(openSlip.mock.calls).toMatchObject([[{ tool: "preview_order", args: ORDER }]]);
  expect(calls).toHaveLength(1);
});

test("an order that is still being checked doesn't leave any more once all is being closed; the next one does", async () => {
  const { press, answer, calls, say, orders } = openButtons();
  const why = "TUTUP SEMUA ditekan";
  // With nothing out, a halt has nothing to stop, and must not hold the press that comes after it.
  // Nor does the halt of another account stop this one's order.
  orders.halt("main", why);
  press();
  orders.halt("other", why);
  orders.halt("main", why);
  await answer(previewed());
  expect(calls).toHaveLength(1);
  expect(say.mock.calls[0][1]).toBe("Buy XAUUSD 0,10 lot tidak dikirim. TUTUP SEMUA ditekan.");
  await vi.advanceTimersByTimeAsync(1000);
  press();
  await answer(previewed());
  // The halted order stopped at its preview. The new one gets a preview and a confirmation, which
  // makes three.
  expect(calls).toHaveLength(3);
});

test("one click in simulation sends nothing, though LIVE was switched on before MT5 had checked it", async () => {
  setExecutionMode("DRY_RUN");
  const { press, answer, say, calls } = openButtons();
  press();
  setExecutionMode("LIVE");
  // The mode at the click is compared with the preview's. As they differ, the token isn't used: a
  // click made in simulation must not become a real order.
  await answer(previewed());
  expect(calls.map(([tool]) => tool)).toEqual(["preview_order"]);
  const why = "Mode simulasi dimatikan setelah ini diminta.";
  expect(say.mock.calls.map(([, text]) => text)).toEqual([`Buy XAUUSD 0,10 lot gagal dikirim. ${why}`]);
  // The mode is shared by all tests, and the ones below expect none to be set.
  setExecutionMode(undefined);
});

const GONE = "Buy XAUUSD 0,10 lot terkirim, order #7.";
// Whether the order may have left decides the end. An error at the preview is a plain failure,
// since nothing was confirmed yet; the same error at the confirmation leaves it unsure, and
// nothing is said as if it were known. A fill at 2350.5 is 0.30 worse than the clicked 2350.2, and
// a fill price of 0 means that there is none to tell.
test.each<
  [(IpcResult | Error)[], said: string | undefined, end: "sent" | "part" | "checked" | "blocked" | "bad" | "unsure"]
>([
  [[previewed(), filled(2350.5)], `${GONE} Terisi di 2.350,50, lebih buruk 0,30 dari harga saat klik.`, "sent"],
  [[previewed(), filled(2350.2)], `${GONE} Terisi di 2.350,20, sama dengan harga saat klik.`, "sent"],
  [[previewed(), filled(0)], GONE, "sent"],
  [[previewed(), filled(0, 0.05)], `${GONE} Baru 0,05 lot yang terisi.`, "part"],
  [
    [previewed("DRY_RUN"), VALIDATED],
    "Mode simulasi: Buy XAUUSD 0,10 lot divalidasi broker, tidak dikirim.",
    "checked",
  ],
  [
    [previewed("DRY_RUN"), validated(because("trading_blocked_now", { why: [because("account_read_only")] }))],
    expect.stringMatching(/^Mode simulasi: .* tidak dikirim\. MT5 memblokir trading di akun ini/),
    "blocked",
  ],
  [[refusal(because("as_it_came", { words: "no" }))], "Buy XAUUSD 0,10 lot tidak dikirim. no", "bad"],
  [[new Error("broken")], "Buy XAUUSD 0,10 lot tidak dikirim. broken", "bad"],
  [[previewed(), refusal(because("as_it_came", { words: "no" }))], "Buy XAUUSD 0,10 lot gagal dikirim. no", "bad"],
  [[previewed(), LOST], undefined, "unsure"],
  [[previewed(), new Error("broken")], undefined, "unsure"],
])("one-click answered %j says %s", async (replies, said, end) => {
  const { press, answer, say, refused, sent, unsure, calls, orders } = openButtons();
  press();
  for (const reply of replies) await answer(reply);
  // An order that was filled in part counts as sent, but is still said as bad news, as is a check
  // in simulation that finds trading blocked.
  expect(say.mock.calls.map(([, text, bad]) => [text, bad])).toEqual(
    said ? [[said, end === "bad" || end === "part" || end === "blocked"]] : [],
  );
  const isSent = end === "sent" || end === "part";
  expect([sent.mock.calls.length > 0, unsure.mock.calls.length > 0]).toEqual([isSent, end === "unsure"]);
  expect(refused.mock.calls.length > 0).toBe(end === "bad");
  await vi.advanceTimersByTimeAsync(500);
  // As many calls as replies: nothing was tried a second time, not even after a lost answer. The
  // account is free again in each case.
  expect([calls.length, orders.flying.get().size]).toEqual([replies.length, 0]);
});

test.each(["one", "beast"] as const)(
  "in mode %s, a burst of clicks into a change of account sends nothing until the hand has paused",
  (mode) => {
    const { press, askAgain, calls, enqueue } = openButtons();
    const out = () => calls.length + enqueue.mock.calls.length;
    press({ mode }, "A");
    const before = out();
    for (const account of ["A", undefined, "B"]) setCurrentAccountKey(account);
    // The chart is held later than the account, yet the question below speaks of the account: that
    // is the change that matters more to an order.
    holdPresses("chart");
    // Fifty clicks at 200 ms take ten seconds, far longer than a hold lasts by itself. Each held
    // click renews it.
    for (let clicks = 0; clicks < 50; clicks++) {
      press({ mode });
      vi.advanceTimersByTime(200);
    }
    expect(out()).toBe(before);
    const said = "Akun aktif baru berganti. Klik Buy sekali lagi untuk mengirim ke akun ini.";
    expect(askAgain).toHaveBeenLastCalledWith(said + PAUSE);
    vi.advanceTimersByTime(800);
    press({ mode });
    expect(out()).toBe(before + 1);
  },
);

test("on an account that its user only went to look at, the first click sends nothing, however late", () => {
  const { press, askAgain, calls } = openButtons();
  noteVisit("looked at", "to look");
  setCurrentAccountKey("looked at");
  // Ten minutes outlast the hold that follows a change of account, so what asks here is the visit
  // alone.
  vi.advanceTimersByTime(600_000);
  press({}, "looked at");
  // It comes at the same moment as the first one, before anybody could have read the question, and
  // so it is asked again.
  press({}, "looked at");
  const asked = [`Akun aktif sekarang Utama. Klik Buy sekali lagi untuk mengirim ke akun ini.${PAUSE}`];
  expect([calls, askAgain.mock.calls]).toEqual([[], [asked, asked]]);
  vi.advanceTimersByTime(700);
  press({}, "looked at");
  expect(calls).toHaveLength(1);

  // Whoever chose the account knows it.
  noteVisit("chosen", "to look");
  // Choosing the account takes back the note that it was only looked at.
  noteVisit("chosen", undefined);
  setCurrentAccountKey("chosen");
  // This lets the ordinary hold after the change of account run out, which would ask otherwise.
  vi.advanceTimersByTime(3000);
  press({}, "chosen");
  expect(calls).toHaveLength(2);
});

test("the question about an AI's lot is answered by the same click soon after, and by no later or other one", () => {
  const { press, askAgain, calls } = openButtons();
  // The lot and its mark are kept by account, so the account has to be set before the AI sets the
  // lot.
  setCurrentAccountKey("main");
  renderToStaticMarkup(createElement(LotOfAi));
  const sides = ["BUY", "BUY", "SELL", "SELL"] as const;
  // The first Buy asks. The second comes a minute later, when the question has lapsed, and asks
  // anew. The Sell after 3 seconds is another click and asks for itself, and only the same Sell 3
  // seconds later answers it.
  const sent = [60_000, 60_000, 3000, 3000].map((pause, at) => {
    vi.advanceTimersByTime(pause);
    press({}, "main", sides[at]);
    return calls.length;
  });
  expect([sent, askAgain.mock.calls.length]).toEqual([[0, 0, 0, 1], 3]);
  expect(askAgain).toHaveBeenLastCalledWith(`Lot 0,10 diatur oleh AI. Klik Sell sekali lagi untuk mengirim.${PAUSE}`);
});

test("what sends at once since practice asks once more on each account after LIVE was switched on, however late", () => {
  const { press, askAgain, calls, enqueue } = openButtons();
  noteNewlyLive(["main", "second"]);
  vi.advanceTimersByTime(600_000);
  press();
  // The account's note counts in both modes, and an answer on one account says nothing about the
  // other.
  press({ mode: "beast" }, "second");
  expect([calls, enqueue.mock.calls]).toEqual([[], []]);
  expect(askAgain.mock.calls[0]).toEqual([
    `LIVE aktif: order benar-benar dikirim ke broker. Klik Buy sekali lagi untuk mengirim 0,10 lot XAUUSD ke akun Utama.${PAUSE}`,
  ]);
  vi.advanceTimersByTime(3000);
  press();
  press({ mode: "beast" }, "second");
  expect([calls.length, enqueue.mock.calls.length]).toEqual([1, 1]);
});

test.each([150, 350, 600])(
  "clicks every %i ms after another chart became active send nothing until they pause",
  (ms) => {
    const { press, calls } = openButtons();
    holdPresses("chart");
    for (let clicks = 0; clicks < 20; clicks++) {
      // Clicks less than 500 ms apart arrive as repeated ones. Those at 600 ms arrive as single
      // clicks, and must be recognised as one row by their distance alone.
      press({ repeated: clicks > 0 && ms < 500 });
      vi.advanceTimersByTime(ms);
    }
    expect(calls).toEqual([]);
    vi.advanceTimersByTime(700);
    press();
    // What comes after it in the same row is no second order.
    press({ repeated: true });
    expect(calls).toHaveLength(1);
  },
);

test("the first click on a symbol that came with its account asks, however long after, unless its user chose one", () => {
  fakeStorage();
  const { press, askAgain, enqueue } = openButtons();
  let leave = () => {};
  const enter = (account: string) => {
    // The account before is left first, so that its chart is no longer followed when the next one
    // arrives.
    leave();
    setCurrentAccountKey(account);
    leave = followMainChart(account);
    // A minute outlasts the hold after the change, so that only the question about the symbol
    // remains.
    vi.advanceTimersByTime(60_000);
  };
  enter("own");
  setSymbol("XAUUSD");
  enter("demo");
  setSymbol("EURUSD");
  // The user chose this symbol on this account after it had arrived, so there is nothing to ask.
  press({ mode: "beast" }, "demo");
  expect(enqueue).toHaveBeenCalledTimes(1);

  enter("own");
  for (let clicks = 0; clicks < 3; clicks++) press({ mode: "beast" }, "own");
  const said = `Chart aktif sekarang XAUUSD. Klik Buy sekali lagi untuk mengirim.${PAUSE}`;
  // Three clicks without a pause are asked three times; none of them answers the one before.
  expect(askAgain.mock.calls).toEqual([[said], [said], [said]]);
  vi.advanceTimersByTime(1000);
  press({ mode: "beast" }, "own");
  expect(enqueue).toHaveBeenCalledTimes(2);

  // Another account's chart was only looked at, and then this one's was touched.
  enter("demo");
  enter("own");
  press({ mode: "beast" }, "own");
  // The answer given earlier doesn't outlast a round trip to another account: the symbol came with
  // its account again.
  expect([enqueue.mock.calls.length, askAgain.mock.lastCall]).toEqual([2, [said]]);
  enter("demo");
  enter("own");
  // Touching the chart shows that the user has seen it, and takes the place of the question.
  meetActiveChart();
  press({ mode: "beast" }, "own");
  expect(enqueue).toHaveBeenCalledTimes(3);

  // Changed in its own head, another chart doesn't become the active one.
  chooseLayout(layoutForCount(2));
  changeSlot(1, { symbol: "USDJPY" });
  vi.advanceTimersByTime(60_000);
  press({ mode: "beast" }, "own");
  expect([enqueue.mock.calls.length, askAgain.mock.lastCall]).toEqual([3, [said]]);
  // The rest of one burst of clicks is no answer.
  for (let clicks = 0; clicks < 4; clicks++) {
    // Four clicks at 380 ms spread over a second and a half, but no gap is long enough to be an
    // answer. The 700 ms below are.
    vi.advanceTimersByTime(380);
    press({ mode: "beast" }, "own");
  }
  expect(enqueue).toHaveBeenCalledTimes(3);
  vi.advanceTimersByTime(700);
  press({ mode: "beast" }, "own");
  expect(enqueue).toHaveBeenCalledTimes(4);
  // Nor does one that was only zoomed.
  mayMean("USDJPY");
  press({ mode: "beast" }, "own");
  expect([enqueue.mock.calls.length, askAgain.mock.lastCall]).toEqual([4, [said]]);
  // Stops following the last account, or it would go on in the tests below.
  leave();
});

const toBitcoin = () => setSymbol("BTCUSD");
// What counts is who brought the symbol that now stands there. A later choice by the user settles
// it, and an AI that returned to the symbol before leaves nothing to ask about.
test.each<[string, change: () => void, asks: boolean]>([
  ["an AI's request", () => changeUnchosen(toBitcoin), true],
  ["an AI's click", () => asActor({ source: "chat" }, toBitcoin), true],
  ["the user", toBitcoin, false],
  ["an AI, and then the user's choice of it", () => [changeUnchosen(toBitcoin), chooseSymbol("BTCUSD")], false],
  ["an AI that also went back", () => [toBitcoin, () => setSymbol("EURUSD")].forEach(changeUnchosen), false],
])("a symbol that %s has brought asks at the first click, however late: %s", (_, change, asks) => {
  fakeStorage();
  const { press, askAgain, enqueue } = openButtons();
  setSymbol("EURUSD");
  change();
  vi.advanceTimersByTime(600_000);
  // A click that only brings the window to the front falls on the chart, too.
  meetActiveChart();
  press({ mode: "beast" });
  expect([enqueue.mock.calls.length, askAgain.mock.calls.length]).toEqual(asks ? [0, 1] : [1, 0]);
  vi.advanceTimersByTime(3000);
  press({ mode: "beast" });
  vi.advanceTimersByTime(60_000);
  press({ mode: "beast" });
  // One question for each change: the click after it is sent, and so is the one a minute later.
  // Where nothing is asked, all three are.
  expect(enqueue).toHaveBeenCalledTimes(asks ? 2 : 3);
});

test.each(["one", "beast"] as const)(
  "once a click was asked about an AI's symbol, the next one asks about the symbol before, should that be back (%s)",
  (mode) => {
    fakeStorage();
    const { press, askAgain, calls, enqueue } = openButtons();
    setSymbol("EURUSD");
    changeUnchosen(toBitcoin);
    vi.advanceTimersByTime(4000);
    press({ mode }, "main", "BUY", "BTCUSD");
    // Unlike a change that is undone unseen, this one follows a click that was asked about BTCUSD.
    // The user has that symbol in mind, so its return to EURUSD needs a question of its own.
    changeUnchosen(() => setSymbol("EURUSD"));
    for (const sent of [0, 1]) {
      // Slightly more than the 2500 ms of a hold, so that the question comes from the change of
      // symbol and not from a hold.
      vi.advanceTimersByTime(2600);
      press({ mode }, "main", "BUY", "EURUSD");
      expect([calls.length + enqueue.mock.calls.length, askAgain.mock.calls.length]).toEqual([sent, 2]);
    }
  },
);

test("from the choice of another account until that is here, clicks go to neither", async () => {
  const { press, enqueue } = openButtons();
  let here = () => {};
  const held = holdUntilHere("account", new Promise<void>((done) => (here = done)));
  // The hold has no time limit while the account is still on its way.
  vi.advanceTimersByTime(10_000);
  press({ mode: "beast" });
  here();
  await held;
  // The arrival doesn't free the buttons at once; the usual 2500 ms begin only then.
  press({ mode: "beast" });
  expect(enqueue).not.toHaveBeenCalled();
  vi.advanceTimersByTime(2500);
  press({ mode: "beast" });
  expect(enqueue).toHaveBeenCalledOnce();
});

// The hold ends at exactly 2500 ms: one millisecond earlier still asks.
test.each([
  [2499, 0],
  [2500, 1],
])("%i ms after another chart became active, a click sends %i orders", (ago, sent) => {
  const { press, askAgain, enqueue } = openButtons();
  holdPresses("chart");
  vi.advanceTimersByTime(ago);
  // The same refusal has two listeners: the user reads a question in the app's language, while an
  // AI that pressed gets a reason in English, or nothing if the press was taken.
  const toldAi = whyNotTaken(() => press({ mode: "beast" }));
  expect(enqueue).toHaveBeenCalledTimes(sent);
  expect(toldAi).toEqual(sent ? undefined : expect.stringContaining("the window held it back"));
  const said = `Chart aktif baru berganti ke XAUUSD. Klik Buy sekali lagi untuk mengirim.${PAUSE}`;
  expect(askAgain.mock.calls).toEqual(sent ? [] : [[said]]);
});
