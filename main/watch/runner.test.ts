/*
 * Runs WatchRunner against an in-memory store and real child processes, under a clock that only
 * the test moves. office builds one such setup: a test changes world, calls after to move the
 * clock and tick the runner, waits with ended for the processes to exit, and reads the outcome
 * from rounds, events and told. Two kinds of time are thus at work: deadlines and schedules follow
 * world.now, while processes start and exit in real time. The last test needs none of this and
 * drives watchNotes alone.
 */
import { spawn } from "node:child_process";
import { expect, onTestFinished, test, vi } from "vitest";
import type { WatchEvent } from "../../core/watch/job.ts";
import { WatchStore } from "../../core/watch/store/store.ts";
import type { WatchConfig } from "../../shared/watch.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { goldWatch } from "../../test/watch-plan.ts";
import { DeskSessions } from "../seats/sessions.ts";
import { StartQueue } from "../seats/start-queue.ts";
import { SeatTokens } from "../seats/tokens.ts";
import { watchNotes } from "./notes.ts";
import { WatchRunner } from "./runner.ts";

// Real Node processes are started, and single waits may take up to 15 seconds.
vi.setConfig({ testTimeout: 30_000 });
const MINUTE = 60_000;
/**
 * Keeps a session alive for longer than a test may last, so that it ends only when it is killed.
 */
const STAYS = "setTimeout(() => {}, 60000)";
const nothing = () => {};

/** At 08:00 WIB; sessions run `world.script`, and the test moves the clock and reports for them. */
function office() {
  // Read through closures at each call, so a change counts from the runner's next question on.
  const world = {
    now: Date.parse("2026-03-02T01:00Z"),
    script: STAYS,
    parallel: 10,
    held: "",
    reaches: true,
    netting: false,
    closed: [""],
    bid: 2000,
  };
  const now = () => world.now;
  const watches = new WatchStore(":memory:", nothing);
  const events: string[] = [];
  const told: string[] = [];
  const sessions = new DeskSessions({
    ...{ dir: freshFolder(), tokens: new SeatTokens(), starts: new StartQueue(), now, log: nothing },
    shim: { command: "", args: [], env: {} },
    // Runs the script in Node in place of an AI. The script is read at launch: changing it leaves
    // sessions that already run as they are.
    launch: () => spawn(process.execPath, ["-e", world.script]),
  });
  const runner = new WatchRunner({
    ...{ watches, sessions, now, onChanged: nothing, log: nothing },
    market: {
      isNetting: async () => world.netting,
      closed: async () => world.closed,
      prices: async () => new Map([["XAUUSD", world.bid]]),
    },
    accounts: { get: () => undefined },
    context: { preferences: () => [], withdrawnStrategies: () => [], wishes: () => [] },
    language: () => "id",
    reaches: () => world.reaches,
    held: () => world.held,
    parallel: () => world.parallel,
    onEvent: ({ kind }) => events.push(kind),
    onStuck: (id, why) => told.push(`${id}: ${why}`),
  });
  // Kills the sessions a test leaves running, also when the test fails.
  onTestFinished(() => runner.stop());
  runner.start();
  return {
    ...{ world, watches, runner, events, told },
    // Saving under a name that exists changes that watch and keeps its id; the test of a watch
    // changed during its round relies on this.
    watch: (config?: Partial<WatchConfig>, name = "Gold") =>
      watches.save("Demo:1", name, goldWatch(config), "user", { enabled: true, now: now() }).id,
    // Zero ticks again at the same moment, and a negative number sets the clock back.
    after(minutes: number) {
      world.now += minutes * MINUTE;
      return runner.tick();
    },
    ended: () => vi.waitUntil(() => runner.running === 0, 15_000),
    /** Oldest first. */
    rounds: (id: number) =>
      watches.rounds
        .of(id, 20)
        .map(({ status, summary }) => summary || status)
        .reverse(),
  };
}

test("a late round is not made up for, and a reason to skip is written once", async () => {
  const { watch, after, rounds, world, watches, runner } = office();
  const id = watch();
  await after(7.1);
  // The round due at 01:05 is 2.1 minutes late, past the two minutes it may wait, so it is dropped
  // without a trace and the next stays on the 01:10 beat.
  expect([rounds(id), watches.get(id)?.next_at]).toEqual([[], "2026-03-02T01:10:00.000Z"]);
  world.held = "paused";
  await after(3);
  await after(5);
  // Two rounds came due while held, at 01:10 and 01:15, but only one "paused" is written.
  expect([rounds(id), runner.runNow(id)]).toEqual([["paused"], "paused"]);
  world.held = "";
  await after(5);
  expect([rounds(id), runner.runNow(id)]).toEqual([["paused", "running"], "Putaran sebelumnya masih berjalan."]);
});

test("a round that is due while the terminal is gone waits two minutes for it", async () => {
  const { watch, after, rounds, world, watches } = office();
  const [short, long] = [watch({ every_min: 60 }, "short"), watch({ every_min: 120 }, "long")];
  world.reaches = false;
  await after(60);
  await after(1.9);
  // 1.9 minutes late, the round still waits: nothing is written and next_at stays at the due time.
  expect([rounds(short), watches.get(short)?.next_at]).toEqual([[], "2026-03-02T02:00:00.000Z"]);
  world.reaches = true;
  await after(0.1);
  expect(rounds(short)).toEqual(["running"]);
  world.reaches = false;
  await after(58);
  await after(2.1);
  // Due at 03:00 and 2.1 minutes late, the long watch gives up with a reason. Its next round
  // counts from the due time, 03:00 plus two hours, not from the moment it gave up.
  expect([rounds(long), watches.get(long)?.next_at]).toEqual([
    ["Akun pantauan ini belum terhubung ke MT5."],
    "2026-03-02T05:00:00.000Z",
  ]);
});

test("a watch waits two minutes for a seat; a session ends after its grace or its time", async () => {
  const { watch, after, rounds, world, watches, events, ended } = office();
  world.parallel = 1;
  const [first, second, third] = ["a", "b", "c"].map((name) => watch({ every_min: 60 }, name));
  await after(60);
  expect([first, second].map(rounds)).toEqual([["running"], []]);
  // Reports in the AI's place. The process itself runs on, so the first tick below notes that the
  // round is over, and the next, 30 seconds later, is past the 20 seconds of grace and kills it.
  watches.report(watches.rounds.running(first)!.id, { summary: "Flat.", findings: [], actions: [] }, world.now);
  await after(0);
  await after(0.5);
  await ended();
  await after(0);
  await after(2);
  // Each try moves the clock four more minutes, until the second session is past its deadline and
  // its process has really exited.
  await vi.waitUntil(() => after(4).then(() => events.length === 2), { timeout: 15_000, interval: 200 });
  expect([first, second, third].map((id) => rounds(id)[0])).toEqual([
    "Flat.",
    "AI tidak selesai dalam batas waktu putaran.",
    "Terlalu banyak putaran berjalan bersamaan (batas 1).",
  ]);
  // The third watch never got a session, so there are two events for three watches.
  expect([events, watches.rounds.get(1)]).toMatchObject([["report", "failed"], { model: "haiku" }]);
});

// The first text contains the digits 429 but is no limit message, and must count as an ordinary
// failure. The second, said at 08:05, holds rounds back for 30 minutes, so the round at 08:10
// names 08.35.
test.each([
  ["Gold stands at 3,429.", "Sesi AI berakhir tanpa melaporkan hasil."],
  ["usage limit reached", "Batas pemakaian AI tercapai. Dicoba lagi pukul 08.35 WIB."],
])("after a session that says %s the next round is: %s", async (said, next) => {
  const { watch, after, rounds, world, ended, runner } = office();
  world.script = `console.log(${JSON.stringify(said)})`;
  const id = watch();
  for (let round = 0; round < 2; round++) await after(5).then(ended);
  expect(rounds(id)[1]).toBe(next);
  runner.liftQuotaHold();
  await after(5);
  // Read right after the tick, before the new process has exited.
  expect(rounds(id)[2]).toBe("running");
});

test("an AI that can't work is told once, and its card says so until a round succeeds", async () => {
  const { watch, after, world, ended, watches, told } = office();
  const both = [watch(), watch({}, "other")];
  const [signedOut, noReport] = [
    "Claude Code belum masuk ke akun. Buka Claude Code sekali dan masuk, lalu coba lagi.",
    "Sesi AI berakhir tanpa melaporkan hasil.",
  ];
  const [offline, out] = ["API Error: Connection error.", "Invalid API key. Please run /login"];
  // Each row is one round of both watches: what the AI says, the reason then shown, and how many
  // notes were told so far. A vague failure counts from the second time on, being signed out at
  // once. A new reason is told again, the same one isn't, and two watches with one trouble make
  // one note.
  for (const [said, stuck, times] of [
    [offline, undefined, 0],
    [offline, noReport, 1],
    [out, signedOut, 2],
    [out, signedOut, 2],
    ["", undefined, 2],
    [out, signedOut, 3],
  ] as const) {
    world.script = `console.log(${JSON.stringify(said)})`;
    await after(5);
    const report = { summary: "Flat.", findings: [], actions: [] };
    // The row with no text is the round that succeeds: it is reported before its process exits,
    // which clears the trouble for both watches.
    if (!said) for (const { id } of watches.rounds.allRunning()) watches.report(id, report, world.now);
    await ended();
    expect([...both.map((id) => watches.rounds.stuck(id)?.why), told.length]).toEqual([stuck, stuck, times]);
  }
  expect(told[1]).toContain(signedOut);
  // Counted from the sixth round, at 30 minutes, since the success before it ended the earlier
  // trouble.
  expect(watches.rounds.stuck(both[0])?.since).toBe("2026-03-02T01:30:00.000Z");
});

test("a session that ends while its terminal is gone is told as such", async () => {
  const { watch, after, rounds, world, ended } = office();
  // Lives just long enough for the terminal to go away during the session; had it been away
  // before, no round would have begun.
  world.script = "setTimeout(() => {}, 300)";
  const id = watch();
  await after(5);
  world.reaches = false;
  await ended();
  expect(rounds(id)).toEqual(["Sesi AI berakhir tanpa melaporkan hasil, karena MT5 tidak terhubung."]);
});

test("on a netting account, where it can't enter by itself, a watch asks no AI", async () => {
  const { watch, after, rounds, world } = office();
  world.netting = true;
  const [alone, asking] = [watch({ entry: "auto" }, "alone"), watch({ entry: "ask" }, "asking")];
  await after(5);
  expect([rounds(alone), rounds(asking)]).toEqual([[expect.stringMatching(/^Ini akun netting/)], ["running"]]);
});

test("closed and quiet markets cost no round, and a slow drift adds up", async () => {
  const { watch, after, rounds, world, ended } = office();
  world.script = "";
  const [both, quiet] = [
    watch({ skip_closed: true, symbols: ["XAUUSD", "EURUSD"] }, "both"),
    watch({ skip_quiet: true }),
  ];
  // The first bid has nothing to be measured against, so the round runs, and one open symbol is
  // enough for the other watch. 2000.6 is 0.6 from 2000, under the limit of 2000 * 0.0005 = 1, and
  // is skipped. 2001.2 is still measured against 2000, as the skipped round set no new mark: 1.2
  // is over the limit, though the last step was only 0.6.
  for (const [bid, ...closed] of [[2000, "XAUUSD"], [2000.6, "XAUUSD", "EURUSD"], [2001.2]] as [
    number,
    ...string[],
  ][]) {
    Object.assign(world, { bid, closed });
    await after(5).then(ended);
  }
  const ran = "Sesi AI berakhir tanpa melaporkan hasil.";
  expect([both, quiet].map(rounds)).toEqual([
    [ran, "Pasar sedang tutup.", ran],
    [ran, "Pasar nyaris tidak bergerak sejak putaran terakhir.", ran],
  ]);
});

test("a round whose watch is changed meanwhile ends, and the next one begins at once by what is wanted now", async () => {
  const { watch, after, rounds, runner, events } = office();
  const id = watch({ every_min: 60 });
  runner.runNow(id);
  // A new interval alone doesn't make the running round outdated; the changed brief below does.
  watch({ every_min: 120 });
  await after(0);
  expect(rounds(id)).toEqual(["running"]);
  watch({ brief: "Only buy." });
  await after(0);
  await vi.waitUntil(() => events.length > 0, 15_000);
  expect(rounds(id)).toEqual(["Pantauan ini diubah selagi AI menganalisa.", "running"]);
  // One more tick must neither end the new round nor open a second one beside it.
  await after(0);
  expect(runner.running).toBe(1);
});

test("a round ends with the program, or at its next start", async () => {
  const { watch, rounds, runner, watches, events } = office();
  const id = watch();
  runner.runNow(id);
  await runner.stop();
  // Leaves a running round without a session, as a crash would. start closes it with the same
  // words that stop gave the first, and neither raises an event.
  watches.rounds.begin(id, 0);
  runner.start();
  expect([rounds(id), events]).toEqual([Array(2).fill("Aplikasi ditutup saat putaran ini berjalan."), []]);
});

test("a clock that is set back keeps no watch waiting", async () => {
  const { watch, after, world, watches, runner } = office();
  world.script = "console.log('usage limit reached')";
  const id = watch();
  // The first jump only drops a round that is hours late; the one five minutes on runs and hits
  // the limit. Back at 01:05, both next_at and the hold would lie some seven hours ahead if they
  // were kept.
  await after(7 * 60).then(() => after(5));
  await vi.waitUntil(() => runner.quotaHold, 15_000);
  await after(-7 * 60);
  expect([watches.get(id)?.next_at, runner.quotaHold]).toEqual(["2026-03-02T01:10:00.000Z", null]);
});

test("a round whose end could not be written down ends at the next look", async () => {
  const { watch, after, rounds, watches } = office();
  const id = watch();
  // A round in the store that no session belongs to. Left running, it would keep the watch from
  // beginning another.
  watches.rounds.begin(id, 0);
  await after(5);
  expect(rounds(id)).toEqual(["Sesi AI berakhir tanpa melaporkan hasil.", "running"]);
});

test("the same refusal is a note once in half an hour; a sent order always is", () => {
  const shown: string[] = [];
  let minutes = 0;
  const note = watchNotes(
    ({ body }) => shown.push(body),
    () => minutes * MINUTE,
  );
  // At 29 minutes "lot 1,25" differs from the first refusal only in its figure and is held back;
  // at 30 the hold is just over, so "lot 2" is shown. "skipped" has no title and makes no note.
  const told: [number, WatchEvent["kind"], string][] = [
    [0, "refused", "lot 0.1"],
    [29, "refused", "lot 1,25"],
    [29, "refused", "spread 3"],
    [29, "skipped", "passed"],
    [29, "sent", "bought"],
    [29, "sent", "bought"],
    [30, "refused", "lot 2"],
  ];
  for (const [at, kind, text] of told) {
    minutes = at;
    note({ kind, text, watch: undefined, finding: undefined });
  }
  expect(shown).toEqual(["lot 0.1", "spread 3", "bought", "bought", "lot 2"]);
});
