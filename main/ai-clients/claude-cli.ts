import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import type { Switches } from "../switches.ts";
import { loginShell } from "./login-shell.ts";

interface CliRun {
  args: string[];
  /** Variables of this run alone. */
  env: Record<string, string>;
  cwd: string;
}

/** Starts the Claude Code CLI; may throw. */
export type CliLaunch = (run: CliRun) => ChildProcessWithoutNullStreams;

/** What another AI session left in the environment, and what npm sets, with which version managers refuse to work. */
const FOREIGN = /^(CLAUDE_CODE_|CLAUDE_AGENT_|ZUV_MCP_|npm_)|^CLAUDECODE$/;

const cleanEnv = (env: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv =>
  Object.fromEntries(Object.entries(env).filter(([name, value]) => value !== undefined && !FOREIGN.test(name)));

/** For cmd.exe. Only our own words and paths come here, never what a person or an AI wrote. */
const windowsWord = (word: string): string =>
  word === "" || /[\s"&|<>^]/.test(word) ? `"${word.replaceAll('"', '\\"')}"` : word;

/** Through the user's own shell, whose search path finds the program. */
export const defaultLaunch: CliLaunch = ({ args, env, cwd }) => {
  const how = { cwd, env: { ...cleanEnv(), ...env } };
  if (process.platform === "win32") {
    return spawn(["claude", ...args.map(windowsWord)].join(" "), { ...how, shell: true, windowsHide: true });
  }
  const shell = loginShell();
  const script = shell.endsWith("/fish") ? ["exec claude $argv"] : ['exec claude "$@"', "claude"];
  // In a session of its own, so that an interactive shell doesn't take the terminal that this program runs in.
  return spawn(shell, ["-ilc", ...script, ...args], { ...how, detached: true });
};

/** Runs a script in the CLI's place. */
export const scriptLaunch =
  (script: string, own?: NodeJS.ProcessEnv): CliLaunch =>
  ({ args, env, cwd }) =>
    spawn(process.execPath, [script, ...args], {
      cwd,
      env: { ...cleanEnv(), ...own, ...env },
      detached: process.platform !== "win32",
    });

/** How a desk starts the CLI. A run that a script steers never starts the real one: that would spend its user's quota. */
export function deskLaunch({ deskCli, uiScript }: Switches, desk: "team" | "watch"): CliLaunch {
  const script = deskCli[desk];
  if (script) return scriptLaunch(script);
  if (uiScript === undefined) return defaultLaunch;
  return () => {
    throw new Error("no CLI in a UI test");
  };
}
