import { balanceAfter, balanceDisagrees, dealNet, isTrade } from "../analysis/deals.ts";
import { sum } from "../analysis/sum.ts";
import type { EaAlert } from "../bridge/records.ts";
import type { AccountReads } from "../broker/broker.ts";

/** What happened so close to an alert may have been before it or after it. */
const CLOSE_S = 10;

/**
 * Whether an alert on a figure of the account that an expert tells as fired may have rung for this account. An older expert goes on
 * watching it while its terminal is logged in to another one. It can't have, where nothing was open at that moment and the account
 * then held more.
 */
export async function canHaveRung(broker: AccountReads, { kind, threshold, changed }: EaAlert): Promise<boolean> {
  const [{ balance, equity, profit }, positions, deals] = await Promise.all([
    broker.getAccount(),
    broker.getPositions(),
    broker.getHistory(0, true),
  ]);
  // A terminal that has just started is still fetching them.
  if (balanceDisagrees(balanceAfter(deals), balance)) return true;
  const later = deals.filter(({ time }) => time >= changed - CLOSE_S);
  const openedLater = later.filter(({ entry }) => entry === "IN").map(({ position_id }) => position_id);
  const isOpen =
    positions.some(({ time }) => time <= changed) ||
    later.some((deal) => isTrade(deal) && !openedLater.includes(deal.position_id));
  if (isOpen || later.some(({ time }) => time <= changed + CLOSE_S)) return true;
  const held = equity - profit - sum(later, dealNet);
  return (kind === "equity_below" ? held : kind === "floating_below" ? 0 : Number.POSITIVE_INFINITY) <= threshold;
}
