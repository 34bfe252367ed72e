import { onTestFinished, vi } from "vitest";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";

const SLEEP_MS = 2 * 60_000;

/** The computer sleeps for two minutes while the terminal answers its next such command. */
export function sleepAt(terminal: SimulatedTerminal, command: string): void {
  if (!vi.isFakeTimers()) vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  terminal.fault(command, {
    times: 1,
    match() {
      vi.setSystemTime(Date.now() + SLEEP_MS);
      return true;
    },
  });
}

/** Answers what has the computer sleep for so long, until the test ends. */
export function sleeper(): (ms: number) => void {
  const { now } = Date;
  let slept = 0;
  const clock = vi.spyOn(Date, "now").mockImplementation(() => now() + slept);
  onTestFinished(() => void clock.mockRestore());
  return (ms) => {
    slept += ms;
  };
}
