import { useMemo } from "react";
import { useAccountKey } from "../base/state/account-key.ts";
import { settings } from "../base/state/settings.ts";
import { type QuickMode, quickModeOf } from "../slip/quick-settings.ts";

interface QuickOrderMode {
  mode: QuickMode;
  /** Clicks that may wait in the queue. */
  limit: number;
  /** Seconds after which a waiting click is dropped. */
  ageSec: number;
  /** The person has chosen a mode at least once. */
  seen: boolean;
  /** The active account's settings have been read; until then every click opens the slip. */
  ready: boolean;
}

const UNREAD: QuickOrderMode = { mode: "slip", limit: 10, ageSec: 5, seen: true, ready: false };

/** What a click on Sell or Buy does. */
export function useQuickOrderMode(): QuickOrderMode {
  const view = settings.use();
  const account = useAccountKey();
  return useMemo(() => {
    if (!view || (account !== undefined && account !== view.quickAccount)) return UNREAD;
    return {
      mode: quickModeOf(view),
      limit: view.beastLimit,
      ageSec: view.beastAgeSec,
      seen: view.beastSeen,
      ready: true,
    };
  }, [view, account]);
}
