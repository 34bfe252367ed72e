/*
 * Looks up a named command in a table, refuses it when the expert's version is too old for it, and
 * runs its handler with the terminal and the text parameters. The handlers read or change the
 * state that the terminal shares: account, market, expert, the subscribed symbol and the test
 * events. What a handler returns is the reply's data, and a failure is an Error whose message says
 * why. Some reply fields and inputs also depend on the version, so the same command can answer
 * differently for an older expert.
 */
import type { AlertKind, CalendarEvent, EaLimits, QuoteRow } from "../../core/bridge/records.ts";
import type { Account } from "./account.ts";
import { calendar } from "./calendar.ts";
import { candles } from "./candles.ts";
import { addCondition } from "./conditions.ts";
import type { Expert } from "./expert.ts";
import { indicator } from "./indicators.ts";
import { givenNumber, needNumber, needText, type Params } from "./params.ts";
import { DAY_SECONDS } from "./time.ts";
import { type Desk, trade } from "./trade.ts";

export interface Terminal extends Desk {
  /** The symbol whose prices are pushed; empty when none. */
  subscribed: string;
  /** Events that a test has put into the calendar in place of the usual ones. */
  events: CalendarEvent[] | undefined;
}

interface Command {
  /** The expert's version 1.{since} brought it. */
  since: number;
  run: (terminal: Terminal, params: Params) => unknown;
}

/**
 * These watch the account and not a price, so setAlert stores them with an empty symbol and asks
 * for none.
 */
const ACCOUNT_ALERTS: AlertKind[] = ["margin_level_below", "floating_below", "equity_below"];

const COMMANDS: Readonly<Record<string, Command>> = {
  ping: { since: 0, run: ({ market }) => ({ pong: true, time: market.clock.server() }) },
  account: { since: 0, run: accountInfo },
  positions: { since: 0, run: ({ account, expert }) => positions(account, expert) },
  orders: { since: 0, run: ({ account, expert }) => listed([...account.orders.values()], expert) },
  symbol_info: { since: 0, run: ({ market }, params) => market.info(market.find(needText(params, "symbol"))) },
  symbols: { since: 0, run: ({ market }, params) => market.list(params.market_watch === "1", params.filter ?? "") },
  candles: { since: 0, run: candleList },
  history: { since: 0, run: history },
  limits: { since: 0, run: ({ expert }) => limits(expert) },
  calendar: { since: 0, run: calendarList },
  trade: { since: 0, run: trade },
  alerts: { since: 0, run: ({ expert }) => [...expert.alerts.values()] },
  alert_set: { since: 0, run: setAlert },
  alert_del: { since: 0, run: deleteAlerts },
  autos: { since: 0, run: ({ expert }) => [...expert.autos.values()] },
  quotes: { since: 11, run: subscribe },
  indicator: { since: 15, run: indicatorSeries },
  snapshot: { since: 20, run: snapshot },
  quotes_many: { since: 22, run: quotesMany },
  cond_add: { since: 24, run: addCondition },
  cond_list: { since: 24, run: conditionList },
  cond_del: { since: 24, run: deleteCondition },
  cond_guard: { since: 24, run: takeGuard },
  baskets: { since: 27, run: ({ expert }) => [...expert.baskets.values()].map(({ id, target }) => ({ id, target })) },
};

export function carryOut(terminal: Terminal, name: string, params: Params): unknown {
  // The own-property check keeps names such as "constructor" from finding something inherited from
  // Object.
  const command = Object.hasOwn(COMMANDS, name) ? COMMANDS[name] : undefined;
  // A command that is too new gets the same message as one that doesn't exist: "quotes" has since
  // 11, so version 1.10 calls it unknown.
  if (!command || !terminal.expert.since(command.since)) throw new Error(`unknown command: ${name}`);
  return command.run(terminal, params);
}

function accountInfo({ account, expert }: Terminal) {
  // Spreading false adds nothing, so an older expert's reply lacks these keys altogether and
  // doesn't carry them as undefined.
  return {
    ...account.info(),
    ...(expert.since(25) && { broker_connected: account.brokerConnected }),
    ...(expert.since(27) && { hedging: !account.options.netting }),
  };
}

function positions(account: Account, expert: Expert) {
  account.refresh();
  return listed([...account.positions.values()], expert);
}

/** Experts before 1.16 don't mark the entries that the program opened. */
function listed<T extends { own: boolean }>(entries: T[], expert: Expert): Omit<T, "own">[] {
  // The rest pattern builds copies without the mark. The stored entries must keep it, because
  // Expert.owns reads it.
  return expert.since(16) ? entries : entries.map(({ own: _own, ...entry }) => entry);
}

function limits(expert: Expert): EaLimits {
  const { magic, maxLot, maxEntries } = expert.options;
  // Without a broker connection, blocked_by holds that reason and can_trade_now is false, yet
  // allow_trading stays true: it turns false when the reason names InpAllowTrading.
  const blocked = expert.blocked();
  return {
    allow_trading: !blocked.includes("InpAllowTrading"),
    can_trade_now: blocked === "",
    blocked_by: blocked,
    max_lot: maxLot,
    max_entries: maxEntries,
    ...(expert.since(16) && { ownership: "ticket" }),
    magic,
  };
}

function candleList({ market, expert }: Terminal, params: Params) {
  const instrument = market.find(needText(params, "symbol"));
  const timeframe = needText(params, "tf");
  // Before 1.13 a given start is ignored without an error, and the list begins at 0.
  const start = expert.since(13) ? (givenNumber(params, "start") ?? 0) : 0;
  // Timeframes that begin with S or T and a digit need 1.15; for 1.14 "S30" ends in the same error
  // as a name that candles doesn't know.
  const known = expert.since(15) || !/^[ST]\d/.test(timeframe);
  const list = known ? candles(instrument, market.clock, timeframe, givenNumber(params, "count") ?? 100, start) : null;
  if (!list) throw new Error(`unknown timeframe: ${timeframe}`);
  return list;
}

function history({ account, market, expert }: Terminal, params: Params) {
  const days = givenNumber(params, "days") ?? 0;
  // Missing, zero or negative days give 0 as the start, which reaches back to the beginning of the
  // epoch.
  const from = days > 0 ? market.clock.server() - days * DAY_SECONDS : 0;
  return listed(account.since(from, params.balance === "1"), expert);
}

function calendarList({ market, events }: Terminal, params: Params) {
  const [from, to] = [needNumber(params, "from"), needNumber(params, "to")];
  const currencies = params.currencies ? params.currencies.split(",") : [];
  const least = (params.min_importance ?? "low") as CalendarEvent["importance"];
  return calendar({ from, to, currencies, least }, market.clock.server(), events);
}

function setAlert({ expert, market }: Terminal, params: Params) {
  const kind = needText(params, "kind") as AlertKind;
  const value = needNumber(params, "value");
  // The parameters go along because a login or server among them ties the alert to that account
  // (see Expert.isFor). Price alerts pass none and so hold on whichever account is logged in.
  if (ACCOUNT_ALERTS.includes(kind)) return expert.addAlert(kind, "", value, params);
  if (kind !== "price_above" && kind !== "price_below") throw new Error(`unknown alert kind: ${kind}`);
  return expert.addAlert(kind, market.find(needText(params, "symbol")).name, value);
}

function deleteAlerts({ expert }: Terminal, params: Params) {
  const which = needText(params, "id");
  const chosen = [...expert.alerts.values()].filter(
    (alert) => which === "all" || (which === "fired" ? alert.state === "fired" : String(alert.id) === which),
  );
  // A numeric id that matches nothing is an error, while "all" or "fired" without a match simply
  // reports 0 removed.
  if (chosen.length === 0 && /^\d+$/.test(which)) throw new Error(`alert not found: ${which}`);
  for (const { id } of chosen) expert.alerts.delete(id);
  return { removed: chosen.length };
}

function subscribe(terminal: Terminal, params: Params) {
  // One symbol is held at a time: a new one replaces the last, and a missing or empty one ends the
  // subscription.
  terminal.subscribed = params.symbol ? terminal.market.find(params.symbol).name : "";
  return { symbol: terminal.subscribed };
}

function indicatorSeries({ market, expert }: Terminal, params: Params) {
  const instrument = market.find(needText(params, "symbol"));
  // A missing input becomes 0, for which indicator() puts in the usual value.
  const inputs = ["p1", "p2", "p3"].map((name) => givenNumber(params, name) ?? 0);
  const count = givenNumber(params, "count") ?? 200;
  const name = needText(params, "name");
  const timeframe = needText(params, "tf");
  // extra bars before the wanted ones, since exponential averages depend on all earlier prices
  const bars = candles(instrument, market.clock, timeframe, count + 600);
  if (!bars) throw new Error(`unknown timeframe: ${timeframe}`);
  // Checked against the bars received and not the count asked for, so a period longer than the
  // available history is refused here.
  if (inputs.some((input) => input < 0 || input > bars.length)) throw new Error(`cannot create indicator: ${name}`);
  const buffers = indicator(name, inputs, bars, expert.since(26));
  if (!buffers) throw new Error(`unknown indicator: ${name}`);
  // NaN marks a bar without a value and becomes null, since JSON has no NaN. Twelve digits drop
  // floating-point noise: 0.30000000000000004 becomes 0.3.
  const clean = (value: number) => (Number.isFinite(value) ? Number(value.toPrecision(12)) : null);
  // Times and buffers are both cut to their last entries, so the same index means the same bar in
  // each.
  return {
    time: bars.slice(-count).map((bar) => bar.time),
    buffers: buffers.map((buffer) => buffer.slice(0, bars.length).slice(-count).map(clean)),
  };
}

function snapshot(terminal: Terminal, params: Params) {
  const { account, market, expert } = terminal;
  const ticket = givenNumber(params, "ticket") ?? 0;
  const entry = account.positions.get(ticket) ?? account.orders.get(ticket);
  // Without a symbol, that of the position or order with the given ticket is used. The direct
  // lookup lets an unknown symbol just leave the field out, so the rest of the snapshot still
  // arrives.
  const instrument = market.instruments.get(params.symbol || entry?.symbol || "");
  const days = givenNumber(params, "history");
  return {
    account: accountInfo(terminal),
    positions: positions(account, expert),
    orders: listed([...account.orders.values()], expert),
    limits: limits(expert),
    ...(instrument && !instrument.facts.noTicks && { symbol: market.info(instrument) }),
    ...(days !== undefined && { deals_stamp: dealsStamp(account, market.clock.server() - days * DAY_SECONDS) }),
  };
}

/**
 * A short mark by which a change in the deals can be noticed without sending them: three deals
 * ending with ticket 1045 give "3-1045", none give "0-0".
 */
function dealsStamp(account: Account, from: number): string {
  const deals = account.since(from, true);
  return `${deals.length}-${deals.at(-1)?.ticket ?? 0}`;
}

function quotesMany({ market }: Terminal, params: Params): QuoteRow[] {
  return needText(params, "symbols")
    .split(",")
    .map((symbol) => {
      try {
        const instrument = market.find(symbol);
        const row: QuoteRow = { symbol, ...market.quote(instrument), digits: instrument.spec.digits };
        // The last two arguments ask for one bar, starting one back, so this is the last finished
        // day and not the running one.
        if (params.change === "1") row.prev_close = candles(instrument, market.clock, "D1", 1, 1)?.[0]?.close;
        return row;
      } catch (error) {
        // A symbol that fails gets a row with its own error, and the others are still quoted.
        return { symbol, error: (error as Error).message };
      }
    });
}

function conditionList({ expert }: Terminal) {
  return [...expert.conditions.values()].map(({ params: _params, ...entry }) => entry);
}

function deleteCondition({ expert }: Terminal, params: Params) {
  const id = needNumber(params, "id");
  // Read before the deletion, because the reply tells the status that the condition had. An
  // unknown id is no error: removed is false and the status empty.
  const known = expert.conditions.get(id);
  expert.conditions.delete(id);
  return { removed: known !== undefined, status: known?.status ?? "" };
}

function takeGuard({ expert }: Terminal, params: Params) {
  // The new limits replace the old set as a whole, so a limit missing from them counts as 0, which
  // is off for most of them. They stay text until a condition is settled.
  expert.guard = params;
  return { taken: true };
}
