import { useEffect, useState } from "react";
import { windowApi } from "../api.ts";
import { type QuickMode, quickModeOf } from "./quick-settings.ts";

interface QuickOrderMode {
  mode: QuickMode;
  /** Clicks that may wait in the queue. */
  limit: number;
  /** Seconds after which a waiting click is dropped. */
  ageSec: number;
  /** The person has chosen a mode at least once. */
  seen: boolean;
  /** The settings have been read; until then every click opens the slip. */
  ready: boolean;
}

const UNREAD: QuickOrderMode = { mode: "slip", limit: 10, ageSec: 5, seen: true, ready: false };

/** What a click on Sell or Buy does, read again after each change. */
export function useQuickOrderMode(): QuickOrderMode {
  const [mode, setMode] = useState(UNREAD);
  useEffect(() => {
    let latest = 0;
    const read = async () => {
      latest += 1;
      const own = latest;
      const settings = await windowApi.getSettings();
      if (own !== latest) return;
      const { beastLimit, beastAgeSec, beastSeen } = settings;
      setMode({ mode: quickModeOf(settings), limit: beastLimit, ageSec: beastAgeSec, seen: beastSeen, ready: true });
    };
    void read();
    addEventListener("zuv:quick-mode", read);
    return () => {
      latest += 1;
      removeEventListener("zuv:quick-mode", read);
    };
  }, []);
  return mode;
}
