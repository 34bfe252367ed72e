/*
 * Checks the texts and decisions that the automation screen draws from tasks, conditional orders
 * and trade plans. The fixtures are partial records, cast where the type asks for more, with the
 * fields that matter to the case. Expected texts are Indonesian, apart from one test that switches
 * the language and puts it back. Where a result depends on the time, a fixed `now` is passed in,
 * so the outcome doesn't hang on the clock.
 */
import { expect, test } from "vitest";
import { CUT_SHORT } from "../../core/automation/records.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { because } from "../../shared/refusals/refusals.ts";
import { taskText } from "../../shared/task-text.ts";
import {
  type Conditional,
  canReschedule,
  conditionalBlock,
  conditionalDetails,
  conditionalOrderText,
  conditionalPassed,
  conditionalReceipt,
  conditionalStatus,
  conditionalTrouble,
  conditionalWhen,
  type Plan,
  planDetails,
  planText,
  runNowQuestion,
  type Task,
  taskSkipNote,
  taskStatus,
  waitsFor,
} from "./texts.ts";

test("a limit order's own wait has no end, and what would refuse a waiting one is told", () => {
  // The pending order that the later cases vary by one or two fields.
  const order = { order: { type: "limit" }, status: "pending", runs_in: "mt5" } as Conditional;
  const why = [{ code: "algo_trading_off", facts: {} }] as const;
  // `why` is passed along but leaves no trace here: the reason belongs to `conditionalBlock`, and
  // the row would otherwise tell it twice.
  expect(conditionalDetails({ ...order, why })).toBe(
    "dijaga EA di MT5, di broker menunggu sampai terisi atau dibatalkan",
  );
  const sent = { ...order, status: "sent" };
  // Once sent, the sentence about waiting is gone. Without `order_now` nothing takes its place;
  // with "closed" the end of the position is told.
  expect([undefined, "closed"].map((now) => conditionalDetails({ ...sent, order_now: now } as Conditional))).toEqual([
    "",
    "sudah terisi, posisinya sudah ditutup",
  ]);
  expect(conditionalBlock({ ...order, why })).toMatch(/^Diblokir: Algo Trading mati\./);
  // A block needs both a reason and an order that still waits: the first has no `why`, the second
  // has failed already.
  expect([conditionalBlock(order), conditionalBlock({ status: "failed", why })]).toEqual(["", ""]);
  // It doesn't go on after the pause.
  expect(conditionalBlock({ ...order, why: [because("conditional_paused")] })).toMatch(/dijeda\. .*habis terpakai\.$/);
});

test("an order whose level is passed before its candle closes says when it leaves", () => {
  const condition = { type: "close_above", level: 3260.5, timeframe: "H1" };
  const order = { condition, order: { type: "market" } } as Conditional;
  // Without `level_passed` there is nothing to tell, even though the condition is one that waits
  // for a candle.
  expect(conditionalPassed(order)).toBe("");
  expect(conditionalPassed({ ...order, level_passed: "above" })).toBe(
    "Harga sudah di atas 3260,5. Kalau tetap di sana, order dikirim saat candle H1 menutup, di harga saat itu.",
  );
  // With a reason in the way the order leaves only if the block is over by then, so the sentence
  // must name that condition.
  const why = [{ code: "algo_trading_off", facts: {} }] as const;
  expect(conditionalPassed({ ...order, level_passed: "above", why })).toContain(
    "blokirnya sudah berakhir, order dikirim",
  );
});

// The fate "unknown" outweighs the status: failed and expired then both read as unsure, since
// calling the order dead could lead its user to send it again. With the fate "refused" a failed
// order reads plainly as failed.
test.each<[string, Conditional["fate"], string]>([
  ["triggered", undefined, "Mengirim order"],
  ["dry_run", undefined, "Divalidasi broker, tidak dikirim"],
  ["failed", "refused", "Gagal"],
  ["failed", "unknown", "Belum pasti: periksa di MT5"],
  ["expired", "unknown", "Belum pasti: periksa di MT5"],
  ["cancelled", undefined, "Dibatalkan"],
])("a conditional order that is %s with the fate %s reads %s", (status, fate, text) => {
  expect(conditionalStatus({ status, fate }).text).toBe(text);
});

test("a conditional order whose MT5 is away isn't told as one that waits", () => {
  // Waits as long as nothing else is known; each case below adds what makes that doubtful.
  const row = { status: "pending", fate: undefined };
  expect(conditionalStatus(row)).toEqual({ tone: "waiting", text: "Menunggu harga" });
  // The status is still "pending", but the tone goes from waiting to unsure, because an order can
  // have left while MT5 was away.
  expect(conditionalStatus({ ...row, maybe_sent: "away" })).toEqual({
    tone: "unsure",
    text: "MT5 tidak terhubung: mungkin sudah terkirim",
  });
  // An order that runs in the app has nobody to guard it while its account is away. The details
  // must be empty then, or they would name a guard next to a status that denies one.
  const unwatched = { ...row, unwatched: "away", order: { type: "market" }, runs_in: "app" } as Conditional;
  expect([conditionalStatus(unwatched).text, conditionalDetails(unwatched)]).toEqual([
    "Akun tidak terhubung: tidak ada yang menjaga order ini",
    "",
  ]);
  // Cancelling doesn't settle it while the EA still has the order, so the text keeps both facts.
  expect(conditionalStatus({ ...row, status: "cancelled", maybe_sent: "kept" })).toEqual({
    tone: "unsure",
    text: "Dibatalkan, tetapi belum dihapus dari EA: mungkin terkirim",
  });
});

test("a conditional order that was given up tells when, though it never left", () => {
  const expires_at = "2026-03-04T05:00:00Z";
  // The order was neither triggered nor filled in any of the cases, so the time must come from
  // `ended_at` or `expires_at`.
  const when = (status: string, ended_at?: string) =>
    conditionalWhen({ status, expires_at, triggered_at: undefined, filled_at: undefined, ended_at });
  // `ended_at` is told as the time of record, an expired order falls back to the end of its
  // validity, and a cancelled one without an end gets a dash. The patterns fix the leading words
  // and leave the date's format open.
  expect([when("failed", "2026-03-02T05:00:00Z"), when("expired"), when("cancelled")]).toEqual([
    expect.stringMatching(/^tercatat .*2/),
    expect.stringMatching(/^berlaku sampai .*4/),
    "–",
  ]);
});

// A market order names no type or price. A stop order has two prices that must not be mixed up:
// its own, 4795, after the @, and the level that sets it off, 4800.
test.each([
  [{ type: "market" }, "SELL 0,01 XAUUSD bila harga di bawah 4800"],
  [{ type: "stop", price: 4795 }, "SELL STOP 0,01 XAUUSD @ 4795 bila harga di bawah 4800"],
])("a conditional order of %j reads: %s", (kind, text) => {
  const order = { side: "SELL", volume: 0.01, ...kind };
  const condition = { type: "price_below", level: 4800 };
  expect(conditionalOrderText({ symbol: "XAUUSD", order, condition } as Conditional)).toBe(text);
});

test("in English an order whose time is over reads as over, and the team has its English name", () => {
  // The language is shared by the whole module, so it is set back at the end; the tests that
  // follow expect Indonesian.
  setLang("en");
  // The stored prompt begins with the Indonesian team name. The English result shows that the text
  // is built from `team` and not copied from the prompt.
  const task = { prompt: "Tim Trading AI, XAUUSD: look", team: { symbol: "XAUUSD", request: "look" } };
  expect(taskText(task as Task)).toBe("AI Trading Team, XAUUSD: look");
  expect(conditionalStatus({ status: "expired", fate: undefined }).text).toBe("Expired");
  setLang("id");
});

// The level is 2401.5 and the order a BUY, so a higher fill is worse: 2460.5 is 59 above it and is
// told, while 2401.2 is below it and gets no remark. A fill price of 0 isn't a price, so just the
// ticket is named. A result that can't be read and an order that was merely validated have no
// receipt.
test.each([
  ["sent", { order: 7, fill_price: 2401.2 }, "Tiket 7. Terisi di 2401,2."],
  ["sent", { order: 7, fill_price: 2460.5 }, "Tiket 7. Terisi di 2460,5, 59 lebih buruk dari levelnya."],
  ["sent", { order: 7, fill_price: 0 }, "Tiket 7"],
  ["sent", "not readable", ""],
  ["dry_run", { order: 7, fill_price: 2401.2 }, ""],
])("a conditional order that is %s with the reply %j has the receipt %j", (status, result, text) => {
  const waited = { condition: { type: "price_above", level: 2401.5 }, order: { side: "BUY", type: "market" } };
  expect(conditionalReceipt({ status, result, ...waited } as Conditional)).toBe(text);
});

// Each row has the status, the stored result, the status text and the note. The same "pending"
// reads as having run after a task was handed over, but as waiting after a skip or a stop. "done"
// isn't enough for "Sudah berjalan" either: a task whose last time was missed, or that went to the
// AI without MT5, reads "Selesai" and has a note with the reason.
test.each([
  ["pending", "sent to the terminal AI", "Terakhir: berjalan", ""],
  ["pending", "skipped: the market is closed", "Menunggu", "Terakhir dilewati: pasar sedang tutup"],
  ["pending", "skipped: trading by AI is paused", "Menunggu", "Terakhir dilewati: AI sedang dijeda"],
  ["done", "playing the routine", "Sudah berjalan", ""],
  ["pending", "stopped at step 1: no such workspace", "Menunggu", "Terakhir berhenti sebelum selesai"],
  [
    "done",
    "missed: the app was not open",
    "Selesai",
    "Terakhir terlewat: pada waktunya aplikasi tidak terbuka, atau komputer tidur",
  ],
  [
    "missed",
    "missed: the app was open at its time",
    "Terlewat",
    "Terakhir terlewat: ZUV terbuka pada waktunya, tetapi belum bisa memulainya",
  ],
  [
    "missed",
    "skipped: another case on the symbol is open",
    "Terlewat",
    "Terakhir dilewati: ada peluang lain yang masih berjalan di simbol ini",
  ],
  ["missed", "missed: MT5 was not connected", "Terlewat", "Terakhir terlewat: MT5 tidak terhubung pada waktunya"],
  [
    "done",
    "sent to the terminal AI, without MT5",
    "Selesai",
    "Terakhir diserahkan ke AI tanpa MT5: lihat apa yang belum dikerjakan",
  ],
  ["missed", "missed: no AI was running", "Terlewat", "Terakhir terlewat: tidak ada AI yang berjalan di Terminal"],
])("a task that ran before, is %s and last told %j reads %s", (status, last_result, text, note) => {
  // The count stays at 2 in every case, so the differences can come only from the status and the
  // last result.
  const task = { status, runs: 2, last_result };
  expect([taskStatus(task).text, taskSkipNote(task)]).toEqual([text, note]);
});

test("a task says at once that it is being started, and that it has begun", () => {
  // The stored result tells of the run before. `starts_now` and `under_way` must win over it, and
  // the last case, with neither, shows the old text again.
  const task = { status: "pending", runs: 1, last_result: "sent to the terminal AI" };
  const read = [{ starts_now: true }, { under_way: true }, {}].map((how) => taskStatus({ ...task, ...how }).text);
  expect(read).toEqual(["Segera dimulai", "Sudah dimulai", "Terakhir: berjalan"]);
});

test("a task whose case failed or that was cut short doesn't read as one that ran, and one that was refused tells the reason", () => {
  const ran = { status: "done", runs: 1, last_result: "opening the team case" };
  // The task itself is done, but its case failed, so the text must not claim a run that went well.
  const failed = { ...ran, case: { id: 3, status: "done", outcome: "failed" } as const };
  // Uses the constant of the core records and not a copy of its words, so that a change of the
  // wording there is followed here.
  const cut = { ...ran, last_result: CUT_SHORT, cut_short: "run it again" };
  expect([taskStatus(cut).text, taskSkipNote(cut)]).toEqual([
    "Mungkin belum selesai",
    "Terakhir terputus: periksa apa yang belum dikerjakan",
  ]);
  expect([taskStatus(ran).text, taskStatus(failed).text]).toEqual(["Sudah berjalan", "Selesai"]);
  expect(taskSkipNote(failed)).toBe("Terakhir: peluangnya gagal. Lihat di Tim");
  // The result says the prompt was sent, yet something in it was refused. That alone makes the
  // status unsure, and the reason is quoted as it stands.
  const refused = { ...ran, last_result: "sent to the terminal AI", refused: ["Tidak ditutup: semua posisi"] };
  expect([taskStatus(refused).text, taskSkipNote(refused)]).toEqual([
    "Mungkin belum selesai",
    "Terakhir ada yang belum terlaksana: Tidak ditutup: semua posisi",
  ]);
  // With a coded reason the note is built from its facts, here case number 3, and the word after
  // "skipped:" isn't used.
  const why = [{ code: "symbol_has_case", facts: { number: 3, symbol: "XAUUSD" } }] as const;
  expect(taskSkipNote({ last_result: "skipped: busy", why })).toMatch(/^Terakhir dilewati: Tim masih .*#3/);
});

// `in` is the number of minutes until the next run. An hour ahead without a schedule asks whether
// to run now instead of later; at 0 the run is due and nothing is asked. A repeating task is asked
// about a double run at one minute but not at three. An order that was already sent raises the
// question even without a next run.
test.each<[string | undefined, Partial<Task> & { in?: number }]>([
  ["Jalankan sekarang, bukan nanti?", { in: 60 }],
  [undefined, { in: 0 }],
  ["Jalankan dua kali?", { in: 1, schedule: { kind: "repeat", times: ["08:00"] } }],
  [undefined, { in: 3, schedule: { kind: "repeat", times: ["08:00"] } }],
  [undefined, {}],
  ["Jalankan lagi?", { orders_sent: 1 }],
])("before a run at once its user is asked %j for %o", (title, { in: minutes, ...task }) => {
  const now = Date.parse("2026-03-02T08:00:00Z");
  // Compared with undefined and not tested for truth, since 0 minutes is a case of its own: due
  // now, not without a next run.
  const next_run = minutes === undefined ? null : new Date(now + minutes * 60_000).toISOString();
  expect(runNowQuestion({ schedule: null, next_run, ...task }, now)?.title).toBe(title);
});

test("a sent order tells how its position opened otherwise", () => {
  const why = [{ code: "filled_in_part", facts: { filled: 0.04, volume: 0.1 } }];
  // The position was opened in part, 0.04 of 0.1 lots, so a sent order can still have something to
  // tell; without a reason the text is empty.
  expect(conditionalTrouble({ status: "sent", result: { order: 7, why } })).toBe("Baru terisi 0,04 dari 0,1 lot.");
  expect(conditionalTrouble({ status: "sent", result: { order: 7 } })).toBe("");
});

test("a task whose time has come waits for its account's terminal, then a prompt for an AI, and a routine for the screen", () => {
  const now = Date.parse("2026-03-02T08:00:00Z");
  // Due for one minute at `now`, with neither routine nor team: a plain prompt.
  const task = { status: "pending", next_run: "2026-03-02T07:59:00.000Z", routine: undefined, team: undefined };
  const routine = { ...task, routine: "Morning" };
  // `cutOff` has its terminal online but no broker behind it, which must count as much as a
  // terminal that is away.
  const [online, cutOff] = [true, false].map((brokerUp) => ({ online: true, brokerUp }));
  const away = { account: { online: false, brokerUp: null }, shown: false };
  const prompts = [away.account, cutOff, online, undefined].map((account) => waitsFor(task, { ...away, account }, now));
  // The first two wait for MT5. The last has no account at all, so there is no terminal to wait
  // for and the AI is next, as for the connected one.
  expect(prompts).toEqual(["mt5", "mt5", "ai", "ai"]);
  // A routine on an account that is away waits for MT5 first, though the screen isn't shown
  // either: the order of the checks matters.
  expect(waitsFor(routine, away, now)).toBe("mt5");
  expect(waitsFor(routine, { account: online, shown: false }, now)).toBe("screen");
  // Connected and shown, it has nothing left to wait for.
  expect(waitsFor(routine, { account: online, shown: true }, now)).toBeUndefined();
  // One minute before its time a task waits for nothing but the clock, and below a missed one no
  // longer waits, even with the terminal away.
  expect(waitsFor({ ...task, next_run: "2026-03-02T08:01:00.000Z" }, away, now)).toBeUndefined();
  expect(waitsFor({ ...task, status: "missed" }, away, now)).toBeUndefined();
});

test("a paused task that runs once can be given another time, since its own may have passed", () => {
  const once = { kind: "once" } as Task["schedule"];
  // A missing schedule counts as running once, so null is accepted like "once", while a paused
  // repeating task is refused.
  const paused = [null, once, { kind: "repeat" } as Task["schedule"]];
  expect(paused.map((schedule) => canReschedule({ status: "paused", schedule }))).toEqual([true, true, false]);
  // Being a single run isn't enough: a task that is done can't be given another time this way.
  expect(canReschedule({ status: "done", schedule: once })).toBe(false);
});

test("prices have the reader's decimal sign", () => {
  // Mixes whole and broken prices: 4812 must stay without a decimal sign, while 4810.5 gets a
  // comma. As the comma is taken, the targets are separated by a semicolon.
  const plan = {
    id: 1,
    side: "BUY",
    symbol: "XAUUSD",
    entry_from: 4810.5,
    entry_to: 4812,
    sl: 4800.25,
    tps: [4850.5, 4900],
  };
  expect(planText(plan as Plan)).toBe("#1 BUY XAUUSD 4810,5 – 4812");
  expect(planDetails(plan as Plan)).toBe("SL 4800,25. TP 4850,5; 4900");
  // Has a stop loss but no targets and no longer waits, so the stop loss is all that the details
  // hold.
  const order = { order: { type: "market", sl: 4800.25 }, status: "sent" };
  expect(conditionalDetails(order as Conditional)).toBe("SL 4800,25");
});
