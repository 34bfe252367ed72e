import { once } from "node:events";
import { existsSync, writeFileSync } from "node:fs";
import { connect, createServer } from "node:net";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { z } from "zod";
import { begin, OWNER, sourceOf } from "../../core/call/call.ts";
import { PAPER_RULES } from "../../core/risk/paper-account.ts";
import { errorResult } from "../../core/tools/result.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import { startCore } from "../../test/core-runtime.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { callTool, joinEndpoint, keyOf, knock } from "../../test/mcp-client.ts";
import { expectOwnerOnly, unixTest } from "../../test/platform.ts";
import type { CallReport, SeatGrant } from "./client-session.ts";
import { McpHost, type McpHostOptions } from "./host.ts";
import type { ToolRegistry } from "./wrap-tools.ts";

/**
 * Has the shape of a seat token. A word of another shape would be served as a plain outside client
 * and never reach the seats.
 */
const TOKEN = "ab".repeat(24);

let userData: string;
let host: McpHost;
let logged: string[];
let calls: CallReport[];

/**
 * Tools that answer with the source and account they were called under, which shows what the host
 * made of the connection. Of the previews, preview_order alone returns a confirm_token, and broken
 * turns an answer into a failure.
 */
function registerTools(server: ToolRegistry): void {
  const answer = (value: unknown) => ({ content: [{ type: "text" as const, text: JSON.stringify(value) }] });
  const inputSchema = { account: z.string().optional(), broken: z.boolean().optional() };
  for (const name of ["who", "confirm_trade", "quick_order", "preview_order", "preview_none"]) {
    server.registerTool(name, { inputSchema }, ({ account, broken }) => ({
      ...answer({ source: sourceOf(), account, ...(name === "preview_order" && { confirm_token: "t1" }) }),
      ...(broken && { isError: true }),
    }));
  }
}

/**
 * The options come last, so a test can replace the stub tools or the recorders of log and calls.
 */
function makeHost(options: Partial<McpHostOptions> = {}): McpHost {
  const log = (...words: unknown[]) => void logged.push(words.join(" "));
  const onCall = (report: CallReport) => void calls.push(report);
  return new McpHost({ userData, registerTools, log, onCall, ...options });
}

beforeEach(() => {
  setLang("id");
  userData = freshFolder();
  logged = [];
  calls = [];
});
afterEach(() => host.stop());

/**
 * The word follows the key on the first line and decides how the connection is served: a terminal
 * session, a note or a seat. Without one it is an outside client with the source "mcp".
 */
const enter = (word?: string) => joinEndpoint(host.endpoint, keyOf(userData), word);

describe("who may come in", () => {
  beforeEach(async () => {
    host = makeHost({ seats: { bind: () => undefined } });
    await host.start();
  });

  // With two spaces, splitting at the space yields an empty key, and the real one lands in the
  // place of the word. The case without a reason is dropped before any key is read.
  test.each<[string, (key: string) => string, string | undefined]>([
    ["a wrong key", (key) => `ZUV-MCP 1 ${key.replace(/./, "x")}\n`, "wrong key"],
    ["two spaces before the key", (key) => `ZUV-MCP 1  ${key}\n`, "wrong key"],
    ["another first line", () => "GET / HTTP/1.1\n", "wrong key"],
    ["513 bytes without an end", () => "Z".repeat(513), undefined],
    ["an unknown seat", (key) => `ZUV-MCP 1 ${key} ${TOKEN}\n`, "team token unknown"],
  ])("%s is turned away without a word", async (_, line, reason) => {
    // A client that is let in would read "OK" first, so an empty answer means that not even this
    // was sent.
    expect(await knock(host.endpoint, line(keyOf(userData)))).toBe("");
    // The first entry tells that the host is listening. Without a reason the rest must be empty:
    // such a client isn't logged either.
    expect(logged.slice(1).join("\n")).toMatch(reason ?? /^$/);
    expect(host.clients).toBe(0);
  });

  test("silence ends after five seconds", async () => {
    // Just the timeouts are faked, so the sockets go on working in real time.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    const silent = connect(host.endpoint);
    await once(silent, "connect");
    // The one timer is the host's wait for the first line; moving the clock before it exists would
    // have no effect. While timers are faked, vi.waitFor moves them on by its interval at each
    // check, so the interval is kept at 1 ms.
    await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1), { interval: 1 });
    vi.advanceTimersByTime(5000);
    vi.useRealTimers();
    await once(silent, "close");
  });

  test("what follows the first line in the same bytes is not lost, and a client that hangs up is still answered", async () => {
    const socket = connect(host.endpoint);
    const ask = (id: number, method: string, params: object) => JSON.stringify({ jsonrpc: "2.0", id, method, params });
    const hello = { protocolVersion: "2025-06-18", capabilities: {}, clientInfo: { name: "x", version: "1" } };
    const lines = [ask(1, "initialize", hello), ask(2, "tools/call", { name: "who", arguments: {} })];
    // One write carries the first line and both requests, and end() closes the sending half at
    // once. The line has more than 600 bytes but passes, unlike the 513 bytes above, because its
    // end comes with it. Its long word is no seat token, hence the source "mcp".
    socket.end(`ZUV-MCP 1 ${keyOf(userData)} ${"x".repeat(600)}\r\n${lines.join("\n")}\n`);
    let heard = "";
    // Ends when the host closes its side, which it must not do before both answers are written.
    for await (const chunk of socket) heard += chunk;
    const [ok, first, second] = heard.split("\n");
    expect(ok).toBe("OK");
    expect(JSON.parse(first).result.serverInfo).toEqual({ name: "rizod-ivava", version: "0.7.0" });
    expect(JSON.parse(second).result.content[0].text).toBe('{"source":"mcp"}');
  });
});

test("what an AI in the terminal calls is told before it is done, and of an outside client what changes something", async () => {
  const told: unknown[] = [];
  host = makeHost({ onTerminalCall: (session) => told.push([session, calls.length]) });
  await host.start();
  const [inside, outside] = [await enter("terminal 7"), await enter()];
  for (const client of [inside, outside]) {
    for (const name of ["who", "quick_order"]) await client.callTool({ name, arguments: {} });
  }
  // The second number counts the calls that were finished when the hook ran. The terminal's "who"
  // finds 0 and its order 1. The outside "who" isn't told but counts as the third finished call,
  // so the outside order finds 3. That client has no session number, which shows as NaN.
  expect(told).toEqual([
    [7, 0],
    [7, 1],
    [Number.NaN, 3],
  ]);
});

test("an AI whose task was stopped reads on, waits with an order for its user's answer, and is noted as told", async () => {
  // Taken out of the promise so that the test decides when the user has answered.
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const told: number[] = [];
  // Stands for a session whose task number 1 was stopped. answered() stays pending until the test
  // resolves it, and told() collects the sessions that have heard of the stop.
  const terminalTasks = {
    at: () => undefined,
    stopped: () => 1,
    overslept: () => false,
    orderless: () => undefined,
    answered: () => answered,
    told: (session: number) => void told.push(session),
  };
  const registerTools = (server: ToolRegistry) => {
    for (const name of ["who", "quick_order"]) {
      server.registerTool(name, { inputSchema: {} }, () => errorResult(refuse("task_stopped", { number: 1 })));
    }
  };
  host = makeHost({ registerTools, terminalTasks });
  await host.start();
  const client = await enter("terminal 7");
  // Not awaited, because it can't end before answer() is called below.
  const order = client.callTool({ name: "quick_order", arguments: {} });
  await client.callTool({ name: "who", arguments: {} });
  // The order was called first, yet "who" is the one reported: reading isn't held up, the order
  // is.
  expect(calls.map(({ tool }) => tool)).toEqual(["who"]);
  answer();
  await order;
  // Both calls, the read and the order, were noted as told for session 7.
  expect([calls.length, told]).toEqual([2, [7, 7]]);
});

test("a client that was killed has given up its calls", async () => {
  let signal: AbortSignal | undefined;
  const registerTools = (server: ToolRegistry) =>
    void server.registerTool("hang", { inputSchema: {} }, (_, extra) => {
      signal = extra.signal;
      return new Promise<never>(() => {});
    });
  host = makeHost({ registerTools });
  await host.start();
  // resume() reads and discards what the host sends. Unread data would keep the socket from
  // closing.
  const socket = connect(host.endpoint).resume();
  const ask = JSON.stringify({ jsonrpc: "2.0", id: 1, method: "tools/call", params: { name: "hang" } });
  // Its shim ends the connection's one half, and leaves once it can't hand on what comes.
  socket.end(`ZUV-MCP 1 ${keyOf(userData)}\n${ask}\n`);
  // The call must have reached the tool first, or there would be no signal to watch.
  await vi.waitFor(() => expect(signal).toBeDefined());
  // The sending half is closed by now, and that alone must not abort: a client that hangs up this
  // way may still read its answer.
  expect(signal?.aborted).toBe(false);
  socket.destroy();
  await vi.waitFor(() => expect(signal?.aborted).toBe(true), { timeout: 5000 });
});

test("a client that doesn't read its answers is not listened to until it does", async () => {
  // Answers of 1 MB fill the buffers between host and client after a few calls.
  const big = "x".repeat(1024 * 1024);
  let served = 0;
  host = makeHost({
    registerTools: (server) =>
      void server.registerTool("big", { inputSchema: {} }, () => {
        served += 1;
        return { content: [{ type: "text", text: big }] };
      }),
  });
  await host.start();
  const other = await enter();
  // Has no reader for its data, so the answers pile up until deaf.resume().
  const deaf = connect(host.endpoint);
  deaf.write(`ZUV-MCP 1 ${keyOf(userData)}\n`);
  const ask = JSON.stringify({ jsonrpc: "2.0", id: 1, method: "tools/call", params: { name: "big" } });
  for (let i = 0; i < 40; i++) {
    deaf.write(`${ask}\n`);
    // A round trip on another connection gives the host time to take up the request just written,
    // and shows that one deaf client doesn't block the others.
    await other.ping();
  }
  // Some calls are served before the buffers are full, far fewer than the 40 that were asked.
  expect(served).toBeGreaterThan(5);
  expect(served).toBeLessThan(20);
  // Once it reads, the requests held back are served too: 40 of 40, none lost.
  deaf.resume();
  // For a busy machine.
  await vi.waitFor(() => expect(served).toBe(40), { timeout: 10_000 });
  deaf.destroy();
  await other.close();
});

unixTest("key and socket belong to their owner alone, at every moment; the key outlives a restart", async () => {
  const file = join(userData, "mcp.key");
  host = makeHost();
  const started = host.start();
  // Not awaited on purpose. start() runs without a pause until the socket is bound, so this sees
  // it before the later chmod. The umask 0o177 alone must already leave no more than 0o600.
  expectOwnerOnly(host.endpoint);
  await started;
  expectOwnerOnly(file);
  const key = keyOf(userData);
  expect(key).toMatch(/^[0-9a-f]{64}$/);
  await host.stop();
  // stop() removes the socket file, so the next start finds nothing to take over.
  expect(existsSync(host.endpoint)).toBe(false);

  host = makeHost();
  await host.start();
  // The second host found 64 hex digits in the file and kept them; clients that hold the key can
  // go on using it.
  expect(keyOf(userData)).toBe(key);
  await host.stop();
  // This doesn't match the pattern of a key, so the host must write a new one in its place.
  writeFileSync(file, "spoilt", { mode: 0o644 });
  host = makeHost();
  await host.start();
  expect(keyOf(userData)).toMatch(/^[0-9a-f]{64}$/);
  expectOwnerOnly(file);
});

unixTest("a socket that nobody serves is taken over, one that is served is left alone", async () => {
  // Listens at the very path that the host will use, as another running app would.
  const other = createServer().listen(join(userData, "mcp.sock"));
  await once(other, "listening");
  host = makeHost();
  await expect(host.start()).rejects.toThrow("another app instance already serves the MCP socket");
  // The refusal comes before the host removes anything, so the other server's socket is still
  // there.
  expect(existsSync(host.endpoint)).toBe(true);
  other.close();
  // A plain file in the socket's place refuses a connection just as the leftover of a killed
  // program does, so start() removes it and listens.
  writeFileSync(host.endpoint, "");
  await host.start();
  expect((await callTool(await enter(), "who")).failed).toBe(false);
});

test("a client that the user disconnects is gone, and comes back only when it is let in", async () => {
  host = makeHost();
  await host.start();
  // Nobody is connected, hence "none", but the name is barred from here on.
  expect(host.shutOut("desk")).toBe("none");
  const enterAs = (name: string) => joinEndpoint(host.endpoint, keyOf(userData), "", name);
  const other = await enterAs("other");
  // An outside client is connected now, though none called "desk", so the answer turns to
  // "unsure".
  expect(host.shutOut("desk")).toBe("unsure");
  // Lifts the bar that the two calls above have set. Without it the host would cut "desk" off as
  // soon as it gives its name.
  host.letIn("desk");
  const client = await enterAs("desk");
  expect((await callTool(client, "who")).failed).toBe(false);
  expect(host.shutOut("desk")).toBe("ended");
  await expect(callTool(client, "confirm_trade")).rejects.toThrow();
  // The key still opens the connection, since the name comes later. The host ends it once it hears
  // the name, so it is the call that fails.
  const again = await enterAs("desk");
  await expect(callTool(again, "confirm_trade")).rejects.toThrow();
  // Neither confirm_trade got as far as a report.
  expect(calls.map(({ tool }) => tool)).toEqual(["who"]);
  expect((await callTool(other, "who")).failed).toBe(false);
});

test("notes of the terminal's AI programs are heard, and need no server", async () => {
  const onNote = vi.fn();
  host = makeHost({ onNote });
  await host.start();
  // A note is acknowledged and the connection closed, with no tools served on it.
  expect(await knock(host.endpoint, `ZUV-MCP 1 ${keyOf(userData)} note:ask 7\n`)).toBe("OK\n");
  expect(onNote.mock.calls).toEqual([["terminal", "ask", 7]]);
  // The key is checked before the word, so a note with a wrong one gets no answer and isn't heard.
  expect(await knock(host.endpoint, "ZUV-MCP 1 nokey note:ask\n")).toBe("");
  // Not one of the known notes, so the connection is served like any outside client and onNote
  // stays at one call.
  const client = await enter("note:done");
  expect((await callTool(client, "who")).text).toBe('{"source":"mcp"}');
  expect(onNote).toHaveBeenCalledTimes(1);
});

test("a client that wants progress hears that its call is still at work, and of nothing once it has ended", async () => {
  let finish = () => {};
  const registerTools = (server: ToolRegistry) =>
    void server.registerTool("ask", { inputSchema: {} }, async () => {
      await new Promise<void>((resolve) => (finish = resolve));
      return { content: [{ type: "text", text: "yes" }] };
    });
  host = makeHost({ registerTools });
  await host.start();
  const client = await enter();
  // Faked after the client has joined, and intervals alone, so the timer counted below is the
  // heartbeat's and not a request's timeout.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const onprogress = vi.fn();
  const answer = client.callTool({ name: "ask" }, undefined, { onprogress });
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1), { interval: 1 });
  vi.advanceTimersByTime(20_000);
  // Messages on one connection keep their order, so once the ping is answered both progress notes
  // have arrived.
  await client.ping();
  // Beats fall every 10 s, so 20 s bring two, each with the seconds so far.
  expect(onprogress.mock.calls.map(([{ progress }]) => progress)).toEqual([10, 20]);
  finish();
  await answer;
  // The interval was cleared with the answer. One left running would go on sending notes for a
  // finished call.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

test("a desk's session has its own tools, its own account, and only as long as its turn", async () => {
  const seats = new Map<string, string>();
  let over = false;
  const grant: SeatGrant = { source: "team:risk:12", account: "Broker:7", tools: ["who", "confirm_trade"] };
  const bind = (token: string, connection: string) => {
    // An unknown token passes with any connection; later the connection must be the one stored.
    // The host asks again during the session, and the same connection must then still get its
    // grant.
    if (over || (seats.get(token) ?? connection) !== connection) return undefined;
    seats.set(token, connection);
    return grant;
  };
  host = makeHost({ seats: { bind } });
  await host.start();
  const seat = await enter(TOKEN);
  expect((await seat.listTools()).tools.map(({ name }) => name)).toEqual(["who", "confirm_trade"]);
  // The account that the seat asks for is replaced by the one of its grant.
  expect((await callTool(seat, "who", { account: "another" })).text).toBe(
    '{"source":"team:risk:12","account":"Broker:7"}',
  );
  expect((await callTool(seat, "confirm_trade")).failed).toBe(false);
  // The host gives this second connection an id of its own, so bind() refuses the token that the
  // first one holds.
  expect(await knock(host.endpoint, `ZUV-MCP 1 ${keyOf(userData)} ${TOKEN}\n`)).toBe("");
  // The connection stays open. The next call asks bind() again, gets nothing and is answered with
  // the reason.
  over = true;
  expect(await callTool(seat, "who")).toEqual({
    failed: true,
    text: "This session's turn is over: the case has moved on. Stop here.",
  });
});

describe("with the core behind it", () => {
  let core: Awaited<ReturnType<typeof startCore>>;
  // Read through functions by both the core's rules and the host, so a change takes effect from
  // the next call on.
  let terminalSends = false;
  const ORDER = { symbol: "EURUSD", side: "BUY", volume: 0.1 };
  beforeAll(async () => {
    core = await startCore({ hooks: { rules: () => ({ ...PAPER_RULES, terminalSends }) } });
    await core.terminal({ balance: 5000 });
  });
  afterAll(() => core.stop());

  test("a stranger lists the tools, reads the account and previews an order, which the user may send", async () => {
    const onPreview = vi.fn();
    host = makeHost({ registerTools: core.rt.registerTools, onPreview });
    await host.start();
    const stranger = await enter();
    expect(stranger.getInstructions()).toContain("the user's MetaTrader 5 account");
    const { tools } = await stranger.listTools();
    // An outside client sees the same tools in the same order as the core's own client.
    expect(tools.map(({ name }) => name)).toEqual((await core.client.listTools()).tools.map(({ name }) => name));
    expect(JSON.parse((await callTool(stranger, "get_account_summary")).text)).toMatchObject({ balance: 5000 });
    const preview = JSON.parse((await callTool(stranger, "preview_order", ORDER)).text);
    expect(onPreview.mock.calls).toEqual([
      [{ tool: "preview_order", preview, client: expect.any(String), name: "stranger", ai: "mcp:stranger" }],
    ]);
    expect(calls.map(({ source, client, tool, ok }) => [source, client, tool, ok])).toEqual([
      ["mcp", "stranger", "get_account_summary", true],
      ["mcp", "stranger", "preview_order", true],
    ]);
    const [noted] = JSON.parse((await callTool(stranger, "get_audit_log")).text).entries;
    expect(noted).toMatchObject({ source: "mcp", client: "stranger", outcome: "previewed" });
  });

  test("orders of the terminal's AI go to the slip, or out, as the user has it at that moment", async () => {
    const onPreview = vi.fn();
    host = makeHost({ registerTools: core.rt.registerTools, onPreview, terminalSends: () => terminalSends });
    await host.start();
    const terminal = await enter("terminal");
    const preview = async () => JSON.parse((await callTool(terminal, "preview_order", ORDER)).text);

    const offered = await preview();
    // This volume yields no second offer: onPreview still has the first preview alone.
    await callTool(terminal, "preview_order", { ...ORDER, volume: 1000 });
    expect(onPreview.mock.calls).toMatchObject([[{ tool: "preview_order", preview: offered }]]);
    // While the user does the sending, the AI can't use the token it got from its own preview.
    expect(await callTool(terminal, "confirm_trade", { confirm_token: offered.confirm_token })).toMatchObject({
      failed: true,
      text: expect.stringContaining("are sent by the user, in the slip"),
    });
    const refused = { source: "terminal", tool: "confirm_trade", ok: false, fate: "refused" };
    expect(calls.at(-1)).toMatchObject({ ...refused, why: [{ code: "waits_in_slip" }] });
    expect(await callTool(terminal, "quick_order", ORDER)).toMatchObject({
      failed: true,
      text: expect.stringContaining("no slip is open for this"),
    });

    terminalSends = true;
    const { confirm_token } = await preview();
    expect(await callTool(terminal, "confirm_trade", { confirm_token })).toMatchObject({ failed: false });
    // Still the one call from before: a preview that the AI may send itself opens no slip.
    expect(onPreview).toHaveBeenCalledTimes(1);

    // What it was to send by itself gets its slip once it would, if its user has taken that over since.
    const held = await preview();
    const lapsed = await preview();
    terminalSends = false;
    const confirm = ({ confirm_token }: typeof held) => callTool(terminal, "confirm_trade", { confirm_token });
    const asked = () => onPreview.mock.calls.map(([{ preview }]) => preview.confirm_token);
    expect((await confirm(held)).text).toContain("Its slip is open there or comes next");
    expect(asked()).toEqual([offered.confirm_token, lapsed.confirm_token]);
    // Looks at the newest audit entry alone, so each refusal is checked right after it happened.
    const refusals = () =>
      core.rt.audit.recent(1, null).map(({ outcome, source, detail }) => [outcome, source, JSON.stringify(detail)]);
    expect(refusals()).toEqual([["rejected", "terminal", expect.stringContaining("waits_in_slip")]]);
    // The guard now no longer knows the token, so confirming it is refused for changed limits and
    // brings no further slip.
    core.rt.accounts.values().next().value!.guard.forgetPreviews();
    expect((await confirm(lapsed)).text).toContain("the user has changed the risk limits");
    expect(refusals()).toEqual([["rejected", "terminal", expect.stringContaining("limits_changed_since")]]);
    expect(onPreview).toHaveBeenCalledTimes(2);
    onPreview.mockClear();
    terminalSends = true;

    // What its user has declined they see, also where its AI may send it.
    const { confirm_token: declined } = await preview();
    // Runs as the owner, so that declining counts as the user's act and not the AI's.
    begin(OWNER, () => core.rt.decline(declined));
    await preview();
    // The preview before the decline opened no slip; the same order previewed after it did.
    expect(onPreview).toHaveBeenCalledTimes(1);
  });
});
