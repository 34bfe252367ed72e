/*
 * Connects the shared watchlist to this screen: its actions open a symbol here, in a second chart,
 * or with an alert request.
 */
import { WatchlistTab } from "../../watchlists/panel.tsx";
import { requestAlertOn } from "../alerts/open.ts";
import { openSecondChart, openSymbol } from "../charts/multi-chart.ts";
import { useMarket, usePositions } from "../context.tsx";

function openAlertOn(symbol: string): void {
  openSymbol(symbol);
  requestAlertOn(symbol);
}

export function WatchlistPane() {
  const { symbol: current, baseName } = useMarket();
  // Positions carry other symbol names, so they are brought to base names first; the set drops
  // duplicates.
  const withPosition = new Set(usePositions()?.map(({ symbol }) => baseName(symbol)));
  return (
    <WatchlistTab
      {...{ current, baseName, withPosition }}
      onOpen={openSymbol}
      onSecond={openSecondChart}
      onAlert={openAlertOn}
    />
  );
}
