import { useApp } from "../../base/app-context.ts";
import { GridGroups } from "../../grids/grid-groups.tsx";
import { gridDigits } from "../../grids/running-grid.ts";
import { useMarket } from "../context.tsx";
import { useNewGrid } from "./button.tsx";
import { useGrids } from "./use-grids.ts";

export function GridPane() {
  const { brokerSymbol, baseName, digits, facts, limits, refreshPositions, refreshOrders } = useMarket();
  const { currency } = useApp();
  const grids = useGrids();
  const begin = useNewGrid();
  return (
    <GridGroups
      grids={grids}
      digitsOf={(symbol) => (symbol === brokerSymbol ? digits : gridDigits(grids, symbol))}
      nameOf={baseName}
      currency={currency}
      can={limits !== undefined}
      onChanged={() => {
        refreshPositions();
        refreshOrders();
      }}
      onNew={facts && begin}
    />
  );
}
