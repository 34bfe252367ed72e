/*
 * Drives a real BeastQueue against a tool whose calls stay open until the test answers them, so
 * that each test decides what happens while an order is out. Clicks enter by push, and the results
 * are read from the job states, the summary and the recorded calls. The clock is faked for timers
 * and Date alike, so age, hold and automatic clearing follow vi.advanceTimersByTime alone. Most
 * expectations are Indonesian sentences, which is why the language is set before any test runs.
 * The order of clicks, answers and clock steps within a test matters: each answer may send the
 * next click.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setLang } from "../../../shared/i18n/t.ts";
import { because, Refusal } from "../../../shared/refusals/refusals.ts";
import { failed } from "../../../shared/result.ts";
import { asActor } from "../../base/data/actor.ts";
import { beastJobText, type QuickClick } from "./job.ts";
import { BeastQueue, type QueueRules } from "./queue.ts";
import { queueSummary } from "./summary.ts";
import { CLICK, filled, heldCalls, LOST, refusal, VALIDATED, validated } from "./testing.ts";

setLang("id");
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The limit and age are far wider than the queue's own defaults of 10 clicks and 5 seconds, so a
 * test meets them only if it passes its own.
 */
function openQueue(rules: Partial<QueueRules> = {}) {
  const tool = heldCalls();
  const [onDone, declined] = [vi.fn(), vi.fn()];
  const queue = new BeastQueue({ call: tool.call, now: () => Date.now(), onDone, declined });
  queue.rules = { limit: 500, ageSec: 120, ...rules };
  return {
    ...tool,
    queue,
    onDone,
    declined,
    click(times = 1, fields: Partial<QuickClick> = {}) {
      for (let n = 0; n < times; n++) queue.push({ ...CLICK, ...fields });
    },
    states: () => queue.state.get().jobs.map(({ st }) => st),
    summary: () => queueSummary(queue.state.get(), queue.rules),
  };
}

// The first click flies within push itself, before anything is awaited. The second then fills the
// one waiting place, and the third finds 1 >= 1 and is full.
test("clicks go out one at a time, each for the account that it was made on", async () => {
  const { click, calls, answer, states, summary } = openQueue({ limit: 1 });
  click();
  click(2, { account: "other", side: "SELL" });
  expect(states()).toEqual(["fly", "queue", "full"]);
  expect(summary()).toMatchObject({ headline: "1 antre, 1 dikirim, 1 gagal", status: "antrean penuh", bad: true });
  expect(calls).toHaveLength(1);
  // Taken before the clock moves: the second order leaves a second later, yet its leaves_by still
  // counts from its click and not from its sending.
  const order = { symbol: "XAUUSD", volume: 0.1, clicked_price: 2350.2, leaves_by: Date.now() + 120_000 };
  vi.advanceTimersByTime(1000);
  await answer(filled(2350.2));
  expect(calls).toEqual([
    ["quick_order", { ...order, account: "main", side: "BUY" }],
    ["quick_order", { ...order, account: "other", side: "SELL" }],
  ]);
});

test("a fill beside what is open on the other side says first that both are open", async () => {
  const { click, answer, summary } = openQueue();
  click(1, { side: "SELL" });
  const why = [because("opposite_held", { symbol: "XAUUSD", held: "BUY", volume: 0.1 })];
  await answer({ ok: true, data: { executed: true, result: { fill_price: 2350.2, why } } });
  const status = expect.stringMatching(/^Ini tidak menutup Buy 0,10 lot Anda: keduanya terbuka sekarang\. Terisi/);
  expect(summary()).toMatchObject({ status, bad: true });
});

// A partial fill has the state of a sent order, but tally counts it apart because its job has a
// part. The whole fill after it makes the status good again, while the headline keeps both.
test("a fill in part says so first, and is still counted as one beside whole ones", async () => {
  const { click, answer, summary } = openQueue();
  click(2);
  await answer(filled(2350.2, 0.05));
  expect(summary()).toMatchObject({ status: expect.stringMatching(/^Baru 0,05 lot yang terisi\. Terisi/), bad: true });
  await answer(filled(2350.2));
  expect(summary()).toMatchObject({ headline: "1 terkirim, 1 terisi sebagian", bad: false });
});

// The note is wiped when an order starts and not when one is answered. With the SELL cut nothing
// starts any more, so the note outlives the second fill.
test("whoever closes a position while an order is out reads that this has cancelled the clicks behind it, also once it is answered", async () => {
  const { queue, click, answer, states, summary } = openQueue();
  click(2);
  await answer(filled(2350.2));
  click(1, { side: "SELL" });
  // Ticket 7 is what the first fill opened. Only the symbol is compared, so the waiting SELL is
  // dropped although the position came of a BUY.
  queue.closed([7]);
  await answer(filled(2350.2));
  expect(states()).toEqual(["sent", "sent", "cut"]);
  expect(summary()).toMatchObject({ status: "1 klik dibatalkan: posisi ditutup sementara itu.", bad: true });
});

test("a fill says when the pause around news was not kept", async () => {
  const { click, answer, summary } = openQueue();
  click();
  const why = [because("news_unread", { limit: "news_block_minutes", pause: 5 })];
  await answer({ ok: true, data: { executed: true, result: { fill_price: 2350.2, why } } });
  expect(summary().status).toMatch(/sama dengan harga klik\. Kalender berita MT5 kosong atau tidak terbaca/);
});

// Two refusals stay below the three that stop the queue, so both clicks get their own answer and
// no hold interferes.
test("what a limit has refused is forgotten once the limits are changed; other refusals stay", async () => {
  const { click, answer, queue, states } = openQueue();
  click(2);
  await answer(refusal(because("day_loss_reached_now", { limit: "max_daily_loss_usd", loss: 60, most: 50 })));
  await answer(refusal(because("symbol_closed", { symbol: "XAUUSD" })));
  queue.forgetLimits();
  expect(states()).toEqual(["fail"]);
  expect(queue.state.get().jobs[0].why).not.toMatch(/rugi harian/);
});

// For a buy, a higher fill is worse: 2350.5 - 2350.2 gives 0,30. Without a price at the click
// there is nothing to compare, and a fill of 0 counts as no price, so the order number is told
// instead. The fourth value is the volume filled out of 0.1 lot.
test.each([
  [2350.5, 2350.2, "Terisi 2.350,50, lebih buruk 0,30"],
  [2350.5, 2350.2, "Baru 0,05 lot yang terisi. Terisi 2.350,50, lebih buruk 0,30", 0.05],
  [2350.1, 2350.2, "Terisi 2.350,10, lebih baik 0,10"],
  [2350.2, 2350.2, "Terisi 2.350,20, sama dengan harga klik"],
  [2350.2, undefined, "Terisi di 2.350,20."],
  [0, 2350.2, "Terkirim, order #7"],
])("a fill at %d of a click at %s reads %s", async (fill, price, text, lots?: number) => {
  const { click, answer, queue } = openQueue();
  click(1, { click: price });
  await answer(filled(fill, lots));
  expect(beastJobText(queue.state.get().jobs[0], 1, 1)).toBe(text);
});

// The sign turns for a sell: 2353.2 - 2350.2 = 3.00 in its favour.
test("a sell that was filled above the price at the click is better off", async () => {
  const { click, answer, queue } = openQueue();
  click(1, { side: "SELL" });
  await answer(filled(2353.2));
  expect(beastJobText(queue.state.get().jobs[0], 1, 1)).toBe("Terisi 2.353,20, lebih baik 3,00");
});

// The fill between the refusals sets their count back to 0. The two requotes therefore reach only
// 2, and the queue goes on although four orders failed in all.
test("the newest reason is told of those alone that failed for it", async () => {
  const { click, answer, summary } = openQueue();
  const [noMoney, requote] = ["No money", "Requote"].map((words) => refusal(because("as_it_came", { words })));
  click(5);
  for (const reply of [noMoney, noMoney, filled(2350.2), requote]) await answer(reply);
  expect(summary().status).toBe("1 gagal: Requote. 2 gagal sebelumnya");
  await answer(requote);
  expect(summary().status).toBe("2 gagal: Requote. 2 gagal sebelumnya");
});

// Age is checked when a click's turn comes: 1001 ms is over the limit of 1000, so the second and
// third are dropped and the fourth, just made, flies. onDone hears only of the job that went to
// the tool, not of those dropped.
test("a click that waited too long is dropped when its turn comes", async () => {
  const { click, answer, states, calls, onDone } = openQueue({ ageSec: 1 });
  click(3);
  vi.advanceTimersByTime(1001);
  click();
  await answer(filled(1));
  expect(states()).toEqual(["sent", "old", "old", "fly"]);
  expect([calls.length, onDone.mock.calls.length]).toEqual([2, 1]);
});

// The refusal comes at once, so the second click is already out when the clock moves; its own age
// no longer counts in the queue. Only the third and fourth grow too old.
test("those that were refused or waited too long are counted beside an order that went well since", async () => {
  const { click, answer, summary } = openQueue({ ageSec: 1 });
  click(4);
  await answer(refusal(because("as_it_came", { words: "no" })));
  vi.advanceTimersByTime(1001);
  await answer(filled(2350.2));
  expect(summary()).toMatchObject({
    headline: "1 terkirim, 1 gagal, 2 dibatalkan",
    status: expect.stringMatching(/ · Buy 0,10 XAUUSD #2$/),
  });
});

// The age limit here is 120 seconds, so after 40 seconds it would let the waiting clicks through.
// They are cut because the order before them took more than LONG_MS. That sets no hold, so a new
// click goes out at once.
test("no click that waited while the computer slept goes out on waking", async () => {
  const { click, answer, states, summary, calls } = openQueue();
  click(3);
  vi.advanceTimersByTime(40_000);
  await answer(filled(1));
  expect(states()).toEqual(["sent", "cut", "cut"]);
  expect(summary().status).toBe("Order terakhir baru selesai setelah 40 detik. 2 klik dibatalkan.");
  click();
  expect(calls).toHaveLength(2);
});

// The fill resets the count, so the stop comes with the sixth answer and cuts clicks seven and
// eight.
test("three refusals in a row stop it, and clicks are refused for three seconds", async () => {
  const { click, answer, states, summary } = openQueue();
  const no = refusal(because("broker_refused", { retcode: 10_019, comment: "No money" }));
  click(8);
  for (const reply of [no, no, filled(1), no, no, no]) await answer(reply);
  expect(summary().status).toBe("Broker menolak 3 order berturut-turut. 2 klik dibatalkan.");
  // The hold ends at exactly 3000 ms: at 2999 a click is still refused, and one millisecond later
  // it is queued. The count began anew with the stop, so the next refusal is the first again and
  // lets the click behind it fly.
  vi.advanceTimersByTime(2999);
  click();
  expect(summary().status).toMatch(/2 klik dibatalkan\. Tidak diantrekan: jeda sesudah penolakan$/);
  vi.advanceTimersByTime(1);
  click(2);
  await answer(no);
  expect(states().slice(5)).toEqual(["fail", "cut", "cut", "hold", "fail", "fly"]);
});

// Four refusals would be more than enough to stop the queue, but order_unmeant never reaches the
// count.
test("what an AI is asked about before its click is sent keeps back no other click", async () => {
  const { click, answer, states } = openQueue();
  click(5);
  for (let n = 0; n < 4; n++) await answer(refusal(because("order_unmeant", { why: [] })));
  await answer(filled(1));
  expect(states()).toEqual(["fail", "fail", "fail", "fail", "sent"]);
});

// These reasons carry no retcode, so the note gives the limit's own words and does not blame the
// broker. A click during the hold inherits the reasons of the order that caused it.
test("three refusals by a limit name that limit, also to whoever clicks on", async () => {
  const { click, answer, states, summary, queue } = openQueue();
  const tooWide = because("spread_above_limit", { limit: "max_spread_points", spread: 90, most: 60 });
  click(3);
  for (let n = 0; n < 3; n++) await answer(refusal(tooWide));
  expect(summary().status).toMatch(/^Spread /);
  click();
  expect(states().at(-1)).toBe("hold");
  expect(queue.state.get().jobs.at(-1)?.reasons).toEqual([tooWide]);
  // What refuses later orders is told in its place.
  vi.advanceTimersByTime(3000);
  // The four earlier failures are the three refusals and the click that was held. This refusal is
  // the first of a new count, so nothing is stopped and the status comes from the job itself.
  click();
  await answer(refusal(because("hourly_orders_full", { limit: "max_orders_per_hour", sent: 5, most: 5 })));
  expect(summary().status).toMatch(/^1 gagal: Order satu jam terakhir.* 4 gagal sebelumnya$/);
});

// One refusal is enough to cut the next click if its reason is in FATAL or its retcode in
// FATAL_RETCODES, as 10018 is and 10019 is not. A lost answer, or a call that throws, leaves the
// order unknown and cuts the next click too.
test.each([
  [refusal(because("algo_trading_off")), "fail", "cut"],
  [refusal(because("broker_refused", { retcode: 10_018, comment: "Market closed" })), "fail", "cut"],
  [refusal(because("broker_absent")), "fail", "cut"],
  [refusal(because("ea_busy", { ms: 5000, command: "trade" })), "fail", "fly"],
  [refusal(because("broker_refused", { retcode: 10_019, comment: "No money" })), "fail", "fly"],
  [LOST, "unknown", "cut"],
  [new Error("the channel broke"), "unknown", "cut"],
])("after %o the order is %s, and the next %s", async (reply, ...expected) => {
  const { click, answer, states } = openQueue();
  click(2);
  await answer(reply);
  expect(states()).toEqual(expected);
});

// Of 252 jobs the list keeps the last 200 and the unknown one, hence 201. The held click and 50
// fills are dropped from it but counted in earlier, so the headline still says 250 sent and 1
// failed.
test("an order of unknown fate is never called failed, and never lost among later ones", async () => {
  const { click, answer, states, summary, queue } = openQueue();
  click();
  await answer(LOST);
  expect(summary()).toMatchObject({ headline: "1 belum pasti", status: expect.stringContaining("MUNGKIN") });
  click();
  expect(summary().status).toMatch(/Tidak diantrekan: order sebelumnya belum terjawab$/);
  vi.advanceTimersByTime(3000);
  for (let n = 0; n < 250; n++) {
    click();
    await answer(filled(1));
  }
  vi.advanceTimersByTime(60_000);
  expect([states()[0], states().length, summary().headline]).toEqual([
    "unknown",
    201,
    "250 terkirim, 1 belum pasti, 1 gagal",
  ]);
  // Clearing by hand drops even an order of unknown fate, which neither the minute above nor
  // listClosed does.
  queue.clear();
  expect(states()).toEqual([]);
});

// The waiting order cut behind the first loss stays cut, whatever is learned later. The third
// click is made only after the hold of 3000 ms, or it would never have been sent and could have no
// token.
test("of orders whose answers were lost, each is told as sent or failed once that is known, by its own token", async () => {
  const { click, answer, states, summary, queue } = openQueue();
  click(2);
  await answer({ ...LOST, token: "first" });
  vi.advanceTimersByTime(3000);
  click();
  await answer({ ...LOST, token: "second" });
  // A token that no job carries changes nothing.
  queue.answered("another's", { ok: true });
  const why = [because("lost_order_absent", { symbol: "XAUUSD", side: "BUY", volume: 0.1 })];
  queue.answered("second", failed(new Refusal(why)));
  // The warning stays as long as one order is unknown. Only the answer for the first one removes
  // it, and the status then turns to the failure.
  expect([states(), summary().status]).toEqual([["unknown", "cut", "fail"], expect.stringContaining("MUNGKIN")]);
  queue.answered("first", { ok: true, data: { mode: "LIVE", executed: true, result: { order: 8 } } });
  expect(states()).toEqual(["sent", "cut", "fail"]);
  expect(summary()).toMatchObject({
    headline: "1 terkirim, 1 gagal, 1 dibatalkan",
    status: expect.stringContaining("ternyata tidak terkirim"),
  });
  expect(beastJobText(queue.state.get().jobs[0], 1, 1)).toBe("Terkirim, order #8");
  // Both jobs keep their tokens, yet only unknown and held ones are changed by checked, so results
  // that are already known stay as they are.
  queue.checked();
  expect(states()).toEqual(["sent", "cut", "fail"]);
});

// The clock does not move here: the last click flies because the answer ends the hold early, not
// because three seconds have passed. The click held before that is not sent afterwards.
test("once it is known what became of an order without an answer, it holds up no further click", async () => {
  const { click, answer, states, queue } = openQueue();
  click();
  await answer({ ...LOST, token: "lost" });
  click();
  queue.answered("lost", { ok: true, data: { mode: "LIVE", executed: true, result: { order: 8 } } });
  click();
  expect(states()).toEqual(["sent", "hold", "fly"]);
});

test("where a note stands in place of the reasons, the refused clicks are still counted", async () => {
  const { click, answer, summary } = openQueue();
  click(4);
  await answer(refusal(because("as_it_came", { words: "No money" })));
  await answer(LOST);
  expect(summary().headline).toBe("1 belum pasti, 1 gagal, 2 dibatalkan");
});

// The click made during the hold counts as failed at first. Since it was held behind the order now
// checked, it turns into a cancelled one, which makes four with the three cut before.
test("once its user has checked an order without an answer, nothing warns of it or of the clicks behind it, and all are still listed", async () => {
  const { click, answer, queue, states, summary } = openQueue();
  click(4);
  await answer(LOST);
  expect(queue.state.get()).toMatchObject({ note: expect.stringContaining("3 klik dibatalkan") });
  click();
  queue.checked();
  expect(states()).toEqual(["checked", "cut", "cut", "cut", "cut"]);
  expect(summary()).toMatchObject({ headline: "1 diperiksa, 4 dibatalkan", bad: false });
});

// The first job leaves the list altogether, so the one state left is that of the second click.
// onDone still receives the first, with the reasons that its slip needs.
test("a click that needs a question first is its slip's; those behind it are cancelled", async () => {
  const { click, answer, states, onDone } = openQueue();
  click(2);
  const why = because("order_still_out", { symbol: "XAUUSD", side: "BUY" });
  await answer(refusal(why));
  expect(states()).toEqual(["cut"]);
  expect(onDone).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: 1, reasons: [why] }));
});

// The answer is ok with executed false, so the job is validated and not failed, but the reason
// that came with it still marks the status as bad.
test("a click in simulation says that MT5 blocks trading", async () => {
  const { click, answer, summary } = openQueue();
  click();
  await answer(validated(because("trading_blocked_now", { why: [because("account_read_only")] })));
  const status = expect.stringMatching(/^MT5 memblokir trading di akun ini.* Mode simulasi: divalidasi, tidak dikirim/);
  expect(summary()).toMatchObject({ headline: "1 divalidasi", status, bad: true });
});

// The AI's first click is already out and is left to finish; only its second and third are
// stopped. They are declined to it because withdraw runs here in the user's name, with no actor
// set.
test("an AI that is stopped sends none of its waiting clicks, which are declined to it, and its user's go out", async () => {
  const { click, answer, states, queue, declined } = openQueue();
  const ai = { source: "chat" } as const;
  asActor(ai, () => click(3));
  click();
  queue.withdraw(({ source }) => source === "chat");
  expect(declined.mock.calls).toEqual([2, 3].map((id) => [expect.objectContaining({ id, symbol: "XAUUSD" }), ai]));
  await answer(filled(2350.2));
  await answer(filled(2350.2));
  expect(states()).toEqual(["sent", "stop", "stop", "sent"]);
});

// The two stopped clicks keep the list in place even after a minute. Once clear has left only the
// flying order and that is validated, all is well and the list goes after AUTO_CLEAR_MS.
test("cancel and clear leave the order that is out; only a list in which all went well goes by itself", async () => {
  const { click, answer, states, queue, summary } = openQueue();
  click(3);
  queue.cancel();
  await answer(VALIDATED);
  vi.advanceTimersByTime(60_000);
  expect(summary()).toMatchObject({ headline: "1 divalidasi, 2 dibatalkan" });
  click();
  queue.clear();
  expect(states()).toEqual(["fly"]);
  await answer(VALIDATED);
  vi.advanceTimersByTime(6000);
  expect(states()).toEqual([]);
});

// Sixty seeded runs of 200 random steps. The generator depends on the seed alone, so a failing run
// can be repeated exactly.
test("whatever happens in whatever order, a click goes out at most once, in time, and not behind an unknown one", async () => {
  for (let seed = 1; seed <= 60; seed++) {
    let state = seed * 7919;
    const random = (below: number) => {
      state = (state * 48_271) % 2_147_483_647;
      return state % below;
    };
    const { click, answer, calls, out, queue } = openQueue({ limit: 5, ageSec: 2 });
    /** By its lot, which no other click has. */
    const clickedAt: number[] = [];
    // The lowest lot that may still go out. Lots are numbered in the order of the clicks, so this
    // one number rules out repeats, clicks sent out of order, and those that waited at a cancel or
    // a lost answer.
    let allowedFrom = 0;
    let seen = 0;
    for (let step = 0; step < 200; step++) {
      const what = random(20);
      // push returns the new length, so one less is the index of this click's time, which serves
      // as its lot.
      if (what < 9) click(1, { lot: clickedAt.push(Date.now()) - 1 });
      else if (what < 11) vi.advanceTimersByTime(random(2500));
      else if (what === 11) queue.clear();
      else if (what === 12) {
        queue.cancel();
        allowedFrom = clickedAt.length;
      } else if (out() > 0) {
        // Raised before the answer is given, since the queue goes on to its next click while that
        // is awaited.
        if (what === 13) allowedFrom = clickedAt.length;
        await answer(what === 13 ? LOST : what < 16 ? refusal(because("as_it_came", { words: "no" })) : filled(1));
      }
      expect(out()).toBeLessThanOrEqual(1);
      for (const [, { volume }] of calls.slice(seen)) {
        const lot = Number(volume);
        expect(lot).toBeGreaterThanOrEqual(allowedFrom);
        // The clock moves only in a step of its own, in which no order starts, so the time now is
        // still the time of sending. The 2000 ms are the ageSec of 2.
        expect(Date.now() - clickedAt[lot]).toBeLessThanOrEqual(2000);
        allowedFrom = lot + 1;
      }
      seen = calls.length;
    }
    // Keeps a run from passing only because hardly anything was sent.
    expect(seen).toBeGreaterThan(5);
  }
});

// The tickets are closed before any fill has told which position is whose. The queue remembers 7,
// and cuts the second XAUUSD click once the first is answered with that order; EURUSD goes on.
// Without tickets, all that waits is cut at once.
test.each([
  ["one of their positions, also before its order is answered", [7], ["sent", "cut", "sent"]],
  ["another position", [8], ["sent", "sent", "sent"]],
  ["all positions", undefined, ["sent", "cut", "cut"]],
])("clicks that wait open nothing more there once somebody closes %s", async (_, closed, ends) => {
  const { queue, click, answer, states, out } = openQueue();
  click(2);
  click(1, { symbol: "EURUSD" });
  queue.closed(closed);
  // The rows need different numbers of answers: two, three and one.
  while (out() > 0) await answer(filled(2350.2));
  expect(states()).toEqual(ends);
  // Closing positions sets no hold, so a new click goes out at once.
  click();
  expect(states().at(-1)).toBe("fly");
});
