#!/usr/bin/env node
// Stands in for an AI command-line program. It takes the options of Claude Code that this project uses, joins the
// servers of its configuration, and answers each request by playing the steps of a script:
//   { "say": "text" }                          prints it
//   { "call": "get_positions", "args": {} }    calls a tool of the server "zuv"
//   { "wait": 500 }                            does nothing for so many milliseconds
//   { "complain": "text" }                     writes it to standard error
//   { "flood": 100 }                           prints so many megabytes without a line end
//   { "exit": 1 }                              ends at once with this code
// The script is the JSON file in SIM_CLI_SCRIPT: { "steps": [...], "briefs": {...}, "models": [...] }. See
// install.ts.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeSync } from "node:fs";
import { createInterface } from "node:readline";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";

const ALONE = new Set([
  "-p",
  "--verbose",
  "--no-session-persistence",
  "--strict-mcp-config",
  "--disable-slash-commands",
]);

/** Options by name, and the request that follows them. */
function readArguments(words) {
  const options = {};
  let request;
  for (let at = 0; at < words.length; at++) {
    if (ALONE.has(words[at])) options[words[at]] = true;
    else if (words[at].startsWith("-")) options[words[at]] = words[++at];
    else request = words[at];
  }
  return { options, request };
}

const { options, request } = readArguments(process.argv.slice(2));
const { steps: usual = [], briefs = {}, models = [] } = JSON.parse(readFileSync(process.env.SIM_CLI_SCRIPT, "utf8"));
const readOption = (name) => {
  if (!options[name]) return {};
  return JSON.parse(existsSync(options[name]) ? readFileSync(options[name], "utf8") : options[name]);
};
const settings = readOption("--settings");
const servers = readOption("--mcp-config").mcpServers ?? {};
const asJson = options["--output-format"] === "stream-json";
const tell = (line) => process.stdout.write(`${JSON.stringify(line)}\n`);

/** The commands that the settings name for this moment, run as a shell would. */
function hook(event, matcher) {
  for (const entry of settings.hooks?.[event] ?? []) {
    if (entry.matcher !== matcher) continue;
    for (const { command, timeout } of entry.hooks) spawnSync("/bin/sh", ["-c", command], { timeout: timeout * 1000 });
  }
}

async function join(name) {
  const client = new Client({ name: "simulated-cli", version: "1" });
  try {
    await client.connect(new StdioClientTransport({ ...servers[name], stderr: "ignore" }));
    return client;
  } catch {
    return undefined;
  }
}

const denied = (tool) => settings.permissions?.deny?.includes(`mcp__zuv__${tool}`);

async function call(client, name, args = {}) {
  if (denied(name)) return `${name} is denied by the settings`;
  if (!client) return "the server zuv is not connected";
  const { content } = await client.callTool({ name, arguments: args });
  return content.map(({ text = "" }) => text).join("");
}

async function play(client, show, steps = usual) {
  for (const step of steps) {
    if (step.exit !== undefined) process.exit(step.exit);
    if (step.wait) await new Promise((resolve) => setTimeout(resolve, step.wait));
    if (step.complain) writeSync(2, `${step.complain}\n`);
    for (let left = step.flood ?? 0; left > 0; left--) {
      await new Promise((resolve) => process.stdout.write("x".repeat(1_000_000), resolve));
    }
    if (step.say) show.say(step.say);
    if (step.call) show.called(step.call, step.args, await call(client, step.call, step.args));
  }
}

/** Only asked which models there are. */
async function answerControl() {
  for await (const line of createInterface({ input: process.stdin })) {
    const { type, request_id: id, request } = JSON.parse(line);
    if (type !== "control_request" || request.subtype !== "initialize") continue;
    tell({ type: "control_response", response: { subtype: "success", request_id: id, response: { models } } });
  }
}

/** One turn, without a person. */
async function work(client) {
  let brief = "";
  for await (const piece of process.stdin.setEncoding("utf8")) brief += piece;
  const steps = Object.entries(briefs).find(([words]) => brief.includes(words))?.[1];
  const status = client ? "connected" : "failed";
  const joined = Object.keys(servers).map((name) => ({ name, status }));
  tell({ type: "system", subtype: "init", model: options["--model"], mcp_servers: joined });
  const message = (block) => tell({ type: "assistant", message: { content: [block] } });
  let result = "";
  let calls = 0;
  const show = {
    say: (text) => {
      result = text;
      message({ type: "text", text });
    },
    called: (name, input = {}) =>
      message({ type: "tool_use", id: `call-${++calls}`, name: `mcp__zuv__${name}`, input }),
  };
  await play(client, show, steps);
  const usage = { input_tokens: 100, output_tokens: 20, cache_creation_input_tokens: 0, cache_read_input_tokens: 0 };
  tell({ type: "result", subtype: "success", is_error: false, result, num_turns: 1, usage, total_cost_usd: 0.01 });
}

/** With a person at the terminal, until "/exit". */
async function talk(client) {
  const print = (text) => process.stdout.write(`${text}\n`);
  const answer = async (asked) => {
    print(`asked: ${asked}`);
    hook("UserPromptSubmit");
    await play(client, { say: print, called: (name, _, text) => print(`${name}: ${text}`) });
    hook("Stop");
  };
  print(`simulated CLI, zuv ${client ? "connected" : "not connected"}`);
  if (request) await answer(request);
  print("ready");
  for await (const line of createInterface({ input: process.stdin })) {
    if (line.trim() === "/exit") break;
    if (line.trim()) await answer(line.trim());
  }
}

if (options["--input-format"] === "stream-json") {
  await answerControl();
} else {
  const client = servers.zuv && (await join("zuv"));
  await (asJson ? work(client) : talk(client));
  await client?.close();
}
process.exit(0);
