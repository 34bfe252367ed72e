/*
 * Runs the core against a simulated terminal and checks what becomes of stops, grid targets and
 * alerts that its expert no longer holds. Two sides are compared throughout: `audit.rules`, what
 * the program remembers for an account, and the maps `autos`, `baskets` and `alerts` of
 * `terminal.expert`, what is really in force. A test makes them differ by writing to one side
 * directly, then has the terminal connect again, which is when the program looks. The result shows
 * as a rule set again, as a warning event or as a call of `onRulesLost`, collected in `told`. That
 * work goes on in the background, so expectations poll, and a step must wait for the state before
 * it.
 */
import { expect, onTestFinished, test } from "vitest";
import type { DealReason } from "../../sim/terminal/account.ts";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { armedAccounts } from "../accounts/armed.ts";
import { asProgram } from "../call/call.ts";
import { type LostRules, setOwedTargets } from "./lost-rules.ts";
import "../../test/owners-call.ts";

// One long story whose steps build on each other: rules are set, dropped by the expert, told as
// lost, and finally found there again. The order matters, as later counts of warnings and of calls
// to the hook include what the earlier steps brought.
test("what an expert was to do by itself and has forgotten is told once, as long as it is needed", async () => {
  const told: LostRules[] = [];
  // The hook only collects, so the length of `told` is the number of times that the user would
  // have been spoken to.
  const core = await startCore({ hooks: { onRulesLost: async (lost) => void told.push(lost) } });
  const port = Number(core.rt.bridge.address.split(":")[1]);
  // The short pause before connecting again lets `terminal.drop()` serve as a quick way to start
  // another look at the expert.
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => core.rt.online().length).toBe(1);
  const open = (symbol: string) => terminal.open({ symbol, side: "BUY", volume: 0.1, own: true }).ticket;
  const [kept, lost, closed, removed] = [open("XAUUSD"), open("EURUSD"), open("GBPUSD"), open("USDJPY")];
  // Goes through preview and confirmation as a user would, so the rule reaches both the expert and
  // the program's memory. A trail of 0 takes the stop away again.
  const setRule = async (ticket: number, trail: number) =>
    core.call("confirm_trade", {
      confirm_token: (await core.call("preview_auto_stop", { ticket, trail })).confirm_token,
    });
  await setRule(kept, 5);
  for (const ticket of [lost, closed]) await setRule(ticket, 0.005);
  await setRule(removed, 0.5);
  // With its stop removed on purpose, this position must not turn up later among those whose stop
  // was forgotten.
  await setRule(removed, 0);
  const { positions } = await core.call("get_positions");
  // A position without a stop gives undefined here, and `toEqual` passes over undefined
  // properties. That is why `removed` needs no entry in the expected object.
  const marks = positions.map(({ ticket, auto_stop }: { ticket: number; auto_stop?: true }) => [ticket, auto_stop]);
  expect(Object.fromEntries(marks)).toEqual({ [kept]: true, [lost]: true, [closed]: true });
  // Nobody forgot this one, though the answer to its removal is lost.
  const unanswered = open("NZDUSD");
  await setRule(unanswered, 0.005);
  // Limited to the request with dry "0", the one that really changes something. The line drops
  // once it is carried out, so the expert has no stop any more while the program got no answer.
  terminal.fault("trade", { drop: "after", match: ({ action, dry }) => action === "auto" && dry === "0" });
  // The confirmation fails for want of an answer, which is intended here. The poll after it waits
  // until the terminal is back, as the alerts that follow need a connection.
  await setRule(unanswered, 0).catch(() => {});
  await expect.poll(() => core.rt.online().length).toBe(1);
  await core.call("set_alert", { kind: "equity_below", value: 4000 });
  await core.call("set_alert", { kind: "price_above", value: 4900, symbol: "XAUUSD" });
  const rules = () => core.rt.audit.rules.of(core.rt.active!);
  const stuck = { sl: 1990, to: 2001 };
  // Written over the rule that is already kept for this position. The extra `stuck` must outlast
  // the looks that follow, which is checked further down where only the needed rules are left.
  core.rt.audit.rules.keep(core.rt.active!, { action: "auto", id: kept, trail: 5, stuck });
  // Another copy of the program has set this one: it is known from the next look on.
  const elsewhere = open("USDCAD");
  const rule = { ticket: elsewhere, symbol: "USDCAD", be_trigger: 0, be_offset: 0, trail: 0.01 };
  // Put into the expert behind the program's back. Only the look after the drop can bring it into
  // `rules`, so the poll below also proves that rules are learned from the expert and not just
  // from own requests.
  terminal.expert.autos.set(elsewhere, rule);
  terminal.drop();
  await expect.poll(rules, { timeout: 10_000 }).toContainEqual(expect.objectContaining({ id: elsewhere }));

  // A grid whose only order still waits: its target must be missed although there is no position
  // yet. The comment ties the order to grid 7.
  const { ticket } = terminal.place({
    symbol: "AUDUSD",
    type: "BUY_LIMIT",
    volume: 0.1,
    price: 0.5,
    comment: "ZUV grid 7",
  });
  const basket = { action: "basket", id: 7, target: 20, tickets: String(ticket) };
  // Recorded as executed, but never put into `expert.baskets`. To the program this looks like a
  // target that was set and then forgotten.
  core.rt.audit.record("executed", { action: "basket", request: basket, account: core.rt.active });

  // An alert that has rung isn't set again.
  await core.call("set_alert", { kind: "price_above", value: 0.9, symbol: "AUDUSD" });
  expect(rules()).toContainEqual(expect.objectContaining({ threshold: 0.9 }));
  // The price passes the threshold of 0.9, so the alert rings and its rule goes. It must be gone
  // before the expert's alerts are cleared below, or it would count as one to set again.
  terminal.setPrice("AUDUSD", 0.91, 10);
  await expect.poll(rules).not.toContainEqual(expect.objectContaining({ threshold: 0.9 }));

  // This position is closed before its stop is deleted, so nothing is left to protect and it is
  // missing from the `stops` expected below. The stop of `kept` isn't touched and isn't told of
  // either.
  terminal.close(closed);
  for (const ticket of [lost, closed, elsewhere]) terminal.expert.autos.delete(ticket);
  terminal.expert.alerts.clear();
  terminal.drop();
  // A single call carries everything that was lost. The alerts aren't in it, because the program
  // can set those again by itself, as the next expectation shows.
  await expect
    .poll(() => told, { timeout: 10_000 })
    .toEqual([
      {
        account: core.rt.active,
        stops: [
          { ticket: lost, symbol: "EURUSD" },
          { ticket: elsewhere, symbol: "USDCAD" },
        ],
        grids: [{ grid_id: 7, symbol: "AUDUSD", side: "BUY" }],
        passed: [],
      },
    ]);
  expect([...terminal.expert.alerts.values()]).toMatchObject([
    { kind: "equity_below", threshold: 4000 },
    { kind: "price_above", threshold: 4900, symbol: "XAUUSD" },
  ]);
  // That of a position which is gone is dropped by a later look: a terminal may list too little for a while.
  const needed = () => rules().filter(({ id }) => id !== closed);
  // Two alerts and the stop of `kept` are what remains: a rule that was told as lost is no longer
  // kept, otherwise each later look would tell of it again.
  await expect.poll(needed).toMatchObject([{ action: "alert" }, { action: "alert" }, { id: kept, stuck }]);
  const warnings = () => core.rt.events.recent({ kind: "warning" }).flatMap(({ data }) => data.why);
  const lostNews = [
    { code: "grid_target_lost", facts: { target: 20 } },
    { code: "auto_stop_lost", facts: { tickets: [elsewhere] } },
    { code: "auto_stop_lost", facts: { tickets: [lost] } },
  ];
  // The one call of the hook stands beside three warnings here, one for the grid and one for each
  // of the two stops.
  expect(warnings()).toEqual(lostNews);

  // Another version of the expert still has them stored.
  terminal.expert.autos.set(lost, { ...rule, ticket: lost, symbol: "EURUSD" });
  // Both are put back in the expert directly, not by the program. The next look must notice this
  // and take back the bad news: three warnings so far and two more make the five awaited below.
  terminal.expert.baskets.set(7, { id: 7, target: 20, tickets: [ticket] });
  terminal.drop();
  await expect.poll(() => warnings().length, { timeout: 10_000 }).toBe(5);
  expect(warnings()).toEqual(
    expect.arrayContaining([
      { code: "auto_stop_back", facts: { ticket: lost } },
      { code: "grid_target_back", facts: { target: 20 } },
      ...lostNews,
    ]),
  );
  expect(rules()).toContainEqual(expect.objectContaining({ action: "basket", id: 7 }));
  // Good news comes as warnings only, so the hook has still been called just once.
  expect(told).toHaveLength(1);
  await terminal.stop();
  await core.stop();
}, 30_000);

/** A connected terminal whose grid 7, of two buys, was to be closed at 20 USD. */
async function startGrid(outcome: "executed" | "failed", read?: Promise<void>) {
  // `told` is shared by all cores that this grid goes through, so a restart in `whileClosed`
  // doesn't lose what was told before.
  const told: LostRules[] = [];
  const onRulesLost = async (lost: LostRules) => {
    told.push(lost);
    // Stands for a user who is still reading. Where `read` never settles, the hook never returns,
    // and the program has to go on with its other work meanwhile.
    await read;
  };
  const hooks = { settledMs: 300, waitingOrdersMs: 100, onRulesLost };
  // Replaced by `whileClosed`. `rules` and the cleanup look it up when they run and so follow a
  // restart, whereas the returned `rt` and `call` stay with the first core. After a restart use
  // the `rt` that `whileClosed` gives back.
  let core = await startCore({ hooks });
  const port = Number(core.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  onTestFinished(() => Promise.all([core.stop(), terminal.stop()]).then(() => {}));
  await expect.poll(() => core.rt.online().length).toBe(1);
  const whileClosed = async (run: () => Promise<void>) => {
    const { folder } = core;
    await core.stop();
    await run();
    const cfg = { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } };
    // The same folder brings back what the audit has stored, and the same port lets the terminal
    // find the new core without being told.
    core = await startCore({ folder, cfg, hooks });
    return core.rt;
  };
  // Set before the orders open, and without a spread, so profits are easy to reckon: 0.1 lots gain
  // 10 USD for each dollar of price. Both legs together reach the target of 20 at exactly 2001.
  terminal.setPrice("XAUUSD", 2000, 0);
  const leg = { symbol: "XAUUSD", side: "BUY", volume: 0.1, comment: "ZUV grid 7", own: true } as const;
  const tickets = [terminal.open(leg).ticket, terminal.open(leg).ticket];
  const basket = { action: "basket", id: 7, target: 20, tickets: tickets.join(",") };
  // Stands in for a real confirmation. "executed" means that the target was set, "failed" that it
  // never reached the expert, and the tests below differ mainly in this.
  core.rt.audit.record(outcome, { action: "basket", request: basket, account: core.rt.active });
  const rules = () => core.rt.audit.rules.of(core.rt.active!);
  return { rt: core.rt, call: core.call, terminal, tickets, rules, told, whileClosed };
}

// Each row gives the recorded outcome, whether the terminal was away during the closings or heard,
// the price and reason of each closing, and the expected id, target and profit. In the first row
// the stop loses 30 and the expert's closing gains 30. The profit told is 30, not 0, as only the
// second belongs to the target. The closings by hand gain 10 and 20, which is above the target
// too, but their reason rules it out.
test.each<[string, "executed" | "failed", "away" | "heard", [price: number, reason: DealReason][], number[][]]>([
  [
    "reached after a stop, is told",
    "executed",
    "away",
    [
      [1997, "SL"],
      [2003, "EXPERT"],
    ],
    [[7, 20, 30]],
  ],
  [
    "not reached, but closed by hand",
    "executed",
    "away",
    [
      [2001, "CLIENT"],
      [2002, "CLIENT"],
    ],
    [],
  ],
  [
    "not reached, but closed here",
    "executed",
    "heard",
    [
      [2001, "EXPERT"],
      [2002, "EXPERT"],
    ],
    [],
  ],
  [
    "that never arrived",
    "failed",
    "away",
    [
      [2003, "EXPERT"],
      [2003, "EXPERT"],
    ],
    [],
  ],
])(
  "a grid's target %s",
  async (_, outcome, how, closings, said) => {
    const { rt, terminal, tickets, rules } = await startGrid(outcome);
    // Going away first means that the program learns of the closings only afterwards, from the
    // history.
    if (how === "away") await terminal.offline();
    for (const [i, [price, reason]] of closings.entries()) {
      terminal.setPrice("XAUUSD", price, 0);
      terminal.close(tickets[i], undefined, reason);
    }
    if (how === "heard") {
      // Two openings and two closings. Waiting for all four makes sure that the program has heard
      // of the closings live before the line goes.
      await expect.poll(() => rt.events.recent({ kind: "deal" }).length).toBe(4);
      await terminal.offline();
    }
    await terminal.online();
    // In each row the rule must go, as no position of the grid is left, whether or not a reached
    // target is told.
    await expect.poll(rules, { timeout: 10_000 }).toEqual([]);
    expect(rt.events.recent({ kind: "basket" }).map(({ data }) => [data.id, data.target, data.profit])).toEqual(said);
  },
  30_000,
);

test("the target of a grid that its user has closed isn't missed for what they gave its comment by hand", async () => {
  const { terminal, tickets, rules, told } = await startGrid("executed");
  await terminal.offline();
  // Bears the grid's comment but lacks `own`, unlike the legs from `startGrid`. If the comment
  // alone counted, the grid would seem open still and its target would be reported as lost.
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, comment: "ZUV grid 7" });
  for (const ticket of tickets) terminal.close(ticket);
  await terminal.online();
  await expect.poll(rules, { timeout: 10_000 }).toEqual([]);
  expect(told).toEqual([]);
}, 30_000);

test("what a grid's target brought is told without the part that was closed here just before", async () => {
  const { rt, terminal, tickets } = await startGrid("executed");
  const { guard } = rt.accounts.get(rt.active!)!;
  terminal.setPrice("XAUUSD", 2001, 0);
  // Closes 0.08 of the first leg's 0.1 lots at 2001, a gain of 8 that the target has no part in.
  await guard.confirm((await guard.previewClose(tickets[0], 0.08)).confirm_token);
  // The deal has to be marked as closed here before the terminal goes offline. Otherwise the test
  // might run ahead of the very knowledge it is about.
  await expect.poll(() => rt.events.recent({ kind: "deal" }).some(({ data }) => data.closed_here)).toBe(true);
  await terminal.offline();
  terminal.setPrice("XAUUSD", 2002, 0);
  for (const ticket of tickets) terminal.close(ticket, undefined, "EXPERT");
  await terminal.online();
  const reached = () => rt.events.recent({ kind: "basket" }).map(({ data }) => data.profit);
  // At 2002 the remaining 0.02 lots gain 4 and the second leg gains 20, which makes 24. With the
  // part closed before it would be 32.
  await expect.poll(reached, { timeout: 10_000 }).toEqual([24]);
}, 30_000);

// At 2000.5 the grid stands at 10 USD, below its target, so it can be set late. At 2001 it stands
// at 20, and setting the target would close the grid at once, so the user is asked instead. Take
// profits at 2010 show that the user has chosen another way out, and nothing is said.
test.each([
  ["is set once the line is back", 2000.5, 0, "grid_target_late"],
  ["for more than the first order is set as well", 2000.5, 0, "grid_target_late", true],
  ["isn't where the grid would close at once", 2001, 0, "grid_target_passed"],
  ["isn't where its user has set take profits instead", 2000.5, 2010, undefined],
])(
  "a target that never arrived %s",
  async (_, price, tp, code, hasFirst = false) => {
    const { rt, terminal, tickets, rules, told } = await startGrid("failed");
    const isSet = code === "grid_target_late";
    // The expert knows a target for the first leg only. It must be replaced by one for both
    // tickets, not taken as proof that the target is there.
    if (hasFirst) terminal.expert.baskets.set(7, { id: 7, target: 20, tickets: tickets.slice(0, 1) });
    await terminal.offline();
    terminal.setPrice("XAUUSD", price, 0);
    for (const ticket of tickets) terminal.account.positions.get(ticket)!.tp = tp;
    await terminal.online();
    // The rule stays only where the target was set, and then without its `unset` mark.
    await expect.poll(rules, { timeout: 10_000 }).toEqual(isSet ? [expect.not.objectContaining({ unset: true })] : []);
    const warnings = () => rt.events.recent({ kind: "warning" }).map(({ data }) => data.why);
    await expect.poll(warnings).toMatchObject(code ? [[{ code }]] : []);
    expect([...terminal.expert.baskets.values()]).toEqual(isSet ? [{ id: 7, target: 20, tickets }] : []);
    const passed = [{ grid_id: 7, symbol: "XAUUSD", profit: 20, target: 20 }];
    await expect.poll(() => told).toMatchObject(code === "grid_target_passed" ? [{ grids: [], passed }] : []);
  },
  30_000,
);

// The endings of these names steer the test through `endsWith`, so changing the wording of one
// also changes what it does.
test.each([
  "is set again, unless it was lost otherwise",
  "is set again, also in simulation",
  "is set again, also if the program was closed as it left",
  "is set again, also if the program was closed as it came back",
  "is set again, also if the first look for it fails",
  "is set again, also if it was turned away there",
])(
  "what an expert has dropped while its terminal was on another account %s",
  async (how) => {
    const { terminal, tickets, rules, told, whileClosed, ...grid } = await startGrid("executed");
    let { rt } = grid;
    const account = rt.active!;
    const [stop] = tickets;
    const rule = { ticket: stop, symbol: "XAUUSD", be_trigger: 5, be_offset: 1, trail: 0 };
    const basket = { id: 7, target: 20, tickets };
    terminal.expert.autos.set(stop, rule);
    terminal.expert.baskets.set(7, basket);
    // The rules were put into the expert directly. This look is what makes the program remember
    // both, and without it there would be nothing to set again.
    terminal.drop();
    await expect.poll(rules, { timeout: 10_000 }).toHaveLength(2);
    expect(rules()).toContainEqual(expect.objectContaining({ id: stop, be_trigger: 5 }));
    rt.setDryRun(how.endsWith("simulation"));

    const logIn = async (login: number) => {
      await terminal.offline();
      Object.assign(terminal.options, { login });
      await terminal.online();
    };
    const isTurnedAway = how.endsWith("away there");
    if (isTurnedAway) {
      // Takes account 7 first, so the terminal under test is turned away when it logs in there and
      // the program never has it connected on that account.
      const there = await startTerminal({ port: terminal.options.port, login: 7, token: "second" });
      onTestFinished(() => there.stop());
    }
    // The core is down while the terminal changes its account, so it can't have seen it leave and
    // has to work this out after its start.
    if (how.endsWith("left")) rt = await whileClosed(() => logIn(7));
    else await logIn(7);
    const isThere = () => rt.bridge[isTurnedAway ? "isTurningAway" : "isConnected"]("Zuvara-Demo:7");
    await expect.poll(isThere).toBe(true);
    // Nobody is told that it still does them, but that they stand still.
    const standing_still = { conditional_orders: 0, auto_stops: 1, grid_targets: 1 };
    expect(armedAccounts(rt)).toEqual([expect.objectContaining({ account, standing_still })]);
    // Cleared while on the other account: this is the loss that the program may make good by
    // itself.
    terminal.expert.autos.clear();
    terminal.expert.baskets.clear();
    // Just the first request for the targets is refused, so a later look must succeed without the
    // loss being told meanwhile.
    if (how.endsWith("fails")) terminal.fault("baskets", { refuse: "failed: busy", times: 1 });
    if (how.endsWith("back")) rt = await whileClosed(() => logIn(50_012_345));
    else await logIn(50_012_345);
    const held = () => [...terminal.expert.autos.values(), ...terminal.expert.baskets.values()];
    await expect.poll(held, { timeout: 10_000 }).toEqual([rule, basket]);
    const warnings = () => rt.events.recent({ kind: "warning", account }).flatMap(({ data }) => data.why);
    await expect.poll(warnings).toEqual([
      { code: "grid_target_back", facts: { target: 20 } },
      { code: "auto_stop_back", facts: { ticket: stop } },
    ]);
    expect(told).toEqual([]);

    // Now the stop vanishes without any change of account. The user may have wanted that, so it is
    // told and not set again.
    terminal.expert.autos.clear();
    terminal.drop();
    await expect.poll(() => told, { timeout: 10_000 }).toMatchObject([{ stops: [{ symbol: "XAUUSD" }] }]);
    expect(terminal.expert.autos.size).toBe(0);
  },
  40_000,
);

// Two obstacles are used at once: a refusal for the alerts and switched-off trading for stops and
// targets. Both end later, and the program must then catch up without being asked.
test("what an expert refuses after a change of account is told with the reason, and tried again until it takes it", async () => {
  const { rt, call, terminal, tickets, rules, told } = await startGrid("executed");
  const account = rt.active!;
  const [stop, removed] = tickets;
  for (const ticket of tickets) {
    terminal.expert.autos.set(ticket, { ticket, symbol: "XAUUSD", be_trigger: 5, be_offset: 1, trail: 0 });
  }
  terminal.expert.baskets.set(7, { id: 7, target: 20, tickets });
  terminal.drop();
  await expect.poll(rules, { timeout: 10_000 }).toHaveLength(3);
  const deleted = await call("set_alert", { kind: "equity_below", value: 3000 });
  await call("set_alert", { kind: "equity_below", value: 4000 });

  // Holds until the returned function is called, unlike a fault with `times`.
  const refusal = terminal.fault("alert_set", { refuse: "failed: no price yet" });
  for (const login of [7, 50_012_345]) {
    await terminal.offline();
    Object.assign(terminal.options, { login });
    terminal.expert.autos.clear();
    terminal.expert.baskets.clear();
    terminal.expert.blockedBy = "Algo Trading is switched off in the terminal toolbar";
    await terminal.online();
    await expect.poll(() => rt.bridge.isConnected(`Zuvara-Demo:${login}`)).toBe(true);
    await expect.poll(() => terminal.expert.alerts.size).toBe(0);
  }
  const warnings = () => rt.events.recent({ kind: "warning", account }).flatMap(({ data }) => data.why);
  const why = [expect.objectContaining({ code: "algo_trading_off" })];
  // Three warnings in all: one for the alerts, one for the target and a single one for both stops,
  // which share a reason.
  await expect.poll(warnings, { timeout: 15_000 }).toHaveLength(3);
  expect(warnings()).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ code: "alerts_wait" }),
      { code: "grid_target_waits", facts: { why } },
      { code: "auto_stop_waits", facts: { tickets, why } },
    ]),
  );
  // Its user doesn't want these any more.
  await expect(call("delete_alert", { which: deleted.id })).rejects.toThrow("not found");
  // Notes that this stop is no longer wanted while it still waits to be set. Like the deleted
  // alert at 3000, it must not come back once the expert accepts rules again.
  rt.audit.rules.noteRemoval(account, removed, true);
  refusal();
  terminal.expert.blockedBy = "";
  const { autos, baskets, alerts } = terminal.expert;
  const held = () => [...autos.keys(), ...baskets.keys(), ...[...alerts.values()].map(({ threshold }) => threshold)];
  // Of two stops, one target and two alerts, just what is still wanted arrives: the first stop,
  // grid 7 and the alert at 4000.
  await expect.poll(held, { timeout: 12_000 }).toEqual([stop, 7, 4000]);
  // The three warnings about waiting, and one for each kind that is back.
  await expect.poll(warnings).toHaveLength(6);
  expect(warnings()).toContainEqual(expect.objectContaining({ code: "alerts_back" }));
  expect(told).toEqual([]);
}, 40_000);

test("a grid that passed its target while its terminal was on another account gets it again once it is below", async () => {
  const { rt, terminal, tickets, told } = await startGrid("executed");
  const basket = { id: 7, target: 20, tickets };
  terminal.expert.baskets.set(7, basket);
  const account = rt.active!;
  for (const login of [7, 50_012_345]) {
    await terminal.offline();
    Object.assign(terminal.options, { login });
    terminal.expert.baskets.clear();
    await terminal.online();
    await expect.poll(() => rt.bridge.isConnected(`Zuvara-Demo:${login}`)).toBe(true);
    // Set in the first round while on account 7, so the grid already stands at 30 USD when its
    // terminal returns. Its target of 20 can't be set then without closing it at once.
    terminal.setPrice("XAUUSD", 2001.5, 0);
  }
  const passed = [{ grid_id: 7, symbol: "XAUUSD", profit: 30, target: 20 }];
  await expect.poll(() => told, { timeout: 10_000 }).toEqual([{ account, stops: [], grids: [], passed }]);
  expect(terminal.expert.baskets.size).toBe(0);
  terminal.setPrice("XAUUSD", 2000.5, 0);
  // Starts the look by hand and repeats it within the poll, instead of waiting for the program's
  // own. At 2000.5 the profit is back at 10, so the target can be set.
  const known = rt.accounts.get(account)!;
  const look = () => asProgram(() => setOwedTargets(rt, known), known);
  await expect.poll(() => look().then(() => [...terminal.expert.baskets.values()])).toEqual([basket]);
  expect(rt.audit.rules.gone(account)).toEqual([]);
}, 30_000);

test("while its user reads of one target that is lost, another that never arrived is set, and that one stays so", async () => {
  // The promise never settles, so the news about grid 7 stays unread to the end of the test.
  const { rt, terminal, told } = await startGrid("executed", new Promise(() => {}));
  terminal.drop();
  await expect.poll(() => told, { timeout: 10_000 }).toMatchObject([{ grids: [{ grid_id: 7 }] }]);

  const later = { symbol: "XAUUSD", side: "BUY", volume: 0.1, comment: "ZUV grid 8", own: true } as const;
  const tickets = [terminal.open(later).ticket];
  const basket = { action: "basket", id: 8, target: 20, tickets: "" };
  rt.audit.record("failed", { action: "basket", request: basket, account: rt.active });
  terminal.drop();
  const baskets = () => [...terminal.expert.baskets.values()];
  // Grid 8 is set although the hook hasn't returned. Grid 7 must not be among these, as its user
  // hasn't decided yet.
  await expect.poll(baskets, { timeout: 10_000 }).toEqual([{ id: 8, target: 20, tickets }]);
  expect(told).toHaveLength(1);
}, 30_000);

test("two terminals that swap their accounts end with each one's rules and alerts once, where it is now", async () => {
  const core = await startCore({ hooks: { settledMs: 300 } });
  onTestFinished(() => core.stop());
  const logins = [71, 72];
  const terminals = [await core.terminal({ login: 71 }), await core.terminal({ login: 72 })];
  // Trail and alert threshold both equal the login they were set for, so a number shows whose rule
  // it is, and a double entry would show that one was set twice.
  const kept = () =>
    terminals.map(({ expert: { autos, alerts } }) => [
      ...[...autos.values()].map(({ trail }) => trail),
      ...[...alerts.values()].map(({ threshold }) => threshold),
    ]);
  for (const [i, terminal] of terminals.entries()) {
    const account = `Zuvara-Demo:${logins[i]}`;
    // One broker gives no ticket twice.
    for (let n = 0; n < i; n++) terminal.account.ticket();
    const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
    const { confirm_token } = await core.call("preview_auto_stop", { ticket, trail: logins[i], account });
    await core.call("confirm_trade", { confirm_token });
    await core.call("set_alert", { kind: "equity_below", value: logins[i], account });
  }
  expect(kept()).toEqual([
    [71, 71],
    [72, 72],
  ]);

  await Promise.all(terminals.map((terminal) => terminal.offline()));
  // Copied before the loop, because clearing the first terminal's positions would otherwise leave
  // nothing to hand to the second.
  const held = terminals.map(({ account }) => [...account.positions]);
  for (const [i, { account, expert, options }] of terminals.entries()) {
    account.positions.clear();
    for (const [ticket, position] of held[1 - i]) account.positions.set(ticket, position);
    // Only the stops are cleared. The alert of the old account is still in the expert and has to
    // be gone once the terminal is on the new one.
    expert.autos.clear();
    Object.assign(options, { login: logins[1 - i] });
  }
  // One at a time: the first must get the other account's rules while the second terminal is still
  // offline, and keep them unchanged after that one returns.
  await terminals[0].online();
  await expect.poll(() => kept()[0], { timeout: 10_000 }).toEqual([72, 72]);
  await terminals[1].online();
  await expect.poll(() => kept()[1], { timeout: 10_000 }).toEqual([71, 71]);
  expect(kept()[0]).toEqual([72, 72]);
}, 30_000);

test("an automatic stop outlasts another terminal that lists its positions late, and is told as missing there", async () => {
  const told: LostRules[] = [];
  const onRulesLost = async (lost: LostRules) => void told.push(lost);
  const core = await startCore({ hooks: { settledMs: 100, waitingOrdersMs: 200, onRulesLost } });
  onTestFinished(() => core.stop());
  const first = await core.terminal({ login: 71 });
  const { ticket } = first.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  const { confirm_token } = await core.call("preview_auto_stop", { ticket, trail: 5 });
  await core.call("confirm_trade", { confirm_token });
  const held = [...first.account.positions];
  await first.offline();

  // Same account, but its own token and an empty list of positions. The rule must become idle and
  // not be dropped, since missing from one list doesn't prove a position closed.
  const second = await core.terminal({ login: 71, token: "second" });
  const isIdle = () => core.rt.audit.rules.of(core.rt.active!).some((rule) => rule.id === ticket && "idle" in rule);
  await expect.poll(isIdle, { timeout: 10_000 }).toBe(true);
  for (const [each, position] of held) second.account.positions.set(each, position);
  // Once the position is listed, its stop is found missing in this terminal. `elsewhere` tells
  // this apart from a stop that nobody has any more.
  await expect.poll(() => told, { timeout: 10_000 }).toMatchObject([{ stops: [{ ticket, elsewhere: true }] }]);
  const warnings = () =>
    core.rt.events.recent({ account: core.rt.active, kind: "warning" }).flatMap(({ data }) => data.why);
  // The first may still run, and then goes on moving that stop.
  expect(warnings()).toEqual([{ code: "auto_stop_with_another", facts: { tickets: [ticket] } }]);

  await second.offline();
  // The first terminal's expert was never cleared, so its stop is simply found again. The last
  // line checks that it holds that one and no other.
  await first.online();
  const back = { code: "auto_stop_back", facts: { ticket } };
  await expect.poll(warnings, { timeout: 10_000 }).toContainEqual(back);
  expect([...first.expert.autos.keys()]).toEqual([ticket]);
}, 30_000);
