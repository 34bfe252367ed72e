import { z } from "zod";
import { refuse, remarks, unfit } from "../../../shared/refusals/refusals.ts";
import { thin } from "../../analysis/equity.ts";
import { moneyPerPrice } from "../../analysis/money-per-price.ts";
import { midPrice } from "../../analysis/positions.ts";
import { round } from "../../analysis/round.ts";
import { isoFromUnix, isoOrNull, withIsoTimes } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { buildEquity, recordedEquity } from "./build-equity.ts";
import { readHoldings, stressFor } from "./holdings.ts";
import { countedSince, days } from "./load-performance.ts";

/** How much risk an account carries, and has carried. */
export const riskTools = [
  defineTool({
    name: "get_stress_test",
    title: "Stress test: what if the price moves",
    description:
      "For one symbol: equity, floating, margin level and status (ok / margin call / stop-out) if the price moves by given amounts, filling the pending orders the move would reach (important for grids). Also the price at which the account would be stopped out, fills included. Other symbols are held still. value_per_point_per_lot is for a move of 1.0 in price. Read-only.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    ofHoldings: true,
    input: {
      symbol: symbolText,
      moves: z
        .array(z.number())
        .max(12)
        .optional()
        .describe(
          "Price changes to test, e.g. [-200, -100, -50, 50]. Default: about 1%, 2.5%, 5%, 10% against the position and 1%, 2.5% in favour",
        ),
    },
    async run({ symbol: text, moves }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const holdings = await readHoldings(broker);
      const info = await broker.getSymbolInfo(symbol);
      const price = midPrice(info);
      const below = moves?.find((move) => price > 0 && price + move <= 0);
      if (below !== undefined) {
        throw unfit(`moves are distances in price, and ${below} would take ${symbol} from ${price} below 0`);
      }
      // Without a tick value every move would seem to cost nothing, and the account to survive them all.
      if (!(moneyPerPrice(info) > 0)) throw refuse("no_tick_value", { symbol, what: "what a move costs" });
      return stressFor(rt, info, holdings, moves);
    },
  }),

  defineTool({
    name: "get_equity_curve",
    title: "Equity curve and equity drawdown",
    description:
      "Equity over the whole history, rebuilt from deals and candles (an estimate: past equity is not stored by MT5), with the largest equity drawdown including floating losses, the lowest equity, the deepest floating loss, and the exact equity recorded by the server since recording began. Use this for 'what was my real drawdown'.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    live: true,
    input: {
      points: z.int().min(10).max(500).default(60).describe("How many curve points to return"),
      days: days.describe("0 = whole history; N = the last N days on server time, today included"),
    },
    async run({ points: most, days }, rt) {
      const snapshots = rt.equityLog.list();
      const { account, timeframe, points, stats, fallenTo, balanceDrawdown, unvalued_symbols, unread, warnings } =
        await buildEquity(rt, snapshots, days);
      const recorded = recordedEquity(snapshots);
      const lowest = points.find(({ equity_low }) => equity_low === stats.min_equity);
      const curve = thin(points, most, (point) => point === lowest);
      return {
        currency: account.currency,
        timeframe,
        ...countedSince(account, days),
        note: "time in curve = when a candle closed, and balance and equity as they stood then; times in stats = when a candle opened. equity = positions valued at each candle close; equity_low = at the worst price inside the candle, or as recorded, if that was lower; the worst prices of several symbols count as if they came at once, so a drawdown may look deeper than it was. Swap is shared out among a position's nights, and the spread is each symbol's usual one. What a wider spread cost is not included, nor what trades opened or closed within a candle lost in between, unless it was recorded. The last 38 days are valued by H1 candles, and the last 157 by H4 at most, whatever the timeframe.",
        now: {
          time: isoFromUnix(account.server_time),
          balance: account.balance,
          equity: account.equity,
          floating: round(account.profit),
          ...fallenTo(account.equity),
        },
        stats: {
          ...stats,
          max_drawdown_time: isoOrNull(stats.max_drawdown_time),
          min_equity_time: isoOrNull(stats.min_equity_time),
          worst_floating_time: isoOrNull(stats.worst_floating_time),
        },
        ...(stats.paid_since_peak !== 0 && {
          paid_note:
            "paid_since_peak came in (below 0: went out) between the peak and the low. That is neither won nor lost: max_drawdown leaves it out, and max_drawdown_pct counts each loss by what the account held at the time",
        }),
        balance_drawdown: balanceDrawdown,
        unvalued_symbols,
        ...(unread.length > 0 && {
          unread_symbols: unread,
          unread_note:
            "the terminal had no candles of unread_symbols ready, or not all: a fall may be missing here, so ask again in some seconds",
        }),
        ...remarks("warnings", warnings),
        recorded: {
          count: recorded.count,
          since: isoOrNull(recorded.first),
          min_equity: recorded.min_equity,
          min_equity_time: isoOrNull(recorded.min_equity_time),
        },
        curve: withIsoTimes(curve),
      };
    },
  }),
];
