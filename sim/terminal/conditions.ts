/*
 * Keeps orders that wait for a price and sends them once it is reached. addCondition stores them
 * in the expert as pending; runConditions later goes through that map, lets overdue ones expire,
 * and passes those that are met through the limits in expert.guard to trade. A status leaves
 * "pending" once and doesn't return to it. Settled conditions stay in the map until deleted, which
 * is why arming the same id again can't send its order twice.
 */
import { calendar } from "./calendar.ts";
import { candles } from "./candles.ts";
import type { Terminal } from "./commands.ts";
import type { Condition } from "./expert.ts";
import { givenNumber, needNumber, needText, type Params } from "./params.ts";
import { DAY_SECONDS } from "./time.ts";
import { type Desk, trade } from "./trade.ts";

const KINDS = ["price_above", "price_below", "close_above", "close_below"];

/** Arms a conditional order. One that is known already stays as it is, and its status says so. */
export function addCondition({ expert, market }: Desk, params: Params): Pick<Condition, "id" | "status"> {
  const id = needNumber(params, "id");
  const known = expert.conditions.get(id);
  if (known) return { id, status: known.status };
  const symbol = market.find(needText(params, "symbol")).name;
  // Has to be checked here, since met takes whatever isn't one of the other three kinds for
  // close_below.
  if (!KINDS.includes(params.cond)) throw new Error(`unknown condition: ${params.cond}`);
  const level = needNumber(params, "level");
  expert.conditions.set(id, { id, symbol, level, status: "pending", result: "", params });
  return { id, status: "pending" };
}

/** Sends each order whose condition has come true, once, within the limits received last. */
export function runConditions(desk: Terminal, changed: (condition: Condition) => void): void {
  for (const condition of desk.expert.conditions.values()) {
    // Failed ones are skipped too, so an order that was refused isn't tried again.
    if (condition.status !== "pending") continue;
    const due = givenNumber(condition.params, "due") ?? 0;
    // The due time is in seconds and the clock in milliseconds; 0 means no end. Expiry comes
    // before the account check, so a condition also runs out while another account is logged in.
    if (due > 0 && due <= desk.market.clock.now() / 1000) condition.status = "expired";
    else if (desk.expert.isFor(condition.params) && met(desk, condition)) settle(desk, condition);
    else continue;
    // Reached just when the status has changed; a condition that goes on waiting reports nothing.
    changed(condition);
  }
}

function met({ market }: Desk, { params, symbol, level }: Condition): boolean {
  const instrument = market.named(symbol);
  // Both price kinds compare the bid, whichever side the order has, and a price equal to the level
  // is enough. The close kinds below need to pass it.
  if (params.cond === "price_above") return market.quote(instrument).bid >= level;
  if (params.cond === "price_below") return market.quote(instrument).bid <= level;
  const closed = candles(instrument, market.clock, params.tf || "H1", 1, 1)?.[0];
  // A bar no later than `after` doesn't count, so a close from before that time can't set the
  // order off. Without a finished bar the condition goes on waiting.
  if (!closed || closed.time <= (givenNumber(params, "after") ?? 0)) return false;
  return params.cond === "close_above" ? closed.close > level : closed.close < level;
}

function settle(desk: Terminal, condition: Condition): void {
  // Whatever throws becomes the status and result of this one condition, so the loop in
  // runConditions goes on to the next.
  try {
    const { guard } = desk.expert;
    if (!guard) throw new Error("the limits of the app have not arrived; the order was not sent");
    const reason = forbidden(desk, condition.params, guard);
    if (reason) throw new Error(reason);
    // The fixed fields come after the stored ones and win over them: the guard, not the order,
    // decides whether this is a dry run.
    const reply = trade(desk, { ...condition.params, action: "open", dry: guard.dry });
    condition.status = guard.dry === "1" ? "dry_run" : "sent";
    condition.result = JSON.stringify(reply);
  } catch (error) {
    condition.status = "failed";
    condition.result = (error as Error).message;
  }
}

/** The first limit that stands against the order now; 0 switches a limit off, -1 says that it can't be judged. */
function forbidden({ account, expert, market, events }: Terminal, order: Params, guard: Params): string {
  const limit = (name: string) => givenNumber(guard, name) ?? 0;
  const instrument = market.find(order.symbol);
  const { bid, ask, spread } = market.quote(instrument);
  const volume = needNumber(order, "volume");
  if (limit("paused") === 1) return "trading by AI is paused";
  if (order.by === "terminal" && limit("tsend") === 0)
    return "the terminal AI is set to prepare orders only (slip mode); the order was not sent";
  // The small margin keeps a volume equal to the limit from being refused because of rounding.
  if (limit("max_lot") > 0 && volume > limit("max_lot") + 1e-9)
    return `volume ${volume} is above the limit of ${limit("max_lot")} lot per order`;
  account.refresh();
  const positions = [...account.positions.values()].filter((position) => expert.owns(position));
  // Waiting orders count like open positions. With two positions, one order and a limit of 3, the
  // new order would be the fourth and is refused.
  const entries = positions.length + [...account.orders.values()].filter((waiting) => expert.owns(waiting)).length;
  if (limit("max_entries") > 0 && entries >= limit("max_entries"))
    return `the assistant already has ${entries} entries; the limit is ${limit("max_entries")}`;
  if (limit("spread") > 0 && spread > limit("spread"))
    return `spread is ${spread} points; the limit is ${limit("spread")}`;

  if (limit("risk_trade") !== 0) {
    const sl = givenNumber(order, "sl") ?? 0;
    // An order without a price is judged at the market, a BUY at the ask and others at the bid.
    const entry = givenNumber(order, "price") ?? (order.side === "BUY" ? ask : bid);
    if (limit("risk_trade") < 0) return "the risk limit cannot be converted to the account currency";
    if (sl === 0) return "a stop loss is required by the risk limit";
    // From 1.1000 to a stop at 1.0950 is 0.0050; if worth gives 100000, a volume of 0.1 would lose
    // 50.
    const loss = Math.abs(entry - sl) * market.worth(instrument) * volume;
    if (loss > limit("risk_trade") + 1e-6)
      return `loss at the stop is ${loss.toFixed(2)}; the limit is ${guard.risk_trade}`;
  }
  if (limit("day_loss") !== 0) {
    if (limit("day_loss") < 0) return "the daily loss limit cannot be converted to the account currency";
    // The day begins at midnight of server time.
    const today = Math.floor(market.clock.server() / DAY_SECONDS) * DAY_SECONDS;
    const realized = account
      .since(today, false)
      .filter((deal) => expert.owns(deal))
      .reduce((sum, deal) => sum + deal.profit + deal.swap + deal.commission, 0);
    // Open positions count along with closed deals: 30 lost in deals and 25 in open positions make
    // -55, which a limit of 50 refuses.
    const result = positions.reduce((sum, position) => sum + position.profit + position.swap, realized);
    if (result <= -limit("day_loss"))
      return `the assistant is ${(-result).toFixed(2)} down today; the limit is ${guard.day_loss}`;
  }
  const [from, to] = [limit("h_from"), limit("h_to")];
  // Minute of the day seven hours ahead of UTC: 18:00 UTC is 1080 + 420 = 1500, which wraps to 60,
  // or 01:00.
  const minute = Math.floor(market.clock.now() / 60_000 + 420) % 1440;
  // When from is later than to, the hours run past midnight: with 1320 to 120, minute 60 is
  // inside. Equal values mean no restriction.
  const inside = from <= to ? minute >= from && minute < to : minute >= from || minute < to;
  if (from !== to && !inside) return "outside the trading hours";
  if (limit("news") > 0) {
    const now = market.clock.server();
    // The limit is in minutes and reaches equally far back and ahead, so news that has just come
    // out also holds the order back.
    const reach = limit("news") * 60;
    const currencies = [instrument.spec.base, instrument.spec.profit];
    const [event] = calendar({ from: now - reach, to: now + reach, currencies, least: "high" }, now, events);
    if (event) return `high-impact news for ${event.currency} (${event.event}) is near`;
  }
  return "";
}
