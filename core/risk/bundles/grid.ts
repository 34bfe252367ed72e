import { moneyPerPrice } from "../../analysis/money-per-price.ts";
import { sum } from "../../analysis/sum.ts";
import type { SymbolInfo } from "../../bridge/records.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { unitsPerUsd } from "../../broker/usd-rates.ts";
import { EPS } from "../checks.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { noTickValue } from "../loss.ts";
import { assistantEntries } from "../ownership.ts";
import { NO_STOP } from "../previews/new-order.ts";
import { fixed, stepDecimals } from "../volume.ts";
import { previewWhole } from "./bundle.ts";
import { type GridLeg, type GridRequest, gridComment, gridIdOf, gridLegs, gridTotals } from "./grid-legs.ts";

/** Previews a grid as one trade: the whole of it must fit the limits, and every order of it as well. */
export async function previewGrid(guard: TradeGuard, request: GridRequest) {
  const { broker, limits } = guard;
  const symbol = await resolveSymbol(broker, request.symbol);
  const asked: Asked = { action: "grid", ...request, symbol };
  await guard.broker.prime({ symbol, history: limits.max_daily_loss_usd !== null });
  const info = await broker.checked.getSymbolInfo(symbol);
  const { legs, problems } = gridLegs(request, info);
  if (problems.length > 0) throw guard.refusal(asked, symbol, problems);

  const [entries, account] = await Promise.all([assistantEntries(guard), broker.checked.getAccount()]);
  const totals = gridTotals(legs, request.side, moneyPerPrice(info, 1));
  const tooMuch = [
    ...countProblems(guard, legs.length, entries.count),
    ...(request.tp_mode === "basket" && !broker.basketSupported()
      ? ["a profit target for the whole grid needs ZUV EA 1.27 or later; install the newest EA in MetaTrader"]
      : []),
    ...gridRiskProblems(guard, account.currency, info, totals.loss_if_all_sl),
  ];
  if (tooMuch.length > 0) throw guard.refusal(asked, symbol, tooMuch);

  const grid_id = await freeGridId(guard, account.server_time);
  const comment = gridComment(grid_id);
  const made = await previewWhole(
    guard,
    asked,
    symbol,
    legs.map((leg) => ({
      label: `order ${leg.n} of the grid`,
      preview: () => guard.previewOpen(legOrder(request, leg, symbol, comment)),
    })),
  );

  const basket = request.tp_mode === "basket" ? request.basket_profit : undefined;
  const margin = sum(made.previews, ({ broker_check }) => (typeof broker_check === "object" ? broker_check.margin : 0));
  // That the orders have no stop is told once, of the whole grid.
  const ofLegs = new Set(made.previews.flatMap(({ warnings }) => warnings).filter((warning) => warning !== NO_STOP));
  const figures = {
    order: `GRID ${request.side} ${request.kind.toUpperCase()} ${legs.length} orders ${symbol}`,
    grid_id,
    comment,
    side: request.side,
    kind: request.kind,
    step: request.step,
    legs: legs.map((leg, i) => {
      const { entry_price, loss_if_sl, profit_if_tp } = made.previews[i];
      return { ...leg, entry_price, loss_if_sl, profit_if_tp };
    }),
    bid: info.bid,
    ask: info.ask,
    total_volume: fixed(totals.volume, stepDecimals(info.volume_step)),
    average_price: fixed(totals.average, info.digits),
    loss_if_all_sl: money(totals.loss_if_all_sl),
    profit_if_all_tp: money(totals.profit_if_all_tp),
    basket_profit: basket ?? null,
    margin: fixed(margin, 2),
    currency: account.currency,
    entries_after: `${entries.count + legs.length} of ${limits.max_assistant_entries}`,
    warnings: [...gridWarnings(request, totals.loss_if_all_sl), ...ofLegs],
  };
  const bundle = {
    kind: "grid",
    legs: made.legs.map(({ preview }, i) => ({ preview, label: `order ${legs[i].n}` })),
    symbol,
    grid_id,
    basket,
  } as const;
  return guard.storeBundle(bundle, asked, figures, { ...figures, legs: made.legs.map((leg) => leg.preview.token) });
}

const money = (value: number | null) => (value === null ? null : fixed(value, 2));

function countProblems(guard: TradeGuard, n: number, count: number): string[] {
  const { max_assistant_entries: maxEntries, max_orders_per_hour: maxSent } = guard.limits;
  const sent = guard.ordersLastHour();
  const problems: string[] = [];
  if (count + n > maxEntries) {
    problems.push(`a grid of ${n} orders needs ${n} entries; the assistant has ${count} of ${maxEntries}`);
  }
  if (maxSent !== null && sent + n > maxSent) {
    problems.push(
      `a grid of ${n} orders is ${n} orders; ${sent} were sent in the last hour and the limit is ${maxSent}`,
    );
  }
  return problems;
}

function gridRiskProblems(guard: TradeGuard, currency: string, info: SymbolInfo, lossAtStops: number | null): string[] {
  const max = guard.limits.max_risk_per_trade_usd;
  if (max === null) return [];
  if (lossAtStops === null) {
    return [
      `a stop loss on every order is required: the limit is ${max} USD of risk per trade, and a grid counts as one trade`,
    ];
  }
  const units = unitsPerUsd(currency);
  if (!units) return [`max_risk_per_trade_usd is set but ${currency} cannot be converted to USD`];
  const loss = -lossAtStops / units;
  if (!Number.isFinite(loss)) return [noTickValue(info, "order")];
  if (loss <= max + EPS) return [];
  return [
    `the grid loses ${fixed(loss, 2)} USD if every order hits its stop; the limit is ${max} USD per trade, and a grid counts as one trade`,
  ];
}

function gridWarnings(request: GridRequest, lossAtStops: number | null): string[] {
  const warnings: string[] = [];
  if (lossAtStops === null) warnings.push("no stop loss on every order: the loss of this grid is not limited");
  if (request.lot_mode === "multiply") {
    warnings.push(
      "multiplied lots (martingale): the total lot grows fast, and so does the loss when every order is filled",
    );
  }
  return warnings;
}

function legOrder(request: GridRequest, leg: GridLeg, symbol: string, comment: string) {
  const { type, volume, sl, tp } = leg;
  const waiting = type === "market" ? {} : { price: leg.price, expires_in_minutes: request.expires_in_minutes };
  return { symbol, side: request.side, type, volume, sl, tp, comment, ...waiting };
}

/** Day of the month, hour, minute and second of the broker's clock, read as one number. */
function gridIdAt(serverTime: number): number {
  const at = new Date(serverTime * 1000);
  return at.getUTCDate() * 1_000_000 + at.getUTCHours() * 10_000 + at.getUTCMinutes() * 100 + at.getUTCSeconds();
}

/**
 * The comment is all that ties a grid together: two grids with one id would be closed together. So an id is taken while
 * any entry carries it, and for good once this guard gave it to a grid that may not be at the broker yet.
 */
async function freeGridId(guard: TradeGuard, serverTime: number): Promise<number> {
  const { broker, gridIds } = guard;
  const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
  const open = new Set([...positions, ...orders].map((entry) => gridIdOf(entry.comment)));
  let time = Math.floor(serverTime);
  while (open.has(gridIdAt(time)) || gridIds.has(gridIdAt(time))) time += 1;
  gridIds.add(gridIdAt(time));
  return gridIdAt(time);
}
