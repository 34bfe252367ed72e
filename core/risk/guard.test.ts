/*
 * Checks the guard that stands between callers and a trading terminal, here a paper account that
 * records what it is sent. A preview hands out a token and confirm spends it, while quickOpen,
 * bracket and closeAll act in one step. Tests build a fresh guard with paperGuard and place an
 * event at an exact moment through paper.onAsk, which runs while the guard is asking the terminal
 * something; clock.now moves time by hand. The verdict is then read from paper.sent, from the
 * audit rows and from the wording or codes of the refusal. Who is calling is set by begin or
 * arrangedBy, and several rules differ by that.
 */
import { setImmediate } from "node:timers/promises";
import { describe, expect, test } from "vitest";
import { because, isFor, reasonsOf, refuse } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { fateOf } from "../../shared/result.ts";
import type { AiPause } from "../../shared/status.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import { arrangedBy, begin, callerNamed } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";
import { PAPER_RULES, paperGuard } from "./paper-account.ts";
import type { NewOrder } from "./previews/new-order.ts";
import "../../test/owners-call.ts";

/**
 * Used in two ways: toThrow accepts it as a part of a longer message, while toMatchObject on the
 * message wants exactly this text and nothing after it.
 */
const UNKNOWN = "unknown or already used confirm token; run the preview again";
const SWITCHED = "the user has switched between DRY_RUN and LIVE";
const buy: NewOrder = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1 };

/**
 * A promise that is resolved from outside. The executor runs at once, so open already holds the
 * real resolver when the object is returned.
 */
const deferred = () => {
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { open, opened };
};

test("a preview sends nothing; its token sends the previewed request once", async () => {
  const { guard, paper, rows } = paperGuard();
  const preview = await guard.previewOpen({ ...buy, sl: 1990 });
  // The amounts follow from 0.1 lot, where a move of 1 in price is worth 10: from the entry at
  // 2000.5 to the stop at 1990 is 10.5, so 105 is lost. A spread cost of 5 is 0.5 in price by the
  // same measure.
  expect(preview).toMatchObject({
    mode: "LIVE",
    account: "Paper:1",
    order: "BUY MARKET 0.1 XAUUSD",
    entry_price: 2000.5,
    loss_if_sl: -105,
    spread_cost: 5,
    expires_in_s: 300,
  });
  expect(preview.confirm_token).toMatch(/^[0-9a-f]{16}$/);
  expect(paper.sent).toEqual([]);

  expect(await guard.confirm(preview.confirm_token)).toMatchObject({ mode: "LIVE", executed: true });
  await expect(guard.confirm(preview.confirm_token)).rejects.toThrow(UNKNOWN);
  // One request after two confirmations shows that the second attempt sent nothing. The deviation
  // wasn't part of the order; the guard adds it.
  expect(paper.sent).toEqual([
    {
      action: "open",
      symbol: "XAUUSD",
      side: "BUY",
      type: "market",
      volume: 0.1,
      sl: 1990,
      comment: "zuvara-test",
      deviation: 500,
    },
  ]);
  // The refused second confirmation leaves no row of its own.
  expect(rows.map((row) => row.outcome)).toEqual(["previewed", "executed"]);
});

test("an order whose caller gave up waiting stays here; of several, those that have left are the last", async () => {
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 5, volume: 0.1 } as const;
  const bracket = { ...buy, type: "market", sl: 1990, tps: [2010, 2020, 2030] } as const;
  /** How many orders leave when the caller gives up before that, or at the first one. */
  async function sentBy(send: (guard: TradeGuard) => Promise<unknown>, givesUp: "before" | "meanwhile") {
    // A new guard and account for each run, so that the count of sent orders belongs to this one
    // alone.
    const { guard, paper } = paperGuard();
    const waiting = new AbortController();
    if (givesUp === "before") waiting.abort();
    // Giving up at the first trade comes too late for that order, which is on its way, but in time
    // for the two behind it. Hence 1 of 3 below.
    paper.onAsk = (command) => {
      if (command === "trade") waiting.abort();
    };
    // The message is only checked where the call rejects. One that resolves after sending a part
    // passes as well, and the returned count decides.
    await begin(callerNamed("mcp"), () => send(guard), { signal: waiting.signal }).catch((error) =>
      expect(error.message).toContain("gave up waiting before it had left"),
    );
    return paper.sent.length;
  }
  const wholes: ((guard: TradeGuard) => Promise<unknown>)[] = [
    (guard) => guard.bracket(bracket),
    async (guard) => guard.confirm((await guard.previewGrid(grid)).confirm_token),
  ];
  // The single quick order is tried only with a caller who is gone beforehand; with one order
  // there are no later ones to hold back.
  for (const send of [...wholes, (guard: TradeGuard) => guard.quickOpen(buy)]) {
    expect(await sentBy(send, "before")).toBe(0);
  }
  expect(await Promise.all(wholes.map((send) => sentBy(send, "meanwhile")))).toEqual([1, 1]);
});

test("what an AI was stopped at amid its checks stays here: orders, closes and changes; what has left gets its rules", async () => {
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 5, volume: 0.1 } as const;
  const asAi = <T>(work: () => T, signal?: AbortSignal) => begin(callerNamed("mcp"), work, { signal });
  // The ways to change something by token. The loop adds undefined for closeAll, which has no
  // preview and is called directly.
  const asked: ((guard: TradeGuard, ticket: number) => Promise<{ confirm_token: string }>)[] = [
    (guard) => guard.previewOpen(buy),
    (guard) => guard.previewGrid(grid),
    (guard, ticket) => guard.previewClose(ticket, 0.1),
    (guard, ticket) => guard.previewModify(ticket, 0),
    (guard) => guard.previewBulkAction({ action: "clear_sl" }),
  ];
  for (const preview of [...asked, undefined]) {
    const { guard, paper } = paperGuard();
    const { ticket } = paper.hold({ volume: 0.2, sl: 1990 });
    // Stays undefined for the last round, and that is what picks closeAll below.
    const token = preview && (await asAi(() => preview(guard, ticket))).confirm_token;
    const stop = new AbortController();
    // Hooked in after the preview, so the stop falls on the first thing that the confirmation
    // asks. Set earlier, it would go off during the preview.
    paper.onAsk = () => stop.abort();
    // Refusals come in two shapes: a rejected call, or a result in which the steps carry the
    // error. Both are turned into text below so that one check fits either.
    const answer = asAi(() => (token ? guard.confirm(token) : guard.closeAll()), stop.signal);
    // Of several changes, each step tells it.
    expect(await answer.then(JSON.stringify, String)).toContain("before it had left");
    expect(paper.sent).toEqual([]);
  }

  const { guard, paper } = paperGuard();
  const stop = new AbortController();
  // Here the stop waits for the first trade. One of the two orders has left by then and the other
  // stays, yet the auto request for the one that left still goes out.
  paper.onAsk = (command) => void (command === "trade" && stop.abort());
  await asAi(() => guard.bracket({ ...buy, type: "market", sl: 1990, tps: [2010, 2020], be_trigger: 5 }), stop.signal);
  expect(paper.sent.map(({ action }) => action).sort()).toEqual(["auto", "open"]);
});

test.each([1, 3])(
  "a grid that its AI's user stops at its order %i of 3 tells what was left out, if anything",
  async (last) => {
    const told: Reason[] = [];
    const { guard, paper } = paperGuard({}, { onTrouble: ({ why }) => void told.push(...why) });
    const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 5, volume: 0.1 } as const;
    const stop = new AbortController();
    // The hook runs before the paper account notes the request, so at order number last there are
    // last - 1 in sent. With 1 the stop comes at 0 sent, with 3 at 2 sent.
    paper.onAsk = (command) => void (command === "trade" && paper.sent.length === last - 1 && stop.abort());
    const send = async () => guard.confirm((await guard.previewGrid(grid)).confirm_token);
    const { result } = await begin(callerNamed("mcp"), send, { signal: stop.signal });
    // The order at which the stop came still goes through, so done equals last and not last - 1.
    expect([result.done, paper.sent.length]).toEqual([last, last]);
    const unsent = [because("steps_failed", { failed: 2, total: 3 }), because("caller_gone")];
    // Stopped at the third of 3, nothing is left out and nothing is reported. Stopped at the
    // first, two are, and the reason that the caller is gone comes along with the count.
    expect(told).toEqual(last === 3 ? [] : unsent);
  },
);

test("who confirms an order again that was sent, or just is, is told to look before preparing another", async () => {
  const { guard, paper } = paperGuard();
  const { confirm_token: token } = await guard.previewOpen(buy);
  paper.onAsk = (command) => {
    // The token is spent before the order leaves, not after the answer. Otherwise a second
    // confirmation during the wait could send the order twice.
    if (command === "trade") expect([guard.has(token), guard.previews.wasConfirmed(token)]).toEqual([false, true]);
  };
  const first = guard.confirm(token);
  // Started while the first is still running. Its refusal must name the ticket that the first one
  // brings, so it can't be worded before that answer is in.
  const again = guard.confirm(token);
  const { result } = await first;
  await expect(again).rejects.toMatchObject({
    message: expect.stringContaining(`has the ticket ${result.order}`),
    facts: { spent: true },
  });

  const { confirm_token: lost } = await guard.previewOpen(buy);
  // No answer came, so the order may exist at the broker. A repeated attempt is told where to look
  // first, and to prepare another only if nothing shows there.
  paper.onAsk = (command) => {
    if (command === "trade") throw new NoAnswerError(because("ea_disconnected"));
  };
  await expect(guard.confirm(lost)).rejects.toThrow();
  await expect(guard.confirm(lost)).rejects.toThrow(
    `${UNKNOWN} only if get_positions, get_pending_orders and get_trade_history show`,
  );
  paper.onAsk = () => {};

  // A change of the limits drops all previews. "Run the preview again" would bring back what the user has refused.
  const { confirm_token: refused } = await guard.previewOpen(buy);
  // The no has to outlive the preview itself: forget drops the previews, and the token must still
  // be answered with the refusal instead of the advice to preview again.
  guard.decline(refused);
  guard.previews.forget();
  await expect(guard.confirm(refused)).rejects.toThrow("the user declined this request");

  guard.setDryRun(true);
  const validated = await guard.previewOpen(buy);
  await guard.confirm(validated.confirm_token);
  // An exact match: in DRY_RUN nothing was sent, so there is no ticket or list to look at and the
  // plain advice is the whole message.
  await expect(guard.confirm(validated.confirm_token)).rejects.toMatchObject({ message: UNKNOWN });
});

test("a preview stands no longer than the order that it would send", async () => {
  const { guard } = paperGuard({ confirm_ttl_seconds: 300 });
  const stop = { symbol: "XAUUSD", side: "BUY", type: "stop", volume: 0.01, price: 2010 } as const;
  const standsFor = async (expires_in_minutes?: number) =>
    (await guard.previewOpen({ ...stop, expires_in_minutes })).expires_in_s;
  // The shorter time wins. Without an expiry the 300 s of the setting hold; 60 minutes are 3600 s
  // and change nothing; 2 minutes are 120 s and cut the preview short.
  expect([await standsFor(), await standsFor(60), await standsFor(2)]).toEqual([300, 300, 120]);
  const grid = {
    symbol: "XAUUSD",
    side: "BUY",
    kind: "stop",
    orders: 2,
    step: 1,
    first_price: 2010,
    volume: 0.01,
  } as const;
  expect((await guard.previewGrid({ ...grid, expires_in_minutes: 2 })).expires_in_s).toBe(120);
});

test("a token expires a moment after its time, and the refused attempt spends it", async () => {
  const { guard, clock, paper } = paperGuard({ confirm_ttl_seconds: 60 });
  const inTime = await guard.previewOpen(buy);
  const late = await guard.previewOpen(buy);
  // Exactly 60 s after the preview the token still counts; the one millisecond added further down
  // is what makes the other one late.
  clock.now += 60_000;
  await guard.confirm(inTime.confirm_token);
  clock.now += 1;
  await expect(guard.confirm(late.confirm_token)).rejects.toThrow("confirm token expired after 60 s");
  // The expired attempt has used the token up, so the second one hears that it is unknown and no
  // longer that it is late.
  await expect(guard.confirm(late.confirm_token)).rejects.toThrow(UNKNOWN);
  expect(paper.sent).toHaveLength(1);
});

test("two confirmations at once with room for one order an hour: exactly one goes out", async () => {
  const { guard, paper, rows } = paperGuard({ max_orders_per_hour: 1 });
  const tokens = [await guard.previewOpen(buy), await guard.previewOpen(buy)].map((each) => each.confirm_token);
  // Both start together. If each counted the orders of the hour before the other had been sent,
  // both would find 0 and both would go; the second has to be judged after the first.
  const results = await Promise.allSettled(tokens.map((token) => guard.confirm(token)));
  expect(results.map((each) => each.status)).toEqual(["fulfilled", "rejected"]);
  expect(rows.at(-1)).toMatchObject({
    outcome: "rejected",
    token: tokens[1],
    detail: { reasons: ["1 orders were sent in the last hour, or validated in DRY_RUN; the limit is 1 per hour"] },
  });
  expect(paper.sent).toHaveLength(1);
});

test("what was practised counts in the simulation's hour, and uses up none of the real one", async () => {
  const { guard, paper } = paperGuard({ max_orders_per_hour: 1 });
  const order = async () => guard.confirm((await guard.previewOpen(buy)).confirm_token);
  guard.setDryRun(true);
  await order();
  // In the simulation the practised order fills the hour's only place, so the limit can be tried
  // out there too.
  await expect(order()).rejects.toThrow("1 orders were sent in the last hour");
  guard.setDryRun(false);
  await order();
  expect(paper.sent).toHaveLength(1);
  guard.setDryRun(true);
  // Seen from DRY_RUN, the practised order and the real one both count, which makes 2. In LIVE the
  // practised one didn't count, or the real order above would have been refused.
  expect(guard.ordersLastHour()).toBe(2);
});

describe("a failed send", () => {
  // What decides is the kind of the error and not its words. Only NoAnswerError leaves the fate
  // unknown; the second case speaks of a timeout but is a plain Error, and so counts as failed.
  test.each([
    ["it left, and no answer came", new NoAnswerError(because("ea_disconnected")), "unknown"],
    ["the expert said no, in words of a lost line", new Error("socket timeout: write refused"), "failed"],
    ["it never left", new BridgeNotConnectedError("Paper:1"), "failed"],
    ["the broker said no", new Error("order rejected by the broker: retcode 10044 only closing allowed"), "failed"],
  ])("%s", async (_, error, outcome) => {
    const { guard, paper, rows } = paperGuard();
    const { confirm_token } = await guard.previewOpen(buy);
    paper.onAsk = (command) => {
      if (command === "trade") throw error;
    };
    const lost = outcome === "unknown";
    const confirmed = guard.confirm(confirm_token);
    expect(await confirmed.catch(fateOf)).toBe(lost ? "unknown" : "refused");
    const told = lost ? `No answer from MT5 (${error.message}). The order MAY have been executed` : error.message;
    await expect(confirmed).rejects.toThrow(told);
    const detail = { error: expect.stringContaining(told) };
    expect(rows.at(-1)).toMatchObject({ outcome, token: confirm_token, detail });
    // An order that may have been executed takes its place in the hour's count. One that surely
    // failed gives none away, so that refusals don't use up the limit.
    expect(guard.ordersLastHour()).toBe(lost ? 1 : 0);
  });

  test("tells an AI to preview anew, and nobody who has seen no preview", async () => {
    const { guard, paper } = paperGuard();
    paper.onAsk = (command) => {
      if (command === "trade") throw refuse("broker_refused", { retcode: 10016, comment: "Invalid stops" });
    };
    const send = async () => guard.confirm((await guard.previewOpen(buy)).confirm_token);
    // The same refusal reaches three callers: an AI that acts itself, the same AI's order arranged
    // beforehand, and a watch. Only the first gets the added reason to preview again. The lists
    // are compared with their lengths, so an extra reason for the others would fail.
    const refused = await Promise.all([
      begin(callerNamed("mcp"), send).catch(reasonsOf),
      arrangedBy(callerNamed("mcp"), send).catch(reasonsOf),
      begin(callerNamed("watch:1"), send).catch(reasonsOf),
    ]);
    expect(refused).toMatchObject([
      [{ code: "broker_refused" }, { code: "preview_overtaken" }],
      [{ code: "broker_refused" }],
      [{ code: "broker_refused" }],
    ]);
  });
});

describe("DRY_RUN", () => {
  test("validates, counts the order and sends nothing", async () => {
    const { guard, paper, rows } = paperGuard({}, { dryRun: true });
    const preview = await guard.previewOpen(buy);
    expect(preview.next).toBe("DRY_RUN is on: confirm_trade will only validate, no order is sent.");
    expect(await guard.confirm(preview.confirm_token)).toMatchObject({ mode: "DRY_RUN", executed: false });
    expect(rows.at(-1)?.outcome).toBe("dry_run");
    expect(paper.sent).toEqual([]);
    expect(guard.ordersLastHour()).toBe(1);
  });

  test("a confirmation that began in it never sends for real, nor does a one-step order", async () => {
    const { guard, paper } = paperGuard({}, { dryRun: true });
    const { confirm_token } = await guard.previewOpen(buy);
    // Switches to LIVE at the first question of the confirmation, that is after it has begun as a
    // simulation. It must then end in a refusal, and not go on as a real order.
    paper.onAsk = () => guard.setDryRun(false);
    await expect(guard.confirm(confirm_token)).rejects.toThrow(SWITCHED);

    guard.setDryRun(true);
    await expect(guard.quickOpen(buy)).rejects.toThrow(SWITCHED);
    // Needed before each attempt, as the hook has just turned the simulation off.
    guard.setDryRun(true);
    await expect(guard.bracket({ ...buy, type: "market", tps: [2010, 2020] })).rejects.toThrow(SWITCHED);
    // The hook is taken out so that this preview is completed in DRY_RUN. The switch then comes
    // between preview and confirmation, which is refused just the same.
    paper.onAsk = () => {};
    guard.setDryRun(true);
    const practised = await guard.previewOpen(buy);
    guard.setDryRun(false);
    await expect(guard.confirm(practised.confirm_token)).rejects.toThrow(SWITCHED);
    expect(paper.sent).toEqual([]);
  });
});

describe("AI callers", () => {
  const pause: AiPause = { paused: true, by: "user", reason: "lunch", at: "2026-01-06T12:00:00.000Z" };
  const asAi = <T>(fn: () => T) => begin(callerNamed("mcp"), fn);

  test("are stopped by a pause, even one that comes during the last checks; the user is not", async () => {
    let paused: AiPause | undefined;
    // The rules are a function, so the guard can see a pause that is set while a call is running.
    // A fixed object would hide that moment.
    const { guard, paper } = paperGuard({}, { rules: () => ({ ...PAPER_RULES, pause: paused }) });
    const [first, second] = [await asAi(() => guard.previewOpen(buy)), await guard.previewOpen(buy)];
    // The pause arrives when the confirmation asks for the positions, in the midst of its checks.
    // A guard that looked at the pause only at the start would send the order.
    paper.onAsk = (command) => {
      if (command === "positions") paused = pause;
    };
    await expect(asAi(() => guard.confirm(first.confirm_token))).rejects.toThrow(
      "trading by AI is paused since 2026-01-06T12:00:00.000Z by the user (lunch). Nothing can be previewed or sent until it is resumed by the user in the app (Settings, AI). Do not look for another way.",
    );
    await expect(asAi(() => guard.previewOpen(buy))).rejects.toThrow("trading by AI is paused");
    expect(paper.sent).toEqual([]);
    // Confirmed outside of asAi while the pause still holds: it binds the AI and not the user.
    await guard.confirm(second.confirm_token);
    expect(paper.sent).toHaveLength(1);
  });

  test("whose grid is stopped by a pause leave what has left with its profit target", async () => {
    let paused: AiPause | undefined;
    const { guard, paper } = paperGuard({}, { rules: () => ({ ...PAPER_RULES, pause: paused }) });
    const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 5, volume: 0.01 } as const;
    const target = { tp_mode: "basket", basket_profit: 20 } as const;
    const { confirm_token } = await asAi(() => guard.previewGrid({ ...grid, ...target, first_price: 1900 }));
    // The pause sets in with the first order of the grid. Two orders stay here, but the basket
    // target is still set, so the one that is out isn't left without its way to close.
    paper.onAsk = (command) => {
      if (command === "trade") paused = pause;
    };
    const { result } = await asAi(() => guard.confirm(confirm_token));
    expect(result).toMatchObject({ comment: "1 of 3 done", basket: { set: true } });
  });

  // Each case gives the profit that the preview told, who confirms, and the wait in milliseconds.
  // Only an AI, after the longer wait, with a profit that has turned into a loss, is refused;
  // changing any one of these lets the close through.
  test.each([
    ["an AI's yes some time after the preview of a profit", { profit: 50, as: "mcp", after: 11_000 }, false],
    ["at once", { profit: 50, as: "mcp", after: 9000 }, true],
    ["where a loss was agreed to", { profit: -1, as: "mcp", after: 11_000 }, true],
    ["on its user's own press", { profit: 50, as: "user", after: 11_000 }, true],
    ["for a desk", { profit: 50, as: "watch:1", after: 11_000 }, true],
  ])("close what is in loss by now: %s", async (_, { profit, as, after }, closes) => {
    for (const way of ["one", "many", "grid"] as const) {
      const { guard, paper, clock } = paperGuard();
      // The number in the comment is the one that previewGridAction is given, so the same two
      // positions serve for all three ways.
      const held = [1, 2].map(() => paper.hold({ profit, volume: 0.1, comment: "ZUV grid 12345" }));
      const tickets = held.map(({ ticket }) => ticket);
      const preview = () => {
        if (way === "grid") return guard.previewGridAction(12345, "close");
        return way === "one" ? guard.previewClose(tickets[0]) : guard.previewCloseMany(tickets);
      };
      const close = async (wait: number) => {
        // In the case of the user's press the AI prepares the close and the user confirms it. For
        // the others, preview and confirmation have the same caller.
        const { confirm_token } = await begin(callerNamed(as === "user" ? "mcp" : as), preview);
        // After the preview each position falls to -30, whatever it told before.
        for (const position of held) position.profit = -30;
        clock.now += wait;
        return begin(callerNamed(as), () => guard.confirm(confirm_token));
      };
      // The refusal names the sum that the preview told: 50 for one position, 100 for two.
      const before = way === "one" ? profit : 2 * profit;
      if (!closes) await expect(close(after)).rejects.toThrow(`told a profit of ${before}, and by now`);
      else await close(after);
      expect(paper.positions).toHaveLength(closes ? (way === "one" ? 1 : 0) : 2);
      // The same wait is no obstacle now. This preview already tells the loss of 30 each, so the
      // yes is given to a loss and nothing has turned.
      if (!closes) await close(after);
      expect(paper.positions).toHaveLength(way === "one" ? 1 : 0);
    }
  });

  // The agreed gain is 10. Moved by 5, exactly half of it is left and that is too little; moved by
  // 4.9, 5.1 is left and it goes.
  test.each([
    ["order", 5, false],
    ["order", 4.9, true],
    ["grid", 5, false],
    ["grid", 4.9, true],
  ])("send an %s only while more than half of the agreed gain is left: moved by %d", async (what, moved, goes) => {
    const { guard, paper } = paperGuard();
    const { bid, ask } = paper.gold;
    const steps = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 2, step: 2, volume: 0.01 } as const;
    const preview = () =>
      what === "grid"
        ? guard.previewGrid({ ...steps, tp_mode: "distance", tp: 10 })
        : guard.previewOpen({ ...buy, tp: ask + 10 });
    const { confirm_token } = await asAi(preview);
    // Bid and ask move together, so the spread stays as it was and can't be what refuses the
    // order.
    Object.assign(paper.gold, { bid: bid + moved, ask: ask + moved });
    const confirmed = asAi(() => guard.confirm(confirm_token));
    if (goes) await confirmed;
    else await expect(confirmed).rejects.toThrow("half or less of the gain at the take profit");
    expect(paper.sent.length > 0).toBe(goes);
  });

  // Moves against the buyer count, up to and including 5; 5.1 is too far. A fall of 9 makes the
  // buy cheaper and passes. A stop loss doesn't loosen the rule for the AI, and the user's own
  // confirmation isn't held to it.
  test.each([
    [5, undefined, "mcp", true],
    [5.1, undefined, "mcp", false],
    [-9, undefined, "mcp", true],
    [5.1, 1900, "mcp", false],
    [5.1, 1900, "user", true],
  ])("buy only near the price that was agreed to: moved by %d, SL %s, sent by %s", async (moved, sl, as, goes) => {
    const { guard, paper } = paperGuard();
    const { confirm_token } = await asAi(() => guard.previewOpen({ ...buy, sl }));
    Object.assign(paper.gold, { bid: paper.gold.bid + moved, ask: paper.gold.ask + moved });
    const confirmed = begin(callerNamed(as), () => guard.confirm(confirm_token));
    if (goes) await confirmed;
    else await expect(confirmed).rejects.toThrow("since the preview, which is more than max_deviation_points");
    expect(paper.sent.length > 0).toBe(goes);
  });

  test("hear of the pause that has withdrawn their slip, also once it is over", async () => {
    let paused: AiPause | undefined;
    const { guard, paper } = paperGuard({}, { rules: () => ({ ...PAPER_RULES, pause: paused }) });
    const { confirm_token } = await asAi(() => guard.previewOpen(buy));
    paused = pause;
    // Declined while the pause holds. The reason is settled at this moment, so that after the
    // pause the AI still hears of it, and not of a no by the user.
    guard.decline(confirm_token);
    paused = undefined;
    await expect(asAi(() => guard.confirm(confirm_token))).rejects.toThrow("the orders of all AIs were paused");
    expect(paper.sent).toEqual([]);
  });

  test("aren't told of a no where their user has put away a slip that could not be sent any more", async () => {
    const { guard } = paperGuard();
    const { confirm_token } = await asAi(() => guard.previewOpen(buy));
    // With "over" the slip is put away without counting as a no. The token is refused as out of
    // date, and the next preview of the same order carries no hint that it was declined before.
    guard.decline(confirm_token, "over");
    await expect(asAi(() => guard.confirm(confirm_token))).rejects.toThrow("this preview no longer holds");
    expect(isFor((await asAi(() => guard.previewOpen(buy))).why, "declined_before")).toBe(false);
  });

  test("open nothing while their orders are held, but close; what was arranged beforehand goes", async () => {
    const held = "ZUV is locked with a PIN";
    const rules = { ...PAPER_RULES, holdsOrders: true };
    const { guard, paper } = paperGuard({}, { rules: () => rules });
    const position = paper.hold({});
    const steps = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 2, step: 2, volume: 0.01 } as const;
    // Previews are still given while orders are held; it is the confirmation that refuses. The
    // order of this list is the one in which the tokens are unpacked below.
    const prepared = asAi(async () => [
      await guard.previewOpen(buy),
      await guard.previewGrid(steps),
      await guard.previewClose(position.ticket),
      await guard.previewOpen(buy),
    ]);
    const [open, grid, close, arranged] = (await prepared).map((each) => each.confirm_token);
    await expect(asAi(() => guard.confirm(open))).rejects.toThrow(held);
    await expect(asAi(() => guard.confirm(grid))).rejects.toThrow(held);
    await asAi(() => guard.confirm(close));
    // The same caller and the same kind of order as the first token, but arranged beforehand, and
    // so it isn't held.
    await arrangedBy(callerNamed("mcp"), () => guard.confirm(arranged));
    expect(paper.sent.map((request) => request.action)).toEqual(["close", "open"]);
  });
});

test("a changed account, or an expert that went away, is refused", async () => {
  let account: string | undefined = "Paper:1";
  const { guard, rows } = paperGuard({}, { account: () => account });
  // Two tokens, one for each state of the account: no expert connected, and another account than
  // the one of the preview.
  const [first, second] = [await guard.previewOpen(buy), await guard.previewOpen(buy)];
  account = undefined;
  await expect(guard.confirm(first.confirm_token)).rejects.toThrow("the EA of account Paper:1 is not connected");
  account = "Paper:2";
  await expect(guard.confirm(second.confirm_token)).rejects.toThrow("(Paper:1 -> Paper:2)");
  expect(rows.filter((row) => row.outcome === "rejected")).toHaveLength(2);
});

test("while the audit log can't be written nothing new is opened, but what is open is closed and protected", async () => {
  const log: string[] = [];
  const { guard, paper } = paperGuard({}, { log: (...words) => log.push(words.join(" ")) });
  const [first, second] = [paper.hold({}), paper.hold({})];
  paper.wait({});
  // Previewed while the log still works. This order goes through later, whereas a new preview or
  // quick order is refused from then on.
  const previewed = await guard.previewOpen(buy);
  guard.audit.record = () => {
    throw new Error("disk full");
  };
  const refusal = "no new orders while the audit log can't be written (disk full)";
  await expect(guard.previewOpen(buy)).rejects.toThrow(refusal);
  await expect(guard.quickOpen(buy)).rejects.toThrow(refusal);
  expect(paper.sent).toEqual([]);

  const told = {
    executed: true,
    audit_error: "this went through, but the audit log could not be written (disk full)",
  };
  expect(await guard.confirm(previewed.confirm_token)).toMatchObject(told);
  // All four are prepared before the first is confirmed. The change of the stop comes ahead of the
  // close, as both are about the same position, which is gone after that.
  for (const preview of [
    await guard.previewModify(first.ticket, 1990),
    await guard.previewClose(first.ticket),
    await guard.previewBulkAction({ action: "cancel_pending" }),
    await guard.previewCloseMany([second.ticket]),
  ]) {
    expect(await guard.confirm(preview.confirm_token)).toMatchObject(told);
  }
  // Every request went out although none could be recorded. The caller learns it from audit_error
  // in the answer, and the log gets a line for it.
  expect(paper.sent.map(({ action }) => action)).toEqual(["open", "modify", "close", "cancel", "close_many"]);
  expect(log).toContain("the audit log could not be written (executed close): disk full");
});

test("a new order that can't be noted as going out stays here", async () => {
  const { guard, paper } = paperGuard();
  // This breaks only the note made ahead of sending. As it comes first, a failure here can still
  // keep the order back, unlike a failure to record the outcome.
  guard.audit.outgoing.note = () => {
    throw new Error("disk full");
  };
  await expect(guard.quickOpen(buy)).rejects.toThrow("no new orders while the audit log can't be written (disk full)");
  expect(paper.sent).toEqual([]);
});

describe("the user's no", () => {
  const grid = { ...buy, kind: "limit", orders: 3, step: 2 } as const;

  test.each([
    ["before the confirmation", undefined],
    ["during its last checks", "positions"],
  ])("%s stops the order, and its sender is told", async (_, during) => {
    const { guard, paper } = paperGuard();
    const { confirm_token } = await guard.previewOpen(buy);
    // decline answers whether it came too late. Without a moment given it is called right here;
    // otherwise the hook calls it at that question. Either way the list ends up with the single
    // answer false.
    const late: boolean[] = during ? [] : [guard.decline(confirm_token)];
    paper.onAsk = (command) => void (command === during && late.push(guard.decline(confirm_token)));
    await expect(guard.confirm(confirm_token)).rejects.toThrow("the user declined this request");
    expect([late, paper.sent]).toEqual([[false], []]);
  });

  test("stops a grid, or what is left of it, and says when it came too late", async () => {
    const { guard, paper } = paperGuard();
    // Two grids: one is declined as a whole before its confirmation, the other only after its
    // first order has left.
    const [first, second] = [await guard.previewGrid(grid), await guard.previewGrid(grid)];
    guard.decline(first.confirm_token);
    await expect(guard.confirm(first.confirm_token)).rejects.toThrow("the user declined this request");
    const late: boolean[] = [];
    // Now decline answers true, as one order is already out. The no still holds for the rest,
    // which gives 1 done and 2 failed.
    paper.onAsk = (command) => void (command === "trade" && late.push(guard.decline(second.confirm_token)));
    expect((await guard.confirm(second.confirm_token)).result).toMatchObject({ done: 1, failed: 2 });
    expect(late).toEqual([true]);
  });
});

test("limits saved during a preview are the ones it is checked against", async () => {
  const { guard, paper, limits } = paperGuard();
  paper.onAsk = (command) => {
    // The limit drops while the terminal is validating the order, so the checks made so far used
    // the old one. The preview has to be judged by 0.05 and must not hand out a token for 0.1.
    if (command !== "validate") return;
    limits.max_lot_per_order = 0.05;
    guard.forgetPreviews();
  };
  await expect(guard.previewOpen(buy)).rejects.toThrow("volume 0.1 is above the limit of 0.05 lot per order");
});

describe("quick orders", () => {
  // The first question shows which way the guard took: "snapshot" for the full check, "trade"
  // where the order goes out directly. Questions for the limits are skipped, as they tell nothing
  // about this.
  const firstAsked = (commands: readonly string[]) => commands.find((command) => command !== "limits");

  test("the second one of a burst waits for one trade; later the full check runs again", async () => {
    const { guard, paper, clock } = paperGuard();
    const cost = async () => {
      const before = paper.asked.length;
      await guard.quickOpen(buy);
      return firstAsked(paper.asked.slice(before));
    };
    expect(await cost()).toBe("snapshot");
    // One second later the burst still holds and the order is sent without a fresh look. After two
    // more seconds it is over and the full check is back.
    clock.now += 1000;
    expect(await cost()).toBe("trade");
    clock.now += 2000;
    expect(await cost()).toBe("snapshot");
  });

  test.each(["pushed", "read"])("one of a burst is held to the price that was %s since", async (how) => {
    const { guard, paper, clock } = paperGuard({ max_spread_points: 50, max_deviation_points: 50 });
    const { ask } = paper.gold;
    const click = { ...buy, clicked_price: ask };
    // Brings a new price to the guard and then clicks with the price of the beginning. In the
    // "pushed" case the guard is told it; in the "read" case an extra order makes the guard read
    // it.
    const clickAfter = async (news: object) => {
      clock.now += 100;
      Object.assign(paper.gold, news);
      if (how === "pushed") guard.notePrice(paper.gold);
      // The price is read behind the click before.
      else await guard.quickOpen(click);
      // Lets the work that still runs behind the last call finish, so that the new price has
      // reached the guard before the click.
      await setImmediate();
      clock.now += 100;
      return guard.quickOpen(click);
    };
    await guard.quickOpen(click);
    // A rise of 0.3 stays within the allowed deviation, and one of 5 doesn't. The same high price
    // passes right after, where it is also the clicked one. At the end the price is back and the
    // spread alone refuses.
    await clickAfter({ ask: ask + 0.3 });
    await expect(clickAfter({ ask: ask + 5 })).rejects.toThrow("price");
    await guard.quickOpen({ ...buy, clicked_price: ask + 5 });
    await expect(clickAfter({ ask, spread: 300 })).rejects.toThrow("spread is 300 points");
  });

  test("where a loss of the day is limited, a price that has moved ends the burst", async () => {
    const { guard, paper, clock } = paperGuard({ max_daily_loss_usd: 500 });
    const cost = async (moved: number) => {
      // Steps of 100 ms keep the burst alive by time, so only the price can end it. A bid lower by
      // 0.3 leaves it going; lower by 3, what is open may have lost too much for the last check to
      // stand.
      clock.now += 100;
      guard.notePrice({ ...paper.gold, bid: paper.gold.bid - moved });
      const before = paper.asked.length;
      await guard.quickOpen(buy);
      return firstAsked(paper.asked.slice(before));
    };
    expect(await cost(0)).toBe("snapshot");
    expect(await cost(0.3)).toBe("trade");
    expect(await cost(3)).toBe("snapshot");
  });

  test("one of a burst that waited behind a slow one is held to the price that its user clicked", async () => {
    const { guard, paper, clock } = paperGuard({ max_deviation_points: 50 });
    const click = { ...buy, clicked_price: paper.gold.ask };
    await guard.quickOpen(click);
    // The first order takes 5 s, and the price rises by 5 meanwhile. The second was clicked before
    // that and must not be sent at a price its user never saw.
    paper.onAsk = (command) => {
      if (command !== "trade") return;
      clock.now += 5000;
      paper.gold.ask += 5;
    };
    // Not awaited one by one, so that the second is already waiting when the slow one is sent.
    const [slow, next] = [guard.quickOpen(click), guard.quickOpen(click)];
    await expect(next).rejects.toThrow("since the click");
    expect(await slow).toMatchObject({ executed: true });
  });

  test("one that waited for a slow answer is judged by what happened meanwhile", async () => {
    const { guard, paper, clock } = paperGuard({ max_spread_points: 50 });
    // Set before the first order, so its own answer takes 5 s and widens the spread. The next
    // order may not lean on the check made before that.
    paper.onAsk = (command) => {
      if (command !== "trade") return;
      clock.now += 5000;
      paper.gold.spread = 300;
    };
    await guard.quickOpen(buy);
    await expect(guard.quickOpen(buy)).rejects.toThrow("spread is 300 points");
    expect(paper.sent).toHaveLength(1);
  });

  test("one that waited behind a grid is checked again", async () => {
    const { guard, paper, clock } = paperGuard({ max_spread_points: 50 });
    await guard.quickOpen(buy);
    const { confirm_token } = await guard.previewGrid({ ...buy, kind: "limit", orders: 2, step: 2 });
    paper.onAsk = (command) => {
      if (command !== "trade") return;
      clock.now += 1000;
      // One quick order has gone before, so sent holds 2 when the grid's second and last order is
      // asked for. The spread thus widens too late for the grid and just in time for the quick
      // order behind it.
      if (paper.sent.length === 2) paper.gold.spread = 60;
    };
    const placing = guard.confirm(confirm_token);
    await expect(guard.quickOpen(buy)).rejects.toThrow("spread is now 60 points; the limit is 50");
    expect((await placing).result.done).toBe(2);
  });

  test.each([
    ["one after the other", false],
    ["at once", true],
  ])("sent %s stop where their spreads reach the day's limit", async (_, atOnce) => {
    const { guard, paper } = paperGuard({ max_daily_loss_usd: 12 });
    const { carryOut } = paper;
    // After each order every open position stands at -5. The method is taken off its object here,
    // so call has to give it the account back as this.
    paper.carryOut = (request) => {
      const reply = carryOut.call(paper, request);
      paper.positions = paper.positions.map((position) => ({ ...position, profit: -5 }));
      return reply;
    };
    // The refusal is returned and not thrown, so the remaining clicks are still made.
    const click = () => guard.quickOpen(buy).catch((error) => error);
    if (atOnce) await Promise.all([1, 2, 3, 4, 5].map(click));
    else for (let i = 0; i < 5; i++) await click();
    // After two orders the loss is 10, under the limit of 12, and a third may go. With three it is
    // 15, and the fourth and fifth are refused. All at once must give the same count.
    expect(paper.positions).toHaveLength(3);
  });

  test("overlapping ones each go by their own check, and never take more entries than are free", async () => {
    const { guard, paper } = paperGuard({ max_assistant_entries: 2 });
    paper.symbols.set("EURUSD", { ...paper.gold, symbol: "EURUSD", ask: 1.1, bid: 1.0999 });
    guard.limits.allowed_symbols.push("EURUSD");
    const gate = deferred();
    // The answer about the history waits for the gate, which opens only when all three orders have
    // been started, so their checks overlap.
    paper.onAsk = (command) => (command === "history" ? gate.opened : undefined);
    const all = ["XAUUSD", "EURUSD", "XAUUSD"].map((symbol) => guard.quickOpen({ ...buy, symbol }));
    gate.open();
    const results = await Promise.allSettled(all);
    // Two entries are free for three orders. Each check by itself would find room, so the places
    // must be shared out among the orders on their way, and exactly one is refused.
    expect(results.filter((each) => each.status === "rejected")).toMatchObject([
      { reason: { message: "the assistant now has 2 entries; the limit is 2" } },
    ]);
    expect(paper.positions).toHaveLength(2);
  });
});

test("a stricter limit on entries in the expert counts like the user's own, before anything leaves", async () => {
  const { guard, paper } = paperGuard({ max_assistant_entries: 3 });
  // The user's limit is 3 and the expert's 2, and the lower one applies. A grid or bracket of 3 is
  // refused as a whole, instead of leaving the third order to fail at the expert.
  paper.limits.max_entries = 2;
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 2, volume: 0.01 } as const;
  const short = [{ code: "ea_entries_short", facts: { n: 3, used: 0, most: 2 } }];
  expect(await guard.previewGrid(grid).catch(reasonsOf)).toMatchObject(short);
  const bracket = { ...buy, type: "market" as const, sl: 1990, tps: [2010, 2020, 2030] };
  expect(await guard.bracket(bracket).catch(reasonsOf)).toMatchObject(short);

  const { confirm_token, entries_after } = await guard.previewOpen(buy);
  expect(entries_after).toBe("1 of 2");
  // Previewed while there was room. The two orders confirmed next fill both places, so this one
  // shows that the entries are counted again at the confirmation.
  const late = await guard.previewOpen({ ...buy, sl: 1990 });
  await guard.confirm(confirm_token);
  await guard.confirm((await guard.previewOpen({ ...buy, sl: 1980 })).confirm_token);
  const full = [{ code: "ea_entries_full", facts: { entries: 2, most: 2 } }];
  expect(await guard.confirm(late.confirm_token).catch(reasonsOf)).toMatchObject(full);
  expect(await guard.previewOpen(buy).catch(reasonsOf)).toMatchObject(full);
  // The budget and the status must agree with the refusals: with 2 of 2 in use, none is left and
  // the blocker says why.
  const { can_open_now, blockers, entries } = await guard.budget();
  expect([can_open_now, blockers, entries]).toEqual([false, ["no entries left"], { open: 2, max: 2, left: 0 }]);
  expect(await guard.status()).toMatchObject({ assistant_entries_left: 0 });
  expect(paper.sent).toHaveLength(2);
});

test("the budget tells an AI that the PIN lock holds its orders", async () => {
  const { guard } = paperGuard({}, { rules: () => ({ ...PAPER_RULES, locked: true, holdsOrders: true }) });
  const budget = await begin({ kind: "ai", client: "mcp" }, () => guard.budget());
  expect(budget).toMatchObject({ can_open_now: false, blockers: [expect.stringContaining("locked with a PIN")] });
  // The same rules asked outside of the AI's call: the lock holds back the AI's orders, and the
  // user can still open.
  expect(await guard.budget()).toMatchObject({ can_open_now: true });
});

test.each(["max_daily_loss_usd", "max_risk_per_trade_usd"] as const)(
  "the budget tells that nothing opens while %s can't be held, as no rate is known",
  async (limit) => {
    // The later key wins, so the limit under test is 100 and the other stays null. That way each
    // limit is shown to block by itself.
    const { guard, paper } = paperGuard({ max_daily_loss_usd: null, max_risk_per_trade_usd: null, [limit]: 100 });
    paper.account.currency = "SEK";
    const { can_open_now, blockers } = await guard.budget();
    expect([can_open_now, blockers]).toEqual([false, [`${limit} is set but SEK cannot be converted to USD`]]);
    // The preview is refused with the very words that the budget gave, so what the budget
    // announces is what an order then meets.
    await expect(guard.previewOpen({ ...buy, sl: 1990 })).rejects.toThrow(blockers[0]);
  },
);
