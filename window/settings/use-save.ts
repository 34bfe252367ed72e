import { useState } from "react";
import type { EditableSettings, SettingsView } from "../../shared/settings.ts";
import { saveSettings, settings } from "../base/state/settings.ts";

type Patch = Partial<EditableSettings>;

/** Answers whether it was saved. A change inside a record is given as a function of the settings as they then stand. */
type Save = (change: Patch | ((now: SettingsView) => Patch)) => Promise<boolean>;

/** Saves run one after the other. A record is saved as a whole, so two changes at once would undo each other. */
let underWay: Promise<unknown> = Promise.resolve();

/** Saving for a section that tells by itself why a save failed. */
export function useSave(): { save: Save; error: string | undefined } {
  const [error, setError] = useState<string>();
  const save: Save = (change) => {
    setError(undefined);
    const saved = underWay.then(async () => {
      const now = settings.get();
      const patch = typeof change === "function" ? now && change(now) : change;
      if (!patch) return false;
      const answer = await saveSettings(patch);
      if (!answer.ok) setError(answer.error);
      return answer.ok;
    });
    underWay = saved;
    return saved;
  };
  return { save, error };
}
