import { type Persist, persistence } from "../broker/line.ts";
import type { TradeGuard } from "./guard.ts";

/** Between two looks for a terminal that is gone: its user is waiting for the outcome. */
export const LOST_MS = 125;

export const guardPersistence = ({ broker, opts }: TradeGuard): Persist => persistence(broker, opts.lostMs ?? LOST_MS);
