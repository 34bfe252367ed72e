import { withoutSuffix } from "../../symbols/base-name.ts";
import { useSymbolList } from "../../symbols/use-symbols.ts";
import { WatchlistTab } from "../../watchlists/panel.tsx";
import { requestAlertOn } from "../alerts/open.ts";
import { openSecondChart, openSymbol } from "../charts/multi-chart.ts";
import { useMarket, usePositions } from "../context.tsx";

function openAlertOn(symbol: string): void {
  openSymbol(symbol);
  requestAlertOn(symbol);
}

export function WatchlistPane() {
  const market = useMarket();
  const { suffix } = useSymbolList();
  // The chart knows the suffix only from its own symbol, which may have none.
  const baseName = (name: string) => (suffix ? withoutSuffix(name, suffix) : market.baseName(name));
  const withPosition = new Set(usePositions()?.map(({ symbol }) => baseName(symbol)));
  return (
    <WatchlistTab
      current={market.symbol}
      baseName={baseName}
      withPosition={withPosition}
      onOpen={openSymbol}
      onSecond={openSecondChart}
      onAlert={openAlertOn}
    />
  );
}
