/*
 * Checks which account a call reaches when two simulated terminals are connected, and when it is
 * refused instead. Before each test a new core starts with the demo account active. Calls made
 * through `client` share one thread, which carries what that client has read and ordered so far;
 * calls made straight on `core` have no such past. A typical test lets a client work on one
 * account, makes the other active, and then looks at the account in the answer, the text of the
 * refusal and the count of orders at each terminal.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runAutomations } from "../core/automation/runner.ts";
import { begin, type TaskAtWork, type Thread } from "../core/call/call.ts";
import type { AppRequest } from "../core/runtime.ts";
import { TerminalAsks } from "../main/ai/terminal-asks.ts";
import type { HeldTask } from "../shared/no-order.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";
import { goldWatch } from "./watch-plan.ts";
import "./owners-call.ts";

/**
 * These keys join server and login, and must fit the terminals that `beforeEach` starts.
 */
const [DEMO, REAL] = ["Demo:1", "Real:2"];

let core: Awaited<ReturnType<typeof startCore>>;
let terminals: SimulatedTerminal[];
/**
 * What the core has asked of the app window. Some tests empty it halfway, to see only what comes
 * after that.
 */
let asked: AppRequest[];

beforeEach(async () => {
  asked = [];
  // Records each request and answers with an empty object, so a test can tell whether a call got
  // as far as the window.
  const app = async (request: AppRequest) => {
    asked.push(request);
    return {};
  };
  core = await startCore({ hooks: { app } });
  // They start one after the other. The tests count on the first, the demo account, being the
  // active one, and on this order when they read `sent()`.
  terminals = [
    await core.terminal({ login: 1, server: "Demo" }),
    await core.terminal({ login: 2, server: "Real", tradeMode: "real" }),
  ];
  // Only the demo account gets an alias, so refusals call it "Practice" and the other one by its
  // key, "Real:2".
  core.rt.book.setAlias(DEMO, "Practice");
  for (const terminal of terminals) terminal.setPrice("XAUUSD", 4000, 20);
});
afterEach(() => core.stop());

/**
 * Orders that reached each terminal, the demo one first: [1, 0] is one order there and none at the
 * real one. Previews and refused calls must leave it unchanged.
 */
const sent = () => terminals.map(({ sent }) => sent);

/**
 * Both names are cleared before either is set, so two accounts can swap names without ever holding
 * the same one at once.
 */
function name(demo: string | null, real: string | null): void {
  for (const key of [DEMO, REAL]) core.rt.book.setAlias(key, null);
  core.rt.book.setAlias(DEMO, demo);
  core.rt.book.setAlias(REAL, real);
}

/** A client whose calls belong together. */
const client = (thread: Thread, name?: string) => (tool: string, input?: object) =>
  begin({ kind: "ai", client: "mcp", name }, () => core.call(tool, { ...input }), { thread });

// The thread starts empty and takes the demo account from its first answer. After the switch,
// reading follows the active account, while whatever would change something needs an account's
// name as long as the two differ.
test("an order of a client that names no account is refused while its user has changed to another", async () => {
  const call = client({});
  expect(await call("get_positions")).toMatchObject({ account: DEMO });
  core.rt.setActive(REAL);
  // Its reading goes on. A price doesn't tell that its user talks about the other account now.
  expect(await call("get_symbol_info", { symbol: "XAUUSD" })).toMatchObject({ account: REAL });
  const buy = { symbol: "XAUUSD", side: "BUY" };
  await expect(call("quick_order", buy)).rejects.toThrow('go to "Real:2", while you were working on "Practice"');
  expect(sent()).toEqual([0, 0]);
  // The alias is found whatever its case. Naming the account lets the order through, but the
  // client still works on the demo account while the real one is active, so the next calls without
  // a name are refused as well.
  expect(await call("quick_order", { ...buy, account: "practice" })).toMatchObject({ account: DEMO });
  // Tried twice, because a refusal must not count as the client's having learned of the switch:
  // simply repeating the call may not get it through.
  for (const tool of ["close_all_now", "close_all_now"]) await expect(call(tool)).rejects.toThrow('"Real:2"');
  // Every terminal numbers its alerts from 1.
  const [, real] = terminals;
  // Set outside any client, so the real account owns an alert with id 1. The updates and deletions
  // below would hit exactly that one if they weren't refused.
  await core.call("set_alert", { kind: "equity_below", value: 100, account: REAL });
  for (const [tool, input] of [
    ["set_alert", { kind: "equity_below", value: 50 }],
    ["update_alert", { id: 1, value: 50 }],
    ["delete_alert", { which: 1 }],
    ["delete_alert", { which: "all" }],
  ] as const) {
    await expect(call(tool, input)).rejects.toThrow('"Real:2"');
  }
  // The one command is that of the alert set above; none of the four refused calls got to the
  // terminal.
  expect(real.commands("alert_set")).toHaveLength(1);
  expect(real.commands("alert_del")).toEqual([]);
  // Naming the real account moves the client there. It is also the active one, so from here on
  // calls need no name again.
  expect(await call("quick_order", { ...buy, account: REAL })).toMatchObject({ account: REAL });
  expect(await call("get_positions")).toMatchObject({ account: REAL });
  expect(sent()).toEqual([1, 1]);

  // Whoever reads a plan there takes it for one of that account.
  core.rt.setActive(DEMO);
  // Now the other way round: the client works on the real account while the demo one is active, so
  // the refusals quote "Real:2" as the account it was working on.
  const plan = { symbol: "XAUUSD", side: "BUY", entry_from: 3990, sl: 3900 };
  await expect(call("save_trade_plan", plan)).rejects.toThrow('"Real:2"');
  await expect(call("add_journal_note", { note: "Bought" })).rejects.toThrow('"Real:2"');
  // The refused note must not have been written to the account that was active at the time.
  expect(await core.call("get_journal", { account: DEMO })).toEqual([]);
  const wish = { key: "lots", text: "Never more than 0.05 lots" };
  await expect(call("set_preference", { ...wish, applies_to: "account" })).rejects.toThrow('"Real:2"');
  // Without `applies_to` the wish isn't tied to an account, so there is nothing to mistake and it
  // is saved.
  await call("set_preference", wish);
  // Its text is changed where it stands.
  const own = { key: "stops", text: "A stop of 10 dollars", account: DEMO };
  await core.call("set_preference", { ...own, applies_to: "account" });
  // This call doesn't say that it is about an account, but the key "stops" already belongs to the
  // demo one, and the change would land there.
  await expect(call("set_preference", { key: "stops", text: "12 dollars" })).rejects.toThrow('"Real:2"');
  const routine = { name: "Morning", steps: [{ do: "ask_ai", prompt: "Look at gold" }] };
  await expect(call("save_routine", { ...routine, schedule: { at_wib: "08:30" } })).rejects.toThrow('"Real:2"');
  // The same routine without its schedule is tied to no account and may be saved. Running it would
  // act on one, so that is refused again.
  await call("save_routine", routine);
  await expect(call("run_routine", { name: "Morning" })).rejects.toThrow('"Real:2"');
  await expect(call("switch_watch", { name: "Gold", enabled: false })).rejects.toThrow('"Real:2"');

  // The team would trade there by itself.
  await expect(call("open_team_case", { symbol: "XAUUSD", request: "buy" })).rejects.toThrow('"Practice"');
  // The refusal has to come before a case is opened, not after the team has begun.
  expect(core.rt.team.running()).toEqual([]);
});

// Each entry of `began` is another way to start on the demo account, among them calls that read
// all accounts or only list them. Whichever it was, the first order after the switch needs a name.
test("a client whose user has changed the account names one before it orders again, whatever it has read since", async () => {
  const buy = { symbol: "XAUUSD", side: "BUY" };
  const began = [
    ["get_positions"],
    ["get_symbol_info", { symbol: "XAUUSD" }],
    ["get_positions", { account: "all" }],
    ["get_positions", { account: DEMO }],
    ["list_accounts"],
    ["bridge_status"],
  ] as const;
  for (const [tool, input] of began) {
    // The pass before has left the real account active.
    core.rt.setActive(DEMO);
    // Each pass has a client name of its own, since a client that returns under a known name goes
    // on with the accounts of its earlier thread.
    const call = client({}, tool);
    await call(tool, input);
    core.rt.setActive(REAL);
    // Both readings already come from the real account and say so, and still the order after each
    // is refused: having read the new account doesn't prove that the client noticed the change.
    for (const look of ["get_positions", "get_account_summary"]) {
      expect(await call(look)).toMatchObject({ account: REAL });
      await expect(call("close_all_now"), tool).rejects.toThrow('go to "Real:2", while you were working on "Practice"');
    }
    await expect(call("preview_order", buy)).rejects.toThrow('call again with "account"');
    // Once is enough.
    await call("preview_order", { ...buy, account: REAL });
    expect(await call("preview_order", buy)).toMatchObject({ account: REAL });
  }
  // Only previews got through, and a preview sends no order.
  expect(sent()).toEqual([0, 0]);
});

// A client can have several accounts in mind. Reading adds one to them; only naming one for an
// order narrows them down to that one.
test("an order that names no account is for the active one only if its client has read of no other since it named one", async () => {
  const buy = { symbol: "XAUUSD", side: "BUY" };
  const call = client({});
  // Of two accounts that it reads together it may mean either, whichever answer comes last.
  for (const names of [[DEMO, REAL], [REAL, DEMO], ["all"]]) {
    // Both readings run at once, so the result may not hang on which answer arrives last. "all"
    // must have the same effect as the two names.
    await Promise.all(names.map((account) => call("get_positions", { account })));
    await expect(call("close_all_now")).rejects.toThrow('working on "Real:2"');
  }
  // Whoever is refused reads again, and gets the active one's.
  expect(await call("get_positions")).toMatchObject({ account: DEMO });
  // The active account's answer came last, yet the real one that was read earlier still counts, so
  // reading again is no way round the refusal.
  await expect(call("close_all_now")).rejects.toThrow('working on "Real:2"');
  // Naming the demo account for an order drops the real one from what the client may mean, and the
  // preview after it needs no name.
  expect(await call("quick_order", { ...buy, account: DEMO })).toMatchObject({ account: DEMO });
  expect(await call("preview_order", buy)).toMatchObject({ account: DEMO });

  core.rt.setActive(REAL);
  expect(await call("get_positions")).toMatchObject({ account: REAL });
  core.rt.setActive(DEMO);
  // The question that it answers by now may have come from the other one.
  expect(await call("get_positions")).toMatchObject({ account: DEMO });
  // The active account is the same as at the last order, but the client has read the real one in
  // between, and that is enough to refuse.
  await expect(call("close_all_now")).rejects.toThrow('go to "Practice", while you were working on "Real:2"');
  expect(sent()).toEqual([1, 0]);
});

// Here the client does name an account, but the name has moved to another one since. An order by
// that name could reach an account that the client never meant.
test("a name that its user has given to another account since a client knew it is refused until that names one for sure", async () => {
  const buy = { symbol: "XAUUSD", side: "BUY", account: "savings" };
  const isNow = '"savings" is now the name of Real:2, and was that of Demo:1';
  // A client may have learned the name by using it or from the list of accounts; both must lead to
  // the same refusal.
  for (const [tool, input] of [["get_positions", { account: "Savings" }], ["list_accounts"]] as const) {
    name("Savings", null);
    const call = client({});
    await call(tool, input);
    // "Savings" goes from the demo account to the real one, without the client being told.
    name("Old", "Savings");
    // Reading goes on, and names the account.
    expect(await call("get_symbol_info", { symbol: "XAUUSD", account: "Savings" })).toMatchObject({ account: REAL });
    // The second try must fail like the first, although the first refusal has explained who holds
    // the name now.
    for (const order of ["quick_order", "quick_order"]) await expect(call(order, buy), tool).rejects.toThrow(isNow);
    expect(sent()).toEqual([0, 0]);
    // The key can't be mistaken. Once the client has used it for an order, the name "savings" is
    // accepted for that same account.
    await call("preview_order", { ...buy, account: REAL });
    expect(await call("preview_order", buy)).toMatchObject({ account: REAL });
  }
});

// A new thread has no reading of its own to compare with, so the check has to rest on who held the
// name before.
test("a client that joins anew may still know an account by the name that another one has by now", async () => {
  const buy = { symbol: "XAUUSD", side: "BUY" };
  name("Shop", "Home");
  expect(await client({})("preview_order", { ...buy, account: "Home" })).toMatchObject({ account: REAL });
  // The two accounts swap their names: "Home" was the real one and is the demo one from here on.
  name("Home", "Shop");
  const call = client({});
  const refusal = '"Home" is now the name of Demo:1, and was that of Real:2 until 2';
  await expect(call("close_all_now", { account: "Home" })).rejects.toThrow(refusal);
  // Reading by the disputed name is answered for its present holder, with the account in the
  // answer. It doesn't settle the matter: the same order is refused again right after it.
  expect(await call("get_positions", { account: "Home" })).toMatchObject({ account: DEMO });
  await expect(call("close_all_now", { account: "Home" })).rejects.toThrow(refusal);
  // Whoever has to name an account is told names that are taken.
  core.rt.setActive(REAL);
  // The demo account is called "Home" at this point, but the message gives its key, because this
  // client can't rely on either of the swapped names.
  await expect(call("quick_order", buy)).rejects.toThrow('go to "Real:2", while you were working on "Demo:1"');
  // A talk that began since knows no other account by that name.
  const since = new Date(Date.now() + 1).toISOString();
  // `since` lies a millisecond ahead of the clock, so it is later than the swap even if both fall
  // into the same millisecond.
  expect(await client({ since })("preview_order", { ...buy, account: "Home" })).toMatchObject({ account: DEMO });

  name("Shop", "Home");
  const again = client({});
  await expect(again("preview_order", { ...buy, account: "Home" })).rejects.toThrow("was that of Demo:1");
  // The order of the two matters: the key first settles which account is meant, and only then does
  // "Home" pass.
  for (const account of [REAL, "Home"]) {
    expect(await again("preview_order", { ...buy, account })).toMatchObject({ account: REAL });
  }
  expect(sent()).toEqual([0, 0]);
});

// Each `client({})` begins a new thread, so the name "robot" is all that links the calls. A
// preview is enough to count as its last order.
test("a client that has just ordered and comes back goes on where it was", async () => {
  const buy = { symbol: "XAUUSD", side: "BUY" };
  await client({}, "robot")("preview_order", buy);
  core.rt.setActive(REAL);
  await expect(client({}, "robot")("close_all_now")).rejects.toThrow('working on "Practice"');
  // A client under another name has no past here, and simply gets the active account.
  expect(await client({}, "another")("preview_order", buy)).toMatchObject({ account: REAL });
});

// The last order of "robot" was on the real account, which is active again at the end. It is
// refused nonetheless, because in between it has read the demo account and set an alert there.
test("a client that comes back means the accounts that it has read and worked on since its last order, too", async () => {
  const buy = { symbol: "XAUUSD", side: "BUY" };
  core.rt.setActive(REAL);
  await client({}, "robot")("preview_order", buy);
  core.rt.setActive(DEMO);
  const call = client({}, "robot");
  await call("get_positions");
  await call("set_alert", { kind: "equity_below", value: 5000, account: DEMO });
  core.rt.setActive(REAL);
  const refusal = 'go to "Real:2", while you were working on "Practice"';
  await expect(client({}, "robot")("quick_order", buy)).rejects.toThrow(refusal);
  // Also once the program has ended.
  await core.rt.stop();
  // The same folder, but a new core: the refusal can only come from what was kept on disk.
  const later = await startCore({ folder: core.folder });
  later.rt.setActive(REAL);
  const back = () => later.call("quick_order", buy);
  // `client` is bound to the core that has stopped, so this call is put together by hand with the
  // later one.
  await expect(begin({ kind: "ai", client: "mcp", name: "robot" }, back, { thread: {} })).rejects.toThrow(refusal);
  // `afterEach` stops only the core of `beforeEach`; this second one has to be stopped here.
  await later.stop();
});

test("a conversation goes on with the account that it was about, also once the program has ended", async () => {
  // Every call makes a new thread object, so only the number of the talk ties the calls of a
  // conversation together.
  const ask = (talk: number, tool: string, input = {}) =>
    begin({ kind: "ai", client: "chat" }, () => core.call(tool, input), {
      account: core.rt.accounts.get(core.rt.active!),
      thread: { talk },
    });
  await ask(1, "get_positions");
  core.rt.setActive(REAL);
  const buy = { symbol: "XAUUSD", side: "BUY" };
  await expect(ask(1, "preview_order", buy)).rejects.toThrow('while you were working on "Practice"');
  // Talk 2 begins after the switch and has nothing to go back to, so the same preview goes to the
  // active account.
  expect(await ask(2, "preview_order", buy)).toMatchObject({ account: REAL });
});

// Answers come without an account as long as the client is where it began. Once another one is
// active they have to carry its key, or the client would take them for its own account's.
test("no answer of one account is taken for another's, and one that works on a single account reads no more for it", async () => {
  const call = client({});
  expect(await call("list_auto_stops")).toEqual([]);
  expect(await call("get_symbol_info", { symbol: "XAUUSD" })).not.toHaveProperty("account");
  core.rt.setActive(REAL);
  expect(await call("get_symbol_info", { symbol: "XAUUSD" })).toMatchObject({ account: REAL, bid: 4000 });
  // It changes nothing, but it would spend its time watching an account that the client may not
  // mean, so it is refused like an order.
  await expect(call("wait_for_event", { timeout_seconds: 1 })).rejects.toThrow('you were working on "Practice"');
  // An empty list has no field to hold the account, so the list is wrapped in an object together
  // with it.
  expect(await call("list_auto_stops")).toEqual({ account: REAL, answer: [] });
  // An error is an answer too, and has to say whose positions are missing.
  await expect(call("render_grid_report", { symbol: "XAUUSD" })).rejects.toThrow(`account ${REAL}: No open positions`);
  expect(await call("list_auto_stops", { account: "practice" })).toEqual([]);
});

test("an AI that names no account changes and deletes nothing of one that it may not mean", async () => {
  const { rt } = core;
  const call = client({});
  await call("get_account_summary");
  rt.setActive(REAL);
  const reference = { symbol: "XAUUSD" };
  // These are put straight into the real account's stores, so that each call below has something
  // there that it could change or delete.
  const [list, line] = await rt.withAccount(REAL, () => [
    rt.watchlists.save("Majors", ["XAUUSD"]),
    rt.drawings.add({ ...reference, kind: "hline", points: [{ t: 0, p: 4000 }], source: "ai-mcp" }),
  ]);
  const note = rt.journal.add({ note: "Patience", account: REAL });
  for (const [tool, input] of [
    ["rename_watchlist", { name: list.name, new_name: "Old" }],
    ["delete_watchlist", { name: list.name }],
    ["save_chart_drawing", { id: line.id, text: "mine" }],
    ["delete_chart_drawing", { id: line.id }],
    ["delete_chart_drawings", reference],
    ["draw_chart_analysis", reference],
    ["delete_journal_note", { id: note.id }],
  ] as const) {
    await expect(call(tool, input), tool).rejects.toThrow('go to "Real:2", while you were working on "Practice"');
  }
  // What its user looks at is no account's own.
  asked = [];
  // Opening a screen touches no account, so the same client may do it without a name, and exactly
  // one request reaches the window.
  await call("open_screen", { screen: "order" });
  expect(asked).toHaveLength(1);
  // That the list can still be removed shows that the refused deletion and renaming have left it
  // in place.
  expect(await call("delete_watchlist", { name: list.name, account: REAL })).toMatchObject({ removed: true });
});

// With all accounts on view, the active one no longer shows what the user means. So even a client
// that has read nothing but the active account must name one to order.
test("while the window shows all accounts, an order needs its account's name", async () => {
  const call = client({});
  core.rt.allShown = true;
  // What it reads is about the account that was open before; that doesn't make it the one that is meant.
  expect(await call("get_positions")).toMatchObject({ account: DEMO });
  for (const tool of ["close_all_now", "close_all_now"]) {
    await expect(call(tool)).rejects.toThrow('shows all accounts together: this would go to "Practice"');
  }
  expect(await call("quick_order", { symbol: "XAUUSD", side: "BUY", account: REAL })).toMatchObject({ account: REAL });
  core.rt.allShown = false;
  // The order above has moved the client to the real account, while the demo one is still active.
  // Back in the view of a single account, the usual refusal applies.
  await expect(call("close_all_now")).rejects.toThrow('you were working on "Real:2"');
  expect(sent()).toEqual([0, 1]);
  // AI Chat was asked then, and begins only now.
  const buy = () => core.call("preview_order", { symbol: "XAUUSD", side: "BUY" });
  const asked = begin({ kind: "ai", client: "chat" }, buy, { thread: { talk: 1 } });
  await expect(asked).rejects.toThrow('you were working on "Real:2"');
});

// An AI in the terminal may call its first tool long after its user typed. What counts is the
// account that was active at the time of typing, kept for each session.
test("what its user asks an AI in the terminal begins on the account that was active then, in each session by itself", async () => {
  const asks = new TerminalAsks();
  const ai = (session: number, task?: Thread["task"]) => {
    const by = { kind: "ai", client: "terminal" } as const;
    const thread: Thread = { ...asks.follow(session), task };
    return (tool: string, input = {}) => begin(by, () => core.call(tool, input), { thread });
  };
  // Plays the user: makes the account active, then notes that something was typed in this session.
  // The order matters, as the note is about the account that is active at that moment.
  const askOn = (account: string, session: number) => {
    core.rt.setActive(account);
    asks.note(session, core.rt);
  };
  // It has called nothing there since its user has gone on.
  const [first, second, unknown] = [ai(1), ai(2), ai(Number.NaN)];
  // All three begin on the demo account, so a later refusal can only come from what is noted
  // afterwards.
  for (const call of [first, second, unknown]) await call("close_all_now");
  askOn(REAL, 1);
  core.rt.setActive(DEMO);
  const refusal = 'go to "Practice", while you were working on "Real:2"';
  // The real account was active when session 1 was asked. NaN fits no session, so this client
  // could be the one that was asked, and is refused as well.
  for (const call of [first, unknown]) await expect(call("close_all_now")).rejects.toThrow(refusal);
  // Nothing was typed in session 2, and the note for session 1 must not spill over.
  expect(await second("close_all_now")).toMatchObject({ account: DEMO });
  expect(await first("close_all_now", { account: DEMO })).toMatchObject({ account: DEMO });
  expect(await first("close_all_now")).toMatchObject({ account: DEMO });

  // What it was asked for during a scheduled task comes after that.
  let task: TaskAtWork | undefined = { id: 7, account: DEMO, isSure: true };
  // The function reads `task` anew at every call, so the assignments below change what this same
  // client works for.
  const atTask = ai(3, () => task);
  askOn(REAL, 3);
  core.rt.setActive(DEMO);
  // While it is sure that the call is for the task, the task's account decides, and the question
  // typed on the real account waits.
  expect(await atTask("close_all_now")).toMatchObject({ account: DEMO });
  // The loop assigns to `task` itself: first a task that the call may not belong to, then none. In
  // both cases the user's question counts again, which was asked on the real account.
  for (task of [{ id: 7, account: DEMO, isSure: false }, undefined]) {
    await expect(atTask("close_all_now")).rejects.toThrow(refusal);
  }

  // An AI that ended before it called anything is taken up again in another tab.
  await second("close_all_now", { account: DEMO });
  askOn(REAL, 4);
  askOn(DEMO, 5);
  // Session 5 was asked on the demo account, which is active, so by itself it would pass. The
  // refusal stems from session 4, whose question no call has followed yet.
  await expect(ai(5)("close_all_now")).rejects.toThrow(refusal);
});

// Stricter than outside a task: a reading without a name is refused too, since nobody may be there
// to notice that the figures are another account's.
test("at work for a scheduled task a client names its account while another one is active, also to read", async () => {
  let task: TaskAtWork | undefined = { id: 7, account: DEMO, isSure: true };
  const call = client({ task: () => task });
  expect(await call("get_positions")).toMatchObject({ account: DEMO });
  core.rt.setActive(REAL);
  for (const tool of ["get_positions", "get_positions", "close_all_now"]) {
    await expect(call(tool)).rejects.toThrow('is for account "Practice", and "Real:2" is the active one');
  }
  expect(await call("get_positions", { account: "Practice" })).toMatchObject({ account: DEMO });
  // Its user has typed since: this may be for the task, or for them.
  task = { id: 7, account: DEMO, isSure: false };
  await expect(call("close_all_now")).rejects.toThrow("when in doubt, ask the user");
  task = undefined;
  // Without a task the usual rule is back, and reading follows the active account.
  expect(await call("get_positions")).toMatchObject({ account: REAL });
});

// Naming an account is not enough here. The task's own text has to mention it, or the client could
// carry a task over to an account that its user never spoke of.
test("for a scheduled task a client acts on another account only if the task speaks of that", async () => {
  const schedule = (prompt: string) => core.call("schedule_task", { prompt, in_minutes: 5, account: DEMO });
  const { id } = await schedule("Buy 0.01 gold");
  let task: TaskAtWork = { id, account: DEMO, isSure: true };
  const call = client({ task: () => task });
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01, account: REAL };
  const acts = [
    ["quick_order", order],
    ["close_all_now", { account: REAL }],
    ["schedule_task", { prompt: "Buy gold", in_minutes: 5, account: REAL }],
  ] as const;
  for (const [tool, input] of acts) await expect(call(tool, input)).rejects.toThrow('does not speak of "Real:2"');
  expect(sent()).toEqual([0, 0]);
  // Reading another account stays allowed, whatever the task says.
  expect(await call("get_positions", { account: REAL })).toMatchObject({ account: REAL });
  // The same client gets the id of a task whose prompt contains "Real:2", and the very call that
  // was refused above goes through.
  task = { ...task, id: (await schedule("Close all on Real:2 as well")).id };
  expect(await call("close_all_now", { account: REAL })).toMatchObject({ account: REAL });
});

test("for a task that its user has stopped a client reads on, but trades nothing and leaves nothing to others", async () => {
  let stopped: number | undefined;
  const call = client({ stoppedTask: () => stopped });
  // The token is fetched before the stop, so that `confirm_trade` below fails because of the stop
  // and not for want of a valid token.
  const { confirm_token } = await call("preview_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01 });
  stopped = 7;
  const later = { prompt: "close everything", in_minutes: 5 };
  for (const [tool, input] of [
    ["close_all_now", {}],
    ["preview_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01 }],
    ["confirm_trade", { confirm_token }],
    ["schedule_task", later],
  ] as const) {
    await expect(call(tool, input)).rejects.toThrow("the user has stopped scheduled task 7");
  }
  expect(await call("get_positions")).toMatchObject({ account: DEMO });
  expect(sent()).toEqual([0, 0]);
  // The state is asked for at each call, so the client may schedule again as soon as the stop is
  // gone.
  stopped = undefined;
  expect(await call("schedule_task", later)).toMatchObject({ account: DEMO });
});

test("for a task that the computer has slept over a client closes, but opens nothing and leaves nothing to others", async () => {
  let overslept = false;
  const call = client({ overslept: () => overslept });
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  // Prepared while all was well: a preview from before the sleep must not be a way to open a
  // position after it.
  const { confirm_token } = await call("preview_order", order);
  overslept = true;
  for (const [tool, input] of [
    ["preview_order", order],
    ["quick_order", order],
    ["confirm_trade", { confirm_token }],
    ["schedule_task", { prompt: "buy gold", in_minutes: 5 }],
  ] as const) {
    await expect(call(tool, input)).rejects.toThrow("the computer has slept since the user asked for this");
  }
  // Closing is still allowed, as it only takes risk away, whereas an entry may rest on prices that
  // are long gone.
  expect(await call("close_all_now")).toMatchObject({ account: DEMO });
});

test("for a task that wants no new order a client prepares, closes and reports, but sends none and leaves none to others", async () => {
  let task: HeldTask | undefined = { task: 7, said: "Ask me first", by: "user" };
  const call = client({ orderlessTask: () => task });
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  // Unlike for a stopped task, a preview is allowed here. Sending it is what is held back, and the
  // refusal quotes the user's words.
  const { confirm_token } = await call("preview_order", order);
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow(
    'New orders of scheduled task 7, which you work for, since the user wrote "Ask me first"',
  );
  for (const [tool, input] of [
    ["quick_order", order],
    ["place_bracket_order", { ...order, sl: 1, tps: [9999] }],
    ["schedule_task", { prompt: "buy gold", in_minutes: 5 }],
  ] as const) {
    await expect(call(tool, input)).rejects.toThrow(
      "Scheduled task 7, which you work for, opens nothing without its user",
    );
  }
  expect(sent()).toEqual([0, 0]);
  // Whether a task may be left to others depends on its prompt: "buy gold" was refused above,
  // while one that only reports is accepted.
  expect(await call("schedule_task", { prompt: "only report on gold", in_minutes: 5 })).toMatchObject({
    account: DEMO,
  });
  expect(await call("close_all_now")).toMatchObject({ account: DEMO });
  task = undefined;
  // The refusal has not used up the token, so the prepared order can be carried out once the
  // restriction is lifted.
  expect(await call("confirm_trade", { confirm_token })).toMatchObject({ executed: true });
});

test.each([
  [true, "closing goes out at once"],
  [false, "only after the user explicitly approves"],
])("a preview for such a task says what becomes of it, where the terminal's AI sends: %s", async (sends, said) => {
  const { opts } = core.rt.accounts.get(DEMO)!.guard;
  // Only `terminalSends` is set; the other rules remain those in force.
  vi.spyOn(opts, "rules").mockReturnValue({ ...core.rt.rules(), terminalSends: sends });
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  const thread: Thread = { orderlessTask: () => ({ task: 7, said: "Ask me first", by: "user" }) };
  const { next } = await begin({ kind: "ai", client: "terminal" }, () => core.call("preview_order", order), { thread });
  expect(next).toContain(said);
});

// Both routines begin with a step that only changes the look. If the refusal came as late as the
// chart step, the window would already have been changed.
test("what the window would do for an account that it doesn't show is refused before anything is done", async () => {
  const look = { do: "look", theme: "dark" };
  await core.call("save_routine", { name: "Chart", steps: [look, { do: "chart", symbol: "XAUUSD" }] });
  await core.call("save_routine", { name: "Ask", steps: [look, { do: "ask_ai", prompt: "look at gold" }] });
  core.rt.setActive(REAL);
  asked = [];
  const account = DEMO;
  const refusal = 'for account "Practice", while the app window shows "Real:2"';
  await expect(core.call("run_routine", { name: "Chart", account })).rejects.toThrow(refusal);
  // Not even the look step was played, so the whole routine was checked before its first step.
  expect(asked).toEqual([]);
  const mark = { symbol: "XAUUSD", price: 4000, account };
  await expect(core.call("highlight_on_chart", mark)).rejects.toThrow(refusal);

  expect(await core.call("run_routine", { name: "Ask", account })).toMatchObject({ completed: true });
  // The prompt has become a task of the demo account, although the window shows the real one.
  expect(core.rt.automations.list("task")).toMatchObject([{ account: DEMO, data: { prompt: "look at gold" } }]);
});

test("an AI that names no account plays no routine on one while it is scheduled on another", async () => {
  const steps = [{ do: "ask_ai", prompt: "buy gold" }];
  await core.call("save_routine", { name: "Gold", steps, schedule: { at_wib: "08:30" }, account: DEMO });
  core.rt.setActive(REAL);
  const call = client({});
  const refusal = 'is scheduled on account "Practice", and this would play it on "Real:2"';
  // The name is found regardless of case. Without an account the routine would go to the active
  // one, which differs from the one that it is scheduled on.
  await expect(call("run_routine", { name: "gold" })).rejects.toThrow(refusal);
  expect(await call("run_routine", { name: "gold", account: REAL })).toMatchObject({ completed: true });
  core.rt.setActive(DEMO);
  // Another client, because the first has just named the real account and would be refused for
  // that reason instead.
  expect(await client({}, "another")("run_routine", { name: "gold" })).toMatchObject({ completed: true });
});

// Everything is set up on the real account while the demo one stays active. `call` is the core's
// own here, so no client's past plays a part.
test("what waits on an account can be seen from another, ends with its removal, and stays quiet when it returns", async () => {
  const { rt, call } = core;
  const [, real] = terminals;
  const order = { side: "BUY", volume: 0.01, condition: "price_above", level: 4100, sl: 4000 };
  await call("set_conditional_order", { symbol: "XAUUSD", ...order, account: REAL });
  rt.watches.save(REAL, "Gold", goldWatch(), "user", { enabled: true });
  await call("schedule_task", { prompt: "look at gold", at_wib: "08:30", repeat: "daily", account: REAL });
  rt.withAccount(REAL, () =>
    rt.team.open({
      symbol: "XAUUSD",
      request: "buy",
      mode: "auto",
      challenger: false,
      simulated: false,
      trigger: "user",
    }),
  );
  const { id } = await call("schedule_task", { prompt: "look at silver", in_minutes: 60, account: REAL });
  // Of the two tasks one is paused, so that the two counts can be told apart.
  await call("update_task", { id, paused: true });
  const tasks = { scheduled_tasks: 1, paused_tasks: 1 };
  const cases = { team_cases: 1, unsent_cases: 1, live_cases: [1] };
  const counts = { conditional_orders: 1, kept_by_mt5: 1, watches: 1, ...tasks, ...cases };
  expect((await call("list_automations", { account: DEMO })).armed).toEqual([{ account: REAL, ...counts }]);

  // The terminal has to be off the line first: it then can't hear that its account is removed, and
  // still holds the conditional order when it returns.
  await real.offline();
  await expect.poll(() => rt.bridge.isConnected(REAL)).toBe(false);
  rt.forget(REAL);
  // Its expert hears neither of that nor of the simulation.
  rt.setDryRun(true);
  expect((await call("list_automations")).armed).toMatchObject([{ account: REAL, under_old_mode: 1 }]);
  rt.setDryRun(false);
  await real.online();
  await expect.poll(() => rt.bridge.isConnected(REAL)).toBe(true);
  // This run tells the returned terminal to drop the order that it still keeps.
  await runAutomations(rt, Date.now());
  expect((await call("list_automations")).armed).toEqual([]);
  // 4200 is above the order's level of 4100, so anything left over would fire now.
  real.setPrice("XAUUSD", 4200, 20);
  await runAutomations(rt, Date.now());
  expect(sent()).toEqual([0, 0]);
  expect(real.commands("cond_del")).toHaveLength(1);
});

// When both terminals drop out and only one returns, the active account changes without anybody
// choosing it. `chosen` still holds the user's choice, and an order without a name must not follow
// `active` alone.
test("an AI's order that names no account never goes to one that took the active one's place by itself", async () => {
  const [demo, real] = terminals;
  for (const terminal of [demo, real]) await terminal.offline();
  await expect.poll(() => core.rt.bridge.accounts).toEqual([]);
  await real.online();
  await expect.poll(() => core.rt.active).toBe(REAL);
  expect(core.rt.chosen).toBe(DEMO);
  const buy = { symbol: "XAUUSD", side: "BUY" };
  const call = client({});
  for (const _ of [1, 2]) await expect(call("quick_order", buy)).rejects.toThrow("has not accepted it yet");
  // The real account is active already. Setting it again is what makes it the user's choice, and
  // the same order then passes.
  core.rt.setActive(REAL);
  expect(await call("quick_order", buy)).toMatchObject({ account: REAL });
});

test("an AI's order that names no account goes nowhere once its user has removed the active one", async () => {
  const [demo] = terminals;
  await demo.offline();
  await expect.poll(() => core.rt.bridge.isConnected(DEMO)).toBe(false);
  // The real terminal is still connected, and yet it must not inherit the orders of the removed
  // account. Reading may fall back on it, as the answer names it.
  core.rt.forget(DEMO);
  const call = client({});
  await expect(call("quick_order", { symbol: "XAUUSD", side: "BUY" })).rejects.toThrow("none is active");
  expect(await call("get_positions")).toMatchObject({ account: REAL });
  expect(sent()).toEqual([0, 0]);
});

test("while no account is active, the emergency stop holds, and what waits on all accounts is listed and cancelled", async () => {
  const { rt, call } = core;
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01, condition: "price_above", level: 4100, sl: 4000 };
  for (const account of [DEMO, REAL]) await call("set_conditional_order", { ...order, account });
  const { id } = await call("schedule_task", { prompt: "look at gold", in_minutes: 60, account: REAL });
  rt.setActive(undefined);
  await expect(call("get_positions")).rejects.toThrow("none is active");

  // Once as the user and once as an AI with no past: both must see what waits on every account,
  // though none is active.
  for (const caller of [call, client({})]) {
    const { conditional_orders, armed } = await caller("list_automations");
    // The order of the rows is checked as well: the real account's was set last and comes first.
    expect(conditional_orders).toMatchObject([{ account: REAL }, { account: DEMO }]);
    expect(armed).toMatchObject([{ account: DEMO }, { account: REAL, scheduled_tasks: 1 }]);
    expect(await caller("list_routines")).toMatchObject({ routines: [] });
    // Alerts on other accounts may hang on a script.
    expect(await caller("list_chart_scripts")).toMatchObject({ scripts: [] });
  }
  // What it has read was of all accounts.
  const ai = client({});
  await ai("list_automations");
  rt.setActive(REAL);
  // The real account is active and among those read, but the list also covered the demo one, so
  // the client may mean either.
  await expect(ai("quick_order", { symbol: "XAUUSD", side: "BUY" })).rejects.toThrow('"Practice"');
  rt.setActive(undefined);

  expect(await call("update_task", { id, paused: true })).toMatchObject({ status: "paused" });
  // Each row is cancelled by its id alone, and the deletion has to find its way to the terminal
  // that holds the order: one for each.
  for (const row of rt.automations.list("conditional")) await call("cancel_automation", { id: row.id });
  expect(terminals.map((terminal) => terminal.commands("cond_del").length)).toEqual([1, 1]);

  // Whatever an AI takes for its account, and in a task of another one, too.
  for (const [thread, account] of [
    [{}],
    [{}, "all"],
    [{}, "Gone:3"],
    [{ task: () => ({ id: 7, account: REAL, isSure: true }) }],
  ] as const) {
    const ai = client(thread, "careful");
    // The emergency stop must not fail over a question of accounts, be it a missing name, "all",
    // an account that isn't there or a task for another one.
    expect(await ai("pause_trading", { account })).toMatchObject({ paused: true });
    // The pause is read from the core without an account, so it holds for the AI as a whole.
    expect(rt.aiPause()).toBeDefined();
    expect(await ai("resume_trading", { account })).toMatchObject({ paused: false });
    expect(rt.aiPause()).toBeUndefined();
  }
});
