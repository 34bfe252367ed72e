/*
 * Runs the guard of trades against a paper account to check what a grid does from its preview to
 * the last order, and what can be done to it afterwards. A test previews, confirms by the token it
 * got, and then compares the result, the audit `rows`, the requests in `paper.sent` and what the
 * account holds. Faults and changes from outside come in through `paper.onAsk`, which runs before
 * a command is carried out: while it sees `paper.sent.length === 2`, the third order is on its
 * way. The second half works on a ready grid with the id 5.
 */
import { setTimeout } from "node:timers/promises";
import { describe, expect, test, vi } from "vitest";
import type { BundleProgress } from "../../../shared/orders.ts";
import { because, isFor, Refusal, reasonsOf, refuse, refusedFor } from "../../../shared/refusals/refusals.ts";
import { NoAnswerError } from "../../bridge/no-answer.ts";
import type { Deal } from "../../bridge/records.ts";
import { begin } from "../../call/call.ts";
import type { ConfirmResult } from "../confirm.ts";
import { type PaperAccount, paperGuard } from "../paper-account.ts";
import { withClosed } from "./grid-groups.ts";
import type { GridRequest } from "./grid-legs.ts";
import "../../../test/owners-call.ts";

/**
 * With the ask at 2000.5 the orders lie at 2000.5, 1998.5, 1996.5, 1994.5 and 1992.5, on average
 * 1996.5. The first opens at the market and the other four wait. One unit of price is worth 1 USD
 * for each order.
 */
const grid: GridRequest = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 5, step: 2, volume: 0.01 };

test("a grid is one preview; every step is told, and a refused one doesn't stop the others", async () => {
  const progress: BundleProgress[] = [];
  const { guard, paper, rows } = paperGuard({}, { onBundleProgress: (each) => progress.push(each) });
  const preview = await guard.previewGrid({ ...grid, tp_mode: "basket", basket_profit: 20, expires_in_minutes: 60 });
  expect(preview).toMatchObject({
    expires_at_server_time: "2026-01-06T15:05:09Z",
    order: "GRID BUY LIMIT 5 orders XAUUSD",
    grid_id: 6140509,
    comment: "ZUV grid 6140509",
    total_volume: 0.05,
    average_price: 1996.5,
    loss_if_all_sl: null,
    margin: 25,
    entries_after: "5 of 100",
    note: expect.stringContaining("Nothing closes the grid at its target while MT5 is closed"),
    warnings: ["no stop loss on every order: the loss of this grid is not limited"],
  });
  // The row of the grid itself comes last and carries the token that is given out; the orders have
  // rows of their own.
  expect(rows.at(-1)).toMatchObject({ outcome: "previewed", action: "grid", token: preview.confirm_token });

  let sends = 0;
  // Only trades are counted, as the guard also asks for prices and positions between them. The
  // third trade is the third order of the grid.
  paper.onAsk = (command) => {
    if (command === "trade" && ++sends === 3) throw new Error("no money");
  };
  const { executed, result } = await guard.confirm(preview.confirm_token);
  expect(executed).toBe(true);
  expect(result).toMatchObject({
    comment: "4 of 5 done",
    failed: 1,
    warning: "1 of 5 did not go through. Check get_positions and get_pending_orders before doing anything else.",
    basket: { set: true, target: 20 },
  });
  // One call for each order, also for the refused one: at the third, `done` goes on to 3 while
  // `ok` stays at 2.
  expect(progress.map(({ done, ok, failed }) => [done, ok, failed])).toEqual([
    [1, 1, 0],
    [2, 2, 0],
    [3, 2, 1],
    [4, 3, 1],
    [5, 4, 1],
  ]);
  // The target goes out last, although one order was refused, as the other four still need it.
  expect(paper.sent.at(-1)).toMatchObject({ action: "basket", id: 6140509, target: 20 });
});

test.each([
  [0.1, true],
  [20, false],
])(
  "a total target of %d, in the account's currency, is less than the spread of one order: %s",
  async (target, told) => {
    // The spread of 0.5 costs an order of 0.01 lot 0.5 USD. A target of 0.1 is below that, one of
    // 20 well above.
    const { guard } = paperGuard();
    const { why } = await guard.previewGrid({ ...grid, tp_mode: "basket", basket_profit: target });
    expect(isFor(why, "grid_target_in_spread")).toBe(told);
  },
);

test("no two grids share an id, whether previewed in one second or a month apart", async () => {
  const { guard, paper } = paperGuard();
  // Takes the id that the same clock gives to the first grid in the test above. The two previews
  // have to step past it, and past each other.
  paper.hold({ comment: "ZUV grid 6140509" });
  const previews = await Promise.all([guard.previewGrid(grid), guard.previewGrid(grid)]);
  expect(previews.map((each) => each.grid_id)).toEqual([6140510, 6140511]);
});

test("the preview of a grid names the one that stands at its prices already, also once the market has moved a little", async () => {
  const { guard, paper } = paperGuard();
  const told = async (request: GridRequest) =>
    (await guard.previewGrid(request)).why?.filter(({ code }) => code === "grid_runs_already");
  const first = await guard.previewGrid(grid);
  // A grid that was only previewed doesn't stand anywhere yet, so a second look at the same one
  // warns of nothing.
  expect(await told(grid)).toEqual([]);
  await guard.confirm(first.confirm_token);
  const facts = { grid: first.grid_id, symbol: "XAUUSD", side: "BUY", filled: 1, waiting: 4 } as const;
  expect(await told(grid)).toEqual([because("grid_runs_already", facts)]);
  // Three up from where the grid was sent: the new one would begin at 2003.5 instead of 2000.5 and
  // is still recognised as the same. One that starts at 1980, or sells, is not.
  Object.assign(paper.gold, { bid: 2003, ask: 2003.5 });
  expect(await told(grid)).toEqual([because("grid_runs_already", facts)]);
  expect(await told({ ...grid, first_price: 1980 })).toEqual([]);
  expect(await told({ ...grid, side: "SELL" })).toEqual([]);
});

test("the whole grid counts as one trade, and no order of a refused one can be confirmed", async () => {
  const { guard, paper, rows } = paperGuard({ max_risk_per_trade_usd: 30, max_lot_per_order: 0.03 });
  const stopped = { ...grid, sl_mode: "distance", sl: 10 } as const;
  await expect(guard.previewGrid(grid)).rejects.toThrow("a stop loss on every order is required");
  // Five orders that each lose 10 USD make 50, above the 30 that one trade may lose, though no
  // single order comes near that.
  await expect(guard.previewGrid(stopped)).rejects.toThrow("the grid loses 50 USD if every order hits its stop");
  // The volumes rise from 0.01 to 0.05, so the fourth and fifth are above 0.03. With a stop 1 away
  // the whole grid loses only 15 USD, which leaves the volume as the reason.
  await expect(guard.previewGrid({ ...stopped, sl: 1, lot_mode: "add", lot_add: 0.01 })).rejects.toThrow(
    "Not allowed:\n- order 4 of the grid: volume 0.04 is above the limit of 0.03 lot per order\n- order 5 of the grid:",
  );
  // The first three orders of the last request pass by themselves and get rows with tokens. None
  // of these may still be confirmed, or parts of a refused grid could be sent.
  const tokens = rows.flatMap((row) => (row.outcome === "previewed" ? [row.token!] : []));
  expect(tokens).toHaveLength(3);
  expect(tokens.some((token) => guard.has(token))).toBe(false);
  expect(paper.sent).toEqual([]);
});

test("a grid is told once that its stops and those of another grid would end the day", async () => {
  const { guard } = paperGuard({ max_daily_loss_usd: 90 });
  const preview = () => guard.previewGrid({ ...grid, sl_mode: "distance", sl: 10 });
  // One grid loses 50 USD at its stops, within the daily 90. Only the second, together with the
  // first, comes to more than that.
  const { confirm_token, warnings } = await preview();
  expect(warnings).toEqual([]);
  await guard.confirm(confirm_token);
  const told = expect.stringContaining("would be 99.5 USD down today; the daily limit is 90 USD");
  expect((await preview()).warnings).toEqual([expect.stringContaining("runs already"), told]);
});

test("a grid that the free margin can't carry says so", async () => {
  const { guard, paper } = paperGuard();
  // The grid takes 25 of margin, 5 for each order, so 24 is just too little.
  paper.account.free_margin = 24;
  const { warnings } = await guard.previewGrid({ ...grid, sl_mode: "distance", sl: 10 });
  expect(warnings).toEqual([expect.stringContaining("takes 25 USD of margin, and only 24 is free")]);
});

test("a grid whose first order would open far from its previewed price is judged as one trade again", async () => {
  const { guard, paper, rows } = paperGuard({ max_risk_per_trade_usd: 60 });
  const { ask } = paper.gold;
  const request = { ...grid, sl_mode: "price", sl: ask - 15 } as const;
  const [dear, fine] = [await guard.previewGrid(request), await guard.previewGrid(request)];
  // From the stop at 1985.5 the orders lie 15, 13, 11, 9 and 7 away, which makes 55 USD, below the
  // limit of 60.
  expect(dear.loss_if_all_sl).toBe(-55);
  // Only the first order follows the market. Ten higher it would lose 25 instead of 15, which
  // brings the grid from 55 to 65 USD.
  Object.assign(paper.gold, { bid: paper.gold.bid + 10, ask: ask + 10 });
  await expect(guard.confirm(dear.confirm_token)).rejects.toThrow("the grid now loses 65 USD if every order");
  expect(rows.at(-1)).toMatchObject({ outcome: "rejected", action: "grid", token: dear.confirm_token });
  expect(paper.sent).toEqual([]);
  // Now four above the previewed price, the first order loses 19 and the grid 59 USD, just within
  // the limit. The second token is needed because the first was used up by the refusal.
  Object.assign(paper.gold, { bid: paper.gold.bid - 6, ask: ask + 4 });
  expect((await guard.confirm(fine.confirm_token)).result.comment).toBe("5 of 5 done");
});

test("a grid isn't sent once its first order would open beyond the price deviation from the click", async () => {
  const { guard, paper } = paperGuard({ max_deviation_points: 500 });
  const { ask } = paper.gold;
  const press = async (clicked: number) =>
    guard.confirm((await guard.previewGrid(grid)).confirm_token, undefined, clicked);
  // A point is 0.01 here, so a click 6 below the ask is 600 points away, beyond the 500 allowed.
  await expect(press(ask - 6)).rejects.toThrow("since the click");
  expect(paper.sent).toEqual([]);
  await press(ask - 3);
  // Of the 500 points 300 are used up since the click, and the order may slip by no more than the
  // remaining 200.
  expect(paper.sent[0]).toMatchObject({ type: "market", deviation: 200 });
});

test("a mode switched while a grid is sent keeps the rest of it from going, and what has left gets its total target", async () => {
  const { guard, paper, rows } = paperGuard();
  const { confirm_token } = await guard.previewGrid({ ...grid, tp_mode: "basket", basket_profit: 20 });
  paper.onAsk = (command) => {
    // Switches the mode while the third order is being checked, when two have left.
    if (command === "snapshot" && paper.sent.length === 2) guard.setDryRun(true);
  };
  const { mode, result } = await guard.confirm(confirm_token);
  expect(mode).toBe("LIVE");
  expect(result).toMatchObject({ comment: "2 of 5 done", basket: { set: true } });
  // The first two requests sent belong to the first two steps, so one index serves both lists. The
  // basket that follows is skipped by its action.
  const tickets = paper.sent.flatMap(({ action }, i) => (action === "open" ? result.steps![i].order : []));
  expect(tickets).toHaveLength(2);
  // The target still goes out live, for exactly the two tickets that exist: without it they would
  // stay open with nothing to close them together.
  expect(paper.sent.slice(2)).toMatchObject([{ action: "basket", tickets: tickets.join(",") }]);
  expect(rows.filter(({ outcome, action }) => outcome === "rejected" && action === "open")).toHaveLength(3);
});

test.each([
  ["goes on where it fits them", { max_orders_per_hour: 50 }, "5 of 5 done", undefined],
  ["ends at the limit of entries", { max_assistant_entries: 3 }, "3 of 5 done", "entries_full_now"],
  [
    "ends where its symbol is no longer allowed",
    { allowed_symbols: ["EURUSD"] },
    "2 of 5 done",
    "symbol_not_allowed_now",
  ],
  ["ends where all of it risks too much", { max_risk_per_trade_usd: 40 }, "2 of 5 done", "grid_risk_above_limit_now"],
] as const)("a grid that is being sent while limits are saved %s", async (_, saved, comment, code) => {
  const { guard, paper, limits } = paperGuard();
  const { confirm_token } = await guard.previewGrid({ ...grid, sl_mode: "distance", sl: 10 });
  // Runs its change once: `guard.era` is 0 until forgetPreviews has been called, and the later
  // snapshots find it at 1.
  paper.onAsk = (command) => {
    // While the third order is being checked.
    if (command !== "snapshot" || paper.sent.length !== 2 || guard.era > 0) return;
    Object.assign(limits, saved);
    guard.forgetPreviews();
  };
  const { result } = await guard.confirm(confirm_token);
  expect(guard.era).toBe(1);
  // With a stop 10 away each order loses 10 USD. A limit of 40 thus ends the grid of 50 after the
  // two that had left, while a limit of 3 entries still lets the third one through.
  expect(result.comment).toBe(comment);
  expect(result.steps?.at(-1)?.why?.[0].code).toBe(code);
});

test("a grid's preview counts what another one still has to send", async () => {
  const { guard, paper } = paperGuard({ max_assistant_entries: 12 });
  const { confirm_token } = await guard.previewGrid(grid);
  const told: unknown[] = [];
  paper.onAsk = async (command) => {
    // The third order is on its way at this point, and the marker pushed first keeps the hook from
    // asking twice.
    if (command !== "trade" || paper.sent.length !== 2 || told.length > 0) return;
    told.push("asked");
    told.push((await guard.previewGrid({ ...grid, first_price: 1980 })).entries_after);
    told.push(await guard.previewGrid({ ...grid, first_price: 1980, orders: 8 }).catch(reasonsOf));
  };
  await guard.confirm(confirm_token);
  // All five orders of the running grid count, also those not sent yet: 5 and 5 make 10 of 12, but
  // 5 and 8 would make 13.
  expect(told.slice(1)).toMatchObject(["10 of 12", [{ code: "grid_entries_full", facts: { n: 8, used: 5 } }]]);
});

test("a distance that was most likely counted in points is told, and one in price isn't", async () => {
  const { guard } = paperGuard();
  const warned = async (sl: number) => {
    const { why = [] } = await guard.previewGrid({ ...grid, sl_mode: "distance", sl });
    return why.flatMap(({ code, facts }) => (code === "grid_distance_far" ? [facts] : []));
  };
  // A distance of 200 is read as if points were meant, which would be 2 in price. One of 20 passes
  // without a word.
  expect(await warned(200)).toMatchObject([{ field: "sl", given: 200, points: 2 }]);
  expect(await warned(20)).toEqual([]);
});

test.each(["positions", "limits", "trade"])(
  "a line cut at the second order's %s leaves a row for each order",
  async (at) => {
    const { guard, paper, rows } = paperGuard();
    const { confirm_token } = await guard.previewGrid(grid);
    const previewed = rows.flatMap(({ token, action }) => (action === "open" ? [token] : []));
    let cut = false;
    paper.onAsk = (command) => {
      // Once cut, the line stays cut: `||=` keeps the flag set for the commands that follow.
      cut ||= paper.sent.length === 1 && command === at;
      if (cut) throw new NoAnswerError(because("ea_disconnected"));
    };
    expect((await guard.confirm(confirm_token)).result.comment).toBe("1 of 5 done");
    const outcomes = rows.filter(({ outcome }) => outcome !== "previewed");
    // No order is left without an outcome and none has two, in the order in which they were
    // previewed.
    expect(outcomes.map(({ token }) => token)).toEqual(previewed);
    // Only a trade that got no answer may have reached the broker, so it alone is unknown. Where
    // the line broke during the checks before it, nothing had left and the order has failed.
    expect(outcomes.map(({ outcome }) => outcome)).toEqual([
      "executed",
      at === "trade" ? "unknown" : "failed",
      ...Array(3).fill("failed"),
    ]);
  },
);

test.each([
  ["shows at the broker lets the rest go", 1, true, "5 of 5 done"],
  ["stays unknown ends the grid", 1, false, "1 of 5 done"],
  ["is followed by another ends the grid", 9, true, "2 of 5 done"],
])("an order without an answer that %s", async (_, times, arrives, comment) => {
  const { guard, paper } = paperGuard();
  const { confirm_token } = await guard.previewGrid(grid);
  let silent = times;
  paper.onAsk = (command, request) => {
    // The first order gets its answer; the silence starts with the second and lasts for `times`
    // trades.
    if (command !== "trade" || paper.sent.length === 0 || silent-- <= 0) return;
    // Carrying the request out before throwing makes it an order that arrived and whose answer
    // alone was lost. Without this it never shows at the broker.
    if (arrives) paper.carryOut(request!);
    throw new NoAnswerError(because("ea_silent", { ms: 30_000, command: "trade" }));
  };
  expect((await guard.confirm(confirm_token)).result.comment).toBe(comment);
  // With a second silence in a row the third order still arrives, so three are sent though only
  // two count as done. Where nothing arrives, the first order stays the only one.
  expect(paper.sent.length).toBe(arrives ? (times === 1 ? 5 : 3) : 1);
});

test("a total target that the terminal refuses since its broker is away waits for that", async () => {
  const { guard, paper } = paperGuard();
  const { confirm_token } = await guard.previewGrid({ ...grid, tp_mode: "basket", basket_profit: 20 });
  paper.onAsk = (_, request) => {
    // Refuses the target alone: the orders go out as usual, and the result tells of a target that
    // waits instead of one that failed for good.
    if (request?.action === "basket") throw new Refusal([because("broker_absent")]);
  };
  const { basket } = (await guard.confirm(confirm_token)).result;
  expect(basket).toMatchObject({ set: false, why: [{ code: "grid_target_waits" }] });
});

/** Carries out whatever is sent, and never answers. */
function keepSilent(paper: PaperAccount): void {
  // The promise never settles, so the guard can learn of a trade only by finding it in what the
  // account lists.
  paper.onAsk = (command, request) => {
    if (command !== "trade") return;
    paper.carryOut(request!);
    return new Promise(() => {});
  };
}

test("an order that is listed lets the next one go before its answer, and counts", async () => {
  const { guard, paper } = paperGuard();
  const { confirm_token } = await guard.previewGrid(grid);
  keepSilent(paper);
  const { fate, result } = await guard.confirm(confirm_token);
  expect([fate, result.comment]).toEqual(["sent", "5 of 5 done"]);
  // No answer has told these tickets, so they must have been read from the list of positions and
  // orders.
  expect(result.steps?.map(({ order }) => order)).toEqual(
    [...paper.positions, ...paper.orders].map(({ ticket }) => ticket),
  );
  expect([paper.sent.length, guard.ordersLastHour()]).toEqual([5, 5]);
});

test("its user stops a grid that is being sent: what hasn't left stays", async () => {
  const { guard, paper } = paperGuard();
  const { confirm_token } = await guard.previewGrid(grid);
  paper.onAsk = (command) => {
    // The second order is already on its way when its user stops the grid, so it still counts as
    // done. The third is the first to be held back.
    if (command === "trade" && paper.sent.length === 1) expect(guard.decline(confirm_token)).toBe(true);
  };
  const { result } = await guard.confirm(confirm_token);
  expect(result).toMatchObject({ comment: "2 of 5 done", steps: Array(5).fill({}) });
  expect(result.steps).toContainEqual(expect.objectContaining({ step: "order 3", why: [because("sending_stopped")] }));
  expect(paper.sent).toHaveLength(2);
});

test.each([
  ["closed", "close_all", "grid_closed_early", "3 of 3 done", 0, 0],
  ["whose waiting orders are cancelled", "cancel", "grid_ended_early", "2 of 2 done", 1, 0],
  ["beside which all is closed", "close_all_now", "grid_ended_early", undefined, 0, 2],
  ["beside which its user closes all that they see", "close_many", "grid_ended_early", undefined, 0, 2],
  ["of which all that is open is closed", "close", "grid_ended_early", undefined, 0, 2],
] as const)("a grid that is %s while it is being sent ends there", async (_, by, code, comment, open, waiting) => {
  const { guard, paper } = paperGuard();
  const { confirm_token, grid_id } = await guard.previewGrid({ ...grid, tp_mode: "basket", basket_profit: 20 });
  let ending: Promise<ConfirmResult> | undefined;
  paper.onAsk = async (command) => {
    // Acts on the third order alone, and only once: `ending` is set before the hook waits.
    if (command !== "trade" || paper.sent.length !== 2 || ending !== undefined) return;
    const end = async () => {
      if (by === "close_all_now") return (await guard.closeAll()) as ConfirmResult;
      if (by === "close_many") {
        const tickets = paper.positions.map(({ ticket }) => ticket);
        return guard.confirm((await guard.previewCloseMany(tickets)).confirm_token);
      }
      if (by === "close") return guard.confirm((await guard.previewClose(paper.positions[0].ticket)).confirm_token);
      return guard.confirm((await guard.previewGridAction(grid_id, by)).confirm_token);
    };
    // Kept as a promise and not awaited, as the third order arrives only when this hook returns.
    // The wait below lasts just until the first request of the ending has been sent.
    ending = end();
    // The third order arrives once those before it are gone.
    await vi.waitUntil(() => paper.sent.length > 2);
  };
  const sent = await guard.confirm(confirm_token);
  // Three orders are done in each case, as the third was on its way. Where the whole grid is
  // closed nothing remains that a target could close; otherwise it is set for what is left.
  expect(sent.result).toMatchObject({ comment: "3 of 5 done", basket: { set: by !== "close_all" } });
  expect(isFor(sent.result.why, code)).toBe(true);
  const ended = (await ending)?.result;
  expect(ended?.comment).toBe(comment);
  // The ending tells of the grid that was cut short only where it was asked for that grid. The
  // other ways close positions and learn nothing of it in their own result.
  expect(isFor(ended?.why, code)).toBe(by === "close_all" || by === "cancel");
  // Where only positions are closed, the second and third orders go on waiting. Cancelling leaves
  // the first one open instead.
  expect([paper.positions.length, paper.orders.length]).toEqual([open, waiting]);
});

test.each([
  ["nearer", 1985, undefined],
  ["further away", 1975, undefined],
  ["so far away that all of it would lose too much", 1960, "grid_risk_at_new_stop"],
  ["beyond orders that are still to come", 1993, "grid_sl_crossed"],
] as const)("a stop that is moved %s while its grid is being sent is that of every order", async (_, sl, refusal) => {
  // At 1975 the five orders lose 107.5 USD, within the limit of 150, but at 1960 they lose 182.5.
  // A stop at 1993 lies above the last order at 1992.5, which is still to be sent.
  const { guard, paper } = paperGuard({ max_risk_per_trade_usd: 150 });
  const { confirm_token, grid_id } = await guard.previewGrid({ ...grid, sl_mode: "price", sl: 1980 });
  let change: Promise<ConfirmResult> | undefined;
  let refused: unknown;
  paper.onAsk = async (command) => {
    // The fourth order is on its way: three have the old levels, and the last two must get the new
    // ones too.
    if (command !== "trade" || paper.sent.length !== 3 || change || refused) return;
    const preview = await guard.previewGridAction(grid_id, "modify", sl, 2030).catch((error) => {
      refused = error;
    });
    // Not awaited, so that the order in the hook can go on while the change runs beside it.
    if (preview) change = guard.confirm(preview.confirm_token);
  };
  const { result } = await guard.confirm(confirm_token);
  const changed = (await change)?.result;
  // `refusedFor` needs a code also where no refusal is expected; any will do there, as `refused`
  // is undefined then.
  expect(refusedFor(refused, refusal ?? "grid_gone")).toBe(refusal !== undefined);
  for (const { why } of [result, changed ?? result]) expect(isFor(why, "grid_changed_early")).toBe(!refusal);
  const levels = [...paper.positions, ...paper.orders].map((entry) => [entry.sl, entry.tp]);
  // Whether sent before the change or after it, the five orders end with the same levels: the new
  // ones, or the old ones where the change was refused.
  expect(levels).toEqual(Array(5).fill(refusal ? [1980, 0] : [sl, 2030]));
});

test("a check that got no answer costs no order, also when the terminal answers again at once", async () => {
  const { guard, paper } = paperGuard();
  const { confirm_token } = await guard.previewGrid(grid);
  let unheard = 1;
  paper.onAsk = (command) => {
    // Fails a single check before the third order, with nothing sent at that moment. It can be
    // asked again without the risk of a double order.
    if (command === "positions" && paper.sent.length === 2 && unheard-- > 0)
      throw new NoAnswerError(because("ea_disconnected"));
  };
  expect((await guard.confirm(confirm_token)).result.comment).toBe("5 of 5 done");
});

test("a grid confirmed in time goes out whole, however long its orders take", async () => {
  const { guard, paper, clock, rows } = paperGuard({ confirm_ttl_seconds: 60 });
  paper.onAsk = (command) => {
    // Each order takes 40 s, so the five together take far longer than the 60 s for which a token
    // holds. Only the confirmation has to come in time.
    if (command === "validate" || command === "trade") clock.now += 40_000;
  };
  const { confirm_token } = await guard.previewGrid(grid);
  const parts = rows.flatMap(({ token }) => (token && token !== confirm_token ? [token] : []));
  // The orders have tokens in the audit, but none that could be confirmed apart from the grid.
  expect(parts.filter((token) => guard.has(token))).toEqual([]);
  // An unrelated preview in between must not cost the grid its orders.
  await guard.previewOpen({ symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01 });
  expect((await guard.confirm(confirm_token)).result.comment).toBe("5 of 5 done");
});

test("a profit target whose answer was lost is told as unknown", async () => {
  const { guard, paper, rows } = paperGuard();
  const { confirm_token } = await guard.previewGrid({ ...grid, tp_mode: "basket", basket_profit: 20 });
  paper.onAsk = (command, request) => {
    // Only the answer to the target is lost, after the five orders have gone out. The expert may
    // have it or not, so neither success nor failure is claimed.
    if (command === "trade" && request?.action === "basket") throw new NoAnswerError(because("ea_disconnected"));
  };
  const error = expect.stringContaining("MAY have been set");
  const { result } = await guard.confirm(confirm_token);
  expect(result).toMatchObject({ comment: "5 of 5 done", basket: { set: false, error }, warning: error });
  expect(rows.at(-1)).toMatchObject({ outcome: "unknown", action: "basket" });
});

test("an expired bundle is refused as a whole", async () => {
  const { guard, clock, rows } = paperGuard();
  const { confirm_token } = await guard.previewGrid(grid);
  // One millisecond past the 300 s.
  clock.now += 300_001;
  await expect(guard.confirm(confirm_token)).rejects.toThrow("confirm token expired after 300 s");
  expect(rows.at(-1)).toMatchObject({ outcome: "rejected", action: "grid", token: confirm_token });
  expect(rows.some((row) => row.token && guard.has(row.token))).toBe(false);
});

describe("actions on a grid", () => {
  // Grid 5 has 0.01 lot bought at 2000, 0.03 at 1990 and an order waiting at 1980. One unit of
  // price is thus worth 1, 3 and 1 USD, from which the sums below are made. The position with the
  // eleven-digit number belongs to no grid that is listed.
  const filled = () => {
    const made = paperGuard();
    const comment = "ZUV grid 5";
    const positions = [
      made.paper.hold({ comment, price_open: 2000, profit: 4, swap: -1 }),
      made.paper.hold({ comment, price_open: 1990, volume: 0.03 }),
    ];
    const order = made.paper.wait({ comment, price_open: 1980 });
    made.paper.hold({ comment: "ZUV grid 12345678901" });
    return { ...made, positions, order };
  };

  test("its members are found by their comment", async () => {
    const { guard } = filled();
    // The average weighs by volume: (2000 × 0.01 + 1990 × 0.03) / 0.04 = 1992.5. The floating
    // result counts the swap, 4 − 1 = 3.
    expect(await guard.listGrids()).toMatchObject([
      { grid_id: 5, filled: 2, waiting: 1, volume_filled: 0.04, average_open: 1992.5, floating: 3 },
    ]);
  });

  test("what of it has closed at a loss is told beside what is left of it", async () => {
    const { guard, paper, positions } = filled();
    const deal = (fields: Partial<Deal>) =>
      ({ type: "BUY", entry: "IN", volume: 0.01, profit: 0, swap: 0, commission: -0.5, time: 1, ...fields }) as Deal;
    const closedOf = async () => (await withClosed(guard, await guard.listGrids()))[0].closed_result;
    const whole = { comment: "ZUV grid 5", volume: 0.02, commission: -1 };
    // Position 7 no longer appears among what is open, yet it belongs to the grid, since its
    // opening deal carries the comment.
    const opened = [positions[0].ticket, 7].map((position_id) => deal({ ...whole, position_id }));
    paper.deals = opened;
    expect(await closedOf()).toBeUndefined();
    // A large loss of a position that the grid never opened. It has no opening deal with the
    // comment and must not show in the sum.
    const other = deal({ position_id: 8, entry: "OUT", profit: -900 });
    // Half of it is still open, with its part of the commission.
    paper.deals = [...opened, other, deal({ position_id: 7, entry: "OUT", profit: -60 })];
    // The loss of 60, the 0.5 of commission on the close and half of the 1 paid at the opening, as
    // half of the volume has closed: −61.
    expect(await closedOf()).toBe(-61);
    expect(await guard.previewGridAction(5, "close_all")).toMatchObject({ closed_result: -61, estimated_result: 3 });
    paper.onAsk = (command) => {
      if (command === "history") throw new NoAnswerError(because("ea_disconnected"));
    };
    // Null says that the history couldn't be read, while undefined above says that nothing has
    // closed. The preview goes on without the figure.
    expect(await closedOf()).toBeNull();
    expect(await guard.previewGridAction(5, "close_all")).not.toHaveProperty("closed_result");
  });

  test("a copier's copies of its orders stay out of it, whoever may manage them", async () => {
    const { guard, paper, positions } = filled();
    const copy = { comment: "ZUV grid 5", own: false };
    paper.hold({ ...copy, magic: 777, volume: 5 });
    paper.wait(copy);
    const { confirm_token, ...preview } = await guard.previewGridAction(5, "close_all");
    // The copies carry the same comment but have `own: false`, so the grid keeps its two positions
    // and one order.
    expect(preview).toMatchObject({ positions: 2, orders: 1 });
    // What the expert has forgotten can still be managed as a grid.
    for (const position of positions) position.own = false;
    paper.orders = [];
    // Now none of its positions is the expert's own, and they still form the grid. The copy with
    // the other magic number stays out: two are filled, not three.
    expect(await guard.listGrids()).toMatchObject([{ filled: 2 }]);
    await guard.confirm(confirm_token);
    expect(await guard.listGrids()).toEqual([]);
  });

  test("closing all of it closes what is open first", async () => {
    const { guard, paper, positions, order } = filled();
    const preview = await guard.previewGridAction(5, "close_all");
    expect(preview).toMatchObject({
      order: "CLOSE grid 5 XAUUSD",
      estimated_result: 3,
      steps: [`positions ${positions.map((each) => each.ticket).join(", ")}`, `order ${order.ticket}`],
    });
    await guard.confirm(preview.confirm_token);
    // Both positions go in one request, before the order is cancelled.
    expect(paper.sent.map((request) => request.action)).toEqual(["close_many", "cancel"]);
    await expect(guard.previewGridAction(5, "close")).rejects.toThrow("grid 5 has no open position or waiting order");
  });

  test("who closes its positions, or previews another like it, while it is being sent is told of the orders still to come", async () => {
    const { guard, paper } = paperGuard();
    const { confirm_token, grid_id } = await guard.previewGrid(grid);
    let preview: ReturnType<typeof guard.previewGridAction> | undefined;
    let again: ReturnType<typeof guard.previewGrid> | undefined;
    paper.onAsk = async (command) => {
      if (command !== "trade" || paper.sent.length !== 2) return;
      // The hook runs for the third order, so one is filled, one waits and three are still to
      // come. It waits for both previews, which holds that state until they have been made.
      preview ??= guard.previewGridAction(grid_id, "close");
      again ??= guard.previewGrid(grid);
      await Promise.all([preview, again]);
    };
    await guard.confirm(confirm_token);
    expect((await preview)?.why).toEqual([because("grid_orders_stay", { orders: 1, coming: 3 })]);
    const running = { grid: grid_id, symbol: "XAUUSD", side: "BUY", filled: 1, waiting: 1, sending: true } as const;
    expect((await again)?.why).toContainEqual(because("grid_runs_already", running));
    const [listed] = await guard.listGrids();
    // Once all is sent nothing is coming any more, and the field is gone rather than 0.
    expect([listed.waiting, listed.coming]).toEqual([4, undefined]);
  });

  test("what others have closed or cancelled before its turn counts as done", async () => {
    const { guard, paper, order } = filled();
    const { confirm_token } = await guard.previewGridAction(5, "close_all");
    // By the time of the cancel somebody else has removed the order, so the terminal refuses. What
    // was wanted has come about, and the step counts as done, with the ticket under `gone`.
    paper.onAsk = (_, request) => {
      if (request?.action !== "cancel") return;
      paper.orders = [];
      throw new Refusal([because("ea_order_gone", { ticket: order.ticket })]);
    };
    const { result } = await guard.confirm(confirm_token);
    expect(result).toMatchObject({ done: 3, failed: 0, steps: [{}, { gone: [order.ticket] }] });
  });

  test("its positions close first, and no cancel waits for the answer to another, or for one that is lost", async () => {
    const { guard, paper } = filled();
    // Shortens the wait for a lost answer, so the test needn't sit it out.
    Object.assign(guard.opts, { lostMs: 125 });
    for (let n = 0; n < 8; n++) paper.wait({ comment: "ZUV grid 5", price_open: 1970 - n });
    const { confirm_token } = await guard.previewGridAction(5, "close_all");
    const asked: string[] = [];
    const atAnswers: number[] = [];
    paper.onAsk = async (command, request) => {
      if (command !== "trade") return;
      // The second request is the first cancel. Its answer is lost, and the other cancels mustn't
      // wait for it.
      const isLost = asked.push(request!.action) === 2;
      await setTimeout(50);
      atAnswers.push(asked.length);
      if (isLost) throw new NoAnswerError(because("ea_silent", { ms: 30_000, command }));
    };
    expect((await guard.confirm(confirm_token)).result).toMatchObject({ done: 11, failed: 0 });
    // By the first answer five requests are out, the close and four cancels beside it, so they
    // don't run one after another. The position that remains is the one outside the grid.
    expect([asked[0], atAnswers[0]]).toEqual(["close_many", 5]);
    expect([paper.positions.length, paper.orders.length]).toEqual([1, 0]);
  });

  test.each([
    ["they", "before"],
    ["those that have come since the preview", "after"],
  ])("what fills while %s are cancelled closes together, each second", async (_, come) => {
    const { guard, paper } = filled();
    Object.assign(guard.opts, { lostMs: 125 });
    const wait = () =>
      Array.from({ length: 12 }, (_, n) => paper.wait({ comment: "ZUV grid 5", price_open: 1970 - n }));
    const before = come === "before" ? wait() : [];
    const { confirm_token } = await guard.previewGridAction(5, "close_all");
    const orders = [...before, ...(come === "after" ? wait() : [])];
    // The expert does one after the other.
    let last = Promise.resolve();
    paper.onAsk = async (command, request) => {
      if (command !== "trade" || request!.action !== "cancel") return;
      // Each cancel waits for the one before it, so thirteen of them take about four seconds, time
      // enough for orders to fill meanwhile.
      last = last.then(() => setTimeout(300));
      await last;
      // The price comes from the other end, faster than the cancels.
      for (const order of orders.splice(-2).filter((one) => paper.orders.includes(one))) {
        paper.orders = paper.orders.filter((one) => one !== order);
        paper.hold({ ...order, type: "BUY" });
      }
    };
    const { result } = await guard.confirm(confirm_token);
    const closes = paper.sent.filter(({ action }) => action !== "cancel");
    // Up to twelve orders can fill on the way. Fewer than eight requests to close show that those
    // filled close to each other went together.
    expect([result.failed, closes.length < 8]).toEqual([0, true]);
    expect(paper.positions.filter(({ comment }) => comment === "ZUV grid 5")).toEqual([]);
  });

  test("an order that fills before its cancel, just as its user stops the closing, is told as open, and the others as waiting", async () => {
    const { guard, paper, order } = filled();
    for (let n = 0; n < 10; n++) paper.wait({ comment: order.comment, price_open: 1970 - n });
    const { confirm_token } = await guard.previewGridAction(5, "close_all");
    paper.onAsk = (command, request) => {
      // The first cancel of any order sets this off; afterwards the order is no longer in the
      // list, and the hook stays out of the way.
      if (command !== "trade" || request!.action !== "cancel" || !paper.orders.includes(order)) return;
      paper.orders = paper.orders.filter((one) => one !== order);
      paper.hold({ ...order, type: "BUY" });
      guard.decline(confirm_token);
    };
    const { result } = await guard.confirm(confirm_token);
    // The order can't be cancelled as it has become a position, and the stopped closing won't
    // close it either. Its user has to read that it is open, not that it still waits.
    expect(result.steps).toContainEqual(
      expect.objectContaining({
        step: `order ${order.ticket}`,
        sent: false,
        why: [expect.objectContaining({ code: "order_filled" })],
      }),
    );
    const unsent = because("step_undone", { deed: "cancel", isStopped: true });
    expect(result.steps).toContainEqual(expect.objectContaining({ sent: false, why: [unsent] }));
  });

  test.each([
    ["close_all", "cancel"],
    ["modify", "modify_order"],
  ] as const)(
    "what the broker refuses for the rest of an order that had filled in part is told (%s)",
    async (action, refused) => {
      const { guard, paper, order } = filled();
      // An order filled in part shows twice under one ticket, as a position and as the rest that
      // waits. This makes four steps: three positions and one order.
      paper.hold({ ticket: order.ticket, comment: order.comment });
      const { confirm_token } = await guard.previewGridAction(5, action, 1970);
      paper.onAsk = (command, request) => {
        if (command === "trade" && request!.action === refused) throw new Error("market closed");
      };
      const { result } = await guard.confirm(confirm_token);
      expect(result).toMatchObject({ failed: 1, warning: expect.stringContaining("1 of 4") });
      // The step must tell of a failure although a position with the same ticket was dealt with.
      expect(result.steps).toContainEqual(expect.objectContaining({ step: `order ${order.ticket}`, sent: false }));
    },
  );

  test("a cancel that hangs keeps nothing open, not even its own order once that has filled", async () => {
    const { guard, paper, order } = filled();
    const { confirm_token } = await guard.previewGridAction(5, "close_all");
    let hangs = true;
    paper.onAsk = (command, request) => {
      if (command !== "trade" || request!.action !== "cancel" || !hangs) return;
      // Only the first cancel hangs. Its order has filled by then, and the new position needs a
      // second close.
      hangs = false;
      paper.orders = [];
      paper.hold({ ...order, type: "BUY" });
      return new Promise(() => {});
    };
    const { fate } = await guard.confirm(confirm_token);
    // The hanging cancel was never carried out, so it doesn't appear among the requests sent.
    expect([fate, paper.sent.map(({ action }) => action)]).toEqual(["sent", ["close_many", "close_many"]]);
    expect(paper.positions.filter(({ comment }) => comment === order.comment)).toEqual([]);
  });

  test.each([
    ["close_all", ["close_many", "cancel"]],
    ["modify", ["modify", "modify", "modify_order"]],
  ] as const)("what shows as done lets the next step go before its answer (%s)", async (action, sent) => {
    const { guard, paper } = filled();
    const { confirm_token } = await guard.previewGridAction(5, action, 1970);
    keepSilent(paper);
    expect(await guard.confirm(confirm_token)).toMatchObject({ fate: "sent", result: { done: 3, failed: 0 } });
    // The positions come before the order, and each change goes out although the one before it was
    // never answered.
    expect(paper.sent.map((request) => request.action)).toEqual(sent);
  });

  test.each([
    ["closing all of it closes an order that has filled since the preview", "close_all", {}],
    ["its new levels reach an order that has filled since the preview", "modify", { sl: 1970 }],
  ] as const)("%s", async (_, action, levels) => {
    const { guard, paper, order } = filled();
    const { confirm_token } = await guard.previewGridAction(5, action, 1970);
    paper.orders = [];
    // The order becomes a position with the same ticket, which the preview had listed as waiting.
    // The confirmed action has to follow it there.
    paper.hold({ ...order, type: "BUY" });
    expect((await guard.confirm(confirm_token)).result).toMatchObject({ done: 3, failed: 0 });
    const left = paper.positions.filter(({ comment }) => comment === "ZUV grid 5");
    expect(left).toMatchObject(action === "modify" ? Array(3).fill(levels) : []);
  });

  test("closing its positions tells of those that opened since the preview", async () => {
    const { guard, paper, order } = filled();
    const { confirm_token } = await guard.previewGridAction(5, "close");
    paper.orders = [];
    paper.hold({ ...order, type: "BUY" });
    // Closing the positions doesn't reach what has opened since it was previewed, so that one is
    // named instead of being closed unasked. A new preview includes it.
    const opened_since = expect.objectContaining({ tickets: [order.ticket] });
    expect((await guard.confirm(confirm_token)).result).toMatchObject({ failed: 0, opened_since });
    const again = await guard.previewGridAction(5, "close");
    expect((await guard.confirm(again.confirm_token)).result).not.toHaveProperty("opened_since");
  });

  test("its stops move together only as far as one trade may lose", async () => {
    const { guard, paper, limits } = filled();
    limits.max_risk_per_trade_usd = 80;
    for (const entry of [...paper.positions, ...paper.orders]) entry.sl = 1975;
    // At 1970 the grid loses 30 + 60 + 10 = 100 USD, above the limit of 80.
    await expect(guard.previewGridAction(5, "modify", 1970)).rejects.toThrow("the grid would lose 100 USD");
    limits.max_risk_per_trade_usd = 60;
    // At 1976 it still loses 24 + 42 + 4 = 70 USD, above the new limit of 60, but less than the 75
    // at the present stops. A change that lowers the risk goes through.
    expect(await guard.previewGridAction(5, "modify", 1976)).toMatchObject({ new_sl: 1976 });
  });

  test("its new stop goes to several positions at once; those that the price has passed by then keep theirs and say why", async () => {
    const { guard, paper } = filled();
    for (let n = 0; n < 5; n++) paper.hold({ comment: "ZUV grid 5" });
    const { confirm_token } = await guard.previewGridAction(5, "modify", 1970);
    const out: string[] = [];
    paper.onAsk = async (command, request) => {
      if (command !== "trade") return;
      if (paper.gold.bid < 1970) throw refuse("broker_refused", { retcode: 10016, comment: "Invalid stops" });
      // The fifth request takes the price below the new stop, so the three that come later can't
      // have it any more.
      if (out.push(request!.action) === 5) Object.assign(paper.gold, { bid: 1969, ask: 1969.5 });
      // Holds the first requests until five are out. If they went one by one, this would never
      // come true and the test would fail.
      await vi.waitUntil(() => out.length === 5);
    };
    const { result } = await guard.confirm(confirm_token);
    expect(out).toEqual(Array(5).fill("modify"));
    expect(result).toMatchObject({
      done: 5,
      failed: 3,
      why: [{ code: "levels_kept", facts: { failed: 3, total: 8 } }],
    });
    expect(result.warning).toContain("SL 1970 must be below the current price 1969 for a BUY");
  });

  test("of what has closed or was cancelled before its new stop nobody reads that it keeps the old one", async () => {
    const { guard, paper } = filled();
    const { confirm_token } = await guard.previewGridAction(5, "modify", 1970);
    // One order is cancelled and one position closed after the preview, which leaves a single
    // member that can take the new stop.
    paper.orders = [];
    paper.positions.shift();
    const { result } = await guard.confirm(confirm_token);
    // Both count as failed steps, but the reason says that they are gone, not that they kept their
    // old levels.
    expect(result).toMatchObject({ done: 1, failed: 2, why: [because("levels_gone", { gone: 2, total: 3 })] });
  });

  test("its new stop goes once more to those that a cut line has kept from getting it", async () => {
    const { guard, paper } = filled();
    const { confirm_token } = await guard.previewGridAction(5, "modify", 1970);
    let cut = 2;
    paper.onAsk = (command) => {
      if (command === "trade" && cut-- > 0) throw new NoAnswerError(because("ea_disconnected"));
    };
    expect(await guard.confirm(confirm_token)).toMatchObject({ fate: "sent", result: { done: 3, failed: 0 } });
    // The changes of both positions are cut off and the one of the order gets through. The two
    // then follow in a second round, so they stand last.
    expect(paper.sent.map(({ action }) => action)).toEqual(["modify_order", "modify", "modify"]);
  });

  test("a stop in profit leaves alone the waiting orders beyond it", async () => {
    const { guard, paper, positions, order, limits } = filled();
    limits.max_risk_per_trade_usd = 100;
    for (const entry of [...positions, order]) entry.sl = 1975;
    // The order would buy at 1980, and a stop at 1995 above its own price is impossible, so it
    // keeps 1975.
    const leaves = because("grid_orders_keep_levels", { tickets: [order.ticket] });
    const { confirm_token, ...preview } = await guard.previewGridAction(5, "modify", 1995);
    // At 1995 the positions bring −5 and 15, and with the swap of −1 that makes 9.
    expect(preview).toMatchObject({ positions: 2, orders: 0, result_at_sl: 9, why: [leaves] });
    const { result } = await guard.confirm(confirm_token);
    expect(result).toMatchObject({ done: 2, failed: 0, why: [leaves] });
    // The third stop is that of the position outside the grid, which the change must not touch.
    expect([...paper.positions, ...paper.orders].map(({ sl }) => sl)).toEqual([1995, 1995, 0, 1975]);
    // With nothing else in it, the reason is the order's own.
    paper.positions = [];
    await expect(guard.previewGridAction(5, "modify", 1995)).rejects.toThrow("SL 1995 must be below");
  });

  test("one stop for all tells what it would lose, and which tighter ones it loosens", async () => {
    const { guard, positions, order } = filled();
    // The positions have tighter stops than the new one at 1970, and the order has a wider one. So
    // two of the three are loosened.
    [positions[0].sl, positions[1].sl, order.sl] = [1985, 1980, 1965];
    const preview = await guard.previewGridAction(5, "modify", 1970);
    // Before the change the stops lose 15 + 30 + 15 and 1 of swap, together 61. At 1970 they lose
    // 30 + 60 + 10 and the same swap, 101.
    expect(preview).toMatchObject({
      result_at_sl: -101,
      warnings: [expect.stringMatching(/^2 of 3 .* from -61 to -101/)],
    });
    const { result } = await guard.confirm(preview.confirm_token);
    expect(result.steps?.map(({ changed }) => changed?.sl?.from)).toEqual([1985, 1980, 1965]);
    // All stops are at 1970 by now, so 1971 loosens none and there is nothing to warn of.
    expect(await guard.previewGridAction(5, "modify", 1971)).not.toHaveProperty("warnings");
    const unlimited = [expect.stringContaining("the loss of this grid is not limited")];
    expect(await guard.previewGridAction(5, "modify", 0)).toMatchObject({ new_sl: 0, warnings: unlimited });
  });

  test("one target for all tells what it brings, with the orders that fill on the way there", async () => {
    const { guard, paper, order } = filled();
    const at = async (tp: number) => (await guard.previewGridAction(5, "modify", undefined, tp)).result_at_tp;
    // The positions bring 5 and 45, less 1 of swap. The limit order at 1980 adds nothing, as the
    // price doesn't pass it on the way up.
    expect(await at(2005)).toBe(49);
    Object.assign(order, { type: "BUY_STOP", price_open: 2003 });
    // As a stop order at 2003 it fills on the way to 2005 and adds 2.
    expect(await at(2005)).toBe(51);
    paper.hold({ comment: "ZUV grid 5", price_open: 2100 });
    // A position bought at 2100 still loses 95 at that target, which turns 51 into −44.
    expect(await at(2005)).toBe(-44);
    // A target of 0 takes the target away, so there is no result to tell.
    expect(await at(0)).toBeUndefined();
  });

  test("moved one by one, its stops and prices lose no more than one trade may", async () => {
    const { guard, paper, limits, positions, order } = filled();
    limits.max_risk_per_trade_usd = 80;
    for (const entry of [...paper.positions, ...paper.orders]) entry.sl = 1975;
    const [first, second] = positions;
    // At 1975 the grid loses 75 USD. This change alone would make it 78, still within the limit
    // when it is previewed.
    const early = await guard.previewModify(second.ticket, 1974);
    await guard.confirm((await guard.previewModify(first.ticket, 1971)).confirm_token);
    // The first stop has moved to 1971 since then, so the two together lose 29 + 48 + 5 = 82. The
    // limit has to be checked again at the confirmation.
    await expect(guard.confirm(early.confirm_token)).rejects.toThrow("the grid would lose 82 USD");
    // The stop stays at 1975, but from a price of 1985 the order loses 10 instead of 5: 29 + 45 +
    // 10 = 84.
    await expect(guard.previewModifyOrder(order.ticket, { price: 1985 })).rejects.toThrow("the grid would lose 84 USD");
    await guard.previewModify(second.ticket, 1980);
    // Changed as a whole, it is judged by where all of its stops will be, not by one after another.
    first.sl = 1989;
    // If only the first stop went to 1975, the grid would lose 25 + 90 + 5 = 120 USD. With all of
    // them there it is 75, so the whole change is allowed.
    second.sl = 1960;
    const { confirm_token } = await guard.previewGridAction(5, "modify", 1975);
    expect((await guard.confirm(confirm_token)).result).toMatchObject({ failed: 0 });
  });

  test("while MT5 blocks trading, an AI can prepare its close or change, but reads that nothing can be sent", async () => {
    const { guard, paper } = filled();
    Object.assign(paper.limits, { blocked_by: "MT5 is not connected to the broker's server" });
    for (const action of ["close_all", "cancel", "modify"] as const) {
      const { why } = await begin({ kind: "ai", client: "mcp" }, () => guard.previewGridAction(5, action, 1970));
      // The reason comes first, before any other remark on the grid, and the preview is still
      // given.
      expect(why?.[0]).toMatchObject({ code: "trading_blocked_now" });
    }
  });

  test("both levels move together", async () => {
    const { guard } = filled();
    const preview = await guard.previewGridAction(5, "modify", 1970);
    // The take profit wasn't given, so it is told as null, unlike a 0, which would ask for its
    // removal.
    expect(preview).toMatchObject({ positions: 2, orders: 1, new_sl: 1970, new_tp: null });
    await expect(guard.previewGridAction(5, "modify")).rejects.toThrow("give sl, tp or both");
  });
});
