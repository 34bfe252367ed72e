/*
 * Tests the shim as AI clients meet it: built once with Vite, then started as a process of its own
 * against an McpHost that lives in the test process. Both sides find each other through the data
 * folder, which is new for each test. The host is created but not started beforehand, so that a
 * test can choose whether the program is open, closed or unknown when the shim looks for it.
 * `client` speaks MCP to the shim, while `run` shows its exit code and raw output.
 */
import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { sourceOf, theCall } from "../core/call/call.ts";
import { McpHost } from "../main/mcp/host.ts";
import type { ToolRegistry } from "../main/mcp/wrap-tools.ts";
import { freshFolder } from "../test/fresh-folder.ts";
import { callTool, connected } from "../test/mcp-client.ts";
import { unixTest } from "../test/platform.ts";

// Inside the project, so that the program finds its packages.
const outDir = mkdtempSync(resolve("node_modules", ".shim-test-"));
const script = join(outDir, "main.js");
beforeAll(async () => {
  const { build } = await import("vite");
  await build({
    configFile: false,
    logLevel: "error",
    build: { ssr: "shim/main.ts", outDir, rollupOptions: { output: { entryFileNames: "main.js" } } },
  });
  // Node takes main.js for an ES module by the nearest package.json; the shim's top-level await
  // needs that.
  writeFileSync(join(outDir, "package.json"), '{"type":"module"}');
});
afterAll(() => rmSync(outDir, { recursive: true, force: true }));

let userData: string;
let host: McpHost;
let notes: unknown[];
beforeEach(() => {
  userData = freshFolder();
  notes = [];
  // The account carries the session number, so an answer from the who tool shows which session
  // reached the host.
  const at = (session: number) => ({ id: 1, account: `Demo:${session}`, isSure: true });
  const stopped = () => undefined;
  const terminalTasks = {
    at,
    stopped,
    orderless: () => undefined,
    overslept: () => false,
    answered: async () => {},
    told: () => {},
  };
  // The first argument is dropped and the rest kept as one list, such as ["stop", 7].
  const onNote = (_: string, ...note: unknown[]) => void notes.push(note);
  host = new McpHost({ userData, registerTools, terminalTasks, onNote, log: () => {} });
});
// Reads `host` only when it runs, so a host that a test has put in its place is the one stopped.
// It also runs after tests that never started theirs or have already stopped it.
afterEach(() => host.stop());
afterEach(() => void vi.unstubAllEnvs());

function registerTools(server: ToolRegistry): void {
  server.registerTool("who", { inputSchema: {} }, () => {
    const task = theCall().thread?.task?.();
    return { content: [{ type: "text", text: `${sourceOf()}${task ? ` for ${task.account}` : ""}` }] };
  });
}

/**
 * The transport doesn't pass on this process's whole environment, so what the shim is to see has
 * to be given here; a variable set with vi.stubEnv is not enough.
 */
const client = (env: Record<string, string> = {}) =>
  connected(
    new StdioClientTransport({
      command: process.execPath,
      args: [script],
      env: { ZUV_USER_DATA_DIR: userData, ...env },
      stderr: "ignore",
    }),
  );

/** Runs the shim by hand; its input ends after `input`, or stays open without one. */
function run(args: string[], input?: string): Promise<{ code: number | null; output: string }> {
  // Unlike `client`, this hands on the whole environment, and so also what vi.stubEnv has set.
  const child = spawn(process.execPath, [script, ...args], { env: { ...process.env, ZUV_USER_DATA_DIR: userData } });
  let output = "";
  child.stdout.on("data", (chunk) => (output += chunk));
  // An empty string still closes the input at once; only undefined leaves it open.
  if (input !== undefined) child.stdin.end(input);
  // "close" comes after the output streams have ended, so `output` is complete; "exit" may come
  // before the last bytes.
  return new Promise((done) => child.once("close", (code) => done({ code, output })));
}

test("an AI client is joined to the running program, under the name and in the session that it is started with", async () => {
  await host.start();
  // The capital letter fails the shim's pattern for a source, so it sends none and the host falls
  // back to "mcp".
  const outside = await client({ ZUV_MCP_SOURCE: "Terminal" });
  expect((await outside.listTools()).tools.map(({ name }) => name)).toEqual(["who"]);
  expect((await callTool(outside, "who")).text).toBe("mcp");
  const inside = await client({ ZUV_MCP_SOURCE: "terminal", ZUV_TERMINAL_SESSION: "7" });
  expect((await callTool(inside, "who")).text).toBe("terminal for Demo:7");
  await Promise.all([outside.close(), inside.close()]);
});

unixTest("a data folder with a long name keeps its socket, and nothing is left in a shared place", async () => {
  const temporary = freshFolder();
  // 120 characters in one folder name take the path beyond the roughly 100 bytes that Unix systems
  // allow for a socket's address.
  userData = join(userData, "long".repeat(30));
  mkdirSync(userData);
  vi.stubEnv("TMPDIR", temporary);
  // The host from beforeEach was given the shorter folder, so a new one is needed.
  host = new McpHost({ userData, registerTools, log: () => {} });
  await host.start();
  expect(readdirSync(userData)).toContain("mcp.sock");
  // The shim must find the socket whether or not its temporary folder is the one that the host
  // has.
  for (const TMPDIR of [temporary, userData]) {
    const outside = await client({ TMPDIR });
    expect((await callTool(outside, "who")).text).toBe("mcp");
    await outside.close();
  }
  await host.stop();
  // Stopping removes the socket and leaves the key, by which a later shim can tell "closed" from
  // "never ran".
  expect([readdirSync(userData), readdirSync(temporary)]).toEqual([["mcp.key"], []]);
});

// Each case breaks another step of the shim's entry: without the folder no key can be read; after
// a start and stop the key is there but nothing listens; a key overwritten after the start no
// longer matches the one that the running host holds.
test.each<[string, () => unknown, string]>([
  ["never ran", () => rmSync(userData, { recursive: true }), "Aplikasi Zuvara belum pernah dibuka di komputer ini."],
  ["is closed", () => host.start().then(() => host.stop()), "Aplikasi Zuvara tidak sedang terbuka."],
  [
    "has another key",
    () => host.start().then(() => writeFileSync(join(userData, "mcp.key"), "old")),
    "Aplikasi menolak sambungan (kunci tidak cocok). Buka ulang aplikasi.",
  ],
])("when the program %s, the one tool there is tells why", async (_, prepare, reason) => {
  // This has to be finished before the client starts, as the shim chooses at its start between
  // joining the program and serving alone.
  await prepare();
  const alone = await client();
  expect((await alone.listTools()).tools.map(({ name }) => name)).toEqual(["zuvara_app_status"]);
  const { text } = await callTool(alone, "zuvara_app_status");
  expect(text).toBe(
    `${reason} Buka aplikasi Zuvara, pastikan EA terhubung, lalu sambungkan ulang server MCP ini (di Claude Code: /mcp; di Claude Desktop: tutup dan buka lagi).`,
  );
  await alone.close();
});

test("a client that was started before the program hears once that is open", async () => {
  const alone = await client();
  await host.start();
  const { text } = await callTool(alone, "zuvara_app_status");
  expect(text).toMatch("Aplikasi Zuvara sekarang sudah terbuka. Untuk memakai alat-alatnya, sambungkan ulang");
  // To answer, the shim enters the program anew and hangs up again. The host learns of that a
  // little later, hence the poll.
  await expect.poll(() => host.clients).toBe(0);
  await alone.close();
});

test("a client that has no more to say is still answered; then the shim ends well", async () => {
  await host.start();
  const hello = { protocolVersion: "2025-06-18", capabilities: {}, clientInfo: { name: "x", version: "1" } };
  const ask = JSON.stringify({ jsonrpc: "2.0", id: 1, method: "initialize", params: hello });
  // The input ends right behind the request, so the answer has to come back over a connection
  // whose sending side is already closed. Parsing the whole output also proves that nothing else
  // was printed.
  const { code, output } = await run([], `${ask}\n`);
  expect([code, JSON.parse(output).id]).toEqual([0, 1]);
  await host.stop();
  // With the program closed the shim serves alone; its reason goes to stderr, so the output stays
  // empty.
  expect(await run([], "")).toEqual({ code: 0, output: "" });
});

test("the end of the program ends the shim, also while its client keeps the input open", async () => {
  await host.start();
  const ended = run([]);
  // Stopping earlier could leave the shim without a program to join, and it would then serve alone
  // and wait for its input. The longer limit leaves time for the process to start.
  await expect.poll(() => host.clients, { timeout: 10_000 }).toBe(1);
  await host.stop();
  expect(await ended).toEqual({ code: 0, output: "" });
});

test("notes reach the program when it runs, and never fail", async () => {
  await host.start();
  vi.stubEnv("ZUV_TERMINAL_SESSION", "7");
  expect(await run(["--note", "stop"])).toEqual({ code: 0, output: "" });
  // An unknown note, like a missing one below, makes the shim leave before it connects, so only
  // the first call shows up in `notes`.
  expect(await run(["--note", "done"])).toEqual({ code: 0, output: "" });
  expect(await run(["--note"])).toEqual({ code: 0, output: "" });
  expect(notes).toEqual([["stop", 7]]);
  await host.stop();
  expect(await run(["--note", "stop"])).toEqual({ code: 0, output: "" });
  // Now even the key can't be read, which makes the shim's lookup throw; the exit code must still
  // be 0.
  rmSync(userData, { recursive: true });
  expect(await run(["--note", "stop"])).toEqual({ code: 0, output: "" });
});

test("an AI program that asks for a key gets none when the user has no service of their own", async () => {
  await host.start();
  // No answer line comes back, so the shim prints nothing and reports it by exit code 1.
  expect(await run(["--key"])).toEqual({ code: 1, output: "" });
});
