/*
 * Checks what an AI may still do after its user has declined, cancelled, paused or set something
 * themselves. One core with a simulated terminal serves nearly all tests; each call runs through
 * `begin` under a caller, either the owner or an AI known by its name. The hooks stand in for the
 * user: they record and answer questions in `bar`, and run `midway` or `leaving` while orders are
 * being sent. Because core and account are shared, every test gets a fresh AI name, moves the
 * guard's clock instead of waiting, and clears the account or puts switches back where it needs
 * to.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { BundleProgress } from "../../../shared/orders.ts";
import { because, refuse } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { startCore } from "../../../test/core-runtime.ts";
import { begin, type Caller, callerNamed, OWNER } from "../../call/call.ts";
import { TradeGuard } from "../../risk/guard.ts";
import { PAPER_RULES } from "../../risk/paper-account.ts";
import type { ToolRequest } from "../../runtime.ts";
import { AuditLog } from "../../store/audit.ts";

/**
 * The smallest order that most tests start from. It has no stop, so tests that are about stops or
 * costs add their own levels.
 */
const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
/**
 * Anchored at the start, so that a warning about something else that merely mentions a no isn't
 * counted.
 */
const JUST_DECLINED = /^the user has just declined or cancelled/;
const HELD = "waits for their yes now";
/**
 * Counts the warnings of a no in a preview's answer. An answer without `warnings` counts as 0, so
 * the result can be compared directly with 0 or 1.
 */
const told = ({ warnings = [] }: { warnings?: string[] }) => warnings.filter((text) => JUST_DECLINED.test(text)).length;

let core: Awaited<ReturnType<typeof startCore>>;
let terminal: Awaited<ReturnType<typeof core.terminal>>;
/** What its user is asked in the AI's bar, and answers. */
const bar = {
  questions: [] as unknown[],
  about: "",
  beside: undefined as ToolRequest["beside"],
  says: "yes",
  /** What happens while they read. */
  meanwhile: (): unknown => undefined,
  undone: [] as (readonly Reason[])[],
  over: 0,
};
/** What its user does as the first of several steps has been sent. */
let midway: ((token: string) => unknown) | undefined;
/** And as an AI's next order leaves. */
let leaving: (() => unknown) | undefined;
/**
 * Read anew each time the core asks for its rules, so a test can switch it while a bundle is half
 * sent.
 */
let holdsOrders = false;
const hooks = {
  // Runs the planned act once, as the owner. `leaving` is emptied before the act runs, so orders
  // that the act itself sets off can't start it again.
  onAiSends() {
    const act = leaving;
    leaving = undefined;
    if (act) begin(OWNER, act);
  },
  // Works like `onAiSends`, but after a step of a bundle, and gives the act the bundle's token so
  // that it can decline that very bundle.
  onBundleProgress({ token }: BundleProgress) {
    const act = midway;
    midway = undefined;
    if (act) begin(OWNER, () => act(token));
  },
  rules: () => ({ ...PAPER_RULES, holdsOrders }),
  notDone: (_: ToolRequest, why: readonly Reason[]) => void bar.undone.push(why),
  askedOver: () => void bar.over++,
  // Calls without a question pass at once and leave no trace, which lets tests read an empty
  // `bar.questions` as "nobody was asked". With one, the question is recorded first, then
  // `meanwhile` plays what happens while the user reads, and only then comes the answer.
  async beforeTool({ tool, ask, work, beside }: ToolRequest) {
    if (!ask) return;
    bar.beside = beside;
    bar.about = work?.prompt ?? "";
    bar.questions.push([tool.name, ask]);
    await bar.meanwhile();
    // Throwing is how this hook says no: the tool's call is then refused with this reason. For a
    // yes it just returns.
    if (bar.says === "no") throw refuse("user_declined", { what: tool.name });
  },
};
beforeAll(async () => {
  core = await startCore({ hooks });
  terminal = await core.terminal();
});
afterAll(() => core.stop());

let name = "";
let count = 0;
// A new name makes each test's AI a stranger, so a no from an earlier test isn't held against it.
// `beside`, `about` and `meanwhile` aren't reset here: a test that changes `meanwhile` has to put
// it back itself.
beforeEach(() => {
  name = `Model ${++count}`;
  bar.questions = [];
  bar.undone = [];
  bar.over = 0;
  bar.says = "yes";
});
// Also ends a clock that `later` has moved, so the next test starts from the guard's real time
// again.
afterEach(() => void vi.restoreAllMocks());

/**
 * Looked up on each use, since it belongs to whichever account is active by then. It needs an
 * active account, or it throws.
 */
const guardNow = () => core.rt.accounts.get(core.rt.active!)!.guard;
/**
 * Starts from the guard's present time, which may already be moved, so calls add up:
 * `later(10_000)` and then `later(20_000)` stand 30 s ahead. Between calls the clock stands still.
 */
function later(ms: number): void {
  const now = guardNow().now() + ms;
  vi.spyOn(guardNow(), "now").mockReturnValue(now);
}
/** Its slip stands in sight for so long. */
function show({ confirm_token }: { confirm_token: string }, seconds: number): void {
  // Reports the slip once at the start and then after each second. One report after a long jump
  // wouldn't do: time between distant reports isn't counted as time in sight.
  guardNow().slipShown(confirm_token);
  for (let n = 0; n < seconds; n++) {
    later(1000);
    guardNow().slipShown(confirm_token);
  }
}
/**
 * Clears the terminal directly and not through the core's tools. The core may therefore take a
 * vanished order for one that the user has deleted, which is why some tests that follow try a
 * refused confirmation or order a second time.
 */
const closeAll = () => {
  for (const ticket of terminal.account.positions.keys()) terminal.close(ticket);
  terminal.account.orders.clear();
  // No AI is to be told of these.
  for (const deal of terminal.account.deals) deal.time -= 3600;
};

/**
 * Calls a tool as an AI. `by` is both its session and its name, so another string makes another
 * AI, with its own record of what it was told and declined.
 */
const call = (tool: string, input: Record<string, unknown>, by = name, client: "mcp" | "chat" = "mcp") =>
  begin({ kind: "ai", client, session: by, name: by }, () => core.call(tool, input), { thread: {} });
/**
 * A decline without a second argument is the user's plain no. Tests pass words such as "unread",
 * "cut" or "over" where the slip ended in another way.
 */
const decline = ({ confirm_token }: { confirm_token: string }) => begin(OWNER, () => core.rt.decline(confirm_token));

const confirm = ({ confirm_token }: { confirm_token: string }) => call("confirm_trade", { confirm_token });
/**
 * Sends the same token as `confirm` does, but as the owner. Comparing the two shows what is held
 * from AIs alone.
 */
const sendAsOwner = ({ confirm_token }: { confirm_token: string }) =>
  begin(OWNER, () => core.call("confirm_trade", { confirm_token }));

// The no reaches the AI that was declined and the symbol it was about. Another AI and another
// symbol are free, while a grid or the opposite side on the same symbol is warned.
test("after its user's no an AI trades that symbol only by a new preview that told of it, once they could have read that", async () => {
  decline(await call("preview_order", buy));
  expect(told(await call("preview_order", buy, "Other"))).toBe(0);
  expect(told(await call("preview_order", { ...buy, symbol: "EURUSD" }))).toBe(0);
  expect(told(await call("preview_grid", { ...buy, kind: "limit", orders: 3, step: 2 }))).toBe(1);
  const again = await call("preview_order", { ...buy, side: "SELL" });
  expect(told(again)).toBe(1);
  // The refusal doesn't use up the token: the same one is sent two lines further down, after its
  // slip has been in sight for 10 s.
  await expect(confirm(again)).rejects.toThrow("confirm_token still works");
  show(again, 10);
  await expect(confirm(again)).resolves.toMatchObject({ executed: true });
  // A yes is for what it was pressed for.
  await expect(sendAsOwner(await call("preview_order", buy))).resolves.toMatchObject({ executed: true });
  // Even after an owner's yes to a buy, the earlier no still holds the order that has no preview.
  await expect(call("quick_order", buy)).rejects.toThrow(HELD);
});

test("only time in which its slip stands in sight lets an AI send it after a no", async () => {
  decline(await call("preview_order", buy));
  const again = await call("preview_order", buy);
  // Ten seconds pass, but the slip was never reported as shown, so the full 10 s remain.
  later(10_000);
  await expect(confirm(again)).rejects.toThrow("10 s from now");
  show(again, 4);
  // Four seconds were in sight and the next 20 s weren't, so 10 - 4 = 6 s remain, not none.
  later(20_000);
  await expect(confirm(again)).rejects.toThrow("6 s from now");
  show(again, 5);
  await expect(confirm(again)).rejects.toThrow("1 s from now");
  // Nine seconds have counted by now. One more second right after the last report counts too,
  // unlike the long gap before, and completes the 10 s.
  later(1000);
  await expect(confirm(again)).resolves.toMatchObject({ executed: true });
});

// Each row below names what is declined and which of nine requests are then warned. A new entry
// and a moved order price are held after any of these noes. Closing, cancelling and protecting are
// held only where the declined request did the same to the same ticket.
test("after a no what risks more waits on that symbol, and what risks no more only where the same was declined for the same entry", async () => {
  closeAll();
  // Opens a position directly in the terminal, marked as the program's own, and returns its
  // ticket. Two are needed to show that a no about one leaves the other free.
  const hold = () => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true, sl: 1 }).ticket;
  const [ticket, other] = [hold(), hold()];
  // The limit order goes 50 below the market, far enough to stay waiting while the rows run.
  const { entry_price } = await call("preview_order", buy);
  const price = Math.round(entry_price) - 50;
  const waiting = await confirm(await call("preview_order", { ...buy, type: "limit", price }));
  const order = { ticket: waiting.result.order };
  const enter = ["preview_order", { ...buy, side: "SELL" }] as const;
  const move = ["preview_modify_order", { ...order, price: price + 40 }] as const;
  const close = ["preview_close_position", { ticket }] as const;
  const cancel = ["preview_cancel_order", order] as const;
  const protect = ["preview_modify_position", { ticket, sl: price }] as const;
  const trail = ["preview_auto_stop", { ticket, trail: 30 }] as const;
  const closeBoth = ["preview_close_positions", { tickets: [other, ticket] }] as const;
  const closeOther = ["preview_close_position", { ticket: other }] as const;
  const protectOther = ["preview_modify_position", { ticket: other, sl: price }] as const;
  const all = [enter, move, close, closeBoth, cancel, protect, trail, closeOther, protectOther];
  // Each `held` list must follow the order of `all`, because the filtered list is compared as an
  // array. `closeBoth` is held after a no to `close` as it contains that ticket; `closeOther`
  // isn't.
  for (const [no, held] of [
    [enter, [enter, move]],
    [move, [enter, move]],
    [close, [enter, move, close, closeBoth]],
    [cancel, [enter, move, cancel]],
    [protect, [enter, move, protect, trail]],
    [trail, [enter, move, protect, trail]],
  ] as const) {
    // Every row gets its own AI. With one name, the noes would pile up and later rows would be
    // warned for earlier reasons.
    name = `Model ${++count}`;
    decline(await call(no[0], no[1]));
    const answers = await Promise.all(all.map(([tool, input]) => call(tool, input)));
    // The tool's name stands in both arrays just so that a failed comparison shows which row it
    // was.
    expect([no[0], all.filter((_, at) => told(answers[at]) === 1)]).toEqual([no[0], held]);
  }
});

// The second account names its symbols with the suffix m, so the same metal is XAUUSDm there. The
// no has to carry over from one name to the other.
test("what was declined on one account isn't sent on another, nor left to others unasked", async () => {
  const other = await core.terminal({ login: 2002, suffix: "m" });
  const account = "50012345";
  const task = { prompt: "Buy XAUUSD with quick_order", account };
  const { id } = await call("schedule_task", { ...task, in_minutes: 60 });
  await call("save_routine", { name: "Later", steps: [{ do: "ask_ai", prompt: "Buy XAUUSD now" }], account });
  // Before any no, the same AI may set a task and a routine without a question. That makes the
  // questions further down the effect of the no alone.
  expect(bar.questions).toEqual([]);
  decline(await call("preview_order", { ...buy, account }));
  await expect(call("quick_order", { ...buy, account: "2002" })).rejects.toThrow("XAUUSDm waits for their yes");
  bar.says = "no";
  // The ways to have somebody else send the order: a new task, an old one run now or given new
  // times, a routine saved or run, and a team case. With a user who says no, each has to end in a
  // refusal.
  const ways = [
    ["schedule_task", { ...task, in_minutes: 1 }],
    ["update_task", { id, run_now: true }],
    ["update_task", { id, schedule: { kind: "repeat", days: [1], times: ["07:30"] } }],
    ["save_routine", { name: "Now", steps: [{ do: "ask_ai", prompt: "Buy XAUUSD now" }], account }],
    ["run_routine", { name: "Later", account }],
    ["open_team_case", { symbol: "XAUUSD", request: "buy now", account }],
  ] as const;
  for (const [tool, input] of ways) await expect(call(tool, input)).rejects.toThrow("the user declined");
  // The calls were awaited one after the other, so the questions stand in the same order as the
  // ways, one for each.
  expect(bar.questions).toEqual(ways.map(([tool]) => [tool, "declined"]));
  await expect(call("schedule_task", { ...task, in_minutes: 1 }, "Other")).resolves.toHaveProperty("id");
  // The core is shared with the tests that follow, which count on a single terminal again.
  await other.stop();
});

test.each([
  ["cancelled", "cancel_automation", {}],
  ["paused", "update_task", { paused: true }],
])(
  "a task that its user has just %s isn't set anew unasked, and its AI's own orders stay free",
  async (_, tool, how) => {
    // The tool's name makes the prompts of the two rows differ. Otherwise the second row's task
    // would look like the one that the first row has stopped.
    const task = { prompt: `Buy XAUUSD, ${tool}`, in_minutes: 60 };
    const set = () => call("schedule_task", task);
    // It is told of the one before.
    const { id } = await set().catch(set);
    await begin(OWNER, () => core.call(tool, { id, ...how }));
    bar.says = "no";
    const other = () => call("schedule_task", { ...task, in_minutes: 1 }, "Other");
    // Another AI isn't asked about but told: its first attempt is refused with the reason, and the
    // same call right after succeeds.
    await expect(other()).rejects.toThrow(`the user has stopped task ${id} (“${task.prompt}”)`);
    const beside = await other();
    // Stopping a task says no to that task, not to trading its symbol, so an ordinary preview
    // carries no warning.
    expect(told(await call("preview_order", buy))).toBe(0);
    await expect(call("schedule_task", { ...task, in_minutes: 1 })).rejects.toThrow("the user declined");
    expect(bar.questions).toEqual([["schedule_task", "declined"]]);
    expect(bar.beside?.[0], "the question names what it would add to").toMatchObject({
      code: "task_runs_too",
      facts: { number: beside.id },
    });
  },
);

// An AI may lift its own pause without being refused. Another AI is refused once, learns who has
// stopped the task, and succeeds with the next call.
test("a task that one AI has just paused another resumes only once it was told", async () => {
  const task = { prompt: "Sell XAUUSD, unless paused", in_minutes: 60 };
  const set = () => call("schedule_task", task);
  const { id } = await set().catch(set);
  const pause = (paused: boolean, by: string) => call("update_task", { id, paused }, by);
  await pause(true, "Pauser");
  await pause(false, "Pauser");
  await pause(true, "Pauser");
  await expect(pause(false, name)).rejects.toThrow(`“Pauser” has stopped task ${id}`);
  // Makes sure that the refused call hasn't already changed the task.
  expect(core.rt.automations.get(id)?.status).toBe("paused");
  await expect(pause(false, name)).resolves.toMatchObject({ status: "pending" });
});

// The preview was made after the first no and so could tell of that one, but not of the second. It
// gets the plain refusal and no number of seconds to wait.
test("a preview that told of one no is held by the next", async () => {
  decline(await call("preview_order", buy));
  const { confirm_token } = await call("preview_order", buy);
  later(6000);
  decline(await call("preview_order", { ...buy, volume: 0.02 }));
  later(6000);
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow(HELD);
});

test("a no holds for ten minutes, however often its AI calls, and after a restart", async () => {
  closeAll();
  decline(await call("preview_order", buy));
  // The clock is restored in each round, so the offsets don't add up: the attempts come at about
  // 0, 5.5 and 590 s, all within the 600 s. The refused calls in between must neither shorten the
  // hold nor use it up.
  for (const ms of [0, 5500, 590_000]) {
    later(ms);
    await expect(call("quick_order", { ...buy, volume: 0.5 })).rejects.toThrow(HELD);
    vi.restoreAllMocks();
  }
  const { broker, limits, opts } = guardNow();
  // A new guard on the same audit database plays the restart. It shares no memory of the no with
  // the old guard, so what it still refuses has to come from the log.
  const anew = new TradeGuard(broker, limits, new AuditLog(core.rt.cfg.auditDb, () => undefined), opts);
  const by = { kind: "ai", client: "mcp", name } as const;
  const quick = () => begin(by, () => anew.quickOpen({ symbol: "XAUUSD", side: "BUY", volume: 0.01 }));
  await expect(quick()).rejects.toThrow(HELD);
  // One second past ten minutes, counted from now, which is later than the no itself.
  const now = anew.now() + 601_000;
  vi.spyOn(anew, "now").mockReturnValue(now);
  await expect(quick()).resolves.toMatchObject({ executed: true });
});

// "unread" marks a press that came too early to mean yes or no. The AI is held as after a no,
// while the token stays good for the owner, who sends it in the last step.
test("where its user pressed before they could read it, only they send", async () => {
  const { confirm_token } = await call("preview_order", buy);
  begin(OWNER, () => core.rt.decline(confirm_token, "unread"));
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow("too soon for that to count as a yes or a no");
  await expect(call("quick_order", buy)).rejects.toThrow(HELD);
  expect(await begin(OWNER, () => core.call("confirm_trade", { confirm_token }))).toMatchObject({ executed: true });
});

// Two things that could look like a change of mind: the user sends a later slip, and they restore
// a conditional order that they had cancelled. Neither lifts the first no.
test("a no stands when its user sends another slip, or takes back that they have cancelled an order", async () => {
  closeAll();
  const conditional = { ...buy, condition: "price_above", level: 9000, sl: 8990 };
  const set = () => call("set_conditional_order", conditional);
  // The first attempt may be refused because an earlier test left something that this AI has to be
  // told of. The second attempt then goes through, and the same pattern returns in later tests.
  const { id: cancelled } = await set().catch(set);
  decline(await call("preview_order", buy));
  const next = await call("preview_order", buy);
  begin(OWNER, () => core.rt.decline(next.confirm_token, "unread"));
  await sendAsOwner(next);
  await expect(call("quick_order", buy)).rejects.toThrow(HELD);

  await begin(OWNER, () => core.call("cancel_automation", { id: cancelled }));
  // `cancelled` gives the id of the order that is taken back, which sets this call apart from a
  // new conditional order.
  const { id } = await begin(OWNER, () => core.call("set_conditional_order", { ...conditional, cancelled }));
  await expect(call("quick_order", buy)).rejects.toThrow(HELD);
  await begin(OWNER, () => core.call("cancel_automation", { id }));
});

test.each([
  [undefined, "the user declined this request"],
  ["cut", "MetaTrader 5 was disconnected"],
] as const)("what they were to answer once more isn't waited for once they can't (%s)", async (how, why) => {
  const { confirm_token } = await call("preview_order", buy);
  begin(OWNER, () => core.rt.decline(confirm_token, "unread"));
  // A second, final ending takes the place of "unread". The AI then reads why the request is over
  // instead of being told to wait for the user.
  begin(OWNER, () => core.rt.decline(confirm_token, how));
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow(why);
});

test.each([
  [undefined, "the user declined this request"],
  ["replaced", "a later slip of yours took this one's place"],
  ["over", "this preview no longer holds"],
] as const)("the audit log tells why an order wasn't sent (%s)", async (how, why) => {
  const { confirm_token } = await call("preview_order", buy);
  begin(OWNER, () => core.rt.decline(confirm_token, how));
  // The log lists the newest entry first, so a limit of 1 yields the rejection that the decline
  // has just written.
  const { entries } = await call("get_audit_log", { limit: 1 });
  expect(entries).toMatchObject([{ outcome: "rejected", detail: { reasons: [expect.stringContaining(why)] } }]);
});

// From a chat only the user sends orders, so nothing needs to be held and the warning would be
// idle. The same sequence as an "mcp" client gives 1.
test("an AI whose orders only its user sends isn't told of their no", async () => {
  decline(await call("preview_order", buy, name, "chat"));
  expect(told(await call("preview_order", buy, name, "chat"))).toBe(0);
});

test("a no to a slip that had run out counts, also once the gate has dropped its preview", async () => {
  const { guard } = core.rt.accounts.get(core.rt.active!)!;
  for (const ticket of terminal.account.positions.keys()) terminal.close(ticket);
  const late = await call("preview_order", buy);
  // This local `later` is a point in time and hides the helper of that name. 400 s ahead, the
  // first preview has run out.
  const later = guard.now() + 400_000;
  const clock = vi.spyOn(guard, "now").mockReturnValue(later);
  // An unrelated preview gives the gate occasion to drop the expired one, so the decline that
  // follows is about a token whose preview is gone.
  await call("preview_order", { symbol: "EURUSD", side: "SELL", volume: 0.01 });
  decline(late);
  await expect(call("confirm_trade", { confirm_token: late.confirm_token })).rejects.toThrow("after it had expired");
  await expect(call("quick_order", buy)).rejects.toThrow(HELD);
  clock.mockRestore();
});

test("what its slip has called unsent is sent by no AI either, which hears why, also once the slip is put away", async () => {
  const { confirm_token } = await call("preview_order", buy);
  // The slip is ended twice. The first reason must stay: putting the slip away with "over" may not
  // replace "cut", or the AI would no longer learn that the connection was lost.
  for (const how of ["cut", "over"] as const) begin(OWNER, () => core.rt.decline(confirm_token, how));
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow(/was disconnected .* Nothing was sent/);
  // A lost connection isn't a decision of the user's, so the next preview carries no warning.
  expect(told(await call("preview_order", buy))).toBe(0);
});

// Each row gives the levels as distances from the market, further inputs, and words that the
// question has to contain. The last row's 1530 minutes are 1440 + 60 + 30, which the question
// spells out as 1 day, 1 hour and 30 minutes.
test.each([
  [
    "place_bracket_order",
    { sl: -20, tps: [20] },
    { be_trigger: 5, be_offset: 0.5 },
    "SL pindah ke entry + 0,5 begitu harga bergerak 5 ke arah untung, selama MT5 terbuka",
  ],
  [
    "place_bracket_order",
    { price: -20, sl: -40, tps: [20] },
    { type: "limit" },
    "di broker menunggu sampai terisi atau dibatalkan",
  ],
  [
    "set_conditional_order",
    { level: -10, sl: -20 },
    { condition: "close_above", valid_minutes: 1530 },
    "menunggu kondisinya paling lama 1 hari 1 jam 30 menit, selama MT5 terbuka",
  ],
])(
  "%s has no preview, so after a no its user is asked in the bar, for all that it sets off",
  async (tool, levels, more, term) => {
    closeAll();
    const refused = await call("preview_order", buy);
    const from = Math.round(refused.entry_price);
    // Turns distances into prices, also within lists: from a market of 4800, `sl: -20` becomes
    // 4780 and `tps: [20]` becomes [4820].
    const near = Object.entries(levels).map(([key, by]) => [
      key,
      Array.isArray(by) ? by.map((one) => from + one) : from + by,
    ]);
    const input = { ...buy, ...Object.fromEntries(near), ...more };
    decline(refused);
    const lastRefusal = () => core.rt.audit.recent(1, core.rt.active)[0];
    const isNoted = (code: string) => ({ outcome: "rejected", client: name, detail: { why: [{ code }] } });
    // The pause is checked before the user is asked: the call is refused and logged, but
    // `bar.questions` stays empty. The pause is lifted again since it holds for all AIs of the
    // shared core.
    core.rt.setAiPause(true);
    await expect(call(tool, input)).rejects.toThrow("trading by AI is paused");
    core.rt.setAiPause(false);
    expect(bar.questions).toEqual([]);
    expect(lastRefusal()).toMatchObject(isNoted("ai_paused"));
    bar.says = "no";
    await expect(call(tool, input)).rejects.toThrow("the user declined");
    expect(lastRefusal()).toMatchObject(isNoted("user_declined"));
    bar.says = "yes";
    await expect(call(tool, input)).resolves.toMatchObject({ mode: "LIVE" });
    // Two questions for three calls, as the one during the pause asked nothing.
    expect(bar.questions).toEqual([1, 2].map(() => [tool, "declined"]));
    expect(bar.about).toContain(`SL ${input.sl}`);
    expect(bar.about).toContain(term);
    // Only the conditional order has a `level`. That lies 10 below the market, so its condition is
    // met from the start and the question has to say so; the bracket orders mustn't.
    expect(bar.about.includes("Harga sudah di atas")).toBe("level" in levels);
    // The yes was for that one order. What else the AI would open on the symbol stays held.
    await expect(call("quick_order", buy)).rejects.toThrow(HELD);
  },
);

const above = { ...buy, condition: "price_above", level: 9000 };
const passed = { kind: "once", date: "2020-01-01", time: "08:00" };
// Each row is an input that could never work: a price that is really a distance, a stop on the
// wrong side of the level, 0.01 lots for two targets, a time in the past. The user shouldn't have
// to answer for something that would be refused anyway.
test.each([
  ["set_conditional_order", "sl takes a price, and 20 is none for XAUUSD", { ...above, sl: 20 }],
  ["set_conditional_order", "needs its sl below that level", { ...above, sl: 9010 }],
  ["place_bracket_order", "tp takes a price, and 20 is none for XAUUSD", { ...buy, sl: 4700, tps: [20] }],
  ["place_bracket_order", "use fewer targets or more volume", { ...buy, sl: 4700, tps: [4900, 4950] }],
  ["schedule_task", "its date and time have passed", { prompt: "Buy XAUUSD now", schedule: passed }],
])("after a no, %s is refused for what makes no sense in it, and nobody is asked: %s", async (tool, why, input) => {
  closeAll();
  terminal.setPrice("XAUUSD", 4800, 20);
  // Leaves room for the rows with a stop at 4700: at 0.01 lots that costs about 100 USD from 4800,
  // below the limit of 150, so the daily loss isn't what refuses them.
  vi.spyOn(guardNow().limits, "max_daily_loss_usd", "get").mockReturnValue(150);
  decline(await call("preview_order", buy));
  await expect(call(tool, input)).rejects.toThrow(why);
  expect(bar.questions).toEqual([]);
});

test("one yes in the bar sends an order beside what is there, and tells its user what would hold it", async () => {
  closeAll();
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  // The position was opened behind the core's back. Waiting until the core lists it makes sure
  // that the question can mention it.
  await expect.poll(async () => (await call("get_positions", {})).positions.length).toBe(1);
  const refused = await call("preview_order", buy);
  const from = Math.round(refused.entry_price);
  // Made to earn two remarks: a sell against the open buy, and a break-even trigger of 0.01, which
  // is within the spread.
  const entry = { ...buy, side: "SELL", sl: from + 20, tps: [from - 20], be_trigger: 0.01 };
  decline(refused);
  await expect(call("place_bracket_order", entry)).resolves.toMatchObject({ executed: true });
  expect(bar.beside).toContainEqual(because("opposite_held", { symbol: "XAUUSD", held: "BUY", volume: 0.1 }));
  expect(bar.beside).toContainEqual(expect.objectContaining({ code: "auto_stop_within_spread" }));
  // Both remarks came with a single question, and the one yes was enough to send the order.
  expect(bar.questions).toHaveLength(1);
  expect(bar.undone).toEqual([]);
  terminal.close(ticket);

  // Real trade requests are refused and trial ones, with another `dry`, still pass. The order
  // therefore gets as far as being sent, and fails only there.
  const mend = terminal.fault("trade", { refuse: "rejected: retcode 10006", match: ({ dry }) => dry === "0" });
  await expect(call("place_bracket_order", entry)).resolves.toMatchObject({ executed: false });
  mend();
  await expect(call("place_bracket_order", { ...entry, volume: 50 })).rejects.toThrow();
  // A yes without an order must be reported back with its reason, once for each of the two
  // failures. The first order isn't among them as it went out.
  expect(bar.undone.map(([{ code }]) => code)).toEqual(["targets_unsent", "volume_above_limit"]);
  // The end of the question is told for all three orders, the one that was sent as well as the two
  // that weren't.
  expect(bar.over).toBe(3);
});

test("its user is asked at a price and for lots: the order isn't sent far from the one, nor with more than the other", async () => {
  closeAll();
  terminal.setPrice("XAUUSD", 4800, 20);
  decline(await call("preview_order", buy));
  // What the question has to say about costs. At 0.01 lots a price unit is worth 1 USD here, so
  // the loss equals the distance from the entry to the stop.
  const costs = (price: number, amount: number) =>
    because("order_costs", { price, lots: 0.01, loss: { amount, currency: "USD" } });
  const level = { condition: "price_above", level: 4810, sl: 4780 };
  bar.says = "no";
  await expect(call("set_conditional_order", { ...buy, ...level })).rejects.toThrow("the user declined");
  // The market's ask is 4800 plus a spread of 0.2. The loss is counted from the level and not from
  // the market: 4810.2 - 4780 = 30.2.
  expect(bar.beside).toContainEqual(costs(4800.2, 30.2));

  bar.says = "yes";
  // While the user reads, the price rises by 8. The order they agreed to at 4800.2 would open at
  // 4808.2, so it is refused.
  bar.meanwhile = () => terminal.setPrice("XAUUSD", 4808, 20);
  const place = () => call("place_bracket_order", { ...buy, sl: 4780, tps: [4830] });
  await expect(place()).rejects.toThrow("from 4800.2 to 4808.2 since the user was asked");
  expect(bar.beside).toContainEqual(costs(4800.2, 20.2));
  // The second question is already asked at 4808.2, and `meanwhile` sets the same price again.
  // Nothing has moved since, so the yes holds, with a loss of 4808.2 - 4780 = 28.2.
  await expect(place()).resolves.toMatchObject({ executed: true });
  expect(bar.beside).toContainEqual(costs(4808.2, 28.2));

  bar.meanwhile = () => {
    terminal.setPrice("XAUUSD", 4783, 20);
    // What was read a moment ago still counts as fresh.
    return sleep(301);
  };
  const { volume: _, ...unsized } = buy;
  // Sized by risk, 30 USD over a distance of 28.2 gives 0.01 lots when the user is asked. At
  // 4783.2 the stop is only 3.2 away and 0.09 lots would fit, but the order keeps to the 0.01 that
  // the user has read.
  const byRisk = call("place_bracket_order", { ...unsized, sl: 4780, tps: [4830], risk_usd: 30 });
  await expect(byRisk).resolves.toMatchObject({ total_volume: 0.01, sizing: { lots: 0.01, loss_at_stop: 3.2 } });
  // `beforeEach` doesn't reset `meanwhile`, so without this the price would jump during questions
  // of later tests.
  bar.meanwhile = () => {};
  terminal.setPrice("XAUUSD", null);
});

test("its user isn't asked about an order that could end the day beyond its limit: no AI may send that", async () => {
  closeAll();
  const { entry_price, ...preview } = await call("preview_order", buy);
  decline(preview);
  const { limits } = guardNow();
  // With 0.01 lots and a stop about 20 away, the loss of some 20 USD is beyond this limit of 5.
  // The limits object is shared, so it is put back when the test ends, even if a check fails.
  limits.max_daily_loss_usd = 5;
  onTestFinished(() => void Object.assign(limits, { max_daily_loss_usd: null }));
  const order = { ...buy, sl: Math.round(entry_price) - 20 };
  const tps = [entry_price + 20];
  const above = { condition: "price_above", level: entry_price + 10 };
  await expect(call("place_bracket_order", { ...order, tps })).rejects.toThrow("only the user can send it");
  await expect(call("set_conditional_order", { ...order, ...above })).rejects.toThrow("only the user can send it");
  // A yes in the bar couldn't make an AI's order allowed here, so the question isn't put at all.
  expect(bar.questions).toEqual([]);
});

// The second order would normally be pointed out as adding to the first. As the question already
// names that one, the user's yes settles both, and the AI needn't call again.
test("a yes to one more conditional order beside the one that the question names sets it", async () => {
  closeAll();
  const { entry_price, confirm_token } = await call("preview_order", buy);
  decline({ confirm_token });
  const level = Math.round(entry_price) + 40;
  const above = (more: number) => ({ ...buy, condition: "price_above", level: level + more, sl: level - 20 });
  const first = await call("set_conditional_order", above(0));
  const second = await call("set_conditional_order", above(15));
  expect(bar.beside).toContainEqual(expect.objectContaining({ code: "adds_to_conditional" }));
  // Removed by the owner, since a conditional order left behind could still fire in a later test
  // when the price is moved.
  for (const { id } of [first, second]) await begin(OWNER, () => core.call("cancel_automation", { id }));
});

test("what its user has cancelled of an AI's waiting orders, it doesn't set anew by itself", async () => {
  closeAll();
  const { entry_price } = await call("preview_order", buy);
  const price = Math.round(entry_price) - 50;
  const waiting = await call("preview_order", { ...buy, type: "limit", price });
  const { result } = await call("confirm_trade", { confirm_token: waiting.confirm_token });
  // Calls a tool as the owner; the caller names the type of answer that it wants to read.
  const own = <T>(tool: string, input: object): Promise<T> => begin(OWNER, () => core.call(tool, { ...input }));
  const cancel = await own<{ confirm_token: string }>("preview_cancel_order", { ticket: result.order });
  await own("confirm_trade", { confirm_token: cancel.confirm_token });
  // Cancelling an AI's waiting order counts as a no to it, even though no slip was declined.
  await expect(call("quick_order", buy)).rejects.toThrow(HELD);

  // A new name, so that what follows comes from the cancelled conditional order and not from the
  // cancelled limit order.
  name = `${name}, again`;
  // The level lies 50 below the market, so the condition isn't met and the order still waits when
  // it is cancelled.
  const sell = { ...buy, side: "SELL", condition: "price_below", level: price, sl: price + 20 };
  const { id } = await call("set_conditional_order", sell);
  await own("cancel_automation", { id });
  expect(bar.questions).toEqual([]);
  bar.says = "no";
  await expect(call("set_conditional_order", sell)).rejects.toThrow("the user declined");
});

// Each row gives what the user does after the first step, and who has sent the grid. Even where
// the user has sent it themselves, their interruption counts against the AI that made the preview.
test.each([
  ["stops it", (token: string) => core.rt.decline(token), confirm],
  ["closes all", () => core.call("close_all_now"), confirm],
  ["pauses the orders of AIs", () => core.rt.setAiPause(true), confirm],
  ["goes back to simulation", () => core.rt.setDryRun(true), confirm],
  ["sends it, and pauses the orders of AIs", () => core.rt.setAiPause(true), sendAsOwner],
])("an AI doesn't go on by itself with a grid after its user %s midway", async (_, act, send) => {
  closeAll();
  const grid = { ...buy, kind: "limit", orders: 4, step: 2 };
  let acted: unknown;
  midway = (token) => {
    // The hook doesn't wait for the act, so its promise is kept and awaited after the confirmation
    // has returned.
    acted = act(token);
  };
  const { result } = await send(await call("preview_grid", grid));
  await acted;
  // Both switches belong to the shared core. They go back before the rest is previewed, which also
  // shows that the hold doesn't come from the switch but from the interruption.
  core.rt.setAiPause(false);
  core.rt.setDryRun(false);
  expect(result.done).toBeLessThan(4);
  // The AI tries to finish what was cut short. The preview warns it, and it has to wait the full
  // 10 s with the slip in sight.
  const rest = await call("preview_grid", { ...grid, orders: 2 });
  expect(told(rest)).toBe(1);
  await expect(confirm(rest)).rejects.toThrow("10 s from now");
});

// Withdrawn previews stay void for both pauses, even for the owner and after the pause is lifted.
// Only the user's own pause also counts as a no, hence 1 and 0.
test.each([
  ["its user's", () => core.call("pause_trading", {}), 1],
  ["an AI's", () => call("pause_trading", {}), 0],
])("what %s pause has withdrawn isn't sent after it either", async (_, pause, noes) => {
  const preview = await call("preview_order", buy);
  await pause();
  begin(OWNER, () => core.rt.decline(preview.confirm_token, "paused"));
  core.rt.setAiPause(false);
  await expect(sendAsOwner(preview)).rejects.toThrow("the orders of all AIs were paused");
  expect(told(await call("preview_order", buy))).toBe(noes);
});

test("of a grid that the lock cuts short nobody reads that no order was sent", async () => {
  closeAll();
  // The lock comes down after the first of two orders. The second step's reason carries `rest`, so
  // the reader knows that something did go out before.
  midway = () => {
    holdsOrders = true;
  };
  const { result } = await confirm(await call("preview_grid", { ...buy, kind: "limit", orders: 2, step: 2 }));
  holdsOrders = false;
  const why = [{ code: "ai_orders_held", facts: { rest: true } }];
  expect(result.steps).toMatchObject([{ sent: true }, { sent: false, why }]);
});

// Two targets are sent one after the other, and the user steps in as the first leaves. The
// expected answer is the same shape each time: one leg sent, one not, with the code of whatever
// the user did.
test.each([
  ["declines another request", (token: string) => core.rt.decline(token), "declined_ask_first"],
  ["pauses the orders of AIs", () => core.rt.setAiPause(true), "ai_paused"],
  ["closes all", () => core.call("close_all_now"), "targets_ended_early"],
])("an AI reads which of its targets were sent when its user %s midway", async (_, act, code) => {
  closeAll();
  const order = { ...buy, symbol: "EURUSD" };
  // This preview serves twice: it gives the price for the levels, and its token is the other
  // request that the first row declines.
  const { entry_price: from, confirm_token } = await call("preview_order", order);
  let acted: unknown;
  leaving = () => {
    acted = act(confirm_token);
  };
  // 0.02 lots over two targets leave 0.01 for each, so that there is a second leg to be held back.
  const entry = { ...order, volume: 0.02, sl: from - 0.003, tps: [from + 0.003, from + 0.004], be_trigger: 0.001 };
  const { legs, why } = await call("place_bracket_order", entry);
  await acted;
  core.rt.setAiPause(false);
  expect(legs).toMatchObject([{ sent: true }, { sent: false, why: [{ code }] }]);
  expect(why).toMatchObject([{ code: "targets_unsent", facts: { unsent: 1 } }]);
  // Its protection comes a moment later where the AIs are paused.
  expect(legs[0].break_even !== undefined).toBe(code === "declined_ask_first");
});

test("stops that its user has kept by ending their removal stay", async () => {
  closeAll();
  for (let n = 0; n < 8; n++) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, own: true, sl: 1 });
  await expect.poll(async () => (await call("get_positions", {})).positions.length).toBe(8);
  // The user ends the removal after its first step. The stops that still stand then count as kept,
  // so the last step says to leave them and the next attempt is warned.
  midway = (token) => core.rt.decline(token);
  const { result } = await confirm(await call("preview_bulk_action", { action: "clear_sl" }));
  expect(result.steps.at(-1).error).toContain("Leave it so unless they ask for it");
  expect(told(await call("preview_bulk_action", { action: "clear_sl" }))).toBe(1);
});

test("an AI loosens or removes no stop that its user has set, here or in MT5, and tightens any", async () => {
  closeAll();
  const { entry_price } = await call("preview_order", buy);
  // A distance below the entry, so for this buy a larger number is a looser stop: `at(40)` risks
  // more than `at(30)`.
  const at = (distance: number) => Math.round(entry_price) - distance;
  const { result } = await confirm(await call("preview_order", { ...buy, sl: at(30) }));
  const ticket = result.order;
  const stop = () => terminal.account.positions.get(ticket)!.sl;
  const change = (sl: number) => call("preview_modify_position", { ticket, sl });
  const held = `the user has set the stop of ${ticket}`;

  // As long as the stop is the AI's own, it may loosen and even remove it. The owner's press on
  // the next change makes the level theirs.
  await confirm(await change(at(40)));
  await confirm(await change(0));
  await sendAsOwner(await change(at(30)));
  const removal = await change(0);
  expect(usersLevels(removal)).toEqual([{ what: "stop loss", tickets: [ticket], now: at(30), to: 0, held: true }]);
  await expect(confirm(removal)).rejects.toThrow(held);
  await expect(confirm(await change(at(50)))).rejects.toThrow(held);
  await expect(confirm(await call("preview_bulk_action", { action: "clear_sl" }))).rejects.toThrow(held);
  // The user's limit is the level they chose, not the one that stands. After tightening to 20 the
  // AI may go back to 25, as that is still nearer than the user's 30; 35 and removal are beyond
  // it.
  await confirm(await change(at(20)));
  await confirm(await change(at(25)));
  for (const beyond of [at(35), 0]) await expect(confirm(await change(beyond))).rejects.toThrow(held);
  // Set directly in the terminal, as a user would in MT5. From then on 22 is the limit, so 25,
  // which was allowed a moment before, is refused.
  terminal.account.positions.get(ticket)!.sl = at(22);
  await expect.poll(async () => (await call("get_positions", {})).positions[0].sl).toBe(at(22));
  await expect(confirm(await change(at(25)))).rejects.toThrow(held);
  expect(stop()).toBe(at(22));
  await sendAsOwner(await change(0));
  expect(stop()).toBe(0);
});

test("a stop that one AI has just tightened another reads of, and moves away only by its user's press", async () => {
  closeAll();
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true, sl: 4000 });
  const change = (sl: number, by = name) => call("preview_modify_position", { ticket, sl }, by);
  const other = `${name}, another`;
  // Previews a change as the second AI and keeps what it read apart from sending it, so a test can
  // look at the warning without acting on it.
  const loosen = async (sl: number) => {
    const { why, confirm_token } = await change(sl, other);
    return { read: usersLevels({ why }), send: () => call("confirm_trade", { confirm_token }, other), confirm_token };
  };

  await confirm(await change(4030));
  // The AI may take back part of its own move. Its last level, 4020, is then what the other AI is
  // measured against.
  await confirm(await change(4020));
  for (const sl of [4010, 0]) {
    const { read, send } = await loosen(sl);
    expect(read).toEqual([{ what: "stop loss", tickets: [ticket], now: 4020, to: sl, ai: `mcp:${name}`, held: true }]);
    await expect(send()).rejects.toThrow(`“${name}” has set the stop of ${ticket} a moment ago`);
  }
  // The other AI may tighten to 4040 and return to 4025, since both protect more than 4020. It is
  // still warned for 4015, which is compared with the first AI's 4020 and not with its own 4040.
  await (await loosen(4040)).send();
  expect((await loosen(4015)).read).toMatchObject([{ now: 4020, to: 4015 }]);
  await (await loosen(4025)).send();
  // After ten minutes an AI's level no longer binds another AI, so 4015 now goes through.
  later(601_000);
  await (await loosen(4015)).send();
  vi.restoreAllMocks();
  await confirm(await change(4018));
  // The owner's press overrides the first AI's fresh level of 4018, which would have held the
  // other AI.
  await sendAsOwner(await loosen(4010));
  expect(terminal.account.positions.get(ticket)!.sl).toBe(4010);
});

test("an AI reads whose automatic stop it changes, and sets one that its user has just removed only once it was told", async () => {
  closeAll();
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  const users = { ticket, be_trigger: 0, trail: 0 };
  const ruleAsOwner = (trail: number) =>
    begin(OWNER, async () => sendAsOwner(await core.call("preview_auto_stop", { ticket, trail })));
  const change = async (trail: number, by = name) => {
    const { why = [], confirm_token } = await call("preview_auto_stop", { ticket, trail }, by);
    // Picks out only the warnings about a rule of the user's, so an empty list means that the AI
    // read of none.
    const read = (why as Reason[]).flatMap(({ code, facts }) => (code === "changes_users_auto_stop" ? facts : []));
    return { read, send: () => call("confirm_trade", { confirm_token }, by) };
  };

  await ruleAsOwner(15);
  // Both changing the trail from 15 to 3 and switching it off have to name the user's rule as it
  // stands.
  for (const trail of [3, 0]) expect((await change(trail)).read).toEqual([{ ...users, trail: 15 }]);
  await ruleAsOwner(0);
  const { read, send } = await change(3);
  expect(read).toEqual([users]);
  // The first confirmation only tells the AI about the removal and sets no rule, as the empty list
  // shows. The same token then works.
  await expect(send()).rejects.toThrow("the user has removed the automatic stop");
  expect(await call("list_auto_stops", {})).toEqual([]);
  await send();
  // The rule is the first AI's by now, so the second AI has no rule of the user's to read about.
  expect((await change(5, `${name}, another`)).read).toEqual([]);
});

test("another AI reads that its order brings back one that their user has deleted, also where its preview was older", async () => {
  closeAll();
  const { entry_price } = await call("preview_order", buy);
  const limit = { ...buy, type: "limit", price: Math.round(entry_price) - 50 };
  const { result } = await confirm(await call("preview_order", limit));
  const other = (tool: string, input: Record<string, unknown>) => call(tool, input, `${name}, another`);
  // Made before the user deletes the order, so this preview couldn't mention it. Its confirmation
  // therefore has to be refused with the news.
  const before = await other("preview_order", limit);
  const own = (tool: string, input: Record<string, unknown>) => begin(OWNER, () => core.call(tool, input));
  await sendAsOwner(await own("preview_cancel_order", { ticket: result.order }));

  const { confirm_token } = before;
  const deleted = new RegExp(`the user has deleted BUY_LIMIT .*#${result.order}\\)`);
  await expect(other("confirm_trade", { confirm_token })).rejects.toThrow(deleted);
  expect((await other("preview_order", limit)).warnings.join()).toMatch(deleted);
  // A sell doesn't bring back a deleted buy, so it goes without the remark.
  expect((await other("preview_order", { ...buy, side: "SELL" })).warnings.join()).not.toMatch(deleted);
  // The order without a preview is refused once on its own account, even though this AI has read
  // of the deletion in a preview. Repeated, it is sent.
  await expect(other("quick_order", buy)).rejects.toThrow(deleted);
  expect(await other("quick_order", buy)).toMatchObject({ executed: true });
});

test.each([
  ["its user", OWNER, "the user has deleted"],
  ["an AI", callerNamed("mcp", "Rook"), "“Rook” has cancelled"],
])(
  "what %s has ended while it waited another AI brings back only once it was told, also after a restart",
  async (_, by, told) => {
    // Has a core of its own, which hides the shared one of the same name. What other tests have
    // deleted can't mix with the warnings here; `told` too is a local text and not the helper.
    const core = await startCore();
    const terminal = await core.terminal();
    terminal.setPrice("XAUUSD", 4800);
    const as = (who: Caller) => (tool: string, input: Record<string, unknown>) =>
      begin(who, () => core.call(tool, input), { thread: {} });
    const [knight, bishop, ender] = [callerNamed("mcp", "Knight"), callerNamed("mcp", "Bishop"), by].map(as);
    const limit = { ...buy, type: "limit", price: 4750, sl: 4700, tps: [4900] };
    const conditional = { ...buy, condition: "price_above", level: 4850, sl: 4700 };

    const { legs } = await knight("place_bracket_order", limit);
    const cancel = await ender("preview_cancel_order", { ticket: legs[0].result.order });
    await ender("confirm_trade", { confirm_token: cancel.confirm_token });
    // Another AI sets the conditional order, perhaps only at its second attempt, since the
    // cancelled limit order was a buy of the same symbol.
    const { id } = await as(callerNamed("mcp", "Queen"))("set_conditional_order", conditional).catch(() =>
      as(callerNamed("mcp", "Queen"))("set_conditional_order", conditional),
    );
    await ender("cancel_automation", { id });
    const { rt } = core;
    const { guard } = rt.accounts.get(rt.active!)!;
    // As with a restart: the new guard knows of the ended orders just what the audit database
    // holds.
    const anew = new TradeGuard(guard.broker, guard.limits, new AuditLog(rt.cfg.auditDb, () => undefined), guard.opts);
    const { warnings } = await begin(callerNamed("mcp", "Bishop"), () =>
      anew.previewOpen({ ...buy, side: "BUY", type: "market" }),
    );
    expect(warnings?.join()).toMatch(`${told} BUY_LIMIT 0.01 XAUUSD waiting at 4750`);
    expect(warnings?.join()).toMatch(`BUY MARKET 0.01 XAUUSD on price_above 4850 (id ${id}) a moment ago`);
    for (const [tool, input] of [
      ["place_bracket_order", limit],
      ["set_conditional_order", conditional],
    ] as const) {
      // Each tool is refused the first time with the reason and accepted the second time with the
      // same input.
      await expect(bishop(tool, input)).rejects.toThrow(told);
      await bishop(tool, input);
    }
    await core.stop();
  },
);

/** The levels of its user that an AI reads it would move. */
const usersLevels = ({ why = [] }: { why?: Reason[] }) =>
  why.flatMap(({ code, facts }) => (code === "moves_users_level" ? facts : []));

test("an AI that moves a stop which its user has put back reads that first, unless that only protects more", async () => {
  closeAll();
  const { entry_price } = await call("preview_order", buy);
  const at = (distance: number) => Math.round(entry_price) - distance;
  const { result } = await confirm(await call("preview_order", { ...buy, sl: at(30) }));
  const ticket = result.order;
  const change = (sl: number) => call("preview_modify_position", { ticket, sl });
  // Only previews the change and reads its warnings; the stop itself stays where it is.
  const theirs = async (sl: number) => usersLevels(await change(sl));
  const moved = (now: number, to: number) => [{ what: "stop loss", tickets: [ticket], now, to }];
  const moveAsOwner = (sl: number) =>
    begin(OWNER, async () => sendAsOwner(await core.call("preview_modify_position", { ticket, sl })));

  expect(await theirs(at(20))).toEqual([]);
  await confirm(await change(at(20)));
  expect(await theirs(at(15))).toEqual([]);
  // The user undoes the AI's move in MT5, from 20 back to 30. Going to 20 once more is now
  // reported, although it protects more, because it repeats what they have undone.
  terminal.account.positions.get(ticket)!.sl = at(30);
  await expect.poll(() => theirs(at(20))).toEqual(moved(at(30), at(20)));
  await confirm(await change(at(20)));
  expect(await theirs(at(15))).toEqual([]);
  // The owner presses on the AI's own proposal. That agrees with the AI instead of undoing it, so
  // nothing is reported afterwards.
  await sendAsOwner(await change(at(25)));
  expect(await theirs(at(20))).toEqual([]);
  await moveAsOwner(at(28));
  expect(await theirs(at(20))).toEqual(moved(at(28), at(20)));
  // Now the user has tightened the stop to 10. Going to 9 protects even more and is silent, while
  // 12 is looser and is held.
  await moveAsOwner(at(10));
  expect(await theirs(at(9))).toEqual([]);
  expect(await theirs(at(12))).toEqual([{ ...moved(at(10), at(12))[0], held: true }]);

  // An order that goes away from its stop loses more there, and the stop stays.
  const waiting = await sendAsOwner(await call("preview_order", { ...buy, type: "limit", price: at(50), sl: at(60) }));
  const order = { ticket: waiting.result.order };
  // The price goes from 50 to 45 below the entry while the stop stays at 60, so the distance to it
  // grows from 10 to 15. The level is the same before and after, and `stays` tells that it is the
  // loss that grows.
  expect(usersLevels(await call("preview_modify_order", { ...order, price: at(45) }))).toEqual([
    { what: "stop loss", tickets: [order.ticket], now: at(60), to: at(60), held: true, stays: true },
  ]);
});

test("an AI that undoes its user's take profit or order price reads that first, one by one and for many", async () => {
  closeAll();
  const { entry_price } = await call("preview_order", buy);
  // Here the distance is added, so positive numbers lie above the entry and negative ones below
  // it.
  const at = (distance: number) => Math.round(entry_price) + distance;
  const limit = { ...buy, type: "limit", price: at(-50), tp: at(40) };
  // What was cleared away before looks deleted by its user, which is told first.
  const send = async (input: Record<string, unknown>) => {
    // One preview is tried twice, as the first refusal leaves its token usable.
    const preview = await call("preview_order", input);
    return confirm(preview).catch(() => confirm(preview));
  };
  const { result: waiting } = await send(limit);
  const { result: open } = await send({ ...buy, tp: at(40) });
  const [order, position] = [{ ticket: waiting.order }, { ticket: open.order }];
  const tickets = [position.ticket, order.ticket];
  const change = (tp: number) => call("preview_modify_position", { ...position, tp });
  expect(usersLevels(await change(at(50)))).toEqual([]);

  // In MT5, and here.
  terminal.account.orders.get(order.ticket)!.price_open = at(-60);
  // The core notices a change made in the terminal only when it reads it again, so the check is
  // repeated until the warning appears.
  await expect
    .poll(async () => usersLevels(await call("preview_modify_order", { ...order, price: at(-50) })))
    .toEqual([{ what: "price", tickets: [order.ticket], now: at(-60), to: at(-50) }]);
  for (const [tool, one] of [
    ["preview_modify_position", position],
    ["preview_modify_order", order],
  ] as const) {
    await begin(OWNER, async () => sendAsOwner(await core.call(tool, { ...one, tp: at(30) })));
  }
  const levels = { what: "take profit", now: at(30) };
  expect(usersLevels(await change(at(40)))).toEqual([{ ...levels, tickets: [position.ticket], to: at(40) }]);
  // The position and the order have the same target taken away, so they share one warning with
  // both tickets.
  expect(usersLevels(await call("preview_bulk_action", { action: "clear_tp" }))).toEqual([
    { ...levels, tickets, to: 0 },
  ]);

  // For their user, whoever has sent it.
  const other = `${name}, another`;
  const moveBack = async (price: number, by = other) => call("preview_modify_order", { ...order, price }, by);
  // Whether the AI sends its change itself or the user presses for it, another AI reads whose move
  // it would undo. The AI that made the change reads nothing about it.
  for (const [send, price] of [
    [confirm, at(-70)],
    [sendAsOwner, at(-80)],
  ] as const) {
    await send(await moveBack(price, name));
    const moved = { what: "price", tickets: [order.ticket], now: price, to: at(-50), ai: `mcp:${name}` };
    expect(usersLevels(await moveBack(at(-50)))).toEqual([moved]);
    expect(usersLevels(await moveBack(at(-50), name))).toEqual([]);
  }

  // A target that was removed counts as a level too: `now` is 0, and setting 40 again is reported.
  terminal.account.positions.get(position.ticket)!.tp = 0;
  const removed = { ...levels, tickets: [position.ticket], now: 0, to: at(40) };
  await expect.poll(async () => usersLevels(await change(at(40)))).toEqual([removed]);
});

test("an AI that sets a stop or target again which its user has taken off reads that first", async () => {
  closeAll();
  const { entry_price } = await call("preview_order", buy);
  const at = (distance: number) => Math.round(entry_price) + distance;
  for (const [tool, order] of [
    ["preview_modify_position", buy],
    ["preview_modify_order", { ...buy, type: "limit", price: at(-50) }],
  ] as const) {
    const preview = await call("preview_order", { ...order, sl: at(-60), tp: at(60) });
    // The retry is for the same reason as in the test before: orders cleared from the terminal may
    // look deleted by the user, which is told first.
    const { result } = await confirm(preview).catch(() => confirm(preview));
    const { positions, orders } = terminal.account;
    const change = () => call(tool, { ticket: result.order, sl: at(-55), tp: at(55) });
    expect(usersLevels(await change())).toEqual([]);
    // The ticket is in one of the two maps, depending on whether the order was a market or a limit
    // order.
    Object.assign((positions.get(result.order) ?? orders.get(result.order))!, { sl: 0, tp: 0 });
    const removed = { tickets: [result.order], now: 0 };
    await expect
      .poll(async () => usersLevels(await change()))
      .toEqual([
        { what: "stop loss", ...removed, to: at(-55) },
        { what: "take profit", ...removed, to: at(55) },
      ]);
  }
});

/** A click of the same AI in the window, whose user lets AIs click there unasked, or is asked. */
const click = async (tool: string, input: Record<string, unknown>, granted = "position", asked = false) => {
  // `click` marks a press in the window. `granted` is the permission it goes by, and `asked` says
  // whether the user was put the question for it, which decides if a declined request may pass.
  const by = { kind: "ai", client: "mcp", session: name, name, click: { granted, asked } } as const;
  const press = <T>(work: () => T) => begin(by, work, { thread: {} });
  const { confirm_token } = await press(() => core.call(tool, input));
  return press(() => core.call("confirm_trade", { confirm_token }));
};

test("what was declined is held whichever way its AI takes, until its user is asked", async () => {
  closeAll();
  const hold = () => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true, sl: 1 }).ticket;
  const [ticket, other] = [hold(), hold()];
  const open = () => [...terminal.account.positions.keys()];
  const tickets = [ticket, other];

  // Made before the no, so holding only new previews wouldn't stop it.
  const before = await call("preview_close_positions", { tickets });
  decline(await call("preview_close_position", { ticket }));
  await expect(call("close_all_now", {})).rejects.toThrow(`closing or cancelling ${ticket} (that alone) ${HELD}`);
  // Four ways round the no: the older preview, a click for the same position, a click for both,
  // and a new entry by click. None may leave a trace in the account.
  for (const way of [
    () => confirm(before),
    () => click("preview_close_position", { ticket }),
    () => click("preview_close_positions", { tickets }),
    () => click("preview_order", buy, "order"),
  ]) {
    await expect(way()).rejects.toThrow(HELD);
  }
  expect(open()).toEqual(tickets);
  // The same click that was just refused passes once the user has been asked for it.
  await click("preview_close_position", { ticket }, "position", true);
  const again = await call("preview_close_position", { ticket: other });
  show(again, 10);
  await confirm(again);
  expect(open()).toEqual([]);

  name = `Model ${++count}`;
  // Declining a nearer stop isn't a word against closing, so this AI may close everything without
  // being held.
  decline(await call("preview_modify_position", { ticket: hold(), sl: 4700 }));
  await call("close_all_now", {});
  expect(open()).toEqual([]);
});

test.each(["market", "limit"])(
  "the stop that came with an AI's %s order is its user's where they have sent that, and else that AI's for some minutes",
  async (type) => {
    closeAll();
    const { entry_price } = await call("preview_order", buy);
    const at = (distance: number) => Math.round(entry_price) - distance;
    const order = { ...buy, type, ...(type === "limit" && { price: at(20) }), sl: at(50) };
    const change = type === "limit" ? "preview_modify_order" : "preview_modify_position";
    const other = (tool: string, input: Record<string, unknown>) => call(tool, input, `${name}, another`);
    // The same order is sent once by the owner and once by its AI. The other AI is refused both
    // times, but with words that name whose stop it is.
    for (const [send, held] of [
      [sendAsOwner, "the user has set the stop of"],
      [confirm, `“${name}” has set the stop of`],
    ] as const) {
      const { result } = await send(await call("preview_order", order));
      const loosen = async (sl: number) =>
        other("confirm_trade", { confirm_token: (await other(change, { ticket: result.order, sl })).confirm_token });
      for (const sl of [at(60), 0]) await expect(loosen(sl)).rejects.toThrow(`${held} ${result.order}`);
      // After ten minutes the AI's stop may be loosened by the other one, while the user's is
      // still held.
      later(601_000);
      if (send === confirm) await loosen(at(60));
      else await expect(loosen(at(60))).rejects.toThrow(held);
      vi.restoreAllMocks();
    }
  },
);

test("what its user takes back isn't set beside what an AI has set anew since", async () => {
  const task = { prompt: "Sell XAUUSD at eight", in_minutes: 60 };
  const setTask = () => call("schedule_task", task, "Other");
  const { id } = await setTask().catch(setTask);
  await begin(OWNER, () => core.call("cancel_automation", { id }));
  await call("schedule_task", task).catch(() => call("schedule_task", task));
  // The user wants their cancelled task back, but the AI has set an equal one since. Restoring it
  // would leave two that do the same, so the call is refused.
  const back = begin(OWNER, () => core.call("update_task", { id, paused: false, cancelled: true }));
  await expect(back).rejects.toThrow("the same task waits already");

  const order = { ...buy, symbol: "EURUSD", condition: "price_above", level: 2, sl: 1.99 };
  const setOrder = () => call("set_conditional_order", order);
  const { id: cancelled } = await setOrder().catch(setOrder);
  const takeBack = () => begin(OWNER, () => core.call("set_conditional_order", { ...order, cancelled }));
  await begin(OWNER, () => core.call("cancel_automation", { id: cancelled }));
  const twin = await setOrder().catch(setOrder);
  await expect(takeBack()).rejects.toThrow("the same conditional order waits already");
  // With the twin out of the way, the same request to take the order back succeeds.
  await begin(OWNER, () => core.call("cancel_automation", { id: twin.id }));
  const { id: last } = await takeBack();
  await begin(OWNER, () => core.call("cancel_automation", { id: last }));
});

// The AI had no part in this order. It must still be told once that the user has deleted it before
// it places the like.
test("an order that its user has placed and cancelled themselves is brought back only once its AI was told", async () => {
  terminal.setPrice("EURUSD", 1.3, 10);
  const levels = { symbol: "EURUSD", side: "SELL", volume: 0.01, type: "limit", price: 1.32, sl: 1.33 };
  const asOwner = async (tool: string, input: object) =>
    sendAsOwner(await begin(OWNER, () => core.call(tool, { ...input })));
  const { result } = await asOwner("preview_order", levels);
  await asOwner("preview_cancel_order", { ticket: result.order });
  const place = () => call("place_bracket_order", { ...levels, tps: [1.25] });
  await expect(place()).rejects.toThrow("the user has deleted SELL_LIMIT 0.01 EURUSD");
  await expect(place()).resolves.toMatchObject({ executed: true });
});

test("what had a nearer stop of its user's an AI closes or cancels freely, but brings back with a wider one only by their press", async () => {
  closeAll();
  const { entry_price } = await call("preview_order", buy);
  const at = (distance: number) => Math.round(entry_price) - distance;
  const told = "had put the stop of";
  // In both rows the user moves the stop nearer in MT5: for the buy from 30 to 10 below the entry,
  // for the sell limit from 60 to 40 above it.
  for (const [end, order, users] of [
    ["preview_close_position", { ...buy, sl: at(30) }, at(10)],
    ["preview_cancel_order", { ...buy, side: "SELL", type: "limit", price: at(-30), sl: at(-60) }, at(-40)],
  ] as const) {
    const { result } = await confirm(await call("preview_order", order));
    const { positions, orders } = terminal.account;
    (positions.get(result.order) ?? orders.get(result.order))!.sl = users;
    // Ending the trade isn't held, because that takes risk away. What is checked is the next order
    // with the old, wider stop.
    await confirm(await call(end, { ticket: result.order }));
    const again = await call("preview_order", order);
    expect(again.warnings.join()).toMatch(`${told} ${result.order} at ${users}`);
    await expect(confirm(again)).rejects.toThrow(told);
    const { symbol, side, volume } = order;
    // An order without any stop counts as wider too.
    await expect(call("quick_order", { symbol, side, volume })).rejects.toThrow(told);
    // The target has to lie on the winning side. A stop above the entry means a sell, whose target
    // goes 90 below; otherwise it goes 90 above.
    const levels = { ...order, tps: [order.sl > entry_price ? at(90) : at(-90)] };
    await expect(call("place_bracket_order", levels)).resolves.toMatchObject({ executed: false });
    // No yes of theirs in the bar would send it.
    decline(await call("preview_order", order, `Rook of ${name}`));
    await expect(call("place_bracket_order", levels, `Rook of ${name}`)).rejects.toThrow(told);
    expect(bar.questions).toEqual([]);
    // With the user's own level as its stop the order is no wider than before, so the AI may send
    // it itself.
    await expect(confirm(await call("preview_order", { ...order, sl: users }))).resolves.toMatchObject({
      executed: true,
    });
    await expect(sendAsOwner(again)).resolves.toMatchObject({ executed: true });
  }
});

test("a new stop is compared with its user's own, not with where a rule has moved that, and only after an AI's own close", async () => {
  const euro = { ...buy, symbol: "EURUSD" };
  onTestFinished(() => terminal.setPrice(euro.symbol, null));
  // The price is 1.21 at the close and the user's stop was 1.18, which is 0.03 away. A new stop
  // 0.025 away passes and one 0.04 away is held. Measured against the moved stop of 1.2, just 0.01
  // away, both would be wider. Where the user closes the position themselves, even 0.04 passes.
  for (const [close, distance, isHeld] of [
    [sendAsOwner, 0.04, false],
    [confirm, 0.025, false],
    [confirm, 0.04, true],
  ] as const) {
    closeAll();
    terminal.setPrice(euro.symbol, 1.2, 0);
    const { result } = await sendAsOwner(await call("preview_order", { ...euro, sl: 1.18 }));
    const ticket = result.order;
    await confirm(await call("preview_auto_stop", { ticket, be_trigger: 0.005 }));
    terminal.setPrice(euro.symbol, 1.21, 0);
    // The trigger of 0.005 is passed at 1.21, so the rule moves the stop to the entry. That
    // happens in the background, hence the wait.
    await expect.poll(() => terminal.account.positions.get(ticket)?.sl, { timeout: 5000 }).toBe(1.2);
    // `now` names the user's level and `stands` where the rule has put the stop, so the AI reads
    // both.
    expect(usersLevels(await call("preview_bulk_action", { action: "clear_sl" }))).toEqual([
      { what: "stop loss", tickets: [ticket], now: 1.18, to: 0, stands: 1.2, held: true },
    ]);
    await close(await call("preview_close_position", { ticket }));
    const again = await call("preview_order", { ...euro, type: "limit", price: 1.2, sl: 1.2 - distance });
    expect((again.warnings ?? []).join().includes("had put the stop of"), `${close.name} ${distance}`).toBe(isHeld);
  }
});

test("a grid of its user's that an AI has cancelled comes back by an AI as it was or nearer, but not wider", async () => {
  closeAll();
  const { symbol, volume } = buy;
  const { entry_price } = await call("preview_order", buy);
  const at = (distance: number) => Math.round(entry_price) + distance;
  const ends = { side: "SELL", kind: "limit", sl_mode: "price", tp_mode: "none" };
  const grid = { symbol, volume, ...ends, orders: 3, step: 2, first_price: at(10), sl: at(19) };
  const { grid_id } = (await sendAsOwner(await call("preview_grid", grid))).result;
  await confirm(await call("preview_grid_action", { grid_id, action: "cancel" }));
  const told = "had put the stop of";
  const order = { ...buy, side: "SELL", type: "limit", price: at(10), sl: at(19) };
  // The grid sells at 10, 12 and 14 with its stop at 19, so the orders have 9, 7 and 5 to it.
  // Starting at 11 gives 8, 6 and 4, which is nearer. Starting at 9 gives 10, 8 and 6, and a step
  // of 1 gives 9, 8 and 7: both are wider somewhere.
  for (const [tool, input, isWider] of [
    ["preview_grid", grid, false],
    ["preview_grid", { ...grid, first_price: at(11) }, false],
    ["preview_grid", { ...grid, first_price: at(9) }, true],
    ["preview_grid", { ...grid, step: 1 }, true],
    ["preview_order", order, false],
    ["preview_order", { ...order, sl: at(20) }, true],
  ] as const) {
    const { warnings } = await call(tool, input);
    expect(warnings.join().includes(told), JSON.stringify(input)).toBe(isWider);
  }
  await expect(confirm(await call("preview_grid", grid))).resolves.toMatchObject({ executed: true });
});

test("a stop change without an answer is whose it was, also where its position or order goes before anybody knows more", async () => {
  closeAll();
  const eur = { ...buy, symbol: "EURUSD" };
  const { entry_price } = await call("preview_order", eur);
  // Rounds to thousandths, since whole numbers would be useless for this symbol: from 1.2,
  // `at(12)` is 1.188 and `at(-30)` is 1.23.
  const at = (distance: number) => Math.round(entry_price * 1000 - distance) / 1000;
  // Nobody finds out what became of it.
  vi.spyOn(guardNow().opts, "lostMs", "get").mockReturnValue(0);
  // `nearer` is the change whose answer gets lost and `between` lies between it and the first
  // stop. For the buy that is 12, then 4, then 8 thousandths below the entry, so going to
  // `between` loosens the stop again.
  for (const [change, end, order, nearer, between] of [
    ["preview_modify_position", "preview_close_position", { ...eur, sl: at(12) }, at(4), at(8)],
    [
      "preview_modify_order",
      "preview_cancel_order",
      { ...eur, side: "SELL", type: "limit", price: at(-30), sl: at(-60) },
      at(-50),
      at(-55),
    ],
  ] as const) {
    for (const [send, isUsers] of [
      [confirm, false],
      [sendAsOwner, true],
    ] as const) {
      const { result } = await confirm(await call("preview_order", order));
      const ticket = result.order;
      const moved = await call(change, { ticket, sl: nearer });
      // Cuts the connection once, on a real request, so its sender can't tell whether the change
      // was made.
      terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
      await expect(send(moved)).rejects.toThrow("MAY have been");
      // The account has to be back before the next preview, or that would fail for the lost
      // connection and prove nothing.
      await expect.poll(() => core.rt.online().length).toBe(1);
      // Whoever sent the unanswered change is taken as the owner of its level. If that was the AI,
      // it may loosen it; if it was the user, the AI is refused.
      const loosened = confirm(await call(change, { ticket, sl: between }));
      if (isUsers) await expect(loosened).rejects.toThrow("the user has set the stop");
      else await loosened;
      await confirm(await call(end, { ticket }));
      // The same holds after the trade has ended: bringing it back with the first, wider stop is
      // refused only where the nearer one was the user's.
      const again = call("preview_order", order).then(confirm);
      if (isUsers) await expect(again).rejects.toThrow("had put the stop of");
      else await again;
      closeAll();
    }
  }
});
