/*
 * Feeds AiActivity with the tool calls of made-up jobs and checks what its list tells of them:
 * state, result, reason, account and steps. Times are handed in as numbers, so a job can go quiet
 * or end without waiting. What became of an order after its call comes from lookup functions given
 * to the constructor; a test changes the variable behind such a function and calls tick, which
 * makes the log ask again and returns whether anything changed. Some tables check phaseOf,
 * outcomeOf and labelOf directly, without a log.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { AutomationRow } from "../../core/automation/records.ts";
import type { Outcome } from "../../core/risk/outcome.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { LABELS, labelOf } from "../../shared/tool-labels.ts";
import { startCore } from "../../test/core-runtime.ts";
import { AiActivity, type AiCallRecord, type BecameOf, becameIn } from "./activity.ts";
import { outcomeOf } from "./activity-outcome.ts";
import { phaseOf } from "./activity-phase.ts";
import "../../test/owners-call.ts";

const MINUTE = 60_000;
/**
 * In milliseconds. Just the distances from it count, so a test may also go below zero, as START -
 * 50 * MINUTE does.
 */
const START = 1_000_000;

/**
 * Made anew before each test. A test that needs account names or lookups puts its own log here,
 * and call writes to whichever is there at that moment.
 */
let log: AiActivity;
beforeEach(() => {
  // The expected texts are Indonesian, and the test of the labels switches to English, so the
  // language has to be set back for each test.
  setLang("id");
  log = new AiActivity();
});

/**
 * Records a call from the terminal that went well, unless more says otherwise: it is spread last
 * and so wins over each default, also over source and args.
 */
function call(tool: string, at = START, more: Partial<AiCallRecord> = {}): void {
  log.record({ source: "terminal", tool, args: {}, ok: true, text: "", at, ...more });
}
/**
 * What a lookup tells of an order that went out. It holds the data itself, whereas a recorded call
 * holds its answer as JSON text.
 */
const SENT = { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result: { order: 7 } } } as const;
/**
 * An answer as the JSON text that outcomeOf parses. It serves previews and waiting orders too, not
 * just what was sent; ok stays true by the default in call.
 */
const sent = (answer: object) => ({ text: JSON.stringify(answer) });

test("a job follows its calls from phase to phase, and keeps the newest 80", () => {
  // phaseOf gives nothing for get_settings, so its step stays in phase 2, that of the step before
  // it.
  for (const [i, tool] of ["get_candles", "get_market_regime", "get_settings", "calc_lot_size"].entries()) {
    call(tool, START + i);
  }
  const [run] = log.list();
  expect(run).toMatchObject({ id: 1, title: "", phase: 3, seen: [true, true, true, false, false], state: "running" });
  expect(run.steps.map(({ phase }) => phase)).toEqual([1, 2, 2, 3]);
  // These lie at START + 10 to START + 109. The newest 80 therefore begin at START + 30, and the
  // four calls from above are gone with the first twenty quotes.
  for (let i = 0; i < 100; i += 1) call("get_quotes", START + 10 + i);
  expect(log.list()[0].steps.map(({ at }) => at)).toEqual(Array.from({ length: 80 }, (_, i) => START + 30 + i));
});

test("a step that is about an order tells on which account, where its user has several", () => {
  // The first argument turns an account's key into the name that its user gave it.
  log = new AiActivity((account) => account && { "Real:2": "Ibu" }[account]);
  const answer = sent({ account: "Real:2", executed: true, mode: "LIVE", result: { order: 7 } });
  call("quick_order", START, answer);
  // The same answer from a tool that just reads: accountOf passes it over, so no account is put
  // before this step.
  call("get_positions", START, answer);
  expect(log.list()[0].steps.map(({ more }) => more)).toEqual(["Akun Ibu, tiket 7", ""]);
  log.end("terminal", START);
  // The job keeps the account's key; the name stands in the texts alone. The read that came last
  // doesn't take the account away.
  expect(log.list()[0]).toMatchObject({ state: "ok", account: "Real:2" });
});

// A refused deed is named by what it would have done. For close_all_now changesOf knows that from
// the arguments, even if the call failed; for confirm_trade it comes from the preview that gave
// out the token. A preview that failed itself yields no deed, so the third row falls back on the
// step's label, and an order that isn't a change gets the general sentence.
test.each<[string, [string, Partial<AiCallRecord>][], string]>([
  ["a close", [["close_all_now", { account: "Real:2" }]], "Tidak ditutup: semua posisi"],
  [
    "a close that was prepared",
    [
      [
        "preview_close_position",
        sent({ account: "Real:2", confirm_token: "a", about: { action: "close", symbol: "EURUSD" } }),
      ],
      ["confirm_trade", { args: { confirm_token: "a" } }],
    ],
    "Tidak ditutup: EURUSD",
  ],
  [
    "the preview of a close",
    [["preview_close_position", { account: "Real:2" }]],
    "Tidak dilakukan: Menyiapkan penutupan posisi",
  ],
  ["a new order", [["quick_order", { account: "Real:2" }]], "Tidak ada order yang terkirim"],
])("%s that was refused is told as that, with its account", (_, calls, result) => {
  log = new AiActivity((account) => account && { "Real:2": "Ibu" }[account]);
  // A row that brings its own text is an answer that went well; one without is refused with
  // "Market closed".
  for (const [tool, end] of calls) call(tool, START, { ok: end.text !== undefined, text: "Market closed", ...end });
  expect(log.list()[0]).toMatchObject({ state: "running", result, account: "Real:2" });
  log.end("terminal", START);
  const reason = "Akun Ibu: Market closed";
  expect(log.list()[0]).toMatchObject({ state: "failed", result, account: "Real:2", reason });
  expect(log.list()[0].steps.at(-1)).toMatchObject({ more: reason });
});

test("a confirmation names the order that it sends, if its preview is known", () => {
  const args = { symbol: "XAUUSD", side: "BUY", volume: 0.1 };
  call("preview_order", START, { args, ...sent({ confirm_token: "a" }) });
  const answer = sent({ executed: true, mode: "LIVE", result: { order: 7 } });
  // Both confirmations have the same answer, but just "a" was given out by the preview above. For
  // "b" nothing is known, and the general label has to do.
  for (const confirm_token of ["a", "b"]) call("confirm_trade", START, { args: { confirm_token }, ...answer });
  const [, known, unknown] = log.list()[0].steps;
  expect([known.what, unknown.what]).toEqual(["Mengirim BUY 0,1 XAUUSD", "Mengirim order yang disiapkan"]);
});

test("after a minute without a step a job is over, by the clock or by the next call", () => {
  call("get_candles");
  // Exactly one minute is still within the limit; one millisecond more, as in the next call, is
  // not.
  expect(log.tick(START + MINUTE)).toBe(false);
  call("get_quotes", START + MINUTE + 1);
  // A job that is ended by the next call gets the time of its own last step as its end, here
  // START. One that the clock ends, as below, gets the time of that tick.
  expect(log.list()).toMatchObject([
    { id: 2, state: "running" },
    { id: 1, state: "done", ended: START, result: "Selesai tanpa order" },
  ]);
  expect(log.tick(START + 2 * MINUTE + 2)).toBe(true);
  expect(log.list()[0]).toMatchObject({ state: "done", ended: START + 2 * MINUTE + 2 });
});

test("a job that went quiet ends although the clock was set back", () => {
  call("get_quotes");
  // By this clock the last step lies 50 minutes ahead. Its distance alone would stay negative for
  // most of an hour, so the quiet minute has to be counted from this tick: the next one comes two
  // minutes later and ends the job.
  expect(log.tick(START - 50 * MINUTE)).toBe(false);
  expect(log.tick(START - 48 * MINUTE)).toBe(true);
});

test("an AI that asked its user may wait half an hour", () => {
  // note returns whether it changed anything. Without a job there is nothing to resume or stop,
  // while a question counts even if no call came before it.
  expect(log.note("terminal", "resume", START)).toBe(false);
  expect(log.note("terminal", "stop", START)).toBe(false);
  expect(log.note("terminal", "ask", START)).toBe(true);
  expect(log.note("terminal", "resume", START + 1)).toBe(true);
  // The question was closed by the resume before, so a second one changes nothing.
  expect(log.note("terminal", "resume", START + 1)).toBe(false);
  log.note("terminal", "ask", START + 2);
  // Nearly twenty minutes of quiet would have ended a job that isn't waiting; here the call joins
  // the one that asked.
  call("get_quotes", START + 20 * MINUTE);
  expect(log.list()).toHaveLength(1);
  log.note("terminal", "ask", START + 20 * MINUTE);
  // The half hour runs from the second question at 20 minutes: at 50 it is just used up, and one
  // millisecond later the job is over.
  expect(log.tick(START + 50 * MINUTE)).toBe(false);
  expect(log.tick(START + 50 * MINUTE + 1)).toBe(true);
  expect(log.list()[0]).toMatchObject({
    state: "done",
    result: "Berhenti: pertanyaan AI di Terminal tidak dijawab",
  });
  // A job that is over must not go on showing that it waits for an answer.
  expect(log.list()[0].waiting).toBeUndefined();
});

test("a scheduled prompt ends the job before it and names the next one, if that comes soon", () => {
  call("get_quotes");
  // A hint ends the running job at once, at its own time, although the quiet minute isn't over.
  log.hint("terminal", `Briefing  ${"x".repeat(100)}`, START + 1);
  expect(log.list()[0].ended).toBe(START + 1);
  call("get_quotes", START + 2 * MINUTE);
  // The two spaces become one and the title is cut to 90 characters: "Briefing " has 9, then 80 of
  // the x and the ellipsis.
  expect(log.list()[0].title).toBe(`Briefing ${"x".repeat(80)}…`);
  log.hint("terminal", "Late", START + 3 * MINUTE);
  // Three minutes after its hint the job gets no title, while the one above, just under two
  // minutes after, did. Where exactly the limit lies between them isn't tested.
  call("get_quotes", START + 6 * MINUTE);
  expect(log.list()[0].title).toBe("");
});

test("twelve jobs are kept, and nobody changes them from outside", () => {
  // Each source has a job of its own, so thirteen begin here and the oldest, with id 1, has to go.
  for (let i = 0; i < 13; i += 1) call("get_quotes", START + i, { source: `watch:${i}` });
  expect(log.list().map(({ id }) => id)).toEqual([13, 12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2]);
  // Emptying the steps that list handed out must not reach the log, so list has to copy the steps
  // as well as the jobs.
  log.list()[0].steps.length = 0;
  expect(log.list()[0].steps).toHaveLength(1);
});

test("an order stays in the list, however much its AI or others read afterwards", () => {
  const ai = { source: "mcp", client: "manager" };
  call("get_quotes", START, ai);
  call("quick_order", START, { ...ai, ...sent({ mode: "LIVE", executed: true, result: { order: 7 } }) });
  // With the two calls above the manager makes 132. The order and the newest 80 reads stay, 81
  // steps, so 51 are dropped: the first quote and 50 of these.
  for (let i = 0; i < 130; i += 1) call("get_quotes", START, ai);
  // Twenty more jobs, of which twelve are kept. The manager's is older than all of them and stays
  // as the thirteenth because an order went out in it.
  for (let i = 0; i < 20; i += 1) call("get_quotes", START, { source: "mcp", client: `helper ${i}` });
  const jobs = log.list();
  expect(jobs).toHaveLength(13);
  expect(jobs[12]).toMatchObject({ client: "manager", dropped: 51 });
  expect(jobs[12].steps.slice(0, 2).map(({ tool }) => tool)).toEqual(["quick_order", "get_quotes"]);
});

describe("how a job ends", () => {
  const confirmed = { mode: "LIVE", executed: true, result: { order: 7, price: 1.1 } };
  // Three legs of 0.03 lot, of which one has an error and one a note. sendingOutcome takes both
  // off, which leaves 1 order and 0.09 - 0.06 = 0.03 lot. Since why is given, its words in the
  // user's language replace the warning that is meant for AIs.
  const halfSent = {
    ...{ mode: "LIVE", executed: true, total_volume: 0.09, warning: "for AIs" },
    legs: [{ volume: 0.03 }, { volume: 0.03, error: "Requote" }, { volume: 0.03, note: "not sent" }],
    why: [because("targets_unsent", { n: 3, unsent: 2, why: [because("as_it_came", { words: "Requote" })] })],
  };
  const HALF_SENT = "1 order, total 0.03 lot, 2 dari 3 order tidak berhasil: Requote.";
  // The rows show what outweighs what at the end of a job. An order that went out counts for more
  // than a preview that failed after it. A trial with legs turned down isn't whole and so has
  // failed. A spent token is no failure, so the order stays as prepared. With executed false, a
  // warning means that the orders were turned down; without one there was nothing to do, and the
  // job is simply done.
  test.each<[string, [string, Partial<AiCallRecord>][], object]>([
    [
      "with a real order, whatever failed beside it",
      [
        ["confirm_trade", sent(confirmed)],
        ["preview_order", { ok: false, text: "no" }],
      ],
      { state: "ok", result: "Order terkirim: order yang disiapkan" },
    ],
    [
      "with a grid of which a part was turned down",
      [
        [
          "confirm_trade",
          sent({
            ...confirmed,
            result: { failed: 4, warning: "for AIs", why: [because("steps_failed", { failed: 4, total: 5 })] },
          }),
        ],
      ],
      {
        state: "ok",
        result: "Terkirim sebagian: order yang disiapkan",
        reason: "4 dari 5 tidak berhasil. Periksa tab Posisi dan tab Pending sebelum melakukan hal lain.",
      },
    ],
    [
      "with an entry of which the broker refused the second target",
      [["place_bracket_order", { ...sent(halfSent), args: { side: "BUY", volume: 0.09, symbol: "XAUUSD" } }]],
      { state: "ok", result: "Terkirim sebagian: BUY 0,09 XAUUSD", reason: HALF_SENT },
    ],
    [
      "with a trial in which the broker refused the second target",
      [["place_bracket_order", sent({ ...halfSent, mode: "DRY_RUN", executed: false })]],
      { state: "failed", result: "Tidak ada order yang terkirim", reason: HALF_SENT },
    ],
    [
      "with a trial",
      [["confirm_trade", sent({ mode: "DRY_RUN", executed: false, result: {} })]],
      { state: "ok", result: "Mode uji coba: order lolos pemeriksaan, tidak dikirim" },
    ],
    [
      "with a refusal",
      [["preview_order", { ok: false, text: "Not allowed: too much" }]],
      { state: "failed", result: "Tidak ada order yang terkirim", reason: "Not allowed: too much" },
    ],
    [
      "with an order for the slip",
      [
        ["preview_order", { ok: false, text: "SL too close" }],
        ["preview_order", sent({ confirm_token: "a" })],
        ["confirm_trade", { ok: false, text: "confirmed before", spent: true }],
      ],
      { state: "done", result: "Selesai menyiapkan order" },
    ],
    [
      "with orders that the broker turned down one and all",
      [["confirm_trade", sent({ mode: "LIVE", executed: false, legs: [{}], warning: "not every leg was sent" })]],
      { state: "failed", reason: "not every leg was sent" },
    ],
    [
      "with nothing to close",
      [["close_all_now", sent({ mode: "LIVE", executed: false, positions: 0 })]],
      { state: "done", result: "Selesai tanpa order" },
    ],
  ])("%s", (_, calls, ending) => {
    for (const [tool, more] of calls) call(tool, START, more);
    log.end("terminal", START + 1);
    expect(log.list()[0]).toMatchObject({ ...ending, ended: START + 1 });
  });

  test("a role of the AI team ends with its turn", () => {
    call("get_team_case", START, { source: "team:analyst:4" });
    // end goes by the source, so it needs the one that the call came with. It returns true when it
    // closed a job, and false the second time, when none is open any more.
    expect(log.end("team:analyst:4", START)).toBe(true);
    expect(log.end("team:analyst:4", START)).toBe(false);
    expect(log.list()[0].result).toBe("Peran ini selesai.");
  });

  test("a watch's round isn't said to have ended without an order: the program sends what it found", () => {
    call("report_watch_result", START, { source: "watch:2" });
    log.end("watch:2", START);
    expect(log.list()[0].result).toBe("Putaran ini selesai.");
  });
});

test("an order is told by how it ended as soon as it has, and not as one that is still being sent", () => {
  // Each call is added to the same job, which runs until the end below; every expectation reads
  // the result as it stands after one more step.
  const told = (tool: string, end: Partial<AiCallRecord>) => {
    call(tool, START, end);
    const [{ state, result }] = log.list();
    return [state, result];
  };
  const closed = sent({ mode: "LIVE", executed: true, result: { order: 7 } });
  expect(told("close_all_now", closed)).toEqual(["running", "Ditutup: semua posisi"]);
  const gains = { ...closed, args: { only_profit: true } };
  expect(told("close_all_now", gains)).toEqual(["running", "Ditutup: semua posisi untung"]);
  const declined = { ok: false, text: "declined" };
  expect(told("confirm_trade", declined)).toEqual(["running", "Tidak dilakukan: Mengirim order yang disiapkan"]);
  expect(told("preview_close_position", sent({ confirm_token: "a" }))).toEqual(["running", "Selesai menyiapkan order"]);
  // Neither sent nor warned of anything: sendingOutcome gives ok without sent, so there is no deed
  // to tell and no refusal, and the line falls back on the general one.
  const nothing = sent({ mode: "LIVE", executed: false, positions: 0 });
  expect(told("close_all_now", nothing)).toEqual(["running", "AI bekerja"]);
  // The confirmation itself doesn't say what it changes. The log finds this preview again by token
  // "b" and takes the deed and its object from there.
  const about = { action: "modify", symbol: "EURUSD", ticket: 7 };
  told("preview_modify_position", sent({ confirm_token: "b", about }));
  expect(told("confirm_trade", { args: { confirm_token: "b" }, ...closed })).toEqual([
    "running",
    "Diubah: SL/TP EURUSD",
  ]);
  // With a count of positions and no of_all, changesOf adds "(2 posisi)", as others of the symbol
  // may stay open.
  const some = { about: { action: "close_many", symbol: "XAUUSD" }, positions: 2 };
  told("preview_close_positions", sent({ confirm_token: "c", ...some }));
  const confirmed = { args: { confirm_token: "c" } };
  expect(told("confirm_trade", { ...confirmed, ...closed })).toEqual(["running", "Ditutup: XAUUSD (2 posisi)"]);
  // A close skipped for a reason other than "gone" or "not_profit" leaves its position open. The
  // outcome is then sent but not ok, which turns "Ditutup" into "Ditutup sebagian".
  const skipped = { sent: [{ ticket: 7 }], skipped: [{ ticket: 8, reason: "open" }] };
  const inPart = sent({ mode: "LIVE", executed: true, result: skipped });
  expect(told("confirm_trade", { ...confirmed, ...inPart })).toEqual([
    "running",
    "Ditutup sebagian: XAUUSD (2 posisi)",
  ]);
  const refused = { ok: false, text: "no such chart", args: { symbol: "XAUUSD" } };
  expect(told("set_chart_view", refused)).toEqual(["running", "Tidak dilakukan: Membuka chart XAUUSD"]);
  // After a read that went well the running job has an empty result; it doesn't repeat the deed
  // before it.
  expect(told("get_positions", {})).toEqual(["running", ""]);
  log.end("terminal", START);
  // Once the job is over, its last order is what counts, not the refused chart or the read that
  // followed it.
  expect(log.list()[0].result).toBe("Ditutup sebagian: XAUUSD (2 posisi)");
});

test("an order that its user has sent is in no doubt while its answer is late", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  const preview = await core.call("preview_close_position", { ticket, volume: 0.05 });
  // This log asks the running core what became of a token, rather than a variable of the test.
  log = new AiActivity(undefined, (token) => becameIn(core.rt, token));
  call("preview_close_position", START, sent(preview as object));
  // The delay holds just for trade requests with dry "0", so that the confirmation stays under way
  // for half a second.
  terminal.fault("trade", { delay: 500, match: ({ dry }) => dry === "0" });
  const { confirm_token } = preview as { confirm_token: string };
  const closing = core.call("confirm_trade", { confirm_token });
  // Goes on once the core knows an outcome for the token, while closing is not yet awaited.
  // Without this wait the log could be asked before the confirmation had begun, and the test would
  // prove nothing.
  await vi.waitUntil(() => core.rt.outcomeOf(confirm_token));
  call("preview_modify_position", START, sent({ confirm_token: "b" }));
  // An order that is merely under way must not be told as one that may have been sent.
  expect(log.list()[0].result).toBe("Selesai menyiapkan order");
  await closing;
  call("get_positions", START);
  log.end("terminal", START);
  // Closing 0.05 of 0.1 lot leaves the rest open, hence "sebagian".
  expect(log.list()[0].result).toBe("Ditutup sebagian: XAUUSD");
  await core.stop();
});

// The rows pin the order of the checks in phaseOf. Windows and automations are sorted out first,
// else list_automations would count as a read. Then the table decides: guard_close_position stands
// under 4 and 5 and gets 5, and preview_auto_stop gets 5 before its prefix could make it 4.
// "indicator" is looked for before the prefix list_, which gives 2 and not 1. What matches nothing
// has no phase.
test.each([
  ["preview_auto_stop", 5],
  ["preview_close_position", 4],
  ["guard_close_position", 5],
  ["confirm_trade", 4],
  ["get_risk_budget", 3],
  ["get_market_regime", 2],
  ["list_chart_indicators", 2],
  ["submit_challenge", 2],
  ["bridge_status", 1],
  ["list_automations", undefined],
  ["get_ui_tree", undefined],
  ["save_watchlist", undefined],
])("%s belongs to phase %s", (tool, phase) => {
  expect(phaseOf(tool)).toBe(phase);
});

// The text comes from the answer's JSON. An error counts just where the call failed, so the second
// row is empty. Prices are shown as they came, 1.1, while changed levels are written the user's
// way, 1,1. For ui_click the last bracket is cut off: "Simpan (button)" leaves a name, "(unnamed)
// (button)" leaves "(unnamed)", which is dropped. An alert with a numeric threshold has its text
// built from its fields; without one its condition is taken as it is.
test.each<[string, boolean, unknown, string]>([
  ["get_quotes", false, { error: "no\n tick" }, "no tick"],
  ["get_quotes", true, { error: "no" }, ""],
  ["confirm_trade", true, { executed: true, result: { order: 7, price: 1.1 } }, "tiket 7, harga 1.1"],
  [
    "confirm_trade",
    true,
    { executed: true, result: { order: 7, changed: { sl: { from: 1.1, to: 0 }, tp: { from: 0, to: 1.2 } } } },
    "tiket 7, SL 1,1 dihapus, TP 1,2, sebelumnya tidak ada",
  ],
  [
    "confirm_trade",
    true,
    { mode: "DRY_RUN", executed: false, legs: [1, 2], total_volume: 0.2 },
    "2 order, total 0.2 lot, mode uji coba: lolos pemeriksaan, tidak dikirim",
  ],
  ["set_conditional_order", true, { id: 4 }, "menunggu syarat, #4"],
  ["calc_lot_size", true, { lots: 0.1 }, "0.1 lot"],
  ["delete_journal_note", true, { removed: false }, "Tidak ada yang dihapus."],
  ["save_trade_plan", true, { id: 9 }, "rencana #9"],
  ["pause_trading", true, { reason: "spread looks wrong" }, "spread looks wrong"],
  [
    "pause_trading",
    true,
    { reason: "stop", left_at_broker: { waiting: [{ pending_orders: 1 }, { pending_orders: 2 }] } },
    "3 order masih menunggu di broker dan bisa terisi: selama jeda hanya Anda yang bisa membatalkannya. stop",
  ],
  ["set_preference", true, { created_by: "chat" }, "baru berlaku setelah Anda sahkan di Pengaturan > AI > Konteks AI"],
  ["set_preference", true, { created_by: "user" }, ""],
  [
    "set_preference",
    true,
    { created_by: "user", beside: "stops" },
    "ditambahkan di samping keinginan Anda sebelumnya, yang tidak diganti (Pengaturan > AI > Konteks AI)",
  ],
  ["ui_click", true, { target: "Simpan (button)" }, "“Simpan”"],
  ["ui_click", true, { target: "(unnamed) (button)" }, ""],
  [
    "set_alert",
    true,
    { account: "B:7", currency: "JPY", id: 3, kind: "equity_below", threshold: 4500 },
    "equity di bawah 4.500 JPY",
  ],
  ["update_alert", true, { id: "a1", condition: "XAUUSD: harga > 2.400" }, "XAUUSD: harga > 2.400"],
])("%s (%s) tells of %j: %s", (tool, ok, answer, more) => {
  expect(outcomeOf(tool, { ok, text: JSON.stringify(answer) }).more).toBe(more);
});

test("each step is told in the user's language, with what it is about", () => {
  const order = { symbol: "EURUSD", side: "buy", volume: 0.1 };
  expect(labelOf("preview_order", order)).toBe("Menyiapkan BUY 0,1 EURUSD");
  expect(labelOf("get_candles", { symbol: "EURUSD", timeframe: "H1" })).toBe("Membaca candle EURUSD H1");
  expect(labelOf("preview_bulk_action", { action: "clear_sl" })).toBe("Menyiapkan penghapusan SL");
  expect(labelOf("close_all_now", { only_profit: true })).toBe("Menutup semua posisi untung");
  expect(labelOf("set_chart_view", {})).toBe("Membuka chart");
  // The arguments can change the verb: with status "cancelled" saving a plan is told as cancelling
  // it.
  expect(labelOf("save_trade_plan", { id: 4, status: "cancelled" })).toBe("Membatalkan rencana trade");
  // A tool without a label of its own is shown by its name, with a space for the underscore.
  expect(labelOf("brew_tea", {})).toBe("Menjalankan alat “brew tea”");
  // A function, since labelOf goes by the language that is set when it is called; the Indonesian
  // labels must be collected before setLang below.
  const labels = () => Object.keys(LABELS).map((tool) => labelOf(tool, order));
  const indonesian = labels();
  setLang("en");
  expect(labelOf("preview_order", order)).toBe("Preparing BUY 0.1 EURUSD");
  expect(labelOf("open_screen", { screen: "pengaturan" })).toBe("Opening the Settings screen");
  // A label that is the same in both languages counts as not translated and is listed in the
  // failure.
  expect(labels().filter((label, i) => label === indonesian[i])).toEqual([]);
  // The count has to be changed together with LABELS. It also keeps the comparison above from
  // passing on an empty list.
  expect(indonesian).toHaveLength(166);
});

// All three have the fate "unknown", by different ways: outcomeOf marks a failed call as unsure,
// and sendingOutcome looks at the fate before it looks at executed, so an answer is unsure whether
// that is false or true.
test.each<[string, Partial<AiCallRecord>]>([
  ["its answer was lost", { ok: false, text: "no answer", fate: "unknown" }],
  [
    "that of a grid's only order was",
    sent({ mode: "LIVE", executed: false, fate: "unknown", result: { warning: "1 of 1" } }),
  ],
  ["one of two was", sent({ mode: "LIVE", executed: true, fate: "unknown" })],
])("an order is never told as not sent when %s, however the job goes on", (_, end) => {
  call("confirm_trade", START, end);
  expect(log.list()[0].steps).toMatchObject([{ unsure: true }]);
  // Enough reads to fill the list of steps: the unsure one has to outlast them, as an order does.
  // The refusal after them is newer, but must not replace the doubt.
  for (let i = 0; i < 80; i += 1) call("get_positions");
  call("quick_order", START, { ok: false, text: "too many orders", fate: "refused" });
  const result = "Order mungkin sudah terkirim: periksa posisi Anda";
  expect(log.list()).toMatchObject([{ state: "running", result }]);
  log.end("terminal", START);
  expect(log.list()).toMatchObject([{ state: "unknown", result }]);
});

test("an order whose answer was lost is no more news once its AI has looked for it, and nothing tells that none was sent", () => {
  // The lookup goes on telling that the answer is lost, so it is looked that has to lift the doubt
  // here, not new knowledge of the order.
  const lost: Outcome = { ok: false, error: "no answer", fate: "unknown" };
  log = new AiActivity(undefined, (token) => (token === "a" ? lost : undefined));
  const ai = { source: "mcp", client: "manager" };
  call("preview_close_position", START, { ...ai, ...sent({ confirm_token: "a" }) });
  call("confirm_trade", START, { ...ai, ok: false, text: "no answer", fate: "unknown" });
  // Same source but another client: its look says nothing about the manager's order, and the doubt
  // stays.
  expect(log.looked({ source: "mcp", client: "analyst" })).toBe(false);
  expect(log.list()).toMatchObject([{ result: "Order mungkin sudah terkirim: periksa posisi Anda" }]);
  expect(log.looked(ai)).toBe(true);
  // The doubt was lifted by the call before, so there is nothing left to change.
  expect(log.looked(ai)).toBe(false);
  expect(log.list()).toMatchObject([{ state: "running", result: "AI bekerja" }]);
  // A refusal alone would end the job with "Tidak ada order yang terkirim". That could be untrue
  // here, since the lost order may have gone out.
  call("preview_order", START, { ...ai, ok: false, text: "too much" });
  log.tick(START + 2 * MINUTE);
  expect(log.list()).toMatchObject([{ state: "done", result: "AI sudah memeriksa order yang tidak terjawab" }]);

  call("confirm_trade", START + 2 * MINUTE, { ...ai, ok: false, text: "no answer", fate: "unknown" });
  log.tick(START + 4 * MINUTE);
  expect(log.list()[0].state).toBe("unknown");
  // This job is over already; looking still turns its state from unknown to done.
  log.looked(ai);
  expect(log.list()[0].state).toBe("done");
});

test("a conditional order whose answer was lost is told anew once the broker has told of it", () => {
  let row: object = { status: "failed", data: { error: "no answer", fate: "unknown" } };
  log = new AiActivity(undefined, undefined, () => ({ kind: "conditional", ...row }) as AutomationRow);
  call("set_conditional_order", START, sent({ id: 4, status: "pending" }));
  log.end("terminal", START);
  // The answer said that the order waits; the row now tells of a lost answer, which is news. The
  // second tick finds the same row and returns false.
  expect(log.tick(START)).toBe(true);
  expect(log.tick(START)).toBe(false);
  expect(log.list()).toMatchObject([{ state: "unknown" }]);
  // A row that failed with an unknown fate isn't final: the log has to go on asking for it, also
  // after the job.
  row = { status: "sent", data: { result: { order: 7 } } };
  log.tick(START);
  expect(log.list()).toMatchObject([{ state: "ok", result: "Order terkirim: order bersyarat" }]);
});

test("a conditional order that its EA may have taken is told as not sent once the EA has dropped it", () => {
  let data: object = { runner: "ea" };
  // Built on each call, so that the log sees the data as they stand at that tick. Cancelled with
  // nothing but the runner "ea", the row tells nothing new and the doubt stays; the reason given
  // below settles it as not sent.
  const row = () => ({ kind: "conditional", status: "cancelled", created_at: new Date().toISOString(), data });
  log = new AiActivity(undefined, undefined, () => row() as unknown as AutomationRow);
  // The call failed but names the conditional order. outcomeOf passes that id on as waits, and by
  // it the log can follow the row.
  call("set_conditional_order", START, { ok: false, text: "no answer", fate: "unknown", conditional: 4 });
  log.end("terminal", START);
  expect([log.tick(START), log.list()[0].state]).toEqual([false, "unknown"]);
  data = { runner: "ea", ended_at: "2027-01-01T10:00:00Z", why: [because("conditional_taken_back")] };
  expect(log.tick(START)).toBe(true);
  expect(log.list()).toMatchObject([{ state: "failed", result: "Tidak ada order yang terkirim" }]);
  expect(log.list()[0].reason).toContain("tidak terkirim");
});

test("a refused order doesn't deny the one that went out before it", () => {
  call("quick_order", START, sent({ executed: true, mode: "LIVE", result: { order: 7 } }));
  call("quick_order", START, { ok: false, text: "too much", fate: "refused" });
  // While the job runs its newest step is told, here the refusal; when it is over, the order that
  // went out counts for more.
  expect(log.list()).toMatchObject([{ state: "running", result: expect.stringContaining("Tidak dilakukan: ") }]);
  log.end("terminal", START);
  expect(log.list()).toMatchObject([{ state: "ok", result: expect.stringContaining("Order terkirim: ") }]);
});

// The reason decides, not the fate "refused" that all three share. order_unread makes the step
// unsure, unless isTold is true: then it is an ordinary refusal. order_on_its_way marks the step
// as spent, so the job is neither failed nor in doubt.
test.each<[string, Reason, object]>([
  [
    "may have been sent",
    because("order_unread", { account: "a", tools: "get_positions", orders: "BUY" }),
    { state: "unknown", result: "Order mungkin sudah terkirim: periksa posisi Anda" },
  ],
  [
    "was sent and told",
    because("order_unread", { account: "a", tools: "get_positions", orders: "BUY", isTold: true }),
    { state: "failed", result: "Tidak ada order yang terkirim" },
  ],
  [
    "is on its way",
    because("order_on_its_way", { account: "a", tools: "get_positions", orders: "BUY" }),
    { state: "done", result: "Selesai tanpa order" },
  ],
])("an order that is refused since an earlier one %s doesn't tell that none was sent", (_, reason, ending) => {
  call("quick_order", START, { ok: false, text: "look first", fate: "refused", why: [reason] });
  log.end("terminal", START);
  expect(log.list()).toMatchObject([ending]);
});

test("all conditional orders of a job are counted while it goes on, also after a refused one", () => {
  // One row stands for every id, so both orders change together when it is replaced below.
  let row: object = { kind: "conditional", status: "pending" };
  log = new AiActivity(undefined, undefined, () => row as AutomationRow);
  for (const id of [4, 5]) call("set_conditional_order", START, sent({ id, status: "pending" }));
  call("set_conditional_order", START, { ok: false, text: "one like it waits" });
  // The refused third order is newer, but the line goes on telling of the two that wait.
  expect(log.list()).toMatchObject([{ state: "running", result: "2 order bersyarat menunggu" }]);
  row = { kind: "conditional", status: "sent", data: { result: { order: 7 } } };
  log.tick(START);
  expect(log.list()).toMatchObject([{ state: "running", result: "Order terkirim: order bersyarat" }]);
});

// Token "a" belongs to the first preview; the refusal after it has none. What the lookup tells of
// "a" decides the ending. Just when that was declined too has the job failed, and then the reason
// is the later one, "too much".
test.each<[string, ReturnType<BecameOf>, object]>([
  [
    "was sent",
    { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result: { order: 7 } } },
    { state: "ok", result: "Order terkirim: SELL 0,1 XAUUSD" },
  ],
  [
    "may have been sent",
    { ok: false, error: "no answer", fate: "unknown" },
    { state: "unknown", result: "Order mungkin sudah terkirim: periksa posisi Anda" },
  ],
  ["still waits", "open", { state: "done", result: "Selesai menyiapkan order" }],
  ["was declined", { ok: false, error: "declined", fate: "refused" }, { state: "failed", reason: "too much" }],
])("of an order that %s from the slip, a later refusal doesn't tell otherwise", (_, became, ending) => {
  log = new AiActivity(undefined, (token) => (token === "a" ? became : undefined));
  call("preview_order", START, {
    args: { symbol: "XAUUSD", side: "sell", volume: 0.1 },
    ...sent({ confirm_token: "a" }),
  });
  call("preview_order", START, { ok: false, text: "too much" });
  log.end("terminal", START);
  expect(log.list()).toMatchObject([ending]);
});

test("an order that its user sends from the slip after the job is told as sent", () => {
  let became: ReturnType<BecameOf> = "open";
  log = new AiActivity(undefined, () => became);
  const args = { symbol: "XAUUSD", side: "sell", volume: 0.1 };
  call("preview_order", START, { args, ...sent({ confirm_token: "a" }) });
  log.end("terminal", START);
  // The lookup says "open", as it did before, so nothing has changed.
  expect(log.tick(START)).toBe(false);
  became = { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result: { order: 7 } } };
  // The first tick takes over what became of the order, although the job has ended; the second has
  // nothing new to find.
  expect([log.tick(START), log.tick(START)]).toEqual([true, false]);
  expect(log.list()).toMatchObject([{ state: "ok", result: "Order terkirim: SELL 0,1 XAUUSD" }]);
});

// The same sent outcome ends the job of the team's guard as done and that of an outside client as
// ok.
test.each<[string, string, string, ReturnType<BecameOf>, object]>([
  ["close of the team's guard", "guard_close_position", "team:guard:4", SENT, { state: "done" }],
  ["order that went out", "quick_order", "mcp", SENT, { state: "ok" }],
  ["order that never came", "quick_order", "mcp", { ok: false, error: "gone", fate: "refused" }, { state: "failed" }],
])("the lost answer to a %s is no more news once the log knows of it", (_, tool, source, known, ending) => {
  let became: ReturnType<BecameOf> = { ok: false, error: "no answer", fate: "unknown" };
  log = new AiActivity(undefined, (token) => (token === "a" ? became : undefined));
  // The record brings the token itself, so the log can ask what became of the call though no
  // preview was recorded.
  call(tool, START, { source, ok: false, text: "no answer", fate: "unknown", token: "a" });
  log.end(source, START);
  // The lookup knows no more than the call did, so tick returns false and the doubt stays.
  expect([log.tick(START), log.list()]).toMatchObject([false, [{ state: "unknown" }]]);
  became = known;
  expect([log.tick(START), log.list()]).toMatchObject([true, [ending]]);
});

test.each([
  ["before", SENT, "Order terkirim: BUY 0,1 XAUUSD"],
  ["after", SENT, "Order terkirim: BUY 0,1 XAUUSD"],
  ["after", { ok: false, error: "gone", fate: "refused" } as const, "Tidak ada order yang terkirim"],
])("an order that was found %s its AI is refused another one is in no doubt any more", (when, known, told) => {
  const doubt = "Order mungkin sudah terkirim: periksa posisi Anda";
  // The refusal below says that an earlier order is unread, which would put the job in doubt. If
  // the lookup knows by then what became of that order, no doubt may come back; if it learns it
  // later, the next tick has to lift it.
  let became: ReturnType<BecameOf> = { ok: false, error: "no answer", fate: "unknown" };
  log = new AiActivity(undefined, (token) => (token === "a" ? became : undefined));
  const order = { args: { symbol: "XAUUSD", side: "buy", volume: 0.1 } };
  call("preview_order", START, { ...order, ...sent({ confirm_token: "a" }) });
  const lost = { ok: false, text: "no answer", fate: "unknown", token: "a" } as const;
  call("confirm_trade", START, { args: { confirm_token: "a" }, ...lost });
  if (when === "before") became = known;
  const why = [because("order_unread", { account: "a", tools: "get_positions", orders: "BUY" })];
  call("preview_order", START, { ...order, ok: false, text: "look first", why });
  if (when === "after") expect(log.list()).toMatchObject([{ result: doubt }]);
  became = known;
  log.tick(START);
  // While the job runs, the test just asks that the doubt is gone; the exact line is checked after
  // the end.
  expect(log.list()[0].result).not.toBe(doubt);
  log.end("terminal", START);
  expect(log.list()).toMatchObject([{ result: told }]);
});

test("the lost answer to an order from the slip is told while its AI goes on", () => {
  let became: ReturnType<BecameOf> = "open";
  log = new AiActivity(undefined, () => became);
  call("preview_order", START, sent({ confirm_token: "a" }));
  // The preview went well and is in no doubt itself; that comes from the lookup alone, and tick
  // brings it in while the job still runs.
  became = { ok: false, error: "no answer", fate: "unknown" };
  expect([log.tick(START), log.tick(START)]).toEqual([true, false]);
  const result = "Order mungkin sudah terkirim: periksa posisi Anda";
  expect(log.list()).toMatchObject([{ state: "running", result }]);
});

test("conditional orders that wait are told with their account, unless they are on several", () => {
  // The row has no account here, so what is told comes from the answers of the calls.
  log = new AiActivity(undefined, undefined, () => ({ kind: "conditional", status: "pending" }) as AutomationRow);
  call("set_conditional_order", START, sent({ id: 4, account: "Demo:1" }));
  expect(log.list()).toMatchObject([{ result: "1 order bersyarat menunggu", account: "Demo:1" }]);
  call("set_conditional_order", START, sent({ id: 5, account: "Real:2" }));
  log.end("terminal", START);
  // Two accounts can't be told as one, so the job names none rather than the last.
  expect(log.list()).toMatchObject([{ result: "2 order bersyarat menunggu", account: undefined }]);
});

test("a conditional order that MT5 has sent on another account is told with that one", () => {
  let row: object = { kind: "conditional", status: "pending", account: "Demo:1" };
  log = new AiActivity(
    (account) => account,
    undefined,
    () => row as AutomationRow,
  );
  call("set_conditional_order", START, sent({ id: 4, account: "Demo:1" }));
  // done_on outweighs the account on which the order was set: the job and its step both move from
  // "Demo:1" to "Real:2".
  row = { ...row, status: "sent", data: { result: { order: 7 }, done_on: "Real:2" } };
  log.tick(START);
  expect(log.list()).toMatchObject([{ account: "Real:2", steps: [{ more: "Akun Real:2, tiket 7" }] }]);
});

// conditionalOutcome decides most rows. A failed one is read like a failed confirmation, with its
// own fate. A cancelled one has nothing to tell, so the job is done without an order. With the
// runner "ea" and a recent creation it gives undefined instead, and the order is still told as
// waiting.
test.each<[string, object, object]>([
  ["waits", { status: "pending" }, { state: "done", result: "1 order bersyarat menunggu" }],
  [
    "was sent",
    { status: "sent", data: { result: { order: 7 } } },
    { state: "ok", result: "Order terkirim: order bersyarat XAUUSD", steps: [{}, { more: "tiket 7" }] },
  ],
  [
    "was refused in the end",
    { status: "failed", data: { error: "too late", fate: "refused" } },
    { state: "failed", result: "Tidak ada order yang terkirim", reason: "too late" },
  ],
  [
    "may have been sent",
    { status: "failed", data: { error: "no answer", fate: "unknown" } },
    { state: "unknown", result: "Order mungkin sudah terkirim: periksa posisi Anda" },
  ],
  ["was cancelled", { status: "cancelled", data: {} }, { state: "done", result: "Selesai tanpa order" }],
  [
    "was cancelled while its expert was away",
    { status: "cancelled", created_at: new Date().toISOString(), data: { runner: "ea" } },
    { state: "done", result: "1 order bersyarat menunggu" },
  ],
])("a conditional order that %s is told as that, also after its job", (_, row, ending) => {
  let now: object = { status: "pending" };
  log = new AiActivity(
    undefined,
    undefined,
    () => ({ kind: "conditional", account: "Real:2", ...now }) as AutomationRow,
  );
  const args = { symbol: "XAUUSD" };
  // Refused before the one that waits, to show that this failure doesn't decide how the job is
  // told. It is also why the expected steps begin with an empty object.
  call("set_conditional_order", START, { args, ok: false, text: "too much" });
  call("set_conditional_order", START, { args, ...sent({ id: 4, status: "pending" }) });
  expect(log.list()).toMatchObject([{ state: "running", result: "1 order bersyarat menunggu" }]);
  log.end("terminal", START);
  expect(log.list()).toMatchObject([{ state: "done", result: "1 order bersyarat menunggu" }]);
  now = row;
  log.tick(START);
  expect(log.list()).toMatchObject([ending]);
});

test("a conditional order isn't told as waiting while the MT5 that keeps it is away", () => {
  let away = false;
  const row = { kind: "conditional", account: "Real:2", status: "pending" } as AutomationRow;
  log = new AiActivity(
    undefined,
    undefined,
    () => row,
    () => away,
  );
  call("set_conditional_order", START, sent({ id: 4, status: "pending" }));
  log.end("terminal", START);
  const told = ["1 order bersyarat menunggu", "MT5 tidak terhubung: order bersyarat mungkin sudah terkirim"];
  // The loop assigns the variable that the fourth lookup reads. Number(away) picks the text, 0 for
  // there and 1 for away, and the last round shows that the warning goes again.
  for (away of [false, true, false]) {
    log.tick(START);
    expect(log.list()).toMatchObject([{ state: "done", result: told[Number(away)] }]);
  }
});

test("an AI that confirms what its user has sent already is not told as an order that was refused", () => {
  // spent outweighs the fate "refused"; without it the job would end as failed, like any other
  // refused order.
  call("confirm_trade", START, { ok: false, text: "already used", fate: "refused", spent: true });
  log.end("terminal", START);
  expect(log.list()).toMatchObject([{ state: "done" }]);
});

test("two outside clients that work at once have a job each", () => {
  call("get_positions", START, { source: "mcp", client: "manager" });
  call("get_candles", START, { source: "mcp", client: "analyst" });
  call("get_positions", START, { source: "mcp", client: "manager" });
  // A job belongs to a source together with its client. The manager's second call joins its first
  // job without moving it up, as the list goes by when a job began, the newest first.
  expect(log.list().map(({ client, steps }) => [client, steps.length])).toEqual([
    ["analyst", 1],
    ["manager", 2],
  ]);
});
