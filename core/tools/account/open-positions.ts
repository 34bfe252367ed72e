/*
 * Answers questions about what is open now, without changing anything: one tool works out a single
 * symbol in depth, the other sums up net exposure over all symbols. Both read the account and its
 * positions afresh on each call and leave the arithmetic to the analysis modules. What could not
 * be valued or is left out of the figures goes into the answer beside them, as warnings, notes or
 * a list of symbols.
 */
import { z } from "zod";
import { toAi } from "../../../shared/refusals/refusals.ts";
import { exposure } from "../../analysis/exposure.ts";
import { analyzeGrid, filledOnTheWay } from "../../analysis/grid.ts";
import { orNaN, roundOrNull } from "../../analysis/round.ts";
import { requireTold } from "../../broker/line.ts";
import { infosFor } from "../../broker/symbol-infos.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { refuseStray } from "../../risk/distances.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { commissionWarnings, conditionalOrders, onTheWay, readHoldings } from "./holdings.ts";

/** What the open positions add up to. */
export const openPositionTools = [
  defineTool({
    name: "analyze_grid",
    title: "Grid / averaging analysis",
    description:
      "Every open position on one symbol, of every magic number (read only): lots, volume-weighted average price and break-even per side, the combined break-even, how much the account gains or loses per 1.0 of price, the result at a target price, a rough stop-out price, the largest positions, totals per magic number and the pending orders.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    input: {
      symbol: symbolText,
      target_price: z.number().positive().optional().describe("Show the combined result if price gets there"),
    },
    // Two views of the account run side by side here: `held` is what the broker lists, while the
    // result of onTheWay is what a moving price would fill or close. Mixing them up would change
    // the figures without any error.
    async run({ symbol: text, target_price }, rt) {
      const { key, broker, guard } = rt.account();
      // The name has to be resolved first: the symbol's info and every filter by symbol below
      // depend on it.
      const symbol = await resolveSymbol(broker, text);
      const [{ account, ...held }, info] = await Promise.all([readHoldings(broker), broker.getSymbolInfo(symbol)]);
      // Checked before anything is worked out, so that a refused target price yields no figures at
      // all.
      refuseStray(info, { target_price });
      // Conditional orders are added here and stop-limit orders dropped, and members of a grid
      // with a total target may carry it as their take profit.
      const { positions, orders } = await onTheWay(rt, info, held);
      // Unlike `orders`, this list keeps the stop-limit orders, which are waiting too even if
      // reaching their trigger fills nothing yet.
      const waiting = [...held.orders, ...conditionalOrders(rt)];
      const grid = analyzeGrid(symbol, positions, waiting, info, account, target_price, orders);
      // Without a target price there is no way to walk, and the block with the waiting orders is
      // left out of the answer. It is left out too when no order fills before the target.
      const filled =
        target_price === undefined ? undefined : filledOnTheWay(orders, target_price, info, account, grid.net_lots);
      // Commission is told for this symbol's positions only, as the broker lists them.
      const mine = held.positions.filter((position) => position.symbol === symbol);
      const warnings = [...grid.warnings, ...(await commissionWarnings(guard, mine, account.currency))];
      return {
        account: key,
        ...grid,
        ...(filled?.orders && {
          result_with_waiting_orders: {
            ...filled,
            result: roundOrNull(orNaN(grid.result_at_target?.result) + filled.result),
            note: "result_at_target leaves out the pending and conditional orders that fill on the way to that price; this result counts them.",
          },
        }),
        warnings: warnings.map(toAi),
      };
    },
  }),

  defineTool({
    name: "get_exposure",
    title: "Exposure per symbol and per currency",
    description:
      "Net position per symbol (lots, notional value, account currency per 1% price move) and net exposure per currency: long the base currency, short the profit (quote) currency. An index, share or oil counts per symbol only.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    live: true,
    essential: true,
    async run(_, rt) {
      const { broker } = rt.account();
      const [account, positions] = await Promise.all([broker.getAccount(), broker.getPositions()]);
      // Has to pass before the positions are summed up.
      requireTold(account, positions);
      const infos = await infosFor(broker, positions);
      // Symbols for which no info was obtained are named in the answer, so that their absence from
      // the sums shows. The set names a symbol once, however many positions it has.
      const unvalued = new Set(positions.map(({ symbol }) => symbol).filter((symbol) => !infos.has(symbol)));
      return {
        account_currency: account.currency,
        equity: account.equity,
        ...exposure(positions, infos),
        ...(unvalued.size > 0 && { unvalued_symbols: [...unvalued] }),
        note: "change_per_1pct_move is in the account currency. Currency units are raw (ounces of XAU, coins of BTC, units of a fiat currency) and are not converted to one currency.",
      };
    },
  }),
];
