/*
 * Answers what an account holds right now: its money, its open positions and its pending orders.
 * Each tool reads the account record beside the lists, because that record helps to tell whether
 * the lists can be believed, and a note goes into the answer when they can't. Rows are then
 * enriched from what the app itself has noted, such as automatic stops and which AI is behind a
 * ticket, and from the rules of netting accounts, where an order changes the position of its
 * symbol. Marks that don't apply are mostly left out of a row rather than set to false.
 */
import { z } from "zod";
import { because, toAi } from "../../../shared/refusals/refusals.ts";
import { replacesLevels } from "../../analysis/netted.ts";
import { floatingOf, lotsOf } from "../../analysis/positions.ts";
import { round } from "../../analysis/round.ts";
import { sum } from "../../analysis/sum.ts";
import type { AccountInfo, Position } from "../../bridge/records.ts";
import type { Broker } from "../../broker/broker.ts";
import { isLastKnown } from "../../broker/line.ts";
import { isoFromUnix } from "../../broker/server-time.ts";
import { toUsd, usdRateSource } from "../../broker/usd-rates.ts";
import { limitPriceOf } from "../../risk/limit-price.ts";
import type { Runtime } from "../../runtime.ts";
import { ofSymbol, ownName, symbolText } from "../symbol-text.ts";
import { readByAi } from "../tables.ts";
import { defineTool } from "../tool.ts";
import { automationsWaiting } from "../trade/still-waiting.ts";
import { positionsTotal, summaryTotal } from "./totals.ts";

/**
 * Shared by the lists, through noteOn, and by the summary, which picks it by itself. It is written
 * for the reader of the answer, who might otherwise take an empty list for an order that failed.
 */
const LAST_KNOWN =
  "MT5 is not connected to the broker's server: this is what was last known there, and what is open may be missing, so a 0 or a short list tells nothing. Send nothing again because of it.";

const LOADING =
  "MT5 has just come back and lists nothing yet: this is what was there before, and what is new may be missing. Read again in 15 seconds, and send nothing again because of this.";

/** What a reader must know of these lists. */
function noteOn(account: AccountInfo, broker: Broker, listed: readonly unknown[]): { note?: string } {
  // The order matters: a lost connection to the broker outweighs loading, so just one note is
  // given. An empty object lets the callers spread the result without a check.
  if (isLastKnown(account, listed)) return { note: LAST_KNOWN };
  return broker.isLoading() ? { note: LOADING } : {};
}

/**
 * Both marks are absent rather than false where they don't apply, so spreading them into a
 * position adds nothing to a row without an automatic stop.
 */
interface AutoStopMarks {
  auto_stop?: true;
  /** Where it should have moved the stop, and can't. */
  auto_stop_belongs_at?: number;
}

export const accountReads = [
  defineTool({
    name: "get_account_summary",
    title: "Account summary",
    description:
      "Balance, equity, total floating profit, margin, free margin, margin level and counts of open positions / pending orders.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    essential: true,
    async run(_, rt) {
      const { broker } = rt.account();
      // All three are asked for at once, and if one fails the whole summary fails: it doesn't give
      // counts without the balance, or the other way round.
      const [account, positions, orders] = await Promise.all([
        broker.getAccount(),
        broker.getPositions(),
        broker.getPendingOrders(),
      ]);
      // Figures that may be unknown are given as null, so the field stays visible and isn't
      // mistaken for 0. usd_per_unit is what one unit of the account currency is worth in dollars.
      return {
        login: account.login,
        name: account.name,
        server: account.server,
        company: account.company,
        currency: account.currency,
        leverage: account.leverage,
        balance: round(account.balance),
        equity: round(account.equity),
        floating_profit: round(account.profit),
        margin: round(account.margin),
        free_margin: round(account.free_margin),
        // The terminal tells 0 while no margin is in use, which reads like the worst there is.
        margin_level_pct: account.margin_level ? round(account.margin_level) : null,
        margin_call_level: account.margin_call_level ?? null,
        stop_out_level: account.stop_out_level ?? null,
        stop_out_mode: account.stop_out_mode ?? null,
        usd_per_unit: toUsd(1, account.currency) ?? null,
        usd_rate_source: usdRateSource(account.currency) ?? null,
        trade_allowed: account.trade_allowed,
        broker_connected: account.broker_connected ?? null,
        open_positions: positions.length,
        total_open_lots: lotsOf(positions),
        pending_orders: orders.length,
        server_time: isoFromUnix(account.server_time),
        ...(account.broker_connected === false ? { note: LAST_KNOWN } : broker.isLoading() && { note: LOADING }),
      };
    },
    total: summaryTotal,
  }),

  defineTool({
    name: "get_positions",
    title: "Open positions",
    description:
      "List open positions with a summary: total lots, lots per symbol (buy / sell / net) and floating profit, swap included. Optional filter by symbol.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    essential: true,
    input: {
      symbol: symbolText.optional().describe("Filter by symbol, e.g. XAUUSD"),
      min_profit: z
        .number()
        .optional()
        .describe("Only positions whose floating profit, swap included, is >= this value (account currency)"),
    },
    async run({ symbol, min_profit }, rt) {
      const { key, broker } = rt.account();
      // The account first: a list that was read before the broker came back may be empty still.
      const [account, listed] = await Promise.all([broker.getAccount(), ofSymbol(rt, broker.getPositions(), symbol)]);
      // Judged by the list before min_profit is applied. Otherwise a filter that matches nothing
      // would look like a terminal that lists nothing.
      const note = noteOn(account, broker, listed);
      const positions = listed.filter(
        // A position whose profit can't be read is open all the same.
        (position) => min_profit === undefined || floatingOf(position) >= min_profit,
      );
      // As noted here: the terminal isn't asked for its rules each time.
      const rules = rt.audit.rules.of(key);
      // A break-even that is done counts as well: it moves a stop back that is loosened.
      const autoStopOf = ({ ticket, sl }: Position): AutoStopMarks => {
        const rule = rules.find(({ action, id }) => action === "auto" && id === ticket);
        // Covers a ticket without a rule, and also narrows the type so that stuck can be read
        // below; the test inside find doesn't do that.
        if (rule?.action !== "auto") return {};
        // The second mark holds just while the position still has the stop at which the rule got
        // stuck. If that was noted at 2300 on the way to 2310, a stop of 2300 gives
        // auto_stop_belongs_at 2310; once the stop is at 2305 the mark is dropped and auto_stop
        // stays.
        return { auto_stop: true, ...(rule.stuck?.sl === sl && { auto_stop_belongs_at: rule.stuck.to }) };
      };
      // Looks up all tickets in one go; the function it returns then serves each row.
      const aiOf = opener(rt, positions);
      // Uses what is already known of the account and doesn't ask the broker for its type. Until
      // netting is known the list stays empty, so no position is marked as having its levels
      // replaced.
      const orders = broker.knownNetting() ? await broker.getPendingOrders() : [];
      // A position with neither stop nor target has no levels to lose, so it is passed over before
      // the orders are searched. An order for another symbol can't touch it either.
      const isReplaced = (position: Position) =>
        (position.sl > 0 || position.tp > 0) &&
        orders.some((order) => order.symbol === position.symbol && replacesLevels(order, position, orders));
      // The summary counts the positions left after both filters, so its totals agree with the
      // rows below it. In each row the fields after the spread replace the raw profit, swap and
      // time.
      return {
        ...note,
        summary: {
          ...summarisePositions(positions),
          // "0 open positions" would be taken for the whole account.
          ...(positions.length < listed.length && { left_out_by_min_profit: listed.length - positions.length }),
        },
        positions: positions.map((position) => ({
          ...position,
          profit: round(position.profit),
          swap: round(position.swap),
          time: isoFromUnix(position.time),
          ...autoStopOf(position),
          ...(isReplaced(position) && {
            levels_to_be_replaced: toAi(because("netting_replaces", { symbol: position.symbol })),
          }),
          ...aiOf(position),
        })),
      };
    },
    total: positionsTotal,
  }),

  defineTool({
    name: "get_pending_orders",
    title: "Pending orders",
    description: "List active pending orders. A stop-limit's price_open is its trigger.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    essential: true,
    input: { symbol: symbolText.optional() },
    async run({ symbol }, rt) {
      const { broker, guard } = rt.account();
      const [account, orders] = await Promise.all([
        broker.getAccount(),
        ofSymbol(rt, broker.getPendingOrders(), symbol),
      ]);
      // Positions are needed just to show what an order would change on a netting account, so
      // other accounts are spared that read.
      const isNetting = await broker.isNetting();
      const held = isNetting ? await broker.getPositions() : [];
      const aiOf = opener(rt, orders);
      // Conditional on the broker's own name for the symbol, as the text that was typed may differ
      // from it. The field is left out when there is nothing to tell.
      const still_waiting = automationsWaiting(rt, await ownName(rt, symbol));
      return {
        ...noteOn(account, broker, orders),
        count: orders.length,
        ...(still_waiting && { still_waiting }),
        orders: orders.map((order) => {
          const limit_price = limitPriceOf(guard, order);
          const team_case_tickets = guard.opts.teamCase?.(order.ticket);
          // One match is enough, since a netting account holds at most one position per symbol.
          const joined = held.find((position) => position.symbol === order.symbol);
          // On a netting account changes_position is null when no position of the symbol is open,
          // so the order would start one; on other accounts the field is missing. An expiration of
          // 0 means that none is set, and is told as GTC.
          return {
            ...order,
            ...(limit_price !== undefined && { limit_price }),
            ...(team_case_tickets && { team_case_tickets }),
            ...(isNetting && { changes_position: joined ? nettedFacts(joined) : null }),
            ...aiOf(order),
            time_setup: isoFromUnix(order.time_setup),
            time_expiration: order.time_expiration ? isoFromUnix(order.time_expiration) : "GTC",
          };
        }),
      };
    },
  }),
];

/** Tells an AI which AI's each of these is: it must not take another's for its own, or for its user's. */
function opener(rt: Runtime, entries: readonly Pick<Position, "ticket">[]) {
  const tickets = entries.map(({ ticket }) => ticket);
  // Looked up just when an AI reads. For the window ais stays undefined, and each row gets an
  // empty object.
  const ais = readByAi() ? rt.audit.aiBehind(rt.account().key, tickets) : undefined;
  return ({ ticket }: Pick<Position, "ticket">): { ai?: string } => {
    const ai = ais?.get(ticket);
    return ai ? { ai } : {};
  };
}

/** On a netting account an order changes the one position of its symbol as it fills. */
const nettedFacts = ({ ticket, type, volume, price_open, sl, tp, swap }: Position) => ({
  ...{ ticket, type, volume, price_open, sl, tp },
  swap: round(swap),
});

function summarisePositions(positions: readonly Position[]) {
  // Adds up the raw profits and rounds once at the end, so rounding errors of single rows don't
  // pile up. The total may therefore differ slightly from the sum of the rounded figures per
  // symbol.
  const profitOf = (rows: readonly Position[]) => round(sum(rows, floatingOf));
  const symbols = [...new Set(positions.map(({ symbol }) => symbol))];
  return {
    open_positions: positions.length,
    total_lots: lotsOf(positions),
    floating_profit: profitOf(positions),
    per_symbol: Object.fromEntries(
      symbols.map((symbol) => {
        const own = positions.filter((position) => position.symbol === symbol);
        const buy_lots = lotsOf(own.filter(({ type }) => type === "BUY"));
        // Whatever isn't BUY counts as a sell, so buy and sell lots together cover each position
        // of the symbol.
        const sell_lots = lotsOf(own.filter(({ type }) => type !== "BUY"));
        // Rounding clears the noise of binary fractions: 0.3 bought and 0.1 sold would give
        // 0.19999999999999998, and become 0.2. Eight places leave room for very small lots. A
        // negative result means that more is sold than bought.
        const net_lots = round(buy_lots - sell_lots, 8);
        return [symbol, { buy_lots, sell_lots, net_lots, count: own.length, floating_profit: profitOf(own) }];
      }),
    ),
  };
}
