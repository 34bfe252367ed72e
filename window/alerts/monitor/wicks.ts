import type { Candle, StudyEnv } from "../../../core/studies/records.ts";
import { secondsOfTime } from "../../base/chart/candle-time.ts";
import { isFresh } from "../../base/clocks.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { CANDLE_PAGE } from "../../candles/candle-history.ts";
import {
  type AlertCondition,
  channelEdges,
  hasExpired,
  isChannelOp,
  isPlainPriceAlert,
  type PriceAlert,
} from "../records.ts";
import { forEachFew } from "./few-at-once.ts";

const REUSE_MS = 20_000;
/** After so long without a pass, nobody has watched. */
export const AWAY_MS = 10_000;
const MINUTE_MS = 60_000;
/** A month of the market. */
const MOST_MINUTES = 30_000;

/** Where the bid stands: of a level, or of a channel, which alone it can be within. */
type Side = "below" | "within" | "above";

/** What fires when the bid leaves this side. */
const FIRES_FROM: Record<Side, readonly AlertCondition["op"][]> = {
  below: ["cross", "cross_up", "gt", "enter", "inside"],
  within: ["exit", "outside"],
  above: ["cross", "cross_down", "lt", "enter", "inside"],
};

interface Stand {
  side: Side;
  /** The newest minute, as it was when the candles were first read since the bid stands on this side. */
  from?: Candle;
}

/** A firing, too, begins anew. */
const standKey = ({ id, op, price, price2, count }: PriceAlert) => [id, op, price, price2, count].join(" ");

function sideOf(alert: PriceAlert, bid: number): Side {
  const { low, high } = channelEdges(alert);
  if (bid < low) return "below";
  return isChannelOp(alert.op) && bid <= high ? "within" : "above";
}

/**
 * Finds the levels that the bid has met and left again between two passes: in the news that takes less than a second, and
 * the candle on the chart shows it. So it does where the line was cut meanwhile. Only how far the bid went after the alert
 * was seen to wait on this side of its level counts.
 */
export class Wicks {
  readonly #account: string | undefined;
  #readAt = 0;
  /** `isCut`: the broker has none that reach back to those before. */
  readonly #minutes = new Map<string, { at: number; candles: readonly Candle[]; isCut: boolean }>();
  #stands = new Map<string, Stand>();
  #met = new Map<string, number>();
  /** By alert, how many minutes could be looked at where there were more. */
  #onlySeen = new Map<string, number>();

  constructor(account: string | undefined) {
    this.#account = account;
  }

  /** How far the bid went, if it has met this alert's level; none for one that was changed since the last reading. */
  metBy(alert: PriceAlert): number | undefined {
    return this.#met.get(standKey(alert));
  }

  /** How many of the last minutes could be looked at, if nobody knows what the bid did before them. */
  onlySeen(alert: PriceAlert): number | undefined {
    return this.#onlySeen.get(standKey(alert));
  }

  /** Of an alert whose time is up, only what the bid did before its end counts, which the broker's clock in `env` tells. */
  async read(
    watched: readonly PriceAlert[],
    bids: ReadonlyMap<string, number>,
    now: number,
    { serverOffsetHours: ahead = Number.NaN }: StudyEnv = {},
  ): Promise<void> {
    const alerts = watched.filter(isPlainPriceAlert);
    // Where an alert begins to wait, the minutes are read at once: the line may be cut before the next reading.
    const begins = (alert: PriceAlert) => {
      const [bid, was] = [bids.get(alert.symbol), this.#stands.get(standKey(alert))];
      return bid !== undefined && (!was?.from || was.side !== sideOf(alert, bid));
    };
    const beginning = new Set(alerts.filter(begins).map(({ symbol }) => symbol));
    // What it did while nobody watched is told as such only now.
    const isBack = !isFresh(this.#readAt, now, AWAY_MS);
    if (bids.size > 0) this.#readAt = now;
    await forEachFew([...new Set(alerts.map(({ symbol }) => symbol))], (symbol) =>
      this.#read(symbol, now, isBack || beginning.has(symbol)),
    );
    this.#met = new Map();
    this.#onlySeen = new Map();
    const before = this.#stands;
    this.#stands = new Map();
    for (const alert of alerts) {
      const [bid, minutes] = [bids.get(alert.symbol), this.#minutes.get(alert.symbol)];
      const key = standKey(alert);
      const was = before.get(key);
      if (bid === undefined || !minutes) {
        if (was) this.#stands.set(key, was);
        continue;
      }
      const side = sideOf(alert, bid);
      const stays = was?.side === side;
      // From one side of a channel to the other, the bid itself doesn't tell whether it was within.
      const isAcross = isChannelOp(alert.op) && ![was?.side, side].includes("within");
      const isOver = hasExpired(alert, now);
      const isInTime = ({ time }: Candle) => 1000 * (secondsOfTime(time) - ahead * 3600) < (alert.expires ?? 0);
      const candles = isOver ? minutes.candles.filter(isInTime) : minutes.candles;
      const met = was && (stays || isAcross || isOver) ? metFrom(was, alert, candles) : undefined;
      if (was && minutes.isCut && minutes.at === now) this.#onlySeen.set(key, minutes.candles.length);
      if (was && met !== undefined && FIRES_FROM[was.side].includes(alert.op)) this.#met.set(key, met);
      const newest = minutes.at === now ? minutes.candles.at(-1) : undefined;
      this.#stands.set(key, { side, from: (stays && met === undefined && was?.from) || newest });
    }
  }

  async #read(symbol: string, now: number, atOnce: boolean): Promise<void> {
    const last = this.#minutes.get(symbol);
    if (!atOnce && last && isFresh(last.at, now, REUSE_MS)) return;
    const page = async (count: number, start?: number) => {
      const range = { count: Math.min(CANDLE_PAGE, count), start };
      const answer = await callTool("get_candles", { symbol, account: this.#account, timeframe: "M1", ...range });
      return answer.ok ? answer.data.candles : undefined;
    };
    const missed = last ? Math.ceil((now - last.at) / MINUTE_MS) : 0;
    let candles = await page(Math.max(0, missed) + 3);
    // MT5 may have been late with what it has by now, so these tell how far is far enough.
    const known = last?.candles.at(-1)?.time;
    const isCut = () => known !== undefined && candles?.[0] !== undefined && candles[0].time > known;
    while (candles && isCut() && candles.length < MOST_MINUTES) {
      const [first] = candles;
      const older = (await page(CANDLE_PAGE, candles.length))?.filter(({ time }) => time < first.time);
      // What can't be read now is asked for again.
      if (!older) return;
      if (older.length === 0) break;
      candles = older.concat(candles);
    }
    if (candles) this.#minutes.set(symbol, { at: now, candles, isCut: isCut() });
  }
}

/** How far the bid went from the side on which it stood, if that is beyond its edge; into a channel, no further than through it. */
function metFrom({ side, from }: Stand, alert: PriceAlert, candles: readonly Candle[]): number | undefined {
  if (!from) return undefined;
  const { low, high } = channelEdges(alert);
  const [rising, falling] = [later(from, candles, (one) => one.high), later(from, candles, (one) => -one.low)];
  const [up, down] = [Math.max(...rising.map((one) => one.high)), Math.min(...falling.map((one) => one.low))];
  if (side === "within") return up > high ? up : down < low ? down : undefined;
  if (side === "below" ? up < low : down > high) return undefined;
  const far = side === "below" ? up : down;
  if (!isChannelOp(alert.op)) return far;
  // A gap may have led over it.
  const isWithin = (side === "below" ? rising : falling).some((one) => one.high >= low && one.low <= high);
  return isWithin ? Math.min(high, Math.max(low, far)) : undefined;
}

/** The candles since `from`, and that one if the bid has gone further in it since. */
const later = (from: Candle, candles: readonly Candle[], went: (one: Candle) => number) =>
  candles.filter((one) => one.time > from.time || (one.time === from.time && went(one) > went(from)));
