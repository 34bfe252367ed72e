import type { RiskLimits } from "../../shared/risk.ts";
import type { AccountInfo, OpenRequest, SymbolInfo, TradeRequest } from "../bridge/records.ts";
import { orderRiskProblems, positionRiskProblems } from "./change.ts";
import { EPS, lotProblems, notAllowed, spreadProblems, symbolAllowed } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { dailyLossProblems, dayResult, lossInUsd } from "./loss.ts";
import { assistantEntries } from "./ownership.ts";
import { timing } from "./timing.ts";
import { fixed } from "./volume.ts";

type ChangeRequest = Extract<TradeRequest, { action: "modify" | "modify_order" }>;

/** What may have changed since a new order was previewed. */
export async function recheckOpen(guard: TradeGuard, request: OpenRequest): Promise<string[]> {
  const { limits, broker } = guard;
  const { symbol } = request;
  await guard.broker.prime({ symbol, history: limits.max_daily_loss_usd !== null });
  const { count, positions } = await assistantEntries(guard);
  if (count >= limits.max_assistant_entries) {
    return [`the assistant now has ${count} entries; the limit is ${limits.max_assistant_entries}`];
  }
  const fences = lotProblems(limits, request.volume);
  if (!(await symbolAllowed(guard, symbol))) fences.unshift(notAllowed(limits, symbol, " any more"));
  if (fences.length > 0) return fences;

  const watched = [
    limits.max_risk_per_trade_usd,
    limits.max_daily_loss_usd,
    limits.max_spread_points,
    limits.news_block_minutes,
    limits.trading_hours_wib,
  ];
  if (watched.every((limit) => limit === null)) return [];

  const [info, account] = await Promise.all([broker.checked.getSymbolInfo(symbol), broker.checked.getAccount()]);
  const problems = spreadProblems(limits, info, "now ");
  if (request.type === "market") problems.push(...movedPriceProblems(limits, request, info, account));
  if (limits.max_daily_loss_usd !== null) {
    const day = await dayResult(guard, account.server_time, positions);
    problems.push(...dailyLossProblems(limits, account.currency, day, true));
  }
  return [...problems, ...(await timing(guard, info, account.server_time)).problems];
}

/** The entry may have changed since its change was previewed, by another one or by hand. */
export async function recheckChange(guard: TradeGuard, request: ChangeRequest): Promise<string[]> {
  const { limits, broker } = guard;
  const { ticket } = request;
  if (limits.max_risk_per_trade_usd === null || (request.action === "modify" && request.sl === undefined)) return [];
  await broker.prime({ ticket });
  if (request.action === "modify") {
    const position = (await broker.getPositions()).find((each) => each.ticket === ticket);
    return position ? positionRiskProblems(guard, position, request.sl) : [`position ${ticket} not found`];
  }
  const order = (await broker.getPendingOrders()).find((each) => each.ticket === ticket);
  return order ? orderRiskProblems(guard, order, request) : [`pending order ${ticket} not found`];
}

function movedPriceProblems(
  limits: RiskLimits,
  request: OpenRequest,
  info: SymbolInfo,
  account: AccountInfo,
): string[] {
  const max = limits.max_risk_per_trade_usd;
  if (max === null) return [];
  const entry = request.side === "BUY" ? info.ask : info.bid;
  const loss = request.sl ? lossInUsd(account.currency, info, request.volume, Math.abs(entry - request.sl)) : undefined;
  if (loss === undefined || !Number.isFinite(loss)) {
    return ["the risk of this order cannot be worked out any more; run the preview again"];
  }
  if (loss <= max + EPS) return [];
  return [`the price moved: loss at the stop is now ${fixed(loss, 2)} USD; the limit is ${max} USD per order`];
}
