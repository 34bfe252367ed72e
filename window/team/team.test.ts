/*
 * Feeds small hand-made team cases to the functions that word and draw them, and compares the
 * result with literal Indonesian text. The fixtures build on one another: a plan, what was sent
 * for it and what was decided on its risk go into a default case, and a test overrides only the
 * fields that it is about. The same case is often given to several functions at once, so that
 * their answers can't drift apart. Expected numbers and times are in Indonesian notation, with a
 * comma for decimals and a dot in clocks.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, onTestFinished, test, vi } from "vitest";
import type { TeamExecution, TeamPlan } from "../../shared/team.ts";
import { canCancel, caseToShow, type ShownCase, sameAgain, waitsForUser } from "./cases.ts";
import { noteView, type ShownNote } from "./notes.ts";
import { teamPlanLines } from "./plan-lines.ts";
import { SideColumn } from "./side.tsx";
import { teamStageCards } from "./stages.ts";
import { teamCaseStatusLine, teamShortStatus } from "./status.ts";
import { minutesSecondsText, runOutcomeText } from "./texts.ts";

/**
 * Built from local date parts, so that the clock reads 09.30 in whatever time zone the tests run.
 * Month 0 is January.
 */
const at = new Date(2026, 0, 5, 9, 30).toISOString();

/**
 * Both ends of the entry are equal, so one price is told instead of a range. The 45 minutes turn
 * 09.30 into the "batal sendiri 10.15" expected below.
 */
const plan: TeamPlan = {
  side: "BUY",
  order_type: "limit",
  entry_from: 1995,
  entry_to: 1995,
  sl: 1985,
  tps: [2010, 2020.5],
  risk_percent: 1,
  reasoning: "Tren naik.",
  confidence: "medium",
  valid_minutes: 45,
};
/**
 * The lot differs on purpose from the approved 0.08 and the weighed 0.1: an expected "0,06" proves
 * that the text took it from the execution.
 */
const sent: TeamExecution = {
  tickets: [7, 8],
  lot: 0.06,
  price: 1995,
  sent_at: at,
  filled_at: null,
  closed_at: null,
  profit: null,
  r: null,
};
const closed = { ...sent, closed_at: at, profit: -60, r: -1 };
/**
 * A risk that nobody has decided on yet: a lot is there, but neither a decision nor an approved
 * lot.
 */
const unweighed = { checks: [], lot: 0.1, decision: null, reason: null, approved_lot: null, approval_expires_at: null };
/**
 * The const assertion keeps the decision a literal type; as a plain string it would not fit the
 * risk of a case.
 */
const reduced = { ...unweighed, decision: "approve_reduced", approved_lot: 0.08, approval_expires_at: at } as const;
const vetoed = { ...unweighed, decision: "reject", reason: "Berita dekat." } as const;

/**
 * The overrides are spread last, so even an explicit null wins over a default. The merge is
 * shallow: a given risk or plan replaces the whole one, which is why rows spread the fixtures
 * themselves.
 */
const caseOf = (fields: Partial<ShownCase>): ShownCase => ({
  id: 1,
  symbol: "XAUUSDm",
  request: "cari setup",
  mode: "advisor",
  challenger: false,
  simulated: false,
  status: "new",
  outcome: null,
  summary: null,
  trigger: "user",
  plan,
  challenge: null,
  risk: reduced,
  execution: null,
  review: null,
  deadline: null,
  usage: {},
  created_at: at,
  updated_at: at,
  turn: null,
  sending: false,
  notes: [],
  reminder: "",
  ...fields,
});

// A row holds the overrides, the short status, the sentence with its small print, and the states
// of the six stage cards in order. The second state is "pending" in the first row, the one with a
// challenger, and "skip" in the others.
test.each<[Partial<ShownCase>, short: string, line: string, stages: string]>([
  [
    { plan: null, risk: unweighed, challenger: true },
    "Mulai",
    "Analis sedang membaca pasar XAUUSD.",
    "now pending pending pending pending pending",
  ],
  [
    { status: "approved" },
    "Menunggu Eksekusi Anda",
    "Disetujui: BUY limit 0,08 XAUUSD. Menunggu Eksekusi Anda. berlaku sampai 09.30",
    "ok skip ok now pending pending",
  ],
  [
    { status: "approved", sending: true },
    "Mengirim order",
    "Disetujui: BUY limit 0,08 XAUUSD. Aplikasi mengirim order.",
    "ok skip ok now pending pending",
  ],
  [
    { status: "approved", sending: true, summary: "Periksa MT5." },
    "Order mungkin sudah terkirim",
    "Periksa MT5.",
    "ok skip ok now pending pending",
  ],
  [
    { status: "waiting_entry", execution: sent },
    "Menunggu entry",
    "BUY limit 0,06 XAUUSD di 1.995 terpasang. Menunggu harga. batal sendiri 10.15",
    "ok skip ok now pending pending",
  ],
  [
    { status: "waiting_entry", execution: sent, summary: "Belum bisa dibatalkan." },
    "Order belum bisa dibatalkan",
    "Belum bisa dibatalkan.",
    "ok skip ok now pending pending",
  ],
  [
    { status: "waiting_entry", execution: sent, plan: { ...plan, valid_minutes: 1440 } },
    "Menunggu entry",
    "BUY limit 0,06 XAUUSD di 1.995 terpasang. Menunggu harga. batal sendiri 6 Jan, 09.30",
    "ok skip ok now pending pending",
  ],
  [
    { status: "active", execution: sent, summary: "SL belum digeser." },
    "SL belum sesuai rencana",
    "BUY 0,06 XAUUSD terbuka di 1.995. SL 1.985, TP 2.010 / 2.020,5. SL belum digeser.",
    "ok skip ok ok now pending",
  ],
  [
    { status: "reviewing", outcome: "rejected", risk: vetoed },
    "Ditolak risiko",
    "Ditolak risiko: Berita dekat.",
    "ok skip no skip skip now",
  ],
  [
    { status: "done", outcome: "executed", execution: closed },
    "Selesai, −1R",
    "Posisi BUY 0,06 XAUUSD ditutup. Hasil −60 USC (−1R).",
    "ok skip ok ok ok skip",
  ],
  [
    { status: "done", outcome: "failed", summary: "Waktu habis", plan: null, risk: unweighed },
    "Gagal",
    "Gagal: Waktu habis. Tidak ada order yang dikirim.",
    "no skip skip skip skip skip",
  ],
  [
    { status: "done", outcome: "failed", summary: "Order hilang.", execution: sent },
    "Gagal",
    "Order hilang.",
    "ok skip ok ok skip skip",
  ],
  [
    { status: "done", outcome: "taken_over", summary: "SL diubah.", taken_by: "mcp:Claude" },
    "Diambil alih AI “Claude”",
    "SL diubah.",
    "ok skip ok skip skip skip",
  ],
  [
    { status: "done", outcome: "expired", summary: "Persetujuan habis." },
    "Order tidak dikirim",
    "Persetujuan habis.",
    "ok skip ok skip skip skip",
  ],
  [
    { status: "done", outcome: "expired", summary: "Order dibatalkan.", execution: sent },
    "Harga tidak sampai",
    "Order dibatalkan.",
    "ok skip ok ok skip skip",
  ],
  [
    { status: "done", outcome: "cancelled", summary: "Dibatalkan oleh Anda." },
    "Dibatalkan",
    "Dibatalkan oleh Anda.",
    "ok skip ok skip skip skip",
  ],
])("case %# is told alike in the list, the sentence and the stages", (fields, short, line, stages) => {
  // Only Date is frozen, and real timers go on. With today fixed to the fixture's day, 10.15
  // stands without a date, while 1440 minutes later reads "6 Jan, 09.30".
  vi.useFakeTimers({ now: new Date(at), toFake: ["Date"] });
  // Registered before the assertions, so that the real clock comes back even when one of them
  // throws.
  onTestFinished(() => void vi.useRealTimers());
  const one = caseOf(fields);
  // The small print is optional; its empty default and the trim below keep a row without it free
  // of a trailing space.
  const { text, small = "" } = teamCaseStatusLine(one, "USC");
  const states = teamStageCards(one).map(({ state }) => state);
  // The short status takes flat fields instead of the execution. They are derived here from the
  // same case: an expired one reads "Harga tidak sampai" if it was sent, and "Order tidak dikirim"
  // if not.
  expect(teamShortStatus({ ...one, sent: one.execution !== null, r: one.execution?.r ?? null }).text).toBe(short);
  expect([`${text} ${small}`.trim(), states.join(" ")]).toEqual([line, stages]);
});

test("a role that has tried and handed in nothing wasn't skipped", () => {
  // Usage is the only trace of the role's attempts, as the risk itself is still undecided.
  const tried = { calls: 2, tokens: 10, sessions: 2 };
  // The challenger is switched on too but has no usage, so its card still says "Dilewati", unlike
  // the third one.
  const one = caseOf({ status: "done", outcome: "failed", risk: unweighed, challenger: true, usage: { risk: tried } });
  expect(teamStageCards(one).map(({ sub }) => sub)).toEqual([
    "Rencana BUY limit",
    "Dilewati",
    "Tidak selesai",
    ...Array(3).fill("Dilewati"),
  ]);
});

test("an open case tells what is still open, at the levels that it has now", () => {
  const one = caseOf({ status: "active", execution: sent });
  // Without arguments this passes an empty list, not undefined. The cast lets positions through
  // that have only the fields used here.
  const line = (...open: object[]) => teamCaseStatusLine(one, "USC", open as never).text;
  // Ticket 8 is one of the case's two. Ticket 9 in the next line is not, so its volume of 5 must
  // not be added to the 0,02.
  const left = { ticket: 8, volume: 0.02, sl: 1996, tp: 2020.5 };
  // An empty list alone closes nothing: the sentence falls back to the lot of the execution and
  // the levels of the plan. A stop of 0 means none, told as "kosong".
  expect([line(), line(left, { ticket: 9, volume: 5, sl: 1, tp: 2 }), line({ ...left, sl: 0 })]).toEqual([
    "BUY 0,06 XAUUSD terbuka di 1.995. SL 1.985, TP 2.010 / 2.020,5.",
    "BUY 0,02 XAUUSD terbuka di 1.995. SL 1.996, TP 2.020,5.",
    "BUY 0,02 XAUUSD terbuka di 1.995. SL kosong, TP 2.020,5.",
  ]);
  // What the team has seen open and the window no longer does has closed; anything else may be listed late.
  const seen = { ...one, last_open_lot: 0.04 };
  // An empty list tells a close here, while undefined, no list at all, leaves the case open. Both
  // take 0,04 from the last open lot instead of 0,06 from the execution.
  expect([[], undefined].map((open) => teamCaseStatusLine(seen, "USC", open).text)).toEqual([
    "Posisi BUY 0,04 XAUUSD ditutup. Hasilnya sedang dibaca.",
    "BUY 0,04 XAUUSD terbuka di 1.995. SL 1.985, TP 2.010 / 2.020,5.",
  ]);
  // The sentence on the waiting lot must follow the targets, and the hint at the tab must end the
  // text.
  expect(teamCaseStatusLine({ ...one, still_waiting_lot: 0.04 }, "USC").text).toMatch(
    /2\.020,5\. 0,04 lot lagi masih menunggu harga\..*tab Pending\.$/,
  );
});

// The figures are the weighed lot and the one that goes out. The lot of a placed order outranks
// the approved one, so 0,03 replaces 0,08; when both figures are 0,1, one is shown.
test.each<[Partial<ShownCase>, string]>([
  [{}, "0,1 0,08"],
  [{ notes: [{ role: "app", kind: "order_placed", text: "", data: { lot: 0.03, was: 0.08 }, at }] }, "0,1 0,03"],
  [{ risk: { ...reduced, approved_lot: 0.1 } }, "0,1"],
])("the locked plan %# tells the lot that the app has sent, or would", (fields, lots) => {
  // The component is called as a plain function, outside a render, so a hook used directly in it
  // would throw here.
  const page = renderToStaticMarkup(SideColumn({ one: caseOf({ status: "active", ...fields }), board: undefined }));
  // Without tags the texts of neighbouring elements run together. "Aplikasi" right behind the lots
  // rules out a further figure, which the third row depends on.
  expect(page.replace(/<[^>]*>/g, "")).toMatch(new RegExp(`Lot\\s*${lots}Aplikasi`));
});

test("an approved order that has not left says that it waits for MT5", () => {
  const one = caseOf({ status: "approved", mode: "auto" });
  // The empty list stands for no open positions; the last argument tells whether MT5 is connected.
  // A case that is already being sent is worded as such even without the connection.
  const line = (linked: boolean, sending = false) => teamCaseStatusLine({ ...one, sending }, "USC", [], linked).text;
  expect([line(true), line(false), line(false, true)]).toEqual([
    "Disetujui: BUY limit 0,08 XAUUSD. Aplikasi mengirim order.",
    "Disetujui: BUY limit 0,08 XAUUSD. Belum dikirim: menunggu MT5 terhubung.",
    "Disetujui: BUY limit 0,08 XAUUSD. Aplikasi mengirim order.",
  ]);
});

test("a case whose order is on its way can't be sent again, but cancelled until it has a position", () => {
  // The pair tells whether the case waits for its user's press and whether it can be cancelled.
  // Automatic mode and an order under way each end the first but leave the second.
  const offered = (one: ShownCase) => [waitsForUser(one), canCancel(one)];
  expect(offered(caseOf({ status: "approved" }))).toEqual([true, true]);
  expect(offered(caseOf({ status: "approved", mode: "auto" }))).toEqual([false, true]);
  expect(offered(caseOf({ status: "approved", sending: true }))).toEqual([false, true]);
  expect(offered(caseOf({ status: "active" }))).toEqual([false, false]);
});

test("a case that is tried again waits for its user only if the whole case did, not one order of it", () => {
  // The default case is in advisor mode and keeps it. The other two, automatic now or once, hand
  // on no mode at all.
  const modes = [{}, { mode: "auto" }, { was_auto: true }] as const;
  expect(modes.map((one) => sameAgain(caseOf(one)).mode)).toEqual(["advisor", undefined, undefined]);
});

test("the selection passes over what could not be read, and comes to rest", () => {
  const cases = [
    { id: 3, status: "done" },
    { id: 2, status: "active" },
  ] as const;
  // Case 9 is selected though the list lacks it, and is tried first. Once it is unreadable, the
  // active case 2 comes before the finished 3, although 3 is listed first. Undefined at the end
  // stops the search, so failing reads can't go round in circles.
  const shown = [[], [9], [9, 2], [9, 2, 3]].map((unreadable) => caseToShow(9, cases, unreadable));
  expect(shown).toEqual([9, 2, 3, undefined]);
});

// A view names only the fields that its row is about. Arrays are still compared in full, so an
// empty list of tags asserts that there are none.
test.each<[ShownNote["role"], ShownNote["kind"], ShownNote["data"], object]>([
  [
    "risk",
    "approved",
    { lot: 0.08, was: 0.1, split: [0.04, 0.04] },
    { tone: "ok", verdict: "DISETUJUI, LOT DIKECILKAN", split: "Lot total 0,08, dibagi 0,04 + 0,04" },
  ],
  ["challenger", "challenge", { objections: [] }, { text: "Tidak ada keberatan.", automatic: false }],
  [
    "app",
    "filled",
    { tickets: [7, 8], lot: 0.06, was: 0.06 },
    {
      text: expect.stringContaining("persis sesuai rencana yang disetujui: BUY limit 0,06 XAUUSD, SL 1.985, TP 2.010"),
    },
  ],
  [
    "app",
    "filled",
    { tickets: [7, 8], lot: 0.06, was: 0.08 },
    { text: expect.stringContaining("tetapi lotnya turun dari 0,08: BUY limit 0,06 XAUUSD, SL 1.985") },
  ],
  ["app", "filled", { tickets: [7], lot: 0.03 }, { text: expect.stringContaining("hanya 1 dari 2 order") }],
  ["app", "filled", { price: 1995 }, { role: "executor", automatic: true, text: "Entry terisi di 1.995." }],
  ["app", "filled", { price: 1995, lot: 0.01, of: 0.03 }, { text: "0,01 dari 0,03 lot terisi di 1.995." }],
  ["app", "closed", { profit: null, r: null }, { role: "guard", text: "Posisi ditutup.", tags: [] }],
  ["app", "closed", { profit: 0, r: null }, { text: "Posisi ditutup. Hasil +0 USC." }],
  [
    "app",
    "closed",
    { closers: [7, 8].map((ticket) => ({ ticket, reason: "CLIENT" })) },
    { tags: ["ditutup manual di MT5"] },
  ],
  [
    "app",
    "closed",
    {
      closers: [
        { ticket: 7, reason: "TP" },
        { ticket: 8, reason: "EXPERT", own: true, ai: "mcp:Claude" },
        { ticket: 9, reason: "EXPERT", own: true, by_user: true },
      ],
    },
    { tags: ["#7: kena TP", expect.stringMatching(/^#8: ditutup ZUV, dari .*Claude/), "#9: Anda tutup di ZUV"] },
  ],
  [
    "app",
    "closed",
    {
      closers: [
        { ticket: 7, reason: "CLIENT", lot: 0.01 },
        { ticket: 7, reason: "TP", lot: 0.03 },
      ],
    },
    { tags: ["0,01 lot ditutup manual di MT5", "0,03 lot kena TP"] },
  ],
  [
    "guard",
    "guard",
    { action: "moved_stop", sl: 1995 },
    { automatic: false, tags: ["Stop dirapatkan ke 1.995", "Keputusan AI"] },
  ],
  ["app", "guard", null, { role: "guard", automatic: true, text: "as stored" }],
  ["user", "taken_over", null, { role: "user", automatic: false, text: "as stored" }],
])("a note by %s of the kind %s", (role, kind, data, view) => {
  // The marker text shows up in the view where a note's stored words are used, as in the last two
  // rows; elsewhere the wording is made from the data.
  expect(noteView({ role, kind, data, text: "as stored", at }, caseOf({}), "USC")).toMatchObject(view);
});

test("a plan that waits has its lines on its symbol's chart, whatever the broker's suffix", () => {
  // Two different entry prices give two lines, "dari" and "sampai", and a single target is
  // labelled TP without a number.
  const range = { ...plan, entry_to: 1997, tps: [2010] };
  // Case 2 has no levels and case 1 another symbol, so neither draws a line. The suffixes ".pro"
  // and "m" must not keep case 4 off the chart.
  const cases = [
    { id: 4, symbol: "XAUUSD.pro", status: "approved", levels: plan },
    { id: 3, symbol: "XAUUSD", status: "risk_review", levels: range },
    { id: 2, symbol: "XAUUSD", status: "active", levels: null },
    { id: 1, symbol: "EURUSD", status: "approved", levels: plan },
  ] as const;
  // The approved plan is drawn in full, the one still under risk review dimmed.
  expect(teamPlanLines({ cases }, "XAUUSDm").map(({ id, label, price, dim }) => [id, label, price, dim])).toEqual([
    ["team:4:e", "Tim #4 BUY entry", 1995, false],
    ["team:4:sl", "Tim #4 SL", 1985, false],
    ["team:4:tp0", "Tim #4 TP1", 2010, false],
    ["team:4:tp1", "Tim #4 TP2", 2020.5, false],
    ["team:3:e", "Tim #3 BUY entry dari", 1995, true],
    ["team:3:e2", "Tim #3 BUY entry sampai", 1997, true],
    ["team:3:sl", "Tim #3 SL", 1985, true],
    ["team:3:tp0", "Tim #3 TP", 2010, true],
  ]);
});

test("clocks, endings and limits in words", () => {
  // A negative time counts as zero, and 187,000 ms are 187 seconds, 3 minutes and 7 seconds.
  expect([-500, 187_000, 3_600_000].map(minutesSecondsText)).toEqual(["0.00", "3.07", "60.00"]);
  // The cost is the number right before "USD", not the count of turns. A line without a cost gives
  // the ending alone.
  expect(["success, 3 turns, 0.0123 USD", "error_max_turns"].map(runOutcomeText)).toEqual([
    "Selesai, setara 0,0123 USD",
    "Berhenti sebelum selesai",
  ]);
});
