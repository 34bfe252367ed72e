import { useCallback, useDeferredValue } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useAccount, useApp } from "../../base/app-context.ts";
import { holdPresses } from "../../base/state/held-presses.ts";
import { AI_ALLOW } from "../../base/widgets/ai-marks.ts";
import { useLiveQuote } from "../../candles/quote-store.ts";
import { canManage, type ListedOrder, type ListedPosition } from "../../closing/position-rules.ts";
import { PositionsPanel } from "../../orders/panel/positions-panel.tsx";
import { type DockSide, marketSideOf, toolboxBoxStore } from "../../panels/panel-box.ts";
import { Toolbox } from "../../panels/toolbox.tsx";
import { asksAboutSymbol, meetSymbolOfOthers, openSymbol } from "../charts/multi-chart.ts";
import { useMarket, useOrders, usePositions } from "../context.tsx";
import { useGridCount } from "../grids/use-grids.ts";
import { chartOnly, positionsHeld, showPanelTab } from "../state.ts";
import { useTradeActions } from "../trading/actions.ts";
import "./positions.css";

const CHART_NEWS = { isUnmet: asksAboutSymbol, meet: meetSymbolOfOthers };

function MarketPositions({ table }: { table?: boolean }) {
  const { symbol, brokerSymbol, baseName, digits, limits, refreshPositions } = useMarket();
  const { active } = useApp();
  const { data: figures } = useAccount();
  // Hundreds of rows change with one price: they are drawn between the chart's frames, not in place of them.
  const [positions, orders] = [useDeferredValue(usePositions()), useOrders()];
  const { editLevels, cancelOrder } = useTradeActions();
  const can = useCallback((entry: ListedPosition | ListedOrder) => canManage(entry, limits), [limits]);
  // Only an order shows the live price: without one, no tick draws the list.
  const live = useLiveQuote(orders?.some((order) => order.symbol === brokerSymbol) ? symbol : "");
  // Whoever looks at a position hasn't yet chosen what Sell and Buy trade.
  const openOnChart = (name: string) => {
    holdPresses("chart");
    openSymbol(baseName(name));
  };
  // A list that wasn't read yet must not say that there are none.
  if (!active || !positions || !orders) return null;
  return (
    <PositionsPanel
      // A close that hangs on one account keeps none of another waiting.
      key={active.key}
      {...{ table, digits, can }}
      account={active.key}
      chartSymbol={brokerSymbol ?? ""}
      chartNews={CHART_NEWS}
      nameOf={baseName}
      all={positions}
      allOrders={orders}
      quote={live ?? undefined}
      balance={figures?.balance}
      equity={figures?.equity}
      onChanged={refreshPositions}
      onHold={positionsHeld.set}
      onCancelOrder={cancelOrder}
      onOpenSymbol={openOnChart}
      onEditLevels={editLevels}
    />
  );
}

/** Of every symbol: on another one's chart, none would read as if nothing were open. */
export const usePositionCount = (): number => usePositions()?.length ?? 0;

export function PositionsPane() {
  const n = useGridCount();
  return (
    <>
      {n > 0 && (
        <p className="mk-hint mk-grids-note" {...AI_ALLOW}>
          {n === 1 ? t("1 grid berjalan.") : t("{n} grid berjalan.", { n })}{" "}
          {t("Order-ordernya juga ada di daftar di bawah.")}{" "}
          <button type="button" className="link" onClick={() => showPanelTab("grid")}>
            {t("Buka panel Grid")}
          </button>
        </p>
      )}
      <MarketPositions />
    </>
  );
}

/** One of the toolbox's places: it shows in the one where it is docked. */
export function ToolboxPlace({ side }: { side: DockSide }) {
  const here = toolboxBoxStore.usePart((box) => box.shown && side === marketSideOf(box));
  if (chartOnly.use() || !here) return null;
  return (
    <Toolbox>
      <MarketPositions table />
    </Toolbox>
  );
}
