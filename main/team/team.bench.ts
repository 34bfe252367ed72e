/*
 * Measures three loads against fixed bounds: many cases and watch rounds at once, a board over a
 * large store, and a session that writes without a line end. Each bench runs in a core of its own
 * from withCore, which stops it and deletes its folder afterwards, and returns a figure with its
 * verdict. Sessions run a scripted command line program in place of a real AI client, so the load
 * comes from this program's own work.
 */
import { spawn } from "node:child_process";
import { rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setTimeout as sleep } from "node:timers/promises";
import { resolveSymbol } from "../../core/broker/symbol-names.ts";
import { end } from "../../core/team/moves/turns.ts";
import { type CliScript, installCli, PROGRAM } from "../../sim/cli/install.ts";
import { startCore } from "../../test/core-runtime.ts";
import { asOwners } from "../../test/owners-benches.ts";
import { GOLD_PLAN } from "../../test/team-plan.ts";
import { agreeingTeam } from "../../test/team-script.ts";
import { GOLD_LIMIT, goldWatch, reporting } from "../../test/watch-plan.ts";
import { scriptLaunch } from "../ai-clients/claude-cli.ts";
import { shimCommand } from "../ai-clients/shim-command.ts";
import { McpHost } from "../mcp/host.ts";
import { DeskSessions } from "../seats/sessions.ts";
import { StartQueue } from "../seats/start-queue.ts";
import { SeatTokens } from "../seats/tokens.ts";
import { marketReads } from "../watch/market-reads.ts";
import { WatchRunner } from "../watch/runner.ts";
import { teamBoard } from "./board.ts";
import { TeamCoordinator } from "./coordinator.ts";

const ACCOUNTS = 10;
/** Their prices are alike, so that one plan fits all. */
const SYMBOLS = ["EURUSD", "GBPUSD", "USDCAD"];
const WATCHES_EACH = 5;
const STORED = 50_000;
const MB = 1_000_000;
const ASKED = { request: "look", mode: "auto", challenger: true, simulated: false, trigger: "user" } as const;
const nothing = () => {};

/**
 * The defaults give a desk its own tokens and queue. casesAtOnce passes one pair to both desks,
 * because the tool host must know the tokens of either and their starts share one queue.
 */
function sessionsIn(
  folder: string,
  script: CliScript,
  tokens = new SeatTokens(),
  starts = new StartQueue(),
  desk = "team",
) {
  const launch = scriptLaunch(PROGRAM, { SIM_CLI_SCRIPT: installCli(join(folder, "cli"), desk, script) });
  const shim = shimCommand(resolve("dist"), folder);
  return new DeskSessions({ dir: join(folder, desk), tokens, shim, launch, starts, log: nothing });
}

/**
 * The poke is wrapped in a function, so the hook can be set before the work has built what it
 * pokes.
 */
async function withCore<T>(work: (core: Awaited<ReturnType<typeof startCore>>) => Promise<T>, poke = nothing) {
  const core = await startCore({ limits: { allowed_symbols: SYMBOLS }, hooks: { onTeamChanged: () => poke() } });
  try {
    return await work(core);
  } finally {
    // The core stops before its folder goes, and both happen even if the work throws.
    await core.stop();
    rmSync(core.folder, { recursive: true, force: true });
  }
}

/** Each case through its analyst, challenger and risk manager, and each round, to an order that waits far below the market. */
async function casesAtOnce() {
  // Declared outside the work because the hook below needs it; until it is set, a poke does
  // nothing.
  let coordinator: TeamCoordinator | undefined;
  return withCore(
    async ({ rt, folder }) => {
      const port = rt.bridge.address.split(":")[1];
      const args = ["dist/sim.js", "--port", port, "--terminals", String(ACCOUNTS)];
      // The terminals run in a process of their own, so their work doesn't count in the event loop
      // delay measured here. The path is relative, so the bench needs the built files and the
      // right working directory.
      const terminals = spawn(process.execPath, args, { stdio: "ignore" });
      const [seats, starts] = [new SeatTokens(), new StartQueue()];
      const host = new McpHost({ userData: folder, registerTools: rt.registerTools, seats, log: nothing });
      // Entry 0.9, stop 0.85 and target 1 risk 0.05 to gain 0.1. The findings of the watches below
      // use the same levels.
      const plan = { ...GOLD_PLAN, order_type: "limit", entry_from: 0.9, entry_to: 0.9, sl: 0.85, tps: [1] } as const;
      coordinator = new TeamCoordinator({
        ...{ team: rt.team, desk: rt.teamDesk, context: rt.context, accounts: rt.book, now: Date.now },
        ...{ onEvent: nothing, onSessions: nothing, onEnded: nothing, log: nothing },
        sessions: sessionsIn(folder, agreeingTeam({ ...plan, tps: [...plan.tps] }), seats, starts),
        prefs: () => ({ preset: "hemat", models: {}, language: "en" }),
        held: () => undefined,
      });
      const findings = [{ ...GOLD_LIMIT, symbol: "EURUSD", entry: 0.9, sl: 0.85, tp: 1 }];
      const runner = new WatchRunner({
        ...{ watches: rt.watches, context: rt.context, accounts: rt.book, market: marketReads(rt), now: Date.now },
        ...{ onEvent: nothing, onStuck: nothing, onChanged: nothing, log: nothing },
        sessions: sessionsIn(folder, { steps: reporting({ findings }) }, seats, starts, "watch"),
        language: () => "en",
        reaches: () => true,
        held: () => undefined,
        // Room for all 50 rounds side by side; a lower number would spread out the load.
        parallel: () => ACCOUNTS * WATCHES_EACH,
      });
      try {
        await host.start();
        // Orders are counted over all accounts, so each terminal must be online before the load
        // starts.
        while (rt.online().length < ACCOUNTS) await sleep(100);
        coordinator.start();
        runner.start();
        // Enabled after the start-up, whose delays would otherwise count.
        const delay = monitorEventLoopDelay({ resolution: 5 });
        delay.enable();
        for (const { key, broker } of rt.online()) {
          const symbols = await Promise.all(SYMBOLS.map((symbol) => resolveSymbol(broker, symbol)));
          for (const symbol of symbols) rt.withAccount(key, () => rt.team.open({ ...ASKED, symbol }));
          // An interval of 1440 minutes is a day, so runNow starts the round instead of waiting
          // for the schedule.
          for (let n = 0; n < WATCHES_EACH; n++) {
            runner.runNow(
              rt.watches.save(key, `W${n}`, goldWatch({ symbols, every_min: 1440 }), "user", { enabled: true }).id,
            );
          }
        }
        // The load is over when no round runs and each case still running waits for its price.
        while (runner.running > 0 || rt.team.running().some(({ status }) => status !== "waiting_entry"))
          await sleep(500);
        delay.disable();
        const tickets = rt.online().flatMap(({ key }) => rt.watches.tickets.openTickets(key));
        // The histogram counts in nanoseconds, so 1e6 makes it milliseconds. Orders sent are the
        // waiting cases plus the watches' tickets: 10 accounts × (3 symbols + 5 watches) = 80. A
        // lost order fails the bench however short the delay.
        const [p99, sent] = [delay.percentile(99) / 1e6, rt.team.running().length + tickets.length];
        return {
          figure: `${p99.toFixed(0)} ms (${sent} orders)`,
          ok: p99 < 50 && sent === ACCOUNTS * (SYMBOLS.length + WATCHES_EACH),
        };
      } finally {
        // Coordinator and runner stop first, while the terminals and the tool host are still there
        // for their sessions.
        await Promise.all([coordinator.stop(), runner.stop()]);
        terminals.kill();
        await host.stop();
      }
    },
    () => coordinator?.poke(),
  );
}

const boardOfMany = () =>
  withCore(async ({ rt, terminal }) => {
    await terminal();
    rt.withAccount(rt.active!, () => {
      for (let n = 0; n < STORED; n++) {
        const { id } = rt.team.open({ ...ASKED, symbol: "XAUUSD" });
        // Ends the case at once and gives it a plan, so the stored cases carry one too.
        rt.team.move(id, (now, at) => ({ ...end("failed", "over")(now, at), plan: GOLD_PLAN }));
      }
    });
    // Filling the store isn't timed, just the two reads.
    const start = performance.now();
    teamBoard(rt, []);
    rt.team.running();
    const ms = performance.now() - start;
    return { figure: `${ms.toFixed(1)} ms`, ok: ms < 50 };
  });

/** Garbage counts too, so the bound is some times the buffer. */
const endlessLine = () =>
  withCore(async ({ folder }) => {
    const sessions = sessionsIn(folder, { steps: [{ flood: 100 }] });
    sessions.prepare();
    const seat = { source: "team:analyst:1", account: "", tools: [] };
    const order = { name: "flood", seat, model: "haiku", systemPrompt: "", brief: "", minutes: 1, onEnd: nothing };
    let least = process.memoryUsage().heapUsed;
    let grown = 0;
    // Growth is measured from the lowest heap seen so far: samples of 30, 25 and 55 MB give 30 MB.
    const watching = setInterval(() => {
      const { heapUsed } = process.memoryUsage();
      least = Math.min(least, heapUsed);
      grown = Math.max(grown, heapUsed - least);
    }, 5);
    const { exitCode } = await sessions.open(order).done;
    clearInterval(watching);
    // The exit code counts too, since a session that failed early would hardly grow the heap.
    return { figure: `${(grown / MB).toFixed(0)} MB`, ok: exitCode === 0 && grown < 40 * MB };
  });

export const benches = asOwners([
  { what: "heap grown by 100 MB without a line end from a session", bound: "< 40 MB", run: endlessLine },
  { what: "the team's board and open cases, of 50,000 stored", bound: "< 50 ms", run: boardOfMany },
  {
    what: "thirty team cases and fifty rounds on ten accounts at once: event loop delay, p99",
    bound: "< 50 ms",
    run: casesAtOnce,
  },
]);
