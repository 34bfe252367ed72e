import { createContext, useContext } from "react";
import type { EditableSettings, SettingsView } from "../../shared/settings.ts";
import type { Wanted } from "./use-category.ts";

export interface SettingsDesk {
  /** None until the main process has answered. */
  view: SettingsView | undefined;
  /** Saves these settings and answers whether that worked; a refusal is told above the sections. */
  save(patch: Partial<EditableSettings>): Promise<boolean>;
  /** How often risk limits were saved, the default ones or an account's own: the sections that tell of them follow. */
  limitSaves: number;
  limitsSaved(): void;
  /** Where the last link has led. */
  wanted: Wanted | undefined;
}

export const SettingsContext = createContext<SettingsDesk | undefined>(undefined);

/** The settings that all sections of the settings screen work on. */
export function useSettings(): SettingsDesk {
  const desk = useContext(SettingsContext);
  if (!desk) throw new Error("useSettings outside the settings screen");
  return desk;
}
