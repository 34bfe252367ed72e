import type { Position } from "../bridge/records.ts";
import { pricesSince } from "../broker/prices-since.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import { infoIfAny } from "../broker/symbol-infos.ts";
import type { Job } from "./job.ts";
import { type SentCase, samePrice } from "./readings.ts";

/** The program may have been closed for some days since the fill. */
const MOST_MINUTES = 10_000;
/** How far before a fill the prices are read. */
const APPROACH_S = 300;
/** As a part of the way to the stop. A broker may also meet the price, fill nothing, and fill a little beyond it later. */
const SLIPPAGE = 0.05;
/** A broker may take this long to fill an order that the price has met. */
const LATE_S = 5;
/** And this long to remove one whose time is up. */
const EXPIRED_S = 60;

/**
 * Whether somebody had moved the order of this position before it filled, though no look has seen it since. Only the first
 * look at a position asks: its levels are noted from then on.
 */
export async function wasOrderMoved(job: Job, one: SentCase, position: Position): Promise<boolean> {
  const { ticket, time } = position;
  const seen = one.hand.seen?.[ticket];
  if (one.plan.order_type === "market" || (seen && seen.end === undefined)) return false;
  if (job.guard.audit.isMovedByOthers(ticket, one.account, "modify_order")) return true;
  if (seen?.end && time > seen.end + EXPIRED_S) return true;
  return !(await canFillThere(job, one, position));
}

/**
 * Whether an order that stood at the plan's price can have filled where this position was opened. A limit never fills at a
 * worse price. Any other difference may come of a jump or of slippage, unless the prices before the fill speak against it:
 * they had come well past the plan's price without filling the order, or had never come near it. What can't be told counts
 * as the team's.
 */
async function canFillThere(job: Job, one: SentCase, { price_open: filled, time }: Position): Promise<boolean> {
  const { symbol, plan, execution } = one;
  const { side, order_type, sl, entry_from: planned } = plan;
  if (samePrice(one, filled, planned)) return true;
  /** The price rises to a sell limit and to a buy stop, and falls to the others. */
  const rises = (side === "BUY") === (order_type === "stop");
  const isBefore = rises ? filled < planned : filled > planned;
  if (isBefore && order_type === "limit") return false;
  if (Math.abs(filled - planned) <= SLIPPAGE * Math.abs(planned - sl)) return true;

  const info = await infoIfAny(job.broker, symbol);
  if (!info) return true;
  const { server_time } = await job.broker.getAccount();
  const sent = Date.parse(execution.sent_at) / 1000 + serverUtcOffsetHours(server_time, job.now()) * 3600;
  const from = Math.min(Math.max(sent, time - APPROACH_S), time - LATE_S);
  const prices = await pricesSince(job, symbol, from, MOST_MINUTES);
  if (!prices?.length) return true;
  const halfway = (planned + filled) / 2;
  const passed = prices.filter(({ low, high, spread }) => {
    // The candles tell the bids, and the ask fills a buy order.
    const lift = side === "BUY" ? spread * info.point : 0;
    return rises ? high + lift >= halfway : low + lift <= halfway;
  });
  if (isBefore) return passed.some((span) => span.time <= time + LATE_S);
  // A candle that began before the order was sent tells nothing of it.
  return !passed.some((span) => span.time >= from && span.end <= time - LATE_S);
}
