import { round } from "../../core/analysis/round.ts";
import { isFresh } from "../base/clocks.ts";
import type { AlertReading } from "./readings.ts";
import {
  type AlertCondition,
  alertConditions,
  channelEdges,
  conditionNeedsCandles,
  isChannelOp,
  isHappening,
  isMoveOp,
  mayRepeatCase,
  opensCaseWhile,
  type PriceAlert,
} from "./records.ts";
import { conditionDigits } from "./texts.ts";

/** The least time between two firings of an alert that fires every time. */
const EVERY_HOLD_MS = 60_000;

/** Reaching the level is a cross; leaving it is none. */
function levelTest(op: AlertCondition["op"], level: number, prev: number | null, now: number): boolean {
  if (op === "gt") return now > level;
  if (op === "lt") return now < level;
  if (prev === null) return false;
  const up = prev < level && now >= level;
  const down = prev > level && now <= level;
  return op === "cross" ? up || down : op === "cross_up" ? up : op === "cross_down" && down;
}

function channelTest(condition: AlertCondition, { prev, now }: AlertReading): boolean {
  const { low, high } = channelEdges(condition);
  const within = (value: number) => low <= value && value <= high;
  if (condition.op === "inside") return within(now);
  if (condition.op === "outside") return !within(now);
  return prev !== null && within(prev) !== within(now) && within(now) === (condition.op === "enter");
}

/** `digits` are those of the symbol's prices. */
export function conditionMet(condition: AlertCondition, reading: AlertReading, digits: number): boolean {
  const { op, price, line } = condition;
  const { prev, now, back } = reading;
  if (op === "event") return now === 1;
  if (isMoveOp(op)) {
    if (typeof back !== "number") return false;
    // In binary, 1.1005 − 1.1 falls short of 0.0005.
    return round(op === "move_up" ? now - back : back - now, conditionDigits(condition, digits)) >= price;
  }
  if (isChannelOp(op)) return channelTest(condition, reading);
  const level = line ? reading.level : price;
  return level !== undefined && levelTest(op, level, prev, now);
}

interface Firing {
  /** As it is after the firing. */
  alert: PriceAlert;
  /** The symbol's, whatever was watched. */
  price: number;
  level?: number;
}

type Bids = ReadonlyMap<string, number>;

/**
 * One pass over the list; `next` is null when no alert changed. `readingOf` is asked for the conditions that
 * need candles; `metBy` has how far the bid went since the pass before, where it met the alert's level and left it again.
 * What always holds: an alert fires at most once on a bar, and at most once a minute by itself; never twice on a price
 * that hasn't moved since; and never for what happened on a bar that had closed before it was set. One that opens a team
 * case never fires for what has held since it was set or switched on.
 */
export function evaluateAlerts(
  alerts: readonly PriceAlert[],
  bids: Bids,
  previousBidOf: (alert: PriceAlert) => number | undefined,
  now: number,
  readingOf: (alert: PriceAlert, condition: AlertCondition) => AlertReading | null,
  isWatched: (alert: PriceAlert) => boolean = () => true,
  metBy?: (alert: PriceAlert) => number | undefined,
): { next: PriceAlert[] | null; fired: Firing[] } {
  function bidReading(alert: PriceAlert): AlertReading | null {
    const bid = bids.get(alert.symbol) ?? Number.NaN;
    return Number.isFinite(bid) ? { prev: previousBidOf(alert) ?? null, now: bid } : null;
  }

  const read = (alert: PriceAlert, condition: AlertCondition) =>
    conditionNeedsCandles(condition) ? readingOf(alert, condition) : bidReading(alert);

  function holds(alert: PriceAlert, condition: AlertCondition, reading = read(alert, condition)): boolean {
    return reading !== null && conditionMet(condition, reading, alert.digits);
  }

  /** On the first bar that closes since it was set, a crossing counts from where the value stood then. */
  function happens(alert: PriceAlert, reading: AlertReading): boolean {
    const { setFrom, op, price } = alert;
    if (!setFrom || setFrom.stamp !== reading.before) return holds(alert, alert, reading);
    const prev = (reading.level ?? price) + setFrom.above;
    // Whoever names the direction may also wait for the close that confirms what the price has just done.
    return holds(alert, alert, { ...reading, prev }) || (op !== "cross" && holds(alert, alert, reading));
  }

  /** What can't be read now, also how far back a move began, changes nothing. */
  function heldBy(alert: PriceAlert): PriceAlert["held"] {
    if (!mayRepeatCase(alert) && !(alert.held?.early && opensCaseWhile(alert))) return undefined;
    const met = alertConditions(alert).map((condition) => {
      const reading = read(alert, condition);
      if (!reading || (isMoveOp(condition.op) && typeof reading.back !== "number")) return undefined;
      return conditionMet(condition, reading, alert.digits);
    });
    if (met.includes(false)) return undefined;
    const { held } = alert;
    if (met.includes(undefined)) return held;
    if (!held) return { since: now };
    if (held.early === "unread") return { since: now, early: "holds" };
    // After the clock was set back, it would pass for newer than a case that ends from now on.
    return held.since > now ? { ...held, since: now } : held;
  }

  const fired: Firing[] = [];
  const next = alerts.map((kept): PriceAlert => {
    if (kept.state !== "active") return kept;
    if (!isWatched(kept)) return kept;
    const held = heldBy(kept);
    const stored = held === kept.held ? kept : { ...kept, held };
    if (held?.early) return stored;
    const [bid, met] = [bids.get(stored.symbol), metBy?.(stored)];
    const hasMoved = met !== undefined || (bid !== undefined && bid !== stored.firedBid);
    const alert = stored.firedBid !== undefined && hasMoved ? { ...stored, firedBid: undefined } : stored;
    const present = read(alert, alert);
    if (!present) return alert;
    const reading = { ...present, now: met ?? present.now };
    const { stamp, over = stamp, above } = reading;
    if (over !== undefined) {
      if (alert.lastStamp === undefined && isHappening(alert.op)) {
        // Right on its level, it stands on neither side.
        return { ...alert, lastStamp: over, setFrom: above ? { stamp: over, above } : undefined };
      }
      if (alert.lastStamp === stamp || alert.lastStamp === over) return alert;
    }
    // A price that stands still is no news: the market may be closed, or MT5 without its broker.
    if (alert.firedBid !== undefined) return alert;
    const every = alert.trigger === "every";
    if (every && alert.lastFired !== undefined && isFresh(alert.lastFired, now, EVERY_HOLD_MS)) return alert;
    if (!happens(alert, reading) || alert.and?.some((extra) => !holds(alert, extra))) return alert;

    const state = every ? "active" : "fired";
    const after: PriceAlert = {
      ...alert,
      state,
      count: alert.count + 1,
      lastFired: now,
      noTeam: undefined,
      unseen: undefined,
    };
    if (reading.stamp !== undefined) after.lastStamp = reading.stamp;
    else if (every) after.firedBid = bid;
    fired.push({ alert: after, price: reading.close ?? reading.now, level: reading.level });
    return after;
  });
  return { next: next.some((alert, i) => alert !== alerts[i]) ? next : null, fired };
}
