import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { type ClosingCommission, closingCommission as commissionFor } from "../analysis/closing-commission.ts";
import { isTrade, lastCommission } from "../analysis/deals.ts";
import type { Position } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { byAi } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";

/** No close waits longer to learn of its commission. */
const LOOK_MS = 500;

interface ToldCommission extends ClosingCommission {
  /** By symbol where it is known, on an account that is charged commission: others may change the lots while a slip asks. */
  commission_per_lot?: Readonly<Record<string, number | undefined>>;
}

/**
 * What the broker takes for these positions from opening to closing, as it last did: the result of a close leaves it out.
 * `unread`: an AI's previews are read, by it or its user. `symbols`: also of what it may come to close.
 */
export async function closingCommission(
  { broker, opts }: TradeGuard,
  closing: readonly Pick<Position, "symbol" | "volume">[],
  unread = !byAi(),
  symbols: readonly string[] = closing.map(({ symbol }) => symbol),
): Promise<ToldCommission> {
  if (unread) return {};
  const read = async () => {
    const deals = await broker.getHistory(HISTORY_DAYS);
    const isCharged = deals.some((deal) => isTrade(deal) && deal.commission + (deal.fee ?? 0) < 0);
    const perLot = Object.fromEntries([...new Set(symbols)].map((symbol) => [symbol, lastCommission(deals, symbol)]));
    const told = commissionFor(closing, (symbol) => perLot[symbol], isCharged);
    return { ...told, ...(isCharged && { commission_per_lot: perLot }) };
  };
  return Promise.race([read(), sleep(LOOK_MS, {}, { ref: false })]).catch((error) => {
    // What can't be read is no reason to keep anybody from closing.
    opts.log?.("the commission of a close could not be read:", errorText(error));
    return {};
  });
}
