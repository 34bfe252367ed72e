import type { StudyEnv } from "../../../core/studies/records.ts";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { parseTimeframe } from "../../base/chart/timeframes.ts";
import type { Calendar } from "../../base/chart/view/bar-times.ts";
import { isFresh } from "../../base/clocks.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { envOfOffset } from "../../candles/study-env.ts";
import { CALENDAR_EVERY_MS, calendarOfHours, HOURS_ASKED } from "../../candles/trading-calendar.ts";
import { isScriptStudy } from "../../studies/definitions.ts";
import { DRAWING_REUSE_MS, drawnLineExists, fetchChartDrawings } from "../drawn-lines.ts";
import { copyNumber, mayHaveRung, setDueCopies, settleCopies, takeUpCopies, whenRung } from "../ea/copies.ts";
import { evaluateAlerts } from "../evaluate.ts";
import { alertReading } from "../readings.ts";
import {
  type AlertCondition,
  alertConditions,
  alertDrawnLines,
  alertNeedsCandles,
  channelEdges,
  hasExpired,
  isHappening,
  isPlainPriceAlert,
  type PriceAlert,
  setAnew,
} from "../records.ts";
import { patchAlert, priceAlerts } from "../store.ts";
import { mergeStudyAlerts } from "../take-over.ts";
import { alertMessage, lateText, noticeTitle } from "../texts.ts";
import { accountOf, noteFound, startWatching, stopWatching } from "../watching.ts";
import { withoutTeam } from "../words.ts";
import { AlertBars, barsNeeded, type Reach } from "./bars.ts";
import { forEachFew } from "./few-at-once.ts";
import { fireAlert, tellCutShort, tellUnseen } from "./fire.ts";
import { plotKey, runScriptPlots } from "./script-plots.ts";
import { AWAY_MS, Wicks } from "./wicks.ts";

const MONITOR_PERIOD_MS = 2000;
const CLOCK_REUSE_MS = 600_000;
const LATE_MS = 60_000;
/** For so long after a pause MT5 may show the price of before it: a computer that has just woken has yet to find the broker. */
const FIRST_TICKS_MS = 10_000;
/** A study is worked out anew for each bar that was missed, for all alerts together so many times: the window stands still. */
const MOST_COMPUTED = 6000;

type Fired = ReturnType<typeof evaluateAlerts>["fired"][number] & {
  /** What it may have missed counted, too. */
  late: boolean;
};

const NO_REACH: Reach = { bars: 0, since: Number.POSITIVE_INFINITY, forNewBid: false };

const barsKey = ({ symbol, tf }: PriceAlert) => `${symbol} ${tf}`;

/** What is watched is part of the key: a bid from before it was changed would make a false cross. */
const bidKey = ({ id, op, price, price2, source }: PriceAlert) =>
  [id, op, price, price2, source && plotKey(source)].join(" ");

/** Whether it takes the price of the moment together with bars that have closed. */
const weighsBidByBars = (alert: PriceAlert) =>
  alertNeedsCandles(alert) && alertConditions(alert).some(({ source, line }) => !source && !line);

/** Whether it follows a line, whose points may lie before a weekend. */
const goesByCalendar = (alert: PriceAlert) => alertDrawnLines(alert).length > 0;

function changeStored(change: (alert: PriceAlert) => PriceAlert): void {
  const list = priceAlerts.get();
  const next = list.map(change);
  if (next.some((alert, i) => alert !== list[i])) priceAlerts.set(next);
}

/**
 * Watches the alerts of one account, pass by pass, whichever one is active. Every question names that account: another
 * broker's prices must not be taken for a move of this one's.
 *
 * What always holds: the list is read and saved with no wait in between, so no change of the user's is overwritten.
 */
export class AlertWatcher {
  readonly #account: string | undefined;
  /** For each alert that was watched in the pass before, by `bidKey`, and when it was read. */
  #previousBids = new Map<string, { bid: number; at: number }>();
  #bars = new Map<string, AlertBars>();
  #drawings: { at: number; list: readonly ChartDrawing[] | undefined } | undefined;
  /** By symbol. */
  #calendars = new Map<string, { at: number; calendar: Calendar }>();
  #clock: { at: number; env: StudyEnv } = { at: 0, env: {} };
  #busy = false;
  #passedAt = 0;
  /** When the last pause was over. */
  #backAt = 0;
  readonly #wicks: Wicks | undefined;

  /** Without `wicks` it goes by the bids that it reads alone. */
  constructor(account: string | undefined, wicks?: Wicks) {
    this.#account = account;
    this.#wicks = wicks;
  }

  readonly lastBid = (alert: PriceAlert): number | undefined => this.#previousBids.get(bidKey(alert))?.bid;

  readonly #watches = (alert: PriceAlert) => accountOf(alert) === this.#account;

  /** Does nothing while the one before is under way. */
  async pass(): Promise<void> {
    if (this.#busy) return;
    const watched = priceAlerts.get().filter((alert) => alert.state === "active" && this.#watches(alert));
    const symbols = new Set(watched.map(({ symbol }) => symbol));
    if (symbols.size === 0) {
      this.#previousBids.clear();
      return;
    }

    this.#busy = true;
    try {
      const bids = await this.#readBids([...symbols]);
      const now = Date.now();
      await this.#readDrawings(watched, now);
      const unpriced = [...symbols].filter((symbol) => !bids.has(symbol));
      noteFound(this.#account, { unpriced, drawings: this.#drawings });
      await this.#readBars(watched.filter(alertNeedsCandles), bids, now);
      if (watched.some((alert) => hasExpired(alert, now))) await this.#readClock(now);
      await this.#wicks?.read(watched, bids, now, this.#clock.env);
      this.#evaluate(bids, now);
      // Only watched alerts keep their last bid: after a pause, it would make a cross of all that happened meanwhile.
      const before = this.#previousBids;
      this.#previousBids = new Map();
      if (!isFresh(this.#passedAt, now, AWAY_MS)) this.#backAt = now;
      this.#passedAt = now;
      for (const alert of watched) {
        const [bid, last] = [bids.get(alert.symbol), before.get(bidKey(alert))];
        const isSeen = bid !== undefined && !this.#awaitsBars(alert) && !this.#mayBeOld(bid, last, now);
        const seen = isSeen ? { bid, at: now } : last;
        if (seen) this.#previousBids.set(bidKey(alert), seen);
      }
    } finally {
      this.#busy = false;
    }
  }

  /** Whether this may still be the price of before a pause: nobody has seen what it is by now. */
  #mayBeOld(bid: number, last: { bid: number; at: number } | undefined, now: number): boolean {
    return last?.bid === bid && last.at < this.#backAt && isFresh(this.#backAt, now, FIRST_TICKS_MS);
  }

  async #readBids(symbols: readonly string[]): Promise<Map<string, number>> {
    const bids = new Map<string, number>();
    const digitsOf = new Map<string, number>();
    await forEachFew(symbols, async (symbol) => {
      const answer = await callTool("get_symbol_info", { symbol, account: this.#account });
      if (!answer.ok) return;
      if (answer.data.bid > 0) bids.set(symbol, answer.data.bid);
      digitsOf.set(symbol, answer.data.digits);
    });
    changeStored((alert) => {
      const digits = alert.fixDigits && this.#watches(alert) ? digitsOf.get(alert.symbol) : undefined;
      return digits === undefined ? alert : { ...alert, digits, fixDigits: undefined };
    });
    return bids;
  }

  /** The studies and the end of a week go by this broker's clock, not by the active account's. */
  async #readClock(now: number): Promise<void> {
    if (isFresh(this.#clock.at, now, CLOCK_REUSE_MS)) return;
    const answer = await callTool("get_account_summary", { account: this.#account });
    if (!answer.ok) return;
    this.#clock = { at: now, env: envOfOffset(Date.parse(answer.data.server_time) - Date.now()) };
  }

  async #readCalendars(alerts: readonly PriceAlert[], now: number): Promise<void> {
    const symbols = new Set(alerts.filter(goesByCalendar).map(({ symbol }) => symbol));
    await forEachFew([...symbols], async (symbol) => {
      const held = this.#calendars.get(symbol);
      if (held && isFresh(held.at, now, CALENDAR_EVERY_MS)) return;
      const answer = await callTool("get_candles", { symbol, account: this.#account, ...HOURS_ASKED });
      if (!answer.ok || answer.data.candles.length === 0) return;
      this.#calendars.set(symbol, { at: now, calendar: calendarOfHours(answer.data.candles) });
    });
  }

  async #readBars(alerts: readonly PriceAlert[], bids: ReadonlyMap<string, number>, now: number): Promise<void> {
    if (alerts.length > 0) await this.#readClock(now);
    await this.#readCalendars(alerts, now);
    const before = this.#bars;
    this.#bars = new Map();
    const needs = new Map<AlertBars, Reach>();
    const scripts = alerts.flatMap((alert) => {
      const timeframe = parseTimeframe(alert.tf);
      if (!timeframe) return [];
      const key = barsKey(alert);
      const held = this.#bars.get(key) ?? before.get(key) ?? new AlertBars(alert.symbol, timeframe, this.#account);
      this.#bars.set(key, held);
      const conditions = alertConditions(alert);
      const { bars, since, forNewBid } = needs.get(held) ?? NO_REACH;
      const bid = bids.get(alert.symbol);
      const hasMoved = bid !== undefined && bid !== this.#previousBids.get(bidKey(alert))?.bid;
      needs.set(held, {
        bars: Math.max(bars, ...conditions.map((condition) => barsNeeded(condition, held.barSeconds))),
        since: Math.min(since, ...this.#lineTimes(alert)),
        forNewBid: forNewBid || (hasMoved && weighsBidByBars(alert)),
      });
      return conditions.flatMap(({ source }) => (source && isScriptStudy(source.type) ? { alert, source, held } : []));
    });
    await forEachFew([...needs], ([held, reach]) => held.refresh(reach, now));
    await runScriptPlots(scripts);
  }

  /** The times of its lines' points: without the bars back to them, nobody knows how steep the lines are. */
  #lineTimes(alert: PriceAlert): number[] {
    const ids = alertDrawnLines(alert).map(({ drawing }) => drawing);
    const lines = this.#drawings?.list?.filter(({ id }) => ids.includes(id)) ?? [];
    return lines.flatMap(({ points }) => points.map(({ t }) => t));
  }

  /** An alert on drawn lines belongs to the account that has those lines. */
  async #readDrawings(watched: readonly PriceAlert[], now: number): Promise<void> {
    const account = this.#account;
    const before = this.#drawings?.list;
    const lines = watched.flatMap(alertDrawnLines);
    // If a line isn't in the list, it may just have been drawn: read the drawings again.
    const known = !before || lines.every((line) => drawnLineExists(line, before));
    const fresh = known && this.#drawings && isFresh(this.#drawings.at, now, DRAWING_REUSE_MS);
    if (!fresh && lines.length > 0) {
      this.#drawings = { at: now, list: await fetchChartDrawings({ account }) };
      const pointsIn = (list: readonly ChartDrawing[] | undefined, { line }: PriceAlert) =>
        JSON.stringify(list?.find(({ id }) => id === line?.drawing)?.points);
      // If a line was moved, its alert begins anew: a line laid over the last candles hasn't been crossed by them.
      changeStored((alert) => {
        const [was, is] = [before, this.#drawings?.list].map((list) => pointsIn(list, alert));
        if (!was || !is || was === is) return alert;
        this.#previousBids.delete(bidKey(alert));
        return setAnew({ ...alert, lastStamp: undefined }, now);
      });
    }
    const drawings = this.#drawings?.list;
    if (account === undefined || !drawings) return;
    changeStored((alert) => {
      const lines = alert.account === undefined ? alertDrawnLines(alert) : [];
      return lines.length > 0 && lines.every((line) => drawnLineExists(line, drawings)) ? { ...alert, account } : alert;
    });
  }

  /** Until its bars can be read, what the price does isn't judged, nor used up. */
  #awaitsBars(alert: PriceAlert): boolean {
    if (goesByCalendar(alert) && !this.#calendars.has(alert.symbol)) return true;
    return weighsBidByBars(alert) && this.#bars.get(barsKey(alert))?.isCurrent === false;
  }

  /** The bars of which some have closed before the newest without this alert: the line was cut, or nobody could look. */
  #missedBy(alert: PriceAlert): AlertBars | undefined {
    const { source, line, op, lastStamp } = alert;
    if ((!source && !line) || !this.#previousBids.has(bidKey(alert))) return undefined;
    if (isHappening(op) && lastStamp === undefined) return undefined;
    const held = this.#bars.get(barsKey(alert));
    return held?.missed ? held : undefined;
  }

  /** Whether nobody could look for so long that an order would come too late. */
  #wasAway(alert: PriceAlert, now: number): boolean {
    const last = this.#previousBids.get(bidKey(alert));
    return last !== undefined && !isFresh(last.at, now, LATE_MS);
  }

  /**
   * Whether it may still fire by what it is judged by, so many bars `back`. Where its time was up before anybody looked again,
   * that must have come before its end.
   */
  #isInTime(alert: PriceAlert, back: number, now: number): boolean {
    if (!hasExpired(alert, now)) return true;
    if (isPlainPriceAlert(alert)) return this.#wicks?.metBy(alert) !== undefined;
    const closed = this.#missedBy(alert)?.closedAt(back, this.#clock.env);
    return closed !== undefined && !hasExpired(alert, closed);
  }

  /** Its time is up, and nobody has yet to look at what came before that: each account's own watcher does. */
  #isOver(alert: PriceAlert, bids: ReadonlyMap<string, number>, now: number): boolean {
    if (alert.state !== "active" || !hasExpired(alert, now) || mayHaveRung(alert)) return false;
    const watcher = this.#watches(alert) ? this : watchers.get(accountOf(alert));
    if (watcher?.lastBid(alert) === undefined) return true;
    return watcher === this && bids.has(alert.symbol) && !this.#awaitsBars(alert);
  }

  #evaluate(bids: ReadonlyMap<string, number>, now: number): void {
    const { env } = this.#clock;
    /** As it was when the bar closed that is so many `back` from the newest closed one. */
    const readingAt = (back: number) => (alert: PriceAlert, condition: AlertCondition) => {
      const held = this.#bars.get(barsKey(alert));
      if (!held) return null;
      const bars = back > 0 ? held.bars.slice(0, -back) : held.bars;
      const reading = alertReading(condition, bars, bids.get(alert.symbol), alert.id, {
        drawings: this.#drawings?.list,
        barSeconds: held.barSeconds,
        calendar: goesByCalendar(alert) ? this.#calendars.get(alert.symbol)?.calendar : undefined,
        env,
        scriptValues: (source) => held.scriptPlots.get(plotKey(source)),
      });
      return reading && { ...reading, over: back > 0 ? undefined : held.newestOver(now, env) };
    };
    const stored = priceAlerts.get();
    let list = stored;
    const fired: Fired[] = [];
    const judge = (back: number, isRead: (alert: PriceAlert) => boolean, late: boolean) => {
      const bidOf = (alert: PriceAlert) => (late || !this.#wasAway(alert, now) ? this.lastBid(alert) : undefined);
      const metBy = late ? (alert: PriceAlert) => this.#wicks?.metBy(alert) : undefined;
      const pass = evaluateAlerts(list, bids, bidOf, now, readingAt(back), isRead, metBy);
      list = pass.next ?? list;
      fired.push(...pass.fired.map((one) => ({ ...one, late })));
    };
    const judged = stored.filter((alert) => this.#watches(alert) && !this.#awaitsBars(alert));
    // A notice is welcome late. An order isn't: an alert that puts the team to work goes by what the price does now, and
    // only tells of what it has missed.
    const inTime = judged.filter((alert) => !hasExpired(alert, now));
    const forTeam = new Set(inTime.filter(({ notify }) => notify.team).map(({ id }) => id));
    judge(0, ({ id }) => forTeam.has(id), false);
    const late = judged.filter((alert) => !forTeam.has(alert.id) || this.#wasAway(alert, now));
    const behind = late.filter((alert) => this.#missedBy(alert));
    const most = Math.floor(MOST_COMPUTED / behind.length);
    const missed = new Map(late.map((alert) => [alert.id, Math.min(most, this.#missedBy(alert)?.judgeable ?? 0)]));
    for (let back = Math.max(0, ...missed.values()); back >= 0; back--) {
      judge(back, (alert) => (missed.get(alert.id) ?? -1) >= back && this.#isInTime(alert, back, now), true);
    }
    if (list.some((alert) => this.#isOver(alert, bids, now)))
      list = list.map((alert) => (this.#isOver(alert, bids, now) ? { ...alert, state: "expired" } : alert));
    const isTold = ({ id }: PriceAlert) => fired.some(({ alert }) => alert.id === id);
    /** How many of the last bars could be looked at, where there were more. */
    const onlySeen = (alert: PriceAlert) => {
      const seen = missed.get(alert.id);
      if (seen === undefined || isTold(alert)) return undefined;
      return (this.#missedBy(alert)?.missed ?? 0) > seen ? seen + 1 : this.#wicks?.onlySeen(alert);
    };
    const unseen = list.flatMap((alert): PriceAlert[] => {
      const from = this.#previousBids.get(bidKey(alert))?.at;
      const bars = onlySeen(alert);
      if (from === undefined || alert.state !== "active" || bars === undefined) return [];
      return [{ ...alert, unseen: { from, to: now, bars } }];
    });
    if (unseen.length > 0) list = list.map((alert) => unseen.find(({ id }) => id === alert.id) ?? alert);
    // Keep the new list even if it can't be stored: the alerts would fire again in every pass.
    if (list !== stored) priceAlerts.set(list);
    // First, so that they push no firing out of sight.
    for (const alert of unseen) void tellUnseen(alert);
    for (const one of fired) void tellFired(one, now, this.#previousBids.get(bidKey(one.alert))?.at);
  }
}

/**
 * `seen` is when the alert was judged before; none at the first time since the program was opened. Its copy at the expert
 * may have rung in between, and knows when.
 */
async function tellFired(fired: Fired, now: number, seen: number | undefined): Promise<void> {
  const { alert, level } = fired;
  const { id, symbol, notify, account } = alert;
  if (fired.late && notify.team?.trim()) void patchAlert(id, { noTeam: true });
  const copy = copyNumber(alert);
  const wasWatched = seen !== undefined && isFresh(seen, now, AWAY_MS);
  const ringing = wasWatched ? undefined : whenRung(alert);
  const rung = ringing && (await ringing);
  let { price } = fired;
  let at = now;
  let late: string | undefined;
  if (rung !== undefined && !isFresh(rung, now, LATE_MS)) {
    at = rung;
    // Of that moment only the level is known, not how far the price went beyond it.
    price = alert.price;
    late = lateText(at);
    changeStored((one) => (one.id === id && one.lastFired === now ? { ...one, lastFired: at } : one));
  } else if (seen !== undefined && !wasWatched)
    late = lateText({ from: seen, to: Math.min(now, alert.expires ?? now) });
  const text = alertMessage(alert, price, at, level);
  const levels = isPlainPriceAlert(alert) ? Object.values(channelEdges(alert)) : undefined;
  const name = noticeTitle(alert, text);
  const { case: last, held } = alert;
  const earlier = last !== undefined && held ? { case: last, since: held.since } : undefined;
  const told = fired.late ? withoutTeam({ notify, late }) : { notify, late };
  await fireAlert({ alert: id, name, symbol, text, price, account, at, levels, copy, earlier, ...told });
}

/** An expert is gone for some seconds whenever its chart changes: what the price crossed meanwhile is told after. */
const watchers = new Map<string | undefined, AlertWatcher>();

/** Answers how to stop. */
export function watchAlerts(account: string | undefined): () => void {
  mergeStudyAlerts(Date.now());
  const watcher = watchers.get(account) ?? new AlertWatcher(account, new Wicks(account));
  watchers.set(account, watcher);
  startWatching(account);
  tellCutShort(account);
  const pass = () => watcher.pass().catch(reportError);
  // What the price itself tells comes first: that may still put the team to work.
  void pass().then(() => takeUpCopies(account));
  const timer = setInterval(() => void pass().then(() => setDueCopies(account, watcher.lastBid)), MONITOR_PERIOD_MS);
  // When an alert is set, read the bid at once: the price's way is judged from there.
  const changed = () => {
    void pass();
    void settleCopies(account);
  };
  const unsubscribe = priceAlerts.subscribe(changed);
  return () => {
    clearInterval(timer);
    unsubscribe();
    stopWatching(account);
  };
}
