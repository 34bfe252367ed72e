/*
 * Checks how the program's entry gets into Claude Desktop's configuration and out again, and the
 * commands and snippets offered for other AI clients. The configuration tests work on real files
 * in a fresh home folder, with platform, environment and home passed in, so the Windows paths can
 * be tried on other systems too. `state`, `write` and `read` share the `file` that is set up
 * before every test.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import { expectOwnerOnly, unixTest } from "../../test/platform.ts";
import { claudeConfigPath, connect, disconnect, linkStatus } from "./claude-desktop.ts";
import { claudeCodeCommand, otherAiLinks } from "./client-setups.ts";

/**
 * The blanks in the command and the variable are deliberate: they break any command that isn't
 * quoted.
 */
const shim = { command: "/opt/the app/node", args: ["/opt/shim.js"], env: { ZUV_USER_DATA_DIR: "/home/a b/Zuvara" } };
let home: string;
let file: string;
beforeEach(() => {
  home = freshFolder();
  ({ file } = claudeConfigPath("linux", {}, home));
  // The folder alone makes Claude Desktop count as installed; the configuration file doesn't exist
  // yet.
  mkdirSync(join(file, ".."), { recursive: true });
});

const state = () => linkStatus(claudeConfigPath("linux", {}, home), shim);
/**
 * The narrow mode is there to be checked at the end: rewriting the file must not open it to
 * others.
 */
const write = (config: unknown) => writeFileSync(file, JSON.stringify(config), { mode: 0o600 });
const read = () => JSON.parse(readFileSync(file, "utf8"));

test("Claude Desktop's own settings and other servers stay, through connecting and back", () => {
  const own = { theme: "dark", mcpServers: { mine: { command: "x", env: { KEY: "secret" } } }, last: 1 };
  // An entry under the old name is enough for "needs-repair"; connecting replaces it with the new
  // one.
  write({ ...own, mcpServers: { ...own.mcpServers, "zuvara-trade": { command: "old" } } });
  expect(state()).toBe("needs-repair");
  connect(file, shim);
  expect(state()).toBe("connected");
  expect(read()).toEqual({ ...own, mcpServers: { ...own.mcpServers, ZUV: shim } });
  // `toEqual` ignores the order of keys, so the order is compared separately.
  expect(Object.keys(read())).toEqual(["theme", "mcpServers", "last"]);
  disconnect(file);
  expect(read()).toEqual(own);
  expect(state()).toBe("not-connected");
  const files = readdirSync(join(file, "..")).filter((name) => name.includes(".bak-"));
  expect(files[0]).toMatch(/\.bak-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z$/);
  expectOwnerOnly(file);
});

// The first two are valid JSON but not an object, the others don't parse. Connecting throws, while
// disconnecting quietly does nothing.
test.each(["null", "[]", "", "{"])("a file that holds %j is never written", (text) => {
  writeFileSync(file, text);
  expect(state()).toBe("broken");
  expect(() => connect(file, shim)).toThrow("rusak");
  disconnect(file);
  expect(readFileSync(file, "utf8")).toBe(text);
});

test("Claude Desktop is looked for where each system keeps it", () => {
  const env = { LOCALAPPDATA: join(home, "Local"), APPDATA: join(home, "Roaming") };
  mkdirSync(join(home, "Local", "Packages", "Claude_abc"), { recursive: true });
  const name = "claude_desktop_config.json";
  // A store package without its inner Claude folder doesn't count, so the path falls back to
  // APPDATA.
  const roaming = { file: join(home, "Roaming", "Claude", name), installed: false };
  expect(claudeConfigPath("win32", env, home)).toEqual(roaming);
  const store = join(home, "Local", "Packages", "Claude_abc", "LocalCache", "Roaming", "Claude");
  mkdirSync(store, { recursive: true });
  expect(claudeConfigPath("win32", env, home)).toEqual({ file: join(store, name), installed: true });
  expect(linkStatus(roaming, shim)).toBe("no-claude");
});

unixTest("the ready commands survive a shell, with blanks in every path", () => {
  const commands = [
    claudeCodeCommand(shim, "linux"),
    ...otherAiLinks(shim, "linux", home).flatMap((one) => one.command ?? []),
  ];
  const variable = "ZUV_USER_DATA_DIR=/home/a b/Zuvara";
  const start = ["--", "/opt/the app/node", "/opt/shim.js"];
  // `printf` puts every word the shell hands it on a line of its own, so a path split at its blank
  // would show up as two words.
  const words = commands.map((command) =>
    execFileSync("/bin/sh", ["-c", `printf '%s\\n' ${command}`], { encoding: "utf8" })
      .trimEnd()
      .split("\n"),
  );
  expect(words).toEqual([
    ["claude", "mcp", "add", "ZUV", "-e", variable, ...start],
    ["codex", "mcp", "add", "ZUV", "--env", variable, ...start],
    ["gemini", "mcp", "add", "-s", "user", "-e", variable, "ZUV", ...start.slice(1)],
  ]);
  // With no variables, both the command and the snippet leave out that part.
  const [codex] = otherAiLinks({ ...shim, env: {} }, "win32", "C:\\Users\\a");
  expect(codex).toEqual({
    id: "codex",
    name: "Codex CLI",
    command: 'codex mcp add ZUV "--" "/opt/the app/node" "/opt/shim.js"',
    file: "C:\\Users\\a\\.codex\\config.toml",
    snippet: '[mcp_servers.ZUV]\ncommand = "/opt/the app/node"\nargs = ["/opt/shim.js"]',
  });
});
