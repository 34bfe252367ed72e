import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradeRequest } from "../bridge/records.ts";
import { marginOfLot } from "../broker/trial-order.ts";
import type { TradeGuard } from "./guard.ts";
import { isRefusedFor } from "./off-tick.ts";
import { fixed } from "./volume.ts";

/** The broker's code for an order that the free margin can't carry. */
const NO_MONEY = 10019;

/** What an order takes of the margin, where the broker has only said that it is too much. */
export async function marginLacking(
  { broker }: TradeGuard,
  request: TradeRequest,
  symbol: string,
  error: unknown,
): Promise<Reason[]> {
  if (request.action !== "open" || !isRefusedFor(error, [NO_MONEY])) return [];
  const { side, volume } = request;
  const [info, account, positions] = await Promise.all([
    broker.getSymbolInfo(symbol),
    broker.getAccount(),
    broker.getPositions(),
  ]);
  const perLot = (await marginOfLot(broker, info, { positions, account }, { side, volume: info.volume_min })) ?? 0;
  const { free_margin: free, currency } = account;
  const margin = fixed(perLot * volume, 2);
  return margin > free ? [because("order_margin_lacking", { margin, free: Math.max(0, free), currency })] : [];
}
