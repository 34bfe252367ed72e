/*
 * Holds the rules a plan must meet and the check of an order against its approval. planProblem
 * judges a plan when it is submitted, lockHash seals the approved terms, and checkOrder computes
 * that hash again before it compares the order. The functions keep no state, and the time is
 * passed in.
 */
import { createHash } from "node:crypto";
import type { RiskLock, TeamCase, TeamPlan } from "../../shared/team.ts";
import { NOISE } from "../analysis/round.ts";

/**
 * The order of the steps matters. Line ends are unified and runs of blanks become one space first,
 * so the third step has at most one space to remove on either side of a break. Lines of mere
 * blanks are empty by then and count towards the runs of three or more breaks that shrink to two.
 */
export const tidyRequest = (text: string): string =>
  text
    .replace(/\r\n?/g, "\n")
    .replace(/[^\S\n]+/g, " ")
    .replace(/ ?\n ?/g, "\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();

/**
 * The tolerance grows with the prices: at 2000 it is 2000 times NOISE, and below 1 it stays at
 * NOISE. NaN is near nothing.
 */
const near = (a: number, b: number) => Math.abs(a - b) <= NOISE * Math.max(1, Math.abs(a), Math.abs(b));

export const inRange = ({ entry_from, entry_to }: TeamPlan, price: number): boolean =>
  price >= entry_from - NOISE && price <= entry_to + NOISE;

/** Where the order would enter now. */
export function entryPrice({ order_type, side, entry_from }: TeamPlan, quote: { bid: number; ask: number }): number {
  if (order_type !== "market") return entry_from;
  return side === "BUY" ? quote.ask : quote.bid;
}

/** The first thing that is wrong with a plan. */
export function planProblem(plan: TeamPlan): string | undefined {
  // The defaults of 1 just let an omitted distance pass the tests for being above 0; the later
  // size check reads the plan's own values.
  const { entry_from, entry_to, sl, tps, risk_percent, valid_minutes, breakeven_at = 1, trail_distance = 1 } = plan;
  if (![entry_from, entry_to, sl, ...tps].every((price) => Number.isFinite(price) && price > 0)) {
    return "prices must be positive numbers";
  }
  if (tps.length < 1 || tps.length > 4) return "give 1 to 4 targets";
  if (entry_from > entry_to) return "entry_from must not be above entry_to";
  if (plan.order_type !== "market" && !near(entry_from, entry_to)) {
    return "a limit or stop order has one entry price: give entry_from and entry_to the same";
  }
  if (!(risk_percent > 0 && risk_percent <= 100)) return "risk_percent must be above 0";
  if (!(valid_minutes >= 1 && valid_minutes <= 1440)) return "valid_minutes is 1 to 1440";
  // Stop and targets are measured from the edge of the entry range that is closest to them. For a
  // BUY from 1995 to 2000, a stop at 1995 and a target at 2000 are both refused.
  const buys = plan.side === "BUY";
  if (buys && sl >= entry_from) return "BUY: the stop must be below the entry";
  if (buys && tps.some((tp) => tp <= entry_to)) return "BUY: every target must be above the entry";
  if (!buys && sl <= entry_to) return "SELL: the stop must be above the entry";
  if (!buys && tps.some((tp) => tp >= entry_from)) return "SELL: every target must be below the entry";
  // After slice(1), index i points at the target before tp. For a BUY with 2010 and 2005, 2005 is
  // compared with 2010 and refused; equal targets are refused too.
  if (tps.slice(1).some((tp, i) => (buys ? tp <= tps[i] : tp >= tps[i]))) {
    return "targets must be in order, nearest first";
  }
  if (!(breakeven_at > 0)) return "breakeven_at is a price distance above 0";
  if (!(trail_distance > 0)) return "trail_distance is a price distance above 0";
  if (Math.max(plan.breakeven_at ?? 0, plan.trail_distance ?? 0) > entry_from / 2) {
    return "breakeven_at and trail_distance are distances in price, not in points or pips";
  }
  return undefined;
}

/**
 * The order of this list is part of the hash, so changing it makes locks already given fail as
 * tampered. Risk percent, break-even and trailing distances are not covered.
 */
export function lockHash(symbol: string, plan: TeamPlan, lot: number): string {
  const locked = [symbol, plan.side, plan.order_type, plan.entry_from, plan.entry_to, plan.sl, plan.tps, lot];
  return createHash("sha256").update(JSON.stringify(locked)).digest("hex");
}

type Order = Pick<TeamPlan, "side" | "order_type" | "sl" | "tps"> & { symbol: string; price: number; lot: number };
type RefusalCode = "not_approved" | "expired" | "tampered" | "mismatch" | "lot" | "out_of_range";
export type OrderVerdict = { ok: true; lock: RiskLock } | { ok: false; code: RefusalCode };

/** The one check between an approval and the broker. */
export function checkOrder({ symbol, status, plan, risk }: TeamCase, order: Order, now: number): OrderVerdict {
  const no = (code: RefusalCode) => ({ ok: false, code }) as const;
  const { lock } = risk;
  if (status !== "approved" || !plan || !lock) return no("not_approved");
  // Written as a negation so that a date that can't be parsed, which gives NaN, counts as expired.
  if (!(Date.parse(lock.expires_at) > now)) return no("expired");
  if (lockHash(symbol, plan, lock.lot) !== lock.hash) return no("tampered");
  const same =
    order.symbol === symbol &&
    order.side === plan.side &&
    order.order_type === plan.order_type &&
    near(order.sl, plan.sl) &&
    order.tps.length === plan.tps.length &&
    order.tps.every((tp, i) => near(tp, plan.tps[i]));
  if (!same) return no("mismatch");
  // A smaller lot than approved may pass; zero, NaN or more than the lock allows may not.
  if (!(order.lot > 0 && order.lot <= lock.lot + NOISE)) return no("lot");
  if (!inRange(plan, order.price)) {
    return no("out_of_range");
  }
  return { ok: true, lock };
}
