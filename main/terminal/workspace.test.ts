/*
 * Runs prepareWorkspace in a fresh folder and reads back the files it leaves there. The folder and
 * the list of logged lines are shared variables that are set anew before each test, so no test
 * sees another's files. Several tests prepare the same folder twice, because what a second run
 * keeps or changes is what they check.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import { expectOwnerOnly, unixTest } from "../../test/platform.ts";
import { prepareWorkspace, type WorkspaceOptions } from "./workspace.ts";

/**
 * The space and the apostrophe in these paths are needed: the tests of the hook and of the key
 * helper show that both survive the quoting for a shell.
 */
const shim = { command: "/opt/the app/node", args: ["/opt/it's/shim.js"], env: { ZUV_MCP_SOURCE: "terminal" } };
let folder: string;
let logged: string[];

beforeEach(() => {
  folder = join(freshFolder(), "ZUV", "workspace");
  logged = [];
});

/**
 * The given options are spread last, so a test names just what differs from a Linux workspace that
 * sends orders by itself.
 */
const prepare = (options: Partial<WorkspaceOptions> = {}) =>
  prepareWorkspace({
    folder,
    shim,
    auto: true,
    platform: "linux",
    log: (line) => logged.push(String(line)),
    ...options,
  });
const read = (name: string) => readFileSync(join(folder, name), "utf8");
const readJson = (name: string) => JSON.parse(read(name));
const write = (name: string, text: string) => {
  mkdirSync(join(folder, name, ".."), { recursive: true });
  // Written for the owner alone, so that the settings test can tell whether prepareWorkspace keeps
  // a file that private when it changes it.
  writeFileSync(join(folder, name), text, { mode: 0o600 });
};
/**
 * Full path to inode number. A file that is replaced by a new one gets another number, so two
 * equal maps mean that none was added, removed or replaced.
 */
const files = () =>
  Object.fromEntries(
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ parentPath, name }) => [join(parentPath, name), statSync(join(parentPath, name)).ino]),
  );

test("every AI program finds the server, and a second time writes nothing", () => {
  prepare();
  for (const name of ["zuv-mcp.json", ".gemini/settings.json", ".qwen/settings.json"]) {
    expect(readJson(name), name).toEqual({ mcpServers: { zuv: shim } });
  }
  const before = files();
  // Counts the files of a whole workspace, in subfolders too; whoever adds or drops one has to
  // change the number.
  expect(Object.keys(before)).toHaveLength(11);
  prepare();
  expect(files()).toEqual(before);
});

test("the user's own settings and texts stay", () => {
  const own = { theme: "dark", mcpServers: { mine: { command: "x" }, zuv: { command: "old" } }, trust: [1] };
  write(".gemini/settings.json", JSON.stringify(own));
  // Valid JSON, but a list has no place for `mcpServers`. The file must stay as it is, and the log
  // must name it.
  write(".qwen/settings.json", "[1, 2]");
  write("CLAUDE.md", "My own rules");
  prepare();
  // Just the entry `zuv` is replaced. The user's other server, the theme and even the unrelated
  // `trust` list come through the merge.
  expect(readJson(".gemini/settings.json")).toEqual({ ...own, mcpServers: { mine: { command: "x" }, zuv: shim } });
  expectOwnerOnly(join(folder, ".gemini/settings.json"));
  expect(read(".qwen/settings.json")).toBe("[1, 2]");
  expect(logged).toEqual(["terminal: .qwen/settings.json is not valid JSON, left as it is"]);
  expect(read("CLAUDE.md")).toBe("My own rules");
});

test("who sends the orders changes the permissions, the rules and the workflow together", () => {
  prepare();
  const open = readJson("zuv-claude-settings.json").permissions;
  expect(open.allow).toContain("mcp__zuv__confirm_trade");
  expect(open.deny).toEqual([]);
  prepare({ auto: false });
  const { allow, deny } = readJson("zuv-claude-settings.json").permissions;
  expect(allow).not.toContain("mcp__zuv__confirm_trade");
  expect(deny).toContain("mcp__zuv__confirm_trade");
  // A tool must not stand in both lists, so turning sending off has to move its name and not
  // merely add it to `deny`.
  expect(deny.filter((name: string) => allow.includes(name))).toEqual([]);
  for (const name of ["CLAUDE.md", "AGENTS.md", "GEMINI.md", "QWEN.md", ".claude/skills/zuv-order/SKILL.md"]) {
    expect(read(name), name).toContain("a slip is waiting");
    expect(read(name), name).not.toContain("sending is on");
  }
});

unixTest("a hook runs the shim with its variables, whatever its path holds", () => {
  const echo = {
    ...shim,
    command: process.execPath,
    args: ["-e", "console.log(process.env.ZUV_X, process.argv[1])", "it's"],
  };
  prepare({ shim: { ...echo, env: { ZUV_X: "a 'b' $c" } } });
  const { hooks } = readJson("zuv-claude-settings.json");
  // The command is run by a real shell here. Node with `-e` has no script path, so
  // `process.argv[1]` is the first argument, "it's". That `$c` is printed as it stands shows that
  // the shell expanded nothing.
  const { command } = hooks.Notification[0].hooks[0];
  expect(execFileSync("/bin/sh", ["-c", command], { encoding: "utf8" })).toBe("a 'b' $c it's\n");
  // The same folder, now prepared for Windows: the hooks of the first run must be gone from the
  // file, not left over.
  prepare({ platform: "win32" });
  expect(readJson("zuv-claude-settings.json")).not.toHaveProperty("hooks");
});

test("a service of the user's own is named, its key is not", () => {
  prepare({ provider: { ANTHROPIC_BASE_URL: "https://ai.example", ANTHROPIC_AUTH_TOKEN: "secret-key" } });
  const { env, apiKeyHelper } = readJson("zuv-claude-settings.json");
  expect(env).toEqual({ ...shim.env, ANTHROPIC_BASE_URL: "https://ai.example" });
  // Inside single quotes a shell knows no escape, so an apostrophe closes the quotes, follows as
  // `\'`, and opens them again: it's becomes 'it'\''s'.
  expect(apiKeyHelper).toBe("'/opt/the app/node' '/opt/it'\\''s/shim.js' --key");
  for (const file of Object.keys(files())) expect(readFileSync(file, "utf8")).not.toContain("secret-key");
});
