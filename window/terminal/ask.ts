import { store } from "../base/state/store.ts";
import { openTerminal } from "../panels/open-terminal.ts";

/** The request that waits until the panel has a session; a newer one replaces it. */
export const pendingAsk = store<string | undefined>(undefined);

/** Opens the market screen's terminal, and hands its AI a request. */
export function requestTerminalAsk(request: string): void {
  pendingAsk.set(request);
  void openTerminal().then((open) => open || pendingAsk.set(undefined));
}
