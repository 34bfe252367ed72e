/*
 * Runs a real `TeamCoordinator` on the test core, with each AI seat played by a small Node process
 * or by the test itself. `office()` wires the two: a change in the team store pokes the
 * coordinator, whose passes seat roles, look at the broker and announce events. A test opens or
 * approves a case, hands in for a role through `handIn`, and then polls until the case, its notes
 * or the sessions show the result. Time has two sources: polls run on real time, while deadlines
 * follow `clock`, which tests push on through `clock.ahead`. Cases made before `start()` stand for
 * those that an earlier run left behind.
 */
import { spawn } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { begin, callerNamed } from "../../core/call/call.ts";
import { remember } from "../../core/team/moves/order.ts";
import { toAdvisor } from "../../core/team/to-advisor.ts";
import type { TeamCase } from "../../shared/team.ts";
import { sleeper } from "../../test/sleep-at.ts";
import { teamCore } from "../../test/team-core.ts";
import { GOLD_PLAN, isOpening } from "../../test/team-plan.ts";
import { DeskSessions } from "../seats/sessions.ts";
import { SeatTokens } from "../seats/tokens.ts";
import { TeamCoordinator } from "./coordinator.ts";
import { teamNote } from "./events.ts";
import "../../test/owners-call.ts";

vi.setConfig({ testTimeout: 30_000 });
/**
 * Resolves with the first truthy value that `holds` gives, so callers can use the result; it
 * throws after 15 seconds of real time, whatever `clock` says.
 */
const until = <T>(holds: () => T) => vi.waitUntil(holds, { timeout: 15_000, interval: 10 });

/**
 * Outlives the 30 second limit of a test, so within one the process goes only when it is killed.
 */
const STAYS = "setTimeout(() => {}, 60000)";
const SILENT = "";
const NO_QUOTA = 'console.error("usage limit reached")';

/** A coordinator whose sessions run these scripts by role, and otherwise only stay; the test hands in for them. */
async function office(scripts: Record<string, string> = {}) {
  // The core needs its hook before a coordinator can exist. Until `start()` sets this, changes
  // poke nobody, which lets tests prepare cases that the coordinator then finds in its
  // constructor.
  let coordinator: TeamCoordinator | undefined;
  const core = await teamCore({ hooks: { onTeamChanged: () => coordinator?.poke() } });
  const { team, desk, rt, clock } = core;
  const tokens = new SeatTokens();
  const started: { role: string; token: string }[] = [];
  const notes: string[] = [];
  const bodies: string[] = [];
  const sessions = new DeskSessions({
    dir: join(core.folder, "team"),
    tokens,
    shim: { command: "", args: [], env: {} },
    launch({ args }) {
      // The launch arguments name no role: it is read from the name of the config file, and the
      // seat's token from its content. `started` keeps both in order of launch, so an index means
      // the same session in `roles()` and `seated()`.
      const file = args[args.indexOf("--mcp-config") + 1];
      const role = /\d+-([a-z]+)-\d+\.mcp/.exec(file)![1];
      started.push({ role, token: JSON.parse(readFileSync(file, "utf8")).mcpServers.zuv.env.ZUV_MCP_TOKEN });
      // The script is looked up at each launch, so a test that keeps the `scripts` object can
      // change a role's behaviour halfway.
      return spawn(process.execPath, ["-e", scripts[role] ?? STAYS]);
    },
    now: clock.now,
    log: () => {},
  });
  function start() {
    // `tickMs` shortens the pass and the tracking of orders to 10 ms, but not the guard's watch,
    // which stays at 20 seconds of `clock`. Tests that need a guard must therefore move the clock.
    const running = new TeamCoordinator({
      ...{ team, desk, context: rt.context, accounts: rt.book, sessions, now: clock.now, tickMs: 10 },
      prefs: () => ({ preset: "hemat", models: {}, language: "id" }),
      // A truthy answer ends cases that have no order and keeps guards asleep; without a pause the
      // falsy value passes through.
      held: () => rt.aiPause() && "paused",
      onEvent(event) {
        // Title and body are pushed together, so `notes[n]` and `bodies[n]` belong to the same
        // event.
        const { title, body } = teamNote(event, rt);
        notes.push(title);
        bodies.push(body);
      },
      onSessions: () => {},
      onEnded: () => {},
      log: () => {},
    });
    coordinator = running;
    // The promise of `stop()` is returned, so the test runner waits for the sessions to be stopped
    // before it goes on.
    onTestFinished(() => running.stop());
    running.start();
  }
  return {
    ...core,
    start,
    sessions,
    notes,
    bodies,
    roles: () => started.map(({ role }) => role),
    // Asks whether the token of the n-th launched session still binds; a session can lose its seat
    // while its process runs on.
    seated: (n: number) => tokens.bind(started[n].token, "one") !== undefined,
    // Gives the case as it was read once the status matched. A status that a case merely passes
    // through between two polls can be missed, so wait for one that lasts.
    reaches: (id: number, status: TeamCase["status"]) => until(() => team.need(id).status === status && team.need(id)),
    async handIn(id: number, role: string, tool: string, args: object) {
      // The role must be live before the test speaks for it. The call is then made in this process
      // under the seat's caller name, and the spawned script has no part in it.
      await until(() => coordinator?.live.some((live) => live.caseId === id && live.role === role));
      await begin(callerNamed(`team:${role}:${id}`), () => core.call(tool, { ...args }));
    },
  };
}

test.each([
  ["stays silent", SILENT, 2, "Analis tidak menyelesaikan gilirannya dalam dua kali coba: sesi berakhir tanpa"],
  ["has no quota", NO_QUOTA, 1, "Kuota Claude Code habis"],
])("a case whose analyst %s fails, and says why", async (_, analyst, sessions, why) => {
  const { start, open, reaches, notes } = await office({ analyst });
  start();
  const ended = await reaches(open(), "done");
  expect(ended).toMatchObject({
    outcome: "failed",
    summary: expect.stringContaining(why),
    usage: { analyst: { sessions } },
  });
  // The store has the case as done before the next pass announces it, so the note can come later
  // than the status.
  await until(() => notes.length);
  // One note in all: the first failed try is told in the case, not announced to the user.
  expect(notes).toEqual(["Tim: peluang XAUUSD gagal"]);
});

test("a session over its time is replaced; one that has handed in loses its seat at once and its life after the grace", async () => {
  const { start, open, clock, roles, told, handIn, seated, sessions } = await office();
  start();
  const id = open();
  await until(() => roles().length === 1);
  // Puts the first session past its six minutes without waiting for them; the pass that follows
  // kills it and the role gets its second try.
  clock.ahead += 6 * 60_000;
  await until(() => roles().length === 2);
  expect(told(id).at(-1)).toBe("Analis: tidak selesai dalam 6 menit. Dicoba sekali lagi.");
  await handIn(id, "analyst", "submit_analysis", GOLD_PLAN);
  await until(() => roles().length === 3);
  // Sessions 0 and 1 are the analyst's two tries, 2 is the risk role. Two processes still run: the
  // second analyst has no seat any more but is within its grace, and the risk session has just
  // begun.
  expect([seated(0), seated(1), seated(2), sessions.running]).toEqual([false, false, true, 2]);
  clock.ahead += 8000;
  await until(() => sessions.running === 1);
});

test("a case does without its challenger and its reviewer, and a failed hard check is a veto without a session", async () => {
  const { start, open, handIn, reaches, roles, kinds, notes } = await office({
    challenger: SILENT,
    reviewer: NO_QUOTA,
  });
  start();
  const id = open({ challenger: true });
  // So small a risk fails the hard check of the lot size. `#checkRisk` then hands in the rejection
  // itself, which is why no "risk" appears among the roles below.
  await handIn(id, "analyst", "submit_analysis", { ...GOLD_PLAN, risk_percent: 0.01 });
  expect((await reaches(id, "done")).summary).toMatch(/^Ditolak hitungan aplikasi: Ukuran lot \(risiko 0.01%/);
  // The challenger is tried twice, the reviewer once, since a used-up quota is not worth a second
  // try.
  expect(roles()).toEqual(["analyst", "challenger", "challenger", "reviewer"]);
  expect(kinds(id)).toEqual(["opened", "plan", "notice", "no_challenge", "veto", "no_review"]);
  expect(notes).toEqual(["Tim: XAUUSD ditolak manajer risiko"]);
});

test("the risk session of a second review keeps its seat when that of the first ends", async () => {
  const { start, open, handIn, roles, terminal, seated, clock, sessions, reaches } = await office();
  start();
  const id = open({ mode: "auto" });
  await handIn(id, "analyst", "submit_analysis", GOLD_PLAN);
  // At 2005 the approval leads to a second risk review in place of an order; back at 2000 the next
  // approval goes through.
  terminal.setPrice("XAUUSD", 2005);
  await handIn(id, "risk", "submit_risk_review", { decision: "approve", reason: "go" });
  await until(() => roles().length === 3);
  // Lets the grace of the first risk session run out. Both sessions have the same case and role,
  // so its end must not take the seat that now belongs to the second.
  clock.ahead += 8000;
  await until(() => sessions.running === 1);
  expect([roles()[2], seated(2)]).toEqual(["risk", true]);
  terminal.setPrice("XAUUSD", 2000);
  await handIn(id, "risk", "submit_risk_review", { decision: "approve", reason: "go" });
  await reaches(id, "active");
});

test("the pause cancels what has no order, waits for one that is on its way, and lets no further one go", async () => {
  const { start, open, approved, terminal, rt, opens, reaches, sessions, roles } = await office();
  start();
  const idle = open({ symbol: "EURUSD" });
  await until(() => roles().length);
  // Holds the opening order for 300 ms, a window in which the pause can fall while the order is
  // under way.
  terminal.fault("trade", { delay: 300, match: isOpening });
  const id = await approved();
  await until(opens);
  rt.setAiPause(true, "user");
  expect((await reaches(idle, "done")).outcome).toBe("cancelled");
  // This case has `hand.sending` set, so it doesn't count as one without an order and isn't
  // cancelled. The plan would have sent two orders: one ticket means that the second was held
  // back.
  expect((await reaches(id, "active")).execution?.tickets).toHaveLength(1);
  expect(opens()).toBe(1);
  await until(() => sessions.running === 0);
});

test("a line that breaks before the order has left costs a case nothing, wherever it breaks", async () => {
  const { start, open, handIn, reaches, terminal, opens, notes, team } = await office();
  // Set before the start, so it hits the first calendar request. The faults below break later
  // steps, each once: a price request, a dry check before it arrives, and the answer to the dry
  // check with the target at 2020.
  terminal.fault("calendar", { drop: "before", times: 1 });
  start();
  const id = open();
  await handIn(id, "analyst", "submit_analysis", GOLD_PLAN);
  const checks = ({ action, dry }: Record<string, unknown>) => action === "open" && dry === "1";
  terminal.fault("symbol_info", { drop: "before", times: 1, match: () => terminal.commands("calendar").length > 1 });
  terminal.fault("trade", { drop: "before", times: 1, match: checks });
  terminal.fault("trade", { drop: "after", times: 1, match: (params) => checks(params) && params.tp === "2020" });
  // Used for its side effect: it returns false, so no fault applies, but the broker is gone by the
  // time the first real opening is handled.
  const losesBroker = (params: Record<string, unknown>) => {
    if (isOpening(params) && opens() === 1) terminal.account.brokerConnected = false;
    return false;
  };
  terminal.fault("trade", { match: losesBroker });
  await handIn(id, "risk", "submit_risk_review", { decision: "approve", reason: "go" });
  await until(() => opens() === 1 && !team.need(id).hand.sending);
  terminal.account.brokerConnected = true;
  expect((await reaches(id, "active")).execution?.tickets).toHaveLength(2);
  // Three openings for two tickets: the first was refused without a broker, then both orders of
  // the plan went out. The user hears of none of it but the opened position.
  expect([opens(), notes]).toEqual([3, ["Tim: posisi XAUUSD dibuka"]]);
});

test("a case whose terminal stays away fails after two minutes", async () => {
  const { start, open, handIn, reaches, terminal, team } = await office();
  start();
  const id = open();
  await terminal.offline();
  await handIn(id, "analyst", "submit_analysis", GOLD_PLAN);
  // Time for many passes. `#checkRisk` ends the case as soon as the checks throw, so a case still
  // in review shows that they are still waiting for the terminal.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(team.need(id).status).toBe("risk_review");
  expect((await reaches(id, "done")).summary).toMatch(/^Hitungan risiko tidak bisa dibuat: .*(MT5|EA)/);
});

test("a case goes on after a minute's sleep of the computer, and ends after a longer one wherever it stands", async () => {
  const { start, open, handIn, reaches, told, opens } = await office();
  start();
  const sleepFor = sleeper();
  const ids = [open({ symbol: "EURUSD" }), open({ mode: "auto" })];
  await handIn(ids[1], "analyst", "submit_analysis", GOLD_PLAN);
  sleepFor(60_000);
  // Leaves time for passes that could end the cases; without it the statuses would be read before
  // the coordinator had looked.
  await new Promise((resolve) => setTimeout(resolve, 100));
  await Promise.all([reaches(ids[0], "analysing"), reaches(ids[1], "risk_review")]);
  sleepFor(10 * 3_600_000);
  for (const id of ids) {
    expect((await reaches(id, "done")).outcome).toBe("failed");
    expect(told(id).at(-1)).toMatch(/^Komputer tidur saat tim bekerja/);
  }
  expect(opens()).toBe(0);
});

test("an approval that waits for its user outlasts the computer's sleep, as long as it holds", async () => {
  const { start, approved, team } = await office();
  start();
  const sleepFor = sleeper();
  const id = await approved({}, { mode: "advisor" });
  // Passes must come first: a case gets its `slept` mark when it is first followed, and a sleep
  // before that would not count against it.
  await new Promise((resolve) => setTimeout(resolve, 50));
  // Shorter than the 15 minutes after which the next test finds the approval expired.
  // `waitsForPress` takes the case out of the check for sleep, so just the lock's expiry can end
  // it.
  sleepFor(10 * 60_000);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(team.need(id).status).toBe("approved");
});

test("an approval that its user never sends expires", async () => {
  const { start, approved, clock, reaches, notes, terminal } = await office();
  start();
  const id = await approved({}, { mode: "advisor" });
  // The approval has to be announced before the clock jumps, or the pass might see the case only
  // once it had ended.
  await until(() => notes.length);
  clock.ahead += 15 * 60_000;
  expect([(await reaches(id, "done")).outcome, terminal.sent]).toEqual(["expired", 0]);
  expect(notes[0]).toBe("Tim: XAUUSD disetujui, menunggu Eksekusi Anda");
});

test.each(["symbol_info", "trade"])(
  "a switch to advisor during %s holds for a case that is about to send, and for one that opens later",
  async (command) => {
    const { start, approved, notes, terminal, rt, desk, key, opens, team } = await office();
    const work = { symbol: "EURUSD", request: "look" };
    const task = { prompt: "", repeat: "daily", runs: 0, team: work } as const;
    const { id: later } = rt.automations.add("task", key, task, "user", Date.now());
    // Paused, so that the task doesn't run by itself; the test only looks at how the switch
    // rewrites its stored data.
    rt.automations.claim(later, "pending", "paused");
    start();
    const id = await approved();
    const asked = () => terminal.commands(command).length;
    const before = asked();
    terminal.fault(command, { delay: 100, times: 1 });
    // A request beyond those counted before has arrived and is held for 100 ms, so the switch
    // falls in the middle of the preparation.
    await until(() => asked() > before);
    toAdvisor(rt);
    await until(() => notes.length);
    expect([notes, opens()]).toEqual([["Tim: XAUUSD disetujui, menunggu Eksekusi Anda"], 0]);
    expect(rt.automations.get(later)?.data).toEqual({ ...task, team: { ...work, mode: "advisor" } });
    // Longer than the delay, so the interrupted attempt is over before the user's own press, which
    // then sends both orders.
    await new Promise((resolve) => setTimeout(resolve, 200));
    await desk.execute(id, { byUser: true });
    expect([team.need(id).status, opens()]).toEqual(["active", 2]);
  },
);

test("a silent guard has two tries for each event; what a guard does is announced", async () => {
  const scripts = { guard: SILENT };
  const { start, approved, terminal, reaches, clock, kinds, roles, handIn, notes, bodies } = await office(scripts);
  start();
  const id = await approved();
  await reaches(id, "active");
  terminal.setPrice("XAUUSD", 1992);
  const later = (holds: () => boolean) =>
    until(() => {
      // Each poll moves the clock by one guard watch, but not while an event waits for its answer:
      // the jumps would use up the time of the guard that was just woken.
      if (kinds(id).at(-1) !== "guard_event") clock.ahead += 20_000;
      return holds();
    });
  await later(() => kinds(id).includes("guard_skip"));
  expect(roles().filter((role) => role === "guard")).toHaveLength(2);

  // The next guard has to stay alive, since `handIn` waits for a live session before it acts for
  // it.
  scripts.guard = STAYS;
  const release = { id: 1, currency: "USD", event: "CPI", actual: null, forecast: null, previous: null };
  // A release of high importance 600 seconds ahead is a new event, for which a guard is woken
  // again although the last one was skipped.
  terminal.setCalendar([{ ...release, importance: "high", time: terminal.market.clock.server() + 600 }]);
  await later(() => kinds(id).at(-1) === "guard_event");
  await handIn(id, "guard", "guard_close_position", { reason: "out" });
  await later(() => notes.length === 3);
  expect(notes).toEqual([
    "Tim: posisi XAUUSD dibuka",
    "Tim: penjaga bertindak di posisi XAUUSD",
    "Tim: posisi XAUUSD ditutup",
  ]);
  // A loss of 80 USD at 0.8R puts 1R at 100 USD.
  expect(bodies[2]).toBe("Posisi ditutup. Hasil −80,00 USD (−0,8R).");
});

test("an order that fills in parts is told with what is open, and with what still waits", async () => {
  const { start, approved, terminal, reaches, clock, notes, bodies, team } = await office();
  start();
  const id = await approved({ order_type: "limit", entry_from: 1995, entry_to: 1995, sl: 1985, tps: [2010] });
  await reaches(id, "waiting_entry");
  await until(() => notes.length === 1);
  const [{ ticket }] = terminal.account.orders.values();
  const later = (n: number) =>
    until(() => {
      clock.ahead += 5000;
      return notes.length === n;
    });
  terminal.fillPart(ticket, 0.01);
  await later(2);
  terminal.setPrice("XAUUSD", 1995);
  await later(3);
  expect(notes).toEqual([
    "Tim: order XAUUSD terpasang, menunggu harga",
    "Tim: entry XAUUSD terisi sebagian",
    "Tim: entry XAUUSD terisi",
  ]);
  // Of 0.10 lot, 0.01 is filled first, so 0.09 still waits; the last text gives the whole
  // position, not the part that was added.
  expect(bodies).toEqual([
    "BUY 0,10 lot di 1.995,00, SL 1.985,00.",
    expect.stringMatching(/^BUY 0,01 lot di 1\.995,00\. 0,09 lot lagi masih menunggu harga\./),
    "BUY 0,10 lot di 1.995,00.",
  ]);
  const fills = team.notes(id).filter(({ kind }) => kind === "filled");
  // `lot` is the total filled so far: 0.01, then 0.1, and not 0.09 for the second fill.
  expect(fills.map(({ data }) => data)).toEqual([0.01, 0.1].map((lot) => ({ price: 1995, lot, of: 0.1 })));
});

test.each([
  ["simulation", "setDryRun"],
  ["the pause", "setAiPause"],
] as const)(
  "the guard's one call for the stop waits for the end of %s, in which it could do nothing",
  async (_, hold) => {
    const { start, approved, terminal, reaches, clock, kinds, roles, rt } = await office();
    start();
    const id = await approved();
    await reaches(id, "active");
    const looks = async () => {
      // Four more requests for the positions show that the coordinator has kept looking; the clock
      // moves 20 seconds per poll, so a guard watch would have been due.
      const seen = terminal.commands("positions").length;
      await until(() => {
        clock.ahead += 20_000;
        return terminal.commands("positions").length >= seen + 4;
      });
    };
    rt[hold](true, "user");
    // One look may be under way.
    await looks();
    terminal.setPrice("XAUUSD", 1992);
    await looks();
    // `#follow` returns before `guardWatch` while the hold lasts, so the event isn't even recorded
    // and its one call remains for later.
    expect([kinds(id).includes("guard_event"), roles()]).toEqual([false, []]);
    rt[hold](false, "user");
    await until(() => {
      if (!roles().length) clock.ahead += 20_000;
      return roles().length;
    });
    expect([kinds(id).at(-1), roles()]).toEqual(["guard_event", ["guard"]]);
  },
);

test("after a kill nothing is sent: a case without an order has failed, also one whose order never arrived", async () => {
  const { start, open, approved, team, reaches, terminal, notes } = await office();
  const [early, late] = [open({ symbol: "EURUSD" }), await approved()];
  // Leaves the case as if the program had ended while two orders were on their way, with none
  // known to have arrived. The constructor then marks it as orphaned and `recover` settles it,
  // where the case without an order is ended at once.
  team.move(late, remember({ sending: { at: new Date().toISOString(), server_time: 0, expected: 2, taken: [] } }));
  start();
  expect((await reaches(early, "done")).summary).toMatch(/^ZUV ditutup saat tim bekerja/);
  expect((await reaches(late, "done")).summary).toMatch(/^ZUV ditutup saat order peluang ini dikirim/);
  await until(() => notes.length === 2);
  expect(terminal.sent).toBe(0);
});

test("after a kill between two orders, the case doesn't say that the line to MT5 had broken", async () => {
  const { start, approved, team, reaches, terminal, told, rt, key } = await office();
  const id = await approved();
  team.move(id, remember({ sending: { at: new Date().toISOString(), server_time: 0, expected: 2, taken: [] } }));
  const { side, sl, tps } = GOLD_PLAN;
  // Comment and magic number mark the position as the case's own, so that `recover` can find it;
  // it stands for the first of the two expected orders.
  const own = { comment: `tim#${id}`, magic: terminal.options.magic };
  terminal.open({ symbol: "XAUUSD", side, volume: 0.05, sl, tp: tps[0], ...own });
  // The app must already see the position when the coordinator starts, or the recovery could take
  // it for one that never arrived.
  await vi.waitUntil(async () => (await rt.resolve(key).broker.getPositions()).length);
  start();
  await reaches(id, "active");
  expect(told(id).slice(-3)).toEqual([
    "Pengiriman order sempat terputus. Yang sampai di broker tetap dijaga tim.",
    "BUY 0.05 XAUUSD",
    "Hanya 1 dari 2 order sampai di broker: pengirimannya terputus",
  ]);
});

test("after a restart, a plan that waited for its user's press doesn't say that the team was working", async () => {
  const { start, approved, reaches } = await office();
  const id = await approved({}, { mode: "advisor" });
  start();
  // An approved case without an order is ended in the constructor like the others, but
  // `closedMeanwhile` picks the text by whether it waited for the user.
  expect((await reaches(id, "done")).summary).toMatch(/^ZUV ditutup saat rencana ini menunggu Eksekusi Anda/);
});
