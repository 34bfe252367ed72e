/*
 * Turns what one account has open into two HTML pages, and answers the AI with a short extract of
 * the same figures. One page covers the whole account: rebuilt equity, a stress test per symbol
 * and stuck positions. The other shows a single symbol as a price ladder. In both, broker data is
 * read and analysed first, then handed with its renderer to saveReport, which writes the file as
 * the last step. Stress results that can't vouch for their stop-out price carry one shared note
 * into either answer.
 */
import { refuse, toAi, toUser } from "../../../shared/refusals/refusals.ts";
import { balanceDisagrees } from "../../analysis/deals.ts";
import { analyzeGrid } from "../../analysis/grid.ts";
import { groupBy } from "../../analysis/group-by.ts";
import { moneyPerPrice } from "../../analysis/money-per-price.ts";
import { floatingOf, lotsOf } from "../../analysis/positions.ts";
import { round } from "../../analysis/round.ts";
import type { StressTestResult } from "../../analysis/stress.ts";
import { stuckPositions } from "../../analysis/stuck-positions.ts";
import { isoOrNull } from "../../broker/server-time.ts";
import { infosFor } from "../../broker/symbol-infos.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { renderGridHtml } from "../../report/grid-page.ts";
import type { RiskReportData } from "../../report/records.ts";
import { renderRiskHtml } from "../../report/risk-page.ts";
import type { Runtime } from "../../runtime.ts";
import { ct } from "../../text/ct.ts";
import { buildEquity, recordedEquity } from "../account/build-equity.ts";
import { commissionWarnings, conditionalOrders, onTheWay, readHoldings, stressFor } from "../account/holdings.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { EXPORTS, ofAccount, PAGE, saveReport } from "./report-tool.ts";

/**
 * Added to an answer only where a stress result sets stop_out_unknown, so that the AI doesn't pass
 * on the price beside it as a certain one.
 */
const STOP_OUT_UNKNOWN =
  "The terminal did not tell what margin the orders that fill on the way take: stop-out can come earlier than told, and the account is not known to be safe.";

/** Pages about what is open, and what it could cost. */
export const riskReportTools = [
  defineTool({
    name: "render_risk_report",
    title: "Risk report as a page",
    description: `Equity versus balance over the whole history (estimated from deals and candles) with the floating-loss gap, equity drawdown compared with balance drawdown, a stress test per symbol with open positions or pending orders, and positions held long or deep in loss.${PAGE}`,
    ...EXPORTS,
    // Everything is gathered before saveReport starts, so a broker call that fails ends the run
    // without a page. The stop_out list keeps the order in which gatherRisk sorted the stress
    // results: unknown ones first, then from the nearest stop-out to the farthest.
    async run(_, rt) {
      const data = await gatherRisk(rt);
      const { max_drawdown: amount, max_drawdown_pct: pct, max_drawdown_time: time } = data.equity.stats;
      return {
        ...(await saveReport(rt, { name: "risk", data, render: renderRiskHtml })),
        currency: data.currency,
        equity_now: data.now.equity,
        balance_now: data.now.balance,
        equity_drawdown: { amount, pct, at: isoOrNull(time) },
        balance_drawdown: data.balance_drawdown,
        stop_out: data.stress.map(({ symbol, stop_out_price: price, stop_out_move: move, stop_out_unknown }) => ({
          symbol,
          price,
          move,
          ...(stop_out_unknown && { note: STOP_OUT_UNKNOWN }),
        })),
        stuck: data.stuck.summary,
      };
    },
  }),

  defineTool({
    name: "render_grid_report",
    title: "Grid / averaging as a chart page",
    description: `All open positions and pending orders on one symbol as a price ladder: lots per price level, the current price, the combined break-even and the estimated stop-out price, plus totals per magic number.${PAGE}`,
    ...EXPORTS,
    input: { symbol: symbolText },
    // The text is resolved to the broker's own symbol name first, because the filters below
    // compare names exactly. With neither a position nor an order on that symbol it refuses before
    // any analysis, so no empty page is written. The full holdings are kept beside the filtered
    // lists: onTheWay and stressFor get what is held on other symbols too, as margin is shared by
    // the whole account.
    async run({ symbol: text }, rt) {
      const { broker, guard } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const holdings = await readHoldings(broker);
      const { account, ...held } = holdings;
      const positions = held.positions.filter((position) => position.symbol === symbol);
      const orders = held.orders.filter((order) => order.symbol === symbol);
      if (positions.length + orders.length === 0) throw refuse("nothing_open", { symbol });
      const info = await broker.getSymbolInfo(symbol);
      const met = await onTheWay(rt, info, held);
      const analysis = analyzeGrid(symbol, met.positions, orders, info, account, undefined, met.orders);
      const warnings = [...analysis.warnings, ...(await commissionWarnings(guard, positions, account.currency))];
      // A grid that still waits is what would stop the account out.
      const waits = met.orders.some((order) => order.symbol === symbol);
      // Without a positive money value per price step a stress test would count every move as
      // free, so it is skipped. It is also skipped when no order in met.orders is on this symbol;
      // stress then stays undefined.
      const tested = waits && moneyPerPrice(info) > 0;
      const stress = tested ? await stressFor(rt, info, holdings) : undefined;
      const data = {
        ...(await ofAccount(rt, account)),
        analysis,
        digits: info.digits,
        positions: positions.map((position) => ({ ...entryOf(position), floating: round(floatingOf(position)) })),
        pending: orders.map(entryOf),
        stress,
        warnings: warnings.map(toUser),
      };
      // Optional keys are spread in, so a missing stop_out_with_pending_orders means that no
      // stress test was run, not that no stop-out was found. The warnings exist in two wordings
      // made from the same list: toUser for the page, toAi for this answer.
      const { net_lots, floating_total, breakeven_price_all, stop_out_estimate, currency } = analysis;
      return {
        ...(await saveReport(rt, { name: `grid-${symbol}`, data, render: renderGridHtml })),
        symbol,
        positions: positions.length,
        net_lots,
        floating_total,
        breakeven_price_all,
        stop_out_estimate,
        ...(stress && { stop_out_with_pending_orders: stress.stop_out_price }),
        ...(stress?.stop_out_unknown && { note: STOP_OUT_UNKNOWN }),
        ...(warnings.length > 0 && { warnings: warnings.map(toAi) }),
        currency,
      };
    },
  }),
];

/**
 * Copies just these five fields, so whatever else the broker's record holds doesn't reach the
 * page's data. The type parameter lets positions and orders share it while each keeps its own kind
 * of `type`.
 */
function entryOf<Type>(entry: { ticket: number; type: Type; volume: number; price_open: number; magic: number }) {
  const { ticket, type, volume, price_open, magic } = entry;
  return { ticket, type, volume, price_open, magic };
}

/**
 * Collects all that the risk page shows. The equity snapshots are listed once and serve both the
 * rebuilt curve and the recorded one, so the two rest on the same list. Account and positions come
 * from buildEquity and are not read again here.
 */
async function gatherRisk(rt: Runtime): Promise<RiskReportData> {
  const { broker } = rt.account();
  const snapshots = rt.equityLog.list();
  const { account, positions, timeframe, points, stats, unvalued_symbols, balanceDrawdown, rebuiltBalance } =
    await buildEquity(rt, snapshots);
  // Neither call needs the other, so they run side by side; ofAccount does need the account that
  // buildEquity returned. If either fails, the whole report fails.
  const [orders, whose] = await Promise.all([broker.getPendingOrders(), ofAccount(rt, account)]);
  // Conditional orders count as waiting like the broker's own: their symbols are looked up and
  // listed below, and they are part of the `pending` total.
  const waiting = [...orders, ...conditionalOrders(rt)];
  const held = [...positions, ...waiting];
  const infos = await infosFor(broker, held);
  // stuckPositions takes this as a Map, but the page's data gets a plain object: a Map turns into
  // {} in JSON, and saveReport may pass the data through JSON to hide numbers.
  const digits = new Map([...infos].map(([symbol, info]) => [symbol, info.digits]));
  // Largest lots first. The later sort by stop-out is stable, so this order still decides between
  // symbols whose stop-out is equally far, such as several that have none.
  const symbols = [...groupBy(held, ({ symbol }) => symbol)]
    .sort(([, a], [, b]) => lotsOf(b) - lotsOf(a))
    .map(([symbol]) => symbol);
  // Without a tick value every move would seem to cost nothing, and the page would call it safe.
  const valued = symbols.flatMap((symbol) => infos.get(symbol) ?? []).filter((info) => moneyPerPrice(info) > 0);
  // Catches both a symbol without any info and one whose info gives no money value. They are named
  // in a warning, since they would otherwise be missing from the stress tests without a word.
  const untested = symbols.filter((symbol) => !valued.some((info) => info.symbol === symbol));
  const stress: StressTestResult[] = [];
  // One after another, so that an order can come between.
  for (const info of valued) stress.push(await stressFor(rt, info, { positions, orders, account }));
  // The server's time, not this computer's, dates the page and is what stuckPositions gets as now.
  // A margin level of 0 becomes null further down, so it can't be taken for an account at its
  // limit.
  const { server_time: time, balance, equity, margin } = account;
  return {
    ...whose,
    now: {
      time,
      balance,
      equity,
      floating: round(account.profit),
      margin,
      margin_level: account.margin_level || null,
      positions: positions.length,
    },
    equity: { timeframe, points, stats, unvalued_symbols },
    balance_drawdown: balanceDrawdown,
    recorded: recordedEquity(snapshots),
    pending: waiting.length,
    stress: stress.sort((a, b) => stopOutShare(a) - stopOutShare(b)),
    stuck: stuckPositions(positions, time, digits),
    digits: Object.fromEntries(digits),
    warnings: riskWarnings(rebuiltBalance, balance, untested),
  };
}

/** How far away the stop-out is, as a share of the price; one that nobody knows may be near. */
function stopOutShare({
  stop_out_move: move,
  stop_out_unknown: isUnknown,
  price_now: price,
}: StressTestResult): number {
  // Zero is the smallest share there is, so an unknown stop-out sorts to the top instead of being
  // overlooked at the end.
  if (isUnknown) return 0;
  // A share makes symbols with different prices comparable: a move of -50 at 2000 gives 0.025, one
  // of 0.011 at 1.10 gives 0.01 and comes first. No stop-out gives the largest number, which sorts
  // last; unlike Infinity, two of them subtract to 0 and not to NaN.
  return move === null ? Number.MAX_VALUE : Math.abs(move) / price;
}

/**
 * Each entry is either a text or false, and the filter drops the false ones, so an account without
 * trouble gets an empty list. The balances are compared unrounded; rounding is only for the text.
 */
function riskWarnings(rebuilt: number, balance: number, untested: readonly string[]): string[] {
  return [
    balanceDisagrees(rebuilt, balance) &&
      ct(
        "Saldo hasil hitungan history ({rebuilt}) tidak sama dengan saldo akun ({balance}). History di terminal mungkin belum lengkap (MT5: tab History, klik kanan, All History), jadi kurva equity bisa meleset.",
        { rebuilt: round(rebuilt), balance: round(balance) },
      ),
    untested.length > 0 &&
      ct("Tanpa nilai tick dari broker, tidak ikut diuji tekanan: {symbols}.", { symbols: untested.join(", ") }),
  ].filter((warning) => warning !== false);
}
