import { spawn } from "node:child_process";

const SIGNALS = ["SIGINT", "SIGTERM", "SIGHUP"];

/** Runs a program and answers its exit code, 1 for a crash; a signal to this process is passed on to it. */
export function runChild(program, args, options) {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, options);
    // Windows tells both of us of Ctrl+C by itself; there, passing it on would kill the program outright.
    const forward = (signal) => process.platform !== "win32" && child.kill(signal);
    for (const signal of SIGNALS) process.on(signal, forward);
    const end = (settle, result) => {
      for (const signal of SIGNALS) process.off(signal, forward);
      settle(result);
    };
    child.once("error", (error) => end(reject, error));
    child.once("exit", (code) => end(resolve, code ?? 1));
  });
}
