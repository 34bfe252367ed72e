/*
 * Sends one-click and Beast orders through senders.ts with the broker and the window API mocked,
 * and checks what reaches the broker, the message above the chart, the close receipts and the list
 * of unsure orders. A test puts the call of heldCalls() into broker.call, clicks, and then hands
 * over the answers one at a time, so it decides what is still under way when the user clicks
 * again, leaves or closes. The senders module is loaded once, so its queues and unread notes carry
 * over from test to test. Account names of their own keep tests apart; those that share "fast" let
 * time pass and answer their last order instead.
 */
import { expect, test, vi } from "vitest";
import { because } from "../../../shared/refusals/refusals.ts";
import { asActor } from "../../base/data/actor.ts";
import { addScreens } from "../../base/routes.ts";
import { setCurrentAccountKey } from "../../base/state/account-key.ts";
import { emit } from "../../base/state/events.ts";
import { holdPresses } from "../../base/state/held-presses.ts";
import { closeReceipts } from "../../closing/receipts.ts";
import { quickMessage } from "../messages.ts";
import { CLICK, filled, heldCalls, LOST, refusal } from "../quick-queue/testing.ts";
import { setSymbol } from "../state.ts";
import { toldUnsure, unsureOrders } from "./unsure-orders.ts";

/**
 * vi.mock factories are lifted above the imports, so whatever they use has to come from vi.hoisted
 * as well.
 */
const broker = vi.hoisted(() => ({ call: (..._: never[]): unknown => undefined }));
const orderRefused = vi.hoisted(() => vi.fn());
/**
 * The listener that followUnsure registers is read back from mock.lastCall, and the tests then
 * call it as if news of an order had come in. It returns a function because followUnsure hands
 * that on to its caller.
 */
const onSlipAnswered = vi.hoisted(() => vi.fn((_: (...news: unknown[]) => void) => () => {}));
const unsureKnown = vi.hoisted(() => vi.fn());
const clicksWait = vi.hoisted(() => vi.fn());
const slipRead = vi.hoisted(() => vi.fn());
vi.mock("../../base/api.ts", () => ({
  windowApi: { orderRefused, clicksWait, onSlipAnswered, unsureKnown, slipRead },
}));
// broker.call is looked up anew at each call. The queues keep the callTool they were made with, so
// handing them broker.call itself would tie them to the stub of an earlier test.
vi.mock("../../base/data/call-tool.ts", () => ({ callTool: (...asked: never[]) => broker.call(...asked) }));

const press = {
  mode: "beast",
  seen: true,
  repeated: false,
  age: 0,
  accountName: "Utama",
  openSlip: vi.fn(),
  waysOn: () => [],
} as const;

// Each account has its own queue with one call out at a time, so the first click of "main" and of
// "other" go out and the second of each waits. Closing all on "main" drops its waiting click,
// while that of "other" follows once the first is answered: three calls from four clicks.
test("clicks that wait don't open again what their user closes, on that account alone", async () => {
  const { call, calls, answer } = heldCalls();
  broker.call = call as typeof broker.call;
  const { quickOrders } = await import("./senders.ts");
  for (const account of ["main", "main", "other", "other"]) {
    void quickOrders.sendQuickOrder({ ...CLICK, account }, press);
  }
  emit("zuv:closing-all", "main");
  for (let n = 0; n < 4; n++) await answer(filled(1));
  expect(calls.map(([, { account }]) => account)).toEqual(["main", "other", "other"]);
});

test.each([
  ["one", undefined],
  ["beast", { source: "mcp", client: "Tutor" }],
] as const)(
  "in mode %s, an order that is refused once its user has left is told on every screen, and kept among the events as its maker's",
  async (mode, actor) => {
    // On this route isShown is false whatever the account, so the refusal has to go to a receipt
    // instead of the message or the strip below the chart.
    vi.stubGlobal("location", { hash: "#/ringkasan" });
    const { call, answer } = heldCalls();
    broker.call = call as typeof broker.call;
    const { quickOrders } = await import("./senders.ts");
    // The two modes find the maker in different ways: a Beast job carries its own actor, while a
    // one-click order asks actorNow() when it is refused. Both have to end up with the actor that
    // was set around the click.
    void asActor(actor, () => quickOrders.sendQuickOrder({ ...CLICK, account: mode }, { ...press, mode }));
    const why = [because("as_it_came", { words: "no money" })];
    await answer(refusal(why[0]));
    expect(closeReceipts.get().at(-1)).toMatchObject({ account: mode, notes: [expect.stringContaining("no money")] });
    // keepRefusal wraps the broker's reason in one of its own, with the side and the lot of the
    // click as facts, so the reason stays whole under `why`.
    const kept = { code: "quick_order_refused", facts: { side: "BUY", volume: 0.1, why } };
    expect(orderRefused).toHaveBeenLastCalledWith(mode, "XAUUSD", [kept], actor);
  },
);

test("once an order like it may have gone through, a Beast click opens its slip, and those behind it are dropped", async () => {
  vi.stubGlobal("location", { hash: "#/pasar" });
  const { call, calls, answer } = heldCalls();
  broker.call = call as typeof broker.call;
  const { quickOrders } = await import("./senders.ts");
  const openSlip = vi.fn();
  // The first click goes out and the other two wait behind it, so the one answer below decides the
  // fate of all three.
  for (let n = 0; n < 3; n++) void quickOrders.sendQuickOrder({ ...CLICK, account: "asked" }, { ...press, openSlip });
  addScreens({ pasar: {} } as Parameters<typeof addScreens>[0]);
  // jobDone asks isShown when the answer comes, not when the click is made. Both the route and the
  // current account must therefore be right before the answer, or the slip isn't opened and a
  // receipt tells of it instead.
  setCurrentAccountKey("asked");
  await answer(refusal(because("order_still_out", { symbol: "XAUUSD", side: "BUY" })));
  expect(openSlip.mock.calls).toMatchObject([[{ tool: "preview_order", args: { account: "asked", side: "BUY" } }]]);
  expect(calls).toHaveLength(1);
});

test.each(["one", "beast"] as const)(
  "in mode %s, the note of an order whose answer was lost tells what became of it once that is known, also to the next page",
  async (mode) => {
    const { call, answer } = heldCalls();
    broker.call = call as typeof broker.call;
    const { followUnsure, quickOrders } = await import("./senders.ts");
    followUnsure();
    void quickOrders.sendQuickOrder({ ...CLICK, account: `lost ${mode}` }, { ...press, mode });
    // A one-click order takes two calls, the preview with its confirm token and then the order
    // itself, so its lost answer is the second. A Beast click loses its first.
    if (mode === "one") await answer({ ok: true, data: { mode: "LIVE", confirm_token: mode } });
    await answer({ ...LOST, token: mode });
    const outcome = { ok: true, data: { mode: "LIVE", executed: true, result: { order: 8 } } };
    const [tell] = onSlipAnswered.mock.lastCall!;
    // News under a token that no order has must change nothing: learn looks for an unanswered
    // order with exactly that token.
    tell("another's", {});
    expect(unsureOrders.get().at(-1)).not.toHaveProperty("answer");
    if (mode === "one") tell(mode, outcome);
    else {
      // This stands for a page that was loaded anew: followUnsure asks for each order that has a
      // token but no answer. Until here unsureKnown returns undefined, on which `.then` would
      // throw, so the earlier calls of followUnsure work only while no such order is left over.
      unsureKnown.mockResolvedValue(outcome);
      followUnsure();
      // The answer is learnt in a `.then`, so it needs a turn of the microtask queue before it can
      // be seen.
      await Promise.resolve();
    }
    expect(unsureOrders.get().at(-1)).toMatchObject({ account: `lost ${mode}`, answer: outcome });
  },
);

test("the note of a lost order that its user has put away too early comes back with what became of it", async () => {
  const { call, answer } = heldCalls();
  broker.call = call as typeof broker.call;
  const { checkedUnsure, followUnsure, quickOrders } = await import("./senders.ts");
  followUnsure();
  // Clears what the tests before have left, as toldUnsure is counted over the whole list.
  unsureOrders.set([]);
  void quickOrders.sendQuickOrder({ ...CLICK, account: "away" }, press);
  await answer({ ...LOST, token: "away" });
  const told = () => toldUnsure(unsureOrders.get()).length;
  expect(told()).toBe(1);
  // Without an answer the order is only marked as put away and stays in the list. Were it removed,
  // learn would find nothing to bring back when the answer comes, and slipRead must wait for that
  // answer too.
  checkedUnsure();
  expect([told(), slipRead.mock.calls]).toEqual([0, []]);
  const [tell] = onSlipAnswered.mock.lastCall!;
  tell("away", { ok: true, data: { mode: "LIVE", executed: true, result: { order: 8 } } });
  expect(told()).toBe(1);
  // Now that the answer is known, putting the note away is final: the token is reported through
  // slipRead and the order leaves the list.
  checkedUnsure();
  expect([unsureOrders.get(), slipRead.mock.calls]).toEqual([[], [["away"]]]);
});

test("clicks that were dropped behind a lost answer are noted for the next page until their user can have read it", async () => {
  // The clock must be faked before the clicks, as the first change of the queue already starts the
  // timer after which tellWaiting reports.
  vi.useFakeTimers();
  const { call, answer } = heldCalls();
  broker.call = call as typeof broker.call;
  const { quickOrders } = await import("./senders.ts");
  for (let n = 0; n < 3; n++) void quickOrders.sendQuickOrder({ ...CLICK, account: "dropped" }, press);
  await answer(LOST);
  const noted = () =>
    clicksWait.mock.calls.flatMap(([account, note, clicks]) => (account === "dropped" ? [[note, clicks.length]] : []));
  // The report runs 100 ms after the first change. By then the answer is lost and nothing is live
  // any more, so no "beast" note comes before that of the two unsent clicks.
  await vi.advanceTimersByTimeAsync(1000);
  expect(noted()).toEqual([["unsent", 2]]);
  // The clicks were first seen as unsent at 100 ms, and the next look comes READ_MS later, at 5100
  // ms. Their age of 5000 is then no longer below READ_MS, so an empty list takes the note back.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(noted().at(-1)).toEqual(["unsent", 0]);
  vi.useRealTimers();
});

test("clicks that waited as their user went elsewhere are told there as cancelled", async () => {
  const { call, calls } = heldCalls();
  broker.call = call as typeof broker.call;
  const { quickOrders, leaveClicks } = await import("./senders.ts");
  for (let n = 0; n < 3; n++) void quickOrders.sendQuickOrder({ ...CLICK, account: "left" }, press);
  // "left" is never made the current account, so leaveClicks doesn't stop at isShown. The first
  // call halts the two waiting clicks and tells of them; the second halts none and must add no
  // receipt.
  leaveClicks("left");
  leaveClicks("left");
  expect(calls).toHaveLength(1);
  const told = closeReceipts.get().filter(({ account }) => account === "left");
  expect(told.map(({ notes }) => notes)).toEqual([[expect.stringMatching(/^2 klik Beast/)]]);
});

test("what a held click asks for goes with the symbol that it names", async () => {
  const { quickOrders } = await import("./senders.ts");
  setSymbol("USTEC");
  // While presses are held, the click sends nothing and leaves a message that asks for another
  // click. That would mislead beside a different symbol.
  holdPresses("chart");
  void quickOrders.sendQuickOrder({ ...CLICK, symbol: "USTEC" }, press);
  expect(quickMessage.get()?.text).toContain("USTEC");
  closeReceipts.set([]);
  // The change of symbol ends the message within READ_MS, so the subscriber in senders.ts still
  // finds it unread and moves it to a receipt that names USTEC itself.
  setSymbol("XAUUSD");
  expect(quickMessage.get()).toBeNull();
  const told = expect.stringMatching(/^Sebelumnya: Klik Buy 0,10 USTEC ini tidak mengirim apa pun\.$/);
  expect(closeReceipts.get().map(({ notes }) => notes)).toEqual([[told]]);
});

test.each(["one", "beast"] as const)(
  "in mode %s, a refusal that its user has hardly seen goes with them to the next screen, once",
  async (mode) => {
    vi.useFakeTimers();
    addScreens({ pasar: {} } as Parameters<typeof addScreens>[0]);
    const { call, answer } = heldCalls();
    broker.call = call as typeof broker.call;
    const { leaveClicks, quickOrders } = await import("./senders.ts");
    const told = (account: string) => closeReceipts.get().filter((receipt) => receipt.account === account).length;
    // Either side of READ_MS, which is 5000: after 300 ms the refusal is still in `unread` and
    // goes along, after 6000 ms its timer has taken it out and nothing follows.
    for (const [stay, times] of [
      [300, 1],
      [6000, 0],
    ]) {
      const account = `${mode} ${stay}`;
      vi.stubGlobal("location", { hash: "#/pasar" });
      setCurrentAccountKey(account);
      await vi.advanceTimersByTimeAsync(5000);
      void quickOrders.sendQuickOrder({ ...CLICK, account }, { ...press, mode });
      await answer(refusal(because("as_it_came", { words: "no money" })));
      await vi.advanceTimersByTimeAsync(stay);
      expect(told(account)).toBe(0);
      // The account has to change first, since leaveClicks returns early while its account is
      // still shown. The second call finds the trouble already deleted from `unread`, so one
      // receipt is the limit.
      setCurrentAccountKey("next");
      leaveClicks(account);
      leaveClicks(account);
      expect(told(account)).toBe(times);
    }
    vi.useRealTimers();
  },
);

const NO_MONEY = refusal(because("as_it_came", { words: "no money" }));
const PREVIEWED = { ok: true, data: { mode: "LIVE", confirm_token: "token" } } as const;
const why = [because("opposite_held", { symbol: "XAUUSD", held: "SELL", volume: 0.1 })];
/**
 * The order was executed but its result carries a reason, the SELL already held, so there is
 * something to read although nothing failed.
 */
const AGAINST = { ok: true, data: { executed: true, result: { order: 7, why } } } as const;

// The first click is always a BUY, and `side` is that of the click one second later, well within
// READ_MS. Whatever the first has told must then move to a receipt, unless the second click takes
// it up. For a held click that means the same symbol and side, so a BUY settles it and a SELL
// doesn't.
test.each([
  ["a refusal", [NO_MONEY], "SELL", /^Sebelumnya: Buy XAUUSD 0,10 lot tidak dikirim\. no money$/],
  ["a refusal", [NO_MONEY], "BUY", /^Sebelumnya: Buy XAUUSD 0,10 lot tidak dikirim\. no money$/],
  ["a part fill", [PREVIEWED, filled(2350.2, 0.05)], "SELL", /^Sebelumnya: .* Baru 0,05 lot yang terisi\.$/],
  ["what the next one tells anew", [PREVIEWED, AGAINST], "SELL", undefined],
  ["a click that was held", [], "SELL", /^Sebelumnya: Klik Buy 0,10 XAUUSD ini tidak mengirim apa pun\.$/],
  ["a click that was held", [], "BUY", undefined],
] as const)("what stays to be read beside the next one-click order: %s (%#)", async (_, answers, side, told) => {
  // Anew, its clock would start before the end of what the test before has held.
  if (!vi.isFakeTimers()) vi.useFakeTimers();
  vi.stubGlobal("location", { hash: "#/pasar" });
  setCurrentAccountKey("fast");
  closeReceipts.set([]);
  const { call, calls, answer } = heldCalls();
  broker.call = call as typeof broker.call;
  const { quickOrders } = await import("./senders.ts");
  const click = { ...CLICK, account: "fast" };
  // Longer than READ_MS, so the message that the test before left is no longer unread. Otherwise
  // the first click here would end it and add a receipt that belongs to another case.
  await vi.advanceTimersByTimeAsync(60_000);
  if (answers.length === 0) holdPresses("chart");
  void quickOrders.sendQuickOrder(click, { ...press, mode: "one" });
  for (const one of answers) await answer(one);
  await vi.advanceTimersByTimeAsync(1000);
  void quickOrders.sendQuickOrder({ ...click, side }, { ...press, mode: "one" });
  expect(calls).toHaveLength(answers.length + 1);
  expect(quickMessage.get()).toBeNull();
  expect(closeReceipts.get().flatMap(({ notes }) => notes)).toEqual(told ? [expect.stringMatching(told)] : []);
  // Settles the second order, so that it isn't still under way on this account when the next test
  // clicks.
  await answer(NO_MONEY);
});

test.each(["before", "after"])(
  "a click dropped %s the answer to a one-click order stays beside the next one",
  async (when) => {
    if (!vi.isFakeTimers()) vi.useFakeTimers();
    vi.stubGlobal("location", { hash: "#/pasar" });
    setCurrentAccountKey("fast");
    const { call, answer } = heldCalls();
    broker.call = call as typeof broker.call;
    const { quickOrders } = await import("./senders.ts");
    const click = (side: "BUY" | "SELL") =>
      void quickOrders.sendQuickOrder({ ...CLICK, account: "fast", side }, { ...press, mode: "one" });
    await vi.advanceTimersByTimeAsync(60_000);
    closeReceipts.set([]);
    click("BUY");
    // The repeated BUY comes while the first is still out, so the answer to that one has to tell
    // of it as well.
    if (when === "before") click("BUY");
    await answer(PREVIEWED);
    await answer(filled(1));
    if (when === "after") click("BUY");
    // The order went through, so the message isn't bad. A plain success would not be kept for
    // later; what makes this one worth a receipt is the dropped click that it mentions.
    expect([quickMessage.get()?.bad, closeReceipts.get()]).toEqual([false, []]);
    click("SELL");
    const told = expect.stringMatching(
      /^Sebelumnya: Buy XAUUSD 0,10 lot terkirim.* Klik Buy sesudahnya tidak mengirim/,
    );
    expect(closeReceipts.get().map(({ notes }) => notes)).toEqual([[told]]);
    await answer(NO_MONEY);
  },
);
