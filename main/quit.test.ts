/*
 * Drives Quit through a fake toolkit and compares the order of events: questions, service stops
 * and the end all go into one list. A test makes a program with scripted answers, quits it or
 * closes its window, lets the pending promises settle and then reads the list. Other tests call
 * quitQuestion alone and check which text names which waiting work. The expected texts are
 * Indonesian, so the language is set before each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { QuitQuestion } from "../desktop/application.ts";
import { setLang } from "../shared/i18n/t.ts";
import { NOTHING_WAITS, type Waiting } from "./awake.ts";
import { Quit, quitQuestion } from "./quit.ts";

beforeEach(() => setLang("id"));

const waits = (counts: Partial<Waiting>): Waiting => ({ ...NOTHING_WAITS, ...counts });

/** The toolkit's side: a quit asks, and ends the program when nobody holds it. */
function program(
  answers: number[],
  waiting = 1,
  lastWork?: (limitMs: number) => Promise<unknown>,
  closes?: () => Promise<number>,
  sends?: Promise<unknown>,
) {
  const said: string[] = [];
  let relaunching = false;
  // Plays one "before-quit" event: unless Quit holds it during the call, the program counts as
  // ended. A completed quit passes here at least twice, since Quit calls the app again once its
  // services have stopped, and that pass isn't held.
  const request = (forced = false) => {
    let held = false;
    const question: QuitQuestion = { forced, hold: () => (held = true) };
    quit.asked(question);
    if (!held) said.push(relaunching ? "started again" : "ended");
  };
  const app = {
    quit: () => request(),
    // Quit calls this after the services have stopped, so the request isn't held and is noted as
    // "started again".
    relaunch() {
      relaunching = true;
      request();
    },
  };
  const quit = new Quit({
    app,
    question: () => quitQuestion(waits({ plans: waiting }), 0, false),
    ask: async ({ message }) => {
      said.push(message);
      // Answers are used up in order, 0 to stay and 1 to leave. Without one the question stays
      // open for good, so only the work it waits for can settle it.
      return answers.shift() ?? new Promise(() => {});
    },
    sends: () => sends,
    closes: () => closes,
    lastWork: () => lastWork,
    stay: () => said.push("stays"),
    log: () => {},
  });
  quit.atEnd("core", async () => {
    said.push("core stops");
    await null;
    said.push("core stopped");
  });
  // Part of each program made here: Quit logs the rejection and goes on, so it holds up neither
  // the core nor the end.
  quit.atEnd("broken", () => Promise.reject(new Error("broken")));
  // An immediate runs after the queued promise steps, so one wait covers asking, stopping and
  // ending, as long as no timer or unsettled promise is in the way.
  const settled = () => new Promise(setImmediate);
  return { quit, app, request, said, settled };
}

const ASKED = "1 otomasi masih menunggu";
const STOPPED = ["core stops", "core stopped"];

test("the user is asked once, and everything has stopped before the end", async () => {
  const { app, said, settled } = program([1]);
  app.quit();
  // Comes while the question is open: it is held too, but puts no second question.
  app.quit();
  await settled();
  expect(said).toEqual([ASKED, ...STOPPED, "ended"]);
});

test("a restart that the user declined doesn't come back at the next quit", async () => {
  const { quit, app, said, settled } = program([0, 1]);
  quit.relaunch();
  await settled();
  // Taking the entries out leaves the list empty, so the last expectation sees the second quit
  // alone.
  expect(said.splice(0)).toEqual([ASKED, "stays"]);
  expect(quit.begun).toBe(false);
  app.quit();
  await settled();
  // Had the wish to relaunch survived the answer to stay, this would finish with "started again".
  expect(said).toEqual([ASKED, ...STOPPED, "ended"]);
});

test("without anything waiting, or when the system ends it, the program asks nobody", async () => {
  const idle = program([], 0);
  expect(idle.quit.mayClose()).toBe(true);
  idle.quit.relaunch();
  const forced = program([]);
  // One automation waits here, so an unforced quit would ask. A forced one skips the question but
  // is still held until the services have stopped.
  forced.request(true);
  await forced.settled();
  expect(idle.said).toEqual([...STOPPED, "started again"]);
  expect(forced.said).toEqual([...STOPPED, "ended"]);
});

test("a service that never stops doesn't keep the program", async () => {
  // Only setTimeout is faked, because settled needs the real setImmediate. The jump of 10,000 ms
  // below passes the stop limit of 4500 ms.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { quit, app, said, settled } = program([], 0);
  quit.atEnd("hanging", () => new Promise(() => {}));
  app.quit();
  await settled();
  expect(said).toEqual(STOPPED);
  vi.advanceTimersByTime(10_000);
  await settled();
  expect(said).toEqual([...STOPPED, "ended"]);
});

test("closing the window asks in it, and keeps it until the answer", async () => {
  const { quit, said, settled } = program([1]);
  // The answer false has already started the quit, so the window needs to ask for nothing more.
  expect(quit.mayClose()).toBe(false);
  await settled();
  expect(said).toEqual([ASKED, ...STOPPED, "ended"]);
  expect(quit.mayClose()).toBe(true);
});

test.each([
  ["ends", () => Promise.resolve()],
  ["fails", () => Promise.reject(new Error("too late"))],
])("the services run on until the window's last work %s", async (_, outcome) => {
  let end = () => {};
  // Stays pending until end is called, and only then takes the outcome of its row.
  const work = new Promise<void>((resolve) => (end = resolve)).then(outcome);
  const { quit, said, settled } = program([], 0, () => work);
  expect(quit.mayClose()).toBe(false);
  await settled();
  // Nothing waits, so nobody is asked and the quit has begun. It is still finishing rather than
  // stopping, which lets the window send its last work through the services.
  expect([said.length, quit.begun, quit.stopping]).toEqual([0, true, false]);
  end();
  await settled();
  expect(said).toEqual([...STOPPED, "ended"]);
  expect(quit.stopping).toBe(true);
});

// The columns are the user's answers, the positions left open, what is said after the first
// question, and whether the program ends. An undefined answer leaves its question open: in the
// second row the closing question gets none, 2 positions remain, and the 0 answers the question
// about those. Undefined positions mean that the closing never gets through.
test.each([
  ["ends once all are closed", [], 0, [], true],
  ["says what is open all the same", [undefined, 0], 2, ["2 posisi belum ditutup", "stays"], false],
  ["can go at once", [1], undefined, [], true],
])("a quit while positions are being closed %s", async (_, answers, left, then, ends) => {
  let end = (_: number) => {};
  const through = new Promise<number>((resolve) => (end = resolve));
  const { app, said, settled } = program(answers as number[], 0, undefined, () => through);
  app.quit();
  app.quit();
  // Read without a wait, since with no automation to ask about first, the question is put within
  // the quit call itself.
  expect(said.splice(0)).toEqual(["ZUV masih menutup posisi"]);
  if (left !== undefined) end(left);
  await settled();
  expect(said).toEqual([...then, ...(ends ? [...STOPPED, "ended"] : [])]);
});

test("waiting automations are named before the AI team's cases", () => {
  // One plan and one order at an expert add up to 2. The running case goes unnamed, as
  // quitQuestion returns before it looks at the cases.
  expect(quitQuestion(waits({ plans: 1, inExperts: 1 }), 1, true)?.message).toBe("2 otomasi masih menunggu");
  expect(quitQuestion(NOTHING_WAITS, 3, true)?.message).toBe("3 peluang Tim Trading AI masih berjalan");
  expect(quitQuestion(NOTHING_WAITS, 0, true)).toBeUndefined();
});

test("quick clicks that wait are named first, and what else would stop after them", () => {
  const question = quitQuestion(waits({ plans: 2 }), 0, true, 3);
  expect(question?.message).toBe("3 klik Beast masih antre");
  // The question without the clicks is built as well, and its message becomes a paragraph of its
  // own, closed with a full stop, ahead of its detail.
  expect(question?.detail).toMatch(/tidak dikirim lagi\.\n\n2 otomasi masih menunggu\.\n\nJika keluar/);
});

test.each([
  [
    "a cancelled order that its expert may still send",
    { removals: 1 },
    /^1 order bersyarat yang sudah dibatalkan .* MUNGKIN terkirim/,
  ],
  [
    "which conditional orders are sent by nobody, and which by the experts",
    { watchedHere: 2, inExperts: 1 },
    /^2 order .* dijaga ZUV tidak dikirim selama ZUV tertutup.*\n\n1 order .* dijaga EA tetap berjalan/,
  ],
  [
    "which of the experts' orders may go against what their user has written",
    { inExperts: 2, unheard: 1 },
    /^2 order .* dijaga EA tetap .*\n\n1 di antaranya mungkin bertentangan/,
  ],
  [
    "which of the experts' orders a pause holds",
    { inExperts: 3, unsent: 2 },
    /^2 order .* dijaga EA tidak dikirim selama order AI dijeda.*\n\n1 order .* dijaga EA tetap berjalan/,
  ],
  [
    "what stays off on an account that MT5 has left",
    { strayed: [{ label: "101", stops: 1, targets: 0, alerts: 2 }] },
    /^Di akun 101: stop otomatis yang tidak berjalan 1, alert EA .* 2\. Kalau ZUV tertutup saat MT5 kembali/,
  ],
  ["nothing of the experts' orders where they keep none", { watchedHere: 1 }, /^1 order .* dijaga ZUV [^E]*$/],
])("the question tells %s", (_, counts, told) => {
  // Most patterns are anchored at the start, so parts with a count of zero must vanish without
  // leaving blank paragraphs. With 3 orders at the experts and 2 unsent, the part on those that
  // keep running counts 3 - 2 = 1. The last pattern allows no capital E after its opening, which
  // rules out a later paragraph on the EA.
  expect(quitQuestion(waits(counts), 0, true)?.detail).toMatch(told);
});

test("the question names a way to put the window away that doesn't end the program", () => {
  expect(quitQuestion(waits({ plans: 1 }), 0, true)?.detail).toContain("tutup jendelanya saja.");
  expect(quitQuestion(waits({ plans: 1 }), 0, false)?.detail).toContain("minimalkan saja jendelanya.");
});

test("a grid that is being sent goes out as a whole before the program ends, unless its user leaves all the same", async () => {
  let resolve = () => {};
  const sent = new Promise<void>((end) => (resolve = end));
  const waits = program([], 0, undefined, undefined, sent);
  waits.app.quit();
  await waits.settled();
  // Here mayClose requests another quit, yet the list still holds one question, because the first
  // is open.
  expect([waits.quit.mayClose(), waits.said]).toEqual([false, ["ZUV masih mengirim ke MT5"]]);
  resolve();
  await waits.settled();
  expect(waits.said.slice(1)).toEqual([...STOPPED, "ended"]);

  // These sends never settle, so only the answer 1 can end this program.
  const leaves = program([1], 0, undefined, undefined, new Promise(() => {}));
  leaves.app.quit();
  await leaves.settled();
  expect(leaves.said).toEqual(["ZUV masih mengirim ke MT5", ...STOPPED, "ended"]);
});
