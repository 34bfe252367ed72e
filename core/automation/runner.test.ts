/*
 * Runs looks of the automation runner against a simulated MT5 terminal and checks what became of
 * conditional orders: their stored row, the notes shown, the events and audit entries written, and
 * what the terminal really sent. `start` sets up program and terminal, `add` stores an order that
 * the program watches itself, `arm` also leaves it to the expert, and `pass` makes one look at a
 * chosen moment. The tests move price, broker link, login or limits between looks, so the order of
 * these steps is what they test. Time is moved mostly through the argument of `pass`, while the
 * terminal's prices stand still until a test sets them. `core`, `terminal` and `notes` are shared
 * and replaced by `start`, so after a restart they stand for the new program.
 */
import { once } from "node:events";
import { afterEach, describe, expect, test, vi } from "vitest";
import { notedOrder } from "../../shared/event-names.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import type { SimulatedTerminal, TerminalOptions } from "../../sim/terminal/terminal.ts";
import { type CoreOptions, startCore } from "../../test/core-runtime.ts";
import { armedAccounts } from "../accounts/armed.ts";
import { recordEquity } from "../accounts/recording.ts";
import { apart, begin, theCall } from "../call/call.ts";
import { timeText } from "../report/page/format.ts";
import { lookForLost } from "../risk/found-again.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { PAPER_RULES } from "../risk/paper-account.ts";
import type { AppRequest } from "../runtime.ts";
import { closeDb, openDb } from "../store/db.ts";
import { keepWanted } from "./blocked.ts";
import { afterDeal, tellRemovedConditionals } from "./ea-conditions.ts";
import { eaParams } from "./ea-handover.ts";
import { eaCondsDirty } from "./ea-state.ts";
import { settleLostAnswers } from "./lost-answers.ts";
import type { ConditionalOrder, RemovedConditionals } from "./records.ts";
import { runAutomations } from "./runner.ts";
import "../../test/owners-call.ts";

/**
 * Server name, colon and login make up an account's key. `logIn` builds the same form from another
 * login, which is how tests wait for the terminal to turn up elsewhere.
 */
const ACCOUNT = "Zuvara-Demo:50012345";
const DAY_MS = 86_400_000;
/**
 * What an order looks like whose moment went by unseen. The fate is "refused" and not "unknown",
 * since it is certain that nothing was sent. It is matched with `toMatchObject`, so further fields
 * of the row don't matter.
 */
const PASSED = { status: "failed", data: { fate: "refused", why: [{ code: "conditional_passed" }] } };

let core: Awaited<ReturnType<typeof startCore>>;
let terminal: SimulatedTerminal;
/**
 * Collects what `showNote` hands to the app hook. `start` empties it, so after a restart a count
 * of notes covers the new program alone, and a note from before can't be mistaken for one of its
 * own.
 */
let notes: AppRequest[];
// Stops whichever program was assigned last. A test that starts a second one must therefore stop
// the first itself before it overwrites `core`.
afterEach(() => core.stop());

/**
 * `ea` is the expert's version, and it decides who watches: in these tests the program watches
 * under "1.23", while "1.27" can keep orders itself and send them without the program. Options for
 * the terminal are spread in last, so a test can replace the frozen clock by a running one.
 */
async function start(ea: string, options: CoreOptions & { terminal?: Partial<TerminalOptions> } = {}) {
  notes = [];
  // Like the program's, it fails outside of any call.
  const app = async (request: AppRequest) => theCall() && void notes.push(request);
  // The hooks of a test come after `app`, so it can add its own, such as slip mode's rules or a
  // limit on accounts, and still have its notes collected here.
  core = await startCore({ ...options, hooks: { app, ...options.hooks } });
  // The market stands still between the tests' own steps.
  const now = Date.now();
  terminal = await core.terminal({ ea, clock: () => now, quoteEvery: 0, ...options.terminal });
  // The price that the levels below are chosen around: 2000 or less is met at once by
  // "price_above", 2010 waits until a test moves the price.
  terminal.setPrice("XAUUSD", 2000);
  await told();
}

/** Two positions side by side tell what an older expert doesn't. */
async function showHedging(): Promise<void> {
  const both = (["BUY", "SELL"] as const).map((side) => terminal.open({ symbol: "EURUSD", side, volume: 0.01 }));
  // The read has to fall between opening and closing: it is then that the program sees a BUY and a
  // SELL of one symbol side by side, which a netting account can't have. EURUSD keeps the pair
  // apart from the gold orders under test.
  await core.rt.resolve(ACCOUNT).broker.getPositions();
  for (const { ticket } of both) terminal.close(ticket);
}

/** The terminal has told whether it has its broker. */
const told = () => vi.waitUntil(() => core.rt.bridge.brokerUp(ACCOUNT) !== null);

/**
 * One look at what is due. `now` may lie ahead of the real clock, which lets a test skip minutes
 * without waiting. Code that reads `Date.now()` itself, as `isOld` does for the wording of a note,
 * doesn't follow this argument.
 */
const pass = (now = Date.now()) => runAutomations(core.rt, now);
/**
 * Reads the row anew, as an earlier copy wouldn't show what a look has changed. Checking `kind`
 * narrows the union, so `data` is known to be a conditional order's.
 */
const row = (id: number) => {
  const found = core.rt.automations.get(id);
  return found?.kind === "conditional" ? found : undefined;
};

/**
 * Stores an order that the program watches itself, without the tool that users and AIs call, so
 * the checks made at setting play no part. `due` counts from now, and a negative one gives an
 * order whose time is already up. `more` is spread last and may replace the order or the
 * condition.
 */
function add(
  condition: ConditionalOrder["condition"],
  more: Partial<ConditionalOrder> = {},
  by = "user",
  due = DAY_MS,
) {
  // It has no stop, which matters after a pause: `passedUnseen` then measures the risk from the
  // level to itself, so a quarter of it is 0 and a price even slightly beyond the level counts as
  // left behind. Tests that want some room give the order an `sl`.
  const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, comment: "zuv-cond" } as const;
  const data = { symbol: "XAUUSD", condition, order, after_bar: 0, ...more };
  return core.rt.automations.add("conditional", ACCOUNT, data, by, Date.now() + due).id;
}

/** Leaves the order to the expert, as its caller does. */
async function arm(level: number, more: Partial<ConditionalOrder> = {}, by?: string): Promise<number> {
  // The row says `runner: "ea"` before the expert has been asked, as it would while the handover
  // is under way. A `condition` in `more` replaces the one made from `level`.
  const id = add({ type: "price_above", level }, { runner: "ea", ...more }, by);
  const { data, due_at, created_by } = row(id)!;
  await core.rt.withAccount(ACCOUNT, async () => {
    const ea_params = eaParams(id, data, due_at, created_by, core.rt.resolve().guard.condRequest(data.order));
    await core.rt.resolve().broker.condAdd(ea_params);
    // Written only after the expert has taken the order. A row with a runner but without
    // `ea_params` is thus one whose handover was never completed, and a test further down relies
    // on such a row being told as not set.
    core.rt.automations.patch(id, { data: { ...data, ea_params } });
  });
  // Tells the runner that the expert's list has to be read again. Tests call it too after they
  // have changed that list, or let the expert act, without the program hearing of it.
  eaCondsDirty(ACCOUNT);
  return id;
}

/** The terminal logs in to another account; its expert stays. */
async function logIn(login: number): Promise<void> {
  // The login is changed before the line is dropped, so the terminal comes back under the new one.
  // The expert object remains the same, and with it the orders that it keeps: they travel along to
  // the other account.
  Object.assign(terminal.options, { login });
  terminal.drop();
  await vi.waitUntil(() => core.rt.bridge.isConnected(`Zuvara-Demo:${login}`));
}

/** These data files take nothing more until what it answers is called. */
function fill(...files: string[]): () => void {
  const handles = files.map(openDb);
  // SQLite's `query_only` belongs to a connection and not to the file. This stops the program's
  // writes only as far as `openDb` hands out the connection that the program uses, and reading
  // goes on as before, as on a full disk.
  for (const handle of handles) handle.pragma("query_only = ON");
  return () => {
    for (const handle of handles) {
      // Switched off before the handle is given back, or a connection that is shared would refuse
      // writes for the rest of the test.
      handle.pragma("query_only = OFF");
      closeDb(handle);
    }
  };
}

/** Ends the program, and starts it anew half a day later. */
async function startAgainLater(ea: string): Promise<void> {
  // The stored times are moved back instead of the clock forward. An order set a moment ago with a
  // day to run then looks 12 hours old with 12 hours left, and the accounts' last snapshot is as
  // old. The looks kept in memory are gone with the first program, so the new one has to go by
  // these stored times.
  await core.stop();
  const store = openDb(`${core.folder}/data/store.sqlite`);
  // `at` is put into the SQL as it stands: a column's name, or the quoted literal 'now'. The
  // format gives milliseconds and a Z like `toISOString`, so the moved times can be read the same
  // way as those the program writes.
  const earlier = (at: string) => `strftime('%Y-%m-%dT%H:%M:%fZ', ${at}, '-12 hours')`;
  store.exec(`UPDATE automations SET created_at = ${earlier("created_at")}, due_at = ${earlier("due_at")}`);
  store.exec(`UPDATE accounts SET snapshot = json_set(snapshot, '$.at', ${earlier("'now'")})`);
  closeDb(store);
  await apart(() => start(ea, { folder: core.folder }));
}

describe("orders that this program watches", () => {
  test("that were being sent when the program ended are told as unknown, and never sent again", async () => {
    await start("1.23");
    const id = add({ type: "price_above", level: 2000 });
    // This is the state in which a row is left when the program ends in the middle of sending.
    // Nobody can tell from it whether the order went out, so the next program mustn't try again,
    // although the price of 2000 still meets the level.
    core.rt.automations.claim(id, "pending", "triggered");
    await core.stop();
    await apart(() => start("1.23", { folder: core.folder }));
    await pass();
    expect(row(id)).toMatchObject({ status: "failed", data: { fate: "unknown" } });
    // The title has no "gagal": `endUnsent` leaves that word out for an unknown fate, since the
    // order may exist.
    expect(notes).toMatchObject([
      { title: `Order bersyarat #${id}`, body: expect.stringContaining("MUNGKIN sudah terkirim") },
    ]);
    expect(terminal.sent).toBe(0);
  });

  test("go out once when their condition is met, through the guard", async () => {
    await start("1.23");
    const above = add({ type: "price_above", level: 2000 });
    const below = add({ type: "price_below", level: 1999 });
    // Two looks overlap here and a third follows. The order must be claimed by one of them, or the
    // same condition would send it twice. Only the first level is met: 2000 is at least 2000, but
    // not at most 1999.
    await Promise.all([pass(), pass()]);
    await pass();
    expect(terminal.sent).toBe(1);
    expect(row(above)).toMatchObject({ status: "sent", data: { result: { order: expect.any(Number) } } });
    expect(row(below)?.status).toBe("pending");
    expect(core.rt.audit.recent(1)).toMatchObject([{ outcome: "executed", source: null, account: ACCOUNT }]);
    // `noteSent` puts this together from the order, its condition, the price that met it in
    // brackets and the outcome. There is no time in it, since an order that this program has just
    // sent is no old news.
    const body = "BUY 0,01 XAUUSD bila harga di atas 2000 (2000). Terkirim.";
    const title = `Order bersyarat #${above}`;
    expect(notes).toEqual([{ op: "notify", title, body, about: ACCOUNT, by: "app", quiet: true }]);
  });

  test("go out in the order in which they were set, where the limits have no room for all", async () => {
    await start("1.23", { limits: { max_assistant_entries: 1 } });
    // Both levels are met at 2000, but there is room for a single entry. If the orders were
    // checked side by side, the second would overtake the first, whose check is slowed down next.
    const ids = [2000, 1999].map((level) => add({ type: "price_above", level }));
    // The first one's check takes longer.
    terminal.fault("trade", { delay: 50, times: 1 });
    await pass();
    expect(ids.map((id) => row(id)?.status)).toEqual(["sent", "failed"]);
  });

  test("of an AI also go against what is open, and add to what has just gone out", async () => {
    await start("1.23");
    await showHedging();
    const order = { symbol: "XAUUSD", side: "SELL", type: "market", volume: 0.01, comment: "zuv-cond" } as const;
    const ids = [
      add({ type: "price_above", level: 2000 }, {}, "mcp"),
      add({ type: "price_above", level: 2001 }, {}, "mcp"),
    ];
    const against = add({ type: "price_above", level: 2002 }, { order }, "mcp");
    // Each price meets one level more. The BUY at 2001 adds to the one from 2000, and the SELL at
    // 2002 goes against both; the hedging seen before lets it open beside them.
    for (const price of [2000, 2001, 2002]) {
      terminal.setPrice("XAUUSD", price);
      await pass();
    }
    // Takes the error if there is one and the status otherwise, so a refused order shows its
    // reason when the comparison fails.
    expect([...ids, against].map((id) => row(id)?.data.error ?? row(id)?.status)).toEqual(["sent", "sent", "sent"]);
  });

  test("under an expert that doesn't tell a netting account warn of what they could take from a later position", async () => {
    await start("1.25", { terminal: { netting: true } });
    // On a netting account MT5 keeps one position per symbol, so an order sent later adds to it or
    // takes from it. Expert 1.25 doesn't say which kind of account it has, so the answer carries a
    // warning, and that is what is checked here.
    const set = { symbol: "XAUUSD", condition: "price_above", level: 2010, side: "BUY", volume: 0.01, sl: 1990 };
    expect((await core.call("set_conditional_order", set)).why).toMatchObject([{ code: "conditional_may_net" }]);
  });

  // Level 2010 and stop 2000 leave 10 at risk, and `MOST_OF_RISK` allows a quarter of it. After
  // one minute a price of 2012 is 2 beyond the level, within 2.5, so the order still goes out;
  // 2015 is 5 beyond and doesn't. After 20 minutes even 2012 counts as passed, since that is
  // longer than `LONG_UNWATCHED_MS`.
  test.each([
    ["1 minute, near its level", 1, 2012, { status: "sent" }],
    ["1 minute, and left behind", 1, 2015, PASSED],
    ["20 minutes", 20, 2012, PASSED],
  ])("whose level was passed during a pause of %s", async (_, minutes, price, outcome) => {
    await start("1.23");
    const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl: 2000, comment: "" } as const;
    const id = add({ type: "price_above", level: 2010 }, { order });
    await pass();
    terminal.setPrice("XAUUSD", price);
    await pass(Date.now() + minutes * 60_000);
    // The second look comes right after the one that has decided. It must neither send the order
    // again nor tell of it again, hence the single note below.
    await pass(Date.now() + minutes * 60_000);
    expect(row(id)).toMatchObject(outcome);
    expect(terminal.sent).toBe(outcome.status === "sent" ? 1 : 0);
    expect(notes).toHaveLength(1);
  });

  test.each([
    ["1.23", 2030, PASSED],
    ["1.27", 2030, PASSED],
    ["1.27", 2012, { status: "sent" }],
  ])("whose level was passed while MT5 (expert %s) had no broker, at %s now", async (ea, price, outcome) => {
    await start(ea);
    const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl: 2000, comment: "" } as const;
    const id = add({ type: "price_above", level: 2010 }, { order });
    const began = Date.now();
    const passAt = (second: number) => pass(began + 1000 * second);
    await passAt(0);
    terminal.brokerUp(false);
    await vi.waitUntil(() => core.rt.bridge.brokerUp(ACCOUNT) !== true);
    // While the broker is away, `isCutOff` holds at each of these looks, so `lookedAt` notes none
    // of them. The stretch that nobody watched keeps growing from the moment the order was set.
    for (let second = 1; second <= 70; second++) await passAt(second);
    terminal.brokerUp(true);
    await vi.waitUntil(() => core.rt.bridge.brokerUp(ACCOUNT) !== false);
    // The terminal has its broker again, and shows the old price until the next tick.
    await passAt(71);
    // These two looks still see 2000, the price of before. At 71 and 72 seconds the broker was
    // last missed 1 and 2 seconds ago, less than `FIRST_TICKS_MS`, so they don't count as looks.
    // If they did, second 73 would come one second after a look, `passedUnseen` would find no
    // pause, and the order would go out at 2030.
    await passAt(72);
    expect(row(id)?.status).toBe("pending");
    terminal.setPrice("XAUUSD", price);
    // Now about 73 seconds count as unwatched, more than 10 seconds and less than 15 minutes, so
    // the distance decides: 2030 is 20 beyond the level and too far, 2012 is 2 beyond and within
    // the 2.5 allowed.
    await passAt(73);
    await passAt(74);
    expect(row(id)).toMatchObject(outcome);
    expect(terminal.sent).toBe(outcome.status === "sent" ? 1 : 0);
  });

  test.each([
    ["knows", true],
    ["hasn't noticed", false],
  ])(
    "whose level was passed in a sleep, whose loss of the broker MT5 %s, are not sent seconds later",
    async (_, isTold) => {
      await start("1.23");
      const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl: 2000, comment: "" } as const;
      const id = add({ type: "price_above", level: 2010 }, { order });
      const began = Date.now();
      const passAt = (second: number) => pass(began + 1000 * second);
      // Looks begin to count once 10 seconds have gone by since the terminal was first seen with
      // its broker, so from second 10 on. They come each second, because a gap of more than 10
      // would start that wait anew.
      for (let second = 0; second <= 20; second++) await passAt(second);
      if (isTold) {
        terminal.brokerUp(false);
        terminal.drop();
        await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
        await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
      }
      // An hour has gone by. Where MT5 hasn't noticed the loss, the gap since second 20 sets
      // `back` to second 3600, so these five looks at the old price don't count; where it has, the
      // broker is still missing. At second 3605 the last look that counts is therefore an hour
      // old, and 2030 is told as passed instead of being sent.
      for (let second = 3600; second < 3605; second++) await passAt(second);
      terminal.setPrice("XAUUSD", 2030);
      terminal.brokerUp(true);
      await vi.waitUntil(() => core.rt.bridge.brokerUp(ACCOUNT));
      await passAt(3605);
      expect(row(id)).toMatchObject(PASSED);
      expect(terminal.sent).toBe(0);
      // Nobody can tell the first new price from the last old one.
      expect(notes.at(-1)).toMatchObject({ body: expect.stringContaining("atau beberapa detik sesudahnya") });
    },
  );

  test.each([
    ["the disk", "near its level", 2012, { status: "sent" }],
    ["the disk", "left behind", 2015, PASSED],
    ["the audit log", "left behind", 2015, PASSED],
  ])("whose level is reached while %s is full are told so once, and then %s", async (what, _, price, outcome) => {
    await start("1.23");
    const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl: 2000, comment: "" } as const;
    const id = add({ type: "price_above", level: 2010 }, { order });
    await pass();
    const { storeDb, auditDb } = core.rt.cfg;
    const makeRoom = fill(...(what === "the disk" ? [storeDb, auditDb] : [auditDb]));
    terminal.setPrice("XAUUSD", 2010);
    const began = Date.now();
    // The condition holds at each of these looks, but nothing can leave without a written log.
    // `heldBack` answers true for the first one alone, as the next tries come well within the 30
    // minutes after which it is news again. So there is one note, and the row stays pending with
    // its reason.
    for (const second of [1, 2, 3]) await pass(began + 1000 * second);
    const why = [{ code: "log_unwritten" }];
    expect((await core.call("list_automations")).conditional_orders).toMatchObject([{ status: "pending", why }]);
    expect(notes).toMatchObject([{ body: expect.stringContaining("Log audit tidak bisa ditulis") }]);
    terminal.setPrice("XAUUSD", price);
    makeRoom();
    // Being held back counts as no look, so about a minute is unwatched by now. The price is
    // judged as after a pause: 2012 is within the 2.5 that level 2010 and stop 2000 allow, 2015
    // isn't. Either end adds the second note.
    await pass(began + 60_000);
    expect(row(id)).toMatchObject(outcome);
    expect(terminal.sent).toBe(outcome.status === "sent" ? 1 : 0);
    expect(notes).toHaveLength(2);
  });

  test.each([
    ["sent", "1.23", 2030],
    ["sent", "1.23", 2000],
    ["given to the expert", "1.27", 2030],
    ["given to the expert", "1.27", 2000],
  ])(
    "whose level was passed while this program was closed aren't %s by EA %s with the price at %s now",
    async (_, ea, price) => {
      await start(ea);
      const id = add({ type: "price_above", level: 2010 });
      const { data, due_at } = row(id)!;
      const ea_params = eaParams(id, data, due_at, "user", core.rt.resolve().guard.condRequest(data.order));
      // The row has `ea_params` but no `runner`: the expert was given it at some time, and this
      // program watches it now. After the restart it must neither be sent from here nor go back to
      // the expert.
      core.rt.automations.patch(id, { data: { ...data, ea_params } });
      // The market of the last hours was above 2010.
      await startAgainLater(ea);
      terminal.setPrice("XAUUSD", price);
      // As after a deal that was made meanwhile.
      await recordEquity(core.rt, ACCOUNT);
      await pass();
      // The steps are 8 seconds on purpose. `isCaughtUp` needs 10 seconds since the terminal was
      // back, and a gap of more than 10 between looks would begin that wait again. 0, 8 and 16
      // satisfy both, while a single jump to 16 would not.
      for (const second of [8, 16]) await pass(Date.now() + 1000 * second);
      // Both prices end the same way by different routes. At 2030 the condition holds, but it went
      // unwatched for more than 15 minutes. At 2000 it no longer holds, and `cameTrue` finds in
      // the candles that the price has been at 2010 meanwhile.
      expect(row(id)).toMatchObject(PASSED);
      expect([terminal.sent, terminal.expert.conditions.size]).toEqual([0, 0]);
    },
  );

  test("are told as passed where their time was up as well while this program was closed, and only then", async () => {
    await start("1.23");
    const hour = 3_600_000;
    const [closed] = await core.rt.withAccount(ACCOUNT, () => core.rt.resolve().broker.getCandles("XAUUSD", "H1", 6));
    // With six hours to run and a restart that moves everything back by twelve, these orders ran
    // out six hours before the new program began. `passedUnseen` then looks at candles up to
    // `due_at` alone, whatever the price does now.
    const add6h = (condition: ConditionalOrder["condition"]) => add(condition, {}, "user", 6 * hour);
    const ids = [
      add6h({ type: "price_above", level: 2010 }),
      add6h({ type: "close_above", level: closed.close - 1000 }),
      add6h({ type: "price_above", level: 9000 }),
      add6h({ type: "close_above", level: 9000 }),
    ];
    await startAgainLater("1.23");
    await pass();
    // At first they are told apart by their time only, since the terminal hasn't had time to load
    // the candles it has missed. Once it has, the two whose condition came true before their end
    // are changed to failed. The two at 9000 stay expired and bring no note.
    expect(ids.map((id) => row(id)?.status)).toEqual(ids.map(() => "expired"));
    for (const second of [8, 16]) await pass(Date.now() + 1000 * second);
    expect(ids.map((id) => row(id)?.status)).toEqual(["failed", "failed", "expired", "expired"]);
    expect(row(ids[0])).toMatchObject(PASSED);
    expect(notes.map(({ title }) => title).sort()).toEqual([1, 2].map((id) => `Order bersyarat #${id} gagal`));
  });

  test("go back to the expert only by the prices of a terminal that has its broker", async () => {
    await start("1.27");
    const id = await arm(2010);
    const allowed = core.rt.riskFile().default;
    // The limits no longer allow gold, so the program takes the order out of the expert and
    // watches it itself. Once they allow it again it could go back, but for the missing broker.
    core.rt.saveDefaultLimits({ ...allowed, allowed_symbols: ["EURUSD"] });
    await pass();
    terminal.brokerUp(false);
    await vi.waitUntil(() => core.rt.bridge.brokerUp(ACCOUNT) !== true);
    core.rt.saveDefaultLimits(allowed);
    const began = Date.now();
    const passAt = (second: number) => pass(began + 1000 * second);
    // The order is allowed again, but the terminal shows old prices, which can't tell whether 2010
    // was passed. Handing it over now would let the expert send it on the first new tick, which
    // here is 2030.
    for (const second of [1, 20, 40, 60]) await passAt(second);
    expect(terminal.expert.conditions.size).toBe(0);
    terminal.brokerUp(true);
    await vi.waitUntil(() => core.rt.bridge.brokerUp(ACCOUNT) !== false);
    await passAt(61);
    terminal.setPrice("XAUUSD", 2030);
    await passAt(62);
    expect(row(id)).toMatchObject(PASSED);
    expect(terminal.sent).toBe(0);
  });

  test("are not sent for a close beyond their level that nobody saw, once the price is back", async () => {
    await start("1.23");
    const [closed] = await core.rt.withAccount(ACCOUNT, () => core.rt.resolve().broker.getCandles("XAUUSD", "H1", 2));
    const level = closed.close - 1;
    // `after_bar` is one candle before the last closed one, so that candle counts, and it closed 1
    // above the level. The condition holds from the start, but the next look comes only a minute
    // later.
    const id = add({ type: "close_above", level, timeframe: "H1" }, { after_bar: closed.time - 3600 });
    terminal.setPrice("XAUUSD", level - 1);
    await pass(Date.now() + 60_000);
    // For a market order `passedUnseen` compares the price with the level and not with the close.
    // The price is 1 below it, so `beyond` is -1: the market has turned back, and the order would
    // be another trade than the one planned.
    expect(row(id)).toMatchObject(PASSED);
    expect(terminal.sent).toBe(0);
  });

  test("are not sent again out of a backup from before they were", async () => {
    await start("1.23");
    const id = add({ type: "price_above", level: 2010 });
    const { data } = row(id)!;
    terminal.setPrice("XAUUSD", 2010);
    await pass();
    // Puts the row back as it was stored before it was sent, which is what a backup of the data
    // folder would hold. The position from the first sending is still open at the broker.
    core.rt.automations.patch(id, { status: "pending", data });
    // After more than 60 seconds without a noted look, `mayBeSentElsewhere` holds, so the runner
    // searches for an order like this one before it sends. It finds the one that is open and ends
    // the row as unknown, with a second note and no second order.
    await pass(Date.now() + 61_000);
    expect(row(id)).toMatchObject({
      status: "failed",
      data: { fate: "unknown", why: [{ code: "conditional_twice" }] },
    });
    expect([terminal.sent, notes.length]).toEqual([1, 2]);
  });

  test("are not sent again right after the start from such a backup", async () => {
    await start("1.23");
    const id = add({ type: "price_above", level: 2010 });
    await core.stop();
    await apart(() => start("1.23", { folder: core.folder }));
    // A position like the order, as another program with a copy of the data would have made it. No
    // minute has to pass here: the order was set before this program started and has no look
    // noted, which is enough for `mayBeSentElsewhere`.
    terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, comment: "zuv-cond" });
    terminal.setPrice("XAUUSD", 2010);
    await pass();
    expect(row(id)).toMatchObject({ data: { fate: "unknown", why: [{ code: "conditional_twice" }] } });
    expect(terminal.sent).toBe(0);
  });

  // The price of 2000 meets neither level, so what decides is whom the open positions belong to.
  // One with stop 1980 or 1985 is put down to the order whose answer was lost. A second one is
  // more than that order can account for, and one with stop 1990 fits the waiting order itself,
  // which then can't be sent any more.
  test.each([
    ["wait on beside another one's, whose answer was lost with the program", [{ sl: 1980 }], "pending"],
    ["wait on, whoever has moved its stop since", [{ sl: 1985 }], "pending"],
    ["end where two have come for that one", [{ sl: 1980 }, { sl: 1980 }], "failed"],
    ["end where it has their own stop", [{ sl: 1990 }], "failed"],
  ])("%s", async (_, opened, status) => {
    await start("1.23");
    const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, comment: "zuv-cond" } as const;
    const id = add({ type: "price_above", level: 2010 }, { order: { ...order, sl: 1990 } });
    const left_after = core.rt.bridge.brokerTime(ACCOUNT)!;
    const lost = add({ type: "price_below", level: 1995 }, { order: { ...order, sl: 1980 }, left_after });
    // Claimed as triggered with its `left_after` noted: it had left for the broker when the
    // program ended, and no answer was written down.
    core.rt.automations.claim(lost, "pending", "triggered");
    await core.stop();
    await apart(() => start("1.23", { folder: core.folder }));
    for (const levels of opened) terminal.open({ ...order, ...levels });
    await pass();
    expect(row(id)?.status).toBe(status);
  });

  test.each([
    ["the stop of the first", [1980, 1985], 1980, ["sent", "failed"]],
    ["the stop of the second", [1980, 1985], 1985, ["failed", "sent"]],
    ["the stop of both", [1980, 1980], 1980, ["sent", "failed"]],
  ])("of which one alone has come are told apart, where it has %s", async (_, stops, sl, statuses) => {
    await start("1.23");
    const { guard } = core.rt.accounts.get(ACCOUNT)!;
    Object.assign(guard.opts, { lostMs: 1 });
    const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, comment: "zuv-cond" } as const;
    const now = core.rt.bridge.brokerTime(ACCOUNT)!;
    const ids = stops.map((stop, i) => {
      // The two left a second apart, which matters in the last row of the table: where both have
      // the same stop, the position goes to the one that left first. Where the stops differ, the
      // stop decides, even in favour of the later one.
      const id = add({ type: "price_below", level: 1995 }, { order: { ...order, sl: stop }, left_after: now - 2 + i });
      core.rt.automations.claim(id, "pending", "failed");
      return id;
    });
    terminal.open({ ...order, sl, own: true });
    await settleLostAnswers(core.rt, ACCOUNT);
    expect(ids.map((id) => row(id)?.status)).toEqual(statuses);
  });

  test("wait for a candle that closes beyond the level after they were set", async () => {
    await start("1.23");
    const [closed] = await core.rt.withAccount(ACCOUNT, () => core.rt.resolve().broker.getCandles("XAUUSD", "H1", 2));
    const close = (level: number, after_bar: number) =>
      add({ type: "close_above", level, timeframe: "H1" }, { after_bar });
    // The first closed above its level, but in the candle that `after_bar` names, and only later
    // ones count. The second has its level exactly at the close, and `close_above` wants more than
    // that. The third may use the last closed candle, which is 1 above its level.
    const ids = [
      close(closed.close - 1, closed.time),
      close(closed.close, 0),
      close(closed.close - 1, closed.time - 3600),
    ];
    await pass();
    expect(ids.map((id) => row(id)?.status)).toEqual(["pending", "pending", "sent"]);
  });

  test.each([
    ["the pause, also for the user's own", "user", {}, /trading by AI is paused/],
    [
      "slip mode, for the terminal's AI",
      "terminal",
      { rules: () => ({ ...PAPER_RULES, terminalSends: false }) },
      /prepare orders only \(slip mode\)/,
    ],
  ])("are refused by %s", async (_, by, hooks, reason) => {
    await start("1.23", { hooks });
    if (by === "user") core.rt.setAiPause(true, "user");
    const id = add({ type: "price_above", level: 1 }, {}, by);
    await pass();
    // A second look right after the refusal must add nothing: one note with "gagal" in its title
    // and no order sent. Level 1 is met at any price here, so the refusal alone keeps the order
    // back.
    await pass();
    expect(row(id)).toMatchObject({ status: "failed", data: { error: expect.stringMatching(reason) } });
    expect([terminal.sent, notes.map(({ title }) => title)]).toEqual([0, [`Order bersyarat #${id} gagal`]]);
  });

  // Three faults that sound alike. After the break the order exists and is found by searching, so
  // it is sent. Retcode 10012 leaves it open whether the broker took it, until the search finds
  // nothing. The last merely has the word "timeout" in the expert's own text and is a plain
  // refusal.
  test.each([
    ["a line that breaks", { drop: "after" }, "sent", ""],
    [
      "a broker that never took them",
      { refuse: "order rejected by the broker: retcode 10012 Timeout" },
      "failed",
      " gagal",
    ],
    ["a refusal", { refuse: "socket timeout in the EA's own words" }, "failed", " gagal"],
  ] as const)("that meet %s end as what became of them", async (_, fault, status, title) => {
    await start("1.23", { terminal: { reconnectEvery: 20 } });
    // The search for the order lasts five such pauses; the terminal must be back by then, on a busy computer too.
    Object.assign(core.rt.accounts.get(ACCOUNT)!.guard.opts, { lostMs: 400 });
    const id = add({ type: "price_above", level: 1 });
    // Orders are first checked with `dry` "1" and then sent with "0". The fault waits for the real
    // sending, as a break during the check would mean that nothing can have left.
    terminal.fault("trade", { ...fault, match: ({ dry }) => dry === "0" });
    await pass();
    expect([row(id)?.status, notes.map((note) => note.title)]).toEqual([status, [`Order bersyarat #${id}${title}`]]);
  });

  test("whose answer was lost with the broker are unknown, until that is back", async () => {
    // The search for the order must be over before the terminal is back, on a busy computer too.
    await start("1.23", { terminal: { reconnectEvery: 700 } });
    Object.assign(core.rt.accounts.get(ACCOUNT)!.guard.opts, { lostMs: 1 });
    const id = add({ type: "price_above", level: 1 });
    // Runs as the trade is answered: the order is filled, then the line breaks and the broker is
    // gone as well. The search finds nobody to ask, so the row must say unknown and not refused.
    const bend = () => terminal.brokerUp(false);
    terminal.fault("trade", { drop: "after", bend, match: ({ dry }) => dry === "0" });
    await pass();
    expect(row(id)).toMatchObject({ status: "failed", data: { fate: "unknown" } });
    await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
    terminal.brokerUp(true);
    // With the broker back the position is found. The row turns into sent with its ticket, the
    // earlier error goes, and a second note corrects the first, which had said that the order may
    // have gone out.
    await settleLostAnswers(core.rt, ACCOUNT);
    const [order] = terminal.account.positions.keys();
    expect(row(id)).toMatchObject({ status: "sent", data: { result: { order } } });
    expect(row(id)?.data).not.toHaveProperty("error");
    expect(notes).toMatchObject([
      { body: expect.stringContaining("MUNGKIN") },
      { body: expect.stringContaining("Terkirim") },
    ]);
  });

  test.each(["snapshot", "trade"])("wait for their condition again when the line breaks at %s", async (command) => {
    await start("1.23", { terminal: { reconnectEvery: 20 } });
    const id = add({ type: "price_above", level: 1 });
    // The line breaks before the command arrives, either at the snapshot or at the dry check.
    // Commands without a `dry` parameter count as "1", so the snapshot matches too. Nothing can
    // have been sent in either case, so the order goes back to waiting without a note.
    terminal.fault(command, { drop: "before", times: 1, match: ({ dry = "1" }) => dry === "1" });
    await pass();
    expect([row(id)?.status, notes]).toEqual(["pending", []]);
    await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
    await pass();
    expect([row(id)?.status, terminal.sent]).toEqual(["sent", 1]);
  });

  test("whose condition came true in simulation are not sent by a LIVE that begins meanwhile", async () => {
    await start("1.23");
    core.rt.setDryRun(true);
    const id = add({ type: "price_above", level: 1 });
    const checked = terminal.next("trade");
    terminal.fault("trade", { delay: 50 });
    const running = pass();
    // The switch to LIVE has to fall between the check and the sending, so the test waits until
    // the check has reached the terminal, which then takes 50 ms to answer. An order whose
    // condition came true in simulation must not become real because the mode changed on its way.
    await checked;
    core.rt.setDryRun(false);
    await running;
    expect([row(id)?.data.why, terminal.sent]).toEqual([[{ code: "simulation_ended", facts: {} }], 0]);
  });

  test("are not sent when cancelled while the price is read, or after their time", async () => {
    await start("1.23");
    const late = add({ type: "price_above", level: 1 }, {}, "user", -1);
    const cancelled = add({ type: "price_above", level: 1 });
    const asked = terminal.next("symbol_info");
    terminal.fault("symbol_info", { delay: 20 });
    const running = pass();
    await asked;
    // The claim succeeds, so the running look hasn't taken the row yet while it reads the price.
    // Its own claim must then fail, or an order would go out that its user has just cancelled. The
    // other one was due a millisecond before it was set and ends as expired.
    expect(core.rt.automations.claim(cancelled, "pending", "cancelled")).toBe(true);
    await running;
    expect([row(late)?.status, row(cancelled)?.status, terminal.sent]).toEqual(["expired", "cancelled", 0]);
  });
});

test.each(["1.23", "1.27"])("orders that end unsent are told as such to whoever waits, under expert %s", async (ea) => {
  await start(ea);
  core.rt.setDryRun(true);
  const isKept = ea === "1.27";
  const met = isKept ? await arm(2010) : add({ type: "price_above", level: 2010 });
  const late = isKept ? await arm(2020) : add({ type: "price_above", level: 2020 }, {}, "user", -1);
  await pass();
  // Under 1.27 it is the expert that watches the time, so its entry is marked as run out there.
  // Under 1.23 the same is reached with a `due` in the past, and the runner ends the row itself.
  if (isKept) terminal.expert.conditions.get(late)!.status = "expired";
  terminal.setPrice("XAUUSD", 2010);
  await core.call("list_auto_stops");
  eaCondsDirty(ACCOUNT);
  await pass();
  const told = core.rt.events.recent({ kind: "refused", account: ACCOUNT }).map(({ data }) => data);
  const reasons = told.map(({ conditional, why }) => [conditional, (why as Reason[]).map(({ code }) => code)]);
  // Whoever waits for an entry has to hear why it won't come: in simulation the condition was met
  // but nothing was sent, and the other order ran out. The order of the two events doesn't matter,
  // so they are compared by id.
  expect(new Map(reasons as [])).toEqual(
    new Map([
      [met, ["simulation_on"]],
      [late, ["conditional_expired"]],
    ]),
  );
});

test.each(["1.23", "1.27"])("orders on a symbol that the broker has renamed end, under expert %s", async (ea) => {
  await start(ea);
  const id = ea === "1.27" ? await arm(2010) : add({ type: "price_above", level: 2010 });
  await pass();
  const named = async () => (await core.call("get_symbol_info", { symbol: "XAUUSD" })).symbol;
  expect(await named()).toBe("XAUUSD");
  await terminal.offline();
  await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
  await core.terminal({ ea, suffix: ".x", quoteEvery: 0 });
  await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
  // A new request for XAUUSD is led to the broker's new name. The waiting order isn't: it was set
  // for a symbol that is no longer there, and ends as refused.
  expect(await named()).toBe("XAUUSD.x");
  await pass(Date.now() + 11_000);
  expect(row(id)).toMatchObject({ status: "failed", data: { fate: "refused", why: [{ code: "symbol_unknown" }] } });
});

test.each([
  ["1.23", ""],
  ["1.23", " whose answer was lost"],
  ["1.27", ""],
  ["1.27", ", and is read late"],
])("an order that opened otherwise than promised says so, under expert %s%s", async (ea, lost) => {
  await start(ea, { terminal: { reconnectEvery: 20 } });
  if (lost && ea === "1.23") terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1, sl: 1900, comment: "" } as const;
  const id = ea === "1.27" ? await arm(2010, { order }) : add({ type: "price_above", level: 2010 }, { order });
  await pass();
  // From now on the terminal opens positions without their stop and fills 0.4 of the volume, so
  // 0.04 of the 0.1 lots asked for. The program must set the stop afterwards, say so, and name
  // what was really filled, whether it sent the order itself or the expert did.
  Object.assign(terminal.account, { takesLevels: false, filledPart: 0.4 });
  if (lost && ea === "1.27") {
    terminal.fault("positions", { delay: 1200, times: 1, match: () => terminal.account.positions.size > 0 });
  }
  terminal.setPrice("XAUUSD", 2010);
  await core.call("list_auto_stops");
  await pass();
  const [ticket] = terminal.account.positions.keys();
  const mended = { code: "levels_set_late", facts: { tickets: [ticket] } };
  const part = { code: "filled_in_part", facts: { filled: 0.04, volume: 0.1 } };
  const listed = async () => (await core.call("list_automations", { only_waiting: false })).conditional_orders;
  const result = { fill_price: expect.any(Number), why: [mended, part] };
  await expect.poll(listed, { timeout: 5000 }).toMatchObject([{ id, status: "sent", result }]);
  const told = expect.objectContaining({ data: expect.objectContaining({ why: [mended] }) });
  expect((await core.call("get_events", { kind: "warning" })).events).toContainEqual(told);
  expect(terminal.account.positions.get(ticket)?.sl).toBe(1900);
});

test("a limit order that was sent is told as it stands at the broker now", async () => {
  await start("1.23");
  for (const price of [2010, 2030]) {
    const order = { symbol: "XAUUSD", side: "SELL", type: "limit", price, volume: 0.02, comment: "" } as const;
    // Both conditions are met at once, so two SELL limits wait at the broker: one at 2010 with its
    // stop at 2015, one at 2030 with its stop at 2035. The prices below fill and stop the first
    // without touching the second.
    add({ type: "price_above", level: 2000 }, { order: { ...order, sl: price + 5 } });
  }
  const standing = async () => {
    const { conditional_orders: listed } = await core.call("list_automations", { only_waiting: false });
    // The list has the newest order first; reversed, the results stand in the order in which the
    // two were added.
    return listed.map(({ order_now }: { order_now?: string }) => order_now).reverse();
  };
  await pass();
  expect(await standing()).toEqual(["waiting", "waiting"]);
  terminal.setPrice("XAUUSD", 2011);
  expect(await standing()).toEqual(["open", "waiting"]);
  // Its position is listed late.
  terminal.fault("positions", { answer: [], times: 1 });
  expect(await standing()).toEqual(["open", "waiting"]);
  terminal.setPrice("XAUUSD", 2016);
  terminal.account.orders.clear();
  // 2016 is through the first one's stop of 2015, so that trade has been closed. The second was
  // taken out at the broker without ever being filled, and is told as gone.
  expect(await standing()).toEqual(["closed", "gone"]);
  // A terminal that hangs holds up no list.
  terminal.fault("orders", { silent: true });
  expect(await standing()).toEqual([undefined, undefined]);
});

describe("orders that the expert keeps", () => {
  test("aren't given to a second expert of the account while the first may still keep them", async () => {
    await start("1.27", { terminal: { reconnectEvery: DAY_MS } });
    const id = await arm(2010);
    await pass();
    // It logs in to the same account while the first expert is still known there. It may be asked
    // what it keeps, but not be given the order: if both had it, both could send it.
    const second = await core.terminal({ ea: "1.27", quoteEvery: 0 });
    await vi.waitUntil(() => core.rt.bridge.hasRival(ACCOUNT));
    await pass(Date.now() + 11_000);
    expect(second.commands("cond_list")).not.toEqual([]);
    expect([second.commands("cond_add"), row(id)?.status]).toEqual([[], "pending"]);
  });

  test("wait for the expert that keeps them while their account has another one, and go out once", async () => {
    await start("1.27", { terminal: { reconnectEvery: 20 } });
    const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, comment: "zuv-cond" } as const;
    const [id, cancelled] = [await arm(2010), await arm(2011, { order })];
    await pass();
    const isThere = () => core.rt.bridge.isConnected(ACCOUNT);
    const leave = async (one: SimulatedTerminal) => {
      await one.offline();
      await vi.waitUntil(() => !isThere());
    };
    await leave(terminal);
    const second = await core.terminal({ ea: "1.27", token: "another", quoteEvery: 0, reconnectEvery: 20 });
    // The expert that keeps the order can't be reached, and the one that is connected belongs to
    // another MT5. The cancelling is reported as failed for that reason, though it does take
    // effect once the first is back: at 2011, which meets both levels, a single position opens.
    await expect(core.call("cancel_automation", { id: cancelled })).rejects.toThrow("another MT5");
    await pass(Date.now() + 11_000);
    await pass(Date.now() + 17_000);
    const why = [{ code: "conditional_with_another", facts: { cancelled: false } }];
    // The order stays where it is. The second expert gets nothing, and the row says that another
    // one holds it. The user is told once, about the order that is still wanted and not about the
    // cancelled one.
    expect([second.commands("cond_add"), row(id)?.data.blocked]).toEqual([[], why]);
    expect(notes).toMatchObject([{ title: `Order bersyarat #${id}` }]);

    await leave(second);
    await terminal.online();
    await vi.waitUntil(isThere);
    await pass();
    const [kept] = terminal.expert.conditions.values();
    terminal.setPrice("XAUUSD", 2011);
    await core.call("list_auto_stops");
    await pass();
    expect([row(id)?.status, terminal.account.positions.size]).toEqual(["sent", 1]);

    // It was given to another expert all the same, such as by a copy of this program.
    terminal.expert.conditions.set(id, { ...kept, status: "sent", result: '{"order":7}' });
    eaCondsDirty(ACCOUNT);
    await pass();
    const [told] = core.rt.events.recent({ kind: "warning" });
    expect(told.data.why).toEqual([{ code: "conditional_sent_again", facts: { id } }]);
  });

  test.each([
    ["turned away", 50_012_345],
    ["on another account", 7],
  ])("go to the expert that their account has now once the one that kept them was %s", async (_, login) => {
    await start("1.27", { terminal: { reconnectEvery: 20 } });
    const id = await arm(2010);
    await pass();
    await terminal.offline();
    await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
    const second = await core.terminal({ ea: "1.27", token: "another", quoteEvery: 0 });
    second.setPrice("XAUUSD", 2000);
    // With its old login the first terminal comes back to an account that the second holds by now,
    // and is turned away; with login 7 it is on an account of its own. Either way it must lose the
    // order before the second gets it.
    Object.assign(terminal.options, { login });
    void terminal.online();
    const later = Date.now() + 11_000;
    await expect
      .poll(async () => {
        eaCondsDirty(ACCOUNT);
        await pass(later);
        // Read together, so that the poll ends only when the first expert is empty and the second
        // has the order. It repeats the look, since the handover takes more than one.
        return [terminal, second].map(({ expert }) => [...expert.conditions.keys()]);
      })
      .toEqual([[], [id]]);
  });

  test("are sent on their own account alone, also while this program is closed", async () => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    await terminal.offline();
    Object.assign(terminal.options, { login: 7 });
    terminal.setPrice("XAUUSD", 2010);
    expect([terminal.expert.conditions.get(id)?.status, terminal.account.positions.size]).toEqual(["pending", 0]);
    Object.assign(terminal.options, { login: 50_012_345 });
    // Lets the expert look again at an unchanged price. While it was logged in elsewhere it left
    // the order pending although 2010 was reached; back on the order's own account it sends it
    // without any help from this program.
    terminal.step();
    expect([terminal.expert.conditions.get(id)?.status, terminal.account.positions.size]).toEqual(["sent", 1]);
  });

  test.each(["is free", "has another expert", "finds no slot"])(
    "leave an older expert at once when its terminal logs in to another account, which %s",
    async (other) => {
      const maxAccounts = () => (other === "finds no slot" ? 1 : 9);
      // `anyAccount` stands for an expert that sends on whichever account it is logged in to. Its
      // orders must therefore be taken out as soon as it turns up elsewhere, even where that
      // account has an expert already or this program has no slot left for it.
      await start("1.27", { hooks: { maxAccounts }, terminal: { anyAccount: true, reconnectEvery: 20 } });
      const leave = async () => {
        await terminal.offline();
        await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
      };
      const come = (login: number) => {
        Object.assign(terminal.options, { login });
        return terminal.online();
      };
      if (other === "has another expert") {
        await core.terminal({ ea: "1.27", login: 7, quoteEvery: 0 });
        // It was turned away there a moment ago, when it kept nothing.
        await leave();
        await Promise.all([terminal.next("cond_list"), come(7)]);
        await terminal.offline();
        await come(50_012_345);
        await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
      }
      const id = await arm(2010);
      await pass();
      await leave();
      if (other === "finds no slot") await core.terminal({ ea: "1.27", login: 8, quoteEvery: 0 });
      const before = terminal.commands().length;
      terminal.fault("cond_list", { delay: 50, times: 1 });
      await come(7);
      await vi.waitUntil(() => terminal.expert.conditions.size === 0);
      const asked = terminal.commands().slice(before, before + 3);
      // These are the first commands after the terminal has come back. Nothing may be asked before
      // the list, and the deletion follows at once: until it arrives, a price at the level would
      // open the trade on the wrong account.
      expect(asked.map(({ command }) => command)).toEqual(["cond_list", "cond_list", "cond_del"]);
      // The row loses its runner but stays pending: the order is still wanted and waits for its
      // own account to return.
      await expect.poll(() => [row(id)?.status, row(id)?.data.runner]).toEqual(["pending", undefined]);
    },
  );

  test("are watched by nobody once their terminal is on another account", async () => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    await logIn(7);
    await pass();
    expect(terminal.expert.conditions.size).toBe(0);
    expect([row(id)?.status, row(id)?.data.runner]).toEqual(["pending", undefined]);
    const [told] = (await core.call("list_automations", { account: ACCOUNT })).conditional_orders;
    expect([told.unwatched, told.needs_app]).toEqual([expect.stringContaining("nobody watches"), undefined]);
    await logIn(50_012_345);
    await pass(Date.now() + 11_000);
    expect([row(id)?.data.runner, terminal.expert.conditions.size]).toEqual(["ea", 1]);
  });

  test.each([
    ["near its level", 2012, { status: "sent" }],
    ["left behind", 2015, PASSED],
  ])("whose level was passed during a short visit to another account, and %s", async (_, price, outcome) => {
    await start("1.27");
    const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl: 2000, comment: "" } as const;
    const id = await arm(2010, { order });
    await pass();
    await logIn(7);
    await pass();
    terminal.setPrice("XAUUSD", price);
    await logIn(50_012_345);
    // Seven seconds are less than `UNWATCHED_MS`, but the terminal has connected anew since the
    // last look, so the shorter `AWAY_MS` of 3 seconds applies and the visit counts as a pause.
    // Level 2010 and stop 2000 then allow 2.5 beyond the level: 2012 is near enough, 2015 isn't.
    const later = Date.now() + 7000;
    await pass(later);
    await core.call("list_auto_stops");
    eaCondsDirty(ACCOUNT);
    await pass(later);
    expect([row(id), terminal.account.positions.size]).toMatchObject([outcome, outcome.status === "sent" ? 1 : 0]);
  });

  test.each([
    ["the other", 7, 50_012_345],
    ["their own", 50_012_345, 7],
  ])("and sent unheard are told on the account that has them: %s", async (_, sentOn, now) => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    await terminal.offline();
    await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
    terminal.setPrice("XAUUSD", 2010);
    const [[ticket, position]] = terminal.account.positions;
    const deal = terminal.account.deals.pop()!;
    // Position and deal are taken away and put back later, so that the account which is connected
    // first shows no trace of the order. The expert's list says that it was sent, but the account
    // can't confirm it, which makes it unknown for now.
    terminal.account.positions.clear();
    Object.assign(terminal.options, { login: now });
    await terminal.online();
    await vi.waitUntil(() => core.rt.bridge.isConnected(`Zuvara-Demo:${now}`));
    await pass();
    await settleLostAnswers(core.rt, `Zuvara-Demo:${now}`);
    const why = [{ code: "conditional_unfound", facts: { on: `Zuvara-Demo:${now}` } }];
    expect(row(id)).toMatchObject({ status: "failed", data: { fate: "unknown", why } });
    expect(notes).toMatchObject([{ body: expect.stringContaining("tidak ada di akun") }]);
    // It is no lost order of the account that is connected now.
    expect(core.rt.audit.recent(9).filter(({ outcome }) => outcome === "unknown")).toEqual([]);

    terminal.account.positions.set(ticket, position);
    terminal.account.deals.push(deal);
    await logIn(sentOn);
    await settleLostAnswers(core.rt, `Zuvara-Demo:${sentOn}`);
    const isOwn = sentOn === 50_012_345;
    expect(row(id)).toMatchObject({ status: "sent", data: { result: { order: ticket } } });
    expect(row(id)?.data.done_on).toBe(isOwn ? undefined : "Zuvara-Demo:7");
    expect(core.rt.audit.recent(1)).toMatchObject([{ outcome: "executed", account: `Zuvara-Demo:${sentOn}` }]);
    // Found on its own account, the order gets a second note that it was sent, and no warning is
    // needed. Found on the other, it is told as a warning on both accounts, since `tellOnBoth`
    // goes through the two keys: the position stands on one and is missing on the other.
    expect([notes.length, core.rt.events.recent({ kind: "warning" }).length]).toEqual(isOwn ? [2, 0] : [1, 2]);
  });

  test.each([
    ["sent", "unheard", ["conditional_elsewhere"]],
    ["sent", "just before they are taken out", ["conditional_elsewhere"]],
    ["failed", "heard", ["conditional_elsewhere", "account_read_only"]],
    // Nobody knows on which account.
    ["failed", "unheard", ["conditional_while_away", "account_read_only"]],
  ])("never wait again once it was done with them on another account (%s, %s)", async (status, when, codes) => {
    await start("1.27", { terminal: { anyAccount: true } });
    const id = await arm(2010);
    await pass();
    const other = "Zuvara-Demo:7";
    if (status === "failed") terminal.account.tradeAllowed = false;
    const reach = () => terminal.setPrice("XAUUSD", 2010);
    if (when === "unheard") reach();
    if (when.startsWith("just"))
      terminal.fault("cond_list", {
        // The list is already drawn up when this runs, so the price reaches the level between
        // reading it and taking the order out. The program still has to notice that the order was
        // sent in that gap.
        bend(list) {
          reach();
          return list;
        },
      });
    // It can't be emptied at once then.
    if (when === "heard") terminal.fault("cond_list", { refuse: "busy", times: 1 });
    await logIn(7);
    if (when === "heard") {
      reach();
      await vi.waitUntil(() => core.rt.bridge.recentEvents(1, other).length > 0);
    }
    await pass();
    const sent = status === "sent";
    const { data, ...found } = row(id)!;
    expect([found.status, terminal.expert.conditions.size]).toEqual([status, 0]);
    // The audit entry belongs to the account on which it happened. Where a refusal went unheard
    // that can't be known, and the entry stays with the order's own account.
    const logged = core.rt.audit.recent(1, when === "unheard" && status === "failed" ? ACCOUNT : other);
    expect(logged).toMatchObject([{ outcome: status === "sent" ? "executed" : "rejected" }]);
    expect(sent ? data.result : data).toMatchObject({ why: codes.map((code) => ({ code })) });
    const why = [{ code: "conditional_elsewhere", facts: { id, on: other, of: ACCOUNT, sent } }];
    const told = (account: string) => core.rt.events.recent({ kind: "warning", account }).map(({ data }) => data.why);
    expect([told(ACCOUNT), told(other)]).toEqual(sent ? [[why], [why]] : [[], []]);
  });

  test("are held by the emergency stop before it answers, and none is set by an AI until it is lifted", async () => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    // Without `unreached` in the answer, the experts have heard of the stop before the tool
    // returned. That is why the level that is reached on the next line sends nothing.
    expect(await core.call("pause_trading")).not.toHaveProperty("unreached");
    terminal.setPrice("XAUUSD", 2010);
    await core.call("list_auto_stops");
    await pass();
    expect([row(id)?.status, terminal.sent]).toEqual(["failed", 0]);

    const order = { symbol: "XAUUSD", condition: "price_above", level: 2020, side: "BUY", volume: 0.01, sl: 1990 };
    const ai = { kind: "ai", client: "mcp" } as const;
    await expect(begin(ai, () => core.call("set_conditional_order", order))).rejects.toThrow("trading by AI is paused");
  });

  test("are named by the emergency stop where a terminal hangs, which holds up no other", async () => {
    await start("1.27");
    const other = await core.terminal({ ea: "1.27", login: 7, server: "Other", quoteEvery: 0 });
    await arm(2010);
    await pass();
    terminal.fault("cond_guard", { silent: true });
    const answer = core.call("pause_trading");
    await other.next("cond_guard");
    // The hanging terminal is named together with how many orders it may still send. The other one
    // has been told `paused` meanwhile, so waiting for one must not delay the rest.
    expect((await answer).unreached).toEqual([{ account: ACCOUNT, orders: 1 }]);
    expect(other.commands("cond_guard").at(-1)?.params.paused).toBe("1");
  });

  test("are held back before the program ends by what its user has just changed", async () => {
    await start("1.27");
    await arm(2010);
    await pass();
    terminal.fault("cond_guard", { delay: 50 });
    terminal.fault("cond_del", { delay: 50 });
    // Mode and limits change right before the end, and both commands to the expert are slowed
    // down. `stop` has to wait until they have arrived: afterwards nobody would be there to tell
    // the expert, and it would go on sending by the old mode.
    core.rt.setDryRun(true);
    core.rt.saveDefaultLimits({ ...core.rt.riskFile().default, allowed_symbols: ["EURUSD"] });
    void core.rt.tellExperts();
    expect(core.rt.toldMode).toBe("LIVE");
    await core.rt.stop();
    expect(core.rt.toldMode).toBe("DRY_RUN");
    expect(terminal.commands("cond_guard").at(-1)?.params.dry).toBe("1");
    expect(terminal.expert.conditions.size).toBe(0);
  });

  test("may have been sent while their expert is away, unless it only simulates", async () => {
    await start("1.27");
    await arm(2010);
    const maybeSent = async () => (await core.call("list_automations")).conditional_orders[0].maybe_sent;
    for (const [simulates, told] of [
      [false, expect.stringContaining("may have sent")],
      [true, undefined],
    ] as const) {
      core.rt.setDryRun(simulates);
      await pass();
      // The look tells the expert the new mode before it goes offline. One that knows it is in
      // simulation sends nothing while out of reach; one in LIVE mode may, so only then does the
      // list say that the order may have been sent.
      expect((await core.call("list_automations")).mode).toBe(simulates ? "DRY_RUN" : "LIVE");
      expect(await maybeSent()).toBeUndefined();
      await terminal.offline();
      await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
      expect(await maybeSent()).toEqual(told);
      await terminal.online();
      await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
    }
  });

  test("that were cancelled may have been sent until their expert has heard of it", async () => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    // The deletion never arrives, so the expert goes on keeping an order that is cancelled here.
    // Until it has been emptied, the order counts among those that MT5 keeps and those that the
    // emergency stop couldn't reach.
    terminal.fault("cond_del", { drop: "before", times: 1 });
    await core.call("cancel_automation", { id }).catch(() => {});
    await terminal.offline();
    await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
    const listed = async () => (await core.call("list_automations", { only_waiting: false })).conditional_orders[0];
    expect(await listed()).toMatchObject({ status: "cancelled", maybe_sent: expect.stringContaining("may have sent") });
    expect((await core.call("list_automations")).armed).toMatchObject([{ kept_by_mt5: 1 }]);
    expect((await core.call("pause_trading")).unreached).toEqual([{ account: ACCOUNT, orders: 1 }]);
    expect((await core.call("list_automations")).armed).toMatchObject([{ under_old_mode: 1 }]);
    await terminal.online();
    await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
    await pass();
    await terminal.offline();
    await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
    expect((await listed()).maybe_sent).toBeUndefined();
    expect((await core.call("list_automations")).armed).toEqual([]);
  });

  test("that were cancelled aren't told as ended while their expert is there but hasn't removed them", async () => {
    await start("1.27");
    const id = await arm(2010);
    const undo = terminal.fault("cond_del", { silent: true, answer: {} });
    const out = terminal.next("cond_del");
    const cancel = core.call("cancel_automation", { id }).catch(() => {});
    await out;
    const listed = async () => (await core.call("list_automations", { only_waiting: false })).conditional_orders[0];
    // The expert is connected and hasn't confirmed the deletion, so the warning looks ahead: it
    // may still send. For one that is out of reach the wording is that it may have sent already.
    expect(await listed()).toMatchObject({
      status: "cancelled",
      maybe_sent: expect.stringContaining("may still send"),
    });
    undo();
    terminal.drop();
    await cancel;
    await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
    await pass();
    expect((await listed()).maybe_sent).toBeUndefined();
    expect(terminal.expert.conditions.size).toBe(0);
  });

  test("that it took without an answer, and sent before it could be asked, are told with their tickets", async () => {
    await start("1.27");
    terminal.fault("cond_add", { drop: "after", times: 1 });
    const order = { symbol: "XAUUSD", condition: "price_above", level: 2010, side: "BUY", volume: 0.01, sl: 1990 };
    // The expert has taken the order, but its answer was lost. The caller hears that it may be
    // sent, instead of a plain failure that would invite setting it a second time.
    await expect(core.call("set_conditional_order", order)).rejects.toThrow("may be sent until then");
    terminal.setPrice("XAUUSD", 2010);
    const [ticket] = terminal.account.positions.keys();
    await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
    await pass();
    await expect
      .poll(async () => (await core.call("list_automations", { only_waiting: false })).conditional_orders)
      .toMatchObject([{ status: "sent", result: { order: ticket, why: [{ code: "conditional_sent_late" }] } }]);
  });

  test("that it took without an answer, and dropped unsent, hold up no other order of their AI", async () => {
    await start("1.27");
    const order = { symbol: "XAUUSD", condition: "price_above", level: 2010, side: "BUY", volume: 0.01, sl: 1990 };
    // Stands for one conversation: both calls that pass this object count as the same AI's. Its
    // second attempt is refused because the first may still be alive; after the look has settled
    // that one as dropped, the third goes through and the expert keeps exactly one order.
    const thread = {};
    const set = () =>
      begin({ kind: "ai", client: "mcp", name: "M" }, () => core.call("set_conditional_order", order), { thread });
    terminal.fault("cond_add", { drop: "after", times: 1 });
    await expect(set()).rejects.toThrow("may be sent until then");
    await expect(set()).rejects.toThrow("you have not looked everywhere since");
    await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
    await pass();
    expect(await set()).toMatchObject({ status: "pending" });
    expect(terminal.expert.conditions.size).toBe(1);
  });

  test("are told of while their expert goes by the mode of before, also after a restart", async () => {
    await start("1.27");
    await arm(2010);
    await pass();
    const old = async () => (await core.call("list_automations")).armed[0]?.under_old_mode;
    terminal.fault("cond_guard", { refuse: "busy", times: 1 });
    core.rt.setDryRun(true);
    // Right after the switch nothing is reported, as the expert is connected and about to be told.
    // It is reported once the telling has failed, and no longer when the next look has got
    // through.
    expect(await old()).toBeUndefined();
    await pass();
    expect(await old()).toBe(1);
    await pass();
    expect(await old()).toBeUndefined();

    const away = async () => {
      await terminal.offline();
      await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
    };
    await away();
    expect(await old()).toBeUndefined();
    core.rt.setDryRun(false);
    expect(await old()).toBe(1);
    await terminal.online();
    await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
    await pass();
    await away();
    await core.stop();
    // The new program has no terminal, so what the expert was last told can come only from the
    // data folder. It matches the mode at first; the pause then makes a difference that the absent
    // expert can't know.
    core = await apart(() => startCore({ folder: core.folder }));
    expect(await old()).toBeUndefined();
    core.rt.setAiPause(true, "user");
    expect(await old()).toBe(1);
  });

  test("are told of while their expert goes by the limits of before", async () => {
    await start("1.27");
    await arm(2010);
    await pass();
    const limits = { ...core.rt.resolve().guard.limits };
    const old = async () => (await core.call("list_automations")).armed[0]?.under_old_limits;
    await terminal.offline();
    await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
    // How long a confirmation stays valid is nothing that an expert goes by, so this change
    // doesn't make its limits old. The largest volume per order is, and counts at once.
    core.rt.saveDefaultLimits({ ...limits, confirm_ttl_seconds: 60 });
    expect(await old()).toBeUndefined();
    core.rt.saveDefaultLimits({ ...limits, max_lot_per_order: 0.01 });
    expect(await old()).toBe(1);
    await terminal.online();
    await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT));
    await pass();
    await terminal.offline();
    await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
    expect(await old()).toBeUndefined();
  });

  test("are sent by it within the limits of now, and settled here", async () => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    expect(row(id)?.status).toBe("pending");
    core.rt.setAiPause(true, "user");
    await pass();
    // The expert is told when something changes and not with each look: "0" at first and "1" with
    // the pause, although looks took place in between.
    expect(terminal.commands("cond_guard").map(({ params }) => params.paused)).toEqual(["0", "1"]);
    core.rt.setAiPause(false, "user");
    await pass();

    terminal.setPrice("XAUUSD", 2010);
    await core.call("list_auto_stops");
    await pass();
    expect(row(id)).toMatchObject({ status: "sent", data: { result: { order: expect.any(Number) } } });
    expect(core.rt.audit.recent(1)).toMatchObject([{ outcome: "executed", token: `cond-${id}`, source: null }]);
    // There is no price in brackets after the condition as there is for orders watched here: the
    // expert met the condition itself, so `noteSent` gets no `seen`.
    expect(notes.map(({ body }) => body)).toEqual(["BUY 0,01 XAUUSD bila harga di atas 2010. Terkirim."]);
    expect(terminal.expert.conditions.size).toBe(0);
    expect((await core.call("get_risk_budget")).orders_per_hour.sent_last_hour).toBe(1);
    // The expert's own message is used up in settling the order. It isn't kept as an event, or the
    // same thing would be told twice.
    expect(core.rt.events.recent({ kind: "cond" })).toEqual([]);
  });

  test.each([
    ["with the time that it told", true],
    ["as learned afterwards, where nobody heard it", false],
  ])("that it refused are told %s", async (_, isHeard) => {
    await start("1.27");
    const id = await arm(2010);
    Object.assign(terminal.expert.conditions.get(id)!, { status: "failed", result: "outside the trading hours" });
    // Seven seconds before the terminal's present time, so the time that the expert told can't be
    // confused with the time at which the program learned of it. Where nobody heard the message,
    // the event carries another time and says first that it happened while the program was away.
    const time = terminal.market.clock.server() - 7;
    if (isHeard) terminal.event("cond", { id, status: "failed", time });
    await core.call("list_auto_stops");
    await pass();
    const [{ data }] = core.rt.events.recent({ kind: "refused", account: ACCOUNT });
    const codes = (data.why as Reason[]).map(({ code }) => code);
    expect(codes).toEqual([...(isHeard ? [] : ["conditional_while_away"]), "conditional_outside_hours"]);
    expect(data.time === time).toBe(isHeard);
    expect(notedOrder(data)).toBe("BUY 0,01 XAUUSD bila harga di atas 2010");
  });

  test("that it got no answer for from the broker may have been sent, and are told so", async () => {
    await start("1.27");
    const id = await arm(2010);
    const result = "order rejected by the broker: retcode 10012 Timeout";
    Object.assign(terminal.expert.conditions.get(id)!, { status: "failed", result });
    terminal.event("cond", { id, status: "failed" });
    await core.call("list_auto_stops");
    await pass();
    // The expert calls this failed, but retcode 10012 only says that no answer came. The title
    // therefore lacks "gagal" and the body says that the order may have gone out.
    expect(notes).toMatchObject([
      { title: `Order bersyarat #${id}`, body: expect.stringContaining("MUNGKIN sudah terkirim") },
    ]);
    expect(core.rt.audit.recent(1)).toMatchObject([
      { outcome: "unknown", detail: { why: [{ code: "order_unsure" }] } },
    ]);
  });

  test.each([true, false])(
    "that it got no answer for hours before this program began are told as never sent only if so (is open: %s)",
    async (isOpen) => {
      await start("1.27");
      const id = await arm(2010);
      const store = openDb(`${core.folder}/data/store.sqlite`);
      store.prepare("UPDATE automations SET created_at = ?").run(new Date(Date.now() - DAY_MS / 4).toISOString());
      closeDb(store);
      if (isOpen) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, comment: "zuv-cond", own: true });
      // The position is moved to three hours ago, between the setting of the order six hours ago
      // and now. The search must reach back that far: looking at recent orders alone would tell of
      // an open trade that it was never sent.
      for (const position of terminal.account.positions.values()) position.time -= 3 * 3600;
      const result = "order rejected by the broker: retcode 10012 Timeout";
      Object.assign(terminal.expert.conditions.get(id)!, { status: "failed", result });
      await pass();
      expect(row(id)).toMatchObject({ data: { fate: "unknown" } });

      const { guard } = core.rt.accounts.get(ACCOUNT)!;
      Object.assign(guard.opts, { now: () => Date.now() + 60_000 });
      await core.rt.withAccount(ACCOUNT, () => lookForLost(guard, true));
      const told = core.rt.events.recent({ kind: "warning", account: ACCOUNT }).map(({ data }) => data);
      const never = { conditional: id, why: [{ code: "lost_order_absent" }] };
      // Where the position is open, nothing may claim that the order never went out. Where there
      // is none, a warning with the order's id ends the uncertainty.
      expect(told).toMatchObject(isOpen ? [] : [never]);
    },
  );

  test.each<[string, (guard: TradeGuard) => void]>([
    ["limits_unseen", ({ limits }) => Object.assign(limits, { unseen: true })],
    [
      "conditional_hour_full",
      ({ limits, sent }) => {
        limits.max_orders_per_hour = 1;
        sent.add();
      },
    ],
  ])("that it refuses for limits that it wasn't told say why: %s", async (code, change) => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    change(core.rt.resolve().guard);
    await pass();
    terminal.setPrice("XAUUSD", 2010);
    await core.call("list_auto_stops");
    await pass();
    expect(row(id)).toMatchObject({ status: "failed", data: { why: [{ code }] } });
    const told = core.rt.events.recent({ kind: "refused" }).map(({ data }) => data);
    expect(told).toMatchObject([{ symbol: "XAUUSD", conditional: id, why: [{ code }] }]);
  });

  test("are left to the expert with the user's own hours, also where the orders of the last hour are used up", async () => {
    await start("1.27");
    await arm(2010);
    const { limits, sent } = core.rt.resolve().guard;
    // The user has set no trading hours and the single order of this hour is used. While the
    // program runs, the expert is given hours that hold it back. Those mustn't outlast the
    // program, or nobody would lift them once the hour is over, so on stopping it gets "0" and
    // "0", the user's own setting.
    Object.assign(limits, { max_orders_per_hour: 1, trading_hours_wib: null });
    sent.add();
    await pass();
    const hours = () => {
      const { h_from, h_to } = terminal.commands("cond_guard").at(-1)!.params;
      return [h_from, h_to];
    };
    expect(hours()).not.toEqual(["0", "0"]);
    await core.rt.stop();
    expect(hours()).toEqual(["0", "0"]);
  });

  test("tell that together they can pass a limit on the orders per hour", async () => {
    await start("1.27");
    const order = { symbol: "XAUUSD", condition: "price_above", side: "BUY", volume: 0.01 };
    const set = (level: number) => core.call("set_conditional_order", { ...order, level, sl: level - 20 });
    const told = "can pass that limit";
    expect((await set(2010)).note).not.toContain(told);
    // One order waits already, so with the next there are two for an hour that allows one. The
    // order is still left to MT5, and the note says what may happen.
    core.rt.resolve().guard.limits.max_orders_per_hour = 1;
    expect(await set(2011)).toMatchObject({ runs_in: "mt5", note: expect.stringContaining(told) });
  });

  describe("fit together into the day's loss limit", () => {
    /** Each loses 27 USD at its stop, and the spread. */
    const set = (level: number) => {
      const order = { symbol: "XAUUSD", condition: "price_above", side: "BUY", volume: 0.01 };
      return core.call("set_conditional_order", { ...order, level, sl: level - 27 });
    };
    const confirm = async (preview: string, input: object) => {
      const { confirm_token } = await core.call(preview, { ...input });
      await core.call("confirm_trade", { confirm_token });
    };
    const open = (sl: number) =>
      confirm("preview_order", { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl });
    const closeAll = async () => {
      const { positions } = await core.call("get_positions");
      for (const { ticket } of positions) await confirm("preview_close_position", { ticket });
    };
    const kept = () => [...terminal.expert.conditions.keys()];
    const limits = { max_daily_loss_usd: 60 };

    test("and this program sends the others, if there is room", async () => {
      await start("1.27", { limits });
      const [first, second, third] = [await set(2001), await set(2002), await set(2003)];
      expect([second.why, second.runs_in]).toEqual([undefined, "mt5"]);
      // Each would lose 27.18 at its stop, spread included. Two make 54.36 and fit into 60, three
      // make 81.54 and don't. The third is kept here, where the guard can check it at the moment
      // of sending.
      const facts = { limit: "max_daily_loss_usd", loss: 81.54, most: 60, orders: 2 };
      expect(third).toMatchObject({ runs_in: "app", why: [{ code: "day_loss_with_waiting", facts }] });
      expect((await core.call("list_automations")).conditional_orders[0]).toHaveProperty("needs_app");
      terminal.setPrice("XAUUSD", 2003);
      await core.call("list_auto_stops");
      await pass();
      // At 2003 all three levels are met. The expert sends its two, and their stops use up the
      // day, so this program's check refuses the third.
      expect([first, second, third].map(({ id }) => row(id)?.status)).toEqual(["sent", "sent", "failed"]);
      expect(row(third.id)?.data.why).toMatchObject([{ code: "day_loss_at_stops" }]);
    });

    test("also where the price jumps over their levels, for which the expert is ready as soon as it is back", async () => {
      await start("1.27", { limits });
      await recordEquity(core.rt, ACCOUNT);
      const orders = [await set(2001), await set(2002)];
      const before = terminal.commands("cond_guard").length;
      terminal.drop();
      for (const there of [false, true]) await vi.waitUntil(() => core.rt.bridge.isConnected(ACCOUNT) === there);
      await pass();
      // The first message after the reconnect must carry these limits already. A price may jump
      // right then, and an expert that first got wider ones would send both.
      expect(terminal.commands("cond_guard")[before].params).toMatchObject({ day_loss: "32.83", risk_trade: "30" });
      terminal.setPrice("XAUUSD", 2010);
      await core.call("list_auto_stops");
      await pass();
      const why = (loss: number) => {
        const facts = { limit: "max_daily_loss_usd", loss, currency: "USD", most: 60 };
        return [{ code: "conditional_above_day", facts }];
      };
      // The orders would open at 2010 plus a spread of 0.18 instead of at their levels. With stops
      // at 1974 and 1975 that makes losses of 36.18 and 35.18, more than the 30 per trade that the
      // expert was told, so it refuses both.
      expect(orders.map(({ id }) => row(id)?.data.why)).toEqual([why(36.18), why(35.18)]);
    });

    test("and the expert sends none beyond it where what is open has lost more than planned", async () => {
      await start("1.27", { limits });
      terminal.setPrice("EURUSD", 1.1);
      // Planned to lose 10 USD: 0.1 lots over 10 pips. The price then falls 40 pips at once, so
      // about 41 are gone. With the 27 of the waiting order that is more than 60, and the expert
      // has to notice it from what was really lost.
      await confirm("preview_order", { symbol: "EURUSD", side: "BUY", type: "market", volume: 0.1, sl: 1.099 });
      const { id, runs_in } = await set(2011);
      // Through its stop: what is closed there has this program look at once what the expert may keep.
      terminal.setPrice("EURUSD", 1.096);
      terminal.setPrice("XAUUSD", 2011);
      await core.call("list_auto_stops");
      await vi.waitUntil(() => row(id)?.status === "failed");
      const facts = { limit: "max_daily_loss_usd", loss: expect.closeTo(41, 0), currency: "USD", most: 60 };
      expect([runs_in, row(id)?.data.why]).toEqual(["mt5", [{ code: "conditional_beyond_day", facts }]]);
    });

    test("and a small one still has its turn after a large one has lost", async () => {
      await start("1.27", { limits });
      const order = { symbol: "XAUUSD", condition: "price_above", side: "BUY", volume: 0.01 };
      // The large one risks 45.18 and the small one 10.18, together 55.36 of 60. The small one
      // must still have its room after the first has lost its full amount, so the limits that the
      // expert was told can't have counted that loss twice.
      const large = await core.call("set_conditional_order", { ...order, level: 2001, sl: 1956 });
      const small = await core.call("set_conditional_order", { ...order, level: 2002, sl: 1992 });
      for (const price of [2001, 1956, 2002]) {
        terminal.setPrice("XAUUSD", price);
        await core.call("list_auto_stops");
      }
      await pass();
      expect([large, small].map(({ id, runs_in }) => [runs_in, row(id)?.status])).toEqual([
        ["mt5", "sent"],
        ["mt5", "sent"],
      ]);
    });

    test("beside what is open, without being told so again and again", async () => {
      await start("1.27", { limits });
      await open(1985);
      await set(2011);
      const told = () => terminal.commands("cond_guard").map(({ params }) => params.risk_trade);
      expect(told().at(-1)).toBe("42");
      const before = told().length;
      for (const _ of [1, 2, 3]) await pass();
      expect(told().length).toBe(before);
    });

    test("also when this program sends one of its own before them", async () => {
      await start("1.27", { limits });
      const [first, , third] = [await set(2002), await set(2003), await set(2001)];
      terminal.setPrice("XAUUSD", 2001);
      terminal.fault("trade", { delay: 50 });
      const leaving = terminal.next("trade");
      const running = pass();
      await leaving;
      // The test stops at the moment when this program's own order arrives. The expert must have
      // lost one of its two by then: all three together would risk more than 60, and a jump in
      // price could open the others while the first is still under way.
      expect(kept()).toEqual([first.id]);
      await running;
      expect(row(third.id)?.status).toBe("sent");
    });

    test("of a new day, too, which counts nothing that was gained before", async () => {
      await start("1.27", { limits });
      await core.call("quick_order", { symbol: "XAUUSD", side: "BUY", volume: 0.1 });
      terminal.setPrice("XAUUSD", 2010);
      await closeAll();
      const orders = [await set(2011), await set(2012), await set(2013)];
      expect(orders.map(({ runs_in }) => runs_in)).toEqual(["mt5", "mt5", "app"]);
      // Today's gain of about 100 USD would leave room for all three, so no reason is given. A new
      // day begins without it, and an order may wait until then, so the third isn't left to the
      // expert.
      expect(orders[2].why).toBeUndefined();
    });

    test("with what is opened beside them, and go back once that is closed", async () => {
      await start("1.27", { limits });
      const [first, second] = [await set(2011), await set(2012)];
      await open(1990);
      // A breakout may come before the next look.
      await expect.poll(kept).toEqual([first.id]);
      await pass();
      expect(kept()).toEqual([first.id]);
      // With the open trade's 10.18 the two orders no longer fit: 54.36 and 10.18 are more than
      // 60. Either one alone would, so the second has no reason against it and merely moves here.
      // The next trade risks 30.18 more, after which not even one fits, and both are told as
      // blocked.
      expect(row(second.id)?.data.blocked).toBeUndefined();
      await open(1970);
      await pass();
      expect(kept()).toEqual([]);
      expect((await core.call("list_automations")).conditional_orders).toMatchObject([
        { runs_in: "app", why: [{ code: "day_loss_at_stops" }] },
        { runs_in: "app", why: [{ code: "day_loss_at_stops" }] },
      ]);

      await closeAll();
      await pass();
      // The room is there again, but the orders don't return with the first look. They do 11
      // seconds later, so a limit that is just barely met doesn't send them back and forth.
      expect(kept()).toEqual([]);
      await pass(Date.now() + 11_000);
      expect(kept()).toEqual([first.id, second.id]);
      terminal.setPrice("XAUUSD", 2012);
      await core.call("list_auto_stops");
      await pass();
      expect([row(first.id)?.status, row(second.id)?.status, terminal.account.positions.size]).toEqual([
        "sent",
        "sent",
        2,
      ]);
    });

    test("by the price, once it has passed the level of a candle that has yet to close", async () => {
      await start("1.27", { limits });
      const breakout = { symbol: "XAUUSD", condition: "close_above", side: "BUY", volume: 0.01 };
      const { id, ...set } = await core.call("set_conditional_order", { ...breakout, level: 1990, sl: 1980 });
      // The level of 1990 lies below the price of 2000, and the order would open at the price once
      // a candle closes. The loss is therefore counted from 2000.18 to the stop at 1980. For the
      // same reason a stop at 1935 would cost 65.18 and is rejected, though it lies just 5 from
      // its level.
      expect(set).toMatchObject({ loss_if_sl: { amount: -20.18 }, why: [{ code: "conditional_level_passed" }] });
      await expect(
        core.call("set_conditional_order", { ...breakout, level: 1940, sl: 1935, beside: [id] }),
      ).rejects.toThrow(/would be 65\.18 USD down today.*the price is above 1940 already/s);

      const at = async (price: number, later = 0) => {
        terminal.setPrice("XAUUSD", price);
        await pass(Date.now() + later);
        await pass(Date.now() + later);
        const [order] = (await core.call("list_automations")).conditional_orders;
        return [order.runs_in, order.loss_if_sl.amount, "level_passed" in order];
      };
      // The loss follows the price while that is past the level: 50.18 at 2030 fits into 60, 70.18
      // at 2050 doesn't, and the order is taken from the expert. At 1989 the level isn't passed
      // any more, so it counts from there, 10.18. It returns to MT5 only after a while, although
      // the loss fitted again at 2030.
      expect(await at(2030)).toEqual(["mt5", -50.18, true]);
      expect(await at(2050)).toEqual(["app", -70.18, true]);
      expect(await at(2030, 11_000)).toEqual(["app", -50.18, true]);
      expect(await at(1989, 12_000)).toEqual(["app", -10.18, false]);
      expect(await at(1989, 23_000)).toEqual(["mt5", -10.18, false]);
      expect(terminal.sent).toBe(0);
    });

    test("before this program ends", async () => {
      await start("1.27", { limits });
      const first = await set(2011);
      await set(2012);
      await open(1990);
      await core.rt.stop();
      expect(kept()).toEqual([first.id]);
    });
  });

  test("that it refuses for their loss name the account's currency", async () => {
    await start("1.27", {
      terminal: { currency: "USC" },
      limits: { max_risk_per_trade_usd: 0.3, max_daily_loss_usd: 1000 },
    });
    await recordEquity(core.rt, ACCOUNT);
    const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl: 1900, comment: "" } as const;
    const id = await arm(2010, { order });
    await pass();
    terminal.setPrice("XAUUSD", 2010);
    await core.call("list_auto_stops");
    await pass();
    // The limits are set in US dollars and the account is kept in cents, so 0.3 USD is told as 30
    // USC. The amount at the stop is in the same currency, or the two couldn't be compared.
    expect(row(id)?.data.error).toMatch(/^loss at the stop is [\d.]+ USC; the limit is 30 USC per order$/);
  });

  test("that it refuses since a stop was hit tell why, though the day has no room left for them", async () => {
    await start("1.27", { limits: { max_daily_loss_usd: 60 } });
    terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.05, sl: 1991, own: true });
    const order = { symbol: "XAUUSD", side: "SELL", type: "market", volume: 0.01, sl: 1997, comment: "" } as const;
    // The condition given here replaces the "price_above" that `arm` would use. At 1985 two things
    // happen in one step: the open trade is stopped out with a loss beyond the day's 60, and the
    // order's level is reached.
    const id = await arm(1990, { order, condition: { type: "price_below", level: 1990 } });
    await pass();
    expect(row(id)?.data.runner).toBe("ea");
    // Its deal is heard at once, the expert's list read at the next look.
    terminal.setPrice("XAUUSD", 1985);
    await vi.waitUntil(() => terminal.expert.conditions.size === 0);
    await expect.poll(() => row(id)?.data.why?.at(-1)).toMatchObject({ code: "conditional_day_loss" });
  });

  test("are told with their own time when it settled them weeks ago, while this program was closed", async () => {
    await start("1.27", { terminal: { clock: Date.now } });
    const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl: 1900, comment: "" } as const;
    const [sent, over] = [await arm(2010, { order }), await arm(2020)];
    await pass();
    terminal.account.takesLevels = false;
    const { event } = terminal;
    // Silences the expert's messages for one move of the price, as if this program were closed. It
    // then learns of the order from the expert's list and the deals alone.
    terminal.event = () => {};
    terminal.setPrice("XAUUSD", 2010);
    terminal.event = event;
    terminal.expert.conditions.get(over)!.status = "expired";
    core.rt.automations.patch(over, {
      status: "expired",
      data: { ...row(over)!.data, error: "away", fate: "unknown" },
    });
    const deal = terminal.account.deals.at(-1)!;
    const twelveDays = 12 * DAY_MS;
    const brokerTime = deal.time - twelveDays / 1000;
    core.rt.events.addDealsFromHistory([{ ...deal, time: brokerTime }], ACCOUNT);
    // Its user may have removed the stop since, so it isn't set now.
    terminal.account.positions.get(deal.position_id)!.time = brokerTime;

    eaCondsDirty(ACCOUNT);
    await pass();
    const { status, data } = row(sent)!;
    expect(status).toBe("sent");
    // The time comes from the deal in the history and is turned from the broker's clock into ours,
    // hence the tolerance of a minute. Audit entry and budget go by it too: an order of twelve
    // days ago doesn't count for the last hour.
    expect(Math.abs(Date.now() - twelveDays - Date.parse(data.triggered_at!))).toBeLessThan(60_000);
    expect(core.rt.audit.recent(1)).toMatchObject([{ outcome: "executed", at: data.triggered_at }]);
    expect((await core.call("get_risk_budget")).orders_per_hour.sent_last_hour).toBe(0);
    expect(notes).toMatchObject([{ body: expect.stringContaining(`Terkirim ${timeText(brokerTime)} (server).`) }]);
    expect(row(over)?.data).not.toHaveProperty("fate");
    await expect.poll(() => row(sent)?.data.result).toMatchObject({ why: [{ code: "opened_without_stop" }] });
  });

  test("that it placed to wait while this program was closed are told with their own time, and by what", async () => {
    await start("1.27");
    const order = { symbol: "XAUUSD", side: "BUY", type: "limit", price: 1990, volume: 0.01, comment: "" } as const;
    const id = await arm(2010, { order }, "mcp");
    await pass();
    const { event } = terminal;
    terminal.event = () => {};
    terminal.setPrice("XAUUSD", 2010);
    terminal.event = event;
    const [placed] = terminal.account.orders.values();
    placed.time_setup -= 5 * 3600;

    eaCondsDirty(ACCOUNT);
    await pass();
    const { ticket, time_setup: time } = placed;
    // The pending order is still at the broker, so its own `time_setup` tells when it was placed.
    // Being more than five minutes old, it is told with that time, and the event names the AI that
    // had set it.
    const data = { ticket, type: "BUY_LIMIT", ai: "mcp", time, conditional: id };
    expect((await core.call("get_events")).events).toMatchObject([{ kind: "ai_change", data }]);
    expect(notes).toMatchObject([{ body: expect.stringContaining(`Terkirim ${timeText(time)} (server).`) }]);
  });

  test("that were placed and filled while this program was closed claim no time at which they were placed", async () => {
    await start("1.27");
    const order = { symbol: "XAUUSD", side: "BUY", type: "limit", price: 1990, volume: 0.01, comment: "" } as const;
    await arm(2010, { order }, "mcp");
    await pass();
    const { event } = terminal;
    terminal.event = () => {};
    terminal.setPrice("XAUUSD", 2010);
    // The first price meets the condition and places the limit at 1990, the second fills it. Only
    // the position is left, and its time is that of the filling. So the note says "Terisi", the
    // row has `filled_at` in place of `triggered_at`, and no event claims when the order was
    // placed.
    terminal.setPrice("XAUUSD", 1980);
    terminal.event = event;
    const [filled] = terminal.account.positions.values();
    filled.time -= 5 * 3600;

    eaCondsDirty(ACCOUNT);
    await pass();
    expect((await core.call("get_events")).events).toEqual([]);
    expect(notes).toMatchObject([{ body: expect.stringContaining(`Terisi ${timeText(filled.time)} (server).`) }]);
    const { conditional_orders } = await core.call("list_automations", { only_waiting: false });
    const filled_at = expect.any(String);
    expect(conditional_orders).toMatchObject([{ status: "sent", filled_at }]);
    expect(conditional_orders[0]).not.toHaveProperty("triggered_at");
  });

  test("that it lost are armed again, a cancelled one never", async () => {
    await start("1.27");
    const ids = [await arm(2010), await arm(2020)];
    terminal.expert.conditions.clear();
    await pass();
    expect(terminal.expert.conditions.size).toBe(0);

    // Without its broker the terminal can't tell whether they were sent.
    const broker = async (up: boolean) => {
      terminal.brokerUp(up);
      // What the last look has read would still count for a moment.
      await core.rt.withAccount(ACCOUNT, () => core.rt.account().broker.prime({}));
    };
    await broker(false);
    eaCondsDirty(ACCOUNT);
    await pass(Date.now() + 10_001);
    expect(terminal.expert.conditions.size).toBe(0);
    await broker(true);

    eaCondsDirty(ACCOUNT);
    const listed = terminal.next("cond_list");
    terminal.fault("cond_list", { delay: 20 });
    const running = pass(Date.now() + 20_002);
    await listed;
    // Cancelled while the expert's list is on its way. The row must be looked at again after the
    // answer, or the look would arm an order that has been cancelled since it began.
    core.rt.automations.claim(ids[1], "pending", "cancelled");
    await running;
    expect([...terminal.expert.conditions.keys()]).toEqual([ids[0]]);
  });

  test.each([
    ["given to it", undefined, false],
    ["watched here", ["EURUSD"], false],
    ["watched here, as after a deal,", ["EURUSD"], true],
  ])(
    "that it dropped while this program was closed end, those that it loses later are %s again",
    async (_, allowed, deal) => {
      await start("1.27");
      const [dropped, lost] = [await arm(2010), await arm(2020)];
      await pass();
      const { conditions } = terminal.expert;
      await core.stop();
      await apart(() => start("1.27", { folder: core.folder }));
      // The new terminal starts with an empty expert and gets one of the two orders back. The
      // other is missing at the first reading after the restart, so it ended while nobody was
      // there. `conditions` was taken from the old terminal, as `start` has replaced `terminal` by
      // now.
      terminal.expert.conditions.set(lost, conditions.get(lost)!);
      if (allowed) core.rt.saveDefaultLimits({ ...core.rt.riskFile().default, allowed_symbols: allowed });
      if (deal) await core.rt.withAccount(ACCOUNT, () => afterDeal(core.rt));
      // The expert's list must have been read once with the order in it. What goes missing after
      // that was lost while this program was there, and may wait on.
      await core.rt.tellExperts();
      terminal.expert.conditions.clear();
      eaCondsDirty(ACCOUNT);
      await pass(Date.now() + 10_001);
      expect([...terminal.expert.conditions.keys()]).toEqual(allowed ? [] : [lost]);
      expect([row(lost)?.status, notes.length]).toEqual(["pending", 1]);
      const why = [{ code: "conditional_dropped" }];
      expect(row(dropped)).toMatchObject({ status: "failed", data: { fate: "refused", why } });
    },
  );

  test("that it lost wait on when the only order like them was there before they were set", async () => {
    await start("1.27");
    // This position looks just like the order, but its ticket is noted in the row's `before` when
    // the order is set. It is therefore no sign that the order was sent, and the order can be
    // armed again.
    terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, comment: "zuv-cond" });
    const order = { symbol: "XAUUSD", condition: "price_above", level: 2010, side: "BUY", volume: 0.01, sl: 1990 };
    const { id } = await core.call("set_conditional_order", order);
    terminal.expert.conditions.clear();
    eaCondsDirty(ACCOUNT);
    await pass(Date.now() + 11_000);
    expect([row(id)?.status, terminal.expert.conditions.size]).toEqual(["pending", 1]);
  });

  test("that were being left to it when the program ended are told as not set", async () => {
    await start("1.27");
    // No `ea_params`, so nobody knows of the expert having taken it, and its list doesn't have it
    // either. The first look leaves it pending; the one 11 seconds later ends it as refused, which
    // lets its user set it again.
    const id = add({ type: "price_above", level: 2010 }, { runner: "ea" });
    await pass();
    expect(row(id)?.status).toBe("pending");
    eaCondsDirty(ACCOUNT);
    await pass(Date.now() + 11_000);
    expect(row(id)).toMatchObject({ status: "failed", data: { fate: "refused" } });
    expect([notes.length, terminal.expert.conditions.size]).toEqual([1, 0]);
  });

  test("and sends while the disk is full are known as sent, and written down once there is room", async () => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    const { storeDb, auditDb } = core.rt.cfg;
    const makeRoom = fill(storeDb, auditDb);
    terminal.setPrice("XAUUSD", 2010);
    terminal.step();
    eaCondsDirty(ACCOUNT);
    await pass();
    // The row can't be written, yet the program must know at once that the order is out, or it
    // would count as waiting. The expert keeps its entry meanwhile, since that is then the only
    // lasting record. It is removed after the row has been written, and the user still gets a
    // single note.
    expect(row(id)).toMatchObject({ status: "sent", data: { result: { order: expect.any(Number) } } });
    expect(core.rt.automations.list("conditional", { status: "pending" })).toEqual([]);
    // A restart would hear of it there.
    expect(terminal.expert.conditions.size).toBe(1);
    makeRoom();
    eaCondsDirty(ACCOUNT);
    await pass();
    expect(core.rt.automations.isWritten(id)).toBe(true);
    expect(terminal.expert.conditions.size).toBe(0);
    expect(core.rt.audit.of(`cond-${id}`)).toMatchObject([{ outcome: "executed", account: ACCOUNT }]);
    expect(notes).toHaveLength(1);
  });

  test("and that are cancelled while the disk is full are, until there is room or the program ends", async () => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    const makeRoom = fill(core.rt.cfg.storeDb);
    await expect(core.call("cancel_automation", { id })).rejects.toThrow("it is cancelled now, but");
    // The cancelling holds in memory and has reached the expert, so nothing can be sent. The
    // caller gets an error all the same, because a restart before there is room would find the
    // order pending.
    expect([row(id)?.status, terminal.expert.conditions.size]).toEqual(["cancelled", 0]);
    makeRoom();
    await pass();
    expect([row(id)?.status, core.rt.automations.isWritten(id)]).toEqual(["cancelled", true]);
  });

  test("are taken from it when unknown or cancelled, and the user is told of the unknown ones until they answer", async () => {
    const removed: RemovedConditionals[] = [];
    const onConditionalsRemoved = async (told: RemovedConditionals) => {
      // The first telling fails, so it has to be repeated; the second is answered. Of the two
      // calls below only one may therefore reach the hook, which makes two entries in all.
      if (removed.push(told) === 1) throw new Error("the program was closed");
    };
    await start("1.27", { hooks: { onConditionalsRemoved } });
    const [cancelled, tampered] = [await arm(2020), await arm(2030)];
    core.rt.automations.claim(cancelled, "pending", "cancelled");
    // The entry no longer matches what the expert was given under this id. The program takes it
    // out and tells of it as an order it doesn't know, with the level that the expert had.
    terminal.expert.conditions.get(tampered)!.level = 2040;
    await pass();
    expect(terminal.expert.conditions.size).toBe(0);
    expect(row(cancelled)?.status).toBe("cancelled");
    const unknown = { id: tampered, symbol: "XAUUSD", level: 2040 };
    await expect.poll(() => removed).toMatchObject([{ account: ACCOUNT, orders: [unknown] }]);
    for (const _ of [1, 2]) await tellRemovedConditionals(core.rt, ACCOUNT);
    expect(removed).toEqual([removed[0], removed[0]]);
    const refused = core.rt.events.recent({ kind: "refused", account: ACCOUNT }).map(({ data }) => data);
    expect(refused).toMatchObject([{ conditional: tampered, why: [{ code: "conditional_unknown" }] }]);
  });

  test("wait on here while the limits forbid them, and end only if their condition comes true then", async () => {
    await start("1.27");
    const [near, far, lost] = [await arm(2010), await arm(2020), await arm(2040)];
    terminal.expert.conditions.delete(lost);
    const allowed = core.rt.riskFile().default;
    core.rt.saveDefaultLimits({ ...allowed, allowed_symbols: ["EURUSD"] });
    await pass(Date.now() + 10_001);
    expect(terminal.expert.conditions.size).toBe(0);
    const { conditional_orders } = await core.call("list_automations");
    const told = { status: "pending", runs_in: "app", blocked_by: ["XAUUSD is not in the allowed symbols (EURUSD)"] };
    // One of the three is missing from the expert at the same time as the limits forbid gold. It
    // is treated like the others: it waits here and shows what blocks it. Only the one whose level
    // is reached meanwhile ends.
    expect(conditional_orders).toMatchObject([told, told, told]);

    terminal.setPrice("XAUUSD", 2010);
    await pass();
    expect(row(near)).toMatchObject({ status: "failed", data: { why: [{ code: "symbol_not_allowed" }] } });
    core.rt.saveDefaultLimits(allowed);
    await pass();
    eaCondsDirty(ACCOUNT);
    await pass(Date.now() + 10_001);
    expect([...terminal.expert.conditions.keys()].sort()).toEqual([far, lost]);
    expect(row(far)?.data.blocked).toEqual([]);
    expect(terminal.sent).toBe(0);
  });

  test("say while they wait which limits would refuse them, and that AIs are paused", async () => {
    await start("1.27");
    const order = { symbol: "XAUUSD", side: "SELL", type: "market", volume: 0.1, sl: 2030, comment: "" } as const;
    const id = await arm(2010, { order });
    // The limits add up over the calls, as each change is laid over those saved before. The look
    // in between lets the runner judge the waiting order anew.
    const blocked = async (limits: Partial<RiskLimits>) => {
      core.rt.saveDefaultLimits({ ...core.rt.riskFile().default, ...limits });
      await pass();
      return row(id)?.data.blocked?.map(({ code }) => code);
    };
    // 0.1 lots over the 20 from level 2010 to stop 2030 are 200 USD, which a limit of 200 still
    // allows and one of 199 doesn't. `blocked` is missing as long as nothing has ever stood
    // against the order, and is an empty list once that has gone.
    expect(await blocked({ max_risk_per_trade_usd: 200 })).toBeUndefined();
    const risk = { code: "risk_above_limit", facts: { loss: 200, most: 199 } };
    expect(await blocked({ max_risk_per_trade_usd: 199 })).toEqual([risk.code]);
    expect((await core.call("list_automations")).conditional_orders).toMatchObject([{ runs_in: "mt5", why: [risk] }]);
    core.rt.saveDefaultLimits({ ...core.rt.riskFile().default, max_risk_per_trade_usd: null });
    await core.call("quick_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01 });
    expect(await blocked({ max_assistant_entries: 1 })).toEqual(["entries_full"]);
    expect(await blocked({ max_assistant_entries: 2, max_daily_loss_usd: 0.01 })).toEqual(["day_loss_reached"]);
    expect(await blocked({ max_daily_loss_usd: 100 })).toEqual(["day_loss_at_stops"]);
    expect(await blocked({ max_daily_loss_usd: 300 })).toEqual([]);
    core.rt.setAiPause(true, "user");
    expect(await blocked({ max_assistant_entries: 2 })).toEqual(["conditional_paused"]);
    core.rt.setAiPause(false, "user");
    expect(await blocked({})).toEqual([]);
  });

  test("say as they are set and while they wait that news or the spread hold back orders for now", async () => {
    await start("1.27");
    // The news is 10 minutes away and orders are held back for 15, and the spread is 40 where 30
    // are allowed. Both may pass before the level is reached, so the order is taken and left to
    // MT5 with the two reasons, which go one by one as they end.
    const time = core.rt.bridge.brokerTimeAt(ACCOUNT, Date.now())! + 600;
    const cpi = { id: 1, country: "US", event: "CPI", forecast: null, previous: null, actual: null };
    terminal.setCalendar([{ ...cpi, time, currency: "USD", importance: "high" }]);
    terminal.setPrice("XAUUSD", 2000, 40);
    core.rt.saveDefaultLimits({ ...core.rt.riskFile().default, news_block_minutes: 15, max_spread_points: 30 });
    const order = { symbol: "XAUUSD", condition: "price_above", level: 2020, side: "BUY", volume: 0.01, sl: 1990 };
    const why = [{ code: "news_ahead" }, { code: "spread_above_limit" }];
    expect(await core.call("set_conditional_order", order)).toMatchObject({ status: "pending", why });
    await pass();
    expect((await core.call("list_automations")).conditional_orders).toMatchObject([{ runs_in: "mt5", why }]);
    terminal.setPrice("XAUUSD", 2000, 20);
    await pass();
    const [now] = (await core.call("list_automations")).conditional_orders;
    expect(now.why).toMatchObject([{ code: "news_ahead" }]);
  });

  test("say while they wait that their terminal may not trade", async () => {
    await start("1.27");
    terminal.expert.blockedBy = "Algo Trading is switched off in the terminal toolbar";
    const order = { symbol: "XAUUSD", condition: "price_above", level: 2020, side: "BUY", volume: 0.01, sl: 1990 };
    const why = [{ code: "algo_trading_off" }];
    expect(await core.call("set_conditional_order", order)).toMatchObject({ status: "pending", why });
    await pass();
    expect((await core.call("list_automations")).conditional_orders).toMatchObject([{ runs_in: "mt5", why }]);
  });

  test.each([
    ["cancelled", "while the expert's list is read", true],
    ["cancelled", "before it", false],
    ["expired", "before it", false],
  ])("that are %s too late say that they were sent (%s)", async (status, _, during) => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    core.rt.automations.claim(id, "pending", status);
    eaCondsDirty(ACCOUNT);
    if (!during) terminal.setPrice("XAUUSD", 2010);
    const listed = terminal.next("cond_list");
    terminal.fault("cond_list", { delay: 20 });
    const running = pass();
    await listed;
    if (during) terminal.setPrice("XAUUSD", 2010);
    await running;
    // What really happened wins over the row: it was cancelled or expired here, but a position is
    // open, so it says sent. A further look over the same list must not log it again, hence the
    // single audit entry.
    expect([row(id)?.status, terminal.account.positions.size, terminal.expert.conditions.size]).toEqual(["sent", 1, 0]);
    expect(notes[0]).toMatchObject({
      body: expect.stringContaining(status === "cancelled" ? "sudah dibatalkan" : "Terkirim."),
    });
    eaCondsDirty(ACCOUNT);
    await pass();
    expect(core.rt.audit.recent().map(({ outcome }) => outcome)).toEqual(["executed"]);
  });

  test("that were sent just as they were cancelled are known by their tickets", async () => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    terminal.fault("cond_list", {
      bend(list) {
        terminal.setPrice("XAUUSD", 2010);
        return list;
      },
    });
    await core.call("cancel_automation", { id }).catch(() => {});
    const [ticket] = terminal.account.positions.keys();
    await vi.waitFor(() => expect(row(id)?.data.result).toMatchObject({ order: ticket }));
  });

  const comeBack = async (ea: string) => {
    terminal.options.ea = ea;
    // Listens before the terminal is started, as the event could otherwise come first and be
    // missed.
    const connected = once(core.rt.bridge, "connected");
    await terminal.online();
    await connected;
  };

  test.each([
    ["armed again", "1.27"],
    ["watched here for an older expert", "1.23"],
  ])("that it may have sent before it forgot them are not %s", async (_, ea) => {
    let clock = Date.now();
    await start("1.27", { terminal: { clock: () => clock } });
    const id = await arm(2010);
    await pass();
    await terminal.offline();
    terminal.setPrice("XAUUSD", 2010);
    terminal.expert.conditions.clear();
    // The broker's clock moves to summer time.
    clock += 3_600_000 + 12_000;
    await comeBack(ea);
    await pass(Date.now() + 10_001);
    await pass(Date.now() + 20_002);
    expect([terminal.account.positions.size, terminal.expert.conditions.size]).toEqual([1, 0]);
    // The expert has forgotten the order and a position like it is open. Nobody can prove that
    // they belong together, so the row ends as unknown, and is neither armed nor watched again by
    // whichever version comes back.
    expect(row(id)).toMatchObject({
      status: "failed",
      data: { error: expect.stringContaining("it may have been sent"), fate: "unknown" },
    });
    expect(notes.map(({ title }) => title)).toEqual([`Order bersyarat #${id}`]);
    expect(core.rt.audit.recent(1)).toMatchObject([{ outcome: "unknown", token: `cond-${id}` }]);
  });

  test("and are cancelled under an older version of it are told as perhaps kept by the newer one", async () => {
    await start("1.27");
    const order = { symbol: "XAUUSD", condition: "price_above", side: "BUY", volume: 0.01, sl: 1980 };
    const set = (level: number) => core.call("set_conditional_order", { ...order, level });
    const { id } = await set(2010);
    await terminal.offline();
    await comeBack("1.23");
    await told();
    await pass();
    // The older version can't say what the newer one keeps in the same terminal. The row is
    // cancelled, but the caller is told that the order may live on there. One that was set under
    // the older version never went to the newer, and is cancelled without such a warning.
    await expect(core.call("cancel_automation", { id })).rejects.toThrow("newer version of the EA");
    expect(row(id)?.status).toBe("cancelled");
    const { id: fresh } = await set(2011);
    expect(await core.call("cancel_automation", { id: fresh })).toMatchObject({ cancelled: true });
  });

  test("and were watched here meanwhile go back to it, and are sent once", async () => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    await terminal.offline();
    await comeBack("1.23");
    await pass();
    expect(row(id)?.data.runner).toBeUndefined();
    await terminal.offline();
    terminal.setPrice("XAUUSD", 2010);
    await comeBack("1.27");
    await pass();
    // While the older version was there this program watched the order, but the newer still had
    // its own copy and sent it while out of reach. That position has to be recognised, or the
    // order would be sent from here as well.
    expect([row(id)?.status, terminal.account.positions.size]).toEqual(["sent", 1]);
  });

  test.each([
    ["cancelled", {}],
    ["failed", { triggered_at: "2026-01-01T00:00:00.000Z", error: "no money", fate: "refused" }],
  ] as const)("and have %s here meanwhile say so when it sent them all the same", async (status, end) => {
    await start("1.27");
    const id = await arm(2010);
    await pass();
    await terminal.offline();
    await comeBack("1.23");
    await pass();
    // Ends the row here while the newer expert still keeps the order. It then sends it, so the row
    // has to be corrected to sent, and the earlier error must go.
    core.rt.automations.patch(id, { status, data: { ...row(id)!.data, ...end } });
    await terminal.offline();
    terminal.setPrice("XAUUSD", 2010);
    await comeBack("1.27");
    await pass();
    await pass();
    expect([row(id)?.status, row(id)?.data.error, terminal.account.positions.size]).toEqual(["sent", undefined, 1]);
    expect(notes).toHaveLength(1);
  });

  test("are watched here once an older expert is back, and given up after seven silent days", async () => {
    await start("1.27");
    const [met, silent] = [await arm(2000.5), await arm(2020)];
    await terminal.stop();
    await expect.poll(() => core.rt.bridge.isConnected(ACCOUNT)).toBe(false);
    // The order runs for a day and is given seven more for its expert to come back, so one second
    // before eight days it still waits. The next lines move its end to just over seven days ago,
    // and it expires with the remark that its outcome isn't known.
    await pass(Date.now() + 8 * DAY_MS - 1000);
    expect(row(silent)?.status).toBe("pending");
    core.rt.automations.patch(silent, { due: Date.now() - 7 * DAY_MS - 1 });
    await pass();
    expect(row(silent)).toMatchObject({ status: "expired", data: { error: /not known/ } });

    terminal = await core.terminal({ ea: "1.23" });
    terminal.setPrice("XAUUSD", 2001);
    await told();
    await pass();
    expect([row(met)?.status, terminal.sent]).toEqual(["sent", 1]);
  });
});

test.each(["1.23", "1.27"])(
  "an AI's order waits for its user once they have written anything that may be about it, under expert %s",
  async (ea) => {
    await start(ea);
    await showHedging();
    const order = { symbol: "XAUUSD", condition: "price_above", side: "BUY", volume: 0.01, sl: 1980 };
    const thread = {};
    const ai = { kind: "ai", client: "mcp", name: "Uma" } as const;
    const asAi = (tool: string, input = {}) => begin(ai, () => core.call(tool, input), { thread });
    const set = async (level: number, more = {}): Promise<number> =>
      (await asAi("set_conditional_order", { ...order, level, ...more })).id;
    // An AI must name the similar orders that already wait in `beside`. These three buy gold and
    // will be held back by the words below; the SELL goes the other way, and the last is the
    // user's own.
    const bought = await set(2010);
    const putBack = await set(2011, { beside: [bought] });
    const wanted = await set(2012, { beside: [bought, putBack] });
    const sell = await set(2013, { side: "SELL", sl: 2030 });
    const own = (await core.call("set_conditional_order", { ...order, level: 2014 })).id;

    const text = "Take it easy with buying";
    // Said to an AI that writes it down, which then tells them what waits.
    const saved = await begin(ai, () => core.call("set_preference", { key: "gold", text }), {
      thread: {},
      said: [text],
    });
    expect(saved.next).toContain("#3, #2, #1.");
    await pass();
    const why = [{ code: "conditional_unwanted", facts: { text } }];
    const blocked = async () =>
      (await core.call("list_automations")).conditional_orders.filter((one: { why?: unknown }) => one.why);
    expect(await blocked()).toMatchObject([wanted, putBack, bought].map((id) => ({ id, why })));
    // Under 1.27 the expert is left with the SELL and the user's own order. The others are taken
    // out, since it can't know what was written and would send them.
    expect(terminal.expert.conditions.size).toBe(ea === "1.27" ? 2 : 0);

    // Its user may want one all the same, which a mere undo doesn't say. An AI that has read their words has asked them.
    keepWanted(core.rt, [wanted, own]);
    await core.call("cancel_automation", { id: putBack });
    // Setting a cancelled order again brings it back as it was, with what its user had written
    // against it. Only `keepWanted` lifts that, so this one stays blocked, unlike the one set
    // after the AI had read the words.
    const held = (await core.call("set_conditional_order", { ...order, level: 2011, cancelled: putBack })).id;
    await asAi("get_preferences");
    const later = await set(2015, { beside: [bought, held, wanted] });
    await pass();
    expect(await blocked()).toMatchObject([held, bought].map((id) => ({ id, why })));
    terminal.setPrice("XAUUSD", 2016);
    await core.call("list_auto_stops");
    await pass();
    for (const id of [sell, own, wanted, later]) expect(row(id)).toMatchObject({ status: "sent" });
    for (const id of [bought, held])
      expect(row(id)).toMatchObject({ status: "failed", data: { fate: "refused", why } });
    expect(terminal.account.positions.size).toBe(4);
  },
);

test("words that an expert out of reach hasn't heard of are told with the orders that it keeps", async () => {
  await start("1.27");
  const order = { symbol: "XAUUSD", condition: "price_above", level: 2010, side: "BUY", volume: 0.01, sl: 1980 };
  await begin({ kind: "ai", client: "mcp" }, () => core.call("set_conditional_order", order), { thread: {} });
  await terminal.offline();
  await vi.waitUntil(() => !core.rt.bridge.isConnected(ACCOUNT));
  expect(armedAccounts(core.rt)).toEqual([expect.not.objectContaining({ under_old_wishes: expect.anything() })]);
  await core.call("set_preference", { key: "gold", text: "Never buy gold again." });
  // The expert was out of reach when the words were written, so it still keeps an order that they
  // may speak against. It is counted, so that the user can see what may go out in spite of them.
  expect(armedAccounts(core.rt)).toMatchObject([{ account: ACCOUNT, under_old_wishes: 1 }]);
});

test("an AI's order for a trade plan that was cancelled since, by whomever, isn't sent unless its user wants it", async () => {
  await start("1.27");
  const thread = {};
  const ai = { kind: "ai", client: "mcp", name: "Uma" } as const;
  const asAi = (tool: string, input = {}) => begin(ai, () => core.call(tool, input), { thread });
  const written = { symbol: "XAUUSD", side: "BUY", reasoning: "Break-out" };
  const plan = async (entry_from: number, sl: number): Promise<number> =>
    (await asAi("save_trade_plan", { ...written, entry_from, sl })).id;
  const [first, dropped, done] = [await plan(2010, 1980), await plan(2040, 1990), await plan(2030, 1990)];
  const beside: number[] = [];
  const order = { symbol: "XAUUSD", condition: "price_above", side: "BUY", volume: 0.01, level: 2011, sl: 1981 };
  const set = async (more: object, call: typeof asAi = asAi): Promise<number> => {
    // Adds each new id to `beside` for the next order, as similar ones have to be named. With
    // `core.call` in place of `asAi`, the order is the user's own.
    beside.push((await call("set_conditional_order", { ...order, beside, ...more })).id);
    return beside.at(-1)!;
  };
  // Three ways to belong to the first plan: the same entry of 2010, the same stop of 1980, or its
  // number in the note. Each order differs from the plan in the rest, so one sign has to be
  // enough.
  const held = [
    await set({ level: 2010 }),
    await set({ sl: 1980 }),
    await set({ level: 2012, note: `Plan #${first}` }),
  ];
  const heldByAi = [await set({ level: 2010, note: `Plan #${dropped}` }), await set({ level: 2040 })];
  // These stay untouched: one sells where the plan buys, one was set by the user, and one belongs
  // to a plan that is carried out and never cancelled.
  const others = [
    await set({ level: 2010, side: "SELL", sl: 2060 }),
    await set({ level: 2010 }, core.call),
    await set({ level: 2030 }),
  ];
  await core.call("save_trade_plan", { id: first, status: "cancelled" });
  const another = { kind: "ai", client: "mcp", name: "Ivo" } as const;
  const change = (input: Record<string, unknown>) =>
    begin(another, () => core.call("save_trade_plan", input), { thread: {} });
  const named = heldByAi.toReversed().map((id) => `#${id}`);
  expect((await change({ id: dropped, status: "cancelled" })).next).toContain(`yes: ${named.join(", ")}. Tell them`);
  expect(terminal.expert.conditions.size).toBe(others.length);
  // That it makes another trade of the plan is no yes to the orders for the old one.
  const back = await change({ id: dropped, status: "planned", entry_from: 2060, entry_to: 2060, sl: 2050 });
  expect(back).toMatchObject({ status: "planned", next: expect.stringContaining(named.join(", ")) });
  for (const status of ["active", "done"]) expect(await change({ id: done, status })).not.toHaveProperty("next");
  await asAi("get_agent_context");
  // Set after the AI has read that the plan is cancelled. It has the plan's entry of 2010, but is
  // a decision made with that knowledge and therefore isn't held back.
  const later = await set({ level: 2010, sl: 1982 });
  await pass();
  const why = (id: number) => {
    const number = heldByAi.includes(id) ? dropped : first;
    return [{ code: "conditional_plan_cancelled", facts: { number } }];
  };
  const all = [...held, ...heldByAi];
  const { conditional_orders } = await core.call("list_automations");
  const blocked = conditional_orders.filter((one: { why?: unknown }) => one.why);
  expect(blocked).toMatchObject(all.toReversed().map((id) => ({ id, why: why(id) })));
  expect(terminal.expert.conditions.size).toBe(others.length + 1);

  keepWanted(core.rt, [held[0]!]);
  // Above the highest level, 2040, so the conditions are met together and what is left to decide
  // is who was held back. The first order goes out although its plan is cancelled, because its
  // user has just said that they want it.
  terminal.setPrice("XAUUSD", 2041);
  await core.call("list_auto_stops");
  await pass();
  for (const id of [...others, later, held[0]]) expect(row(id)).toMatchObject({ status: "sent" });
  for (const id of all.slice(1)) {
    expect(row(id)).toMatchObject({ status: "failed", data: { fate: "refused", why: why(id) } });
  }
});

test("a highlight leaves the chart when its time is up, unless its user has made it theirs", async () => {
  await start("1.27");
  const points = [{ t: 1, p: 2000 }];
  const due = Date.now() + 1000;
  const [, named] = [1, 2].map(() => {
    const drawing = core.rt.drawings.add({ symbol: "XAUUSD", kind: "hline", points, source: "ai-chat" }, ACCOUNT).id;
    core.rt.automations.add("highlight", ACCOUNT, { drawing }, "chat", due);
    return drawing;
  });
  // The change by the user makes the second drawing theirs, although the highlight that was to
  // remove it is still stored.
  const users = core.rt.drawings.update(named, { text: "My level" }, "user", ACCOUNT);
  await pass(due - 1);
  expect(core.rt.drawings.list("XAUUSD", ACCOUNT)).toHaveLength(2);
  // The time is reached exactly, while the look a millisecond earlier left both in place. The
  // first drawing goes and the user's stays, but both highlight rows are used up, so nothing comes
  // back later to remove it.
  await pass(due);
  expect(core.rt.drawings.list("XAUUSD", ACCOUNT)).toEqual([users]);
  expect(core.rt.automations.list("highlight")).toEqual([]);
});
