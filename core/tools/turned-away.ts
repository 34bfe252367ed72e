import { problemOf } from "../../shared/result.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import type { Runtime } from "../runtime.ts";

/** The accounts that the limit keeps out, also those that no list of accounts has yet: whoever misses one looks there. */
export function turnedAway({ bridge }: Runtime) {
  const { keptOut, maxAccounts } = bridge;
  const why = (account: string) => problemOf(new BridgeNotConnectedError(account, false, maxAccounts));
  return keptOut.length > 0 && { turned_away: keptOut.map((account) => ({ account, ...why(account) })) };
}
