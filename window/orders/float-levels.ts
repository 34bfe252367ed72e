import { FIRST_SETTINGS } from "../../shared/defaults.ts";
import type { Phrase } from "../../shared/i18n/t.ts";
import type { EditableSettings } from "../../shared/settings.ts";
import { useSetting } from "../base/state/settings.ts";

type FloatLevels = EditableSettings["floatLevels"];

/** Percent of the balance. */
export const FLOAT_LEVELS_DEFAULT: FloatLevels = FIRST_SETTINGS.floatLevels;
/** Of the levels 1 to 4. */
export const FLOAT_LEVEL_NAMES = ["kecil", "sedang", "tinggi", "sangat tinggi"] as const satisfies Phrase[];

/** How large a floating result is against the balance: 0 for none, else 1 to 4. */
export function floatLevelOf(profit: number, balance: number, levels: FloatLevels): number {
  if (!(balance > 0) || !profit) return 0;
  const percent = (Math.abs(profit) / balance) * 100;
  return 1 + levels.filter((level) => percent >= level).length;
}

export const useFloatLevels = (): FloatLevels => useSetting("floatLevels", FLOAT_LEVELS_DEFAULT);
