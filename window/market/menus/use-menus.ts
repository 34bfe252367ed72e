/*
 * Connects the chart's pointer events to its menus. Each hook hands out callbacks that read the
 * scope at the moment of the click, build the entries from it and show them at the pointer.
 * useScope gathers that scope from the contexts on each render, but gives out one unchanging
 * function, on which the memoized callbacks depend. Menus of the chart area, the axes and the plus
 * button drop the selected drawing; the menu of a drawing leaves the selection alone.
 */
import { useCallback, useLayoutEffect, useMemo, useRef } from "react";
import { useApp } from "../../base/app-context.ts";
import type { PagePoint } from "../../base/chart/geometry.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import type { MenuItem } from "../../base/widgets/menu.tsx";
import { quoteStore } from "../../candles/quote-store.ts";
import { useChartDigits, useChartTickSize, useMarket, useMarketCandles } from "../context.tsx";
import { useDrawingEditor } from "../drawings/context.tsx";
import type { PlotProps } from "../plot/plot-props.ts";
import { shownSettings } from "../settings/draft.ts";
import { useMarketStudies } from "../studies/context.tsx";
import { useTradeActions } from "../trading/actions.ts";
import { axisMenu } from "./axis-menu.ts";
import { chartAreaMenu, plusButtonMenu } from "./chart-menu.ts";
import { drawingMenu } from "./drawing-menu.ts";
import { showMenu } from "./open-menu.tsx";
import { plusLayer } from "./plus-button.tsx";
import type { MenuScope } from "./scope.ts";

/** Always the same function, so that the chart isn't drawn again for what only a menu reads. */
function useScope(): () => MenuScope {
  const { symbol, brokerSymbol, baseName, plan, facts } = useMarket();
  const digits = useChartDigits();
  const tickSize = useChartTickSize();
  const { candleSymbol, liveCandles } = useMarketCandles();
  const { lot, orderAtPrice } = useTradeActions();
  const { draftOrder } = useApp();
  const editor = useDrawingEditor();
  const studies = useMarketStudies();
  const read = (): MenuScope => {
    // Candles that were kept from the symbol before have prices at which nothing may be ordered.
    const live = quoteStore.get(symbol);
    // A quote counts only with the symbol's facts at hand and when it belongs to the symbol of the
    // candles. Otherwise bid and ask are undefined, and entries that need a live price can't be
    // run.
    const quote = facts && live?.symbol === candleSymbol ? live : undefined;
    const awaited = brokerSymbol !== candleSymbol;
    return {
      symbol,
      awaited,
      digits,
      tickSize,
      plan,
      bid: quote?.bid,
      ask: quote?.ask,
      lastClose: liveCandles.at(-1)?.close,
      baseName,
      editor,
      studies,
      lot,
      orderAtPrice,
      draftOrder,
    };
  };
  const newest = useRef(read);
  // Without a dependency list this runs after every committed render, before the browser paints,
  // so a click finds the values of what is on screen. Writing the ref during render could leave it
  // with values from a render that React threw away.
  useLayoutEffect(() => {
    newest.current = read;
  });
  // The empty list is right here: the function reads the ref when it is called, so it has nothing
  // that could go stale.
  return useCallback(() => newest.current(), []);
}

export function useDrawingMenu(): (id: number, at: PagePoint) => void {
  const scope = useScope();
  return useCallback((id, at) => showMenu(at, drawingMenu(scope(), id)), [scope]);
}

/**
 * The caller builds the entries as an argument, so they are made while the selection still stands,
 * and it is dropped afterwards.
 */
function openMenu({ editor }: MenuScope, at: PagePoint, items: MenuItem[]): void {
  editor.select(null);
  showMenu(at, items);
}

export function useMenuProps(): PlotProps {
  const scope = useScope();
  return useMemo<PlotProps>(
    () => ({
      onMenu: (at) => openMenu(scope(), at, chartAreaMenu(scope(), at)),
      onAxisMenu: (axis, at) => openMenu(scope(), at, axisMenu(scope().symbol, axis, at)),
    }),
    [scope],
  );
}

export function usePlusLayer(): ChartLayer {
  const scope = useScope();
  const wanted = shownSettings.usePart(({ plus }) => plus);
  // With the button switched off the layer keeps its id but has no handles, so nothing is drawn
  // for it.
  return useMemo(
    () => (wanted ? plusLayer((at) => openMenu(scope(), at, plusButtonMenu(scope(), at.price))) : { id: "plus" }),
    [scope, wanted],
  );
}
