import { chmodSync, mkdirSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";

export type CliStep =
  | { complain: string }
  | { flood: number }
  | { say: string }
  | { call: string; args?: Record<string, unknown> }
  | { wait: number }
  | { exit: number };

export interface CliScript {
  /** Played for each request. */
  steps?: CliStep[];
  /** Played in their place by a run without a person: the first whose words its brief holds. */
  briefs?: Record<string, CliStep[]>;
  /** What it answers when it is asked for its models. */
  models?: { value: string; displayName?: string; resolvedModel?: string }[];
}

export const PROGRAM = resolve("sim/cli/claude.mjs");
const quoted = (word: string) => `'${word.replaceAll("'", "'\\''")}'`;

/**
 * Puts a simulated AI command-line program into a folder, for the search path of a test's shell, and answers the file of
 * its script, which may change between requests of new runs.
 */
export function installCli(folder: string, name: string, script: CliScript): string {
  mkdirSync(folder, { recursive: true });
  const scriptFile = join(folder, `${name}.json`);
  writeFileSync(scriptFile, JSON.stringify(script));
  const start = [process.execPath, PROGRAM].map(quoted).join(" ");
  writeFileSync(join(folder, name), `#!/bin/sh\nSIM_CLI_SCRIPT=${quoted(scriptFile)} exec ${start} "$@"\n`);
  chmodSync(join(folder, name), 0o755);
  return scriptFile;
}
