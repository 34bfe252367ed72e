/*
 * Runs the core against a simulated terminal, spoils the sending of an entry with several targets,
 * and checks what its user is told and which positions get their break-even rule afterwards. Some
 * tests stop one core and start a second on the same folder and port, which must work from what
 * was written down and what the terminal still holds. Others stay with one core and call
 * `setLateRules` or wait for its own rounds. Faults refuse or drop chosen requests until they are
 * lifted or used up. The rules that were really set are read from `terminal.expert.autos`, by
 * ticket.
 */
import { expect, test } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { Params } from "../../sim/terminal/params.ts";
import { type SimulatedTerminal, startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { asProgram, begin, callerNamed, OWNER } from "../call/call.ts";
import { type CutBracket, setLateRules } from "./cut-brackets.ts";
import "../../test/owners-call.ts";

test("entries that had gone when the program ended are told, and so is a break-even rule that was to come later", async () => {
  const first = await startCore();
  // The second core has to listen on this same port, since the terminal goes on connecting to it
  // after the first has stopped.
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  terminal.setPrice("XAUUSD", 2000);
  // Bought at 2000, a trigger of 5 sets in at about 2005, before either target is reached, so both
  // positions are due the rule.
  const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.02, sl: 1980, tps: [2010, 2020], be_trigger: 5 };
  const place = (more = {}) => first.call("place_bracket_order", { ...entry, ...more });
  // As if the program had been killed just before it noted the end.
  first.rt.audit.outgoing.arrived = () => {};
  await place();
  // This entry waits at 1990 until the fall to 1989 fills it. Because it was sent to wait, the
  // second core doesn't set its rule but reports it as missing.
  const { legs } = await place({ type: "limit", price: 1990 });
  terminal.setPrice("XAUUSD", 1989);
  terminal.close(legs[0].result.order);
  await first.stop();

  const told: CutBracket[] = [];
  const looks: (() => Promise<CutBracket>)[] = [];
  const second = await startCore({
    folder: first.folder,
    cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
    hooks: {
      settledMs: 100,
      lostMs: 50,
      async onBracketCut(cut, look) {
        told.push(cut);
        // Kept for later: each look answers with the state at the time of its call, while `cut`
        // stays as it was told.
        looks.push(look);
      },
    },
  });
  const account = first.rt.active!;
  // A note goes only after the hook has been answered, so an empty list means that both entries
  // were told.
  await expect.poll(() => second.rt.audit.outgoing.brackets(account), { timeout: 20_000 }).toEqual([]);
  // In here `first` is the state of the target at 2010, not the core. A `rule` left undefined
  // counts as absent for `toEqual`.
  const entryWith = (first: string, rule?: string) => {
    const targets = [
      { tp: 2010, state: first },
      { tp: 2020, state: "open" },
    ];
    return { account, symbol: "XAUUSD", targets, rule, why: [] };
  };
  // The latest comes first: the limit entry, whose first leg was closed above, then the one at the
  // market, which has had its rule all along.
  expect(told).toEqual([entryWith("ended", "missing"), entryWith("open")]);
  // Until its user can read of it, the rule may have come, and a position may have closed.
  const asOfNow = () => Promise.all(looks.map((look) => look()));
  expect(await asOfNow()).toEqual(told);
  const ticket = legs[1].result.order;
  // Puts the rule on the one position of the limit entry that is still open. None of it lacks the
  // rule then, so the look no longer answers "missing".
  terminal.expert.autos.set(ticket, { ticket, symbol: "XAUUSD", be_trigger: 5, be_offset: 0, trail: 0 });
  // A map keeps the order of insertion, so this is the 2010 target of the entry at the market.
  terminal.close([...terminal.account.positions.keys()][0]);
  await expect.poll(asOfNow).toEqual([entryWith("ended"), entryWith("ended")]);
  await terminal.stop();
  await second.stop();
}, 30_000);

test("what had come of an entry to a grid when the program ended closes with that grid at its total target", async () => {
  const first = await startCore();
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  terminal.setPrice("XAUUSD", 2000);
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.02 };
  const grid = { ...order, kind: "limit", orders: 2, step: 5, tp_mode: "basket", basket_profit: 20 };
  // The entry below carries this comment, by which `joinTarget` ties it to the grid.
  const { comment, confirm_token } = await first.call("preview_grid", grid);
  await first.call("confirm_trade", { confirm_token });
  // As if the program had been killed right after the last answer.
  first.rt.audit.outgoing.arrived = () => {};
  // Refuses changes to the basket while the entry is sent, so its two positions stay outside the
  // total target until the second core adds them.
  const forget = terminal.fault("trade", { refuse: "busy", match: ({ action }) => action === "basket" });
  await first.call("place_bracket_order", { ...order, sl: 1980, tps: [2010, 2020], comment });
  const { rules } = first.rt.audit;
  // Takes `unset` out of each kept rule, which leaves the note of the entry for the second core to
  // go by.
  for (const rule of rules.of(first.rt.active!))
    rules.keep(first.rt.active!, { ...rule, unset: undefined } as typeof rule);
  forget();
  await first.stop();
  const second = await startCore({
    folder: first.folder,
    cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
    hooks: { settledMs: 100, lostMs: 50 },
  });
  const watched = () => [...terminal.expert.baskets.values()].flatMap(({ tickets }) => tickets);
  // Two orders of the grid and two targets of the entry make 4 tickets.
  await expect.poll(watched, { timeout: 10_000 }).toHaveLength(4);
  await terminal.stop();
  await second.stop();
}, 30_000);

/** Each stop alone could go there. */
async function expectOneLimit({ rt }: Awaited<ReturnType<typeof startCore>>, { account }: SimulatedTerminal) {
  const { guard } = rt.accounts.get(rt.active!)!;
  const open = [...account.positions.keys()];
  // With a position missing, the loop would pass without having tested it.
  expect(open).toHaveLength(2);
  // From about 2000, a stop at 1960 is twice as far away as the one at 1980. The words of the
  // refusal matter: they show that the guard takes both positions for targets of one entry, even
  // the one whose answer was lost.
  for (const ticket of open)
    await expect(guard.previewModify(ticket, 1960)).rejects.toThrow("all targets of this entry");
}

test("an entry whose last answer was lost with the program is protected, whatever notice its user hasn't read yet", async () => {
  const first = await startCore({ limits: { max_risk_per_trade_usd: 50 } });
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  terminal.setPrice("XAUUSD", 2000);
  const { audit } = first.rt;
  // As if the program had been killed while the last order of each entry was out.
  const record = audit.record.bind(audit);
  const note = audit.outgoing.note.bind(audit.outgoing);
  audit.outgoing.arrived = () => {};
  // Answers true for late rules without noting them, and passes the rest on. The second core then
  // has to find out for itself which rules are lacking.
  audit.outgoing.note = (row) => row.action === "late_rules" || note(row);
  audit.record = (outcome, entry) => {
    // Of what was executed, only the opening of the 2010 target is written down, so the audit gets
    // no such record for 2020 or 2030. Other outcomes are still recorded.
    const { action, tp } = entry.request as { action: string; tp?: number };
    if (outcome !== "executed" || (action === "open" && tp === 2010)) record(outcome, entry);
  };
  const setRules = terminal.fault("trade", { refuse: "busy", match: ({ action }) => action === "auto" });
  const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.02, sl: 1980, tps: [2010, 2020], be_trigger: 5 };
  await first.call("place_bracket_order", entry);
  // The first entry ends as a whole before a similar one is sent. The second core has to look for
  // both, and must not give one the orders of the other.
  for (const ticket of [...terminal.account.positions.keys()]) terminal.close(ticket);
  await first.call("place_bracket_order", { ...entry, tps: [2010, 2030] });
  setRules();
  await first.stop();
  const open = [...terminal.account.positions.keys()];
  expect(open).toHaveLength(2);
  // Parameters reach the terminal as text, hence the ticket as a string.
  const isLast = ({ action, ticket }: Params) => action === "auto" && ticket === `${open[1]}`;
  const setLast = terminal.fault("trade", { refuse: "busy", match: isLast });

  // `onBracketCut` never settles here, like a notice that nobody reads: the rules must not wait
  // for it.
  const second = await startCore({
    folder: first.folder,
    cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
    hooks: { settledMs: 100, lostMs: 50, onBracketCut: () => new Promise(() => {}), waitingOrdersMs: 50 },
  });
  const ruled = () => [...terminal.expert.autos.keys()];
  // One refused rule must not keep the other position of the entry from getting its own.
  await expect.poll(ruled, { timeout: 20_000 }).toEqual(open.slice(0, 1));
  // One note and not two: the entry that was closed has no position left that could lack a rule.
  await expect.poll(() => second.rt.audit.outgoing.lateRules(first.rt.active!)).toHaveLength(1);
  setLast();
  await expect.poll(ruled, { timeout: 20_000 }).toEqual(open);
  await expectOneLimit(second, terminal);
  await terminal.stop();
  await second.stop();
}, 30_000);

test("an entry stays one order for the limit on risk when the answer of its last target was lost", async () => {
  const core = await startCore({ limits: { max_risk_per_trade_usd: 50 } });
  const terminal = await core.terminal({ reconnectEvery: 20 });
  terminal.setPrice("XAUUSD", 2000);
  // Dropped after the terminal has carried it out: the position is there, but its answer isn't.
  // Asking for `dry` to be "0" spares the trial runs.
  terminal.fault("trade", { drop: "after", match: ({ dry, tp }) => dry === "0" && tp === "2020" });
  const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.02, sl: 1980, tps: [2010, 2020] };
  expect(await core.call("place_bracket_order", entry)).toMatchObject({ fate: "unknown" });
  // The drop broke the line, so the terminal must be back before the guard can ask it about its
  // positions.
  await expect.poll(() => core.rt.online().length).toBe(1);
  await expectOneLimit(core, terminal);
  await core.stop();
}, 30_000);

// The trigger lies at 2000 + 5 = 2005. At 2006 a rule would at once undo the stop that the user
// has set, so `setRules` leaves it out and 0 rules are there. At 2002 it is for a later rise, so 1
// is set and the stop stays at 1970.
test.each([
  ["is still there", 2006, 0],
  ["has turned", 2002, 1],
])(
  "a stop that its user has set since stays when a break-even comes late, while the price %s",
  async (_, price, ruled) => {
    const core = await startCore({ hooks: { settledMs: 100, lostMs: 50 } });
    // The terminal's clock is moved by hand, so the prices lie 2 seconds apart for it without any
    // waiting.
    let now = Date.now();
    const terminal = await core.terminal({ clock: () => now });
    const account = core.rt.online()[0];
    terminal.setPrice("XAUUSD", 2000, 0);
    const heal = terminal.fault("trade", { refuse: "busy", match: ({ action }) => action === "auto" });
    const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: 1980, tps: [2020], be_trigger: 5 };
    await core.call("place_bracket_order", entry);
    heal();
    // Both cases reach 2006 first, past the trigger, while no rule is there. Only then does the
    // second fall back to 2002.
    for (const next of [2006, price]) {
      now += 2000;
      terminal.setPrice("XAUUSD", next, 0);
    }
    const [position] = terminal.account.positions.values();
    // Changed in the terminal itself, past the core, as its user could do.
    position.sl = 1970;
    await account.broker.prime({});
    await asProgram(() => setLateRules(core.rt, account));
    // Another price after the rule, so that a stop moved by it would show in the next line.
    terminal.setPrice("XAUUSD", price, 0);
    expect([position.sl, terminal.expert.autos.size]).toEqual([1970, ruled]);
    await core.stop();
  },
);

// The target at 2004 closes its position before the trigger at 2005 is reached, so a rule there
// could do nothing. The one at 2020 leaves room for it, so only the second leg gets one.
test("a break-even that comes late is left out where the target comes before it would set in", async () => {
  const core = await startCore({ hooks: { settledMs: 100, lostMs: 50 } });
  const terminal = await core.terminal();
  const account = core.rt.online()[0];
  terminal.setPrice("XAUUSD", 2000);
  const heal = terminal.fault("trade", { refuse: "busy", match: ({ action }) => action === "auto" });
  const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.02, sl: 1980, tps: [2004, 2020], be_trigger: 5 };
  const { legs } = await core.call("place_bracket_order", entry);
  heal();
  await asProgram(() => setLateRules(core.rt, account));
  expect([...terminal.expert.autos.keys()]).toEqual([legs[1].result.order]);
  await core.stop();
});

// The last column lists the targets whose rules come late. Where it is empty, the refusals last
// until `heal`, and the user first reads that the rules of all positions are missing.
test.each([
  ["the last answer is lost", { match: { dry: 0, tp: 2030 }, drop: "after", times: 1 }, [2030]],
  ["the line keeps breaking", { match: { action: "auto" }, drop: "before", times: 5 }, [2010]],
  ["the terminal refuses the rules", { match: { action: "auto" }, refuse: "busy" }, []],
] as const)(
  "an entry for which %s gets its break-even later, and its user is told",
  async (_, fault, late) => {
    const core = await startCore({
      hooks: {
        settledMs: 100,
        lostMs: 50,
        waitingOrdersMs: 50,
      },
    });
    const terminal = await core.terminal({ reconnectEvery: 20 });
    terminal.setPrice("XAUUSD", 2000);
    const { match, ...how } = fault;
    // Compares as text, since the table holds numbers where the terminal gets strings.
    const isMeant = (params: object) =>
      Object.entries(match).every(([key, value]) => `${Reflect.get(params, key)}` === `${value}`);
    const heal = terminal.fault("trade", { ...how, match: isMeant });
    const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.03, sl: 1980, tps: [2010, 2020, 2030], be_trigger: 5 };
    await begin(callerNamed("mcp"), () => core.call("place_bracket_order", entry));
    const told = () => core.rt.events.recent({ kind: "warning" }).flatMap(({ data }) => data.why as Reason[]);
    const open = [...terminal.account.positions.values()];
    const code = late.length > 0 ? "break_even_late" : "break_even_missing";
    const tickets = open
      .filter(({ tp }) => late.length === 0 || late.some((one) => one === tp))
      .map(({ ticket }) => ticket);
    await expect.poll(told, { timeout: 20_000 }).toContainEqual(because(code, { tickets }));
    if (late.length === 0) {
      expect(terminal.expert.autos.size).toBe(0);
      // Nothing else is called after this: the core's own rounds must try again and tell that the
      // rules came late.
      heal();
      await expect.poll(told, { timeout: 20_000 }).toContainEqual(because("break_even_late", { tickets }));
    }
    expect([...terminal.expert.autos.keys()].sort()).toEqual(open.map(({ ticket }) => ticket));
    // Once nothing is noted as owed, no later round takes up this entry again.
    expect(core.rt.audit.outgoing.lateRules(core.rt.active!)).toEqual([]);
    await core.stop();
  },
  30_000,
);

// A pause holds for what an AI asked for, even though the program itself sets the late rules. The
// owner's entry gets its rules while the pause lasts.
test.each([
  ["while the entry is sent", undefined, true],
  ["while the terminal refuses the rules", undefined, false],
  ["while the terminal refuses the rules of the owner's entry", "owner", false],
] as const)(
  "when AIs are paused %s, what an AI had asked for is left out, and its user is told",
  async (_, by, early) => {
    const core = await startCore({
      hooks: {
        settledMs: 100,
        lostMs: 50,
        // Runs when an order is sent, by which time `terminal` below has its value. The early
        // pause thus falls into the middle of the entry, with one position open.
        onAiSends() {
          if (early && terminal.account.positions.size === 1) core.rt.setAiPause(true);
        },
      },
    });
    const terminal = await core.terminal();
    const account = core.rt.online()[0];
    terminal.setPrice("XAUUSD", 2000);
    // An early pause keeps the rules back by itself, so that case needs no fault and has nothing
    // to heal.
    const heal = early
      ? () => {}
      : terminal.fault("trade", { refuse: "busy", match: ({ action }) => action === "auto" });
    const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.02, sl: 1980, tps: [2010, 2020], be_trigger: 5 };
    await begin(by ? OWNER : callerNamed("mcp"), () => core.call("place_bracket_order", entry));
    heal();
    core.rt.setAiPause(true);
    const look = () => asProgram(() => setLateRules(core.rt, account));
    await look();
    // The end of the pause must not bring an AI's rule back: the first look has told its user and
    // dropped the note, so the second finds nothing to set.
    core.rt.setAiPause(false);
    await look();
    const tickets = [...terminal.account.positions.keys()];
    const code = by ? "break_even_late" : "break_even_paused";
    const told = core.rt.events.recent({ kind: "warning" }).flatMap(({ data }) => data.why as Reason[]);
    // Exactly one reason for both looks together: the second must not tell it again.
    expect(told.filter((reason) => reason.code.startsWith("break_even"))).toEqual([because(code, { tickets })]);
    expect([...terminal.expert.autos.keys()]).toEqual(by ? tickets : []);
    await core.stop();
  },
);
