/*
 * Checks that an AI hears what its user has changed since it last read their wishes, before it
 * acts against them. Each test starts its own core; calls through a `client` are the AI's and
 * share one thread, which keeps what that AI has read, while calls made straight on the core stand
 * for the user. News arrives as `user_wishes` in an answer or as the refusal of a call that sends.
 * Both mark it as known on the thread, so the steps of a test build on each other and can't be
 * reordered.
 */
import { expect, onTestFinished, test } from "vitest";
import { startCore } from "../../test/core-runtime.ts";
import { GOLD_LIMIT, goldWatch } from "../../test/watch-plan.ts";
import { begin, type Caller, callerNamed, type Thread } from "../call/call.ts";

const AI: Caller = { kind: "ai", client: "mcp", name: "Uma" };
const NO_GOLD = "No gold at all this week";
const BUY = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };

async function wishfulCore() {
  const core = await startCore();
  onTestFinished(core.stop);
  const terminal = await core.terminal();
  // What has been read hangs on the thread, not on the caller: the default `{}` is made anew for
  // each client, so two clients with the same name know nothing of each other. `question` is what
  // the user has said in that thread; without it, what the AI notes counts as its own idea.
  const client =
    (thread: Thread = {}, by = AI, question?: string) =>
    (tool: string, input: Record<string, unknown> = {}) =>
      begin(by, () => core.call(tool, input), { thread, said: question === undefined ? undefined : [question] });
  // The key stays "gold" unless `more` overrides it, so a second wish replaces the first instead
  // of standing beside it.
  const wish = (text: string, more = {}) => core.call("set_preference", { key: "gold", text, ...more });
  return { core, terminal, client, wish };
}

test("an AI that asks for an order hears once what its user has changed since it read their preferences", async () => {
  const { core, client, wish } = await wishfulCore();
  await wish("Gold as you like");
  const call = client();
  const other = client({}, { ...AI, name: "Max" });
  await call("get_agent_context");
  await other("get_agent_context");
  expect(await call("preview_order", BUY)).not.toHaveProperty("user_wishes");

  // Takes the place of the wish that both clients have read: the old text is now only in what they
  // know and the new one only in what holds, which makes one entry under "ended" and one under
  // "said".
  await wish(NO_GOLD);
  const { user_wishes } = await call("preview_order", BUY);
  expect(user_wishes).toMatch(
    /In their own words: "No gold at all this week \(written on .*\)".*No longer in force: "Gold as you like"/,
  );
  // The answer before has put the new wish on this thread, so the same call finds no difference
  // any more.
  expect(await call("preview_order", BUY)).not.toHaveProperty("user_wishes");
  // Whoever has read none yet hears of them all.
  const late = client({}, { ...AI, name: "Kim" });
  // Its thread has no `wishes` at all, so each preference that holds now is news. The replaced one
  // is not: it was never known here.
  expect((await late("preview_order", BUY)).user_wishes).toMatch(/own words: "No gold at all this week \(written/);
  // Reading them again is as good, and what an AI has noted is nobody's wish.
  await other("get_preferences");
  await other("set_preference", { key: "silver", text: "No silver either" });
  expect(await call("preview_order", BUY)).not.toHaveProperty("user_wishes");
  expect(await other("preview_order", BUY)).not.toHaveProperty("user_wishes");

  const { id } = await core.call("save_strategy", { name: "Dips", symbol: "XAUUSD", side: "BUY" });
  await core.call("set_strategy_status", { id, status: "approved", approval_note: "yes" });
  await core.call("set_strategy_status", { id, status: "retired" });
  // Approved and then retired between two of its calls, the strategy is told only as it stands
  // now.
  expect((await other("preview_order", BUY)).user_wishes).toContain('paused or retired: "#1 Dips"');
});

test("an order that nobody reads beforehand waits until its AI has heard of the change; closing doesn't", async () => {
  const { terminal, client, wish } = await wishfulCore();
  // `confirming` gets its previews before the wish changes, and `call` sends without one.
  const [call, confirming] = [client(), client({}, { ...AI, name: "Max" })];
  const { ticket } = terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1, own: true, time: 0 });
  // A preview also counts as reading: it leaves an empty list on the thread, against which the
  // later wish stands out.
  const { confirm_token } = await confirming("preview_order", BUY);
  const close = await confirming("preview_close_position", { ticket });
  await call("get_preferences");
  await wish(NO_GOLD);

  await expect(call("quick_order", BUY)).rejects.toThrow(NO_GOLD);
  // The wish says nothing of closing, so the close goes through without marking it as known. That
  // is why the order in the next step is still refused.
  expect(await confirming("confirm_trade", { confirm_token: close.confirm_token })).toMatchObject({ executed: true });
  await expect(confirming("confirm_trade", { confirm_token })).rejects.toThrow(NO_GOLD);
  // The close has taken away the only position, and neither refused order has opened one.
  expect(terminal.account.positions.size).toBe(0);
  // A refusal doesn't use up the token: the same preview can be confirmed once the news is heard.
  expect(await confirming("confirm_trade", { confirm_token })).toMatchObject({ executed: true });
});

test("a close waits only until its AI has heard what its user has since said of closing", async () => {
  const { terminal, client, wish } = await wishfulCore();
  // The stop of 1.09 further down has to lie below the price of a BUY.
  terminal.setPrice("EURUSD", 1.1);
  const { ticket: kept } = terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1, own: true, time: 0 });
  const call = client();
  const { confirm_token } = await call("preview_close_position", { ticket: kept });
  const stop = await call("preview_modify_position", { ticket: kept, sl: 1.09 });
  await call("get_preferences");
  await wish(`Close all but #${kept}`);
  // Setting a stop where there was none only protects, so it isn't held up even by a wish about
  // closing, and it leaves that wish unheard for the close that follows.
  expect(await call("confirm_trade", { confirm_token: stop.confirm_token })).toMatchObject({ executed: true });
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow(`all but #${kept}`);
  // A new thread has to hear the wish for itself, whatever another client has been told.
  await expect(client()("close_all_now")).rejects.toThrow(`all but #${kept}`);
  expect(terminal.account.positions.size).toBe(1);
  // This client was told when its confirmation was refused. The gate only makes sure that it has
  // heard: the wish still stands, yet the second try is carried out.
  expect(await call("close_all_now")).toMatchObject({ executed: true });
});

test("an AI hears once what its user has noted on a position before it closes or loosens that one, never to protect it", async () => {
  const { core, terminal, client } = await wishfulCore();
  terminal.setPrice("EURUSD", 1.1);
  const open = () => terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1, sl: 1.09, own: true, time: 0 }).ticket;
  const [ticket, other] = [open(), open()];
  const note = (text: string, on = ticket) => core.call("add_journal_note", { note: text, ticket: on });
  const call = client();
  const confirm = ({ confirm_token }: { confirm_token: string }) => call("confirm_trade", { confirm_token });
  await call("get_agent_context");
  // Noted without any words of the user, so it must not turn up in the news below, where the
  // quoted note is the only one in its sentence.
  await call("add_journal_note", { note: "I close it", ticket });
  await note("Leave this one alone");
  // Half of 0.1, so that the position is still there for the later steps.
  const half = { ticket, volume: 0.05 };
  // Only notes on the positions that a preview touches are looked up, so the note on `ticket`
  // stays unheard here.
  expect(await call("preview_close_position", { ticket: other })).not.toHaveProperty("user_wishes");
  const close = await call("preview_close_position", half);
  expect(close.user_wishes).toContain(`journal, on what this changes or closes: "#${ticket}: Leave this one alone".`);
  // An order looks up no journal notes. Those already known must survive it all the same, or the
  // next preview would tell the first note again.
  await call("preview_order", BUY);
  const again = await call("preview_close_position", half);
  expect(again).not.toHaveProperty("user_wishes");

  // From 1.09 up to 1.095 tightens the stop of a BUY; 1.08 further down loosens it.
  const tighter = await call("preview_modify_position", { ticket, sl: 1.095 });
  await note("I said alone");
  // Goes through without telling the new note, which therefore still comes with the next preview.
  expect(await confirm(tighter)).toMatchObject({ executed: true });
  const wider = await call("preview_modify_position", { ticket, sl: 1.08 });
  expect(wider.user_wishes).toContain("I said alone");
  await note("Its stop stays");
  await expect(confirm(wider)).rejects.toThrow("Its stop stays");
  await note("Hands off");
  await expect(confirm(again)).rejects.toThrow("Hands off");
  expect(await confirm(again)).toMatchObject({ executed: true });

  // Speaks of no closing, so closing everything doesn't wait for it, though this AI never reads
  // it.
  await note("Entered at the retest", other);
  await note("I close this myself");
  // Reading the journal counts as hearing, so of the two notes on closing only the later one, on
  // `other`, is left.
  await call("get_journal", { ticket });
  await note("Only I close this", other);
  await expect(call("close_all_now")).rejects.toThrow(/closes: "#\d+: Only I close this"\./);
  // Both are still open: the earlier close took only half of the first.
  expect(await call("close_all_now")).toMatchObject({ executed: true, positions: 2 });
});

test("an AI at work hears what its user has decided about the strategies, notes and plans that it knows", async () => {
  const { core, client } = await wishfulCore();
  const call = client();
  const other = client({}, { ...AI, name: "Max" });
  const DIPS = { name: "Dips", symbol: "XAUUSD", side: "BUY" };
  const { id } = await call("save_strategy", DIPS);
  const approve = () => core.call("set_strategy_status", { id, status: "approved", approval_note: "yes" });
  await approve();
  const note = await call("save_handoff", { goal: "Gold", status: "Sell the highs" });
  const plan = await call("save_trade_plan", {
    symbol: "XAUUSD",
    side: "BUY",
    entry_from: 1990,
    sl: 1980,
    reasoning: "Dip",
  });
  // Never approved, unlike the first: deleting it has to be news as well.
  const old = await call("save_strategy", { ...DIPS, rules: "Buy each dip" });
  const draft = await call("save_strategy", { ...DIPS, name: "Highs" });
  await call("get_agent_context");
  await other("get_trade_plans");
  // Does the work, then tries an order. News comes back as the text of the refusal, no news as the
  // answer of the order that was sent. The preview after it proves that the refusal has told
  // everything.
  const heard = async (work: Promise<unknown>) => {
    await work;
    const refused = await call("quick_order", BUY).catch((error: Error) => error.message);
    expect(await call("preview_order", BUY)).not.toHaveProperty("user_wishes");
    return refused;
  };

  // The AI's own change makes a version 2, so the approval that follows is news though version 1
  // was approved before.
  await call("save_strategy", { ...DIPS, id, side: "SELL" });
  expect(await heard(approve())).toMatch(/have approved \(get_strategies.*\): "#1 Dips, version 2"\./);
  const correction = core.call("update_context_note", { id: note.id, status: "No selling", open_questions: ["When?"] });
  expect(await heard(correction)).toMatch(/their word now .*: "Gold \/ No selling \/ When\?"/);
  await core.call("save_trade_plan", { id: plan.id, status: "cancelled" });
  // No plan is in what this tells.
  expect(await heard(call("get_strategies"))).toContain('plans that they have cancelled: "#1 BUY XAUUSD at 1990"');
  // Deletes as the user, unless `by` is a client: then it is that AI's own doing.
  const remove = (what: string, which: number, by = core.call) => by("delete_context_item", { what, id: which });
  expect(await heard(remove("strategy", id))).toContain('are deleted: "#1 Dips, version 2"');
  expect(await heard(remove("strategy", old.id))).toContain('are deleted: "#2 Dips"');
  // The note no longer exists, so its text comes from what the thread knew last, with the user's
  // correction in it.
  expect(await heard(remove("note", note.id))).toContain('are deleted: "Gold / No selling / When?"');
  // Its own doing is no news, nor is what it has read since.
  expect(await heard(remove("strategy", draft.id, call))).toMatchObject({ executed: true });
  // Whoever has read only the plans goes by them, too.
  await expect(other("quick_order", BUY)).rejects.toThrow('cancelled: "#1 BUY XAUUSD at 1990"');
});

test("an AI that has read nothing sends no order before it has heard what there is to know, and closes at once", async () => {
  const { core, client, wish } = await wishfulCore();
  const [call, noting, closing] = [client(), client({}, AI, NO_GOLD), client()];
  const levels = { entry_from: 1990, sl: 1980, reasoning: "Dip" };
  const { id } = await call("save_trade_plan", { symbol: "XAUUSD", side: "BUY", ...levels });
  await core.call("save_trade_plan", { id, status: "cancelled" });
  await expect(call("quick_order", BUY)).rejects.toThrow('cancelled: "#1 BUY XAUUSD at 1990"');
  expect(await call("quick_order", BUY)).toMatchObject({ executed: true });

  // Takes the cancellation back, or `noting`, which has read nothing either, would be refused for
  // it.
  await core.call("save_trade_plan", { id, status: "planned" });
  // What it notes itself, in the words of its user, is no news.
  await noting("set_preference", { key: "gold", text: NO_GOLD });
  expect(await noting("quick_order", { ...BUY, symbol: "EURUSD" })).toMatchObject({ executed: true });
  await wish("No gold, and no euros");
  // One position is from `call`, one from `noting`. This client has not read the wish, but it says
  // nothing of closing.
  expect(await closing("close_all_now")).toMatchObject({ executed: true, positions: 2 });
});

test("an AI that has read nothing hears before its first order what its user has decided of late", async () => {
  const { core, client } = await wishfulCore();
  const call = client();
  const strategy = await call("save_strategy", { name: "Dips", symbol: "XAUUSD", side: "BUY" });
  const levels = { symbol: "XAUUSD", side: "BUY", entry_from: 1990, sl: 1980 };
  const plan = await call("save_trade_plan", { ...levels, reasoning: "Dip" });
  const note = await call("save_handoff", { goal: "Gold", status: "Lot 0.02" });
  await core.call("set_strategy_status", { id: strategy.id, status: "retired" });
  await core.call("save_trade_plan", { id: plan.id, status: "cancelled" });
  await core.call("update_context_note", { id: note.id, status: "Lot 0.01" });
  // The kinds come in a fixed order: corrected notes, then withdrawn strategies, then cancelled
  // plans.
  const all = /"Gold \/ Lot 0\.01".* retired: "#1 Dips".* cancelled: "#1 BUY XAUUSD at 1990"/;
  expect((await call("preview_order", BUY)).user_wishes).toMatch(all);
  expect(await call("preview_order", BUY)).not.toHaveProperty("user_wishes");

  const { context, active, withAccount } = core.rt;
  // 15 days of 86,400,000 ms each: too long ago for the correction to count as of late.
  const before = new Date(Date.now() - 15 * 86_400_000);
  begin(AI, () => withAccount(active!, () => context.updateNote(note.id, {}, true, before)));
  // The retired strategy and the cancelled plan are still recent, so there is news, only without
  // the note.
  expect((await client()("preview_order", BUY)).user_wishes).not.toContain("Lot");
});

test("the context tells what its user has decided of late, also where a later note of an AI hides it", async () => {
  const { core, client } = await wishfulCore();
  const [call, next] = [client(), client()];
  const { id } = await call("save_handoff", { goal: "Gold", status: "Lot 0.02" });
  await core.call("update_context_note", { id, status: "Lot 0.01" });
  // The context hands over the corrected note itself, so nothing has to be told beside it.
  expect(await call("get_agent_context")).not.toHaveProperty("user_wishes");
  await call("save_handoff", { goal: "Gold", status: "Lot 0.02" });
  const told = async () => (await next("get_agent_context")).user_wishes;
  expect(await told()).toContain('"Gold / Lot 0.01"');
  // The context tells it each time, whatever the thread knows, but marks it as known too, so the
  // order below isn't refused.
  expect(await told()).toContain('"Gold / Lot 0.01"');
  expect(await next("quick_order", BUY)).toMatchObject({ executed: true });
});

test("what the user asks to have noted, or wishes on another account, is no news", async () => {
  const { core, client, wish } = await wishfulCore();
  const first = core.rt.active;
  const other = String((await core.terminal({ login: 7, server: "Other" })).options.login);
  const call = client({}, AI, NO_GOLD);
  await call("get_preferences", { account: first });
  // The text is what the user has said in this thread, so it is kept as theirs and known at once.
  expect(await call("set_preference", { key: "gold", text: NO_GOLD, account: first })).toMatchObject({
    created_by: "user",
  });
  await wish("Only euros here", { key: "euro", applies_to: "account", account: other });
  expect(await call("preview_order", { ...BUY, account: first })).not.toHaveProperty("user_wishes");
  // The preview for the first account marked only what holds there, so this wish is still news.
  expect((await call("preview_order", { ...BUY, account: other })).user_wishes).toContain("Only euros here");
});

test("a watch's AI hands in nothing by wishes that have changed since its brief was written", async () => {
  const { core, client, wish } = await wishfulCore();
  const { watches, context, active } = core.rt;
  const watch = watches.save(active!, "Gold", goldWatch(), "user", { enabled: true, now: Date.now() });
  const round = watches.rounds.begin(watch.id, Date.now())!;
  // The thread starts with the wishes as they are at this point, before the change, as the brief
  // would have them.
  const report = client({ wishes: context.wishes() }, callerNamed(`watch:${watch.id}`));
  await wish(NO_GOLD);
  const result = { summary: "Nothing there", findings: [], actions: [], note: "Wait" };
  // A finding may lead to a new order, so this report is refused; the round stays open for the
  // next one.
  await expect(report("report_watch_result", { ...result, findings: [GOLD_LIMIT] })).rejects.toThrow(NO_GOLD);
  await report("report_watch_result", result);
  expect(watches.rounds.get(round.id)?.status).toBe("done");

  // What it has open isn't held up: a close may be in such a report.
  const next = watches.rounds.begin(watch.id, Date.now())!;
  // An empty list means that nothing is known, so the wish is news here, and yet a report without
  // findings gets through.
  await client({ wishes: [] }, callerNamed(`watch:${watch.id}`))("report_watch_result", result);
  expect(watches.rounds.get(next.id)?.status).toBe("done");
});
