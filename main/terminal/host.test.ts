/*
 * Runs TerminalHost in three settings: a real bash, hand-made pseudo-terminals under a fake clock,
 * and the same with a made-up Windows process list. Tests build their host with makeHost, whose
 * callbacks fill the shared variables that are reset before each test; afterwards the sessions of
 * the host made last are closed. The tests with fakes mostly follow one path: start an AI, name
 * the program in front, let the start period pass, note a turn, send a prompt, and let the delay
 * before Enter pass. What the host typed is then compared, usually without its first entry, the
 * start command.
 */
import { writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { runProgram } from "../../desktop/system-program.ts";
import type { AiCli } from "../../shared/ai-clients.ts";
import { installCli } from "../../sim/cli/install.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { unixTest, WINDOWS } from "../../test/platform.ts";
import { TerminalHost, type TerminalHostOptions } from "./host.ts";
import { installedOf } from "./installed.ts";
import type { Pty } from "./session.ts";

// With spy the module keeps its real behaviour while its calls are recorded, so only the Windows
// tests, which set a result for runProgram, get a made-up process list.
vi.mock("../../desktop/system-program.ts", { spy: true });

let folder: string;
let host: TerminalHost;
let shown: string;
let happened: unknown[];
/**
 * Stands for the remembered AI program. While it is undefined, a launch takes the first installed
 * one in the order of AI_CLIS.
 */
let last: AiCli | undefined;

beforeEach(() => {
  folder = freshFolder();
  [shown, happened, last] = ["", [], undefined];
});
afterEach(() => {
  host.closeAll();
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/**
 * The options given come last and replace the defaults. The new host is also put into the shared
 * variable, so that a test can go on with it after a call such as fakes().open, and afterEach can
 * close it.
 */
function makeHost(options: Partial<TerminalHostOptions> = {}): TerminalHost {
  host = new TerminalHost({
    workspace: join(folder, "workspace"),
    shim: { command: "/opt/node", args: ["/opt/shim.js"], env: {} },
    autoOrders: () => true,
    provider: () => undefined,
    remember: {
      get: () => last,
      set: (agent) => {
        last = agent;
      },
    },
    // The session's id is dropped: the output of all sessions runs together in one string.
    onData: (_, text) => {
      shown += text;
    },
    onExit: (id, code) => happened.push(["exit", id, code]),
    onIdle: (id) => happened.push(["idle", id]),
    onLaunch: (id, agent) => happened.push(["launch", id, agent]),
    log: () => {},
    shell: { program: "/bin/bash", args: ["--norc", "--noprofile"] },
    ...options,
  });
  return host;
}

describe.skipIf(WINDOWS)("a real shell", () => {
  const sees = (text: string | RegExp) =>
    vi.waitFor(() => expect(shown).toMatch(text), { timeout: 15_000, interval: 20 });

  // The sums in the echo commands matter: the terminal echoes the typed line too, but only the
  // executed command prints "end-of-2", so waiting for that can't succeed too early.
  test("is resized, outlives its page with all that it printed, and ends with its code", async () => {
    // shellEnvironment drops this variable for its ZUV_ prefix, and the provider's key goes to the
    // workspace's settings alone. The output of env must show neither.
    vi.stubEnv("ZUV_MCP_TOKEN", "secret-token");
    const provider = { ANTHROPIC_BASE_URL: "https://ai.example", ANTHROPIC_AUTH_TOKEN: "secret-key" };
    // Sizes that are no use fall back to the usual ones: 0 columns become 80 and NaN rows become
    // 24. stty prints rows first, hence "24 80".
    const id = makeHost({ provider: () => provider }).open(0, Number.NaN);
    host.write(id, "stty size; env; echo end-of-$((1 + 1))\r");
    await sees("end-of-2");
    expect(shown).toContain("24 80\r\n");
    expect(shown).toContain(`ZUV_WORKSPACE=${host.workspace}`);
    expect(shown).toContain("ZUV_MCP_SOURCE=terminal");
    expect(shown).not.toContain("secret");

    // Both values are clamped: 10 columns rise to the least, 20, and 1000 rows fall to the most,
    // 300.
    host.resize(id, 10, 1000);
    // The printed sequence asks a terminal to identify itself. Replayed to a new tab it would be
    // answered again, and the answer would land in the shell as typed text, so adopt must leave it
    // out.
    host.write(id, "stty size; printf '\\033[c'; echo before-$((1 + 1))\r");
    await sees("before-2");
    expect(shown).toContain("300 20\r\n");
    host.release();
    host.write(id, "echo away-$((1 + 1))\r");
    expect(host.waiting()).toEqual([{ id, agent: null }]);
    // Replaces what the page had collected with what the session kept. "away-2" may be in that
    // already or still arrive through onData, so the test waits for it either way.
    shown = host.adopt(id)!;
    await sees("away-2");
    expect(shown).toMatch(/end-of-2.*before-2.*away-2/s);
    expect(shown).not.toContain("\x1b[c");
    expect(host.adopt(id)).toBeUndefined();

    host.write(id, "exit 3\r");
    await vi.waitFor(() => expect(happened).toEqual([["exit", id, 3]]), { timeout: 5000 });
    expect(host.start(id, "claude")).toBe(false);
  });

  test("an AI program that is started in it works with the program's tools", async () => {
    const { resolve } = createRequire(import.meta.url);
    // The server file lies in a temporary folder, from which the bare package name would not
    // resolve. It therefore imports by absolute path, quoted as a string literal.
    const sdk = (name: string) => JSON.stringify(resolve(`@modelcontextprotocol/sdk/server/${name}.js`));
    const server = join(folder, "server.mjs");
    writeFileSync(
      server,
      `import { McpServer } from ${sdk("mcp")};
       import { StdioServerTransport } from ${sdk("stdio")};
       const server = new McpServer({ name: "tools", version: "1" });
       const text = "served to the " + process.env.ZUV_MCP_SOURCE;
       server.registerTool("who", {}, () => ({ content: [{ type: "text", text }] }));
       await server.connect(new StdioServerTransport());`,
    );
    // The simulated program calls one tool that the server offers and one that the permissions
    // must refuse, as autoOrders is false below.
    installCli(join(folder, "bin"), "claude", { steps: [{ call: "who" }, { call: "confirm_trade" }] });
    const shim = { command: process.execPath, args: [server], env: {} };
    const id = makeHost({ shim, autoOrders: () => false }).open(200, 40);
    host.write(id, `PATH='${join(folder, "bin")}':$PATH\r`);
    // Alone it is half of a shortcut, whose other half would be the command's first letter.
    host.write(id, "\x1b");
    // The prompt holds what could break out of a shell's quoting or end the line early. It must
    // arrive as one argument: the apostrophe as a backtick, the tab and the line break as spaces,
    // and "; exit" as mere text.
    expect(host.start(id, "claude", 'it\'s\ta "test"\n; exit')).toBe(true);
    await sees("ready");
    expect(shown).toContain(`asked: it\`s a "test" ; exit`);
    expect(shown).toContain("who: served to the terminal");
    expect(shown).toContain("confirm_trade is denied by the settings");
  });
});

describe("prompts", () => {
  // Tests set process to say which program is in front, read typed for what was written, and call
  // print to act as the program's output.
  interface FakePty extends Pty {
    typed: string[];
    process: string;
    print: (text: string) => void;
  }
  let ptys: FakePty[];

  beforeEach(() => {
    vi.useFakeTimers();
    ptys = [];
  });
  const fakes = (options: Partial<TerminalHostOptions> = {}) =>
    makeHost({
      installed: installedOf(["claude", "gemini"]),
      platform: "linux",
      // Has only the members that these tests need, hence the cast. print is the handler that the
      // host registers while it opens the session, so it exists once open has returned. Pausing
      // and resuming go into the same list as the host's events, which keeps their order.
      spawn: () => {
        const typed: string[] = [];
        const made = { typed, process: "/bin/bash", write: (text: string) => typed.push(text) } as unknown as FakePty;
        Object.assign(made, {
          pid: 10,
          resize: () => {},
          kill: () => {},
          pause: () => happened.push("paused"),
          resume: () => happened.push("resumed"),
          onExit: () => {},
          onData: (print: FakePty["print"]) => Object.assign(made, { print }),
        });
        ptys.push(made);
        return made;
      },
      ...options,
    });

  test("go to the AI that was started last, as one line", () => {
    const [first, second] = [fakes().open(80, 24), host.open(80, 24)];
    host.start(second, "gemini");
    // Sets the two start times apart: the first session is started 10 ms later and so comes first
    // when sessions are sorted by start.
    vi.advanceTimersByTime(10);
    host.start(first, "claude");
    for (const pty of ptys) pty.process = "node";
    expect(host.sendToAgent("too early")).toBe("wait");
    vi.advanceTimersByTime(2500);
    for (const id of [first, second]) host.noted(id, "stop");
    // The line break becomes one space and the prompt is cut to 1100 characters: "two lines "
    // takes 10, which leaves 1090 of the 2000. Enter follows on its own after 250 ms.
    expect(host.sendToAgent(`two\r\nlines ${"x".repeat(2000)}`)).toBe(first);
    vi.advanceTimersByTime(250);
    expect(ptys[0].typed.slice(1)).toEqual([`two lines ${"x".repeat(1090)}`, "\r"]);
  });

  test("don't wait for a clock that was set back since the AI was started", () => {
    const id = fakes().open(80, 24);
    host.start(id, "claude");
    ptys[0].process = "node";
    // The start period is measured with the steady clock. By the wall clock, set back an hour, it
    // would seem to last an hour more and the answer would be "wait".
    vi.setSystemTime(Date.now() - 3_600_000);
    vi.advanceTimersByTime(2500);
    host.noted(id, "stop");
    expect(host.sendToAgent("check gold")).toBe(id);
  });

  test("are not typed into the line of the one before", () => {
    const id = fakes().open(80, 24);
    host.start(id, "claude");
    ptys[0].process = "node";
    vi.advanceTimersByTime(2500);
    host.noted(id, "stop");
    // The first prompt sets the turn to "typed", so the second finds no AI at "stop". A later
    // "stop" note is needed, not just the Enter.
    expect([host.sendToAgent("first"), host.sendToAgent("second")]).toEqual([id, "wait"]);
    vi.advanceTimersByTime(250);
    host.noted(id, "stop");
    expect(host.sendToAgent("second")).toBe(id);
    vi.advanceTimersByTime(250);
    expect(ptys[0].typed.slice(1)).toEqual(["first", "\r", "second", "\r"]);
  });

  test("are never the answer to a question that may stand there, or the end of what the user types", () => {
    const [silent, telling] = [fakes().open(80, 24), host.open(80, 24)];
    host.start(silent, "gemini");
    for (const pty of ptys) pty.process = "node";
    vi.advanceTimersByTime(5000);
    // This AI has sent no note about its turn, so nobody knows whether a question stands there.
    // Unattended prompts need a "stop"; without any note the host doesn't even promise to wait.
    expect(host.sendToAgent("check gold")).toBeUndefined();

    host.start(telling, "claude");
    vi.advanceTimersByTime(5000);
    for (const note of ["prompt", "ask", "resume"] as const) {
      host.noted(telling, note);
      expect(host.sendToAgent("check gold")).toBe("wait");
    }
    host.noted(telling, "ask");
    // This is a terminal's report that it lost the focus, not a key of the user's. It is passed
    // on, but the question still counts as open.
    host.write(telling, "\x1b[O");
    expect(host.ask(telling, "and silver?")).toBe("asks");
    host.noted(telling, "stop");
    host.write(telling, "y");
    expect(host.sendToAgent("check gold")).toBe("wait");
    expect(ptys.map(({ typed }) => typed.slice(1))).toEqual([[], ["\x1b[O", "y"]]);
  });

  test("are never sent together with what the user has typed and not sent", () => {
    const id = fakes().open(80, 24);
    host.write(id, "echo rm gold");
    expect(host.hasDraft(id)).toBe(true);
    // Ctrl+U empties the line, and with it the draft.
    host.write(id, "\x15");
    expect(host.hasDraft(id)).toBe(false);
    host.start(id, "claude");
    ptys[0].process = "claude";
    vi.advanceTimersByTime(2500);
    host.noted(id, "prompt");
    for (const key of "Close all") host.write(id, key);
    // It stands there while the AI works, asks and is answered.
    host.noted(id, "ask");
    // While a question is open, this Enter answers it and leaves the draft standing. The Enter
    // after "stop" is the one that sends the draft.
    host.write(id, "\r");
    host.noted(id, "stop");
    expect([host.ask(id, "gold?"), host.sendToAgent("silver?")]).toEqual(["draft", "wait"]);
    host.write(id, "\r");
    expect(host.ask(id, "gold?")).toBe("typed");
    expect(ptys[0].typed.slice(-2)).toEqual(["\r", "gold?"]);

    // What was typed into a program is gone with it.
    host.write(id, "Close all");
    ptys[0].process = "bash";
    expect(host.hasDraft(id)).toBe(false);
  });

  test("of one session are typed only while its AI is in front", () => {
    const id = fakes().open(80, 24);
    expect(host.ask(id, "rm -r x")).toBe("gone");
    host.start(id, "claude");
    expect(host.ask(id, "too early")).toBe("wait");
    // No turn is noted in this test: unlike sendToAgent, ask types for the user even when the AI
    // has told nothing about its turn.
    ptys[0].process = "node";
    vi.advanceTimersByTime(2500);
    expect(host.ask(id, "gold?")).toBe("typed");
    vi.advanceTimersByTime(250);
    ptys[0].process = "bash";
    // The answer comes from what is in front at this moment. The host's own look, once a second,
    // has not yet noticed that the AI ended.
    expect(host.ask(id, "rm -r x")).toBe("gone");
    expect(ptys[0].typed.slice(1)).toEqual(["gold?", "\r"]);
  });

  test("wait for an AI whose shell is slow to start, and start no other", () => {
    const id = fakes().open(80, 24);
    host.start(id, "claude");
    vi.advanceTimersByTime(5000);
    // The 2 seconds of the start period are over, so "wait" comes from the session's front, which
    // is still "unread". The list of events is compared after both calls, so it would also show an
    // idle event that sendToAgent caused.
    expect([happened, host.ask(id, "gold?"), host.sendToAgent("silver?")]).toEqual([[], "wait", "wait"]);
    ptys[0].process = "claude";
    expect(host.ask(id, "gold?")).toBe("typed");

    // One that never comes is given up.
    const other = host.open(80, 24);
    host.start(other, "claude");
    vi.advanceTimersByTime(16_000);
    expect(happened).toEqual([["idle", other]]);
  });

  test("a program that prints far ahead of its tab waits for it, or until the page is gone", () => {
    const id = fakes().open(80, 24);
    // One flood is still allowed; two that the tab has not taken, 400,000 characters, pause the
    // program. Taking 200,000 lets it go on, the next flood pauses it again, and release resumes
    // it for good: without a page nobody would report output as taken.
    const flood = () => ptys[0].print("x".repeat(200_000));
    flood();
    expect(happened).toEqual([]);
    flood();
    expect(happened).toEqual(["paused"]);
    host.taken(id, 200_000);
    flood();
    host.release();
    flood();
    flood();
    expect(happened).toEqual(["paused", "resumed", "paused", "resumed"]);
  });

  test("never reach a bare shell", () => {
    const id = fakes().open(80, 24);
    const sendToAgent = () => {
      // Notes "stop" first, so that a missing turn can't be the reason why a started AI gets no
      // prompt.
      host.noted(id, "stop");
      return host.sendToAgent("rm -r x");
    };
    expect(sendToAgent()).toBeUndefined();
    host.start(id, "claude");
    const { typed } = ptys[0];
    ptys[0].process = "claude";
    vi.advanceTimersByTime(5000);
    expect(happened).toEqual([]);
    // Ends between two looks.
    ptys[0].process = "-bash";
    // sendToAgent looks at the sessions before it types, so it notices the end without waiting for
    // the next look and reports the session idle.
    expect(sendToAgent()).toBeUndefined();
    expect(happened).toEqual([["idle", id]]);
    expect(typed).toHaveLength(1);

    // Ends between the prompt and Enter.
    host.start(id, "claude");
    ptys[0].process = "claude";
    vi.advanceTimersByTime(5000);
    expect(sendToAgent()).toBe(id);
    ptys[0].process = "/bin/bash";
    vi.advanceTimersByTime(5000);
    // The first two entries are start commands. Ctrl+C takes the place of Enter, which would have
    // made the shell run the prompt.
    expect(typed.slice(2)).toEqual(["rm -r x", "\x03"]);
    expect(happened).toHaveLength(2);

    // Nobody sees what runs inside.
    host.start(id, "claude");
    ptys[0].process = "tmux";
    vi.advanceTimersByTime(5000);
    expect(sendToAgent()).toBeUndefined();
  });

  test("start an AI where none runs, and wait while it starts", () => {
    last = "gemini";
    expect(fakes().launch("check")).toEqual({ id: 1, agent: "gemini" });
    expect(host.sendToAgent("next")).toBe("wait");
    // The start command is typed only 400 ms after the launch. Until then the session already
    // counts as starting, which is why the prompt above has to wait.
    vi.advanceTimersByTime(400);
    expect(ptys[0].typed).toEqual(["\x15\x15gemini -i 'check'\r"]);
    ptys[0].print("a".repeat(399_999));
    ptys[0].print("bcd");
    expect(host.waiting()).toEqual([{ id: 1, agent: "gemini" }]);
    // The session keeps the last 400,000 characters: of 400,002 printed the two oldest are gone,
    // which leaves 399,997 and the 3 of "bcd".
    expect(host.adopt(1)).toBe(`${"a".repeat(399_997)}bcd`);
    ptys[0].process = "node";
    vi.advanceTimersByTime(20_000);
    expect(host.sendToAgent("next")).toBeUndefined();
  });

  test("a task's session that nobody came to for half an hour ends when the next one opens", () => {
    const killed: number[] = [];
    const launch = () => {
      const { id } = host.launch("check") as { id: number };
      ptys.at(-1)!.kill = () => void killed.push(id);
      host.adopt(id);
      return id;
    };
    fakes();
    // Each of the three has one thing different: the first is left alone, the second gets input
    // from the user, which makes it the user's own, and the third prints just before the next
    // launch. Only the first is ended.
    const [left, typedIn, working] = [launch(), launch(), launch()];
    host.write(typedIn, "and silver?\r");
    vi.advanceTimersByTime(31 * 60_000);
    ptys[working - 1].print("gold is calm");
    host.release();
    launch();
    expect(killed).toEqual([left]);
  });

  describe("on Windows", () => {
    /** Id, parent, milliseconds since the AI's start, and name. The session's shell is 10. */
    type Row = [number, number, number, string];
    let running: Set<number>;

    function launchAmong(rows: Row[]): void {
      // The AI is started 400 ms after the launch, so the rows' times count from that moment. The
      // shell's id, 10, is the pid of the fake pseudo-terminal.
      const start = Date.now() + 400;
      const all: Row[] = [[0, 0, -9000, "System Idle Process"], [10, 1, -400, "powershell.exe"], ...rows];
      const output = all.map(([id, parent, at, name]) => `${id} ${parent} ${start + at} ${name}`).join("\r\n");
      vi.mocked(runProgram).mockClear().mockResolvedValue({ code: 0, output });
      running = new Set(all.map(([id]) => id));
      // Behaves like the real call when it probes a process: it throws for an id that doesn't run.
      // Deleting an id from the set therefore ends that process for the host.
      vi.spyOn(process, "kill").mockImplementation((id) => {
        if (!running.has(id)) throw new Error("ESRCH");
        return true;
      });
      fakes({ platform: "win32" }).launch("first");
    }

    test("go to the AI among the shell's children for as long as it runs", async () => {
      launchAmong([
        [11, 10, 50, "cmd.exe"],
        [12, 11, 90, "node.exe"],
        [13, 12, 900, "node.exe"],
      ]);
      // The synchronous advance runs timers but lets no promise settle, so the process list is
      // still unread. The asynchronous one below delivers it.
      vi.advanceTimersByTime(15_000);
      expect(host.ask(1, "while Windows is asked")).toBe("wait");
      await vi.advanceTimersByTimeAsync(60_000);
      expect(host.ask(1, "second")).toBe("typed");
      vi.advanceTimersByTime(250);
      // Ends between the prompt and Enter; its batch file and its own child are still there.
      expect(host.ask(1, "third")).toBe("typed");
      // Process 12 is the AI itself. Its batch file, 11, and its child, 13, still run, yet the
      // prompt must be cleared with Ctrl+C. The list was read once; after that only the process is
      // probed.
      running.delete(12);
      vi.advanceTimersByTime(1000);
      expect(ptys[0].typed.slice(1)).toEqual(["second", "\r", "third", "\x03"]);
      expect(happened.at(-1)).toEqual(["idle", 1]);
      expect(runProgram).toHaveBeenCalledOnce();
    });

    // Each list breaks one condition: the program must be an AI's, have begun after the start, and
    // descend from shell 10. In the last, node began at 50 but its parent's id belongs to a
    // process that began at 90, so that can't be its parent.
    test.each<[string, Row[]]>([
      ["nothing", []],
      ["another program", [[11, 10, 50, "ssh.exe"]]],
      ["what ran before", [[11, 10, -100, "node.exe"]]],
      ["another shell's AI", [[11, 1, 50, "claude.exe"]]],
      [
        "the orphan of an id that was given again",
        [
          [11, 10, 90, "cmd.exe"],
          [12, 11, 50, "node.exe"],
        ],
      ],
    ])("never reach a shell with %s in it", async (_, rows) => {
      launchAmong(rows);
      await vi.advanceTimersByTimeAsync(20_000);
      expect(host.ask(1, "rm -r x")).toBe("gone");
      expect(happened.at(-1)).toEqual(["idle", 1]);
    });
  });

  test("a launch that failed is forgotten; the next one starts anew", () => {
    let broken = false;
    const provider = () => {
      if (broken) throw new Error("disk full");
      return undefined;
    };
    fakes({ provider }).launch("check");
    // Only now, since opening the session asks for the provider too. The error then comes up in
    // the delayed start, before anything is typed or remembered, so the next launch falls back to
    // "claude".
    broken = true;
    vi.advanceTimersByTime(400);
    broken = false;
    expect(ptys[0].typed).toEqual([]);
    expect(host.sendToAgent("check")).toBeUndefined();
    expect(host.launch("check")).toMatchObject({ id: 2, agent: "claude" });
    expect(makeHost({ installed: installedOf([]) }).launch("check")).toBe("none");
  });
});

unixTest("which programs there are is read from the user's own shell", async () => {
  installCli(join(folder, "bin"), "codex", {});
  writeFileSync(join(folder, ".bashrc"), `PATH='${join(folder, "bin")}'; echo welcome`);
  writeFileSync(join(folder, ".bash_profile"), ". ~/.bashrc");
  vi.stubEnv("HOME", folder);
  vi.stubEnv("SHELL", "/bin/bash");
  // With no list of installed programs given, the first launch only begins the search. agents then
  // awaits that same search, and the launch after it finds "codex", the one program there. The
  // greeting that the startup file prints must not disturb the result.
  expect(makeHost().launch("check")).toBe("wait");
  expect(await host.agents()).toEqual({ claude: false, codex: true, gemini: false, qwen: false });
  expect(host.launch("check")).toMatchObject({ agent: "codex" });
});
