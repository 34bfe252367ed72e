import { AlertsScreen } from "../alerts/screen.tsx";
import { DrawnElsewhere } from "../market/alerts/drawn-elsewhere.tsx";
import { useMultiChart } from "../market/charts/multi-chart.ts";
import { chosenSymbol } from "../market/state.ts";

/** The alerts, whose forms begin with the symbol of the account's active chart. */
export function Alerts() {
  const { slots, active } = useMultiChart();
  // Until the market screen has been opened on this account, it has none, and would open with this one.
  const shown = chosenSymbol.use();
  return <AlertsScreen chartSymbol={slots[active]?.symbol ?? shown} Remark={DrawnElsewhere} />;
}
