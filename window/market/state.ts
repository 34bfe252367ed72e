import { z } from "zod";
import { type Phrase, tText } from "../../shared/i18n/t.ts";
import { parseTimeframe } from "../base/chart/timeframes.ts";
import type { GotoRequest } from "../base/chart/view/goto.ts";
import { stored } from "../base/state/stored.ts";
import { screenStore } from "./screen-store.ts";

/** Without the broker's suffix. */
export const chosenSymbol = stored("zuv.symbol", z.string().min(1), "XAUUSD");

export const chosenTimeframe = stored(
  "zuv.tf",
  z
    .string()
    .transform((text) => parseTimeframe(text)?.id)
    .pipe(z.string()),
  "H1",
);

export const setSymbol = (symbol: string): void => void chosenSymbol.set(symbol);

/** A text that is no timeframe changes nothing. */
export function setTimeframe(text: string): void {
  const plan = parseTimeframe(text);
  if (plan) chosenTimeframe.set(plan.id);
}

const tabId = z.enum(["posisi", "analisis", "berita", "data", "watchlist", "gambar", "alert", "grid"]);
export type PanelTabId = z.infer<typeof tabId>;

const PANEL_TAB_NAMES: Record<PanelTabId, Phrase | "Data" | "Grid" | "Alert" | "Watchlist"> = {
  posisi: "Posisi",
  analisis: "Analisis",
  berita: "Berita",
  data: "Data",
  watchlist: "Watchlist",
  gambar: "Gambar",
  alert: "Alert",
  grid: "Grid",
};

export const panelTabName = (id: PanelTabId): string => tText(PANEL_TAB_NAMES[id]);
export const isPanelTab = (id: string): id is PanelTabId => Object.hasOwn(PANEL_TAB_NAMES, id);

export const panelTab = stored("zuv.mk.tab", tabId, "analisis");
export const panelOpen = stored("zuv.mk.panel", z.boolean(), false);

export function showPanelTab(id: PanelTabId): void {
  panelTab.set(id);
  panelOpen.set(true);
}

/** The chart is shown alone, without the frame and the panels. */
export const chartOnly = screenStore(false);

/** The side for which entry zones are looked for. */
export const zoneSide = screenStore<"BUY" | "SELL">("BUY");

/** While true, positions aren't read again: many are being closed, and the closing reads them itself. */
export const positionsHeld = screenStore(false);

export const gotoRequest = screenStore<GotoRequest | null>(null);

const GOTO_LASTS_MS = 8000;
let lastGotoKey = 0;
let forget: ReturnType<typeof setTimeout> | undefined;

/** Moves the active chart; the same request again moves it again. */
export function goTo(request: Omit<GotoRequest, "key">): void {
  lastGotoKey = Math.max(Date.now(), lastGotoKey + 1);
  gotoRequest.set({ ...request, key: lastGotoKey });
  // The request is soon forgotten, or a chart that takes over after a change of layout would follow it again.
  clearTimeout(forget);
  forget = setTimeout(gotoRequest.set, GOTO_LASTS_MS, null);
}

/** Where the chart's vertical cursor line is held, in unix seconds. It goes with the symbol. */
export const lockedTime = screenStore<number | null>(null);
chosenSymbol.subscribe(() => lockedTime.set(null));
