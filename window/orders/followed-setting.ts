import { useEffect, useState } from "react";
import type { SettingsView } from "../../shared/settings.ts";
import { windowApi } from "../api.ts";

/** A setting, read when the view appears, and then as each event of this name brings it in its detail. */
export function useFollowedSetting<Name extends keyof SettingsView>(
  name: Name,
  first: SettingsView[Name],
  event: string,
): SettingsView[Name] {
  const [value, setValue] = useState(first);
  useEffect(() => {
    // What an event brings is newer than an answer that is still on its way.
    let readCounts = true;
    const follow = (change: Event) => {
      readCounts = false;
      setValue((change as CustomEvent<SettingsView[Name]>).detail);
    };
    addEventListener(event, follow);
    void windowApi.getSettings().then((settings) => readCounts && setValue(settings[name]));
    return () => {
      readCounts = false;
      removeEventListener(event, follow);
    };
  }, [name, event]);
  return value;
}
