/*
 * Runs simulated terminals against a started core and checks whose alerts an expert keeps when its
 * login changes. The expert holds the alerts across logins and the core notes whose each one is,
 * so the tests compare the expert's own map, the core's notes and the events told. To change
 * account, a terminal goes offline, gets another `login` and comes online; the checks then poll,
 * since the core sorts the alerts only after connecting. The last two tests also restart the core
 * on the same folder and port, for what rings while it is closed.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { alertsDeletedOut, alertsOut } from "./own-alerts.ts";
import "../../test/owners-call.ts";

const [PROP, OTHER] = ["Zuvara-Demo:50012345", "Zuvara-Demo:7"];

test("an account's alerts leave the expert while its terminal is on another account, and are back with their own", async () => {
  const core = await startCore({ hooks: { settledMs: 100, lostMs: 50 } });
  onTestFinished(() => core.stop());
  const terminal = await core.terminal({ reconnectEvery: 20, anyAccount: true });
  const levels = () => [...terminal.expert.alerts.values()].map(({ threshold, state }) => `${threshold} ${state}`);
  // Newest first: once 2010 and then 1950 are told, this gives [1950, 2010].
  const told = (account: string) => core.rt.events.recent({ kind: "alert", account }).map(({ data }) => data.threshold);
  // Equity changes while offline, so the step judges the alerts by the new account's figure before
  // the core hears of the login. Going from 5000 back to 10000 deposits 5000.
  const logIn = async (login: number, account: string, equity: number) => {
    await terminal.offline();
    Object.assign(terminal.options, { login });
    terminal.deposit(equity - terminal.account.info().equity);
    terminal.step();
    await terminal.online();
    await expect.poll(() => core.rt.bridge.isConnected(account)).toBe(true);
  };

  terminal.setPrice("XAUUSD", 2000, 0);
  const set = (kind: string, value: number) =>
    core.call("set_alert", { kind, value, ...(kind.startsWith("price") && { symbol: "XAUUSD" }) });
  await set("price_above", 2010);
  await set("equity_below", 9000);
  await set("price_above", 2100);
  await set("price_below", 1950);
  terminal.setPrice("XAUUSD", 2020, 0);
  await expect.poll(() => told(PROP)).toEqual([2010]);
  // Another copy of the program has set this one, for whichever account.
  terminal.expert.addAlert("equity_below", "", 10);

  // One has rung before the expert greets, and one does before it has told which it keeps.
  terminal.fault("alerts", { delay: 300, times: 1 });
  await logIn(7, OTHER, 5000);
  terminal.setPrice("XAUUSD", 2110, 0);
  terminal.setPrice("XAUUSD", 2020, 0);
  await expect.poll(levels).toEqual(["10 active"]);
  const out = () => [PROP, OTHER].map((account) => alertsOut(core.rt, account).map(({ threshold }) => threshold));
  expect(out()).toEqual([[9000, 2100, 1950], []]);
  await set("equity_below", 4000);
  // Nobody watches this one meanwhile, and the candles tell that it was reached.
  terminal.setPrice("XAUUSD", 1940, 0);
  // reachedUnwatched counts candles that begin after the alert strayed, so the price has to stay
  // at 1940 for a while. The short jump to 2110 above doesn't count for 2100.
  await sleep(2100);
  terminal.setPrice("XAUUSD", 2020, 0);

  await logIn(50_012_345, PROP, 10_000);
  // What its user sets before the others are back doesn't make them forgotten.
  await set("price_above", 2200);
  // 1950 was reached meanwhile, so it is told and not set again. 2100 and 9000 come back active
  // although both had rung on the other account, whose own 4000 has been taken out.
  await expect.poll(levels, { timeout: 10_000 }).toEqual(["10 active", "2200 active", "9000 active", "2100 active"]);
  expect([told(PROP), told(OTHER)]).toEqual([[1950, 2010], []]);
  expect(out()).toEqual([[], [4000]]);
  // This leaves 8000, below 9000 but far above 10, so the alert that was given back is shown to
  // ring, not just to be listed.
  terminal.deposit(-2000);
  await expect.poll(() => told(PROP)).toEqual([9000, 1950, 2010]);
}, 30_000);

test.each([
  ["taking the others out takes long", "alert_del", 600],
  ["a list of them comes late", "alerts", 600],
  ["the number of one that is set again comes too late", "alert_set", 5000],
])(
  "two terminals that change accounts twice keep each account's alerts apart, also where %s",
  async (_, command, delay) => {
    const core = await startCore({ hooks: { settledMs: 100, lostMs: 50 } });
    onTestFinished(() => core.stop());
    const both = [
      await core.terminal({ login: 1, reconnectEvery: 20 }),
      await core.terminal({ login: 2, reconnectEvery: 20 }),
    ];
    // The threshold carries its account, 9001 for 1 and 9002 for 2, so a mix-up shows in `kept`.
    for (const account of ["1", "2"]) {
      await core.call("set_alert", { kind: "equity_below", value: 9000 + Number(account), account });
    }
    const kept = () =>
      both.map(({ options, expert }) => [options.login, ...[...expert.alerts.values()].map((one) => one.threshold)]);
    // Both go offline before either login changes, so no account is on two terminals at once. 3 -
    // login turns 1 into 2 and 2 into 1.
    const swap = async () => {
      await Promise.all(both.map((terminal) => terminal.offline()));
      for (const { options } of both) options.login = 3 - options.login;
      await Promise.all(both.map((terminal) => terminal.online()));
    };

    for (const terminal of both) terminal.fault(command, { delay, times: 1 });
    await swap();
    await expect.poll(kept, { timeout: 5000 }).toEqual([
      [2, 9002],
      [1, 9001],
    ]);
    // For the first two cases the late answer arrives before the next swap. The 5000 ms of
    // alert_set aren't waited out: the second swap can come while the alert's number is unknown,
    // and the id 0 that noteSetting has noted must tell whose it is.
    if (command !== "alert_set") await sleep(delay);
    await swap();
    await expect.poll(kept, { timeout: 5000 }).toEqual([
      [1, 9001],
      [2, 9002],
    ]);
  },
  30_000,
);

test("an alert that the expert has refused to delete, or set without an answer, is still given back to it", async () => {
  const bridge = { host: "127.0.0.1", port: 0, requestTimeoutMs: 1000 };
  const core = await startCore({ cfg: { bridge }, hooks: { settledMs: 100, lostMs: 50 } });
  onTestFinished(() => core.stop());
  const terminal = await core.terminal({ reconnectEvery: 20 });
  const { id: which } = await core.call("set_alert", { kind: "equity_below", value: 9000 });
  terminal.fault("alert_del", { refuse: "failed: busy", times: 1 });
  await expect(core.call("delete_alert", { which })).rejects.toThrow("busy");
  terminal.fault("alert_set", { silent: true, times: 1 });
  await expect(core.call("set_alert", { kind: "equity_below", value: 8000 })).rejects.toThrow();
  await expect.poll(() => core.rt.audit.rules.of(PROP)).toHaveLength(2);
  const { alerts } = terminal.expert;
  // Emptied in place, so whatever `levels` finds after the reconnect was set again from the core's
  // two notes.
  alerts.clear();
  terminal.drop();
  const levels = () => [...alerts.values()].map(({ threshold }) => threshold);
  await expect.poll(levels, { timeout: 10_000 }).toEqual([9000, 8000]);
});

test("an alert that no expert has is deleted for good, and put back; one that an expert still has stays", async () => {
  const core = await startCore({ hooks: { settledMs: 100, lostMs: 50 } });
  onTestFinished(() => core.stop());
  const terminal = await core.terminal({ reconnectEvery: 20 });
  const ids: unknown[] = [];
  for (const value of [9000, 8000, 7000]) ids.push((await core.call("set_alert", { kind: "equity_below", value })).id);
  const remove = (which: unknown) => core.call("delete_alert", { which, account: PROP });
  await terminal.offline();
  await expect.poll(() => core.rt.bridge.isConnected(PROP)).toBe(false);
  // The terminal is merely offline, so no rule is marked `out` and deleteOut finds none. The note
  // has to stay, since the expert still has the alert.
  await expect(remove(ids[0])).rejects.toThrow("not connected");
  expect(core.rt.audit.rules.of(PROP)).toHaveLength(3);

  const logIn = async (login: number) => {
    Object.assign(terminal.options, { login });
    await terminal.online();
  };
  await logIn(7);
  await expect.poll(() => alertsOut(core.rt, PROP)).toHaveLength(3);
  await remove(ids[1]);
  await remove(ids[2]);
  // Alike in kind, threshold and symbol to one just deleted, so putOutBack restores that note. Of
  // the two deleted, 8000 stays in alertsDeletedOut and doesn't return.
  await core.call("set_alert", { kind: "equity_below", value: 7000, account: PROP });
  expect(alertsDeletedOut(core.rt, PROP)).toEqual([ids[1]]);
  await terminal.offline();
  await logIn(50_012_345);
  const levels = () => [...terminal.expert.alerts.values()].map(({ threshold }) => threshold);
  await expect.poll(levels, { timeout: 10_000 }).toEqual([9000, 7000]);
  expect(alertsDeletedOut(core.rt, PROP)).toEqual([]);
});

test("an alert on a price that has rung while the program was closed isn't set again after a change of account", async () => {
  let core = await startCore({ hooks: { settledMs: 100, lostMs: 50 } });
  const port = Number(core.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20, anyAccount: true });
  // `core` is read when the test ends, so this stops the one started later.
  onTestFinished(() => Promise.all([core.stop(), terminal.stop()]).then(() => {}));
  await expect.poll(() => core.rt.active).toBe(PROP);
  terminal.setPrice("XAUUSD", 2000, 0);
  for (const value of [2010, 2100]) await core.call("set_alert", { kind: "price_above", value, symbol: "XAUUSD" });
  await core.call("set_alert", { kind: "equity_below", value: 9000 });

  const { folder } = core;
  await core.stop();
  terminal.setPrice("XAUUSD", 2020, 0);
  terminal.deposit(-5000);
  terminal.step();
  const { alerts } = terminal.expert;
  // rangUnheard wants a ringing from before the core's start. The restart follows within moments,
  // so the times are moved back by 60 seconds.
  for (const alert of alerts.values()) alert.changed -= 60;
  await terminal.offline();
  Object.assign(terminal.options, { login: 7 });
  core = await startCore({
    folder,
    cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
    hooks: { settledMs: 100 },
  });
  await terminal.online();
  await expect.poll(() => alerts.size).toBe(0);

  await terminal.offline();
  Object.assign(terminal.options, { login: 50_012_345 });
  await terminal.online();
  // Nobody knows for whose equity the other has rung.
  await expect
    .poll(() => [...alerts.values()].map(({ threshold }) => threshold), { timeout: 10_000 })
    .toEqual([2100, 9000]);
  // The equity is still down by 5000, so 9000 may ring too once it is set again; hence no check of
  // the whole list.
  expect(core.rt.events.recent({ kind: "alert", account: PROP }).map(({ data }) => data.threshold)).toContain(2010);
}, 30_000);

test.each([
  ["isn't used up by another account", false, "9000 active", []],
  ["is set again where an older expert has let another account use it up", true, "9000 active", []],
  ["is told where the account itself was down there", "own", "9000 fired", [9000]],
])(
  "an alert on the equity, while the program is closed, %s",
  async (_, rings, left, told) => {
    let core = await startCore({ hooks: { settledMs: 100, lostMs: 50 } });
    const port = Number(core.rt.bridge.address.split(":")[1]);
    const start = Date.now();
    let later = 0;
    const clock = () => start + later;
    const terminal = await startTerminal({
      port,
      reconnectEvery: 20,
      quoteEvery: 0,
      clock,
      anyAccount: rings === true,
    });
    onTestFinished(() => Promise.all([core.stop(), terminal.stop()]).then(() => {}));
    await expect.poll(() => core.rt.active).toBe(PROP);
    await core.call("set_alert", { kind: "equity_below", value: 9000 });
    const { folder } = core;
    await core.stop();
    await terminal.offline();

    const { account, options, expert } = terminal;
    // The other login's loss is made on the same simulated account. Its deals are put back below,
    // or the history would show this account down too, and the alert could pass for rightly rung.
    const [deals, { login }] = [[...account.deals], options];
    later += 3_600_000;
    if (rings !== "own") Object.assign(options, { login: 7 });
    terminal.deposit(-5000);
    terminal.step();
    later += 3_600_000;
    if (rings === "own") terminal.deposit(5000);
    else {
      Object.assign(options, { login });
      Object.assign(account, { balance: 10_000 });
      account.deals.splice(0, account.deals.length, ...deals);
    }
    core = await startCore({
      folder,
      cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
      hooks: { settledMs: 100 },
    });
    const looks = () => terminal.commands("alerts").length;
    const before = looks();
    await terminal.online();
    // An active alert and no events are also what a core that has done nothing yet would show, so
    // at least three more requests for the list are awaited first.
    await expect.poll(looks).toBeGreaterThan(before + 2);
    await expect.poll(() => [...expert.alerts.values()].map((one) => `${one.threshold} ${one.state}`)).toEqual([left]);
    const events = core.rt.events.recent({ kind: "alert", account: PROP });
    expect(events.map(({ data }) => data.threshold)).toEqual(told);
  },
  30_000,
);
