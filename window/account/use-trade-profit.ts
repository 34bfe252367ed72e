import { useEffect, useMemo, useRef } from "react";
import { useAccount, useApp } from "../base/app-context.ts";
import { useNow } from "../base/clocks.ts";
import { useTool } from "../base/data/use-tool.ts";
import { listen } from "../base/state/events.ts";
import { type ClosedProfit, type HistoryDeal, realizedProfit } from "./closed-profit.ts";
import { useServerClockOffset } from "./server-clock.ts";

const MINUTE = 60_000;
const QUARTER_HOUR = 15 * MINUTE;
/** The broker's history has a closed trade a little later than its answer. */
const AFTER_CLOSE_MS = [200, 1500, 5000];

interface TradeProfit {
  /** The closing deals of the last eight days, and what the broker has booked without a trade. */
  deals: readonly HistoryDeal[];
  profit: ClosedProfit;
}

/** The active account's closed trades and what they brought; read again after every close ("zuv:closed"). */
export function useTradeProfit(enabled = true): TradeProfit | undefined {
  const { connected } = useApp();
  const history = useTool(
    "get_trade_history",
    { days: 8, limit: 5000, include_balance_ops: true },
    MINUTE,
    connected && enabled,
  );
  const offset = useServerClockOffset();
  const minute = Math.floor(useNow(20_000) / MINUTE);

  const { refresh } = history;
  const balance = useAccount().data?.balance;
  const counted = useRef(balance);
  useEffect(() => {
    if (!enabled) return;
    let timers: ReturnType<typeof setTimeout>[] = [];
    const stop = () => timers.forEach(clearTimeout);
    const readAgain = () => {
      stop();
      timers = AFTER_CLOSE_MS.map((ms) => setTimeout(refresh, ms));
    };
    // A trade closed by a stop, an AI or the terminal itself is first noticed by the changed balance.
    if (counted.current !== undefined && balance !== undefined && counted.current !== balance) readAgain();
    counted.current = balance;
    const stopListening = listen("zuv:closed", readAgain);
    return () => {
      stopListening();
      stop();
    };
  }, [enabled, refresh, balance]);

  const deals = history.data?.deals;
  const quarters = offset === undefined ? undefined : Math.round(offset / QUARTER_HOUR);
  return useMemo(() => {
    if (!deals || quarters === undefined) return undefined;
    // The last instant of this minute: the next minute may already be tomorrow.
    const now = (minute + 1) * MINUTE - 1;
    return { deals, profit: realizedProfit(deals, now, quarters * QUARTER_HOUR) };
  }, [deals, quarters, minute]);
}

export const useClosedProfit = (enabled = true): ClosedProfit | undefined => useTradeProfit(enabled)?.profit;

/** The last day's closing deals of an account that isn't the active one: its closes may be answered after its user has left. */
export const useDealsElsewhere = (account: string | undefined, enabled: boolean): readonly HistoryDeal[] | undefined =>
  useTool("get_trade_history", { days: 1, limit: 5000, account }, 1500, enabled).data?.deals;
