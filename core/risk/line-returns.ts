import { lineBack } from "../broker/line.ts";
import type { TradeGuard } from "./guard.ts";

/** Between two looks for a terminal that is gone: its user is waiting for the outcome. */
const LOST_MS = 250;

/** For the orders that are left of several, once the line broke: seconds later the rest may go out as well. */
export const lineReturns = ({ broker, opts }: TradeGuard): Promise<boolean> => lineBack(broker, opts.lostMs ?? LOST_MS);
