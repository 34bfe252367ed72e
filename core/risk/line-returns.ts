import { fateOf } from "../../shared/result.ts";
import { lineBack, lineBroke } from "../broker/line.ts";
import type { TradeGuard } from "./guard.ts";

/** Between two looks for a terminal that is gone: its user is waiting for the outcome. */
const LOST_MS = 250;

/** For the orders that are left of several, once the line broke: seconds later the rest may go out as well. */
export const lineReturns = ({ broker, opts }: TradeGuard): Promise<boolean> => lineBack(broker, opts.lostMs ?? LOST_MS);

/** For what protects orders that have gone out, and may arrive twice: done once more when the line broke and is back. */
export async function despiteLine<T>(guard: TradeGuard, protect: () => Promise<T>): Promise<T> {
  try {
    return await protect();
  } catch (error) {
    const broke = fateOf(error) === "unknown" || (await lineBroke(guard.broker, error));
    if (!broke || !(await lineReturns(guard))) throw error;
    return protect();
  }
}
