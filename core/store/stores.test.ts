/*
 * Tests the stores that share one SQLite file: audit log, events, equity, journal, watchlists and
 * scripts. Each test gets a file of its own and starts with account "A" connected; the stores ask
 * `scope` for the account, so a test switches it by assigning `account`. Several tests write to
 * the file through a plain connection to imitate rows of earlier versions, and others set a fake
 * clock where order or age matters.
 */
import { join } from "node:path";
import Database from "better-sqlite3";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import type { Deal } from "../bridge/records.ts";
import { begin, callerNamed, lastingName } from "../call/call.ts";
import { AuditLog, conditionalToken } from "./audit.ts";
import { EquityLog } from "./equity.ts";
import { AI_CHANGE, EventStore } from "./events.ts";
import { Journal } from "./journal.ts";
import type { UnansweredOrder } from "./lost-orders.ts";
import { MAX_SCRIPTS, ScriptStore } from "./scripts.ts";
import { WatchlistStore } from "./watchlists.ts";
import "../../test/owners-call.ts";

const folder = freshFolder();
let files = 0;
let file = "";
let account: string | undefined;
/**
 * Reads the variable when called, so a store that is already open follows a later change of
 * account.
 */
const scope = () => account;

beforeEach(() => {
  file = join(folder, `${++files}.sqlite`);
  account = "A";
});

/**
 * Deals share position 7 unless a test overrides it, which is what ties them to the stop moves
 * further down.
 */
const deal = (ticket: number, time = 100): Deal => ({
  ticket,
  position_id: 7,
  symbol: "XAUUSD",
  type: "SELL",
  entry: "OUT",
  volume: 0.1,
  price: 2000,
  profit: 12.5,
  swap: 0,
  commission: 0,
  magic: 0,
  comment: "",
  time,
});

test("the audit log knows which orders were sent as one entry with several targets", () => {
  const audit = new AuditLog(file, scope);
  const sent = [{ order: 1, bracket: "a" }, { order: 2, bracket: "b" }, { order: 3, bracket: "a" }, { order: 4 }];
  for (const detail of sent) audit.record("executed", { action: "open", request: {}, detail });
  // The same bracket name on another account must not join the group of A.
  audit.record("executed", { action: "open", request: {}, detail: { order: 5, bracket: "a" }, account: "B" });
  // Asking by either ticket of a bracket gives both. Order 4 was sent without a bracket and order
  // 5 belongs to B, so both come back empty.
  expect([1, 3, 2, 4, 5].map((ticket) => audit.bracketWith("A", ticket))).toEqual([[1, 3], [1, 3], [2], [], []]);
});

test("the audit log knows the AI behind an order, also where its answer was lost", () => {
  const audit = new AuditLog(file, scope);
  const asAi = (work: () => void) => begin(callerNamed("chat"), work);
  asAi(() => audit.record("executed", { token: "told", action: "open", request: {}, detail: { order: 5 } }));
  asAi(() => audit.record("unknown", { token: "lost", action: "open", request: {} }));
  audit.record("executed", { token: "own", action: "open", request: {}, detail: { order: 7 } });
  // The lost order had no ticket in its row; this ties ticket 6 to its token, and through that to
  // the AI that sent it.
  audit.lost.noteFound("A", { token: "lost", bracket: null } as UnansweredOrder, 6);
  expect([...audit.aiBehind("A", [5, 6, 7])]).toEqual([
    [5, "chat"],
    [6, "chat"],
  ]);
  // One that its user sends by a press.
  asAi(() => audit.record("previewed", { token: "pressed", action: "open", request: {} }));
  // Recorded outside the AI's call, as the press is the user's. The preview under the same token
  // is what links it to the chat.
  audit.record("executed", { token: "pressed", action: "open", request: {}, detail: { order: 8 } });
  const [since, later] = ["2000-01-01", "2999-01-01"];
  // Told, lost and pressed make three; the user's own order isn't among them. A start in the far
  // future leaves none.
  expect([audit.openedFor("chat", "A", since), audit.openedFor("chat", "A", later)]).toEqual([3, 0]);
});

test("the audit log notes the account and the caller, and answers for one account or all", () => {
  const audit = new AuditLog(file, scope);
  audit.record("previewed", { token: "t", action: "open", symbol: "EURUSD", request: { volume: 1 } });
  begin(callerNamed("chat"), () => audit.record("executed", { action: "open", request: {}, detail: { order: 5 } }));
  begin(callerNamed("mcp"), () => audit.record("rejected", { action: "close", request: {}, account: "B" }));
  // With no account connected, the row below is stored with a null account, and recent() then
  // answers for all accounts.
  account = undefined;
  audit.record("failed", { action: "close", request: {} });

  expect(audit.recent().map((row) => [row.outcome, row.account, row.source])).toEqual([
    ["failed", null, null],
    ["rejected", "B", "mcp"],
    ["executed", "A", "chat"],
    ["previewed", "A", null],
  ]);
  account = "A";
  // With A connected again, the newer rows of B and of no account are passed over.
  expect(audit.recent(1)).toMatchObject([{ outcome: "executed", detail: { order: 5 }, token: null }]);
  expect(audit.recent()[1]).toMatchObject({ token: "t", symbol: "EURUSD", request: { volume: 1 }, detail: null });
});

test("an order that a full disk kept out of the log until the next start hides no later one", () => {
  vi.useFakeTimers({ toFake: ["Date"], now: 0 });
  const audit = new AuditLog(file, scope);
  // Noted at time 0 but not yet in the log: it gets there through giveUp, after the order of 5000
  // has its row.
  audit.outgoing.note({ token: "early", action: "open", request: {} });
  vi.setSystemTime(5000);
  audit.record("executed", { token: "late", action: "open", request: {} });
  audit.outgoing.giveUp("A");
  vi.setSystemTime(6000);
  // Nor does one that the expert sent by itself and told only now.
  audit.record("executed", { token: conditionalToken(1), action: "open", request: {}, at: 1000 });
  // Rows stand in the order 5000, 0, 1000. A search from the newest row back that stopped at the
  // first time before 3000 would miss the order of 5000.
  expect(audit.opened("A", 3000)).toEqual([{ at: 5000, simulated: false }]);
  vi.useRealTimers();
});

test("of the orders that an older version was sending when it was killed, the single ones are told as cut", () => {
  const audit = new AuditLog(file, scope);
  const send = (token: string, comment?: string) =>
    audit.outgoing.note({ token, action: "open", request: { comment } });
  send("by hand");
  begin(callerNamed("mcp"), () => send("an AI's", "zuvara"));
  begin(callerNamed("watch:1"), () => send("a watch's", "pantau#1:7"));
  begin(callerNamed("chat"), () => send("conditional", "zuv-cond"));
  // Makes the notes look as an older version left them, without the mark that tells a single order
  // from others.
  new Database(file).exec("UPDATE outgoing SET lone = NULL").close();
  audit.outgoing.giveUp("A");
  // The watch's order and the conditional one are left out, although all four were cut off in the
  // same way.
  expect(audit.outgoing.cutOrders("A").map(({ token }) => token)).toEqual(["by hand", "an AI's"]);
});

test("a close that was on its way when the program was killed is one that its AI has lost", () => {
  const audit = new AuditLog(file, scope);
  const request = { action: "close", ticket: 7, volume: 0.02 };
  const by = callerNamed("mcp", "hive");
  begin(by, () => {
    audit.record("previewed", { token: "t", action: "close", request });
    // The note has a token of its own and carries that of the preview inside, which is how the
    // loss finds its way back to "t".
    audit.outgoing.note({
      token: "request-t",
      action: "request",
      symbol: "XAUUSD",
      request: { token: "t", request, stays: 0.03 },
    });
  });
  // Giving up twice must add one "unknown" row, not two: a second start finds the request already
  // dealt with.
  for (const _ of ["a start", "another before the terminal is back"]) audit.outgoing.giveUp("A");
  expect(audit.of("t").map(({ outcome, action }) => [outcome, action])).toEqual([
    ["previewed", "close"],
    ["unknown", "close"],
  ]);
  expect(audit.lost.by(lastingName(by), "A", 60_000)).toMatchObject([{ token: "t", symbol: "XAUUSD", request }]);
  // The cut request remains listed after both rounds, beside its row in the log.
  expect(audit.outgoing.cutRequests("A")).toHaveLength(1);
});

test("a deal is stored once, whichever way it comes first; other events always", () => {
  const events = new EventStore(file, scope);
  expect(events.addPushed({ event: "deal", deal: 1, time: 100 })).toBe(true);
  expect(events.addPushed({ event: "deal", deal: 1, time: 100 })).toBe(false);
  // Deal 1 is known from the push, so deal 2 alone is new.
  expect(events.addDealsFromHistory([deal(1), deal(2)])).toBe(1);
  const timeless = { ...deal(2), time: undefined as unknown as number };
  // The same tickets on B are other deals, so both count. The second has no time and must be
  // stored all the same.
  expect(events.addDealsFromHistory([deal(1), timeless], "B")).toBe(2);
  expect([events.addPushed({ event: "alert" }), events.addPushed({ event: "alert" })]).toEqual([true, true]);
  expect(events.addPushed({ raw: "<x>" })).toBe(true);
  // A has two deals, two alerts and the raw event, B its two deals; null counts them together.
  expect([events.count(), events.count("B"), events.count(null)]).toEqual([5, 2, 7]);
});

test("a deal out of the history tells whose it is, and what closed it", () => {
  const events = new EventStore(file, scope);
  // The ticket serves as the time too, so the newest-first answers below run from ticket 5 down to
  // 1.
  const close = (ticket: number, comment: string) => ({ ...deal(ticket, ticket), comment });
  events.addDealsFromHistory([
    { ...close(1, "by hand"), own: true },
    close(2, "[tp 2010]"),
    close(3, "[sl 1990.5]"),
    close(4, "so: 48%"),
    { ...close(5, ""), reason: "CLIENT" },
  ]);
  const told = events.recent().map(({ data }) => data);
  expect(told.map(({ reason }) => reason)).toEqual(["CLIENT", "SO", "SL", "TP", undefined]);
  // The price is taken over for a stop loss, not for the take profit at 2010.
  expect(told.map(({ stop }) => stop)).toEqual([undefined, undefined, 1990.5, undefined, undefined]);
  expect(told.at(-1)?.own).toBe(true);
});

test("what a clock that was ahead has told of a task is taken back, and what was told of it before stays", () => {
  const events = new EventStore(file, scope);
  vi.useFakeTimers({ toFake: ["Date"] });
  // Gives back the real clock even when an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  const tell = (task: number) => events.addPushed({ event: "refused", task, time: Date.now() / 1000 }, "A");
  tell(1);
  vi.setSystemTime(Date.now() + 5 * 3_600_000);
  tell(1);
  tell(2);
  // Back to one second after the start: the first event now lies in the past and the two told
  // later lie almost five hours ahead.
  vi.setSystemTime(Date.now() - 5 * 3_600_000 + 1000);
  events.dropAhead(1, "A");
  // Row 2 is gone. Row 3 is ahead as well but belongs to task 2, so it stays.
  expect(events.recent({ account: "A" }).map(({ id }) => id)).toEqual([3, 1]);
  expect(events.count("A")).toBe(2);
});

test("events come newest first by their own time, of one account or of all", () => {
  const events = new EventStore(file, scope);
  events.addPushed({ event: "alert", id: 1, time: 300 });
  events.addPushed({ event: "alert", id: 2, time: 50 });
  events.addDealsFromHistory([deal(3, 100), deal(4, 200)]);
  events.addPushed({ event: "auto_sl", deal: 5, time: 250 }, "B");
  events.addPushed({ event: "auto_sl", deal: 6, time: 100 }, null);
  // Alerts are known by their id and the others by their deal, so one list of numbers shows the
  // order.
  const read = (query: Parameters<EventStore["recent"]>[0]) =>
    events.recent(query).map(({ data }) => data.id ?? data.deal);
  expect(read({})).toEqual([1, 4, 3, 2]);
  expect(read({ kind: "deal", limit: 1 })).toEqual([4]);
  // The start is included and the end is not: the deal at 100 is there, the alert at 300 isn't.
  expect(read({ sinceUnix: 100, untilUnix: 300 })).toEqual([4, 3]);
  // Events 6 and 3 share the time 100; the one stored later comes first.
  expect(read({ account: null })).toEqual([1, 5, 4, 6, 3, 2]);
  expect(read({ account: null, limit: 2 })).toEqual([1, 5]);
});

test("an event that tells no time has that of its arrival, on the broker's clock as it was last known", () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 8) });
  try {
    const at = (hour: number) => Date.UTC(2026, 0, 5, hour) / 1000;
    const stored = new EventStore(file, scope);
    // Arrives at 08:00 UTC with a broker time of 10:59:59, which makes the broker three hours
    // ahead once the second of delay is rounded away.
    stored.addPushed({ event: "deal", deal: 1, time: at(11) - 1 });
    vi.setSystemTime(at(12) * 1000);
    stored.addPushed({ event: "refused", task: 2 });
    const read = (events: EventStore, sinceUnix: number) =>
      events.recent({ sinceUnix, untilUnix: at(16) }).map(({ data }) => data.task ?? data.deal);
    // Noon UTC is 15:00 at the broker. The event is found from exactly 15:00 and no longer one
    // second later.
    expect([read(stored, 0), read(stored, at(15)), read(stored, at(15) + 1)]).toEqual([[2, 1], [2], []]);
    // As earlier versions have stored it.
    const old = new Database(file);
    old.exec("UPDATE events SET event_time = NULL WHERE kind = 'refused'");
    old.close();
    expect(read(new EventStore(file, scope), at(15))).toEqual([2]);
  } finally {
    vi.useRealTimers();
  }
});

test("a stop that an AI moves on and on is told once, until anything else happens to its position", () => {
  const events = new EventStore(file, scope);
  let time = 100;
  // Each call is one second later than the one before, so the order of the list shows which time a
  // joined change carries.
  const move = (from: number, to: number, { ticket = 7, ai = "mcp:A", level = "sl" } = {}) =>
    events.addAiChange(
      { ai, action: "modify", symbol: "XAUUSD", ticket, changed: { [level]: { from, to } }, time: ++time },
      "A",
    );
  const told = () =>
    events.recent({ kind: AI_CHANGE }).map(({ data: { ticket, changed } }) => [ticket, ...Object.values(changed!)]);
  move(1990, 1991);
  move(5, 6, { ticket: 8 });
  move(1991, 1992);
  move(1992, 1993);
  const first = [7, { from: 1990, to: 1993 }];
  // Three moves have become one, with the first start and the last end. It stands before the
  // change of position 8, so it carries the time of its latest move.
  expect(told()).toEqual([first, [8, { from: 5, to: 6 }]]);
  // This deal is on position 7, so the next move starts a new entry although it continues from
  // 1993.
  events.addDealsFromHistory([deal(1)]);
  move(1993, 1994);
  // By another AI, another level, from where somebody else has put it, and after it was missing.
  move(1994, 1995, { ai: "chat" });
  move(2020, 2030, { ai: "chat", level: "tp" });
  move(1999, 1980, { ai: "chat" });
  move(1980, 0, { ai: "chat" });
  move(0, 1970, { ai: "chat" });
  // The move to 1980 has no entry of its own: the removal that followed joined it, which leaves
  // 1999 to 0. Setting a stop again after that is told separately.
  expect(told().map(([, change]) => (change as { to: number }).to)).toEqual([1970, 0, 2030, 1995, 1994, 1993, 6]);
  expect(events.recent({ limit: 2 })).toHaveLength(2);
});

test("rows of an old installation get the new columns and the first account", () => {
  // Built by hand before a store opens the file: neither table has an account column, and deals
  // are keyed without one.
  const old = new Database(file);
  old.exec(`
    CREATE TABLE events (id INTEGER PRIMARY KEY AUTOINCREMENT, received_at TEXT NOT NULL, kind TEXT NOT NULL,
      source TEXT NOT NULL, dedupe TEXT UNIQUE, event_time INTEGER, data TEXT NOT NULL);
    INSERT INTO events VALUES (1, '', 'deal', 'push', 'deal:77', 5, '{}'), (2, '', 'deal', 'push', 'deal:78', 6, '{}');
    CREATE TABLE equity_log (time INTEGER PRIMARY KEY, balance REAL NOT NULL, equity REAL NOT NULL,
      floating REAL NOT NULL, margin REAL NOT NULL, margin_level REAL, positions INTEGER NOT NULL);
    INSERT INTO equity_log VALUES (10, 1, 1, 0, 0, NULL, 0), (20, 2, 2, 0, 0, NULL, 0);
  `);
  old.close();

  const events = new EventStore(file, scope);
  // Stored before the old rows could be handed over: the deal must not count twice afterwards.
  events.addDealsFromHistory([deal(78)]);
  expect(events.claimLegacy("A")).toBe(2);
  // Deal 78 was there twice, as an old row and as a new one; after the handover it counts once.
  expect(events.count()).toBe(2);
  expect(events.addDealsFromHistory([deal(77), deal(78), deal(79)])).toBe(1);

  const equity = new EquityLog(file, scope);
  const row = { balance: 9, equity: 9, floating: 0, margin: 0, margin_level: null, positions: 0 };
  equity.add({ time: 20, ...row });
  // Of the two old rows just the one at 10 is handed over, since A already has a row at 20.
  // Nothing is then left for B.
  expect(equity.claimLegacy("A")).toBe(1);
  expect(equity.claimLegacy("B")).toBe(0);
  expect(equity.list().map(({ time, balance }) => [time, balance])).toEqual([
    [10, 1],
    [20, 9],
  ]);
});

test("equity: one row a second for each account", () => {
  const equity = new EquityLog(file, scope);
  const row = { balance: 1, equity: 1, floating: 0, margin: 0, margin_level: null, positions: 0 };
  for (const owner of ["A", "B", null]) {
    equity.add({ ...row, time: 10 }, owner);
    // A second row for the same second replaces the first, so the list shows equity 2.
    equity.add({ ...row, time: 10, equity: 2 }, owner);
  }
  equity.add({ ...row, time: 5 });
  expect(equity.list().map(({ time, equity }) => [time, equity])).toEqual([
    [5, 1],
    [10, 2],
  ]);
  // Three owners at 10 and A once more at 5 make four. The row without an account is an owner of
  // its own here.
  expect([equity.count(), equity.count(null), equity.list(0, null).length]).toEqual([2, 4, 4]);
});

test("journal notes are found by account, time and tag, and removed only by their account", () => {
  const journal = new Journal(file, scope);
  const at = (minute: number) => new Date(Date.UTC(2026, 0, 5, 10, minute));
  const first = journal.add({ note: "one", tags: [" Breakout ", "", "FOMO"], ticket: 5 }, at(0));
  journal.add({ note: "two", symbol: "EURUSD" }, at(30));
  const foreign = journal.add({ note: "three", account: "B", tags: ["fomo"] }, at(60));

  // Tags are trimmed and put in lower case, and the empty one is dropped. The search below ignores
  // case likewise.
  expect(first.tags).toEqual(["breakout", "fomo"]);
  expect(journal.list({ tag: "Fomo" })).toEqual([first]);
  // The note at minute 30 is left out, as the end isn't part of the range.
  expect(journal.list({ since: at(0), until: at(30) })).toEqual([first]);
  expect(journal.list({ account: null }).map(({ note }) => note)).toEqual(["three", "two", "one"]);
  expect(journal.tags()).toEqual([
    { account: "A", tags: ["breakout", "fomo"] },
    { account: "B", tags: ["fomo"] },
  ]);
  expect(journal.remove(foreign.id)).toBe(false);
  // While A was connected the note of B stayed; with no account connected, nothing holds the
  // removal back.
  account = undefined;
  expect(journal.remove(foreign.id)).toBe(true);
});

test("a note that was put back in another way is there once, and told as back", () => {
  const journal = new Journal(file, scope);
  const note = journal.add({ note: "mine" });
  const before = journal.snapshot();
  journal.remove(note.id);
  journal.restore(before);
  // The restore has already brought the row back, and putBack must answer true without adding a
  // second one.
  expect(journal.putBack(note.id)).toBe(true);
  expect(journal.list()).toEqual([note]);
});

test("a restore brings back the whole account, or undoes one piece of work and leaves what others did since", () => {
  const journal = new Journal(file, scope);
  const notes = () => journal.list().map(({ id, note }) => `${id} ${note}`);
  journal.add({ note: "mine" });
  journal.add({ note: "deleted by the AI" });
  journal.add({ note: "elsewhere", account: "B" });
  const before = journal.snapshot();
  journal.remove(2);
  journal.add({ note: "by the AI" });
  journal.add({ note: "by the AI, then deleted by me" });
  // The work between the two snapshots removed note 2 and added 4 and 5. What follows is the
  // user's own doing.
  const after = journal.snapshot();
  journal.remove(5);
  journal.remove(1);
  journal.add({ note: "mine since" });

  // Note 2 comes back and 4 goes, which makes two. Note 1 stays deleted and 6 stays, since both
  // changed after the work; 5 is gone already.
  expect(journal.restore(before, "A", after)).toBe(2);
  expect(notes()).toEqual(["6 mine since", "2 deleted by the AI"]);
  // Without the second list the account becomes what it was: 1 returns and 6 goes.
  expect(journal.restore(before)).toBe(2);
  expect(notes()).toEqual(["2 deleted by the AI", "1 mine"]);
  expect(journal.restore(before)).toBe(0);
  expect(journal.list({ account: "B" })).toHaveLength(1);
});

test("watchlists: one of a name whatever its letter case, also after an undo", () => {
  const changed = vi.fn();
  const lists = new WatchlistStore(file, scope, changed);
  const before = lists.snapshot();
  lists.save("gold", ["XAUUSD", " EURUSD ", "XAUUSD", ""]);
  expect(lists.save(" Gold", ["XAUUSD"])).toMatchObject({ name: "gold", symbols: ["XAUUSD"] });
  lists.save("Majors", ["EURUSD"]);
  // A list may take its own name in another case; the clash below is with a different list.
  expect(lists.rename("GOLD", "Gold").name).toBe("Gold");
  expect(() => lists.rename("gold", "majors")).toThrow('a watchlist named "Majors" already exists');
  expect(() => lists.rename("x", "y")).toThrow('no watchlist named "x" on this account');
  expect(lists.list().map(({ name }) => name)).toEqual(["Gold", "Majors"]);
  // Three saves and one rename. The two refused renames must not announce a change.
  expect(changed.mock.calls).toEqual([["A"], ["A"], ["A"], ["A"]]);

  const renamed = lists.snapshot();
  lists.rename("Gold", "gold");
  // Rows are matched by name in lower case, so "gold" and "Gold" are one row replaced, not one
  // removed and one added.
  expect(lists.restore(renamed, "A", lists.snapshot())).toBe(1);
  expect(lists.list().map(({ name }) => name)).toEqual(["Gold", "Majors"]);

  // Eighteen more beside Gold and Majors reach the limit of 20. Saving over an existing list still
  // works then.
  for (let i = 3; i <= 20; i++) lists.save(`list ${i}`, ["EURUSD"]);
  expect(() => lists.save("one more", ["EURUSD"])).toThrow("at most 20 watchlists per account: delete one first");
  expect(lists.save("majors", ["GBPUSD"]).symbols).toEqual(["GBPUSD"]);
  // The first snapshot was empty, so going back to it removes the 20 lists.
  expect(lists.restore(before)).toBe(20);

  account = undefined;
  expect(lists.list()).toEqual([]);
  expect(() => lists.save("x", ["EURUSD"])).toThrow("no account is connected yet: a watchlist belongs to an account");
});

test("a script keeps its status until its code changes", () => {
  const scripts = new ScriptStore(file);
  const { id } = scripts.add(" Mine ", "pane()");
  scripts.setStatus(id, "ok");
  expect(scripts.update(id, { name: "Yours" })).toMatchObject({ name: "Yours", status: "ok" });
  // One trailing space is enough to count as new code, so the old outcome no longer holds.
  expect(scripts.update(id, { code: "pane(); " })).toMatchObject({ code: "pane(); ", status: null });
  expect(() => scripts.update(id, { code: "x".repeat(20_001) })).toThrow("a script is at most 20000 characters");
  expect(() => scripts.update(99, {})).toThrow("script 99 not found");
  // Starts at 1 because one script is stored already: 49 more make 50.
  for (let i = 1; i < MAX_SCRIPTS; i++) scripts.add("more", "1");
  expect(() => scripts.add("more", "1")).toThrow("there are already 50 scripts; delete one first");
});
