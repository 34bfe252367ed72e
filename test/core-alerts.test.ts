/*
 * These tests drive the alert tools of a core that is started afresh for each test with a
 * simulated terminal. Alerts live in two places: the expert's are set in the terminal and have
 * numbers as ids, while the window's have ids such as "a1" and are reached only through the
 * `appAlerts` hook, which is mocked here. A plain `core.call` acts as the user; wrapped in `begin`
 * with kind "ai" it acts as an AI client, which gets extra notes and refusals. The mocks are
 * shared by the tests, so they have to be reset before each one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { begin } from "../core/call/call.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";

/**
 * Has no `value`, so each test adds its own threshold; used as it stands, it serves as the
 * incomplete input that is refused.
 */
const GOLD = { kind: "price_above", symbol: "xauusd" };
/**
 * A `condition` instead of a `kind` sends the alert to the window and not to the expert.
 */
const CROSS = { condition: { op: "cross", value: 4010 }, symbol: "xauusd" };
const RECORD = {
  ...{ id: "a1", symbol: "XAUUSD", timeframe: "H1", state: "active", condition: "crosses 4010", op: "cross" },
  ...{ value: 4010, trigger: "once", name: "", message: "", expires: null, last_fired: null, created: null },
  fired_count: 0,
};

let core: Awaited<ReturnType<typeof startCore>>;
let terminal: SimulatedTerminal;
const appAlerts = vi.fn();
const onEaAlerts = vi.fn();

beforeEach(async () => {
  // Unless a test says otherwise the window counts as closed: the hook rejects. The reset also
  // drops answers queued with `mockResolvedValueOnce` that an earlier test left unused.
  appAlerts.mockReset().mockRejectedValue(new Error("closed"));
  onEaAlerts.mockReset();
  core = await startCore({ hooks: { appAlerts, onEaAlerts } });
  terminal = await core.terminal();
  // Thresholds in the tests are relative to this price: 4100 still waits to be reached, 3900 is
  // already passed.
  terminal.setPrice("XAUUSD", 4000, 20);
});
afterEach(async () => {
  await core.stop();
});

test("the expert's alert is set, replaced and deleted, also while the window is closed", async () => {
  const { id, ...set } = await core.call("set_alert", { ...GOLD, value: 4100 });
  expect(set).toMatchObject({ symbol: "XAUUSD", changed: expect.stringMatching(/T\d\d:\d\d:\d\dZ$/) });
  expect(set).not.toHaveProperty("warning");
  // Changing an expert's alert gives it a new id, and `replaced` names the old one. The id is
  // accepted as a string too.
  const changed = await core.call("update_alert", { id: String(id), value: 4200 });
  expect(changed).toMatchObject({ replaced: id, threshold: 4200 });
  // With scope "all" a failure on one side is put in that side's place, so the other side's list
  // still arrives.
  expect(await core.call("list_alerts", { scope: "all" })).toMatchObject({
    ea: [{ id: changed.id }],
    app: { error: "closed" },
  });

  // A margin alert concerns the whole account, so the symbol given is dropped. The current level
  // of 0 is below 200, yet no warning comes, unlike for the price alert at 3900 below.
  const margin = await core.call("set_alert", { kind: "margin_level_below", value: 200, symbol: "XAUUSD" });
  expect([margin.symbol, margin.current, margin.warning]).toEqual(["", 0, undefined]);
  expect((await core.call("set_alert", { ...GOLD, value: 3900 })).warning).toContain("already true");
  terminal.setPrice("XAUUSD", 4001);
  // The alert fires in the terminal some time after the price is set, so the log is polled for up
  // to 4 seconds.
  await vi.waitFor(async () => expect((await core.call("get_alert_log", { days: 1 })).ea).toHaveLength(1), 4000);
  const clear = () => core.call("delete_alert", { which: "fired" });
  // `which` comes back as the text of the alert that was removed, not as the word "fired" that was
  // passed in.
  expect(await begin({ kind: "ai", client: "mcp" }, clear)).toEqual({
    removed: 1,
    which: "XAUUSD harga naik ke atas 3900",
  });
  await core.call("delete_alert", { which: "all" });
  expect(await core.call("list_alerts")).toEqual([]);
});

test("an alert that was deleted isn't set again because the answer was lost", async () => {
  const { id } = await core.call("set_alert", { ...GOLD, value: 4100 });
  await core.call("set_alert", { ...GOLD, value: 4200 });
  // Reads the alerts the core itself remembers for the active account, not the terminal's list.
  const kept = () => core.rt.audit.rules.of(core.rt.active!);
  // With "after" the terminal carries out the deletion and only its answer is lost. The call
  // fails, but the core must forget the 4100 alert all the same, or it could set it again; the
  // 4200 one has to stay.
  terminal.fault("alert_del", { drop: "after", times: 1 });
  await expect(core.call("delete_alert", { which: String(id) })).rejects.toThrow();
  expect(kept()).toMatchObject([{ threshold: 4200 }]);
});

test("a client that sets the same alert again has one, not two; another has its own", async () => {
  const set = (alert: Record<string, unknown>, name = "Knight") =>
    begin({ kind: "ai", client: "mcp", name }, () => core.call("set_alert", alert));
  for (const alert of [
    { ...GOLD, value: 4100 },
    { kind: "equity_below", value: 5000 },
  ]) {
    const { id } = await set(alert);
    await expect(set(alert)).rejects.toThrow(`the same alert waits already (id ${id})`);
  }
  // Same kind and symbol but another value is no duplicate. With 4100 and the equity alert that
  // makes three.
  await set({ ...GOLD, value: 4200 });
  expect(await core.call("list_alerts")).toHaveLength(3);
  // Duplicates are looked for per client name, so Rook may set what Knight already has, and is
  // then refused with the id of his own alert.
  const { id } = await set({ ...GOLD, value: 4200 }, "Rook");
  await expect(set({ ...GOLD, value: 4200 }, "Rook")).rejects.toThrow(`waits already (id ${id})`);
});

test("an AI is asked once whether it means an alert that the account or the price hardly ever comes to", async () => {
  // The balance is in cents: 250000 USC is 2500 USD, so a value of 1500 that was meant in dollars
  // would be only 15 USD.
  const cent = await core.terminal({ login: 2, currency: "USC", balance: 250_000 });
  cent.setPrice("XAUUSD", 4000, 20);
  appAlerts.mockResolvedValue({ ...RECORD, title: "", note: "" });
  const set = (tool: string, alert: object) =>
    begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { account: "Zuvara-Demo:2", ...alert }));
  // 150000 of 250000 is a plausible limit, so this one passes without a question.
  const { id } = await set("set_alert", { kind: "equity_below", value: 150_000 });
  for (const [tool, alert, odd] of [
    ["set_alert", { kind: "equity_below", value: 1500 }, "1500 USC (15 USD)"],
    ["set_alert", { kind: "floating_below", value: -1_000_000 }, "its equity is 250000 USC (2500 USD) now"],
    ["set_alert", { kind: "price_below", symbol: "XAUUSD", value: 1600 }, "XAUUSD is at 4000 now"],
    ["set_alert", { condition: { op: "move_up", value: 1000 }, symbol: "XAUUSD" }, "not points or pips"],
    ["update_alert", { id, value: 1000 }, "1000 USC (10 USD)"],
  ] as const) {
    // The first try is refused with the reason; the identical second try counts as confirmation
    // and goes through.
    await expect(set(tool, alert)).rejects.toThrow(odd);
    await set(tool, alert);
  }
  // The first alert, three confirmed ones and the update make five. The "move_up" one goes to the
  // window, and refused tries send nothing to the terminal.
  expect(cent.commands("alert_set")).toHaveLength(5);
});

test("an AI that finds no alert of the expert hears of those that the window watches", async () => {
  const list = () => begin({ kind: "ai", client: "mcp" }, () => core.call("list_alerts"));
  // The window can't be asked here, so the note only says that it may watch others.
  expect((await list()).note).toContain("may watch others");
  appAlerts.mockResolvedValue([RECORD, { ...RECORD, id: "a2", state: "fired" }]);
  // One of the two records has fired already, so only the active one is counted.
  expect(await list()).toEqual({ ea: [], note: expect.stringContaining("watches 1 more") });
  // The user gets the plain empty list, without a note.
  expect(await core.call("list_alerts")).toEqual([]);
  appAlerts.mockResolvedValue([]);
  expect(await list()).toEqual([]);
});

test("an AI reads which of the expert's alerts are copies of the window's, and the window hears which it deletes", async () => {
  const asAi = (tool: string, input = {}) => begin({ kind: "ai", client: "mcp" }, () => core.call(tool, input));
  const set = async (value: number) => (await core.call("set_alert", { ...GOLD, value })).id;
  const [copy, other, third] = [await set(4100), await set(4200), await set(4300)];
  const listed = await asAi("list_alerts");
  expect(listed[0]).not.toHaveProperty("copy_of");
  // Pairs an expert's alert with the window's alert that it copies. Only the entry with that id
  // gets `copy_of`; the others stay as they were.
  appAlerts.mockResolvedValue([{ ea: copy, app: "a1" }]);
  const [marked, ...others] = await asAi("list_alerts");
  expect(marked.copy_of).toContain("app alert a1");
  expect(others).toEqual(listed.slice(1));

  // A deletion by the user isn't reported to the window, only those by an AI.
  await core.call("delete_alert", { which: third });
  expect(onEaAlerts).not.toHaveBeenCalled();
  // An update replaces the alert, so for the window the old id counts as deleted.
  const { id: changed } = await asAi("update_alert", { id: copy, value: 4150 });
  // Though the answer is lost and the call fails, the window still has to hear of both ids, since
  // the terminal did delete them. `changed` is the new id from the update.
  terminal.fault("alert_del", { drop: "after", times: 1 });
  await expect(asAi("delete_alert", { which: "all" })).rejects.toThrow();
  expect(onEaAlerts.mock.calls.map(([{ op, deleted }]) => [op, deleted])).toEqual([
    ["ea_deleted", [copy]],
    ["ea_deleted", [other, changed]],
  ]);
});

test("while the terminal is away, an AI still sees what the window watches", async () => {
  appAlerts.mockResolvedValue([RECORD]);
  await terminal.offline();
  // The core may notice the lost connection only after a moment, so the list is asked for until
  // the error shows.
  await vi.waitFor(async () =>
    expect(await core.call("list_alerts", { scope: "all" })).toMatchObject({
      ea: { error: expect.stringContaining("not connected") },
      app: [{ id: "a1" }],
    }),
  );
});

test("the window's alerts are asked of the window", async () => {
  const created = { ...RECORD, title: "t", note: "n" };
  const account = "Zuvara-Demo:50012345";
  // The call gives only condition and symbol; the account, price and digits are filled in from the
  // active terminal, the timeframe and trigger by default.
  const draft = {
    op: "cross",
    value: 4010,
    symbol: "XAUUSD",
    account,
    digits: 2,
    bid: 4000,
    timeframe: "H1",
    trigger: "once",
  };
  for (const [tool, input, request, answer] of [
    [
      "set_alert",
      CROSS,
      { op: "create", draft: { ...draft, expiry: "none", name: "", message: "" }, by: "user" },
      created,
    ],
    ["update_alert", { id: "a1", name: "" }, { op: "update", id: "a1", patch: { name: "" }, by: "user" }, RECORD],
    ["pause_alert", { id: "a1" }, { op: "pause", id: "a1", paused: true }, RECORD],
    ["delete_alert", { which: "a1" }, { op: "delete", id: "a1" }, { removed: 1 }],
  ] as const) {
    // One answer is queued per case, so a tool that asked the window twice would meet the
    // rejecting default.
    appAlerts.mockResolvedValueOnce(answer);
    expect(await core.call(tool, input)).toEqual(answer);
    expect(appAlerts).toHaveBeenLastCalledWith(request);
  }
});

test("an alert of the window's belongs to the account that it was set for, whatever that one's broker adds to the symbol", async () => {
  await core.terminal({ login: 7, suffix: "c" });
  appAlerts.mockResolvedValue({ ...RECORD, title: "t", note: "n" });
  // The short account "7" becomes the full key, and the suffix "c" of that terminal is taken off
  // the symbol.
  await core.call("set_alert", { ...CROSS, symbol: "XAUUSDc", account: "7" });
  expect(appAlerts.mock.calls).toMatchObject([[{ draft: { symbol: "XAUUSD", account: "Zuvara-Demo:7" } }]]);
});

test("a move alert isn't changed to a distance in pips", async () => {
  appAlerts.mockResolvedValue([{ ...RECORD, op: "move_up", value: 5 }]);
  // The input doesn't say that this is a move alert, so the window's list is read first. The
  // update itself is never sent.
  const change = core.call("update_alert", { id: "a1", value: 5000 });
  await expect(change).rejects.toThrow("value is a distance in price, and 5000 is too far for XAUUSD at 4000.1");
  expect(appAlerts.mock.calls).toEqual([[{ op: "list" }]]);
});

test("a move alert of an account that was removed from the list can still be changed", async () => {
  const gone = { ...RECORD, op: "move_up", value: 5, account: "Zuvara-Demo:99" };
  // The first answer is for the list, the second for the update. Account 99 has no terminal here,
  // so the lack of a price must not block the change.
  appAlerts.mockResolvedValueOnce([gone]).mockResolvedValueOnce(gone);
  expect(await core.call("update_alert", { id: "a1", value: 6 })).toEqual(gone);
});

test("what can't be meant is refused before the window is asked", async () => {
  // A number as id, even in a string such as "17", means an expert's alert, which can change only
  // its threshold and can't be paused.
  for (const [tool, input, refusal] of [
    ["set_alert", { ...CROSS, kind: "price_above" }, "not both"],
    ["set_alert", { condition: CROSS.condition }, "symbol is required for an alert with a condition"],
    ["set_alert", { ...CROSS, symbol: "NOPE" }, "NOPE"],
    ["set_alert", GOLD, "give kind and value"],
    ["set_alert", { kind: "price_below", value: 1 }, "symbol is required for a price alert"],
    ["update_alert", { id: "a1" }, "nothing to change"],
    ["update_alert", { id: 17, name: "x" }, "only its threshold"],
    ["update_alert", { id: 17, value: 1 }, "no EA alert 17 on this account"],
    ["pause_alert", { id: "17" }, "an EA alert cannot be paused"],
  ] as const) {
    await expect(core.call(tool, input)).rejects.toThrow(refusal);
  }
  expect(appAlerts).not.toHaveBeenCalled();
});

test("an AI that holds the old number of an EA alert reads that it may have a new one", async () => {
  const { id } = await core.call("set_alert", { kind: "price_above", symbol: "XAUUSD", value: 5000 });
  await core.call("delete_alert", { which: id });
  // The same alert set again gets another number, so the old one finds nothing.
  await core.call("set_alert", { kind: "price_above", symbol: "XAUUSD", value: 5000 });
  const deleted = begin({ kind: "ai", client: "mcp" }, () => core.call("delete_alert", { which: id }), { thread: {} });
  await expect(deleted).rejects.toThrow(
    `no EA alert ${id} on this account. One that was changed or put back has a new`,
  );
});

test("an AI that names another account than an alert's changes nothing, and reads whose it is", async () => {
  const other = await core.terminal({ login: 2, server: "Real" });
  // The hook would answer any deletion, pause or update with success, so the refusals below must
  // come from comparing the accounts.
  appAlerts.mockImplementation(async ({ op }) => (op === "list" ? [{ ...RECORD, account: "Real:2" }] : { removed: 1 }));
  const byAi = (tool: string, input: object) =>
    begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { ...input }), { thread: {} });
  const elsewhere = 'app alert a1 belongs to account "Real:2"';
  const account = core.rt.active;
  await expect(byAi("delete_alert", { which: "a1", account })).rejects.toThrow(elsewhere);
  await expect(byAi("pause_alert", { id: "a1", account })).rejects.toThrow(elsewhere);
  await expect(byAi("update_alert", { id: "a1", value: 4020, account })).rejects.toThrow(elsewhere);
  // Naming the owner lets the deletion through; the login alone is enough.
  expect(await byAi("delete_alert", { which: "a1", account: "2" })).toMatchObject({ removed: 1 });
  await other.stop();
});
