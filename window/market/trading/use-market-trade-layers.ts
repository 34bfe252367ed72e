/*
 * Draws the trades of the chart's symbol as lines and carries out what a hand does with them.
 * Trades, limits and prices go through `tradeLines`, and `useMarketTradeLayers` hands the result,
 * its look and the actions to `useTradeLayers`. A dragged line goes through `moveRequest` into a
 * slip and stays in `heldLine` while that slip is open. A press on a close button either closes
 * the position at once or only asks, as the setting, the aim and the state at that moment decide.
 */
import { useMemo, useSyncExternalStore } from "react";
import { round } from "../../../core/analysis/round.ts";
import { t } from "../../../shared/i18n/t.ts";
import { isUnaccepted } from "../../account/choice.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { isPressHeld } from "../../base/state/held-presses.ts";
import { quoteStore } from "../../candles/quote-store.ts";
import { closeWithReceipt } from "../../closing/close-one.ts";
import { useHeldLines } from "../../closing/moved-rows.ts";
import { runningGridTexts } from "../../grids/overlay-layout.ts";
import { useSlip } from "../../slip/open-slip.ts";
import { useInstantClose } from "../../slip/quick-settings.ts";
import { asksAboutSymbol } from "../charts/multi-chart.ts";
import { useMarket, useMarketCandles, useOrders, usePositions } from "../context.tsx";
import { useChartGrids } from "../grids/use-grids.ts";
import { copyPriceItem } from "../menus/copy-price.ts";
import { showMenu } from "../menus/open-menu.tsx";
import { sayBad } from "../messages.ts";
import { screenStore } from "../screen-store.ts";
import { useTradeLook } from "../settings/look.ts";
import { useShownTradeMode } from "../settings/use-settings-props.ts";
import type { TradeLineActions } from "../trade-lines/actions.ts";
import { useTradeLayers } from "../trade-lines/trade-layers.tsx";
import type { TradeLine } from "../trade-lines/trade-line.ts";
import { askedClose, useTradeActions } from "./actions.ts";
import { moveRequest, tradeLineMenu, tradeOfLine } from "./line-actions.ts";
import { type HeldLine, tradeLines } from "./trade-lines.ts";
import { useAccountTrades } from "./use-account-trades.ts";

/**
 * The line that was dragged and the price it was dropped at. `moveChartLine` sets it, the slip's
 * `onClose` empties it, and `useTradeLines` draws the lines again at both.
 */
const heldLine = screenStore<HeldLine | undefined>(undefined);

/** A waiting order loses at least this at its stop. Without one, no tick has to draw the lines again. */
function useSpread(symbol: string, digits: number, waits: boolean): number {
  const read = () => {
    const quote = waits && quoteStore.get(symbol);
    // Rounding takes the float noise out of ask minus bid: 1.10012 and 1.1 at 5 digits give
    // 0.00012, tick after tick. React compares snapshots by value, so a tick that keeps the spread
    // causes no render.
    return quote ? round(quote.ask - quote.bid, digits) : 0;
  };
  return useSyncExternalStore(quoteStore.subscribe, read, read);
}

function useTradeLines(): TradeLine[] {
  const { brokerSymbol: chosen, symbol, limits, facts, digits } = useMarket();
  // While the candles are still another symbol's, its prices are no place for these lines.
  const brokerSymbol = useMarketCandles().candleSymbol === chosen ? chosen : undefined;
  const trades = useAccountTrades();
  const held = heldLine.use();
  // Only a waiting order on the shown symbol counts. While the orders are unread, or the candles
  // belong to another symbol, this is false and the spread is 0.
  const spread = useSpread(symbol, digits, trades.pending?.some((order) => order.symbol === brokerSymbol) ?? false);
  return useMemo(() => {
    // The facts change with the price where that counts, so no tick has to draw the lines again.
    const bid = quoteStore.get(symbol)?.bid ?? 0;
    // With no waiting order the spread is 0, so ask equals bid here. Without facts `info` has no
    // value either.
    const info = facts && { ...facts, bid, ask: bid + spread };
    return tradeLines({ ...trades, brokerSymbol, limits, info, digits, held });
  }, [trades, brokerSymbol, symbol, limits, facts, spread, digits, held]);
}

/** What the hand can do with the lines. */
export function useTradeLineActions(): TradeLineActions {
  const { digits, baseName } = useMarket();
  const account = useAccountKey();
  const positions = usePositions();
  const orders = useOrders();
  const instantClose = useInstantClose();
  const openSlip = useSlip();
  const { editLevels, cancelOrder } = useTradeActions();

  function moveChartLine(line: TradeLine, price: number): void {
    // A move that makes no request ends here: no slip opens and `heldLine` stays as it was.
    const request = moveRequest(line, price, account);
    if (!request) return;
    // Open the slip first: the one that makes way for it clears `heldLine`.
    openSlip({ ...request, digits, onClose: () => heldLine.set(undefined) });
    heldLine.set({ line, price });
  }

  async function closePositionFromChart(ticket: number, aimed: boolean): Promise<void> {
    // The positions may be unread, or the ticket may have left them since the lines were drawn.
    // Either way the press falls back to asking.
    const position = positions?.find((one) => one.ticket === ticket);
    // Stands outside the chain below, so it runs for each press on close; inside, a held place
    // would skip the call.
    const isOfOthers = asksAboutSymbol();
    const isHeld =
      (["account", "screen", "chart", "row"] as const).some((place) => isPressHeld(place)) ||
      isOfOthers ||
      isUnaccepted();
    // One missing condition is enough to ask instead of closing. Past this line `position` and
    // `account` are known to have values, which the call below needs.
    if (!instantClose || !aimed || !position || !account || isHeld) {
      return askedClose.set({ ticket, isStray: !aimed });
    }
    await closeWithReceipt(position, ({ symbol }) => ({ name: baseName(symbol), digits }), account);
  }

  // A caller that says nothing of the aim counts as aimed; `onClose` below passes on what it was
  // told.
  const closePosition = (ticket: number, aimed = true) => void closePositionFromChart(ticket, aimed);
  const host = { positions, orders, instantClose, editLevels, closePosition, cancelOrder };
  return {
    closeTitle: instantClose ? t("Tutup langsung (tanpa slip)") : t("Tutup posisi (lewat slip konfirmasi)"),
    onMove: moveChartLine,
    onLost: () => sayBad(t("Garis itu berubah saat Anda menggesernya, jadi tidak ada yang dikirim.")),
    onMenu: (line, at) => showMenu(at, tradeLineMenu(line, { ...host, copy: copyPriceItem(line.price, digits) })),
    onClose(line, aimed) {
      const trade = tradeOfLine(line);
      // A line without a trade, or with one of another kind, does nothing here.
      if (trade?.kind === "p") closePosition(trade.ticket, aimed);
    },
  };
}

/** The lines of the symbol's trades, and their buttons. */
export function useMarketTradeLayers(): ReturnType<typeof useTradeLayers> {
  useHeldLines(usePositions(), useMarket().brokerSymbol);
  const grids = useChartGrids();
  // The texts depend on where the chart stands, so this hands on a function of the geometry. The
  // memo keeps that function the same until the grids change.
  const taken = useMemo(() => (geo: ChartGeometry) => runningGridTexts(grids, geo), [grids]);
  const shown = { lines: useTradeLines(), mode: useShownTradeMode(), look: useTradeLook(), taken };
  return useTradeLayers(shown, useTradeLineActions());
}
