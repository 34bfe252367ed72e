import { AlertsScreen } from "../alerts/screen.tsx";
import { chosenSymbol } from "../market/state.ts";

/** The alerts, whose forms begin with the active chart's symbol. */
export const Alerts = () => <AlertsScreen chartSymbol={chosenSymbol.use()} />;
