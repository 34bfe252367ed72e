/*
 * A real /bin/sh splits one start command, which shows the words a program would get; the other
 * start commands and the PowerShell quoting are compared as plain strings.
 */
import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { unixTest } from "../../test/platform.ts";
import { quotePowershell } from "../ai-clients/quoting.ts";
import { startCommand } from "./start-command.ts";

const shim = { command: "/opt/node", args: ["/it's/shim.js"], env: { A: 'x "y"' } };

unixTest("a shell hands each word on as it was meant", () => {
  const line = startCommand("codex", "/w", shim, "linux", "it's $HOME `id`");
  // printf takes the place of codex and prints each argument on a line of its own; the newline
  // after the last one gives the empty string at the end of the expected list.
  const words = execFileSync("/bin/sh", ["-c", line.replace("codex", "printf '%s\\n'")], { encoding: "utf8" });
  expect(words.split("\n")).toEqual([
    "-c",
    'mcp_servers.zuv.command="/opt/node"',
    "-c",
    `mcp_servers.zuv.args=["/it's/shim.js"]`,
    "-c",
    'mcp_servers.zuv.env={ A = "x \\"y\\"" }',
    "it`s $HOME `id`",
    "",
  ]);
  expect(startCommand("qwen", "/w", shim, "linux", " \n ")).toBe("qwen");
  // fish, Elvish and tcsh would run a part of it, were it only quoted for sh.
  expect(startCommand("qwen", "/w", shim, "linux", "a\\'; id; !!")).toBe("qwen -i 'a/`; id; ..'");
  expect(startCommand("gemini", "/w", shim, "linux", "--yolo")).toBe("gemini -i ' --yolo'");
});

// Of the two words that end in a backslash, only the one with a space in it gets that backslash
// doubled.
test.each([
  ["it's", "'it''s'"],
  ["\u2018a\u2019; calc \u201ab\u201b", "'\u2018\u2018a\u2019\u2019; calc \u201a\u201ab\u201b\u201b'"],
  ['say "hi"', "'say \\\"hi\\\"'"],
  ['C:\\a\\"b', "'C:\\a\\\\\\\"b'"],
  ["C:\\my dir\\", "'C:\\my dir\\\\'"],
  ["C:\\dir\\", "'C:\\dir\\'"],
])("PowerShell: %s", (word, quoted) => {
  expect(quotePowershell(word)).toBe(quoted);
});
