import { isClosing } from "../analysis/deals.ts";
import { closedTradeSteps } from "../analysis/performance/closed-trades.ts";
import type { Deal } from "../bridge/records.ts";
import { inTurns } from "../in-turns.ts";
import type { Broker } from "./broker.ts";

/**
 * What closes have left after all costs, by their tickets. Many brokers charge their commission on the entry: where that of
 * an `asked` one lies before the `recent` deals, the whole history is read.
 */
export async function netResults(
  broker: Pick<Broker, "getHistory">,
  recent: readonly Deal[],
  asked: readonly Deal[],
): Promise<Map<unknown, number>> {
  const entered = new Set(recent.filter(({ entry }) => entry === "IN").map(({ position_id }) => position_id));
  const isCut = asked.some((deal) => isClosing(deal) && !entered.has(deal.position_id));
  const trades = await inTurns(closedTradeSteps(isCut ? await broker.getHistory(0) : recent));
  return new Map(trades.map(({ ticket, net }) => [ticket, net]));
}
