/*
 * Lists the closed deals of a period with their net results, and totals them overall and per
 * symbol. The deals are read once for the asked days and once for a longer span, because the net
 * result of a close can depend on entries made before the period began. Totals are worked out from
 * the full list first; the limit then shortens only what is listed. Opening deals and balance
 * operations are added on request.
 */
import { z } from "zod";
import { remarks } from "../../../shared/refusals/refusals.ts";
import { closedType, dealNet, isClosing, isTrade } from "../../analysis/deals.ts";
import { round } from "../../analysis/round.ts";
import type { Deal } from "../../bridge/records.ts";
import { HISTORY_DAYS } from "../../broker/deal-history.ts";
import { netResults } from "../../broker/net-results.ts";
import { isoFromUnix, withIsoTimes } from "../../broker/server-time.ts";
import { byAi } from "../../call/call.ts";
import { shortHistory } from "../../report/short-history.ts";
import { capRows } from "../result.ts";
import { ofSymbol, symbolText } from "../symbol-text.ts";
import { asTables, readByAi } from "../tables.ts";
import { defineTool } from "../tool.ts";

const DAY_S = 86_400;

export const tradeHistoryTools = [
  defineTool({
    name: "get_trade_history",
    title: "Trade history",
    description: "Closed deals of the last N days with realized profit totals (per symbol and overall).",
    does: "reads",
    accounts: "all",
    unasked: "always",
    live: true,
    essential: true,
    forAi: asTables("deals", "opening_deals"),
    input: {
      days: z.int().min(0).max(36_500).default(7).describe("0 = whole history"),
      symbol: symbolText.optional().describe("Filter by symbol"),
      include_balance_ops: z
        .boolean()
        .default(false)
        .describe(
          "Also list deposits, withdrawals, credit, bonus, corrections and other non-trade deals (type tells which)",
        ),
      include_opening: z
        .boolean()
        .default(false)
        .describe("Also return the opening (IN) deals as opening_deals, e.g. to mark executions on a chart"),
      limit: z
        .int()
        .min(1)
        .max(5000)
        .default(200)
        .describe("Most deals to list (the latest ones). The totals always cover every deal of the period."),
    },
    async run({ days, symbol: text, include_balance_ops, include_opening, limit }, rt) {
      const { broker } = rt.account();
      // Most entries of what was closed in the days that are asked for lie in these.
      const longer = await broker.getHistory(days && days + HISTORY_DAYS, include_balance_ops);
      const deals = await ofSymbol(rt, broker.getHistory(days, include_balance_ops), text);
      // The results are looked up by deal ticket. They are spread after net below, so a net found
      // here replaces the plain dealNet figure, and a deal without an entry keeps its own.
      const results = await netResults(broker, longer, deals);
      // Balance operations are told by their type, as a terminal books a deposit as an entry. They count as no trade.
      const listed = deals
        .filter((deal) => isClosing(deal) || (include_balance_ops && !isTrade(deal)))
        .map((deal) => ({
          ...deal,
          net: dealNet(deal),
          ...results.get(deal.ticket),
          ...(readByAi() && closedType(deal)),
        }));
      // Filtering again takes the balance operations back out, so a deposit can appear in the list
      // without changing closed_trades or the profit.
      const closing = listed.filter(isClosing);
      const { server_time, balance } = await broker.getAccount();
      // Only the whole history tells, and nobody waits for that who asks for a few days. The window has its Analytic screen for it.
      const isLong = days === 0 || days > HISTORY_DAYS;
      // Starts empty unless an AI asks for a long period, which also spares the extra read of the
      // whole history in the other cases.
      const warnings = byAi() && isLong ? shortHistory(await broker.getHistory(0, true), balance).warnings : [];
      const opening = deals.filter((deal) => isTrade(deal) && deal.entry === "IN");
      const hint = `Only the latest ${limit} deals are listed; closed_trades, realized_profit and per_symbol cover all of them. Use fewer days, a symbol, or a higher limit (up to 5000) for the rest.`;
      const closed = capRows(listed, limit, hint);
      const opened = capRows(opening, limit, hint);
      // The hint about a cut opening list is added only if that list was asked for, since it is
      // filtered and capped either way.
      return {
        days,
        // Whoever reads "1 day" as today would miss that yesterday's evening counts as well.
        ...(days > 0 && { since_server_time: isoFromUnix(server_time - days * DAY_S) }),
        closed_trades: closing.length,
        ...closedResult(closing),
        ...(warnings.length > 0 && remarks("warnings", warnings)),
        ...closed.cut,
        ...(include_opening &&
          opening.length > limit && { truncated: true, opening_total: opening.length, note: hint }),
        deals: withIsoTimes(closed.rows),
        ...(include_opening && { opening_deals: withIsoTimes(opened.rows) }),
      };
    },
  }),
];

/**
 * Works in one pass and rounds only the finished sums, so small amounts are not lost deal by deal.
 * A net of exactly 0 counts as a win: nets of 5, 0 and -2 on one symbol give 3 trades, 2 wins, 1
 * loss and a profit of 3. Without deals the profit is 0 and per_symbol is empty.
 */
function closedResult(deals: readonly (Deal & { net: number })[]) {
  const symbols = new Map<string, { trades: number; profit: number; wins: number; losses: number }>();
  let total = 0;
  for (const { symbol, net } of deals) {
    const row = symbols.get(symbol) ?? { trades: 0, profit: 0, wins: 0, losses: 0 };
    row.trades += 1;
    row.profit += net;
    row[net >= 0 ? "wins" : "losses"] += 1;
    symbols.set(symbol, row);
    total += net;
  }
  const per_symbol = Object.fromEntries(
    [...symbols].map(([symbol, row]) => [symbol, { ...row, profit: round(row.profit) }]),
  );
  return { realized_profit: round(total), per_symbol };
}
