import { slot } from "../base/state/slot.ts";

interface AnalyticScreenHandle {
  readonly choice: string;
  /** Empty for the active account. */
  choose(account: string): void;
  /** Reads all that it shows anew; ends with what failed. */
  reload(): Promise<(Error | undefined)[]>;
}

export const { get: analyticScreen, register: registerAnalyticScreen } = slot<AnalyticScreenHandle>();
