/*
 * Runs followBridge against a started core and simulated terminals that connect to its bridge, and
 * checks what a user gets to read. Prices and trades are set on the terminal, the events travel
 * over the bridge, and the resulting notes are caught from the log hook of makeShowNote, while
 * conflicts and alerts are read from Unseen or through a StatusDesk. The tests share the variables
 * below, which are set anew before each test. Notes come after real waits, so tests poll for them
 * instead of looking at once.
 */
import { once } from "node:events";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { asProgram } from "../core/call/call.ts";
import type { StoredEvent } from "../core/store/events.ts";
import { setLang } from "../shared/i18n/t.ts";
import { startTerminal } from "../sim/terminal/terminal.ts";
import { type CoreOptions, startCore } from "../test/core-runtime.ts";
import { followBridge } from "./bridge-events.ts";
import { type DesktopNote, Notifier } from "./notices/notifier.ts";
import { makeShowNote } from "./notices/show-note.ts";
import { Unseen } from "./notices/unseen.ts";
import type { Push } from "./page/push.ts";
import { StatusDesk } from "./status.ts";

let core: Awaited<ReturnType<typeof startCore>>;
let unseen: Unseen;
let notes: DesktopNote[];
/**
 * While true, the notes are made as for a hidden window, without their content.
 */
let locked: boolean;
let maxAccounts: number;

/**
 * Can be called again within a test to act as a restart: it replaces core and unseen but leaves
 * notes alone, so what was told before and after can be compared. The old core has to be stopped
 * first, since only the latest is stopped after the test.
 */
async function begin(options: CoreOptions = {}): Promise<void> {
  // The options are spread last, so hooks given there would replace the maxAccounts hook
  // altogether. The limit is a function, which lets a test raise it after the start.
  core = await startCore({ hooks: { maxAccounts: () => maxAccounts }, ...options });
  const push: Push = () => {};
  unseen = new Unseen(push);
  const show = makeShowNote({
    window: { ready: undefined, focus: async () => {} },
    shown: Promise.resolve(),
    hidden: () => locked,
    asShown: async (text) => text,
    unseen: true,
    push,
    // The second part of the log line is the note as JSON, so notes holds what was really to be
    // shown, after any hiding.
    log: (_, note) => void notes.push(JSON.parse(String(note))),
  });
  followBridge(core.rt, {
    notifier: new Notifier({ enabled: () => true, show }),
    unseen,
    quotes: { connected: () => {} },
    push,
    pushStatus: () => {},
    pushHeartbeat: () => {},
    log: () => {},
  });
}

/**
 * Reads core and unseen at each call through closures, so it follows a restart too.
 */
const statusDesk = () =>
  new StatusDesk({
    runtime: () => core.rt,
    app: { version: "", packaged: false, since: 0 },
    dataDir: "",
    maxAccounts: () => maxAccounts,
    conflicts: () => unseen.conflicts,
    listening: () => true,
    error: () => undefined,
    startFailed: () => false,
    simulationUnsaved: () => false,
    push: () => {},
  });

// The expected texts are Indonesian, with a decimal comma, hence the language. One account is the
// default limit: tests with two raise it themselves.
beforeEach(async () => {
  setLang("id");
  maxAccounts = 1;
  notes = [];
  locked = false;
  await begin();
});
afterEach(() => core.stop());

test("an alert is told with its account's name; behind a locked window only that there is something", async () => {
  const terminal = await core.terminal({ login: 7 });
  core.rt.book.setAlias(core.rt.active!, "Utama");
  terminal.setPrice("EURUSD", 1.1);
  // Each call sets an alert, moves the price 0.05 past it and takes the note out of the list, so
  // that the next call can't get the same one.
  const told = async (threshold: number) => {
    terminal.expert.addAlert("price_above", "EURUSD", threshold);
    terminal.setPrice("EURUSD", threshold + 0.05);
    return vi.waitUntil(() => notes.pop());
  };
  const body = "EURUSD: harga naik ke atas 1,20 (sekarang 1,25).";
  expect(await told(1.2)).toEqual({ title: "Alert terpicu, akun Utama", body, route: "alert" });
  // The window's own list names the account at the end of the text, where the desktop note has it
  // in the title.
  expect(unseen.alerts).toMatchObject([{ text: `${body} Akun Utama.` }]);
  locked = true;
  expect(await told(1.3)).toEqual({
    title: "Zuvara",
    body: "Ada pemberitahuan baru. Buka ZUV untuk melihatnya.",
    route: "alert",
  });
});

test("a trade is soon among its account's figures: the lock screen tells how many positions go on", async () => {
  const terminal = await core.terminal({ login: 7 });
  const status = statusDesk();
  const positions = () => status.status().accounts[0].last?.positions;
  // Zero must be seen first: until the account's first figures arrive this is undefined, and the 1
  // below would not prove that the trade changed anything.
  await vi.waitUntil(() => positions() === 0, 8000);
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  await vi.waitUntil(() => positions() === 1, 3000);
});

test("accounts of two brokers that gave one number are told apart", async () => {
  maxAccounts = 2;
  const terminal = await core.terminal({ login: 7 });
  // The same number at another server is another account, so the label needs the server to tell
  // them apart.
  await core.terminal({ login: 7, server: "Other" });
  terminal.setPrice("EURUSD", 1.1);
  terminal.expert.addAlert("price_above", "EURUSD", 1.2);
  terminal.setPrice("EURUSD", 1.25);
  await expect
    .poll(() => notes.map(({ title }) => title))
    .toContain(`Alert terpicu, akun 7 @ ${terminal.options.server}`);
});

// The price made 0.1 lot × 100 × 3 = 30. The swap takes 40 and the commission 0.70 on each side,
// 1.40 in all: 30 − 40 − 1.40 = −11.40.
test("a position that was closed by its target is told with what it brought", async () => {
  const terminal = await core.terminal({ login: 7, commission: 7 });
  terminal.setPrice("XAUUSD", 2000);
  const position = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, price: 2000, tp: 2003 });
  position.swap = -40;
  terminal.setPrice("XAUUSD", 2003);
  // Longer than the default of one second: closings are gathered for 300 ms, and the history is
  // then read after 200 ms and, if need be, 1500 ms more.
  const { body } = await vi.waitUntil(() => notes.pop(), 3000);
  expect(body).toContain("Hasil −11,40");
});

// The price made 0.5 × 100 × 0.3 = 15, and the commission is 10 at the entry and 10 at the exit:
// −5. Without the entry's part it would look like a gain of 5.
test("the commission of an entry counts, however long ago that was", async () => {
  const terminal = await core.terminal({ login: 7, commission: 20 });
  terminal.setPrice("XAUUSD", 2000);
  // Server time is in seconds, so 45 days are 45 × 86,400. The entry thereby lies far outside the
  // single day asked for below.
  const time = terminal.market.clock.server() - 45 * 86_400;
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.5, price: 2000, tp: 2000.3, time });
  terminal.setPrice("XAUUSD", 2000.3);
  const { body } = await vi.waitUntil(() => notes.pop(), 3000);
  expect(body).toContain("Hasil −5,00");
  expect(await core.call("get_trade_history", { days: 1 })).toMatchObject({ realized_profit: -5 });
});

// The first position loses 0.1 × 100 × 10 = 100 at its stop, the second gains 0.1 × 100 × 6 = 60
// at 2006. The event's own profit is 60, the whole grid's result −40.
test("a grid that reached its target weeks later is told with what all of its positions have brought", async () => {
  const terminal = await core.terminal({ login: 7 });
  terminal.setPrice("XAUUSD", 2000);
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.1, price: 2000, own: true, comment: "ZUV grid 5" } as const;
  const time = terminal.market.clock.server() - 45 * 86_400;
  // Only the first position is old and has a stop, so the fall to 1990 closes it and leaves the
  // second to reach the target.
  const tickets = [terminal.open({ ...order, sl: 1990, time }), terminal.open(order)].map(({ ticket }) => ticket);
  terminal.expert.baskets.set(5, { id: 5, target: 60, tickets });
  const sent = { action: "open", symbol: "XAUUSD", request: order, account: core.rt.active };
  // Dates the audit record to the day of the first entry. Only Date is faked: the timers that the
  // core and the bridge wait on go on as usual.
  vi.useFakeTimers({ now: Date.now() - 45 * 86_400_000, toFake: ["Date"] });
  asProgram(() => core.rt.audit.record("executed", sent));
  vi.useRealTimers();
  terminal.setPrice("XAUUSD", 1990);
  // Takes notes out until the stop's own has come, so that the next one popped is the grid's.
  await vi.waitUntil(() => notes.pop()?.title.includes("kena stop loss"), 3000);
  terminal.setPrice("XAUUSD", 2006);
  const { title, body } = await vi.waitUntil(() => notes.pop(), 4000);
  expect(title).toContain("Grid BUY XAUUSD mencapai target total");
  expect(body).toContain("Hasil seluruh grid −40,00");
  const { events } = await core.call("get_events");
  expect(events.find(({ kind }: StoredEvent) => kind === "basket")?.data).toMatchObject({
    symbol: "XAUUSD",
    side: "BUY",
    profit: 60,
    grid_result: -40,
  });
});

// The volumes add up to 0.60 lot, and a fall of 10 costs 0.6 × 100 × 10 = 600.
test("positions that one stop closes together are told in one note", async () => {
  const terminal = await core.terminal({ login: 7 });
  terminal.setPrice("XAUUSD", 2000);
  for (const volume of [0.1, 0.2, 0.3]) {
    terminal.open({ symbol: "XAUUSD", side: "BUY", volume, price: 2000, sl: 1990 });
  }
  terminal.setPrice("XAUUSD", 1990);
  const { title, body } = await vi.waitUntil(() => notes.pop(), 3000);
  expect(title).toBe("XAUUSD kena stop loss, akun 7");
  expect(body).toMatch(/^3 posisi Buy ditutup, 0,60 lot\. Hasil −600,00/);
  // The one note was popped above: an empty list shows that the three closings made no others.
  expect(notes).toEqual([]);
});

test("a stop that was hit while the line was cut is told once it is back, and only once", async () => {
  const terminal = await core.terminal({ login: 7, reconnectEvery: 20 });
  terminal.setPrice("XAUUSD", 2000);
  for (const sl of [1990, 1980]) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, price: 2000, sl });
  // Both openings must have been recorded before the line is cut, or the test would be about
  // unheard entries too.
  await vi.waitUntil(() => core.rt.events.count(core.rt.active) === 2);
  for (const price of [1990, 1980]) {
    await terminal.offline();
    // The price may move only once the bridge has noticed the cut; otherwise the closing could
    // still be heard live.
    await vi.waitUntil(() => !core.rt.bridge.isConnected(core.rt.active!));
    terminal.setPrice("XAUUSD", price);
    await terminal.online();
    await vi.waitUntil(() => notes.some(({ body }) => body.includes(price === 1990 ? "1.990" : "1.980")), 4000);
  }
  // The exact list matters: a first stop told again at the second reconnection would make three.
  expect(notes.map(({ title }) => title)).toEqual(Array(2).fill("XAUUSD kena stop loss, akun 7"));
});

test("what the broker has closed while the program was away is told once, in one note, and not what its user has closed", async () => {
  // Noted before the stop, so that the next core listens where the terminal looks for it.
  const port = Number(core.rt.bridge.address.split(":")[1]);
  const cfg = { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } };
  // The terminal's clock reads this at each call: the trades happen two days ago, and setting it
  // to 0 brings the terminal to the present.
  let daysAgo = 2;
  const clock = () => Date.now() - daysAgo * 86_400_000;
  await core.stop();
  const terminal = await startTerminal({ port, login: 7, clock, reconnectEvery: 50 });
  await terminal.offline();
  terminal.setPrice("XAUUSD", 2000);
  terminal.setPrice("EURUSD", 1.1);
  const gold = { symbol: "XAUUSD", side: "BUY", volume: 0.1, price: 2000 } as const;
  // Closed by hand, not by a stop or target, so it must be missing from the count of three.
  terminal.close(terminal.open(gold).ticket);
  for (const sl of [1990, 1990, 1980]) terminal.open({ ...gold, sl });
  terminal.open({ symbol: "EURUSD", side: "SELL", volume: 0.1, price: 1.1, tp: 1.09 });
  // Hits the two stops at 1990, −100 each, and leaves the one at 1980 open for later. With the
  // +100 of EURUSD the note's sum is −100.
  terminal.setPrice("XAUUSD", 1990);
  terminal.setPrice("EURUSD", 1.09, 0);
  daysAgo = 0;

  await begin({ folder: core.folder, cfg });
  // Makes the account known since three days ago, which is before the closings of two days ago.
  core.rt.book.seen(
    `${terminal.options.server}:7`,
    "7",
    terminal.options.server,
    new Date(Date.now() - 3 * 86_400_000),
  );
  await terminal.online();
  await vi.waitUntil(() => notes.length > 0, 4000);
  await terminal.offline();
  await core.stop();
  // A second restart on the same folder: the closings already told must not come again, only the
  // one at 1980.
  await begin({ folder: core.folder, cfg });
  await terminal.online();
  await vi.waitUntil(() => core.rt.bridge.isConnected(core.rt.active ?? ""));
  terminal.setPrice("XAUUSD", 1980);
  await vi.waitUntil(() => notes.length > 1, 4000);
  await terminal.stop();
  expect(notes.map(({ title }) => title)).toEqual(["3 posisi ditutup broker, akun 7", "XAUUSD kena stop loss, akun 7"]);
  expect(notes[0].body).toMatch(
    /^Hasil −100,00 USD: XAUUSD kena stop loss \(2\), EURUSD kena take profit\. Terjadi .* \(server\)\.$/,
  );
});

// Both terminals use the same login and no differing token, so neither is refused and each
// connection replaces the other.
test("two charts whose experts push each other out are told", async () => {
  const one = { login: 7, reconnectEvery: 5 };
  await core.terminal(one);
  const other = await startTerminal({ ...one, port: Number(core.rt.bridge.address.split(":")[1]) });
  await vi.waitUntil(() => unseen.conflicts.at(-1)?.code === "taking_turns");
  const at = unseen.conflicts.at(-1);
  // It stays told through the next turns.
  await once(core.rt.bridge, "connected");
  // Compares identity: the very same conflict is still the last, neither cleared nor replaced by
  // the new connection.
  expect(unseen.conflicts.at(-1)).toBe(at);
  await other.stop();
});

// The limit is one account. The second terminal keeps trying every 50 ms, so it gets in soon after
// the first has stopped.
test("an account too many is told until it finds a place", async () => {
  const first = await core.terminal({ login: 7 });
  const port = Number(core.rt.bridge.address.split(":")[1]);
  const second = await startTerminal({ login: 8, port, reconnectEvery: 50 });
  await once(core.rt.bridge, "rejected");
  expect(unseen.conflicts.at(-1)).toMatchObject({ login: "8" });
  await first.stop();
  await once(core.rt.bridge, "connected");
  expect(unseen.conflicts.at(-1)).toBeUndefined();
  await second.stop();
});

test("a second claim to an account is shown until the one who made it has gone", async () => {
  const shown = () => statusDesk().status().bridge.conflict;
  await core.terminal({ login: 7 });
  const port = Number(core.rt.bridge.address.split(":")[1]);
  // The different token makes this a refused second claim instead of two experts taking turns.
  const other = await startTerminal({ login: 7, port, token: "another", reconnectEvery: 50 });
  await vi.waitUntil(() => shown()?.code === "in_use");
  await other.stop();
  // The claimant no longer renews its claim, so only its age counts: it is still shown after 14
  // seconds and gone after 16.
  vi.useFakeTimers({ now: Date.now() + 14_000, toFake: ["Date"] });
  expect(shown()).toMatchObject({ code: "in_use" });
  vi.setSystemTime(Date.now() + 2000);
  expect(shown()).toBeNull();
  vi.useRealTimers();
});

test("what befalls another account puts no second claim out of sight", async () => {
  maxAccounts = 2;
  const port = Number(core.rt.bridge.address.split(":")[1]);
  const claim = async (login: number) => {
    const owner = await core.terminal({ login });
    // Listens before the terminal starts, so that the refusal can't be missed.
    const refused = once(core.rt.bridge, "rejected");
    const other = await startTerminal({ login, port, token: "another" });
    await refused;
    await other.stop();
    return owner;
  };
  await claim(7);
  await (await claim(8)).stop();
  expect(unseen.conflicts.at(-1)).toMatchObject({ login: "8" });
  const connected = once(core.rt.bridge, "connected");
  // The return of account 8 clears its own conflict only, which brings that of 7 to the end of the
  // list.
  await core.terminal({ login: 8 });
  await connected;
  expect(unseen.conflicts.at(-1)).toMatchObject({ login: "7" });
});
