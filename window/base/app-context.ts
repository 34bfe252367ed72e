import { createContext, useContext } from "react";
import type { AccountView, AppStatus, ExecutionMode } from "../../shared/status.ts";
import type { ToolAnswer } from "./data/tools.ts";
import type { ToolQuery } from "./data/use-tool.ts";
import type { OrderDraft } from "./order-draft.ts";

export interface AppContextValue {
  /** None until the main process has answered for the first time. */
  status: AppStatus | undefined;
  /** The expert of the active account is connected. */
  connected: boolean;
  /** Its terminal has the broker, too: without one, it only tells the last prices again. */
  hasPrices: boolean;
  /** Connected accounts first. */
  accounts: AccountView[];
  active: AccountView | undefined;
  /** The screen shows all accounts together, and the active one no more than the others. */
  allShown: boolean;
  /** "to look": from a place that shows what is there. The next order at one press asks once, however late it comes. */
  setActive(key: string, why?: "to look"): void;
  /** Of the active account; empty until its summary came. */
  currency: string;
  /** None when the program can't start: nobody knows then what the experts were told last. */
  mode: ExecutionMode | undefined;
  /** Shows a screen, also with what follows its route: "pengaturan/akun". */
  go(route: string): void;
  draftOrder(draft: OrderDraft): void;
  orderDraft: OrderDraft | undefined;
  clearDraft(): void;
  chatOpen: boolean;
  toggleChat(): void;
}

export type AccountFigures = ToolAnswer<"get_account_summary">;

export const AppContext = createContext<AppContextValue | undefined>(undefined);
export const AccountSummaryContext = createContext<ToolQuery<AccountFigures> | undefined>(undefined);

export function useApp(): AppContextValue {
  const app = useContext(AppContext);
  if (!app) throw new Error("useApp outside provider");
  return app;
}

/** The active account's figures, every two seconds while it is connected. */
export function useAccount(): ToolQuery<AccountFigures> {
  const summary = useContext(AccountSummaryContext);
  if (!summary) throw new Error("useAccount outside provider");
  return summary;
}
