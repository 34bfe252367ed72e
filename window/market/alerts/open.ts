import type { PriceAlert } from "../../alerts/records.ts";
import { closeMenu } from "../menus/open-menu.tsx";
import { screenStore } from "../screen-store.ts";
import { chosenSymbol } from "../state.ts";

export interface AlertRequest {
  /** The chart's, as it was chosen. */
  symbol: string;
  price?: number;
  edit?: PriceAlert;
}

/** The dialog that is asked for. It opens as soon as the symbol has loaded. */
export const alertRequest = screenStore<AlertRequest | null>(null);

// If another symbol is chosen, drop the request: the dialog would open when the user comes back to the first one.
chosenSymbol.subscribe(() => {
  if (alertRequest.get()?.symbol !== chosenSymbol.get()) alertRequest.set(null);
});

/** The dialog for a new alert at `price`, else at the bid; or for a change of `edit`. */
export function openAlertDraft(price?: number, edit?: PriceAlert): void {
  closeMenu();
  alertRequest.set({ symbol: chosenSymbol.get(), price, edit });
}

/** For a symbol that the chart has just been told to show. */
export const requestAlertOn = (symbol: string): void => alertRequest.set({ symbol });
