/*
 * Runs a simulated terminal against a real core, gives positions another ticket there, and checks
 * that their automatic stops and grid targets go on. The simulated expert's `autos` and `baskets`
 * show what is really watched, under the tickets of now, while the core's tools answer with the
 * tickets its user knows. `start` sets both sides up, and its `whileClosed` changes the terminal
 * between two runs of the core. The core finds the changes in its own time, so most results are
 * polled for.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import type { Reason } from "../../shared/refusals/wording.ts";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import type { ExpertRule } from "../store/expert-rules.ts";
import "../../test/owners-call.ts";

/** A terminal with a grid of buys at 2000, opened at once, and a core that may be closed for a while. */
async function start(targets: readonly number[]) {
  // A core that is started again gets the same hooks.
  const hooks = { settledMs: 100, waitingOrdersMs: 50 };
  let core = await startCore({ hooks });
  const port = Number(core.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  // `core` is read when the test ends, so the one stopped is the latest that `whileClosed` has
  // started.
  onTestFinished(() => Promise.all([core.stop(), terminal.stop()]).then(() => {}));
  await expect.poll(() => core.rt.online().length).toBe(1);
  terminal.setPrice("XAUUSD", 2000, 0);
  // A minute old is past the 30 seconds of `LISTED_S`, so a look may match these by their deals at
  // once.
  const time = terminal.market.clock.server() - 60;
  const leg = { symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990, comment: "ZUV grid 7", own: true, time } as const;
  const tickets = targets.map((tp) => {
    const { ticket } = terminal.open({ ...leg, tp });
    const request = { ...leg, action: "open", type: "market", tp, deviation: 0 } as const;
    // Opened in the terminal directly, so the log has to be given the request by hand. Its levels
    // are a last resort for telling like positions apart.
    core.rt.audit.record("executed", { action: "open", request, detail: { order: ticket }, account: core.rt.active });
    return ticket;
  });
  // Two steps, as for any user: the preview gives a token, and only confirming that token acts.
  const confirm = async (tool: string, args: object) =>
    core.call("confirm_trade", { confirm_token: (await core.call(tool, { ...args })).confirm_token });
  for (const ticket of tickets) await confirm("preview_auto_stop", { ticket, be_trigger: 5, be_offset: 0.5 });
  return {
    terminal,
    tickets,
    confirm,
    call: (tool: string, args: object) => core.call(tool, { ...args }),
    // Read from the expert itself: the core's own list would also have rules that the expert has
    // lost.
    rules: () => [...terminal.expert.autos.values()].map(({ ticket, be_trigger }) => [ticket, be_trigger]),
    listed: async () => (await core.call("get_positions")).positions,
    rt: () => core.rt,
    news: () => core.rt.events.recent({ kind: "warning" }).flatMap(({ data }) => data.why),
    // The terminal runs on meanwhile. The next core takes the same port, where the terminal
    // connects again, and the same folder, where the rules and the last listed positions are kept.
    async whileClosed(run: () => void) {
      await core.stop();
      run();
      const cfg = { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } };
      core = await startCore({ folder: core.folder, cfg, hooks });
    },
  };
}

test.each(["open", "closed", "closed, and their symbol renamed"])(
  "what the expert watches goes on for positions that were renumbered while the program was %s",
  async (program) => {
    // Nothing else tells them apart.
    const { terminal, tickets, confirm, rules, listed, rt, news, whileClosed } = await start([2050, 0]);
    const key = rt().active!;
    const basket = { action: "basket", id: 7, target: 900, tickets: tickets.join(",") } as const;
    // This goes past the preview tools, so the next line writes the log entry that makes the
    // basket known to the core.
    await rt().accounts.get(key)!.broker.trade(basket, false);
    rt().audit.record("executed", { action: "basket", request: basket, account: key });
    const now: number[] = [];
    const renumber = () => {
      // The last gets its new ticket first, yet `unshift` keeps `now[i]` beside `tickets[i]`.
      // Matching by the order of the new tickets would swap the two.
      for (const ticket of tickets.toReversed()) now.unshift(terminal.account.renumber(ticket).ticket);
      terminal.step();
    };
    const symbol = program.endsWith("renamed") ? "XAUUSD.r" : "XAUUSD";
    // Only the instrument and the positions are renamed here. Their deals stay as they are, so the
    // core has to see that the older name means the same symbol.
    const rename = () => {
      const { instruments } = terminal.market;
      const gold = Object.assign(instruments.get("XAUUSD")!, { name: symbol });
      // Deleted before it is set: where the name stays the same, the other order would lose the
      // instrument.
      instruments.delete("XAUUSD");
      instruments.set(symbol, gold);
      for (const position of terminal.account.positions.values()) position.symbol = symbol;
    };
    if (program === "open") renumber();
    else
      await whileClosed(() => {
        rename();
        renumber();
      });
    // Which rule is set first doesn't matter, only that each new ticket has one.
    await expect.poll(rules, { timeout: 10_000 }).toEqual(expect.arrayContaining(now.map((ticket) => [ticket, 5])));
    await expect
      .poll(() => terminal.expert.baskets.get(7)?.tickets, { timeout: 10_000 })
      .toEqual(expect.arrayContaining(now));
    const positions = tickets.map((ticket, i) => ({ ticket, now: now[i] }));
    // Each is told once it is known, in either order.
    await expect
      .poll(() => (news() as Reason[]).toSorted((a, b) => a.code.localeCompare(b.code)))
      .toEqual([
        { code: "grid_target_late", facts: { target: 900 } },
        { code: "positions_renumbered", facts: { positions: expect.arrayContaining(positions) } },
      ]);
    // The targets prove that the two weren't mixed up: the first ticket still has 2050, the second
    // none.
    expect((await listed()).map(({ ticket, tp }: { ticket: number; tp: number }) => [ticket, tp])).toEqual(
      expect.arrayContaining([
        [tickets[0], 2050],
        [tickets[1], 0],
      ]),
    );
    // 6 above the opening price passes the trigger of 5, so both stops go to 2000 + 0.5 = 2000.5.
    terminal.setPrice(symbol, 2006, 0);
    expect([...terminal.account.positions.values()].map(({ sl }) => sl)).toEqual([2000.5, 2000.5]);
    const moved = () =>
      rt()
        .events.recent({ kind: "auto_sl" })
        .map(({ data }) => data.ticket);
    // The expert reports its tickets of now, and `withFirstTicket` turns them back into the first
    // ones.
    await expect.poll(moved).toEqual(expect.arrayContaining(tickets));
    const { result } = await confirm("preview_close_positions", { tickets });
    expect(result.sent.map(({ ticket }: { ticket: number }) => ticket).sort()).toEqual(tickets);
    expect(terminal.account.positions.size).toBe(0);
  },
  30_000,
);

test("a stop that is still to be moved to where its rule wants it is so after a renumbering, too", async () => {
  const { terminal, tickets, rules, rt } = await start([2050]);
  const { audit, active } = rt();
  // Looked up anew on each call, since renumbering replaces the kept rule with a changed copy.
  const known = () => audit.rules.of(active!).find((rule) => rule.action === "auto") as ExpertRule & { action: "auto" };
  const stuck = { sl: 1990, to: 2000.5, isOwed: true } as const;
  // Put in by hand, as if the stop at 1990 could not be moved to 2000.5 yet.
  audit.rules.keep(active!, { ...known(), stuck });
  const { ticket } = terminal.account.renumber(tickets[0]);
  terminal.step();
  await expect.poll(rules, { timeout: 10_000 }).toEqual([[ticket, 5]]);
  // `noteLost` has to carry over what it doesn't change, or the move still owed would be
  // forgotten.
  await expect.poll(() => known().stuck).toEqual(stuck);
}, 30_000);

test("a ticket that was used before the program knew its position again leads on to it, and so does each later one", async () => {
  const { terminal, call, confirm, rules, listed } = await start([]);
  // A look can't tell yet whether this is the one that opened then.
  const time = terminal.market.clock.server() - 27;
  // At 27 seconds it is just short of `LISTED_S`, and its first ticket was not listed before.
  // About three seconds later it counts as old and can be matched.
  const { ticket: first } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990, own: true, time });
  const { ticket: second } = terminal.account.renumber(first);
  // Prepared under the second ticket and confirmed only after the position has its first one back,
  // so the stored preview has to be renamed with it.
  const { confirm_token } = await call("preview_modify_position", { ticket: second, sl: 1992 });
  await confirm("preview_auto_stop", { ticket: second, be_trigger: 5, be_offset: 0.5 });
  const numbers = async () =>
    (await listed()).map(({ ticket, mt5_ticket }: { ticket: number; mt5_ticket?: number }) => [ticket, mt5_ticket]);
  // Until it is matched, it goes by the terminal's ticket, with no other one beside it.
  expect(await numbers()).toEqual([[second, undefined]]);
  await expect.poll(numbers, { timeout: 10_000 }).toEqual([[first, second]]);
  expect(await call("confirm_trade", { confirm_token })).toMatchObject({ executed: true });

  const { ticket: third } = terminal.account.renumber(second);
  terminal.step();
  await expect.poll(rules, { timeout: 10_000 }).toEqual([[third, 5]]);
  // Both later tickets must lead to the one position. The stop of 1992 stays, as only the target
  // is given.
  for (const [ticket, tp] of [
    [second, 2050],
    [third, 2060],
  ]) {
    await confirm("preview_modify_position", { ticket, tp });
    expect(terminal.account.positions.get(third)).toMatchObject({ sl: 1992, tp });
  }
  // Two tickets of the same position in one request must not keep it from being closed.
  await confirm("preview_close_positions", { tickets: [first, third] });
  expect(terminal.account.positions.size).toBe(0);
}, 30_000);

test("what still waits of an order keeps its ticket, and the position that has had it goes by its later one", async () => {
  const { terminal, call, confirm, rules, listed, rt } = await start([]);
  const { account } = terminal;
  const grid = { symbol: "XAUUSD", type: "BUY_LIMIT", comment: "ZUV grid 7", own: true } as const;
  // Order and position share this ticket once a part has filled, so it can't go back to the
  // renumbered position while the rest waits.
  const order = terminal.place({ ...grid, volume: 0.4, price: 1995 }).ticket;
  const other = terminal.place({ ...grid, volume: 0.4, price: 1980 }).ticket;
  const basket = { action: "basket", id: 7, target: 900, tickets: `${order},${other}` } as const;
  const { broker } = rt().accounts.get(rt().active!)!;
  await broker.trade(basket, false);
  rt().audit.record("executed", { action: "basket", request: basket, account: rt().active });
  // 0.1 of the 0.4 lots becomes a position; 0.3 go on waiting.
  terminal.fillPart(order, 0.1);
  await confirm("preview_auto_stop", { ticket: order, be_trigger: 9, be_offset: 0.5 });
  await expect.poll(listed).toHaveLength(1);
  const lots = async () =>
    (await listed()).map(({ ticket, volume }: { ticket: number; volume: number }) => [ticket, volume]);

  // It may happen once more.
  let now = order;
  // On the second night the rule stands under the ticket of the first night, which
  // `findRenumbered` has to recognise as `last`.
  for (let night = 0; night < 2; night++) {
    now = account.renumber(now).ticket;
    terminal.step();
    await expect.poll(rules, { timeout: 10_000 }).toEqual([[now, 9]]);
    // The first ticket stays in the grid for the waiting rest. The ticket of the night before
    // gives way to the new one, so there are three each time.
    await expect
      .poll(() => terminal.expert.baskets.get(7)?.tickets.toSorted(), { timeout: 10_000 })
      .toEqual([order, other, now]);
    expect(await lots()).toEqual([[now, 0.1]]);
  }
  // The shared ticket now means the waiting order alone, so changing it must not touch the
  // position.
  await confirm("preview_modify_order", { ticket: order, price: 1994 });
  await confirm("preview_cancel_order", { ticket: other });
  expect([...account.orders.values()].map(({ ticket, price_open }) => [ticket, price_open])).toEqual([[order, 1994]]);

  // Below 1994 the other 0.3 lots fill, as a second position under the order's ticket.
  terminal.setPrice("XAUUSD", 1993, 0);
  await expect.poll(lots).toEqual([
    [now, 0.1],
    [order, 0.3],
  ]);
  await confirm("preview_close_position", { ticket: now });
  expect(await lots()).toEqual([[order, 0.3]]);
  expect(await call("close_all_now", {})).toMatchObject({ executed: true });
  expect(account.positions.size).toBe(0);

  // The rest of one may be cancelled: what it has filled counts once.
  const entries = async () => (await call("get_risk_budget", {})).entries.open;
  const last = terminal.place({ ...grid, volume: 0.4, price: 1990 }).ticket;
  terminal.fillPart(last, 0.1);
  await confirm("preview_auto_stop", { ticket: last, be_trigger: 9, be_offset: 0.5 });
  now = account.renumber(last).ticket;
  terminal.step();
  await expect.poll(rules, { timeout: 10_000 }).toEqual([[now, 9]]);
  // One for the position and one for the rest that waits. Once the rest is gone, the filled part
  // must not count again under its first ticket.
  expect(await entries()).toBe(2);
  account.orders.delete(last);
  await expect.poll(entries).toBe(1);
}, 30_000);

test.each(["while the program was closed", "before its terminal listed it"])(
  "a position with another ticket keeps its automatic stop where the rest of its order has filled %s",
  async (when) => {
    const { terminal, call, confirm, rules, listed, whileClosed } = await start([]);
    const { account } = terminal;
    // The part that fills next is set back by a minute along with its deal, because a position is
    // matched only where both times are equal.
    const { ticket: first } = terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.4, price: 1995 });
    // It has been open for a while.
    for (const one of [terminal.fillPart(first, 0.1), account.deals.at(-1)!]) one.time -= 60;
    await confirm("preview_auto_stop", { ticket: first, be_trigger: 9, be_offset: 0.5 });
    let now = 0;
    const renumber = () => {
      now = account.renumber(first).ticket;
      terminal.step();
    };
    if (when === "while the program was closed") {
      await whileClosed(() => {
        // Renumbered first, then filled: the core comes back to two positions, and the one with
        // the first ticket is the later part. Deals from its opening on are left out when the
        // other is matched.
        renumber();
        terminal.setPrice("XAUUSD", 1994, 0);
      });
    } else {
      // With no waiting orders in the answer, the first ticket looks free, and the position gets
      // it back for now.
      const undo = terminal.fault("orders", { answer: [] });
      renumber();
      await expect.poll(rules, { timeout: 10_000 }).toEqual([[now, 9]]);
      expect(await listed()).toEqual([expect.objectContaining({ ticket: first, mt5_ticket: now })]);
      // The rest fills before the fault is lifted, so it is never listed as waiting and first
      // shows up as a position.
      terminal.setPrice("XAUUSD", 1994, 0);
      undo();
    }
    const lots = async () =>
      (await listed()).map(({ ticket, volume }: { ticket: number; volume: number }) => [ticket, volume]);
    // With the first ticket taken by the later part, the renumbered position has to give it up and
    // go by its own.
    await expect.poll(lots, { timeout: 10_000 }).toEqual([
      [now, 0.1],
      [first, 0.3],
    ]);
    // The automatic stop must stay with the 0.1 lots it was set for, not go over to the 0.3 that
    // now have its earlier ticket.
    await expect.poll(rules, { timeout: 10_000 }).toEqual([[now, 9]]);
    await confirm("preview_close_position", { ticket: first });
    expect([...account.positions.keys()]).toEqual([now]);
    expect(await call("close_all_now", {})).toMatchObject({ executed: true });
    expect(account.positions.size).toBe(0);
  },
  30_000,
);

test("a position with another ticket is known once its terminal has fetched its deals", async () => {
  const { terminal, tickets, rules, whileClosed, listed } = await start([0]);
  // The expert must have the rule before the core closes, or there would be nothing to lose.
  await expect.poll(rules).toHaveLength(1);
  const { account } = terminal;
  let now = 0;
  // A copy, because the array itself is emptied below.
  const deals = [...account.deals];
  await whileClosed(() => {
    now = account.renumber(tickets[0]).ticket;
    account.deals.length = 0;
  });
  // Without deals nothing can be matched, so the position goes by its new ticket. It isn't given
  // up yet: deals may come for up to `FETCHED_MS`.
  await expect.poll(listed).toEqual([expect.objectContaining({ ticket: now })]);
  // Time for some looks that find no deals, so that a later one has to succeed.
  await sleep(500);
  account.deals.push(...deals);
  await expect.poll(rules, { timeout: 10_000 }).toEqual([[now, 5]]);
});

test("where a renumbered position can't be told for sure, its user hears that its automatic stop is gone", async () => {
  const { terminal, tickets, rules, news } = await start([0]);
  await expect.poll(rules).toHaveLength(1);
  // The broker has opened it again at a price with the swap.
  terminal.account.renumber(tickets[0]).price_open = 2000.12;
  // 2000.12 is 0.12 off the deal's 2000, while about 0.002 is allowed. Symbol and side still fit
  // an open rest, so the rule counts as lost and is reported.
  await expect.poll(news, { timeout: 10_000 }).toEqual([{ code: "auto_stop_unmatched", facts: { tickets } }]);
});

test("an automatic stop ends with what a netting account turns round, even where it ends up as it was", async () => {
  const { terminal, tickets, rules, news } = await start([0]);
  await expect.poll(rules).toHaveLength(1);
  // Switched on only now, so that the first position is opened like any other.
  Object.assign(terminal.account.options, { netting: true });
  // Selling 0.2 against 0.1 bought leaves 0.1 sold, and buying 0.2 turns that into 0.1 bought
  // again.
  for (const side of ["SELL", "BUY"] as const) terminal.open({ symbol: "XAUUSD", side, volume: 0.2, sl: 0 });
  const [{ ticket, ...left }] = terminal.account.positions.values();
  // Side, volume and price are those of the first position, so only the turn in its deals shows
  // that this is a new one.
  expect(left).toMatchObject({ type: "BUY", volume: 0.1, price_open: 2000 });
  expect(ticket).not.toBe(tickets[0]);
  await expect.poll(news, { timeout: 10_000 }).toEqual([{ code: "auto_stop_unmatched", facts: { tickets } }]);
  expect(rules()).toEqual([]);
});

test.each([
  ["stays with the one of several like it that has its target", [2050, 2060, 2070], [], true],
  ["isn't set again where nothing tells for sure which one had it", [0, 0, 0], [1991, 1992], false],
])("after a night with other tickets, an automatic stop %s", async (_, targets, stopsSince, isKept) => {
  const { terminal, confirm, rules, rt, news, whileClosed } = await start([]);
  const { account } = terminal;
  const leg = { symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990 } as const;
  const time = terminal.market.clock.server() - 60;
  // Opened alike and at the same time, so their deals can't tell them apart; only the levels may.
  const tickets = targets.map((tp) => terminal.open({ ...leg, tp, time }).ticket);
  await confirm("preview_auto_stop", { ticket: tickets[2], trail: 5, be_trigger: 4 });
  // The restarted core compares with the levels stored here, so all three must be kept before it
  // closes.
  await expect.poll(() => rt().audit.owed.listed(rt().active!), { timeout: 10_000 }).toHaveLength(3);
  let now: number[] = [];
  await whileClosed(() => {
    now = tickets.map((ticket) => account.renumber(ticket).ticket);
    // With no targets and stops of 1991, 1992 and 1990, the third fits all three earlier positions
    // by its stop. One position for three candidates is no certain match, and the rule must not go
    // to a guess.
    stopsSince.forEach((sl, i) => {
      account.positions.get(now[i])!.sl = sl;
    });
    terminal.step();
  });
  const code = isKept ? "positions_renumbered" : "auto_stop_unmatched";
  const facts = isKept ? expect.anything() : { tickets: [tickets[2]] };
  await expect.poll(news, { timeout: 10_000 }).toEqual([{ code, facts }]);
  // Without a certain match no rule at all may reach the expert, as it could move the stop of the
  // wrong position.
  await expect.poll(rules, { timeout: 10_000 }).toEqual(isKept ? [[now[2], 4]] : []);
});

test("a break-even that is done may move the stop back after a renumbering, and ends for good where the expert loses it", async () => {
  const { terminal, tickets, confirm, call, rules, listed, news } = await start([0]);
  const [ticket] = tickets;
  const { account, expert } = terminal;
  // Past the trigger of 5, so the break-even has done its work before the ticket changes.
  terminal.setPrice("XAUUSD", 2006, 0);
  expect(account.positions.get(ticket)).toMatchObject({ sl: 2000.5 });
  await expect.poll(listed).toEqual([expect.objectContaining({ sl: 2000.5, auto_stop: true })]);

  // The expert now refuses the rule, which parts knowing the position again from getting its stop
  // set again.
  expert.blockedBy = "Algo Trading is switched off in the terminal toolbar";
  const { ticket: now } = account.renumber(ticket);
  terminal.step();
  await expect.poll(news, { timeout: 10_000 }).toHaveLength(1);
  // Until the expert takes the rule again, everybody hears of it all the same.
  expect(rules()).toEqual([]);
  expect(await call("list_auto_stops", {})).toEqual([
    expect.objectContaining({ ticket, be_trigger: 5, note: expect.stringContaining("has lost this rule") }),
  ]);
  // 1985 is below the 2000.5 of the break-even, so a rule that is set again would undo this
  // change, and the preview has to say so.
  const { why } = await call("preview_modify_position", { ticket, sl: 1985 });
  expect(why).toContainEqual({ code: "auto_stop_moves_back", facts: { to: 2000.5 } });
  // Nobody asks again here: the core has to offer the rule once more by itself.
  expert.blockedBy = "";
  await expect.poll(rules, { timeout: 10_000 }).toEqual([[now, 5]]);

  // This time the expert forgets the rule while the ticket stays the same, and the dropped
  // connection makes the core look again.
  expert.autos.clear();
  terminal.drop();
  await expect.poll(listed, { timeout: 10_000 }).toEqual([expect.not.objectContaining({ auto_stop: true })]);
  await confirm("preview_modify_position", { ticket, sl: 1985 });
  terminal.drop();
  // That nothing happens can't be polled for, so the rule gets time to come back wrongly.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  // At a price of 2006 a returning rule would lift the stop to 2000.5 at once; 1985 shows that
  // none did.
  expect([rules(), account.positions.get(now)!.sl]).toEqual([[], 1985]);
  expect(news()).toEqual([expect.objectContaining({ code: "positions_renumbered" })]);
}, 30_000);
