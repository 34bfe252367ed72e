import { terminalOpen } from "../frame/open-terminal.ts";
import { store } from "../state/store.ts";

/** The request that waits until the panel has a session; a newer one replaces it. */
export const pendingAsk = store<string | undefined>(undefined);

/** Opens the market screen's terminal, and hands its AI a request. */
export function requestTerminalAsk(request: string): void {
  pendingAsk.set(request);
  terminalOpen.set(true);
}
