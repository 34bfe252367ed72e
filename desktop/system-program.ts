import { type ChildProcess, spawn } from "node:child_process";
import { win32 } from "node:path";

interface Ran {
  code: number;
  output: string;
}

/**
 * Runs one of the system's own programs, never through a shell. A program that isn't there answers the code -1, and so does
 * one that `signal` has ended.
 */
export function runProgram(
  program: string,
  args: string[],
  env: Record<string, string> = {},
  signal?: AbortSignal,
): Promise<Ran> {
  return new Promise((resolve) => {
    const child = spawn(program, args, {
      stdio: ["ignore", "pipe", "ignore"],
      env: { ...process.env, ...env },
      windowsHide: true,
      signal,
    });
    let output = "";
    child.stdout.setEncoding("utf8").on("data", (chunk: string) => (output += chunk));
    child.on("error", () => resolve({ code: -1, output }));
    child.on("close", (code) => resolve({ code: code ?? -1, output: output.replace(/\r?\n$/, "") }));
  });
}

const WINDOWS = process.env.SystemRoot || "C:\\Windows";

/** One of Windows' own programs by its full path: a bare name could be another's file in the folder at hand. */
export const windowsProgram = (name: string): string => win32.join(WINDOWS, "System32", name);

export const POWERSHELL = windowsProgram("WindowsPowerShell\\v1.0\\powershell.exe");

/** PowerShell with a fixed script; what varies reaches it as environment variables, never as script. */
export function powershell(script: string): [program: string, args: string[]] {
  const utf8 = "[Console]::OutputEncoding = [Text.Encoding]::UTF8;";
  const encoded = Buffer.from(utf8 + script, "utf16le").toString("base64");
  return [POWERSHELL, ["-NoProfile", "-NonInteractive", "-STA", "-EncodedCommand", encoded]];
}

/** Starts a program that works as long as we hold its input open: it ends with us, also when we are killed. */
export function holdProgram(program: string, args: string[]): ChildProcess {
  const child = spawn(program, args, { stdio: ["pipe", "ignore", "ignore"], windowsHide: true });
  // A program that isn't there has no input to hold.
  child.stdin!.on("error", () => {});
  child.unref();
  (child.stdin as unknown as { unref(): void }).unref();
  return child;
}
