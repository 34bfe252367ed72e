import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { lastCommission } from "../analysis/deals.ts";
import { groupBy } from "../analysis/group-by.ts";
import { lotsOf } from "../analysis/positions.ts";
import { sum } from "../analysis/sum.ts";
import type { Position } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { byAi } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";
import { fixed } from "./volume.ts";

/** No close waits longer to learn of its commission. */
const LOOK_MS = 500;

/**
 * What the broker takes for these positions from opening to closing, as it last did: the result of a close leaves it out. None
 * where it takes nothing, or that isn't known. `unread`: an AI's previews are read, by it or its user.
 */
export async function closingCommission(
  { broker, opts }: TradeGuard,
  closing: readonly Pick<Position, "symbol" | "volume">[],
  unread = !byAi(),
): Promise<{ commission?: number }> {
  if (unread) return {};
  const read = async () => {
    const deals = await broker.getHistory(HISTORY_DAYS);
    const bySymbol = [...groupBy(closing, ({ symbol }) => symbol)];
    return fixed(
      sum(bySymbol, ([symbol, ofOne]) => lastCommission(deals, symbol) * lotsOf(ofOne)),
      2,
    );
  };
  const commission = await Promise.race([read(), sleep(LOOK_MS, 0, { ref: false })]).catch((error) => {
    // What can't be read is no reason to keep anybody from closing.
    opts.log?.("the commission of a close could not be read:", errorText(error));
    return 0;
  });
  return commission > 0 ? { commission } : {};
}
