/*
 * Opens the chart's settings dialog after closing an open menu; a given tab replaces the stored
 * one, and without one the last tab stays.
 */
import { z } from "zod";
import { stored } from "../../base/state/stored.ts";
import { closeMenu } from "../menus/open-menu.tsx";
import { screenStore } from "../screen-store.ts";
import type { SettingsTabId } from "./sections.ts";

/** The dialog's tab that was shown last. */
export const settingsTab = stored("zuv.chart.settings.tab", z.string(), "simbol");

export const settingsOpen = screenStore(false);

export function openChartSettings(tab?: SettingsTabId): void {
  closeMenu();
  if (tab) settingsTab.set(tab);
  settingsOpen.set(true);
}
