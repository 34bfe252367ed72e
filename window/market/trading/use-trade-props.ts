/*
 * Supplies the plot with the lines of the symbol's trades, the levels planned by the team, and the
 * handlers for moving, closing and opening menus on them. Trades from the context pass through
 * `tradeLines`, and `useLines` puts the team's levels behind them. A drag opens a slip and is kept
 * in `heldLine` until that slip closes. A close is sent at once only with instant closing on; else
 * the ticket goes to `closeTicket`.
 */
import { useMemo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useAccount, useApp } from "../../base/app-context.ts";
import type { ChartLine } from "../../base/chart/chart-line.ts";
import { isAccountNew, useAccountKey } from "../../base/state/account-key.ts";
import { closeWithReceipt } from "../../closing/close-one.ts";
import { useSlip } from "../../slip/open-slip.ts";
import { useInstantClose } from "../../slip/quick-settings.ts";
import { teamPlanLines } from "../../team/plan-lines.ts";
import { selectedCase } from "../../team/selection.ts";
import { useTeamBoard } from "../../team/use-team-board.ts";
import { useMarket, useMarketCandles, useOrders, usePositions } from "../context.tsx";
import { copyPriceItem } from "../menus/copy-price.ts";
import { showMenu } from "../menus/open-menu.tsx";
import type { PlotProps } from "../plot/plot-props.ts";
import { screenStore } from "../screen-store.ts";
import { shownSettings } from "../settings/draft.ts";
import { closeTicket, useTradeActions } from "./actions.ts";
import { moveRequest, tradeLineMenu, tradeOfLine } from "./line-actions.ts";
import { type HeldLine, tradeLines } from "./trade-lines.ts";

/**
 * The dragged line with its new price. It is part of what `useTradeLines` depends on, so setting
 * or emptying it builds the lines again.
 */
const heldLine = screenStore<HeldLine | undefined>(undefined);

/** Accounts and tickets of the positions whose close is out. */
const closing = new Set<string>();

function useTradeLines(): ChartLine[] {
  const { brokerSymbol: chosen, limits, facts: info, digits } = useMarket();
  // While the candles are still another symbol's, its prices are no place for these lines.
  const brokerSymbol = useMarketCandles().candleSymbol === chosen ? chosen : undefined;
  const { currency } = useApp();
  const positions = usePositions();
  const pending = useOrders();
  const held = heldLine.use();
  const plUnit = shownSettings.usePart((settings) => settings.plUnit);
  // Has no value until the account is read, and goes to `tradeLines` like that, so the lines don't
  // wait for it.
  const balance = useAccount().data?.balance;
  return useMemo(
    () => tradeLines({ positions, pending, brokerSymbol, limits, info, digits, currency, held, plUnit, balance }),
    [positions, pending, brokerSymbol, limits, info, digits, currency, held, plUnit, balance],
  );
}

/** The trades' lines, and after them the levels that the AI team plans. */
function useLines(): ChartLine[] {
  const trades = useTradeLines();
  const board = useTeamBoard();
  const { candleSymbol } = useMarketCandles();
  return useMemo(() => [...trades, ...teamPlanLines(board, candleSymbol ?? "")], [trades, board, candleSymbol]);
}

/** The lines of the symbol's trades, and what the hand can do with them. */
export function useTradeProps(): PlotProps {
  const { digits, baseName } = useMarket();
  const { go } = useApp();
  const account = useAccountKey();
  const positions = usePositions();
  const orders = useOrders();
  const instantClose = useInstantClose();
  const openSlip = useSlip();
  const { editLevels, cancelOrder } = useTradeActions();

  function moveChartLine(line: ChartLine, price: number): void {
    // Without a request nothing has changed yet: no slip opens and no line is held.
    const request = moveRequest(line, price, account);
    if (!request) return;
    // In this order: a slip that makes way for this one lets go of its own line first.
    openSlip({ ...request, digits, onClose: () => heldLine.set(undefined) });
    heldLine.set({ line, price });
  }

  async function closePositionFromChart(ticket: number): Promise<void> {
    const position = positions?.find((one) => one.ticket === ticket);
    // Any one of these leads to `closeTicket`, which sends nothing from here: instant closing is
    // off, the account is new, or the position or the account isn't known. What follows can rely
    // on both having values.
    if (!instantClose || isAccountNew() || !position || !account) return closeTicket.set(ticket);
    // Joins account and ticket, so that equal tickets of two accounts don't block each other:
    // account `demo` and ticket 512 give `demo 512`.
    const key = `${account} ${ticket}`;
    // A second press while the first close is out ends here. Nothing is awaited between this check
    // and the `add`, so two quick presses can't both get past it.
    if (closing.has(key)) return;
    closing.add(key);
    await closeWithReceipt(position, ({ symbol }) => ({ name: baseName(symbol), digits }), account);
    closing.delete(key);
  }

  const closePosition = (ticket: number) => void closePositionFromChart(ticket);
  const host = { positions, orders, instantClose, editLevels, closePosition, cancelOrder };
  return {
    lines: useLines(),
    onTeamLine(caseId) {
      // Chosen before `go`, so that the view it opens already finds the case.
      selectedCase.set(caseId);
      go("tim");
    },
    closeTitle: instantClose ? t("Tutup langsung (tanpa slip)") : t("Tutup posisi (lewat slip konfirmasi)"),
    onLineMove: moveChartLine,
    onLineMenu: (line, at) => showMenu(at, tradeLineMenu(line, { ...host, copy: copyPriceItem(line.price, digits) })),
    onLineClose(line) {
      const trade = tradeOfLine(line);
      // Only a trade of kind `p` is closed from here; for others, or a line without a trade, the
      // press does nothing.
      if (trade?.kind === "p") closePosition(trade.ticket);
    },
  };
}
