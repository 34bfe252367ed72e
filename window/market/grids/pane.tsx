/*
 * Lists the account's running grids, of whichever symbol, with a way to start a new one on the
 * chart.
 */
import { useApp } from "../../base/app-context.ts";
import { GridGroups } from "../../grids/grid-groups.tsx";
import { usePriceDigits } from "../../orders/use-price-digits.ts";
import { useMarket, useOrders, usePositions } from "../context.tsx";
import { useNewGrid } from "./button.tsx";
import { useGrids } from "./use-grids.ts";

export function GridPane() {
  const { brokerSymbol, baseName, digits, facts, limits, refreshPositions, refreshOrders } = useMarket();
  const { currency } = useApp();
  const grids = useGrids();
  // The chart's own symbol has its digits from the market; another's come from this map, or are 2
  // if it isn't in there.
  const others = usePriceDigits(usePositions(), useOrders());
  const begin = useNewGrid();
  return (
    <GridGroups
      grids={grids}
      digitsOf={(symbol) => (symbol === brokerSymbol ? digits : (others.get(symbol) ?? 2))}
      nameOf={baseName}
      currency={currency}
      can={limits !== undefined}
      onChanged={() => {
        // A grid is grouped from both lists, so a change to it can show in either.
        refreshPositions();
        refreshOrders();
      }}
      onNew={facts && begin}
    />
  );
}
