import { useEffect } from "react";
import { useAccountKey } from "../../base/state/account-key.ts";
import { useWindowEvent } from "../../base/state/events.ts";
import { followReturnedLine } from "../store.ts";

/** Watches the alerts while the active account's expert is connected; shows nothing. */
export function AlertMonitor({ connected }: { connected: boolean }): null {
  const account = useAccountKey();
  useWindowEvent("zuv:drawing-returned", followReturnedLine);
  useEffect(() => {
    if (!connected) return;
    let wanted = true;
    let stop: (() => void) | undefined;
    // It brings every study along: the window opens without it.
    void import("./watcher.ts").then(({ watchAlerts }) => {
      if (wanted) stop = watchAlerts(account);
    });
    return () => {
      wanted = false;
      stop?.();
    };
  }, [connected, account]);
  return null;
}
