/*
 * Runs a watch's whole path against a simulated MT5 terminal, from a finding to a position or
 * order and its outcome, and checks what each side is told. The shared setup makes one watch enter
 * gold; a test then changes prices, orders or answers in the terminal, lets the desk look again,
 * and reads the ticket, the card on the board or the brief for the AI. The program sees the
 * terminal with a delay, so tests wait until the broker's lists show a change before they rely on
 * it. Two rules recur: a level that the user has changed is theirs, and nothing counts as closed
 * or done without proof. Amounts are easy to trace, as 0.01 lot of gold gains or loses 1 USD for
 * each dollar of price.
 */
import { describe, expect, test, vi } from "vitest";
import { asProgram } from "../core/call/call.ts";
import { lookForMissing } from "../core/risk/missing-levels.ts";
import { outcomeOf } from "../core/watch/outcome.ts";
import { watchBoard } from "../main/watch/board.ts";
import { briefFor } from "../main/watch/brief.ts";
import type { WatchConfig } from "../shared/watch.ts";
import { watchCore } from "./watch-core.ts";
import { BOARD_SETTINGS, GOLD_BUY, GOLD_LIMIT } from "./watch-plan.ts";

// One tickUntil may already take 10 seconds, and several tests chain a few waits, so Vitest's
// default of 5 seconds per test would cut them off.
vi.setConfig({ testTimeout: 20_000 });
const reason = "It is time.";
/**
 * Tells an order that is really sent from the check that precedes it, which carries dry "1". The
 * parameters arrive as text, hence the comparison with "0". Faults that match on this leave the
 * check alone and hit the order itself.
 */
const isReal = (params: Record<string, unknown>) => params.dry === "0";

/**
 * Brings a test to the point where its watch has entered: it reports one finding and returns the
 * ticket that came of it. GOLD_BUY ends as an open position (entry 2000, stop 1990, target 2020),
 * GOLD_LIMIT as a waiting order (price 1995, stop 1985, target 2020).
 */
async function entered(finding = GOLD_BUY, commission = 0, config: Partial<WatchConfig> = {}) {
  const core = await watchCore({}, { commission });
  const gold = core.watch(config);
  const [{ id, ticket }] = await core.found(gold, finding);
  // Reads the ticket afresh at each call, as looks of the desk change it; a result kept in a
  // variable could be out of date.
  const booked = () => core.watches.tickets.ofFinding(id)!;
  // Each poll makes a full look as the program and only then tests the condition, so a state that
  // needs several looks is reached too. The condition must be cheap to repeat, and the timeout
  // replaces waitUntil's default of one second.
  const tickUntil = (holds: () => unknown) =>
    vi.waitUntil(() => asProgram(() => core.desk.tick()).then(holds), { timeout: 10_000 });
  /** The broker has ignored the order's end: the program alone cancels it. */
  async function withoutEnd() {
    // An expiration of 0 means that the order has no end at the broker, so the terminal won't
    // remove it by time.
    core.terminal.account.orders.get(ticket!)!.time_expiration = 0;
    const { broker } = core.rt.resolve();
    // The next look must already read the order without its end, so this waits until the broker's
    // list has caught up with the terminal.
    await vi.waitUntil(async () => (await broker.getPendingOrders())[0].time_expiration === 0);
  }
  // `on` holds the ticket and reason that an action needs, ready to be spread into it.
  return { ...core, gold, id, on: { ticket: ticket!, reason }, booked, tickUntil, withoutEnd };
}

test("a position's stop moves only towards profit; closed early, its result counts every cost", async () => {
  // The commission of 7 is per lot and side: 0.01 lot pays 0.07 when it opens and 0.07 when it
  // closes.
  const { acted, gold, on, terminal, booked, watch, rt } = await entered(GOLD_BUY, 7);
  // Three refusals with three causes: 1989.99 lies below the first stop of 1990, a filled order
  // can no longer be cancelled, and the ticket belongs to another watch than "Another".
  const refusals = [
    await acted(gold, { do: "move_sl", sl: 1989.99, ...on }),
    await acted(gold, { do: "cancel_order", ...on }),
    await acted(watch({}, "Another"), { do: "close", ...on }),
  ];
  expect(refusals.map(({ status_note }) => status_note)).toEqual(
    [/posisi awalnya \(1990\)/, /sudah terisi/, /bukan milik/].map((words) => expect.stringMatching(words)),
  );
  await acted(gold, { do: "move_sl", sl: 1995, ...on });
  const held = terminal.account.positions.get(on.ticket)!;
  expect(held).toMatchObject({ sl: 1995, tp: 2020 });
  // The stop is raised behind the watch's back. The limit is then the stop of now: 1996 is above
  // the watch's own 1995 but below 1997, so it would move away from profit and is refused.
  held.sl = 1997;
  expect((await acted(gold, { do: "move_sl", sl: 1996, ...on })).status_note).toContain("sekarang ada di 1997");
  expect(held.sl).toBe(1997);
  rt.setDryRun(true);
  // A simulated close must leave the ticket open, or the real close further down would find
  // nothing to act on.
  expect([(await acted(gold, { do: "close", ...on })).status, booked().closed_at]).toEqual(["dry_run", null]);
  rt.setDryRun(false);
  terminal.setPrice("XAUUSD", 2005);
  // The close is to be made at 2005, so the broker's list must first show the gain of 5 USD.
  await vi.waitUntil(async () => (await rt.resolve().broker.getPositions())[0].profit === 5);
  // 5 USD by the price less two commissions of 0.07 gives 4.86.
  expect((await acted(gold, { do: "close", ...on })).status_note).toContain("lebih awal (+4,86 USD): It is time.");
  // Its card and its watch's results don't wait for the next look.
  const { kind, r, profit, closed_at } = booked().outcome!;
  // R is the net result over the money risked at entry: 4.86 / 10 = 0.486, rounded to 0.49. The
  // profit must also equal what the account's balance has really gained since its 10,000.
  expect([kind, r, profit]).toEqual(["closed", 0.49, expect.closeTo(terminal.account.balance - 10_000)]);
  expect(profit).toBeLessThan(5);
  // The card shows the stop as it was last, 1995, but the risk as it was at entry: 10 USD, which
  // is 0.1 percent of the account.
  expect(watchBoard(rt, BOARD_SETTINGS, null).findings[0]).toMatchObject({
    ...{ sl: 1995, lot: 0.01, size: { risk_money: 10, risk_pct: 0.1 } },
  });
  expect(Math.abs(Date.parse(closed_at) - Date.now())).toBeLessThan(60_000);
});

test("an order that has filled and closed unseen is told at the first look at the cards, in what its fill had risked", async () => {
  const { terminal, desk, rt, booked, on, tickUntil } = await entered(GOLD_LIMIT);
  // The new stop must be on the ticket before the order fills, since no look takes place between
  // the fill and the close.
  terminal.account.orders.get(on.ticket)!.sl = 1989;
  await tickUntil(() => booked().levels?.sl === 1989);
  // A buy limit at 1995 fills at the better 1994, and 2021 is past the target of 2020. Both happen
  // without a look in between.
  terminal.setPrice("XAUUSD", 1994);
  terminal.setPrice("XAUUSD", 2021);
  await vi.waitUntil(async () => (await rt.resolve().broker.getPendingOrders()).length === 0);
  // Only the cards are followed here, without a full tick, and that alone must settle the ticket.
  await asProgram(() => desk.follow());
  // The gain is 2021 - 1994 = 27. The fill had risked 1994 - 1989 = 5, so R is 27 / 5 = 5.4; the
  // planned risk of 10 would give 2.7.
  expect(booked().outcome).toMatchObject({ kind: "tp", entry: 1994, profit: 27, r: 5.4 });
  expect(watchBoard(rt, BOARD_SETTINGS, null).watches[0]).toMatchObject({ open: 0, tally: { won: 1 } });
});

test("a close that the broker fills in part is told with its own lots and result, and the rest stays the watch's", async () => {
  const { watch, found, acted, terminal, rt, kinds, watches } = await watchCore();
  const gold = watch({ sizing: { mode: "lot", lot: 0.09 } });
  const [{ ticket }] = await found(gold, {});
  terminal.setPrice("XAUUSD", 2004.8);
  // 0.09 lot gains 9 USD per dollar, so 4.8 dollars make 43.20.
  await vi.waitUntil(async () => (await rt.resolve().broker.getPositions())[0].profit === 43.2);
  // The broker fills a third of what it is asked: 0.03 of 0.09 lot, whose share of the gain is
  // 43.20 / 3 = 14.40.
  terminal.account.filledPart = 1 / 3;
  expect(await acted(gold, { do: "close", ticket: ticket!, reason })).toMatchObject({
    status: "done",
    status_note: `Posisi ${ticket} (XAUUSD) baru ditutup 0,03 dari 0,09 lot (+14,40 USD), sisanya masih terbuka. It is time.`,
  });
  // The ticket must stay open for the remaining 0.06 lot, so that the watch keeps managing it.
  expect([kinds().at(-1), watches.tickets.openOf(gold.id).length]).toEqual(["closed_in_part", 1]);
});

test("a watch closes nothing that its user closes by themselves, and still moves its stop", async () => {
  const { watch, found, acted, terminal } = await watchCore();
  // The brief says in Indonesian not to close the position, as the user will do it. That forbids
  // closing only; moving the stop stays allowed.
  const gold = watch({ brief: "Beli emas. Jangan tutup posisinya, nanti saya tutup sendiri." });
  const [{ ticket }] = await found(gold, {});
  const on = { ticket: ticket!, reason };
  expect(await acted(gold, { do: "close", ...on })).toMatchObject({
    status: "refused",
    status_note: expect.stringContaining("Anda sendiri yang menutup posisi"),
  });
  expect((await acted(gold, { do: "move_sl", sl: 1995, ...on })).status).toBe("done");
  expect(terminal.account.positions.get(ticket!)?.sl).toBe(1995);
});

// Runs the same change once through the program's own preview and confirmation and once straight
// in the terminal. Ownership must not depend on the way the change was made.
test.each(["the program", "MT5"])("a stop that its user has changed in %s stays theirs", async (where) => {
  const { acted, gold, on, terminal, call, desk, rt, watches, tickUntil } = await entered();
  const card = () => watchBoard(rt, BOARD_SETTINGS, null).findings[0];
  const held = terminal.account.positions.get(on.ticket)!;
  const change = (sl: number) => call("preview_modify_position", { ticket: on.ticket, sl });
  await acted(gold, { do: "move_sl", sl: 1992, ...on });
  // Lets the desk see the watch's own 1992 first, so that the later 1980 stands out as somebody
  // else's.
  await desk.tick();
  expect([held.sl, card().leaves_stop]).toEqual([1992, false]);

  const { why, confirm_token } = await change(1980);
  // The preview warns before confirmation that the watch will leave the stop alone from then on.
  expect(why).toEqual([{ code: "watch_leaves_stop", facts: { watch: "Gold" } }]);
  if (where === "MT5") held.sl = 1980;
  else await call("confirm_trade", { confirm_token });
  await vi.waitUntil(async () => (await rt.resolve().broker.getPositions())[0].sl === 1980);
  // Refused before any look has noticed the change: 1996 would be a move towards profit, so the
  // refusal comes from ownership alone.
  expect((await acted(gold, { do: "move_sl", sl: 1996, ...on })).status_note).toContain("diubah di luar pantauan");
  await tickUntil(() => card().leaves_stop);
  // Also where the watch had left it.
  held.sl = 1992;
  // Going back to the very price that the watch had set doesn't hand the stop back. Ownership
  // therefore can't be decided by comparing prices alone.
  await tickUntil(() => card().sl === 1992);
  expect((await acted(gold, { do: "move_sl", sl: 1996, ...on })).status).toBe("refused");
  // The second change gives no warning, because the watch has already left this stop and there is
  // nothing more to lose.
  expect([held.sl, (await change(1985)).why]).toEqual([1992, undefined]);
  expect(briefFor(watches, gold, { now: Date.now(), language: "id" })).toContain("changed by the user since");
  // Losing the stop takes only the stop away: the watch may still close its position.
  expect((await acted(gold, { do: "close", ...on })).status).toBe("done");
});

test("a stop that an automatic stop has moved, whoever set it, stays the watch's until its user moves it", async () => {
  const { acted, gold, on, terminal, call, rt, booked, tickUntil } = await entered();
  const held = terminal.account.positions.get(on.ticket)!;
  const trade = async (tool: string, args: object) => {
    const { confirm_token } = await call(tool, { ticket: on.ticket, ...args });
    await call("confirm_trade", { confirm_token });
  };
  // The automatic stop acts once the gain reaches 4 and puts the stop 0.5 above the entry. At 2005
  // the gain is 5, so the stop goes to 2000 + 0.5 = 2000.5.
  await trade("preview_auto_stop", { be_trigger: 4, be_offset: 0.5 });
  terminal.setPrice("XAUUSD", 2005);
  await vi.waitUntil(async () => (await rt.resolve().broker.getPositions())[0].sl === 2000.5);
  // Also before a look has seen it.
  expect([(await acted(gold, { do: "move_sl", sl: 2002, ...on })).status, held.sl]).toEqual(["done", 2002]);
  // The user picks the same 2000.5 that the automatic stop had set. It still counts as the user's,
  // shown by own_sl turning null, since it is who moved the stop that matters.
  await trade("preview_modify_position", { sl: 2000.5 });
  await tickUntil(() => booked().own_sl === null);
});

// Each row changes one level directly in the terminal and gives the words for the refusal and for
// the brief. Ownership is kept per level, so price and target are tested apart.
test.each([
  ["price", { price_open: 1990 }, "Harga order diubah di luar", "its price is 1990, changed by the user since"],
  ["tp", { tp: 2030 }, "TP diubah di luar", "take profit, changed by the user since"],
] as const)("the %s of a waiting order that its user has changed stays theirs", async (level, change, why, told) => {
  const { acted, gold, on, terminal, desk, watches, booked, tickUntil, newDesk, callAs } = await entered(GOLD_LIMIT);
  const modify = (to: number) => ({ do: "modify_order" as const, [level]: to, ...on });
  const order = terminal.account.orders.get(on.ticket)!;
  // `first` is the planned level and `moved` the one that the watch sets itself. Its own move must
  // not be taken for the user's, which the brief confirms before the terminal is touched.
  const [first, moved] = level === "price" ? [1995, 1994] : [2020, 2015];
  await desk.tick();
  expect((await acted(gold, modify(moved))).status).toBe("done");
  await tickUntil(() => booked().levels?.[level] === moved);
  expect(briefFor(watches, gold, { now: Date.now(), language: "id" })).not.toContain("changed by the user");

  Object.assign(order, change);
  // A new desk makes each look, so noticing the change can't rest on what an earlier desk kept in
  // memory; it must come from the stored ticket.
  await vi.waitUntil(() => asProgram(() => newDesk().tick()).then(() => booked()[`own_${level}`] === null));
  expect((await acted(gold, modify(first))).status_note).toContain(why);
  expect(order).toMatchObject(change);
  expect(briefFor(watches, gold, { now: Date.now(), language: "id" })).toContain(told);
  // The rest is still the watch's.
  expect((await acted(gold, { do: "modify_order", sl: 1986, ...on })).status).toBe("done");

  // The same rule also holds earlier, when the AI hands in its report: the round's report is
  // rejected as a whole, so the AI can correct it while the round still runs.
  watches.rounds.begin(gold.id, Date.now());
  const report = { summary: "Rising.", actions: [modify(first)] };
  await expect(callAs(`watch:${gold.id}`, "report_watch_result", report)).rejects.toThrow("is the user's own by now");
});

test("a stop that the watch was moving when the program ended is its own", async () => {
  const { gold, on, terminal, desk, rt, watches } = await entered();
  const card = () => watchBoard(rt, BOARD_SETTINGS, null).findings[0];
  await desk.tick();
  // Recreates an interrupted move: the action is stored without a result while the stop already
  // stands at 1995 in the terminal. Without the stored action, the desk would have to take that
  // stop for the user's.
  watches.actions.add(gold.id, 1, { do: "move_sl", sl: 1995, ...on }, Date.now());
  terminal.account.positions.get(on.ticket)!.sl = 1995;
  await vi.waitUntil(() => desk.tick().then(() => card().sl === 1995));
  // How the action ended stays "unknown", but its level is enough to keep the stop with the watch.
  expect([watches.actions.of(gold.id, 1)[0].status, card().leaves_stop]).toEqual(["unknown", false]);
});

test.each(["", " and lost the answer"])(
  "a stop that the broker left out%s and refuses is told, and the AI may set it",
  async (lost) => {
    const { acted, watch, found, terminal, desk, rt, watches } = await watchCore();
    // The broker opens the position without its levels, and the fault below also refuses to add
    // them afterwards. The function that `fault` returns ends the fault.
    terminal.account.takesLevels = false;
    const isTaken = terminal.fault("trade", { refuse: "Invalid stops", match: ({ action }) => action === "modify" });
    // In the second run the entry is carried out but its answer is lost. The card must tell of the
    // bare position just the same.
    if (lost) terminal.fault("trade", { drop: "after", times: 1, match: isReal });
    const gold = watch();
    const [{ ticket, status_note }] = await found(gold, {});
    expect(status_note).toMatch(/^Buy 0,01 lot XAUUSD dibuka\. Posisi #\d+ terbuka TANPA stop loss/);
    await desk.tick();
    // A stop of 0 that the broker left out isn't the user's choice, so the watch doesn't leave it.
    // Otherwise the AI could never set one.
    expect(watchBoard(rt, BOARD_SETTINGS, null).findings[0]).toMatchObject({ sl: 0, leaves_stop: false });
    expect(briefFor(watches, gold, { now: Date.now(), language: "id" })).toContain(
      "the position has none until move_sl sets it",
    );
    isTaken();
    expect(await acted(gold, { do: "move_sl", sl: 1990, ticket: ticket!, reason })).toMatchObject({ status: "done" });
    expect(terminal.account.positions.get(ticket!)?.sl).toBe(1990);
    // From now on a stop that its user changes is theirs again.
    terminal.account.positions.get(ticket!)!.sl = 1980;
    await vi.waitUntil(() => desk.tick().then(() => watchBoard(rt, BOARD_SETTINGS, null).findings[0].leaves_stop));
  },
);

// Rows: the list that is slow, the part that the broker fills, and the note once it is no longer
// slow. With 0.4, only 0.4 × 0.05 = 0.02 lot is filled, and the note must keep saying so.
test.each([
  ["history", 1, "Buy 0,05 lot XAUUSD dibuka, SL 1.990,00."],
  ["history", 0.4, "Buy 0,05 lot XAUUSD dibuka, SL 1.990,00. Baru terisi 0,02 dari 0,05 lot."],
  ["positions", 1, "Buy 0,05 lot XAUUSD dibuka, SL 1.990,00."],
])("once MT5 shows a position, its card no longer says that it was slow: %s, %d", async (list, part, told) => {
  const { watch, found, terminal, desk, watches } = await watchCore();
  terminal.account.filledPart = part;
  const isQuick = terminal.fault(list, { delay: 1500 });
  const [{ id, status_note }] = await found(watch({ sizing: { mode: "lot", lot: 0.05 } }), {});
  expect(status_note).toContain("MT5 lambat");
  // Ends the delay; the next look then replaces the note about the slow terminal.
  isQuick();
  await desk.tick();
  expect(watches.findings.get(id)?.status_note).toBe(told);
});

test("a stop that the program sets later, as its broker left it out, stays the watch's own", async () => {
  const { watch, found, terminal, desk, rt, key } = await watchCore();
  terminal.account.takesLevels = false;
  const isTaken = terminal.fault("trade", { refuse: "Invalid stops", match: ({ action }) => action === "modify" });
  const [{ ticket }] = await found(watch(), {});
  await desk.tick();
  isTaken();
  const account = rt.accounts.get(key)!;
  const position = terminal.account.positions.get(ticket!)!;
  // The program's own search for missing levels sets the stop, not the watch. It is repeated until
  // the position has a stop other than 0.
  await vi.waitUntil(() => asProgram(() => lookForMissing(account), account).then(() => position.sl), {
    timeout: 8000,
  });
  await vi.waitUntil(() => desk.tick().then(() => watchBoard(rt, BOARD_SETTINGS, null).findings[0].sl === 1990));
  const { leaves_stop, status_note } = watchBoard(rt, BOARD_SETTINGS, null).findings[0];
  // The desk sees the stop change from 0 to 1990 without the watch having acted, yet must not take
  // that for the user's doing.
  expect([leaves_stop, status_note]).toEqual([false, expect.stringContaining("ZUV sudah memasangnya")]);
});

test.each([
  ["takes", 1985, "ZUV sudah memasangnya sesuai rencana."],
  ["refuses", 0, "TANPA take profit: broker tidak memasangnya. ZUV terus mencoba"],
])(
  "a waiting order that fills without its stop, which the broker then %s, stays its watch's",
  async (how, sl, told) => {
    const { terminal, on, desk, rt, watches, id, booked, tickUntil } = await entered(GOLD_LIMIT);
    await desk.tick();
    const refuse = "Modification disabled";
    const isTaken =
      how === "refuses" && terminal.fault("trade", { refuse, match: ({ action }) => action === "modify" });
    terminal.setPrice("XAUUSD", 1995, 0);
    const position = terminal.account.positions.get(on.ticket)!;
    // Clears the levels in the same step as the fill, before any look can see the position with
    // them.
    Object.assign(position, { sl: 0, tp: 0 });
    await tickUntil(() => booked().levels?.filled);
    // own_sl follows what really stands at the broker: 1985 where it was accepted, 0 where it was
    // refused. It isn't null, which would mean that the user had taken the stop over.
    expect([position.sl, booked().own_sl]).toEqual([sl, sl]);
    expect(watches.findings.get(id)?.status_note).toMatch(/^Buy Limit 0,01 lot XAUUSD terisi di 1\.995,00\. /);
    expect(watches.findings.get(id)?.status_note).toContain(told);
    if (!isTaken) return;
    isTaken();
    // Once the broker accepts changes, the search for missing levels sets the stop; the look after
    // it records 1985 and drops the warning from the note.
    await vi.waitUntil(() => asProgram(() => lookForMissing(rt.resolve()), rt.resolve()).then(() => position.sl), {
      timeout: 8000,
    });
    await tickUntil(() => booked().own_sl === 1985);
    expect(watches.findings.get(id)?.status_note).not.toContain("TANPA");
  },
);

test("a position that the program closes, as its broker takes no stop, is told so on its card", async () => {
  const { watch, found, terminal, desk, rt, key, watches } = await watchCore();
  terminal.account.takesLevels = false;
  terminal.fault("trade", { refuse: "Modification disabled", match: ({ action }) => action === "modify" });
  const [{ id, ticket }] = await found(watch(), {});
  await desk.tick();
  // 1989 is already beyond the planned stop of 1990, so a stop can no longer be placed there and
  // the program closes the position instead.
  terminal.setPrice("XAUUSD", 1989, 0);
  await asProgram(() => lookForMissing(rt.accounts.get(key)!), rt.accounts.get(key));
  const card = () => watchBoard(rt, BOARD_SETTINGS, null).findings[0];
  await vi.waitUntil(() => desk.tick().then(() => card().outcome));
  // The program's close must not be told as one of the user's, or the next round would draw the
  // wrong conclusion from it.
  expect(card().outcome).not.toHaveProperty("by_user");
  expect(watches.findings.get(id)?.status_note).toBe(
    `Buy 0,01 lot XAUUSD dibuka. Broker membuka #${ticket} tanpa SL atau TP, dan harga sudah melewati 1990. ZUV sudah menutup posisinya.`,
  );
});

test.each([
  ["its user", "closed by the user before stop or target"],
  ["its AI", "closed before stop or target"],
])("the next round hears that %s has closed a position", async (who, told) => {
  const { acted, gold, on, call, booked, tickUntil, watches } = await entered();
  const { why, confirm_token } = await call("preview_close_position", { ticket: on.ticket });
  // The user is warned that the watch may enter again after the close. The preview for several
  // positions has to give the same warning.
  expect(why).toEqual([{ code: "watch_enters_again", facts: { watch: "Gold" } }]);
  expect(await call("preview_close_positions", { tickets: [on.ticket], only_profit: true })).toMatchObject({ why });
  if (who === "its user") await call("confirm_trade", { confirm_token });
  else await acted(gold, { do: "close", ...on });
  await tickUntil(() => booked().outcome);
  expect(briefFor(watches, gold, { now: Date.now(), language: "id" })).toContain(`, ${told} `);
});

test("a watch that is off touches nothing, whether its AI looked before or after it was switched off", async () => {
  const { reported, watches, desk, gold, on, terminal } = await entered();
  // A report is made when this is called and carried out only by onReport. `before` thus comes
  // from when the watch was on, the second one from after it was switched off.
  const close = () => reported(gold, [], [{ do: "close", ...on }]);
  const before = close();
  watches.setEnabled(gold, false, Date.now());
  for (const report of [before, close()]) await desk.onReport(report);
  const refused = { status: "refused", status_note: expect.stringContaining("Pantauan ini mati") };
  expect(watches.actions.of(gold.id, 3)).toMatchObject([refused, refused]);
  expect(terminal.account.positions.size).toBe(1);
  const brief = briefFor(watches, watches.get(gold.id)!, { now: Date.now(), language: "id" });
  expect(brief).toContain("Leave `actions` empty");
});

test.each([
  ["the stop was moved", { do: "move_sl", sl: 1996 }, "diubah"],
  ["the watch was switched off", { do: "close" }, "Pantauan ini mati"],
] as const)("what the terminal still checks doesn't leave once %s", async (_, action, why) => {
  const { acted, watches, gold, on, terminal } = await entered();
  const held = terminal.account.positions.get(on.ticket)!;
  // Holds up the check that precedes the order by 150 ms, which opens a gap between the decision
  // and the real order. The test changes the state in that gap.
  terminal.fault("trade", { delay: 150, times: 1, match: ({ dry }) => dry === "1" });
  const before = terminal.commands("trade").length;
  const acting = acted(gold, { ...action, ...on });
  // Waits until the check has been sent; changing anything sooner would test the refusal before it
  // instead.
  await vi.waitUntil(() => terminal.commands("trade").length > before);
  if (action.do === "close") watches.setEnabled(gold, false, Date.now());
  else held.sl = 1980;
  expect(await acting).toMatchObject({ status: "refused", status_note: expect.stringContaining(why) });
  // The real order never left: the position is still there, with its stop at 1990, or at the
  // user's 1980.
  expect([terminal.account.positions.size, held.sl]).toEqual([1, action.do === "close" ? 1990 : 1980]);
});

test("nothing is done that a round decided by what its user has changed since", async () => {
  const { reported, watches, desk, gold, on, terminal, key } = await entered();
  const edit = (change: Partial<WatchConfig>) =>
    watches.save(key, "Gold", { ...gold.config, ...change }, "user", { now: 0 });
  const closing = reported(gold, [{ side: "sell", sl: 2010, tp: 1990 }], [{ do: "close", ...on }]);
  // The brief changes after the AI decided, so both its close and its new finding rest on outdated
  // instructions and are refused.
  edit({ brief: "Only buy, and close late." });
  await desk.onReport(closing);
  const told = "Pantauan ini diubah selagi AI menganalisa.";
  expect([watches.actions.of(gold.id, 1)[0].status_note, watches.findings.of(gold.id, 1)[0].status_note]).toEqual([
    expect.stringContaining(told),
    told,
  ]);
  const round = watches.rounds.begin(gold.id, 0)!;
  // Corrections count like the brief. Here the round is still open, so the report itself throws
  // and nothing of it is stored.
  watches.setCorrections(gold.id, ["Close late."]);
  expect(() => watches.report(round.id, { summary: "", findings: [], actions: [] }, 0)).toThrow("Nothing was recorded");
  watches.rounds.end(round.id, "failed", "");
  expect(terminal.account.positions.size).toBe(1);
  const later = reported(gold, [], [{ do: "close", ...on }]);
  // The edit starts from the first config, so the brief has to be repeated to stay unchanged. Only
  // interval and size differ then, and since neither bears on the decision to close, the close is
  // carried out.
  edit({ brief: "Only buy, and close late.", every_min: 60, sizing: { mode: "lot", lot: 0.02 } });
  await desk.onReport(later);
  expect(terminal.account.positions.size).toBe(0);
});

test("a gain that its costs have eaten up is a loss, also where an earlier version counted it by the price", async () => {
  // A commission of 100 per lot costs 0.01 × 100 × 2 = 2 USD. The price gains 1 USD, so the net
  // result is -1, or -0.1 R on a risk of 10.
  const { booked, gold, on, terminal, tickUntil, rt, watches } = await entered(GOLD_BUY, 100);
  terminal.setPrice("XAUUSD", 2001);
  terminal.close(on.ticket);
  await tickUntil(() => booked().outcome);
  const told = () => {
    const {
      watches: [{ tally, results }],
      findings,
    } = watchBoard(rt, BOARD_SETTINGS, null);
    expect(tally).toEqual({ won: 0, lost: 1, unfilled: 0, net_r: -0.1 });
    for (const { outcome } of [results[0], findings[0]]) expect(outcome).toMatchObject({ profit: -1, r: -0.1 });
    const brief = briefFor(watches, gold, { now: Date.now(), language: "id" });
    expect(brief).toMatch(/-0\.1 R\.[\s\S]*0 won, 1 lost, 0 never filled; net -0\.1 R/);
  };
  told();
  const { risk_money, ...outcome } = booked().outcome!;
  expect(risk_money).toBe(10);
  // Stores the outcome in its older shape, without risk_money and with R counted by the price: 1 /
  // 10 = 0.1. Board and brief must still count a loss of -0.1 R from the net profit.
  watches.tickets.setOutcome(booked(), { ...outcome, r: 0.1 });
  told();
});

test("an order that joined an older position is not told as never filled", async () => {
  const { booked, watches, id, terminal } = await entered();
  const [deal] = terminal.account.deals.filter(({ position_id }) => position_id === booked().ticket);
  // The ticket is given a close at the start of 1970, so no waiting time for late deals can
  // explain the result.
  const own = { ...booked(), closed_at: new Date(0).toISOString() };
  const outcome = (position_id: number, comment = deal.comment) =>
    outcomeOf(
      own,
      watches.findings.get(id),
      [{ ...deal, position_id, comment }],
      { currency: "USD", server_time: 0 },
      Date.now(),
    );
  // The deal sits in position 1 and not under the ticket. With the order's own comment it shows
  // that the order did fill, so the outcome stays null; with another comment the deal is a
  // stranger's and the order counts as not filled.
  expect([outcome(1), outcome(1, "another's")?.kind]).toEqual([null, "not_filled"]);
});

test.each([
  ["a minute before its end", -60_000, -60_000],
  ["long after it, once the program is open again", 9 * 3_600_000, 0],
])("an order that was missed %s tells when it ended", async (_, missed, ended) => {
  const { booked, watches, id } = await entered(GOLD_LIMIT);
  const finding = watches.findings.get(id)!;
  const after = (ms: number) => new Date(Date.parse(finding.valid_until) + ms).toISOString();
  const own = { ...booked(), closed_at: after(missed) };
  // The end told is the earlier of when the order was missed and when it ran out. Missed 9 hours
  // late, it ended at valid_until; missed a minute early, it ended then.
  const outcome = outcomeOf(own, finding, [], { currency: "USD", server_time: 0 }, Date.parse(after(missed + 60_000)));
  expect(outcome).toMatchObject({ kind: "not_filled", closed_at: after(ended) });
});

test("a waiting order may be changed but not widened, and starts with its new stop", async () => {
  const { acted, gold, on, terminal, booked, tickUntil } = await entered(GOLD_LIMIT);
  // With its stop at 1985, a price of 1996 would risk 11 dollars where the plan risks 10, so the
  // note says "wider".
  expect((await acted(gold, { do: "modify_order", price: 1996, ...on })).status_note).toContain("lebih lebar");
  expect((await acted(gold, { do: "modify_order", price: 1995, ...on })).status_note).toContain(
    "Tidak ada yang berubah",
  );
  // Moving both levels at once narrows the distance from 10 to 1990 - 1982 = 8, which is allowed.
  expect((await acted(gold, { do: "modify_order", price: 1990, sl: 1982, ...on })).status_note).toContain(
    "(harga 1.990,00, SL 1.982,00)",
  );
  terminal.setPrice("XAUUSD", 1990);
  terminal.setPrice("XAUUSD", 1982);
  await tickUntil(() => booked().outcome);
  // The loss of 8 is measured against the new risk of 8, hence exactly -1 R; against the first
  // risk it would be -0.8.
  expect(booked().outcome).toMatchObject({ kind: "sl", entry: 1990, r: -1, profit: -8 });
});

test("the card of a closed position tells the lots that were filled, and what those had risked", async () => {
  const { watch, found, terminal, desk, rt } = await watchCore();
  // Only 0.4 × 0.1 = 0.04 lot is filled. It risks 10 × 4 = 40 USD and gains 20 × 4 = 80 at the
  // target, so R is 2. Counting the ordered 0.1 lot would give a risk of 100.
  terminal.account.filledPart = 0.4;
  await found(watch({ sizing: { mode: "lot", lot: 0.1 } }), {});
  const card = () => watchBoard(rt, BOARD_SETTINGS, null).findings[0];
  terminal.setPrice("XAUUSD", 2020);
  await vi.waitUntil(() => desk.tick().then(() => card().outcome), { timeout: 10_000 });
  expect(card()).toMatchObject({ lot: 0.04, size: { risk_money: 40 }, outcome: { profit: 80, r: 2 } });
});

test("the card of a waiting order tells its levels and state of now", async () => {
  const { acted, gold, on, terminal, tickUntil, rt } = await entered(GOLD_LIMIT);
  const card = () => watchBoard(rt, BOARD_SETTINGS, null).findings[0];
  expect(card().status_note).toBe("Buy Limit 0,01 lot XAUUSD terpasang di 1.995,00, SL 1.985,00.");
  await acted(gold, { do: "modify_order", price: 1990, sl: 1982, tp: 2006, ...on });
  // The card follows the change without another look: the risk is now 1990 - 1982 = 8 USD.
  expect(card()).toMatchObject({
    ...{ entry: 1990, sl: 1982, tp: 2006, filled: false, size: { risk_money: 8 } },
    status_note: "Buy Limit 0,01 lot XAUUSD terpasang di 1.990,00, SL 1.982,00.",
  });
  terminal.setPrice("XAUUSD", 1990);
  // Lifts the price so that the stop of 1991 set next lies below it, as it must for a buy.
  terminal.setPrice("XAUUSD", 1995);
  terminal.account.positions.get(on.ticket)!.sl = 1991;
  await tickUntil(() => card().filled);
  // A stop above the entry can't lose by the price, so the risk is told as 0 and not as a negative
  // amount.
  expect(card()).toMatchObject({
    ...{ entry: 1990, sl: 1991, filled: true, size: { risk_money: 0 } },
    status_note: "Buy Limit 0,01 lot XAUUSD terisi di 1.990,00.",
  });
});

test("the card of a waiting order tells that its stop was removed, and at once that it was cancelled", async () => {
  const { on, terminal, tickUntil, rt, call } = await entered(GOLD_LIMIT);
  const card = () => watchBoard(rt, BOARD_SETTINGS, null).findings[0];
  terminal.account.orders.get(on.ticket)!.sl = 0;
  await tickUntil(() => card().sl === 0);
  expect(card().status_note).toBe("Buy Limit 0,01 lot XAUUSD terpasang di 1.995,00 tanpa SL.");
  const { confirm_token } = await call("preview_cancel_order", { ticket: on.ticket });
  await call("confirm_trade", { confirm_token });
  // No tick comes between the confirmation and this check, so the cancel itself has to update the
  // card.
  expect(card()).toMatchObject({ open: false, status_note: `Order ${on.ticket} dibatalkan.` });
});

test("a position that was closed in parts tells their mean price with its symbol's digits", async () => {
  const { on, terminal, booked, tickUntil } = await entered(GOLD_BUY, 0, { sizing: { mode: "lot", lot: 0.07 } });
  terminal.setPrice("XAUUSD", 2004);
  terminal.close(on.ticket, 0.03);
  terminal.setPrice("XAUUSD", 2005);
  terminal.close(on.ticket);
  await tickUntil(() => booked().outcome);
  // The mean exit weighs the lots: (0.03 × 2004 + 0.04 × 2005) / 0.07 = 2004.571, shown with two
  // digits. The profit is 12 + 20 = 32 on a risk of 70, so R is 0.46.
  expect(booked().outcome).toMatchObject({ exit: 2004.57, r: 0.46 });
});

test("the card of a stop order that the price jumps over tells what it risks by now, and that is its R", async () => {
  const { terminal, booked, tickUntil, rt, watches, id } = await entered({
    ...GOLD_LIMIT,
    order_type: "stop",
    entry: 2005,
  });
  // The planned risk is 2005 - 1985 = 20, within the limit of 21. The jump to 2009 makes it 24,
  // which exceeds the limit, and so the note tells the risk of now.
  rt.resolve().guard.limits.max_risk_per_trade_usd = 21;
  terminal.setPrice("XAUUSD", 2009);
  await tickUntil(() => booked().levels?.filled);
  expect(watches.findings.get(id)?.status_note).toMatch(/terisi di 2\.009,00\. .*rugi di stop sekarang 24 USD/);
  terminal.setPrice("XAUUSD", 1985);
  await tickUntil(() => booked().outcome);
  // R is counted from the real fill: 24 lost on 24 risked is -1, where the planned 20 would give
  // -1.2.
  expect(booked().outcome).toMatchObject({ kind: "sl", profit: -24, r: -1 });
});

test("what was sent without a stop is told so, however its watch is set by now, until it is given one", async () => {
  const { gold, on, terminal, tickUntil, rt, watches, key } = await entered(GOLD_BUY, 0, { exits: "manual" });
  const board = () => watchBoard(rt, BOARD_SETTINGS, null);
  const bare = { findings: [{ sl: 0, tp: null }], watches: [{ bare: true }] };
  expect(board()).toMatchObject(bare);
  await tickUntil(() => board().findings[0].filled);
  // Changing how the watch handles exits must not alter what is told of an entry already sent:
  // that comes from the ticket, not from the present config.
  const now = watches.save(key, "Gold", { ...gold.config, exits: "ai" }, "user", {});
  expect(board()).toMatchObject(bare);
  expect(briefFor(watches, now, { now: Date.now(), language: "id" })).toContain("sent without a stop loss");
  Object.assign(terminal.account.positions.get(on.ticket)!, { sl: 1995, tp: 2010 });
  await tickUntil(() => board().findings[0].sl);
  expect(board()).toMatchObject({ findings: [{ sl: 1995, tp: 2010 }], watches: [{ bare: false }] });
  terminal.setPrice("XAUUSD", 2010);
  await tickUntil(() => board().findings[0].outcome);
  // The entry had no stop and so no risk to measure by. R stays null even though the position has
  // a stop by now.
  expect(board().findings[0].outcome).toMatchObject({ profit: 10, r: null });
});

test("the board still has what is open or waits for a decision, however much was found since", async () => {
  const { gold, id, watch, reported, watches, rt } = await entered();
  // A watch that asks first leaves its finding waiting for a decision, with no ticket yet.
  const [waiting] = reported(watch({ entry: "ask" }, "Asking"), [{}]).findings;
  for (const later of reported(gold, Array(50).fill({})).findings)
    watches.findings.claimFinding(later.id, "new", "skipped");
  const { findings } = watchBoard(rt, BOARD_SETTINGS, null);
  // The board keeps 40 of the 50 skipped findings and adds the two older ones that still matter,
  // newest first. A plain cut at the latest entries would lose both.
  expect(findings).toHaveLength(42);
  expect(findings.slice(-2)).toMatchObject([
    { id: waiting.id, status: "waiting" },
    { id, open: true },
  ]);
});

// The same broken line means three things: cut after the close, it was carried out; cut before it,
// nothing happened; and with a broker that no longer answers questions, neither can be claimed.
test.each([
  ["after", false, "done"],
  ["before", false, "refused"],
  ["after", true, "unknown"],
] as const)("a close whose line is cut %s it (broker silent: %s) is %s", async (drop, silent, status) => {
  const { acted, gold, on, terminal } = await entered();
  terminal.fault("trade", { drop, match: isReal });
  // From the close on, each other request is refused too, so the program can't find out what
  // became of it.
  if (silent) terminal.fault("*", { refuse: "busy", match: (params) => terminal.sent > 1 && !isReal(params) });
  // Two orders in all, the entry and one close. A lost answer must never lead to a second close,
  // as the first may have been carried out.
  expect([(await acted(gold, { do: "close", ...on })).status, terminal.sent]).toEqual([status, 2]);
});

// The position is gone before the program can ask about its change, so only its history can tell.
// An exit at the new stop or an entry at the new price proves the change; an exit at the target
// says nothing about the stop.
test.each([
  ["done, as its stop tells", GOLD_BUY, { sl: 1995 }, [1994], { status: "done" }, { entry: 2000, sl: 1995 }],
  ["unknown, closed at its target", GOLD_BUY, { sl: 1995 }, [2020], { status: "unknown" }, { entry: 2000 }],
  ["done, as its entry tells", GOLD_LIMIT, { price: 1993 }, [1993, 1985], { status: "done" }, { entry: 1993 }],
])("a change that lost its answer, and whose position has closed by then, is %s", async (...row) => {
  const [, finding, change, prices, end, card] = row;
  const { acted, gold, on, terminal, desk, rt, booked, tickUntil } = await entered(finding);
  await desk.tick();
  const { positions, orders } = terminal.account;
  const [level] = Object.values(change);
  terminal.fault("trade", { drop: "after", times: 1, match: isReal });
  terminal.fault("*", {
    // Used as a hook, not as a fault: it returns false and so disturbs no request. At the first
    // request after the level has arrived, it moves the price and thereby closes the position just
    // before the program looks.
    match() {
      const isChanged = [...positions.values(), ...orders.values()].some((held) => Object.values(held).includes(level));
      for (const price of isChanged ? prices : []) terminal.setPrice("XAUUSD", price);
      return false;
    },
  });
  const action = "sl" in change ? { do: "move_sl" as const, ...change } : { do: "modify_order" as const, ...change };
  expect(await acted(gold, { ...action, ...on })).toMatchObject(end);
  await tickUntil(() => booked().outcome);
  expect(watchBoard(rt, BOARD_SETTINGS, null).findings[0]).toMatchObject({ ...card, filled: true });
});

test.each([
  ["close", GOLD_BUY, [1990]],
  ["cancel_order", GOLD_LIMIT, [1995, 1985]],
] as const)("a %s that never arrived isn't told as done because the stop has closed the position", async (...row) => {
  const [what, finding, prices] = row;
  const { acted, gold, on, terminal } = await entered(finding);
  const match = (params: Record<string, unknown>) => {
    // The timer lets the prices move after the order has been dropped. The position then
    // disappears through its own stop, which must not pass for the success of a request that never
    // arrived.
    if (isReal(params)) setTimeout(() => prices.forEach((price) => void terminal.setPrice("XAUUSD", price)));
    return isReal(params);
  };
  terminal.fault("trade", { drop: "before", times: 1, match });
  expect((await acted(gold, { do: what, ...on })).status).toBe("refused");
  expect(terminal.account.positions.size + terminal.account.orders.size).toBe(0);
});

test("the empty lists of a terminal without its broker close nothing", async () => {
  const { acted, gold, on, terminal, desk, booked } = await entered();
  terminal.fault("trade", { drop: "before", match: isReal });
  const match = () => terminal.sent > 1;
  // Once the close is sent, the terminal shows no positions and reports itself without a broker.
  // Such an empty list proves nothing, so the result is "unknown" and two further looks leave the
  // ticket open.
  terminal.fault("positions", { answer: [], match });
  terminal.fault("account", { bend: (account) => Object.assign({}, account, { broker_connected: false }), match });
  expect((await acted(gold, { do: "close", ...on })).status).toBe("unknown");
  await desk.tick();
  await desk.tick();
  expect(booked().closed_at).toBeNull();
});

test.each(["time", "void level"])("an order past its %s is cancelled, also while AI trading is paused", async (why) => {
  // The price comes down from 2000 and meets 1997 before the limit at 1995 could fill, which is
  // how the tests reach the void level with the order still waiting.
  const { rt, terminal, clock, booked, watches, id, tickUntil, desk, withoutEnd } = await entered({
    ...GOLD_LIMIT,
    void_beyond: 1997,
  });
  await withoutEnd();
  // By the computer's clock alone no time is over.
  clock.wrong = 12 * 3_600_000;
  await desk.tick();
  expect(terminal.account.orders.size).toBe(1);
  // `wrong` shifts only the computer's clock, whereas `ahead` lets real time pass. Only the latter
  // may end an order.
  clock.wrong = 0;
  rt.setAiPause(true, "user");
  if (why === "time") clock.ahead = 3_600_000;
  else terminal.setPrice("XAUUSD", 1997);
  await tickUntil(() => booked().closed_at);
  expect(rt.audit.recent(1)).toMatchObject([{ action: "cancel", outcome: "executed", source: "watch:1" }]);
  await desk.tick();
  // Right after the cancel the outcome is still null; that the order was never filled is told only
  // after another minute, in the check below.
  expect([terminal.account.orders.size, booked().outcome]).toEqual([0, null]);
  expect(watches.findings.get(id)?.status_note).toContain("dibatalkan aplikasi");
  clock.ahead += 60_000;
  await desk.tick();
  expect(booked().outcome?.kind).toBe("not_filled");
});

test("an order that a deleted watch has left at the broker is cancelled at its void level all the same", async () => {
  const { terminal, watches, gold, tickUntil, kinds } = await entered({ ...GOLD_LIMIT, void_beyond: 1997 });
  // The order outlives its watch at the broker, so the void level has to be followed from the
  // ticket and not from the list of watches.
  watches.remove(gold.id);
  terminal.setPrice("XAUUSD", 1996);
  await tickUntil(() => terminal.account.orders.size === 0);
  expect(kinds()).toContain("cancelled");
});

test("an order whose void level the price met while nobody looked is cancelled, but not for what was before it", async () => {
  const { terminal, clock, tickUntil, desk } = await entered({ ...GOLD_LIMIT, void_beyond: 1997 });
  await desk.tick();
  const [{ time_setup }] = terminal.account.orders.values();
  const candle = { open: 2000, high: 2000, low: 1996, close: 2000, tick_volume: 9, spread: 0 };
  // This candle opened 90 seconds before the order was placed. Its low of 1996 is past 1997, but
  // the order didn't exist then, so it must stay.
  const mend = terminal.fault("candles", { answer: [{ ...candle, time: time_setup - 90 }] });
  clock.ahead = 60_000;
  await desk.tick();
  expect([terminal.commands("candles").length, terminal.account.orders.size]).toEqual([2, 1]);
  mend();
  // The same low in a candle that opened 30 seconds after the placing does count, although the
  // price itself is never seen there.
  terminal.fault("candles", { answer: [{ ...candle, time: time_setup + 30 }] });
  await tickUntil(() => terminal.account.orders.size === 0);
});

// An order that the user has moved no longer obeys the void level but still ends at its time. If
// the user has removed its end, the time doesn't cancel it either. The last two columns are the
// time that passes and the orders that remain.
test.each([
  ["was moved by its user", { price_open: 1990 }, 0, 1],
  ["was moved by its user, once its time is over", { price_open: 1990 }, 3_600_000, 0],
  ["has an end of its user's", { time_expiration: 0 }, 3_600_000, 1],
])("an order past its void level that %s is left to them, for its time", async (_, change, ahead, left) => {
  const { terminal, clock, desk, tickUntil } = await entered({ ...GOLD_LIMIT, void_beyond: 1997 });
  const orders = () => terminal.account.orders.size;
  await desk.tick();
  Object.assign([...terminal.account.orders.values()][0], change);
  terminal.setPrice("XAUUSD", 1996);
  clock.ahead = ahead;
  await desk.tick();
  await tickUntil(() => orders() === left);
});

// Either change bars the AI from cancelling, but only a changed price makes the card say that the
// watch leaves the order.
test.each([
  ["price", { price_open: 1990 }, true],
  ["end", { time_expiration: 0 }, false],
])("an order whose %s its user has changed isn't cancelled by its watch's AI", async (_, change, isMoved) => {
  const { acted, gold, on, terminal, tickUntil, booked, rt, watches, callAs } = await entered(GOLD_LIMIT);
  const cancel = { do: "cancel_order", ...on } as const;
  const leaves = () => watchBoard(rt, BOARD_SETTINGS, null).findings[0].leaves_order;
  await tickUntil(() => booked().levels);
  expect(leaves()).toBe(false);
  Object.assign(terminal.account.orders.get(on.ticket)!, change);
  await tickUntil(() => leaves() === isMoved);
  expect(await acted(gold, cancel)).toMatchObject({
    status: "refused",
    status_note: expect.stringContaining("diubah"),
  });
  expect(terminal.account.orders.size).toBe(1);

  // The report is rejected up front only for a moved order, so the row with the changed end stops
  // here.
  if (!isMoved) return;
  watches.rounds.begin(gold.id, Date.now());
  const report = { summary: "Rising.", actions: [cancel] };
  await expect(callAs(`watch:${gold.id}`, "report_watch_result", report)).rejects.toThrow("is the user's own by now");
});

test("an order that its watch's AI has moved is still cancelled at the void level", async () => {
  const { acted, gold, on, terminal, tickUntil } = await entered({ ...GOLD_LIMIT, void_beyond: 1997 });
  // A move by the watch's own AI isn't a change by the user, so the void level stays in force.
  await acted(gold, { do: "modify_order", price: 1990, sl: 1982, ...on });
  terminal.setPrice("XAUUSD", 1996);
  await tickUntil(() => terminal.account.orders.size === 0);
});

describe("an order that fills in part", () => {
  // Prepares a buy stop for 0.10 lot of which 0.04 has filled at 2005. The position and the
  // waiting 0.06 lot share one ticket, so an action on it has to pick the right half.
  async function inPart() {
    const core = await watchCore();
    const gold = core.watch({ sizing: { mode: "lot", lot: 0.1 } });
    const [{ id, ticket }] = await core.found(gold, {
      ...GOLD_BUY,
      order_type: "stop",
      entry: 2005,
      void_beyond: 1997,
    });
    const on = { ticket: ticket!, reason };
    core.terminal.fillPart(on.ticket, 0.04);
    // Makes one look and returns the counts of positions, waiting orders and open tickets, in that
    // order.
    const look = async () => {
      await asProgram(() => core.desk.tick());
      const { account } = core.terminal;
      return [account.positions.size, account.orders.size, core.watches.tickets.openOf(gold.id).length];
    };
    const note = () => core.watches.findings.get(id)!.status_note;
    const waits = () => watchBoard(core.rt, BOARD_SETTINGS, null).findings[0].order_waits;
    expect([await look(), waits(), note()]).toEqual([
      [1, 1, 1],
      true,
      "Buy Stop 0,10 lot XAUUSD baru terisi 0,04 lot di 2.005,00; 0,06 lot masih menunggu.",
    ]);
    return { ...core, gold, on, look, note, waits };
  }

  test.each(["its AI", "its stop"])("leaves nothing waiting once %s has closed that part", async (who) => {
    const { acted, gold, on, terminal, look, watches, note } = await inPart();
    if (who === "its AI") expect((await acted(gold, { do: "close", ...on })).status).toBe("done");
    else terminal.close(on.ticket, undefined, "SL");
    // Cancelling the rest is the desk's own work: the entry is over once the filled part has
    // closed, and a later fill would open a position that nobody had decided on.
    expect(await look()).toEqual([0, 0, 0]);
    expect(watches.tickets.settled(gold.id, 1)[0].outcome).toMatchObject({ lot: 0.04 });
    expect(note()).toBe(
      `Buy Stop 0,10 lot XAUUSD terisi 0,04 lot di 2.005,00. Sisa order ${on.ticket} yang belum terisi dibatalkan aplikasi: Bagian yang sudah terisi telah ditutup.`,
    );
  });

  test("keeps the stop that its AI has moved once the rest fills, and its AI may move it on", async () => {
    const { acted, gold, on, terminal, look, waits } = await inPart();
    expect((await acted(gold, { do: "move_sl", sl: 1995, ...on })).status).toBe("done");
    expect(await look()).toEqual([1, 1, 1]);
    terminal.setPrice("XAUUSD", 2006);
    // 2006 is past the entry of 2005, so the rest fills. It joins the same position, which now has
    // 0.1 lot and still the AI's stop of 1995.
    expect([await look(), waits()]).toEqual([[1, 0, 1], false]);
    const position = terminal.account.positions.get(on.ticket)!;
    expect([position.volume, position.sl]).toEqual([0.1, 1995]);
    expect((await acted(gold, { do: "move_sl", sl: 1996, ...on })).status).toBe("done");
  });

  test.each(["its AI", "its user", "the void level"])("keeps that part when %s ends the rest", async (who) => {
    const { acted, gold, on, terminal, look, note, call, watches } = await inPart();
    if (who === "its AI") expect((await acted(gold, { do: "cancel_order", ...on })).status).toBe("done");
    else if (who === "the void level") terminal.setPrice("XAUUSD", 1996);
    else {
      const { confirm_token } = await call("preview_cancel_order", { ticket: on.ticket });
      await call("confirm_trade", { confirm_token });
    }
    // Checked before any look: ending the rest must not settle the ticket, as 0.04 lot is still
    // open.
    expect(watches.tickets.openOf(gold.id)).toHaveLength(1);
    expect(await look()).toEqual([1, 0, 1]);
    // A further look with nothing left to wait for must not overwrite what the note says about the
    // filled part.
    await look();
    expect(note()).toContain("terisi 0,04 lot di 2.005,00.");
  });
});

test("an order whose void level was met for a moment is cancelled, also in the minute in which it was placed", async () => {
  const { terminal, desk, tickUntil } = await entered({ ...GOLD_LIMIT, void_beyond: 1997 });
  const orders = () => terminal.account.orders.size;
  await desk.tick();
  expect(orders()).toBe(1);
  terminal.setPrice("XAUUSD", 1996, 0);
  // The price stays past the level for 300 ms while no look is made, then returns. The looks
  // afterwards see only 2000 and must still learn of the dip.
  await new Promise((done) => setTimeout(done, 300));
  terminal.setPrice("XAUUSD", 2000, 0);
  await tickUntil(() => orders() === 0);
});

test("an order whose setup is void in simulation stays, its user hears of it once, and LIVE cancels it", async () => {
  const { rt, terminal, kinds, watches, id, desk, tickUntil } = await entered({ ...GOLD_LIMIT, void_beyond: 1997 });
  rt.setDryRun(true);
  terminal.setPrice("XAUUSD", 1996);
  // Simulation may not touch the order, so the user is told instead, and only once however many
  // looks follow.
  await tickUntil(() => kinds().includes("not_cancelled"));
  await desk.tick();
  expect(kinds().filter((kind) => kind === "not_cancelled")).toHaveLength(1);
  expect(watches.findings.get(id)?.status_note).toContain("batas batal (1997)");
  expect(terminal.account.orders.size).toBe(1);
  // Going back to 2000 doesn't revive the setup. That it became void is remembered, so the order
  // is cancelled as soon as orders are real again.
  terminal.setPrice("XAUUSD", 2000);
  rt.setDryRun(false);
  await tickUntil(() => terminal.account.orders.size === 0);
});

test("a void order that the closed market keeps is told once, tried on rarely, and cancelled once it opens", async () => {
  const core = await entered({ ...GOLD_LIMIT, void_beyond: 1997 });
  const { terminal, kinds, watches, id, desk, clock, tickUntil, acted, gold, on } = core;
  const refuse = "order rejected by the broker: retcode 10018 Market closed";
  const mend = terminal.fault("trade", { refuse, match: isReal });
  // Counts the real orders sent, less the one that placed the entry, which leaves the attempts to
  // cancel.
  const tries = () => terminal.commands("trade").filter(({ params }) => isReal(params)).length - 1;
  terminal.setPrice("XAUUSD", 1997);
  await tickUntil(() => kinds().includes("not_cancelled"));
  // 40 looks of 15 seconds span 10 minutes. Only 5 attempts may come of them, so attempts are
  // spaced out rather than made at each look, and the user hears of it once.
  for (let i = 0; i < 40; i++) {
    clock.ahead += 15_000;
    await desk.tick();
  }
  expect([kinds().filter((kind) => kind === "not_cancelled").length, tries()]).toEqual([1, 5]);
  expect(watches.findings.get(id)?.status_note).toMatch(/belum bisa dibatalkan.*pasar sedang tutup/);
  const { status_note } = await acted(gold, { do: "cancel_order", ...on });
  expect(status_note).toMatch(/tidak dijalankan: Order ditolak broker/);
  mend();
  terminal.setPrice("XAUUSD", 2001);
  await tickUntil(() => terminal.account.orders.size === 0);
  expect(kinds().at(-1)).toBe("cancelled");
});

// Both refusals leave the order in the terminal's list. Only a closed market is worth telling the
// user; "not found" means that the order is gone already and the list will follow.
test.each([
  ["kept by a closed market", "order rejected by the broker: retcode 10018 Market closed"],
  ["gone before its cancel", "pending order not found: 934500001"],
])("an order past its time, %s, is told as never filled once the broker has removed it", async (_, refuse) => {
  const { terminal, watches, id, desk, clock, tickUntil, booked, kinds, withoutEnd } = await entered(GOLD_LIMIT);
  await withoutEnd();
  await desk.tick();
  terminal.fault("trade", { refuse, match: isReal });
  clock.ahead = 3_600_000;
  await desk.tick();
  const isGone = refuse.includes("not found");
  expect([kinds().includes("not_cancelled"), terminal.account.orders.size]).toEqual([!isGone, 1]);
  // Stands for the broker removing the order itself, which is what settles the ticket here.
  terminal.account.orders.clear();
  await tickUntil(() => booked().closed_at);
  expect(watches.findings.get(id)?.status_note).toMatch(/^Masa berlaku order \d+ sudah habis\. Tidak ada yang terbuka/);
  // First the note says only that nothing is open from the order. After another minute without a
  // deal it may say that the order was never filled.
  clock.ahead += 60_000;
  await desk.tick();
  expect(watches.findings.get(id)?.status_note).toMatch(
    /^Masa berlaku order \d+ sudah habis\. .* tidak pernah terisi\.$/,
  );
});

test("a waiting order that the broker shows again is told as waiting again", async () => {
  const { terminal, watches, id, desk, tickUntil, booked, rt } = await entered(GOLD_LIMIT);
  await desk.tick();
  const note = () => watches.findings.get(id)?.status_note;
  const placed = note();
  const mend = terminal.fault("orders", { answer: [] });
  // The empty list must have reached the program before the looks start, or they would still see
  // the order.
  await vi.waitUntil(async () => (await rt.resolve().broker.getPendingOrders()).length === 0);
  await tickUntil(() => booked().closed_at);
  expect(note()).toMatch(/tidak lagi ada di broker\. Tidak ada yang terbuka darinya\.$/);
  mend();
  await tickUntil(() => booked().closed_at === null);
  // The ticket opens again and gets back its earlier note word for word, so no trace of the false
  // end remains.
  expect(note()).toBe(placed);
});

test("one empty list closes no ticket, and one that the broker shows again is open again", async () => {
  const { terminal, desk, booked, tickUntil, clock, rt } = await entered();
  const mend = terminal.fault("positions", { answer: [] });
  await vi.waitUntil(async () => (await rt.resolve().broker.getPositions()).length === 0);
  await desk.tick();
  // A single empty list may be a hiccup of the terminal, so the first look that reads it must not
  // close the ticket.
  expect(booked().closed_at).toBeNull();
  await desk.tick();
  clock.ahead = 120_000;
  await desk.tick();
  // Two minutes later the ticket counts as closed, but the history has no closing deal, so no
  // result is made up and the outcome stays null.
  expect(booked()).toMatchObject({ closed_at: expect.any(String), outcome: null });
  mend();
  await tickUntil(() => booked().closed_at === null);
});
