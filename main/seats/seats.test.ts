import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { runningProcesses } from "../../desktop/processes.ts";
import { type CliStep, installCli, PROGRAM } from "../../sim/cli/install.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { expectOwnerOnly, unixTest } from "../../test/platform.ts";
import { type CliLaunch, deskLaunch, scriptLaunch } from "../ai-clients/claude-cli.ts";
import type { ProviderInUse } from "../providers/provider.ts";
import { readSwitches } from "../switches.ts";
import { failureOf } from "./failure.ts";
import { SessionOutput } from "./output.ts";
import { DeskSessions } from "./sessions.ts";
import { StartQueue } from "./start-queue.ts";
import { SeatTokens } from "./tokens.ts";

const seat = { source: "team:risk:4", account: "Broker:7", tools: ["get_team_case"] };

// Both tokens are minted at time 0 for one minute. The first connection to bind a token owns it,
// so "b" gets nothing while "a" may come back. The second token still binds at 59,999 ms and is
// expired at exactly 60,000, and that failed bind also drops it, which brings the size to 0.
test("a token is one connection's, until its time is up or it is revoked", () => {
  const tokens = new SeatTokens();
  const [first, second] = [tokens.mint(seat, 1, 0), tokens.mint(seat, 1, 0)];
  expect(["a", "b", "a"].map((connection) => tokens.bind(first, connection, 1))).toEqual([seat, undefined, seat]);
  tokens.revoke(first);
  expect(tokens.bind(first, "a", 1)).toBeUndefined();
  expect([59_999, 60_000].map((now) => tokens.bind(second, "c", now))).toEqual([seat, undefined]);
  expect(tokens.size).toBe(0);
});

// A status counts only when its digits stand alone: the full stop after 429 ends a sentence,
// whereas 3,429 and 429.50 are prices. A usage limit is recognised even with exit code 0, and only
// "other" may be retried.
test.each([
  ["zsh: command not found: claude", 1, "missing"],
  ["", 127, "missing"],
  ["API Error: 429.", 1, "quota"],
  ["Claude usage limit reached", 0, "quota"],
  ["Gold stands at 3,429, then 429.50; the pound at 1.401.", 0, "other"],
  ["Please run /login", 1, "login"],
  ["error: unknown option '--tools'", 1, "old"],
])("%s with exit code %i is %s", (text, code, kind) => {
  expect(failureOf(text, { exitCode: code })).toMatchObject({ kind, retry: kind === "other" });
});

// The first piece is one character over the limit, so it is dropped together with everything up to
// the next line end. The result line then arrives in two pieces, split after 9 characters, and
// loses its carriage return.
test("lines are read across pieces, and an endless one is dropped whole", () => {
  const output = new SessionOutput();
  const result = '{"type":"result","subtype":"error_max_turns","usage":{"input_tokens":5,"output_tokens":"x"}}';
  const pieces = ["x".repeat(4_000_001), "rest of it\n\n", result.slice(0, 9), `${result.slice(9)}\r\nplain\n`];
  expect(pieces.flatMap((piece) => output.push(piece))).toEqual([result, "plain"]);
  // The mistyped output count adds 0 to the 5, and without an init line mcpOk stays undefined.
  expect([output.tokens, output.mcpOk, output.tail.trim()]).toEqual([5, undefined, "[error_max_turns]\nplain"]);
});

/**
 * The folders must be prepared before a session opens, since its launch writes into them. Whatever
 * still runs when the test finishes is stopped by force.
 */
function open(launchIn: (dir: string) => CliLaunch, starts?: StartQueue, provider?: () => ProviderInUse) {
  const dir = freshFolder();
  const tokens = new SeatTokens();
  const shim = { command: process.execPath, args: ["-e", ""], env: {} };
  const sessions = new DeskSessions({ dir, tokens, shim, launch: launchIn(dir), starts, provider, log: () => {} });
  sessions.prepare();
  onTestFinished(() => sessions.stop("test over"));
  const order = { name: "one", seat, model: "haiku", systemPrompt: "", brief: "Go.", minutes: 1, onEnd: vi.fn() };
  return { dir, tokens, sessions, session: sessions.open(order), onEnd: order.onEnd };
}
const playing = (steps: CliStep[]) => (dir: string) =>
  scriptLaunch(PROGRAM, { SIM_CLI_SCRIPT: installCli(dir, "claude", { steps }) });

test("a session has its seat and its files while it runs, and leaves its transcript and its usage", async () => {
  const { dir, tokens, sessions, session, onEnd } = open(playing([{ say: "done" }]));
  const config = join(dir, "run", "one.mcp.json");
  expectOwnerOnly(config);
  // The files have to be read before the session is done, because its end deletes them and revokes
  // the token.
  expect(tokens.bind(JSON.parse(readFileSync(config, "utf8")).mcpServers.zuv.env.ZUV_MCP_TOKEN, "a")).toEqual(seat);
  const { permissions } = JSON.parse(readFileSync(join(dir, "run", "one.settings.json"), "utf8"));
  expect(permissions).toEqual({ allow: ["mcp__zuv__get_team_case"], deny: expect.arrayContaining(["Bash"]) });

  await session.done;
  expect(onEnd).toHaveBeenCalledOnce();
  expect([session.output.tokens, session.output.cost, session.output.mcpOk]).toEqual([120, 0.01, false]);
  expect([tokens.size, sessions.running, readdirSync(join(dir, "run"))]).toEqual([0, 0, []]);
  // The transcript's stream is only told to end when done resolves, so its last lines may reach
  // the disk a little later.
  await vi.waitFor(() => expect(readFileSync(sessions.transcript("one"), "utf8")).toContain('"text":"done"'));
  sessions.prune({ days: 1 });
  expect(sessions.transcripts()).toEqual(["one"]);
  // Keeping 0 makes even the newest transcript, at rank 0, stale, while the limit of one day
  // spared it.
  sessions.prune({ keep: 0 });
  expect(sessions.transcripts()).toEqual([]);
}, 20_000);

test("where another service answers, its own price counts, and its refusal names its key", async () => {
  const service = {
    name: "Other",
    baseURL: "",
    key: "",
    model: "big",
    fastModel: "small",
    chatModel: "big",
    core: true,
  };
  const say = "API Error: 401 invalid api key";
  const run = async (prices: { priceIn: number; priceOut: number }) => {
    const { session } = open(playing([{ say }]), undefined, () => ({ ...service, ...prices }));
    const { failure } = await session.done;
    return { ...session.spent, failure };
  };
  // Prices are per million tokens: 120 tokens at 1000 cost 0.12.
  const paid = await run({ priceIn: 1000, priceOut: 1000 });
  expect(paid).toMatchObject({ tokens: 120, cost_usd: 0.12, service: "Other" });
  expect(paid.failure).toMatchObject({ kind: "login", reason: expect.stringMatching(/^API key ditolak oleh Other/) });
  // A price of 0 must give 0, not the 0.01 that the program itself reports.
  expect((await run({ priceIn: 0, priceOut: 0 })).cost_usd).toBe(0);
}, 20_000);

test("a run that a script steers starts no real program", async () => {
  // Without a queue the launch runs inside the constructor, so the session has already ended, and
  // given its token back, when open returns.
  const { session, tokens } = open(() => deskLaunch(readSwitches({ ZUV_UI_SCRIPT: "ui.js" }, false), "team"));
  expect([session.ended, tokens.size]).toEqual([true, 0]);
});

// The queue calls the first start at once. The stopped session has no process yet, so kill ends it
// on the spot, and its turn in the queue then passes without a launch. That leaves two launches
// for three sessions, and the thrown ENOENT is judged as "missing".
test("sessions start one at a time, and one that is stopped while it waits never starts", async () => {
  const starts = new StartQueue();
  const launch = vi.fn<CliLaunch>(() => {
    throw new Error("ENOENT");
  });
  const [, stopped, last] = [1, 2, 3].map(() => open(() => launch, starts).session);
  expect(launch).toHaveBeenCalledOnce();
  stopped.kill("turn over");
  expect([stopped.ended, (await last.done).failure.kind, launch.mock.calls.length]).toEqual([true, "missing", 2]);
});

unixTest(
  "a session that ignores the request to end is ended by force, with its children",
  async () => {
    // The script ignores SIGTERM, and its detached child leads a process group of its own, so
    // signalling the script's group alone would miss it.
    const { dir, session, tokens } = open((dir) => {
      const script = join(dir, "stubborn.cjs");
      writeFileSync(
        script,
        `process.on("SIGTERM", () => {});
         const child = require("child_process").spawn("sleep", ["60"], { detached: true });
         require("fs").writeFileSync("child", String(child.pid));`,
      );
      return scriptLaunch(script);
    });
    const told = join(dir, "room", "child");
    // The file can exist before its content is written, hence the wait for text in it.
    await vi.waitUntil(() => existsSync(told) && readFileSync(told, "utf8"), 10_000);
    session.kill("timeout");
    // The seat is gone as soon as kill returns, although the process lives on until the forced end
    // about 3 seconds later.
    expect(tokens.size).toBe(0);
    await session.done;
    const child = Number(readFileSync(told, "utf8"));
    await vi.waitFor(() => expect(runningProcesses().map(({ id }) => id)).not.toContain(child));
  },
  20_000,
);
