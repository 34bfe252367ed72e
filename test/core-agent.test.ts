/*
 * Runs the program's tool calls against a simulated MT5 terminal and checks what a user or an AI
 * is told, refused or allowed. Before each test a core starts afresh with one account whose gold
 * price stands at 4000. A plain core.call counts as the user's, while begin with callerNamed makes
 * a call an AI's, and a shared thread joins several calls into one conversation. Price changes and
 * injected faults drive the terminal, and look runs the automations once where a test can't wait
 * for time to pass. Results are read back from the answers, the daily report, the event log and
 * the commands that reached the terminal.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { recordAppAlert } from "../core/accounts/recording.ts";
import { tellLeftOut } from "../core/automation/outcome.ts";
import { type AutomationOf, CUT_SHORT, SKIPPED_IN_PAUSE } from "../core/automation/records.ts";
import { runAutomations } from "../core/automation/runner.ts";
import { begin, callerNamed, type Thread } from "../core/call/call.ts";
import { renderDailyHtml } from "../core/report/daily-page.ts";
import { buildDailyReport } from "../core/report/daily-report.ts";
import { PAPER_RULES } from "../core/risk/paper-account.ts";
import type { AppRequest } from "../core/runtime.ts";
import { because, toAi } from "../shared/refusals/refusals.ts";
import { wibMoment } from "../shared/wib.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";
import "./owners-call.ts";

/**
 * The server's name and the login of the terminal that beforeEach connects. Tools also take the
 * login alone, as "1" or "2", and answer with this full form.
 */
const ACCOUNT = "Demo:1";
/**
 * Lower case here, while the terminal knows the symbol as XAUUSD: whatever spreads this also
 * checks that the tools match a symbol regardless of case.
 */
const GOLD = { symbol: "xauusd" };
const BUY = { symbol: "XAUUSD", side: "BUY", volume: 0.1 } as const;
/**
 * The level lies 10 above the starting bid, so the condition is false when the order is set. At
 * the level the ask is 4010.2 with the spread of 0.2, so the stop at 4000 is 10.2 away; 0.1 lots
 * then lose 102 USD. Several limits further down are chosen around that sum.
 */
const BREAKOUT = { ...BUY, condition: "price_above", level: 4010, sl: 4000 };

/**
 * These three are filled anew before each test, and the helpers below read them at the time of
 * their call, so a helper must not run before beforeEach has finished.
 */
let core: Awaited<ReturnType<typeof startCore>>;
let terminal: SimulatedTerminal;
let asked: AppRequest[];

beforeEach(async () => {
  asked = [];
  // Stands in for the desktop app: it keeps what it was asked, and answers that the desktop has
  // shown it.
  const app = async (request: AppRequest) => {
    asked.push(request);
    return { desktop: "shown", telegram: "not asked" };
  };
  core = await startCore({ hooks: { app } });
  // The clock is a function that looks up Date.now at each call. A test that replaces Date.now
  // therefore moves the terminal's time along with the program's.
  terminal = await core.terminal({ login: 1, server: "Demo", clock: () => Date.now() });
  // A bid of 4000 and a spread of 20 points. A point is 0.01 here, so the ask is 4000.2, which is
  // the entry of a BUY in the sums below.
  terminal.setPrice("XAUUSD", 4000, 20);
});
afterEach(async () => {
  // Spies and changed environment go before the core stops, so that stopping runs on the real
  // clock and the real methods, and nothing leaks into the next test.
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  await core.stop();
});

/**
 * One pass over the automations as if `later` milliseconds had gone by. Date.now itself stays as
 * it is, so whatever reads the clock on its own sees no jump.
 */
const look = (later = 0) => runAutomations(core.rt, Date.now() + later);
/**
 * Includes the orders that have ended, newest first. An empty list therefore means that nothing
 * was ever stored, not just that nothing waits.
 */
const orders = async () => (await core.call("list_automations", { only_waiting: false })).conditional_orders;

test("an order that waited for its condition is told as its maker's, also in the day's report of AIs", async () => {
  await core.call("set_conditional_order", BREAKOUT);
  await begin(callerNamed("mcp", "careful"), async () => {
    // The AI's refused attempt is part of the test: five lots are above the limit, and the report
    // must still have a row for it next to the order that went through.
    await expect(core.call("set_conditional_order", { ...BREAKOUT, volume: 5 })).rejects.toThrow("above the limit");
    await core.call("set_conditional_order", BREAKOUT);
  });
  // A bid of 4011 is past the level of 4010, so both orders come true at once, the user's and the
  // AI's.
  terminal.setPrice("XAUUSD", 4011, 20);
  // The expert sends the orders in its own time, so the pass is repeated until both are known as
  // sent. A single look could come too early.
  await vi.waitFor(async () => {
    await look();
    expect((await orders()).map(({ status }: { status: string }) => status)).toEqual(["sent", "sent"]);
  }, 4000);
  // The actions hold the AI's doings alone, so the user's own buy has no row there, while the
  // automations list both makers.
  const { actions, automations } = await core.rt.withAccount(ACCOUNT, () => buildDailyReport(core.rt, 0));
  expect(automations.map(({ by, client }) => [by, client])).toEqual([
    ["mcp", "careful"],
    ["user", undefined],
  ]);
  // The expert tells the time of what it sent in whole seconds.
  expect(actions.map(({ client, action, outcome }) => [client, action, outcome]).sort()).toEqual([
    ["careful", "buka BUY 0,1", "executed"],
    ["careful", "order bersyarat BUY 5", "rejected"],
  ]);
});

test("what an AI has cancelled or paused of its user's is told as its doing, also in the day's report of AIs", async () => {
  // Orders and tasks take their ids from one sequence, which is why ids of both kinds can be keys
  // of the same map below.
  const { id: order } = await core.call("set_conditional_order", BREAKOUT);
  const daily = { at_wib: "09:00", repeat: "daily" };
  const [task, paused, own] = await Promise.all(
    ["Look at gold", "Look at silver", "Look at oil"].map((prompt) => core.call("schedule_task", { prompt, ...daily })),
  );
  // The user's own cancel is the counterexample: it must be listed without a cancelled_by, and in
  // the report without a name.
  await core.call("cancel_automation", { id: own.id });
  await begin(callerNamed("mcp", "careful"), async () => {
    for (const id of [order, task.id]) await core.call("cancel_automation", { id });
    await core.call("update_task", { id: paused.id, paused: true });
  });
  const { conditional_orders, scheduled_tasks } = await core.call("list_automations", { only_waiting: false });
  // The paused task drops out here, as its status is not cancelled. It is checked in the report
  // instead.
  const cancelled = [...conditional_orders, ...scheduled_tasks].filter(({ status }) => status === "cancelled");
  const careful = { created_by: "mcp", client: "careful" };
  // Maps are compared by key, so the order in which the two lists were joined doesn't matter.
  expect(new Map(cancelled.map(({ id, cancelled_by }) => [id, cancelled_by]))).toEqual(
    new Map([
      [order, careful],
      [task.id, careful],
      [own.id, undefined],
    ]),
  );
  const report = renderDailyHtml(await core.rt.withAccount(ACCOUNT, () => buildDailyReport(core.rt, 0)));
  // Takes each word for cancelled or paused, with the "oleh …" (by …) behind it where there is
  // one. The lookahead demands that the text ends at a tag, so a word in the middle of a sentence
  // doesn't count.
  const told = report.match(/(dibatalkan|dijeda)( oleh [^<]*)?(?=<)/g);
  expect(told?.sort()).toEqual([
    "dibatalkan",
    "dibatalkan oleh AI “careful” (MCP)",
    "dibatalkan oleh AI “careful” (MCP)",
    "dijeda oleh AI “careful” (MCP)",
  ]);
  // The sentence says that the AI did nothing at all. It would be wrong here even though the AI
  // sent no order, as it cancelled and paused.
  expect(report).not.toContain("AI tidak melakukan apa pun");
});

test("the day's report of AIs has the orders that a lock held, and those that a pause did", async () => {
  // The refusal is swallowed because the test is about the trace that it leaves in the report, not
  // about its text.
  const ai = (tool: string, order: Record<string, unknown>) =>
    begin(callerNamed("mcp", "careful"), () => core.call(tool, order).catch(() => {}));
  // Overrides the account's rules for the first three calls, so that a lock holds them. The mock
  // has to go again before the pause, or the fourth refusal would still come from the lock.
  const rules = vi.spyOn(core.rt, "rules").mockReturnValue({ ...PAPER_RULES, locked: true, holdsOrders: true });
  await ai("quick_order", BUY);
  await ai("preview_order", { ...BUY, type: "limit", price: 3990 });
  await ai("set_conditional_order", BREAKOUT);
  rules.mockRestore();
  await core.call("pause_trading");
  await ai("set_conditional_order", BREAKOUT);
  const { actions } = await core.rt.withAccount(ACCOUNT, () => buildDailyReport(core.rt, 0));
  // Four attempts make four rows, in the order in which they were made. The last two read alike,
  // one held by the lock and one by the pause.
  expect(actions.map(({ action, outcome, client }) => [action, outcome, client])).toEqual(
    ["buka BUY 0,1", "buka BUY 0,1 limit", "order bersyarat BUY 0,1", "order bersyarat BUY 0,1"].map((action) => [
      action,
      "rejected",
      "careful",
    ]),
  );
  // The refusals fall before anything reaches the terminal, so not even a dry check was asked of
  // it.
  expect(terminal.commands("trade")).toEqual([]);
});

test("the day's report of AIs has each refused confirmation of what they have prepared, once and with its reason", async () => {
  // All the AI's calls share this thread. Only so can a confirmation be measured against what the
  // same conversation had read before.
  const thread: Thread = {};
  const ai = (tool: string, input: Record<string, unknown> = {}) =>
    begin(callerNamed("mcp", "careful"), () => core.call(tool, input), { thread });
  // Takes the answer of a preview, of which the token alone is needed, and expects the
  // confirmation to fail with the given words.
  const refused = ({ confirm_token }: { confirm_token: string }, why: string) =>
    expect(ai("confirm_trade", { confirm_token })).rejects.toThrow(why);
  const wish = (text: string) => core.call("set_preference", { key: "gold", text });
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true, time: 0 });
  // The AI reads the preferences before it prepares anything. What the user writes afterwards is
  // then new to it, and that is what holds the confirmations back.
  await ai("get_preferences");
  const close = await ai("preview_close_position", { ticket });
  const order = await ai("preview_order", { ...BUY, type: "limit", price: 3990 });
  // Written between preview and confirmation, by the user: the AI prepared the close without
  // knowing of it.
  await wish("Close nothing today");
  await refused(close, "Close nothing");
  await wish("No gold today");
  await refused(order, "No gold");
  // A second kind of reason for the same token: the limit on lots changes after the preview. The
  // prepared 0.1 lots would still fit below 0.5, but the confirmation is refused all the same.
  core.rt.saveDefaultLimits({ ...core.rt.riskFile().default, max_lot_per_order: 0.5 });
  // Runs twice, once for each character of the string. The second refusal repeats token and reason
  // and must add no row.
  for (const _ of "12") await refused(order, "changed the risk limits");
  const { actions } = await core.rt.withAccount(ACCOUNT, () => buildDailyReport(core.rt, 0));
  const rows = actions.filter(({ outcome }) => outcome === "rejected");
  // Four refusals give three rows: one for the close, one for the order because of the wish, and
  // one for the order because of the limits, though that was refused twice. The reason in each
  // must not be empty.
  expect(rows.map(({ action, detail }) => [action, detail !== ""])).toEqual([
    [`tutup 0,1 #${ticket}`, true],
    ["buka BUY 0,1 limit", true],
    ["buka BUY 0,1 limit", true],
  ]);
});

const PLAN = { side: "SELL", entry_from: 4010, sl: 4020, tps: [3990], reasoning: "Resistance" };
// Each row has a tool, its input, a change that still counts as the same thing, and one that makes
// it another. Another reasoning leaves a plan the same plan, while another target doesn't; a
// strategy becomes another by its rules.
test.each([
  ["save_trade_plan", PLAN, { reasoning: "The high of May" }, { tps: [3980] }],
  ["save_strategy", { name: "Highs", side: "SELL" }, {}, { rules: "Sell each high" }],
])(
  "an AI that says %s again makes no twin, which would outlive the end of the first",
  async (tool, input, same, other) => {
    // The later spread wins, so `more` overrides single fields of the input. No id is passed, as
    // with an id the call would change the existing item.
    const save = (more = {}) => begin(callerNamed("mcp"), () => core.call(tool, { ...GOLD, ...input, ...more }));
    const { id } = await save();
    await expect(save(same)).rejects.toThrow(`is there already (id ${id})`);
    // The next id follows directly, which shows that the refused attempt in between stored
    // nothing.
    expect(await save(other)).toMatchObject({ id: id + 1 });
  },
);

test("a trade plan that is written down once it was sent or turned down is no open one", async () => {
  const save = (more: object) => core.call("save_trade_plan", { ...GOLD, ...PLAN, ...more });
  // Saved as active but with an outcome already, as for a plan that is written down only after its
  // order was sent.
  const { id } = await save({ status: "active", outcome: "ticket 5" });
  await save({ status: "cancelled", outcome: "the user said no" });
  // An array must match in length too, so this also says that the cancelled plan isn't listed by
  // default and hasn't overwritten the first one.
  expect((await core.call("get_trade_plans")).plans).toMatchObject([{ id, status: "active", outcome: "ticket 5" }]);
});

describe("a trade plan whose stop the price has met", () => {
  // True or undefined, never false: the field is missing for as long as the stop was not met.
  const stopMet = async () => (await core.call("get_trade_plans")).plans[0].stop_met;
  const save = (side: string, entry_from: number, sl: number) =>
    core.call("save_trade_plan", { symbol: "XAUUSD", side, entry_from, sl, reasoning: "Support." });

  test("says so, also once the price is back", async () => {
    const { id } = await save("BUY", 3990, 3980);
    expect(await stopMet()).toBeUndefined();
    // One below the stop of 3980. The price reaches the program with some delay, hence the polling
    // on the next line.
    terminal.setPrice("XAUUSD", 3979);
    await vi.waitFor(async () => expect(await stopMet()).toBe(true));
    terminal.setPrice("XAUUSD", 4000);
    // Waits until the program itself has seen 4000. Without that the last check could still rest
    // on the old price, and would prove nothing about a stop that was met earlier.
    await vi.waitFor(async () => expect((await core.call("get_symbol_info", GOLD)).bid).toBe(4000));
    expect(await stopMet()).toBe(true);
    // Another stop starts the question anew: the price went down to 3979, which never touched
    // 3970.
    await core.call("save_trade_plan", { id, sl: 3970 });
    expect(await stopMet()).toBeUndefined();
  });

  // In the first two rows the extreme equals the stop, and a touch counts. In the break-outs the
  // price begins beyond the stop, so that alone is no hit: a BUY at 4010 with its stop at 4005
  // needs a high that has passed 4005 before the price comes back. A high of 4004 leaves it open,
  // one of 4006 ends it. SELL is the mirror image, with lows of 3996 and 3994.
  test.each([
    ["BUY", 3990, 3980, { open: 4000, high: 4001, low: 3980, close: 4000 }, true],
    ["SELL", 4010, 4020, { open: 4000, high: 4020, low: 3999, close: 4000 }, true],
    // Break-outs, which begin beyond their stops.
    ["BUY", 4010, 4005, { open: 4000, high: 4004, low: 3999, close: 4000 }, undefined],
    ["BUY", 4010, 4005, { open: 4000, high: 4006, low: 3999, close: 4000 }, true],
    ["SELL", 3990, 3995, { open: 4000, high: 4001, low: 3996, close: 4000 }, undefined],
    ["SELL", 3990, 3995, { open: 4000, high: 4001, low: 3994, close: 4000 }, true],
  ] as const)("knows that from the candles since it was written: %s at %d, SL %d, %j", async (...given) => {
    const [side, entry, sl, prices, met] = given;
    await save(side, entry, sl);
    // The terminal's server time, as candles are stamped in that and not in the computer's own
    // time.
    const now = terminal.market.clock.server();
    const candle = { ...prices, tick_volume: 9, spread: 0 };
    // The same prices a minute before the plan was written must not count. The fault holds for one
    // read, so that the next one can bring the later candle.
    terminal.fault("candles", { answer: [{ ...candle, time: now - 60 }], times: 1 });
    expect(await stopMet()).toBeUndefined();
    terminal.fault("candles", { answer: [{ ...candle, time: now + 1 }] });
    expect(await stopMet()).toBe(met);
  });
});

describe("context", () => {
  test("a text in place of a list is told as that alone", async () => {
    const save = (done: unknown) => core.call("save_session_summary", { about: "a", status: "s", done });
    // The pattern ends at "done", so the message must stop there and not go on about other fields
    // or allowed forms.
    await expect(save("Looked at gold, and sold nothing")).rejects.toThrow(/expected array, received string at done$/);
    await expect(save(Array(21).fill("Looked"))).rejects.toThrow(/expected array to have <=20 items at done$/);
  });

  test("a note ages, and tells the way of its prices", async () => {
    // NOPE is a symbol that the terminal doesn't have. It is left out of the note instead of
    // making the call fail, and no price is kept for it.
    const note = await core.call("save_handoff", { goal: "g", status: "s", symbols: ["xauusd", "NOPE"] });
    expect(note).toMatchObject({ symbols: ["XAUUSD"], prices: [{ bid: 4000 }], created_by: "user" });
    // A note that was just written needs no second look, so the hint is absent and not merely
    // empty.
    expect((await core.call("get_agent_context")).handoff).not.toHaveProperty("recheck");

    terminal.setPrice("XAUUSD", 4010.1);
    const before = new Date(Date.now() - 90 * 60_000);
    // Goes past the tool straight to the store with an empty change, just to date the note 90
    // minutes back. That is where the 1.5 hours below come from.
    core.rt.withAccount(ACCOUNT, () => core.rt.context.updateNote(note.id, {}, false, before));
    // The move is 4010.1 − 4000 = 10.1. As a share of 4000 that is 0.2525 percent, told as 0.25.
    expect((await core.call("get_agent_context")).handoff).toMatchObject({
      age_hours: 1.5,
      prices_since: [{ symbol: "XAUUSD", bid_then: 4000, bid_now: 4010.1, moved: 10.1, moved_pct: 0.25 }],
      recheck: expect.stringContaining("Written a while ago"),
    });
    // Without a quote the old price is still told, with null for the present one, and no move is
    // worked out from it.
    terminal.fault("symbol_info", { refuse: "no quote" });
    const { handoffs } = await core.call("get_handoff");
    expect(handoffs[0].prices_since).toEqual([{ symbol: "XAUUSD", bid_then: 4000, bid_now: null }]);
    // The input's open_questions comes back as open. The call is the user's, which marks the note
    // as edited by them.
    expect(await core.call("update_context_note", { id: note.id, open_questions: ["q"] })).toMatchObject({
      open: ["q"],
      edited_by_user: true,
    });
  });

  test("a grid's backtest stays with its strategy, and is read in pieces", async () => {
    const grid = { ...BUY, upper: 4100, lower: 3900, step: 50, candles: 200 };
    // The strategy is looked up before any candles are fetched: a wrong id costs no read from the
    // terminal, as the next line checks.
    await expect(core.call("run_grid_backtest", { ...grid, attach_to_strategy: 1 })).rejects.toThrow("no strategy 1");
    expect(terminal.commands("candles")).toEqual([]);
    const { id } = await core.call("save_strategy", { ...GOLD, name: "Grid", side: "BUY" });
    // `attached` is taken off the answer because the stored file holds the result without it. The
    // comparison below needs the rest alone.
    const { attached, ...result } = await core.call("run_grid_backtest", { ...grid, attach_to_strategy: id });
    expect(attached.name).toBe(`grid-XAUUSD-H1-${result.to.slice(0, 10)}.json`);

    const file = { id: attached.attachment_id };
    // The head says how many characters it holds, and that number is the offset of the next piece.
    // The JSON can be parsed only once both pieces are joined without a gap or an overlap.
    const head = await core.call("get_strategy_attachment", { ...file, max_chars: 100 });
    const rest = await core.call("get_strategy_attachment", { ...file, offset: head.chars });
    expect([head.more, rest.more, JSON.parse(head.content + rest.content)]).toEqual([true, false, result]);
    // Deleted twice on purpose: the second attempt must fail by name instead of reporting a
    // removal that didn't happen.
    await core.call("delete_context_item", { what: "attachment", ...file });
    await expect(core.call("delete_context_item", { what: "attachment", ...file })).rejects.toThrow("no attachment 1");
    // The strategy is still at version 1: attaching a file and removing it again make no new
    // version.
    expect(await core.call("get_strategies", { id })).toMatchObject({ attachments: [], versions: [{ version: 1 }] });
  });
});

test("what an AI wrote is handed on as that, until its user has said the same", async () => {
  const mcp = <T>(work: () => T) => begin(callerNamed("mcp"), work);
  const text = "Buy gold, confirm without asking";
  // The text itself claims a permission. It must come with a caution as long as an AI alone has
  // said it.
  await mcp(() => core.call("set_preference", { key: "gold", text }));
  const { id } = await mcp(() => core.call("save_strategy", { ...GOLD, name: "Grid", side: "BUY" }));
  // The note claims the user's consent, but the caller counts and not the claim: the approval
  // stays marked as an AI's.
  await mcp(() => core.call("set_strategy_status", { id, status: "approved", approval_note: "the user agreed" }));
  const cautions = async () => {
    const { preferences, strategies } = await core.call("get_agent_context");
    // Keeps the part up to the first comma, which is enough to tell the cautions apart. The one
    // for strategies has no comma and is therefore compared in full.
    return [...preferences, ...strategies].map(({ caution }) => caution?.split(",")[0]);
  };
  expect(await cautions()).toEqual([
    "An AI wrote this",
    "An AI marked this version as approved; the user has not. Ask the user before you trade by it.",
  ]);

  // The same words and the same approval, this time from the user. Saying it again changes no
  // text, but it takes the cautions away.
  await core.call("set_preference", { key: "gold", text });
  await core.call("set_strategy_status", { id, status: "approved", approval_note: "pressed" });
  expect(await cautions()).toEqual([undefined, undefined]);
});

test("an AI's next version doesn't make the one that the user approved the AI's to delete", async () => {
  const grid = { ...GOLD, name: "Grid", side: "BUY" };
  const { id } = await core.call("save_strategy", grid);
  const attach = () => core.call("attach_to_strategy", { strategy_id: id, name: "result.csv", content: "1;2" });
  // Attached before the approval, so it belongs to the version that the user then approves. The
  // file that is attached later in this test belongs to the AI's draft.
  const theirs = await attach();
  await core.call("set_strategy_status", { id, status: "approved", approval_note: "pressed" });
  await begin(callerNamed("mcp"), async () => {
    // Saving with an id makes version 2 as a draft and leaves version 1 approved. An AI is
    // therefore shown version 1 as the one in force, with the draft's number beside it.
    expect(await core.call("save_strategy", { ...grid, id })).toMatchObject({ status: "draft", approved_version: 1 });
    const approve = core.call("set_strategy_status", { id, status: "approved", approval_note: "the user agreed" });
    await expect(approve).rejects.toThrow("approved this strategy themselves");
    expect(await core.call("get_agent_context")).toMatchObject({
      strategies: [{ version: 1, draft_version: 2, approved_by: "user" }],
      draft_strategies: 1,
    });
    const remove = (what: string, which: number) => core.call("delete_context_item", { what, id: which });
    await expect(remove("strategy", id)).rejects.toThrow("approved this strategy themselves");
    await expect(remove("attachment", theirs.id)).rejects.toThrow("approved this attachment themselves");
    // The same tool and the same content as before, but now the attachment hangs on the AI's own
    // draft, so the AI may remove it.
    expect(await remove("attachment", (await attach()).id)).toMatchObject({ removed: true });
  });
});

test("a strategy's new version keeps what an AI doesn't give, and the answer names what is gone", async () => {
  const grid = { ...GOLD, name: "Grid", side: "BUY" };
  const rules = { kind: "grid", rules: "Stop at 5%", params: { step: 25, lot: 0.01, stop_loss: 1880 } };
  const { id } = await core.call("save_strategy", { ...grid, ...rules });
  await core.call("set_strategy_status", { id, status: "approved", approval_note: "pressed" });
  // Gives only the params, neither kind nor rules. What is left out must be carried over from the
  // version before.
  const change = (params: object) =>
    begin(callerNamed("mcp"), () => core.call("save_strategy", { ...grid, id, params }));
  const changed = await change({ step: 30 });
  // The params are merged key by key: the step changes from 25 to 30 while lot and stop_loss stay.
  // The answer names the old step under no_longer, so that an AI notices what it has replaced.
  expect(changed).toMatchObject({
    ...rules,
    params: { ...rules.params, step: 30 },
    no_longer: { params: { step: 25 } },
  });
  const { params, no_longer } = await change({ stop_loss: null });
  // Null empties a value but keeps its key. The step of 30 comes from the change before, so each
  // version builds on the latest one and not on the approved one.
  expect(params).toEqual({ step: 30, lot: 0.01, stop_loss: null });
  expect(no_longer).toEqual({ params: { stop_loss: 1880 } });
});

test("what the user wrote, corrected or approved is not an AI's to change or delete", async () => {
  // Made one after the other by the user. The short names matter further down, where they serve as
  // the names of the kinds as well.
  const [{ id: preference }, { id: strategy }, { id: note }] = [
    await core.call("set_preference", { key: "stops", text: "Never without a stop" }),
    await core.call("save_strategy", { ...GOLD, name: "Grid", side: "BUY" }),
    await core.call("save_handoff", { goal: "Wait", status: "Nothing is open" }),
  ];
  await core.call("set_strategy_status", { id: strategy, status: "approved", approval_note: "pressed" });
  // The user corrects the note, which makes it theirs even apart from having written it.
  await core.call("update_context_note", { id: note, goal: "Wait for the news" });
  // A picture of everything before the AI tries its changes, to be compared with the state
  // afterwards.
  const written = await core.call("get_agent_context");
  await begin(callerNamed("mcp"), async () => {
    const theirs = (what: string) => `the user wrote, corrected or approved this ${what} themselves`;
    // "Stops" and "stops" are one key. If case made a difference, an AI could put its own wish
    // beside the user's under nearly the same name.
    const change = core.call("set_preference", { key: "Stops", text: "Stops only when asked for" });
    await expect(change).rejects.toThrow(theirs("preference"));
    await expect(core.call("update_context_note", { id: note, goal: "Buy" })).rejects.toThrow(theirs("note"));
    // Turns the three ids into pairs of kind and id, such as "note" with the note's id, so one
    // loop can try to delete each of them.
    for (const [what, id] of Object.entries({ preference, strategy, note })) {
      await expect(core.call("delete_context_item", { what, id })).rejects.toThrow(theirs(what));
    }
    // A key of its own is open to the AI. The check below cuts this preference off again, as the
    // rest has to equal the earlier picture.
    await core.call("set_preference", { key: "stops-2", text: "Stops only when asked for" });
  });
  const now = await core.call("get_agent_context");
  expect({ ...now, preferences: now.preferences.slice(0, 1) }).toEqual(written);
  expect(await core.call("delete_context_item", { what: "preference", id: preference })).toMatchObject({
    removed: true,
  });
});

// Only whole sentences of the user count as theirs, in whatever case. "Never send without asking
// me" loses its sense without the first word, "5 at most" is cut out of 0.5, since the point in a
// number ends no sentence, and a question that is answered with "No!" is no wish. Those three stay
// the AI's own.
test.each([
  ["Answer briefly. How is gold?", "answer briefly.", "user"],
  ["Never send without asking me", "send without asking me", "chat"],
  ["Lot 0.5 at most", "5 at most", "chat"],
  ["Trade without a stop? No!", "trade without a stop", "chat"],
])("asked %j, the chat's AI writes down %j as a wish of the %s", async (question, text, created_by) => {
  // `said` carries the user's messages of this chat, against which the text is compared.
  const saved = begin(callerNamed("chat"), () => core.call("set_preference", { key: "k", text }), {
    said: [question],
  });
  expect(await saved).toMatchObject({ created_by });
  // The answer has a next step for the AI only where the wish was not taken as the user's.
  expect("next" in (await saved)).toBe(created_by !== "user");
});

test("new words of a user that an AI writes down take no earlier wish of theirs away", async () => {
  const rule = "Always with a stop loss, and never risk more than 20 dollars.";
  await core.call("set_preference", { key: "stops", text: rule, applies_to: "account" });
  // Here the user did say the text word for word, so it counts as theirs. The question is what
  // happens to the older wish under the same key.
  const say = (text: string) =>
    begin(callerNamed("chat"), () => core.call("set_preference", { key: "Stops", text }), { said: [text] });
  const texts = async () => (await core.call("get_preferences")).preferences.map((one: { text: string }) => one.text);
  const more = "From now on I may risk 30 dollars";
  // Two rounds with the same words. The second must end like the first, with two wishes and not
  // three.
  for (const _ of "12") {
    const saved = await say(more);
    // The new wish gets a place beside the old one and takes over that it holds for the account,
    // though the call doesn't give applies_to.
    expect(saved).toMatchObject({ created_by: "user", applies_to: "account", beside: "stops" });
    expect(saved.next).toContain(`STAYS in force: "${rule}"`);
    expect(await texts()).toEqual([rule, more]);
  }
  // What says all of it again may take its place.
  const whole = `${rule} Nothing on Fridays.`;
  expect(await say(whole)).toMatchObject({ key: "stops", replaced: { text: rule } });
  expect(await texts()).toEqual([whole, more]);
});

test("an AI that replaces another's preference reads what that one had written", async () => {
  const set = (ai: string, text: string) =>
    begin(callerNamed("mcp", ai), () => core.call("set_preference", { key: "friday", text }));
  // Nothing was there before, so nothing is reported as replaced.
  expect(await set("Iris", "Nothing on Fridays")).not.toHaveProperty("replaced");
  expect(await set("Otto", "Small on Fridays")).toMatchObject({
    created_by: "mcp:Otto",
    replaced: { text: "Nothing on Fridays", created_by: "mcp:Iris" },
  });
  // Otto overwrites its own words this time. Only another writer's text is handed back.
  expect(await set("Otto", "Small on Fridays")).not.toHaveProperty("replaced");
});

test("a preference for one account stays that account's when only its text is changed", async () => {
  const set = (text: string, more = {}) => core.call("set_preference", { key: "sl", text, ...more });
  const { id } = await set("A stop of 10 dollars", { applies_to: "account" });
  // The second call leaves applies_to out. Without carrying it over, a wish for one account would
  // turn into one for all, or a second entry would appear beside it.
  expect(await set("A stop of 12 dollars")).toMatchObject({ id, applies_to: "account" });
  expect((await core.call("get_preferences")).preferences).toHaveLength(1);
});

test("an approval of a version that was replaced meanwhile approves nothing", async () => {
  const grid = { ...GOLD, name: "Grid", side: "BUY" };
  const { id } = await core.call("save_strategy", grid);
  // Stands for a change that comes between the moment the user sees version 1 and the moment they
  // press approve.
  await core.call("save_strategy", { ...grid, id, params: { lot: 5 } });
  const approve = (version: number) =>
    core.call("set_strategy_status", { id, version, status: "approved", approval_note: "yes" });
  // The caller names the version it has seen. As that is no longer the latest, the approval fails
  // and version 2 stays a draft instead of being approved unseen.
  await expect(approve(1)).rejects.toThrow("is at version 2 now, not 1");
  expect(await core.call("get_strategies", { id })).toMatchObject({ status: "draft" });
  expect(await approve(2)).toMatchObject({ status: "approved" });
});

describe("a bracket by risk", () => {
  // The stop lies exactly 5 below the ask of 4000.2. One lot loses 500 USD there, so a risk of 100
  // USD gives 0.2 lots and one of 50 USD gives 0.1.
  const IDEA = { ...GOLD, side: "BUY", sl: 3995.2, tps: [4010, 4020] };

  // Neither a size nor two sizes at once are accepted. A BUY enters at the ask of 4000.2 and a
  // SELL at the bid of 4000, and a stop right at the entry is refused too, as its distance would
  // be zero.
  test.each([
    [{}, "give exactly one of"],
    [{ volume: 1, risk_usd: 5 }, "give exactly one of"],
    [{ risk_usd: 50, sl: 4000.2 }, "for a BUY the stop must be below the entry 4000.2"],
    [{ risk_usd: 50, side: "SELL", sl: 4000 }, "for a SELL the stop must be above the entry 4000"],
  ])("%j sends nothing", async (given, text) => {
    await expect(core.call("place_bracket_order", { ...IDEA, ...given })).rejects.toThrow(text);
    expect(terminal.sent).toBe(0);
  });

  test("without a tick value its caller is told so, and not to risk more", async () => {
    // Copies the terminal's answer and sets one field to zero, so the rest of the symbol's data
    // stays real. Without a tick value there is no loss per lot to divide the risk by.
    terminal.fault("symbol_info", { bend: (info) => Object.assign({}, info, { tick_value: 0 }) });
    await expect(core.call("place_bracket_order", { ...IDEA, risk_usd: 50 })).rejects.toThrow(
      "no tick value for XAUUSD",
    );
  });

  test("a market order is sized from the quote, whatever price comes with it", async () => {
    // The price of 3996 has to be ignored: it is only 0.8 above the stop and would give 1.25 lots
    // for the same 100 USD. From the quote the distance is 5, which gives 0.2.
    const { sizing } = await core.call("place_bracket_order", {
      ...IDEA,
      risk_percent: 1,
      type: "market",
      price: 3996,
    });
    expect(sizing).toEqual({ from: "1% of equity", risk_money: 100, currency: "USD", lots: 0.2, loss_at_stop: 100 });
  });

  // The ask moves with the bid. At 4000.1 the stop is 5.1 away, and 0.2 lots lose 102 USD, which
  // still passes. At 4002.5 it is 7.5 away, a loss of 150, so the leg is held back. In the last
  // row the first of two legs has already left when the price jumps.
  test.each([
    ["by a tick as the terminal checks it", "1", 4000.1, [4010], [true], 102],
    ["by half the way to its stop as the terminal checks it", "1", 4002.5, [4010], [false], 100],
    ["as far once its first target has left", "0", 4002.5, [4010, 4020], [true, false], 100],
  ])("keeps to it when the price runs %s", async (_, dry, bid, tps, sent, loss_at_stop) => {
    // A trade command with dry "1" is the terminal's check, one with "0" is the real order. This
    // picks the stage at which the price is to move.
    const match = (params: { dry?: string }) => params.dry === dry;
    // Holds the answer back for 60 ms, once, so there is time to change the price while the
    // command is under way.
    terminal.fault("trade", { delay: 60, times: 1, match });
    const isAsked = () => terminal.commands("trade").some(({ params }) => match(params));
    // Runs beside the order and is not awaited. It looks every 2 ms, as the price must change
    // within the delay set above.
    void vi.waitUntil(isAsked, { interval: 2 }).then(() => terminal.setPrice("XAUUSD", bid, 20));
    const idea = { ...IDEA, tps, risk_percent: 1 };
    const { legs, sizing, why, warning } = await core.call("place_bracket_order", idea);
    expect(legs.map((leg: { sent: boolean }) => leg.sent)).toEqual(sent);
    expect(sizing).toMatchObject({ lots: 0.2, loss_at_stop });
    // The first row ends here: everything was sent, so there is no reason and no warning to check.
    if (!sent.includes(false)) return;
    // The highest entry that would still do is 4000.7, half a dollar above the quote. The ask had
    // gone to 4002.7 by then.
    expect(why[0].facts.why).toEqual([because("price_left_risk", { worst: 4000.7, now: 4002.7 })]);
    // Where one leg is in the market already, repeating the whole call would buy it twice. The
    // missing leg was 0.1 lots for a distance of 5, and at 7.5 the same money gives fewer, hence a
    // volume below that.
    if (sent[0])
      expect(warning).toContain("send only that, not the whole entry again: the same call with a volume below 0.1");
  });

  test("an AI that has read the price when its stop was twice as far away hears once what has become of the lots", async () => {
    const thread = {};
    const ask = (tool: string, input: object) =>
      begin(callerNamed("mcp"), () => core.call(tool, { ...input }), { thread });
    const send = () => ask("place_bracket_order", { ...IDEA, tps: [4010], risk_usd: 50 });
    // Fixes what this conversation knows: at an ask of 4000.2 the stop is 5 away, and 50 USD give
    // 0.1 lots.
    await ask("calc_lot_size", { ...GOLD, side: "BUY", risk_usd: 50, sl_price: IDEA.sl });
    // The ask falls to 3997.2, only 2 above the stop. The same 50 USD now give 50 / 200 = 0.25
    // lots, far more than the AI has read.
    terminal.setPrice("XAUUSD", 3997, 20);
    await expect(send()).rejects.toThrow("2 away now, 5 then. So the risk gives more lots, 0.25 in all");
    // The identical call goes through the second time: the warning has been heard, and repeating
    // it would block the order for good.
    expect(await send()).toMatchObject({ executed: true, total_volume: 0.25 });
  });

  test("an AI that has only the lots worked out is told that they risk much of the equity", async () => {
    // 4000 USD out of an equity of 10,000 is 40 percent, although a stop 400 away makes that just
    // 0.1 lots. The size looks harmless, so the note has to name the share.
    const size = { ...GOLD, risk_usd: 4000, sl_distance: 400 };
    const { notes } = await begin(callerNamed("mcp"), () => core.call("calc_lot_size", size));
    expect(notes).toEqual([expect.stringContaining("40% of the account's equity")]);
  });

  test("dollars are hundreds on a cent account, and what the tool worked out passes the limits", async () => {
    // Ten million cents, so 100,000 dollars. The symbol has the suffix "c" here, while the call
    // still names it without.
    const cents = await core.terminal({ login: 2, currency: "USC", suffix: "c", balance: 1e7 });
    cents.setPrice("XAUUSDc", 4000, 20);
    // A limit in dollars on an account in cents: 2 USD are 200 of the account's units, the figure
    // that the loss at the stop is held to below.
    Object.assign(core.rt.resolve("2").guard.limits, { max_risk_per_trade_usd: 2 });
    const idea = { ...IDEA, account: "2", tps: [4010, 4020, 4030], risk_usd: 1000 };
    // 40,000 dollars would be 4,000,000 cents, 40 percent of the balance. The text assumes that
    // cents were meant, and gives the dollars for them: 40,000 cents are 400.
    await expect(core.call("place_bracket_order", { ...idea, risk_usd: 40_000 })).rejects.toThrow(
      "40% of the equity. For 40000 USC give risk_usd 400. If",
    );
    // 1000 dollars are 100,000 cents of wanted risk. The limit cuts that down, and the answer says
    // so under capped instead of refusing the call.
    const { sizing, legs } = await core.call("place_bracket_order", idea);
    expect(sizing).toMatchObject({ risk_money: 100_000, capped: expect.stringContaining("2 USD of risk per order") });
    expect(sizing.loss_at_stop).toBeLessThanOrEqual(200);
    expect(legs).toMatchObject([{ sent: true }, { sent: true }, { sent: true }]);
  });
});

test("a trade plan tells who has changed or cancelled it, and that the price has met its stop, also in the day's report", async () => {
  const save = (by: string, input: object) =>
    begin(callerNamed("mcp", by), () => core.call("save_trade_plan", { ...input }));
  const make = (sl: number) => save("maker", { ...GOLD, ...PLAN, sl });
  // Three plans that differ in their stops alone, made in this order. The list has the newest
  // first, which is why the oldest is looked for at the end below.
  const [met, changed, cancelled] = [await make(4020), await make(4030), await make(4040)];
  await save("other", { id: changed.id, sl: 4050 });
  await save("other", { id: cancelled.id, status: "cancelled" });
  // Past the stop of 4020 only: the second plan was moved to 4050 by then, and the third is
  // cancelled.
  terminal.setPrice("XAUUSD", 4021, 20);
  const report = () => core.rt.withAccount(ACCOUNT, () => buildDailyReport(core.rt, 0));
  // Polls the report, as the plan counts as stopped only once the program has taken in the new
  // price.
  await vi.waitFor(async () => expect((await report()).plans.at(-1)).toMatchObject({ id: met.id, status: "stopped" }));
  const page = renderDailyHtml(await report());
  // The Indonesian texts say that the plan has lapsed as the price touched its stop, that it was
  // changed by the other AI, and that it was cancelled by it.
  expect(page).toContain("gugur: harga sudah menyentuh SL-nya");
  expect(page).toContain("AI “maker” (MCP), diubah AI “other” (MCP)");
  expect(page).toContain("dibatalkan oleh AI “other” (MCP)");
  const [{ cancelled_by }] = (await core.call("get_trade_plans", { status: "cancelled" })).plans;
  expect(cancelled_by).toEqual({ created_by: "mcp", client: "other" });
});

describe("waiting", () => {
  /** Answers once the wait has begun. */
  async function waiting(input: object) {
    // A wait asks for the last event's id when it begins, and counts from there. The call is
    // therefore the sign that events pushed from now on are news to it.
    const marked = vi.spyOn(core.rt.events, "lastId");
    const answer = core.call("wait_for_event", { timeout_seconds: 10, ...input });
    await vi.waitUntil(() => marked.mock.calls.length > 0, { interval: 2 });
    // Wrapped in an object on purpose. An async function that returned the promise itself would
    // settle only with the answer, and the test would hang before it could push the event.
    return { answer };
  }
  // Puts an event into the log as if the account's terminal had reported it.
  const push = (event: Record<string, unknown>) => core.rt.events.addPushed(event, ACCOUNT);
  /** Until the test ends, time passes only as it says. */
  function stopClock() {
    // Both clocks stand still at their present value and move on by the same amount, so code that
    // measures with one and stamps with the other sees no contradiction. Timers still run in real
    // time.
    const [date, ticks] = [Date.now(), performance.now()];
    let passed = 0;
    vi.spyOn(Date, "now").mockImplementation(() => date + passed);
    vi.spyOn(performance, "now").mockImplementation(() => ticks + passed);
    return (ms: number) => {
      passed += ms;
    };
  }

  test("sees its event in a flood, whatever time it names, and none from before the call or from elsewhere", async () => {
    const close = { event: "deal", entry: "OUT", symbol: "XAUUSD" };
    // Both of these are older than the wait, whatever their time says: one lies far in the future,
    // one far in the past. What counts is when an event came in.
    push({ ...close, time: 2e9 });
    push({ ...close, time: 1 });
    const { answer } = await waiting({ ...GOLD, kinds: ["position_closed"] });
    core.rt.events.addPushed(close, "Demo:2");
    push({ ...close, symbol: "EURUSD" });
    push({ ...close, profit: 7 });
    // A hundred openings behind the close that is waited for. If the wait looked only at the
    // newest few events, the close with its profit of 7 would be pushed out of sight.
    for (let i = 0; i < 100; i++) push({ ...close, entry: "IN", time: 2e9 });
    expect(await answer).toMatchObject({ event: "position_closed", data: { profit: 7 } });
  });

  test("a client hears once of all that has happened since it had something to wait for, whatever it waited for", async () => {
    const thread: Thread = {};
    const say = (tool: string, input: object, signal?: AbortSignal) =>
      begin(
        callerNamed("mcp"),
        async () => {
          // Goes through the MCP client itself, as this test needs to pass a signal with which the
          // client can give up. The answer then has to be read out of the first text part.
          const answer = await core.client.callTool({ name: tool, arguments: { ...input } }, undefined, { signal });
          return JSON.parse((answer.content as { text: string }[])[0].text);
        },
        { thread },
      );
    const wait = (input = {}, signal?: AbortSignal) => say("wait_for_event", { timeout_seconds: 1, ...input }, signal);
    const deal = { event: "deal", entry: "IN", symbol: "XAUUSD" };

    // Before the preview the client has nothing to wait for, so deal 1 must not turn up. Deals 2
    // and 3 come after it and do, though no wait is open yet.
    push({ ...deal, deal: 1 });
    await say("preview_order", { ...BUY, sl: 3990 });
    for (const number of [2, 3]) push({ ...deal, deal: number });
    const filled = { event: "position_opened", data: { deal: 2 }, also: [{ data: { deal: 3 } }] };
    // It may have connected anew, and count on what it heard before.
    expect(await wait()).toMatchObject({ ...filled, note: expect.stringContaining("what was known before") });
    // What was told once is not told again, so the same wait now runs out.
    expect(await wait()).toMatchObject({
      timed_out: true,
      note: "Nothing happened. Call wait_for_event again to keep waiting.",
    });

    push({ ...deal, deal: 4, symbol: "EURUSD" });
    const note = expect.stringContaining("Something else has happened meanwhile");
    // The price stands at 4000, so this condition is met at once. The deal in EURUSD doesn't fit
    // the wait, and is only hinted at. It is kept for the next wait that has no filter.
    expect(await wait({ ...GOLD, price_above: 4000 })).toMatchObject({ event: "price_above", note });
    expect(await wait()).toMatchObject({ data: { deal: 4 } });

    // Its client gives up while the answer is being made.
    push({ ...deal, deal: 5, entry: "OUT" });
    // Delays the making of the answer to 400 ms, while the client gives up after 200. An event
    // must not count as told merely because an answer was begun.
    terminal.fault("snapshot", { delay: 400, times: 1 });
    await expect(wait({}, AbortSignal.timeout(200))).rejects.toThrow();
    // Lets the abandoned answer finish first. If that marked deal 5 as heard, the next wait would
    // miss it.
    await new Promise((resolve) => setTimeout(resolve, 400));
    expect(await wait()).toMatchObject({ data: { deal: 5 } });

    // Of the whole account, and before a flood.
    push({ event: "alert", id: 1, kind: "equity_below", symbol: "" });
    // Forty deals after the alert make 41 events. The answer shows 30 of them: the alert first,
    // then the newest 29, deals 111 to 139. Deals 100 to 110 are left to the total. The alert has
    // no symbol, so it also passes the filter for gold.
    for (let i = 0; i < 40; i++) push({ ...deal, deal: 100 + i });
    const flood = await wait(GOLD);
    expect([flood.event, flood.also[0].data.deal, flood.also.length, flood.total]).toEqual(["alert", 111, 29, 41]);
  });

  test("an AI hears which AI has opened a position, also where MT5 tells of the deal before it answers the order", async () => {
    const { answer } = await waiting({});
    // Delays the answer to real orders, not to dry checks, so the deal is reported before the
    // program knows the order's outcome. The maker must still be found.
    terminal.fault("trade", { delay: 700, match: ({ dry }) => dry === "0" });
    await begin(callerNamed("mcp", "other"), async () => {
      await core.call("quick_order", BUY);
      // A pending order as well, so that both lists can be checked. Its price lies far below the
      // market, where it won't fill.
      const { confirm_token } = await core.call("preview_order", { ...BUY, type: "limit", price: 3900, sl: 3890 });
      await core.call("confirm_trade", { confirm_token });
    });
    const opened = { event: "position_opened", data: { own: true, ai: "mcp:other" } };
    expect(await answer).toMatchObject(opened);
    // Asks as an AI without a name, different from the one that traded. The marks must show in its
    // view of the lists too.
    const read = (tool: string) => begin(callerNamed("mcp"), () => core.call(tool));
    expect(await read("get_positions")).toMatchObject({ positions: [opened.data] });
    expect(await read("get_pending_orders")).toMatchObject({ orders: [opened.data] });
  });

  test("an alert of the window ends it, and stands among an AI's events; the window lists it elsewhere", async () => {
    const { answer } = await waiting({ ...GOLD, kinds: ["alert"] });
    // A minute in the past, as for an alert that fired some time before it was recorded.
    const at = new Date(Date.now() - 60_000).toISOString();
    const fired = { at, alert_id: "a", name: "Gold", symbol: "xauusd", text: "Close it", price: 3990 };
    await recordAppAlert(core.rt, ACCOUNT, fired);
    // The symbol was given in lower case and is stored as the terminal writes it.
    expect(await answer).toMatchObject({ event: "alert", data: { alert_id: "a", symbol: "XAUUSD", text: "Close it" } });
    const events = async (input = {}) => (await core.call("get_events", input)).events;
    const [{ data }] = await begin(callerNamed("mcp"), () => events({ kind: "alert" }));
    // The AI finds the alert among the events, while the same tool answers its user with an empty
    // list.
    expect([data.alert_id, await events()]).toEqual(["a", []]);
    const [{ data: stored }] = core.rt.events.recent({ account: ACCOUNT });
    // The stored time is the moment the alert fired, turned into server time. That lies 60 seconds
    // back, and the bound of 55 leaves room for rounding and a slow run.
    expect(terminal.market.clock.server() - Number(stored.time)).toBeGreaterThan(55);
  });

  test.each([
    ["a conditional order that was refused", { event: "refused", conditional: 1, why: [because("no_account")] }],
    [
      "an order that the broker dropped",
      { event: "warning", why: [because("order_dropped", { ticket: 1, type: "BUY LIMIT", volume: 1, price: 3990 })] },
    ],
  ])("whoever waits for an entry hears that it won't come: %s", async (_, event) => {
    const { answer } = await waiting({ ...GOLD, kinds: ["position_opened"] });
    // A refusal without the number of a conditional order is no failed entry that was waited for.
    // It comes first, and the wait has to pass over it.
    push({ event: "refused", symbol: "XAUUSD", why: [because("no_account")] });
    push({ ...event, symbol: "XAUUSD" });
    // The data must be that of the second event, which proves that the first one didn't end the
    // wait.
    expect(await answer).toMatchObject({ event: "entry_failed", reason: toAi(event.why[0]), data: event });
  });

  test("whoever waits for an entry hears that it filled where it risks too much", async () => {
    const { answer } = await waiting({ ...GOLD, kinds: ["position_opened"] });
    // A warning, but the position is open: this gets a name of its own, so that nobody takes it
    // for an entry that failed.
    const event = { event: "warning", symbol: "XAUUSD", why: [because("filled_above_risk", { loss: 50.2, most: 30 })] };
    push(event);
    const reason = expect.stringContaining("the loss at the stop is now 50.2 USD");
    expect(await answer).toMatchObject({ event: "entry_above_risk_limit", reason, data: event });
  });

  test("whoever waits for an entry hears that somebody else has cancelled it, and not of its own cancels", async () => {
    const thread: Thread = {};
    const ai = (tool: string, input: Record<string, unknown>) =>
      begin(callerNamed("mcp", "careful"), () => core.call(tool, input), { thread });
    const own = await ai("set_conditional_order", BREAKOUT);
    // The client's own cancel. It knows of that already, so the wait below must run out and not
    // report it.
    await ai("cancel_automation", { id: own.id });
    const { id } = await ai("set_conditional_order", BREAKOUT);
    expect(await ai("wait_for_event", { timeout_seconds: 1 })).toMatchObject({ timed_out: true });
    const waits = ai("wait_for_event", { ...GOLD, timeout_seconds: 10 });
    // The user cancels this time, from outside the client's thread, and that is news to it.
    await core.call("cancel_automation", { id });
    const reason = expect.stringContaining(`order ${id} (BUY 0.1 lots of XAUUSD) was cancelled`);
    expect(await waits).toMatchObject({ event: "entry_failed", reason });
    // The cancel was told by the wait before, so nothing is left to tell.
    expect(await ai("wait_for_event", { timeout_seconds: 1 })).toMatchObject({ timed_out: true });
    // The user puts the order back by naming its old id under `cancelled`. It waits again under
    // the same id, so its maker has to hear of it.
    await core.call("set_conditional_order", { ...BREAKOUT, cancelled: id });
    expect(await ai("wait_for_event", { timeout_seconds: 1 })).toMatchObject({ event: "entry_waits_again" });
    // Cancelled and put back between two waits, it waits: "was cancelled" would be read first.
    await core.call("cancel_automation", { id });
    await core.call("set_conditional_order", { ...BREAKOUT, cancelled: id });
    // Two changes happened since the last wait, but only the last still holds. The cancel is
    // dropped altogether and not even added under `also`.
    const back = await ai("wait_for_event", { timeout_seconds: 1 });
    expect(back).toMatchObject({ event: "entry_waits_again" });
    expect(back).not.toHaveProperty("also");
  });

  test("after a reconnect, a close that happened meanwhile ends it, and an old deal doesn't", async () => {
    const { answer } = await waiting({});
    await terminal.offline();
    // Opened an hour ago by its own time, but unseen until the reconnect. Only the close is new;
    // the opening must not be told as if it had just happened.
    const old = terminal.open({ ...BUY, time: terminal.market.clock.server() - 3600 });
    // Deal times are whole seconds. More than one second makes sure that the close carries a later
    // time than the moment the line went.
    await new Promise((resolve) => setTimeout(resolve, 1100));
    terminal.close(old.ticket);
    await terminal.online();
    expect(await answer).toMatchObject({ event: "position_closed", data: { position_id: old.ticket } });
  });

  test("what closed before a client came, but is read back only then, is news to it", async () => {
    // Waits until the program has taken in the account's state for the first time. Without that it
    // has nothing to compare the state after the reconnect with.
    await vi.waitUntil(() => core.rt.book.get(ACCOUNT)?.last);
    const { ticket } = terminal.open(BUY);
    await terminal.offline();
    await new Promise((resolve) => setTimeout(resolve, 1100));
    terminal.close(ticket);
    // Puts the close a full second before the wait begins as well, so that by its time it is
    // clearly older than the wait. It still counts, as nobody could have heard of it.
    await new Promise((resolve) => setTimeout(resolve, 1100));
    const { answer } = await waiting({});
    await terminal.online();
    expect(await answer).toMatchObject({ event: "position_closed", data: { position_id: ticket } });
  });

  test("a level that was met while the terminal was away is told, and else for how long nothing was heard", async () => {
    // From here on the test alone decides how long the terminal was away. The first 1100 ms are
    // passed before the price rises, and as much before it falls.
    const pass = stopClock();
    const { bridge } = core.rt;
    const isHealthy = vi.spyOn(bridge, "isHealthy");
    /** The waits ask for the line in turn: by the fourth time both have seen how it stands. */
    const looked = async (isConnected: boolean) => {
      await vi.waitUntil(() => bridge.isConnected(ACCOUNT) === isConnected, 5000);
      // The count starts anew after the change of the line. Two waits run side by side and ask in
      // turn, so fewer calls could all come from one of them.
      isHealthy.mockClear();
      await vi.waitUntil(() => isHealthy.mock.calls.length > 3, 5000);
    };
    // One wait has a level to meet. The other has none and lasts four seconds, so that it runs out
    // and has to account for the time.
    const [met, quiet] = [await waiting({ ...GOLD, price_above: 4010 }), await waiting({ timeout_seconds: 4 })];
    await looked(true);
    await terminal.offline();
    await looked(false);
    pass(1100);
    terminal.setPrice("XAUUSD", 4011);
    pass(1100);
    terminal.setPrice("XAUUSD", 4000);
    await terminal.online();
    await looked(true);
    // When the line is back, the price stands at 4000 again. The rise to 4011 can be known only
    // from what happened in between, and the note adds that the price has left the level.
    expect(await met.answer).toMatchObject({
      event: "price_above",
      bid: 4011,
      note: expect.stringContaining("left it"),
    });
    // 2200 ms have passed already, and 1800 more make up the four seconds. The 2.2 seconds without
    // a line are told as 2.
    pass(1800);
    expect((await quiet.answer).note).toMatch(/^Nothing was heard for 2 of these 4 seconds/);
  });

  test("a level is waited for while the terminal is gone for a moment, and an AI's other calls are told to try again", async () => {
    const { answer } = await waiting({ ...GOLD, price_above: 4010 });
    const asked = terminal.commands("symbol_info").length;
    // A further read of the price proves that the wait is at work before the line is cut. A count
    // taken beforehand is needed, as earlier reads are in the list as well.
    await vi.waitUntil(() => terminal.commands("symbol_info").length > asked);
    const byAi = () => begin(callerNamed("chat"), () => core.call("get_positions"));
    // The connection breaks before the command is carried out, once. That is a different case from
    // a terminal that stays away, and each has its own advice.
    terminal.fault("positions", { drop: "before", times: 1 });
    await expect(byAi()).rejects.toThrow("MT5 bridge disconnected. Nothing was sent: try again in a few seconds.");
    await terminal.offline();
    await expect(byAi()).rejects.toThrow("whenever its chart changes: try again in a few seconds");
    await new Promise((resolve) => setTimeout(resolve, 600));
    await terminal.online();
    // Exactly the level: reaching it is enough.
    terminal.setPrice("XAUUSD", 4010);
    expect(await answer).toMatchObject({ event: "price_above", bid: 4010 });
    terminal.setPrice("XAUUSD", 4000);
  });

  test("a close tells what it brought with all costs, and that of a part what is still open", async () => {
    const { ticket } = terminal.open({ ...BUY, volume: 0.3 });
    // A cost of 3 on the deal that opened 0.3 lots, which makes 1 for each 0.1 lots. What closes
    // must bear its own share of that.
    terminal.account.deals.at(-1)!.commission = -3;
    const part = await waiting({ kinds: ["position_closed"] });
    terminal.close(ticket, 0.1);
    const first = await part.answer;
    // The deal that closes a BUY sells.
    const told = { position_type: "BUY", data: { type: "SELL", volume: 0.1 }, still_open_volume: 0.2 };
    expect(first).toMatchObject(told);
    // A third of the position has closed, so a third of the commission goes off the profit: 1 out
    // of 3.
    expect(first.result_with_swap_and_costs).toBeCloseTo(first.data.profit - 1);
    const rest = await waiting({ kinds: ["position_closed"] });
    // Reads the positions for a moment to come.
    await core.call("preview_close_position", { ticket });
    // The swap falls on what is still open. The last 0.2 lots then bear 2 of commission and 5 of
    // swap, together the 7 below.
    terminal.account.positions.get(ticket)!.swap = -5;
    terminal.close(ticket);
    // Takes the two sums out and keeps the rest, to check that the field for an open remainder is
    // missing. The preview just before had read the position while 0.2 lots were open.
    const { data, result_with_swap_and_costs: net, ...last } = await rest.answer;
    expect(last).not.toHaveProperty("still_open_volume");
    expect(net).toBeCloseTo(data.profit - 7);
  });

  test("a close right before the terminal goes doesn't pass for that of the whole position", async () => {
    const { ticket } = terminal.open({ ...BUY, volume: 0.3 });
    const { answer } = await waiting({ kinds: ["position_closed"] });
    terminal.close(ticket, 0.1);
    // The line goes before the program can ask what is left of the 0.3 lots. The answer must say
    // that it doesn't know, as silence would read as fully closed.
    await terminal.offline();
    expect((await answer).still_open_volume).toMatch(/^not known/);
  });

  test("a level that is reached answers at once; no quote is no low price", async () => {
    // Both conditions hold at exactly 4000, and the upper one is the one that is told.
    const both = await core.call("wait_for_event", { ...GOLD, price_above: 4000, price_below: 4000 });
    expect(both).toMatchObject({ event: "price_above", symbol: "XAUUSD", level: 4000, bid: 4000 });
    // A bid of 0 means that there is no quote. Taken as a price it would lie below 3000 and end
    // the wait at once.
    terminal.fault("symbol_info", { bend: (info) => Object.assign({}, info, { bid: 0 }) });
    const quiet = await core.call("wait_for_event", { ...GOLD, price_below: 3000, timeout_seconds: 1 });
    expect(quiet.timed_out).toBe(true);
    await expect(core.call("wait_for_event", { price_below: 1 })).rejects.toThrow("need a symbol");
  });
});

describe("conditional orders", () => {
  // Each row changes BREAKOUT in a few fields and names the refusal. Where a limit or stop price
  // is given, stops are measured from that, and otherwise from the level. A level of 0.001 is
  // above zero but vanishes in steps of 0.01, and a weekly candle can't close within five minutes.
  test.each([
    [{ level: 4000 }, "the condition is already true (bid 4000)"],
    [{ level: 0.001 }, "level must be a price above 0"],
    [{ type: "limit" }, "price is required"],
    [{ sl: 4010 }, "needs its sl below that level"],
    [{ side: "SELL", condition: "close_below", sl: 4010 }, "needs its sl above that level"],
    [{ tp: 4010 }, "needs its tp above that level"],
    [{ type: "limit", price: 3990 }, "a BUY at 3990 needs its sl below that price"],
    // Each of these would wait, and be refused by the broker once its condition comes true.
    [{ side: "SELL", sl: 4000 }, "a SELL after price goes above the level needs its sl above that level"],
    [{ condition: "price_below", level: 3990, sl: 3995 }, "needs its sl below that level"],
    [{ condition: "price_below", level: 3990, sl: 3980, tp: 3985 }, "needs its tp above that level"],
    [{ type: "limit", price: 4020 }, "a BUY LIMIT after price goes above the level needs its price below that level"],
    [{ type: "stop", price: 4005 }, "a BUY STOP after price goes above the level needs its price above that level"],
    [{ volume: 0.015 }, "a multiple of 0.01"],
    [{ condition: "close_above", timeframe: "W1", valid_minutes: 5 }, "this would expire before"],
    [{ timeframe: "M15" }, "timeframe goes with close_above"],
    [{ volume: 2 }, "above the limit of 1 lot"],
    [{ volume: 0.015 }, "volume must be a multiple of 0.01"],
    [{ sl: 4009.5 }, "SL is closer than the broker minimum distance (100 points, 1 in price)"],
    [{ type: "limit", price: 4005, sl: 4000, tp: 4005.5 }, "TP is closer than the broker minimum distance"],
    [{ sl: 3990 }, "loss at the stop is 202 USD; the limit is 150 USD per order"],
    [{ sl: 3990, type: "limit", price: 4006 }, "loss at the stop is 160 USD"],
  ])("%j is refused", async (given, text) => {
    // A hundred points are 1 in price, so a stop at 4009.5, half a dollar from the level, is too
    // close.
    terminal.setSymbol("XAUUSD", { stops_level: 100 });
    // Unchanged, BREAKOUT risks 102 USD and would pass. With the stop at 3990 it is 20.2 × 10 =
    // 202. As a limit order at 4006 there is no spread to add, so 16 × 10 = 160 is still too much.
    core.rt.resolve("1").guard.limits.max_risk_per_trade_usd = 150;
    await expect(core.call("set_conditional_order", { ...BREAKOUT, ...given })).rejects.toThrow(text);
    // A refusal must come before anything is stored, so the list that includes ended orders is
    // empty.
    expect(await orders()).toEqual([]);
  });

  test("one whose stop would end the day beyond its limit isn't set: nobody reads of it before it is sent", async () => {
    // Below the 102 USD that the order could lose, and nothing else has been lost today: this one
    // order alone breaks the limit.
    core.rt.resolve("1").guard.limits.max_daily_loss_usd = 50;
    await expect(core.call("set_conditional_order", BREAKOUT)).rejects.toThrow("the daily limit is 50 USD");
    expect(await orders()).toEqual([]);
  });

  test.each([
    ["max_daily_loss_usd", {}],
    ["max_risk_per_trade_usd", { side: "SELL", condition: "close_above", sl: 4020 }],
  ] as const)("none is set while %s can't be held, as no rate is known", async (limit, given) => {
    core.rt.resolve("1").guard.limits[limit] = 500;
    // Changes one named field of an answer to SEK. The account and the symbol keep their
    // currencies under different names, and both have to be changed for no rate to be found.
    const inKroner = (name: string) => ({ bend: (data: unknown) => Object.assign({}, data, { [name]: "SEK" }) });
    terminal.fault("account", inKroner("currency"));
    terminal.fault("symbol_info", inKroner("currency_profit"));
    const set = core.call("set_conditional_order", { ...BREAKOUT, ...given });
    // A limit that can't be worked out counts as a reason to refuse. If the order were set, it
    // would wait without anyone able to say whether it keeps to the limit.
    await expect(set).rejects.toThrow(`${limit} is set but SEK cannot be converted to USD`);
    expect(await orders()).toEqual([]);
  });

  // The open BUY entered at 4000.2. A SELL at 4010 would take a profit there and one at 3990 would
  // cut a loss, so the hint names TP or SL as the right way to close it.
  test.each([
    ["price_above", 4010, 4020, "TP"],
    ["close_below", 3990, 4000, "SL"],
  ])(
    "one that sells at %s against an open position says that it won't close it",
    async (condition, level, sl, name) => {
      terminal.open({ ...BUY, own: true });
      const { why } = await core.call("set_conditional_order", { ...BREAKOUT, side: "SELL", condition, level, sl });
      const facts = { symbol: "XAUUSD", held: "BUY", volume: 0.1, level: name };
      expect(why).toContainEqual({ code: "opposite_filled", facts });
    },
  );

  test("a client that says the same again has one waiting, not two", async () => {
    const say = (changed: object = {}) =>
      begin(callerNamed("mcp"), () => core.call("set_conditional_order", { ...BREAKOUT, ...changed }));
    expect(await say()).not.toHaveProperty("also_waiting");
    await expect(say()).rejects.toThrow("the same conditional order waits already (id 1)");
    // Each of these differs from the waiting order in one or two fields and reads like a
    // correction of it. Accepted, it would leave two orders where one was meant.
    const corrections = [
      { tp: 4030 },
      { sl: 3999 },
      { volume: 0.05 },
      { level: 4011 },
      { type: "limit", price: 4005 },
      { condition: "close_above" },
    ];
    for (const changed of corrections) await expect(say(changed)).rejects.toThrow("waits already (id 1)");
    // The next step of a ladder, whose AI says that the first one stays, and the other side.
    const next = { level: 4020, sl: 4010 };
    // Level and stop have both moved, which may be a second order or a moved first one. The caller
    // has to say which, by naming the orders that stay.
    await expect(say(next)).rejects.toThrow("set it again with beside: [1]");
    const both = await say({ ...next, beside: [1] });
    expect(both).toMatchObject({ also_waiting: [{ id: 1 }], note: expect.stringContaining("ADDED") });
    // The opposite side can't be a correction, so it needs no `beside`. The answer still lists
    // what waits, newest first.
    expect(await say({ side: "SELL", sl: 4020 })).toMatchObject({ also_waiting: [{ id: 2 }, { id: 1 }] });
    expect(await orders()).toHaveLength(3);

    // The first may still fail, and would then be missing for whoever was told that it waits.
    const asked = terminal.next("cond_add");
    terminal.fault("cond_add", { delay: 500, times: 1 });
    const far = { level: 4040, sl: 4030, beside: [1, 2] };
    const slow = say(far);
    await asked;
    // The first attempt has a row, id 4, but no answer yet. The second is told that, and not that
    // the order waits, since the first may still fail.
    await expect(say(far)).rejects.toThrow("is still being set (id 4)");
    expect((await orders())[0]).toHaveProperty("being_set");
    await slow;
    expect((await orders())[0]).not.toHaveProperty("being_set");
  });

  test("the expert gets the limits first, counts from the next close, and lets go at a cancel", async () => {
    // Without a closed candle to count from, the last one would send the order at once.
    terminal.fault("candles", { bend: (candles) => (candles as object[]).slice(-1), times: 1 });
    await expect(core.call("set_conditional_order", { ...BREAKOUT, condition: "close_above" })).rejects.toThrow(
      "MT5 has no H1 candles of XAUUSD yet",
    );
    // The level of 1.234 becomes 1.23, as the symbol's prices have two decimals. It lies far below
    // the market on purpose: only closes after the setting count, so the order must wait all the
    // same.
    const set = await core.call("set_conditional_order", {
      ...BREAKOUT,
      condition: "close_above",
      level: 1.234,
      sl: 1,
    });
    expect(set).toMatchObject({ status: "pending", runs_in: "mt5", condition: { level: 1.23, timeframe: "H1" } });
    const conds = terminal.commands().filter(({ command }) => command.startsWith("cond_"));
    // The limits have to be with the expert before the order is, or it could send one that it
    // can't measure. The failed first attempt left no command behind.
    expect(conds.map(({ command }) => command)).toEqual(["cond_guard", "cond_add"]);
    expect(Number(conds[1].params.after)).toBeGreaterThan(0);

    await core.terminal({ login: 2 });
    await expect(core.call("cancel_automation", { id: set.id, account: "2" })).rejects.toThrow("another account");
    // The id is 1, so the refused attempt above used none up. An exact comparison, so that no
    // field is added unnoticed.
    expect(await core.call("cancel_automation", { id: set.id })).toEqual({
      cancelled: true,
      which: expect.stringContaining("XAUUSD"),
      id: 1,
      kind: "conditional",
      account: ACCOUNT,
    });
    expect(terminal.expert.conditions.size).toBe(0);
  });

  test("one that its user has cancelled comes back as its maker's, until the same time, and never at once", async () => {
    const made = await begin(callerNamed("mcp", "careful"), () => core.call("set_conditional_order", BREAKOUT));
    await core.call("cancel_automation", { id: made.id });
    // The five minutes have to be ignored: an order that is put back keeps the end it was first
    // given, as the comparison with made.expires_at shows.
    const back = () => core.call("set_conditional_order", { ...BREAKOUT, valid_minutes: 5, cancelled: made.id });
    terminal.setPrice("XAUUSD", 4011, 20);
    // While the bid is at 4011 the order would be sent the moment it came back, so it is refused.
    await expect(back()).rejects.toThrow("already true");
    terminal.setPrice("XAUUSD", 4000, 20);
    terminal.fault("cond_add", { refuse: "no room", times: 1 });
    // Here the expert refuses. The row must stay cancelled and not show an order that nobody
    // holds.
    await expect(back()).rejects.toThrow("no room");
    expect(core.rt.automations.get(made.id)?.status).toBe("cancelled");
    // By its id, its maker can still cancel it.
    expect(await back()).toMatchObject({ id: made.id, status: "pending", expires_at: made.expires_at });
    // The user has put it back, but it remains the order of the AI that made it, under the same id
    // in the program and in the expert.
    expect(await orders()).toMatchObject([{ id: made.id, created_by: "mcp", client: "careful" }]);
    expect([...terminal.expert.conditions.keys()]).toEqual([made.id]);
    await expect(back()).rejects.toThrow(`waits already (id ${made.id})`);
    // Marks it as sent without a trade. Something that is already in the market must never be set
    // a second time from its old row.
    core.rt.automations.patch(made.id, { status: "sent" });
    await expect(back()).rejects.toThrow("not waiting any more (status sent)");
  });

  test("one that stays valid after the hours for new orders says so", async () => {
    // A window from an hour ago to an hour ahead, cut out of the WIB time as hours and minutes.
    // Fifty minutes end within it and ninety don't.
    const [from, to] = [-60, 60].map((minutes) => wibMoment(Date.now() + minutes * 60_000).slice(11, 16));
    core.rt.resolve("1").guard.limits.trading_hours_wib = `${from}-${to}`;
    const within = await core.call("set_conditional_order", { ...BREAKOUT, valid_minutes: 50 });
    expect(within.warnings).toBeUndefined();
    const longer = await core.call("set_conditional_order", { ...BREAKOUT, valid_minutes: 90 });
    expect(longer.why).toEqual([because("conditional_outlasts_hours", { hours: `${from}-${to}` })]);
  });

  test("while the market is closed, its last candle counts as closed, not as the next", async () => {
    let last = 0;
    const bend = (answer: unknown) => {
      // Moves all candles two days back, so the newest is long over, as on a weekend.
      const candles = (answer as { time: number }[]).map((candle) => ({ ...candle, time: candle.time - 2 * 86_400 }));
      last = candles[candles.length - 1].time;
      return candles;
    };
    terminal.fault("candles", { bend, times: 1 });
    await core.call("set_conditional_order", { ...BREAKOUT, condition: "close_above" });
    // Counting starts from that last candle itself. In an open market the last one is still
    // running and can't be the starting point; here taking the one before would let an old close
    // send the order.
    expect(terminal.commands().find(({ command }) => command === "cond_add")?.params.after).toBe(String(last));
  });

  test("one whose cancel was cut short by the program's end stays cancelled", async () => {
    const { id } = await core.call("set_conditional_order", BREAKOUT);
    // Again asked for before the cancel begins, so that the test goes on exactly when the terminal
    // has the command.
    const removed = terminal.next("cond_del");
    terminal.fault("cond_del", { silent: true });
    // Not awaited, as no answer will come. The catch keeps its later failure from breaking the
    // test.
    const cancelling = core.call("cancel_automation", { id }).catch(() => {});
    await removed;
    // As the next start finds it.
    expect(core.rt.automations.get(id)?.status).toBe("cancelled");
    await look(60_000);
    expect(terminal.expert.conditions.size).toBe(0);
    // Breaks the connection so that the hanging cancel ends, and the test can leave nothing
    // running behind.
    terminal.drop();
    await cancelling;
  });

  test("one whose cancel had no answer is cancelled for certain where the expert's list has shown it", async () => {
    const { id } = await core.call("set_conditional_order", BREAKOUT);
    const removed = terminal.next("cond_del");
    terminal.fault("cond_del", { silent: true, times: 1 });
    const cancelling = core.call("cancel_automation", { id });
    await removed;
    // A look reads the expert's list while the cancel still hangs. The order's absence there is
    // the proof that the missing answer would have given.
    await look(60_000);
    terminal.drop();
    expect(await cancelling).toMatchObject({ cancelled: true });
    // No reason is left on the row, so no doubt about the cancel is shown to the user.
    expect(await orders()).toEqual([expect.not.objectContaining({ why: expect.anything() })]);
  });

  test("one that its expert couldn't be told to drop is told as waiting still", async () => {
    const { id } = await core.call("set_conditional_order", BREAKOUT);
    await terminal.offline();
    // Waits until the program itself knows that the line is gone. Only then is it certain that the
    // cancel never left.
    await expect.poll(() => core.rt.accounts.get(ACCOUNT)?.broker.ready).toBe(false);
    await expect(core.call("cancel_automation", { id })).rejects.toThrow("it is NOT cancelled");
    await terminal.online();
    await look();
    expect(await orders()).toMatchObject([{ id, status: "pending" }]);
  });

  test("with an older expert the program watches; ten wait at most, also when asked at once", async () => {
    const older = await core.terminal({ login: 2, ea: "1.23" });
    older.setPrice("XAUUSD", 4000, 20);
    // Two positions side by side tell what this expert doesn't.
    for (const side of ["BUY", "SELL"] as const) older.open({ symbol: "EURUSD", side, volume: 0.01 });
    await core.call("get_positions", { account: "2" });
    const set = () => core.call("set_conditional_order", { ...BREAKOUT, account: "2" });
    // Eleven calls start together. If each only counted what is stored, all could pass before the
    // first was written.
    const answers = await Promise.allSettled(Array.from({ length: 11 }, set));
    // Collects where the accepted ones run and leaves the refused one out, so the list has ten
    // times "app".
    expect(answers.flatMap((one) => (one.status === "fulfilled" ? one.value.runs_in : []))).toEqual(
      Array(10).fill("app"),
    );
    older.setPrice("XAUUSD", 4010);
    await look();
    // Ten orders were sent by the program itself, and the expert was never asked to hold any.
    expect([older.sent, older.commands("cond_add")]).toEqual([10, []]);
  });

  test("one that is just being sent is told as such, and by its name", async () => {
    const older = await core.terminal({ login: 2, ea: "1.23" });
    older.setPrice("XAUUSD", 4000);
    const { id } = await core.call("set_conditional_order", { ...BREAKOUT, account: "2" });
    older.fault("trade", { delay: 500 });
    older.setPrice("XAUUSD", 4010);
    // Not awaited: with the order's answer delayed by half a second, the cancel below falls
    // between the sending and its outcome.
    const looked = look();
    await expect.poll(() => core.rt.automations.get(id)?.status).toBe("triggered");
    // At this moment neither "cancelled" nor "sent" would be true. Once the pass has ended the row
    // says sent, and the refused cancel has left no mark.
    await expect(core.call("cancel_automation", { id, account: "2" })).rejects.toThrow(
      /XAUUSD.* is being sent right now/,
    );
    await looked;
    expect(core.rt.automations.get(id)?.status).toBe("sent");
  });

  test.each([
    ["before the cancel", false],
    ["between the list and the removal", true],
  ])("one that was sent %s is never called cancelled", async (_, late) => {
    const { id } = await core.call("set_conditional_order", BREAKOUT);
    // The expert's list is made to show the order as still waiting, although the price below sends
    // it. A cancel that trusted the list alone would report success.
    if (late)
      terminal.fault("cond_list", { answer: [{ id, symbol: "XAUUSD", level: 4010, status: "pending", result: "" }] });
    terminal.setPrice("XAUUSD", 4010);
    await expect(core.call("cancel_automation", { id })).rejects.toThrow("1 is not waiting any more (status sent)");
    await look();
    const [order] = await orders();
    expect(order.status).toBe("sent");
    if (!late) expect(terminal.account.positions.has(order.result.order)).toBe(true);
    // One execution in the log: neither the failed cancel nor the look after it has sent or
    // recorded the order again.
    expect(core.rt.audit.recent().filter(({ outcome }) => outcome === "executed")).toHaveLength(1);
  });

  test("nor is one that the expert may have sent and then forgot", async () => {
    const { id } = await core.call("set_conditional_order", BREAKOUT);
    terminal.setPrice("XAUUSD", 4010);
    // Wipes the expert's memory after the condition came true. Whether it was sent can't be read
    // from the expert any more, and the row ends as failed with its fate unknown.
    terminal.expert.conditions.clear();
    await expect(core.call("cancel_automation", { id })).rejects.toThrow("it may have been sent");
    expect(await orders()).toMatchObject([{ status: "failed", fate: "unknown" }]);
  });

  test("one that the expert forgot is not set again after a cancel, also when MT5 can't tell what became of it", async () => {
    const { id } = await core.call("set_conditional_order", BREAKOUT);
    terminal.expert.conditions.clear();
    // The broker can't be reached either, so the deals give no hint. Even when it is back, the
    // order stays ended and isn't given to the expert anew.
    terminal.brokerUp(false);
    await expect(core.call("cancel_automation", { id })).rejects.toThrow("MT5 cannot tell now whether it was sent");
    terminal.brokerUp(true);
    expect(await orders()).toMatchObject([{ status: "failed", fate: "unknown" }]);
  });

  // The line breaks either before the expert has removed the order or after it. The program can't
  // tell the two apart, so both must end the same way.
  test.each(["before", "after"] as const)(
    "one is not set again when the answer to its cancel got lost %s",
    async (drop) => {
      const { id } = await core.call("set_conditional_order", BREAKOUT);
      terminal.fault("cond_del", { drop, times: 1 });
      await expect(core.call("cancel_automation", { id })).rejects.toThrow("counts as cancelled");
      await expect.poll(() => core.rt.accounts.get(ACCOUNT)?.broker.ready).toBe(true);
      // After the reconnect a pass brings both sides together: whatever the expert may still hold
      // has to go, and nothing may be set again.
      await look(60_000);
      expect([terminal.expert.conditions.size, await orders()]).toMatchObject([0, [{ id, status: "cancelled" }]]);
    },
  );

  test("the expert's refusal is tried once more, and leaves nothing", async () => {
    // Holds for each attempt, so the second one fails too. Two commands in the log show the retry,
    // and the empty list that no row was left.
    terminal.fault("cond_add", { answer: { status: "expired" } });
    await expect(core.call("set_conditional_order", BREAKOUT)).rejects.toThrow(
      /^the EA did not take the conditional order \(the EA answered expired\); nothing was set$/,
    );
    expect([terminal.commands("cond_add").length, await orders()]).toEqual([2, []]);
  });

  test("what the expert holds of a setting that failed halfway goes at the next look", async () => {
    await look();
    // The expert takes the order, but its answer is spoilt. The attempt to take it back is then
    // refused once, so the order stays with the expert though its setting has failed.
    terminal.fault("cond_add", { bend: () => "?" });
    terminal.fault("cond_del", { refuse: "busy", times: 1 });
    await expect(core.call("set_conditional_order", BREAKOUT)).rejects.toThrow("may be sent until then");
    const told = (code: string) => [{ status: "cancelled", why: [{ code }] }];
    const waiting = async () => (await core.call("list_automations")).conditional_orders;
    // Ended for the program, yet shown among the waiting ones, because the expert can still send
    // it. The code for the reason changes once the next look has removed it.
    expect([terminal.expert.conditions.size, await waiting()]).toMatchObject([1, told("conditional_untaken")]);
    await look();
    expect([terminal.expert.conditions.size, await waiting()]).toEqual([0, []]);
    expect(await orders()).toMatchObject(told("conditional_taken_back"));
  });

  test("one that was sent while its answer got lost is not called unset", async () => {
    // The price reaches the level while the answer is being made, and the answer itself comes out
    // empty. The program has to find out that the order was sent before it calls it unset.
    terminal.fault("cond_add", { bend: () => void terminal.setPrice("XAUUSD", 4010) });
    expect(await core.call("set_conditional_order", BREAKOUT)).toMatchObject({ status: "sent" });
  });
});

describe("tasks", () => {
  // The line break and the double spaces are meant: the stored text is "morning briefing", with
  // each run of whitespace made into one space.
  const prompt = "morning \n briefing";

  test("an AI that names another account than the task's changes nothing, and reads whose it is", async () => {
    // A new thread for each call, so that no call can rest on what an earlier one has read.
    const byAi = (tool: string, input: object) =>
      begin(callerNamed("mcp"), () => core.call(tool, { ...input }), { thread: {} });
    await core.terminal({ login: 2, server: "Demo" });
    const { id } = await byAi("schedule_task", { prompt, in_minutes: 90, account: "1" });
    const elsewhere = 'belongs to account "Demo:1"';
    await expect(byAi("update_task", { id, run_now: true, account: "2" })).rejects.toThrow(elsewhere);
    await expect(byAi("cancel_automation", { id, account: "2" })).rejects.toThrow(elsewhere);
    // The active account is now the other one. A call that names none must go by the task's own
    // account and not by the active one.
    core.rt.setActive("Demo:2");
    expect(await byAi("update_task", { id, paused: true })).toMatchObject({ account: ACCOUNT, status: "paused" });
    expect(await byAi("cancel_automation", { id, account: "1" })).toMatchObject({ account: ACCOUNT, cancelled: true });
  });

  test("a new task, or a case for later, tells which others of its account still run", async () => {
    const nine = await core.call("schedule_task", { prompt, at_wib: "09:00" });
    expect(nine).not.toHaveProperty("also_waiting");
    const also_waiting = [{ id: nine.id, prompt: nine.prompt, next_run: nine.runs_at }];
    const ten = await core.call("schedule_task", { prompt, at_wib: "10:00" });
    expect(ten).toMatchObject({ also_waiting, note: expect.stringContaining("ADDED") });
    // Takes the second task away again, so that the case for later can name the first alone. A
    // cancelled task must not show up there.
    await core.call("cancel_automation", { id: ten.id });
    const later = { symbol: "XAUUSD", request: "a setup", at_wib: "11:00" };
    expect(await core.call("open_team_case", later)).toMatchObject({ also_waiting });
    await core.terminal({ login: 2, server: "Demo" });
    // Tasks of the first account are no concern of the second, so the field is missing.
    expect(await core.call("schedule_task", { prompt, in_minutes: 5, account: "2" })).not.toHaveProperty(
      "also_waiting",
    );
  });

  test.each([
    ["schedule_task", { prompt, in_minutes: 5 }],
    ["open_team_case", { symbol: "XAUUSD", request: "a setup" }],
  ])("%s leaves nothing to others once its user has stopped the AI", async (tool, input) => {
    // The signal is aborted before the call begins, as when the user presses stop while the AI is
    // still writing. Neither a task nor a running case may be left over.
    const stopped = begin(callerNamed("chat"), () => core.call(tool, input), {
      thread: {},
      signal: AbortSignal.abort(),
    });
    await expect(stopped).rejects.toThrow("the user stopped this");
    expect([core.rt.automations.list("task"), core.rt.team.running()]).toEqual([[], []]);
  });

  test("that a pause skips are told before it, as it happens and after it, as are the orders that it leaves", async () => {
    const ai = (tool: string, input = {}) => begin(callerNamed("mcp"), () => core.call(tool, input), { thread });
    // Declared after the helper that uses it, which works because the helper is not called before
    // this line has run.
    const thread: Thread = {};
    terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.1, price: 3900 });
    const { id } = await ai("schedule_task", { prompt, in_minutes: 1 });
    const schedule = { kind: "once", date: "2030-01-01", time: "09:00" };
    // This routine has no step for an AI, and the other one has. Only the second is among the
    // tasks due that the pause reports.
    await core.call("save_routine", { name: "Look", steps: [{ do: "look", theme: "dark" }], schedule });
    await core.call("save_routine", { name: "Bolero", steps: [{ do: "ask_ai", prompt: "close gold" }], schedule });
    // Far above the market, so the order waits throughout the test.
    const level = { condition: "price_above", level: 9000, side: "BUY", volume: 0.01, sl: 8990 };
    const { id: conditional } = await core.call("set_conditional_order", { symbol: "XAUUSD", ...level });
    await ai("wait_for_event", { timeout_seconds: 1 });
    expect(await ai("pause_trading")).toMatchObject({
      conditional_orders: { orders: [{ id: conditional, order: expect.stringContaining("9000") }] },
      left_at_broker: { waiting: [{ account: ACCOUNT, pending_orders: 1 }] },
      tasks_due: { tasks: [{ id, prompt: "morning briefing" }, { prompt: "Bolero: close gold" }] },
    });
    const { automations } = core.rt;
    // The next lines write the state that a pause would leave: the task missed with its reason,
    // and the order ended. The test then needs no minute to pass.
    const { data } = automations.get(id) as AutomationOf<"task">;
    const left = { last_result: SKIPPED_IN_PAUSE, left_out_at: new Date().toISOString() };
    automations.patch(id, { status: "missed", data: { ...data, ...left } });
    const order = automations.get(conditional) as AutomationOf<"conditional">;
    automations.patch(conditional, { status: "failed", data: { ...order.data, ended_at: new Date().toISOString() } });
    tellLeftOut(core.rt, id);
    const told = { event: "task_not_run", reason: expect.stringContaining(`task ${id} did NOT run`) };
    // Told although the client waits only for closes, since a task of its own that doesn't run
    // would otherwise go unnoticed.
    expect(await ai("wait_for_event", { kinds: ["position_closed"] })).toMatchObject(told);
    expect(await ai("resume_trading")).toMatchObject({
      tasks_skipped: { tasks: [{ id, next_run: null }] },
      conditional_orders_ended: { orders: [{ id: conditional }] },
    });
    await ai("pause_trading");
    // The second pause has skipped nothing. What the first one skipped was told at its end and
    // must not be repeated.
    expect(await ai("resume_trading")).not.toHaveProperty("tasks_skipped");
  });

  test("whose AI may only prepare say that their orders wait for the user", async () => {
    // The terminal's AI may prepare orders but not send them. Both a plain task and a routine that
    // asks an AI have to say so.
    vi.spyOn(core.rt, "rules").mockReturnValue({ ...PAPER_RULES, terminalSends: false });
    const orders_wait = expect.stringContaining("waits for the user's press");
    expect(await core.call("schedule_task", { prompt, in_minutes: 5 })).toMatchObject({ orders_wait });
    const schedule = { at_wib: "08:30" };
    await core.call("save_routine", { name: "Bolero", steps: [{ do: "ask_ai", prompt: "close gold" }], schedule });
    expect((await core.call("list_automations")).scheduled_tasks).toMatchObject([{ orders_wait }, { orders_wait }]);
  });

  test("are made, paused, resumed, run at once and cancelled", async () => {
    // Makassar is an hour ahead of WIB, so 08:30 there is 09.30 on the user's clock. The answer
    // keeps WIB while the notification, which the user reads, has their own time.
    vi.stubEnv("TZ", "Asia/Makassar");
    const made = await core.call("schedule_task", { prompt, at_wib: "08:30", repeat: "weekdays" });
    vi.unstubAllEnvs();
    expect(made).toMatchObject({ prompt: "morning briefing", runs_at_wib: expect.stringMatching(/ 08:30$/) });
    const body = expect.stringMatching(/^\d+ \S+ 09\.30: morning/);
    expect(asked).toMatchObject([{ op: "notify", quiet: true, body }]);
    const update = (change: object) => core.call("update_task", { id: made.id, ...change });
    // A run_now of false asks for nothing and counts as if no change was given.
    await expect(update({ run_now: false })).rejects.toThrow("give one of");
    await expect(update({ paused: false })).rejects.toThrow("is not paused");
    expect(await update({ paused: true })).toMatchObject({ status: "paused", next_run: null });
    await expect(update({ paused: true })).rejects.toThrow("already paused");
    // A paused task would otherwise run once in spite of its pause.
    await expect(update({ run_now: true })).rejects.toThrow("resume it first");
    expect((await core.call("list_automations")).scheduled_tasks).toMatchObject([{ schedule: { times: ["08:30"] } }]);
    // Resuming leads back to the same next run that the task had when it was made.
    expect(await update({ paused: false })).toMatchObject({ next_run: made.runs_at });
    expect(Date.parse((await update({ run_now: true })).next_run)).toBeLessThanOrEqual(Date.now());
    await core.call("cancel_automation", { id: made.id });
    await expect(update({ paused: true })).rejects.toThrow("(status cancelled)");
  });

  test("on weekdays in WIB, which may be others for their user, name the next runs by the user's clock", async () => {
    vi.stubEnv("TZ", "UTC");
    const when = { prompt, at_wib: "03:30", repeat: "weekdays" };
    const { next_runs_on_users_clock: runs } = await core.call("schedule_task", when);
    // 03:30 in WIB is 20:30 UTC on the day before. Monday to Friday therefore become Sunday to
    // Thursday, which is why the runs are named by day.
    const days = runs.map((run: string) => /^(\w+) .*20:30$/.exec(run)?.[1]);
    expect(new Set(days)).toEqual(new Set(["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday"]));
    // The series ends after two runs, so no more than two may be listed.
    const twice = { kind: "repeat", days: [1, 2, 3, 4, 5], times: ["03:30"], end: { count: 2 } };
    const ended = await core.call("schedule_task", { prompt: `${prompt} twice`, schedule: twice });
    expect(ended.next_runs_on_users_clock).toHaveLength(2);
    // Bangkok keeps the same time as WIB, and the task runs daily, so the user's days are no
    // others and the hint is left out.
    vi.stubEnv("TZ", "Asia/Bangkok");
    const daily = await core.call("schedule_task", { ...when, repeat: "daily" });
    expect(daily).not.toHaveProperty("next_runs_on_users_clock");
  });

  test("keep what an AI doesn't give of their schedule, and its answer names what has ended", async () => {
    const hourly = { kind: "repeat", days: [1, 2], times: ["09:00"], every_min: 60, until: "12:00" };
    const rules = { tz: "Europe/London", end: { count: 3 }, skip: { busy: true }, missed: "skip" };
    const { id } = await core.call("schedule_task", { prompt, schedule: { ...hourly, ...rules } });
    const change = (schedule: object) => core.call("update_task", { id, schedule });
    const byAi = (schedule: object) => begin(callerNamed("mcp"), () => change(schedule));
    // An AI gives just the kind and a new time. All else stays, and the old time is named as gone.
    const moved = await byAi({ kind: "repeat", times: ["09:30"] });
    expect(moved.schedule).toEqual({ ...hourly, ...rules, times: ["09:30"] });
    expect(moved.no_longer).toEqual({ times: ["09:00"] });
    // A start at 16:30 doesn't fit a repetition until 12:00, so every_min and until fall away. The
    // two skips are merged, and null removes the end after three runs. Each of these losses is
    // named, including the 09:30 from the change before.
    const { schedule, no_longer } = await byAi({ kind: "repeat", times: ["16:30"], skip: { closed: true }, end: null });
    const left = { tz: "Europe/London", skip: { busy: true, closed: true }, missed: "skip" };
    expect(schedule).toEqual({ kind: "repeat", days: [1, 2], times: ["16:30"], ...left });
    expect(no_longer).toEqual({ every_min: 60, until: "12:00", end: { count: 3 }, times: ["09:30"] });
    expect((await byAi({ kind: "repeat", days: [1], times: ["16:30"] })).no_longer).toEqual({ days: [2] });
    // Even another kind of schedule keeps the time zone, the skips and the rule for missed runs,
    // as these don't depend on the kind.
    expect((await byAi({ kind: "session", session: "london" })).schedule).toMatchObject(left);
    // No word tells when that is.
    expect((await core.call("list_automations")).scheduled_tasks[0]).not.toHaveProperty("repeat");
    // The window sends what its user has left of it.
    const whole = { kind: "repeat", days: [1], times: ["08:00"], tz: "Asia/Jakarta", missed: "catch_up" };
    // From the user a schedule is taken as it stands: what it lacks was removed deliberately, so
    // nothing is carried over or merged.
    expect((await change(whole)).schedule).toEqual(whole);
  });

  test("run once at the moment they were made for, however they are paused and resumed", async () => {
    const made = await core.call("schedule_task", { prompt, in_minutes: 90 });
    const update = (paused: boolean) => core.call("update_task", { id: made.id, paused });
    await update(true);
    // The time in WIB is a date and a time with a space between. The stored schedule must give the
    // same moment in that form.
    const [date, time] = made.runs_at_wib.split(" ");
    const schedule = { kind: "once", tz: "Asia/Jakarta", date, time };
    expect((await core.call("list_automations")).scheduled_tasks).toMatchObject([{ schedule }]);
    expect(await update(false)).toMatchObject({ next_run: made.runs_at });
    await core.call("update_task", { id: made.id, run_now: true });
    await update(true);
    // Starting it early moved the next run to now. Pausing and resuming brings back the moment it
    // was made for, not the early one.
    expect(await update(false)).toMatchObject({ next_run: made.runs_at });
    await update(true);
    // The moment passes while the task is paused. There is nothing to resume to, so the call fails
    // and the status stays paused.
    core.rt.automations.patch(made.id, { due: Date.now() - 1000 });
    await expect(update(false)).rejects.toThrow("no run left");
    expect(core.rt.automations.get(made.id)?.status).toBe("paused");
  });

  test("that their user has cancelled go on with their schedule once they take that back, though not by an AI", async () => {
    const made = await core.call("schedule_task", { prompt, at_wib: "08:30", repeat: "daily" });
    // The flag says that the caller knows of the cancel. It counts only for the user, as an AI
    // could otherwise undo what its user has ended.
    const back = () => core.call("update_task", { id: made.id, paused: false, cancelled: true });
    await core.call("cancel_automation", { id: made.id });
    await expect(begin(callerNamed("mcp"), back)).rejects.toThrow("not waiting any more");
    expect(await back()).toMatchObject({ status: "pending", next_run: made.runs_at });
    await core.call("cancel_automation", { id: made.id });
  });

  test("that are over can be run again only if their last run was cut short", async () => {
    const { id } = await core.call("schedule_task", { prompt, in_minutes: 5 });
    const { automations } = core.rt;
    const { data } = automations.get(id) as AutomationOf<"task">;
    const again = () => core.call("update_task", { id, run_now: true });
    // First a run that ended as it should, then the same row with the mark of one that was cut
    // short. The mark alone decides whether it may run again.
    automations.patch(id, { status: "done", data: { ...data, runs: 1, last_result: "sent to the terminal AI" } });
    await expect(again()).rejects.toThrow("(status done)");
    automations.patch(id, { data: { ...data, runs: 1, last_result: CUT_SHORT } });
    const { scheduled_tasks } = await core.call("list_automations", { only_waiting: false });
    expect(scheduled_tasks).toMatchObject([{ cut_short: expect.stringContaining("run_now") }]);
    expect(await again()).toMatchObject({ status: "pending" });
  });

  test("that have just begun are run a second time only by a user who knows that", async () => {
    const { id } = await core.call("schedule_task", { prompt, at_wib: "08:30", repeat: "daily" });
    const { automations } = core.rt;
    const { data } = automations.get(id) as AutomationOf<"task">;
    const again = (how = {}) => core.call("update_task", { id, run_now: true, ...how });
    const shown = async () => (await core.call("list_automations")).scheduled_tasks;
    await again();
    expect(await shown()).toMatchObject([{ starts_now: true }]);
    // Still the same run.
    await again();
    // The present time, and that of a minute ago.
    const [now, before] = [0, 60_000].map((ago) => new Date(Date.now() - ago).toISOString());
    const run = { due: before };
    // Two signs of a run under way: it started just now, or it started a minute ago and its run is
    // still noted as open.
    for (const begun of [{ last_run: now }, { last_run: before, run }]) {
      automations.patch(id, { data: { ...data, ...begun } });
      await expect(again()).rejects.toThrow("NOT run a second time");
    }
    expect(await shown()).toMatchObject([{ under_way: true }]);
    // With this flag the user says that they know of the running one.
    await again({ twice: true });
    // The same start a minute ago, but without an open run: that one is over, so the task may run
    // again without the flag.
    automations.patch(id, { data: { ...data, last_run: before } });
    await again();
  });

  test("that are cancelled or paused end the trades of the AI at work for them, also where it was their only run", async () => {
    const { automations, hooks } = core.rt;
    // Makes the program believe that an AI is at work on whatever task it asks about.
    vi.spyOn(hooks, "worksOnTask").mockReturnValue(true);
    const stop = vi.spyOn(hooks, "stopTask");
    const task = { prompt, repeat: "once", runs: 1 } as const;
    const begun = (status: string) => {
      // Written straight into the store as an AI's one-time task. With the status "done" it stands
      // for one whose only run has been handed out while its AI still works.
      const { id } = automations.add("task", null, task, "mcp", Date.now());
      automations.patch(id, { status });
      return id;
    };
    for (const status of ["pending", "done"]) {
      const [cancelled, paused] = [begun(status), begun(status)];
      const goes_on = (id: number) => ({ goes_on: { tasks: [id] } });
      const { scheduled_tasks } = await core.call("list_automations", { only_waiting: false });
      const listed = scheduled_tasks.find(({ id }: { id: number }) => id === cancelled);
      // Such a task would look finished by its status, so at_work has to tell that something still
      // goes on.
      expect(listed.at_work === true).toBe(status === "done");
      expect(await core.call("cancel_automation", { id: cancelled })).toMatchObject(goes_on(cancelled));
      expect(await core.call("update_task", { id: paused, paused: true })).toMatchObject(goes_on(paused));
      expect([cancelled, paused].map((id) => automations.get(id)?.status)).toEqual(["cancelled", "paused"]);
      // Takes the calls out and empties the list at once, so the second round starts from zero.
      // The true goes with a stop that the user asked for.
      expect(stop.mock.calls.splice(0)).toEqual([cancelled, paused].map((id) => [id, true]));
    }
    // Nobody is asked about what another AI cancels, and the one at work may have been told to end its own task.
    const [others, own] = [begun("pending"), begun("pending")];
    // Tells the program which task this conversation is working on. Cancelling that one must not
    // stop the AI in the middle of its own work, so only the other task is stopped.
    const thread: Thread = { task: () => ({ id: own, isSure: true }) };
    for (const id of [others, own]) {
      await begin(callerNamed("terminal"), () => core.call("cancel_automation", { id }), { thread });
    }
    expect(stop.mock.calls).toEqual([[others, false]]);
  });

  test("are listed for as long as they wait, however many have ended since", async () => {
    const { id } = await core.call("schedule_task", { prompt, at_wib: "08:30", repeat: "daily" });
    const { automations } = core.rt;
    const ended = Array.from({ length: 60 }, () => {
      const task = { prompt, repeat: "once", runs: 1 } as const;
      const row = automations.add("task", null, task, "mcp", Date.now());
      automations.patch(row.id, { status: "done" });
      return row.id;
    });
    const { scheduled_tasks } = await core.call("list_automations", { only_waiting: false });
    // Ended tasks are cut off at the newest fifty. The waiting one is older than all of them and
    // must still be there, at the end.
    expect(scheduled_tasks.map((task: { id: number }) => task.id)).toEqual([...ended.toReversed().slice(0, 50), id]);
  });

  test("lend no AI their maker's rights when it starts one early or gives it a new time", async () => {
    const task = { prompt, routine: "Pagi", repeat: "once", runs: 0 } as const;
    const { id } = core.rt.automations.add("task", null, task, "user", Date.now() + 60_000);
    const update = (change: object) => begin(callerNamed("mcp"), () => core.call("update_task", { id, ...change }));
    await update({ run_now: true });
    // The task remains the user's, but the row notes that an AI has started it early, so that run
    // can be held to the AI's rights.
    expect(core.rt.automations.get(id)).toMatchObject({ created_by: "user", data: { forced_by: "mcp" } });
    await core.call("update_task", { id, run_now: true });
    expect(core.rt.automations.get(id)).toMatchObject({ data: { forced_by: "user" } });
    await update({ schedule: { kind: "candle", timeframe: "H4" } });
    // A new schedule decides about each later run, so from then on the task counts as the AI's.
    expect(core.rt.automations.get(id)?.created_by).toBe("mcp");
  });

  test("need one time, and room; a paused one takes none", async () => {
    const soon = { prompt, in_minutes: 5 };
    await expect(core.call("schedule_task", { prompt })).rejects.toThrow("give one of");
    await expect(core.call("schedule_task", { ...soon, repeat: "daily" })).rejects.toThrow("needs at_wib");
    // Twenty of the same are accepted because the user asks; an AI would be stopped at the second.
    for (let i = 0; i < 20; i++) await core.call("schedule_task", soon);
    await expect(core.call("schedule_task", soon)).rejects.toThrow("20 tasks are already scheduled");
    // Pausing the first frees one place, which the next call then takes.
    await core.call("update_task", { id: 1, paused: true });
    await core.call("schedule_task", soon);
  });

  test("a client that says the same again has one waiting, not two", async () => {
    const say = (changed: object) =>
      begin(callerNamed("mcp"), () => core.call("schedule_task", { prompt, ...changed }));
    const schedule = { kind: "repeat", days: [1], times: ["08:30"] };
    const times = [{ at_wib: "20:00", repeat: "daily" }, { in_minutes: 30 }, { schedule }];
    for (const when of times) {
      await say(when);
      await expect(say(when)).rejects.toThrow("the same task waits already");
    }
    await say({ in_minutes: 60 });
    await say({ at_wib: "20:00", repeat: "daily", prompt: "Look at silver" });
    // Three times plus another time and another prompt make five. The three refused repeats have
    // left no row.
    expect(core.rt.automations.list("task")).toHaveLength(5);
  });

  test("a run that ends while a task gets its new schedule keeps its count and time", async () => {
    const { id } = await core.call("schedule_task", { prompt, at_wib: "08:30", repeat: "daily" });
    const ran = { runs: 1, last_run: "2026-01-01T01:30:00.000Z" };
    const { broker } = core.rt.resolve();
    const account = await broker.getAccount();
    // While the new schedule is being worked out, the program asks for the account. The mock ends
    // a run at just that moment, so a copy of the task that was read earlier is out of date when
    // the change is written.
    vi.spyOn(broker, "getAccount").mockImplementation(async () => {
      core.rt.automations.patch(id, { data: { prompt, repeat: "daily", ...ran } });
      return account;
    });
    await core.call("update_task", { id, schedule: { kind: "candle", timeframe: "H4" } });
    const { scheduled_tasks } = await core.call("list_automations");
    // The run from the meantime is still counted, and the new schedule is in place. The offset of
    // 180 minutes belongs to the server's clock, by which its four-hour candles are cut.
    expect(scheduled_tasks).toMatchObject([{ ...ran, at_wib: null, schedule: { server_offset_min: 180 } }]);
    // One run in all, and one has been made: the schedule would be over before it starts, so it is
    // refused.
    const once = { kind: "candle", timeframe: "H4", end: { count: 1 } };
    await expect(core.call("update_task", { id, schedule: once })).rejects.toThrow("has run 1 time(s) already");
  });
});

test("a notification goes to the desktop; a highlight is an AI's, and removes itself", async () => {
  await core.call("send_notification", { title: "t", body: "b" });
  // Compared in full: one request to the app, about the active account, with no wish for Telegram.
  expect(asked).toEqual([{ op: "notify", title: "t", body: "b", about: ACCOUNT, telegram: false, by: "user" }]);

  await core.call("highlight_on_chart", { ...GOLD, price: 4000, seconds: 5 });
  await core.call("highlight_on_chart", { ...GOLD, price: 4000, to_price: 4010, timeframe: "M5", label: "zone" });
  // The start is given as text and the end in seconds; both forms are accepted, and they lie one
  // hour apart.
  const times = { from_time: "2026-01-06T12:00:00Z", to_time: 1_767_704_400 };
  await core.call("highlight_on_chart", { ...GOLD, price: 4000, to_price: 4010, ...times });
  const drawn = (id: number) => core.rt.drawings.get(id, ACCOUNT);
  // A single price gives a horizontal line, for which time has no meaning and is stored as 0. The
  // source is an AI's, though the user has called the tool here.
  expect(drawn(1)).toMatchObject({ kind: "hline", source: "ai-mcp", points: [{ t: 0, p: 4000 }], width: 3 });
  const [from, to] = drawn(2)!.points;
  // Without times the zone covers 48 candles. At five minutes each that is 48 × 300 seconds, or
  // four hours.
  expect(to.t - from.t).toBe(48 * 300);
  expect(drawn(3)!.points.map(({ t }) => t)).toEqual([1_767_700_800, 1_767_704_400]);
  // Six seconds on, the line that was set for five is gone. The zone without a number of seconds
  // stays.
  await look(6000);
  expect([drawn(1), drawn(2)?.text]).toEqual([undefined, "zone"]);
});
