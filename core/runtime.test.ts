/*
 * Runs the core against simulated terminals and checks what outlasts a lost connection, a restart
 * or a failed write: accounts, deals, alerts, drawing numbers and the AI pause. Each test calls
 * `start`, which fills the shared `core` and `lines`, and most then attach terminals with
 * `core.terminal`. A test that restarts stops the core first and hands its `folder` on, so that
 * the next run finds the same data. What arrives over the bridge comes later than the call that
 * caused it, so it is polled for.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { type CoreOptions, startCore } from "../test/core-runtime.ts";
import { recordEquity, recoverAlerts } from "./accounts/recording.ts";
import { begin, callerNamed } from "./call/call.ts";
import { createRuntime } from "./create-runtime.ts";

/**
 * The key of the terminal that is attached without options: server and login, joined by a colon.
 * With `login: 2` it is "Zuvara-Demo:2".
 */
const DEMO = "Zuvara-Demo:50012345";

let core: Awaited<ReturnType<typeof startCore>>;
let lines: string[];
/**
 * `lines` is emptied before the core starts, so messages of the start itself are caught, and after
 * a restart `lines[0]` is the first of the new run. The caller's hooks are spread last and may
 * replace `log`.
 */
async function start(options: CoreOptions = {}) {
  lines = [];
  const log = (...words: string[]) => void lines.push(words.join(" "));
  core = await startCore({ ...options, hooks: { log, ...options.hooks } });
}
// Stops the core that was started last; an earlier one of the same test has to be stopped before
// `start` overwrites the variable.
afterEach(() => core.stop());

test("before any account is known, tools say what is missing; the first one gets what was written until then", async () => {
  await start();
  await expect(core.call("get_positions")).rejects.toThrow(/^MT5 bridge is not connected\. Make sure/);
  await expect(core.call("get_positions", { account: "all" })).rejects.toThrow(/^MT5 bridge is not connected\. /);
  expect(await core.call("bridge_status")).toMatchObject({ ready: false, active_account: null, accounts: [] });
  // There is no account yet to file this under. The first one that connects takes it over, which
  // the journal and the log line below confirm.
  await core.call("add_journal_note", { note: "before the first account" });

  await core.terminal({ historyDays: 3 });
  expect(core.rt.active).toBe(DEMO);
  expect(await core.call("get_journal")).toMatchObject([{ account: DEMO }]);
  expect(lines).toContain(`1 journal row(s) from before multi-account now belong to ${DEMO}`);
  await expect.poll(() => lines.some((line) => /^recovered \d+ deal\(s\) from history/.test(line))).toBe(true);
  expect(core.rt.events.recent({ account: DEMO })[0]).toMatchObject({ kind: "deal", source: "history" });
});

test("an account's last figures stand in while its terminal is away, until it is forgotten", async () => {
  // Puts off the look at what happened meanwhile by some eleven days, so that it can't come in
  // between here.
  await start({ hooks: { settledMs: 1e9 } });
  const terminal = await core.terminal();
  await recordEquity(core.rt, DEMO);
  expect(core.rt.equityLog.list(0, DEMO)).toMatchObject([{ balance: 10_000, positions: 0, margin_level: null }]);
  expect(() => core.rt.forget(DEMO)).toThrow(`account ${DEMO} is connected; detach its EA first`);

  // What it has opened since counts, too.
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  await expect.poll(() => core.rt.book.get(DEMO)?.last?.positions).toBe(1);
  // The risk report tells how often the equity is recorded.
  expect(core.rt.equityLog.list(0, DEMO)).toMatchObject([{ positions: 0 }]);
  terminal.offline();
  await expect.poll(() => core.rt.bridge.isConnected(DEMO)).toBe(false);
  const { accounts } = await core.call("list_accounts");
  // The one open position is newer than the row in the equity log, which still says 0.
  expect(accounts).toMatchObject([{ online: false, balance: 10_000, open_positions: 1, as_of: expect.any(String) }]);
  await expect(core.call("get_positions")).rejects.toThrow(`MT5 bridge is not connected for account ${DEMO}.`);
  // The elements are evaluated in order: the first call removes the account, the second finds none
  // to remove, and then no account is active.
  expect([core.rt.forget(DEMO), core.rt.forget(DEMO), core.rt.active]).toEqual([true, false, undefined]);
  expect((await core.call("list_accounts")).accounts).toEqual([]);
});

test("deals that were made while a terminal had no line to its broker are recovered when it is back", async () => {
  await start();
  const terminal = await core.terminal();
  const heard = (isUp: boolean) => expect.poll(() => core.rt.bridge.brokerUp(DEMO)).toBe(isUp);
  terminal.brokerUp(false);
  await heard(false);
  // The terminal is still attached, but without its line to the broker no equity row is added. The
  // one expected at the end comes after the line's return.
  await recordEquity(core.rt, DEMO);
  expect(core.rt.equityLog.count(DEMO)).toBe(0);
  // Keeps the terminal from pushing the deal, so that it can become known only from the history,
  // as `source` shows below.
  terminal.event = () => {};
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });

  // Only `setTimeout` is faked, and before the line returns, so that the wait which follows the
  // return runs on the fake clock. Time may be advanced only once the core has heard of the
  // return, or there might be no timer yet to move.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  terminal.brokerUp(true);
  await heard(true);
  vi.advanceTimersByTime(3000);
  vi.useRealTimers();
  await expect.poll(() => core.rt.events.recent({ account: DEMO })).toMatchObject([{ source: "history" }]);
  await expect.poll(() => core.rt.equityLog.count(DEMO)).toBe(1);
});

test.each([
  ["", 0],
  [", also in the night when the broker's clock goes back", 3_600_000],
])("an alert that fired while the line was cut is told once it is back, and only once%s", async (_, goesBack) => {
  await start();
  let back = 0;
  // In the second case the terminal's clock falls back an hour while it is offline, so the alert
  // at 2020 fires at an earlier time by that clock than the one at 2010 before it.
  const terminal = await core.terminal({ reconnectEvery: 20, clock: () => Date.now() - back });
  // Last year's of the same number: it is not what is missed now.
  core.rt.events.addPushed({ event: "alert", time: 1, id: 2, threshold: 2020 }, DEMO);
  // The event planted above has the time 1, so this start at 2 leaves it out of the count.
  const alerts = { kind: "alert", account: DEMO, sinceUnix: 2 };
  const fired = () => core.rt.events.recent(alerts).map(({ data }) => data.threshold);
  terminal.setPrice("XAUUSD", 2000);
  for (const value of [2010, 2020]) await core.call("set_alert", { kind: "price_above", symbol: "XAUUSD", value });
  terminal.setPrice("XAUUSD", 2010);
  await expect.poll(fired).toEqual([2010]);
  // The price of 2020 fires the second alert unheard. The round at 2030 has no new alert to fire:
  // it repeats the return, and an alert told twice would make three.
  for (const price of [2020, 2030]) {
    await terminal.offline();
    await expect.poll(() => core.rt.bridge.isConnected(DEMO)).toBe(false);
    back = goesBack;
    terminal.setPrice("XAUUSD", price);
    // Counted before the return, so that a higher number proves the terminal was asked again. In
    // the second round the length of 2 would otherwise hold before any recovery had run.
    const asked = terminal.commands("alerts").length;
    await terminal.online();
    await expect.poll(() => terminal.commands("alerts").length).toBeGreaterThan(asked);
    await expect.poll(() => fired().length).toBe(2);
  }
  const values = core.rt.events.recent(alerts).map(({ data }) => [data.threshold, data.value]);
  // The alert that was heard live carries the price that it fired at; the recovered one has no
  // value.
  expect(values.sort()).toEqual([
    [2010, 2010],
    [2020, undefined],
  ]);
});

test("what happened at a terminal during weeks without this program is recorded, and not told as news", async () => {
  await start();
  const terminal = await core.terminal({ historyDays: 20 });
  // Asks for 30 days where the terminal was given 20, so that the whole of its history is counted.
  const { length: deals } = await core.rt.accounts.get(DEMO)!.broker.getHistory(30);
  await expect.poll(() => core.rt.events.recent({ account: DEMO, kind: "deal", limit: 500 })).toHaveLength(deals);

  terminal.setPrice("XAUUSD", 2000);
  await core.call("set_alert", { kind: "price_above", symbol: "XAUUSD", value: 2010 });
  const { event } = terminal;
  // The alert fires in the terminal while its events are muted, so the core can learn of it only
  // by `recoverAlerts`.
  terminal.event = () => {};
  terminal.setPrice("XAUUSD", 2010);
  terminal.event = event;
  const told = vi.spyOn(core.rt.bridge, "tellEvent");
  // Run twice, as at two starts: the log must still hold the alert once. Without a time when the
  // account was last seen, nothing is told.
  for (let starts = 0; starts < 2; starts++) await recoverAlerts(core.rt, DEMO, null);
  expect((await core.call("get_alert_log")).ea).toMatchObject([{ data: { threshold: 2010 } }]);
  expect(told).not.toHaveBeenCalled();

  // What has rung since the account was last seen is news.
  const lastSeen = new Date().toISOString();
  await core.call("set_alert", { kind: "price_above", symbol: "XAUUSD", value: 2020 });
  terminal.event = () => {};
  terminal.setPrice("XAUUSD", 2020);
  terminal.event = event;
  // With `lastSeen` the alert at 2020 is told. The one at 2010 fired before that time, so the spy
  // has a single call.
  await recoverAlerts(core.rt, DEMO, null, lastSeen);
  expect(told.mock.calls).toMatchObject([[DEMO, { event: "alert", threshold: 2020 }]]);
});

test("known accounts and the active one are there at the next start, before any terminal", async () => {
  await start();
  await core.terminal();
  await core.terminal({ login: 2 });
  const { folder } = core;
  await core.stop();
  await start({ folder, hooks: { activeAccount: "Zuvara-Demo:2" } });
  // No terminal has been attached in this run, so the keys come from the data in the folder, in
  // the order of the first run.
  expect([...core.rt.accounts.keys()]).toEqual([DEMO, "Zuvara-Demo:2"]);
  expect(core.rt.resolve().key).toBe("Zuvara-Demo:2");
  expect(() => core.rt.setActive("Nowhere:1")).toThrow("unknown account Nowhere:1");
});

test("an account that the program chose is still that at the next start, until its user sends an order there", async () => {
  await start();
  await core.terminal();
  await core.terminal({ login: 2 });
  const { folder } = core;
  await core.stop();
  const onActiveChange = vi.fn();
  // The active account and the chosen one differ here, as they do after the program has switched
  // by itself.
  await start({ folder, hooks: { activeAccount: "Zuvara-Demo:2", chosenAccount: DEMO, onActiveChange } });
  await core.terminal();
  await core.terminal({ login: 2 });
  const order = async (account: string) => {
    const preview = await core.call("preview_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01, account });
    await core.call("confirm_trade", { confirm_token: preview.confirm_token });
    return [core.rt.active, core.rt.chosen];
  };
  expect(await order(DEMO)).toEqual(["Zuvara-Demo:2", DEMO]);
  // An AI's order on the active account doesn't make it the chosen one; the same order outside
  // `begin`, on the next line, does.
  expect(await begin({ kind: "ai", client: "mcp" }, () => order("Zuvara-Demo:2"))).toEqual(["Zuvara-Demo:2", DEMO]);
  expect(await order("Zuvara-Demo:2")).toEqual(["Zuvara-Demo:2", "Zuvara-Demo:2"]);
  expect(onActiveChange).toHaveBeenCalledExactlyOnceWith("Zuvara-Demo:2", "Zuvara-Demo:2");
});

test("the user's choice outlasts the data file, and no number of the old one is given again", async () => {
  await start();
  await core.terminal({ login: 2 });
  const draw = () => core.rt.drawings.add({ symbol: "XAUUSD", kind: "hline", points: [{ t: 1, p: 2000 }] }, DEMO).id;
  const old = [draw(), draw()];
  const { folder } = core;
  await core.stop();
  // With the store gone, the active account can come only from the hook, and new drawings must
  // still get higher numbers than the old ones. As no `chosenAccount` is passed, the active one
  // counts as chosen.
  rmSync(join(folder, "data", "store.sqlite"));
  await start({ folder, hooks: { activeAccount: "Zuvara-Demo:2" } });
  await core.terminal();
  expect([core.rt.active, core.rt.chosen]).toEqual(["Zuvara-Demo:2", "Zuvara-Demo:2"]);
  expect(draw()).toBeGreaterThan(Math.max(...old));
});

test("a taken port fails the start, which may be tried again", async () => {
  await start();
  const port = Number(core.rt.bridge.address.split(":")[1]);
  const second = createRuntime({ ...core.rt.cfg, bridge: { ...core.rt.cfg.bridge, port } }, core.rt.hooks);
  await expect(second.start()).rejects.toThrow("EADDRINUSE");
  // Frees the port. `second` is the very object whose start has failed, so that failure must leave
  // it fit to start.
  await core.rt.stop();
  await second.start();
  await second.stop();
});

test("the AI pause is one line in a file of its own; one that can't be read holds", async () => {
  await start();
  const file = join(core.folder, "ai-pause.json");
  // The leading space is trimmed before the reason is cut to 200 characters; the other way round,
  // 199 would be left.
  const pause = begin(callerNamed("chat"), () => core.rt.setAiPause(true, ["chat"], ` ${"x".repeat(300)}`));
  expect(pause).toMatchObject({ paused: true, by: "ai", ais: ["chat"], reason: "x".repeat(200) });
  expect(readFileSync(file, "utf8")).toBe(`${JSON.stringify(pause)}\n`);
  core.rt.setAiPause(false, "user");
  expect(readFileSync(file, "utf8")).toBe('{"paused":false}\n');

  // JSON that breaks off can't be parsed. The next start must then hold the pause as the user's
  // own instead of letting AIs trade.
  writeFileSync(file, '{"paused":tr');
  const { folder } = core;
  await core.stop();
  await start({ folder });
  expect(core.rt.aiPause()).toMatchObject({ paused: true, by: "user", reason: expect.stringContaining("terbaca") });
  expect(lines[0]).toMatch(/^could not read the AI pause: /);
});

test.each([true, false])(
  "an AI pause that is set to %s on a full disk is so after the next start too",
  async (paused) => {
    await start();
    const { folder } = core;
    // Saves the opposite state first, so that a start which believed the outdated file would fail
    // the check.
    core.rt.setAiPause(!paused, "user");
    // Fails the write as a full disk does.
    mkdirSync(join(folder, "ai-pause.json.tmp"));
    core.rt.setAiPause(paused, "user");
    await core.stop();
    await start({ folder });
    expect(core.rt.aiPause() !== undefined).toBe(paused);
  },
);

test.each([true, false])("an AI pause that was set to %s is so without its file", async (paused) => {
  await start();
  const { folder } = core;
  core.rt.setAiPause(!paused, "user");
  core.rt.setAiPause(paused, "user");
  await core.stop();
  // Now the state has to come from something else in the folder. Both values are tried, so that
  // neither can pass as a mere default.
  rmSync(join(folder, "ai-pause.json"));
  await start({ folder });
  expect(core.rt.aiPause() !== undefined).toBe(paused);
});

test("a pause that the disk refuses holds, never counts as saved, and is saved as soon as it can be", async () => {
  const onAiPause = vi.fn();
  await start({ hooks: { automationMs: 10, onAiPause } });
  const { folder } = core;
  // A directory under the file's own name keeps the pause from being written until it is removed
  // below.
  mkdirSync(join(folder, "ai-pause.json"));
  const inWay = vi.waitUntil(() => lines.some((line) => line.includes("can't be written yet")));
  expect(await core.call("pause_trading")).toMatchObject({ paused: true, unsaved: expect.stringContaining("it ends") });
  await inWay;
  // What is written late is what holds by then.
  core.rt.setAiPause(false);
  // Once the pause is lifted nothing counts as unsaved, although the directory is still in the
  // way.
  expect(core.rt.pauseFile.isUnsaved).toBe(false);
  core.rt.setAiPause(true, "user", "latest");
  expect([core.rt.aiPause()?.paused, core.rt.pauseFile.isUnsaved]).toEqual([true, true]);

  // Cleared right before the way is free, with nothing awaited in between, so the next call of the
  // hook tells of the late save.
  onAiPause.mockClear();
  rmSync(join(folder, "ai-pause.json"), { recursive: true });
  await vi.waitUntil(() => onAiPause.mock.calls.length > 0);
  expect(core.rt.pauseFile.isUnsaved).toBe(false);
  await core.stop();
  await start({ folder });
  expect(core.rt.aiPause()).toMatchObject({ by: "user", reason: "latest" });
});

test("looks at one account never overlap, the next comes after a failure, and others don't wait", async () => {
  await start({ hooks: { automationMs: 1 } });
  const slow = await core.terminal();
  // Each look at this account fails, and only after 100 ms, while the next is due after 1 ms.
  // Looks that overlapped would therefore start far less than 100 ms apart.
  slow.fault("cond_guard", { refuse: "busy", delay: 100 });
  const other = await core.terminal({ login: 2 });
  other.fault("cond_guard", { refuse: "no" });
  const looks = () => slow.commands("cond_guard");
  await expect.poll(() => looks().length).toBeGreaterThan(2);
  // Skips the first look, which may have come before the fault was set.
  const [, first, second] = looks();
  // Allows 1 ms less than the delay, for the rounding of clocks.
  expect(second.at - first.at).toBeGreaterThanOrEqual(99);
  // The other account is refused without a delay, so it must have been looked at more often in the
  // same time.
  expect(other.commands("cond_guard").length).toBeGreaterThan(looks().length);
  expect(lines).toContain(`conditional orders in the EA (${DEMO}): busy`);
});
