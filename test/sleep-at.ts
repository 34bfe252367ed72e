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
