import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { loginShell } from "./login-shell.ts";

interface CliRun {
  /** Whom the run is for, as the starters of tests want to know it. */
  role: string;
  caseId: number;
  args: string[];
  /** Variables of this run alone. */
  env: Record<string, string>;
  cwd: string;
}

/** Starts the Claude Code CLI; may throw. */
export type CliLaunch = (run: CliRun) => ChildProcessWithoutNullStreams;

/** What another AI session left in the environment, and what npm sets, with which version managers refuse to work. */
const FOREIGN = /^(CLAUDE_CODE_|CLAUDE_AGENT_|ZUV_MCP_|npm_)|^CLAUDECODE$/;

export const cleanEnv = (env: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv =>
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
