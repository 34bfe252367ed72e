import { replaceEqualDeep } from "@tanstack/react-query";
import { failed, type IpcResult } from "../../../shared/result.ts";
import type { EditableSettings, SettingsView } from "../../../shared/settings.ts";
import { windowApi } from "../api.ts";
import { actorNow } from "../data/actor.ts";
import { readable, store } from "./store.ts";

const copy = store<SettingsView | undefined>(undefined);
let taken = 0;
let reading = false;
let following = false;

function take(view: SettingsView): void {
  taken += 1;
  copy.update((before) => replaceEqualDeep(before, view));
}

/** Asks the main process anew: for a screen that has to tell why there are no settings. */
export async function readSettings(): Promise<IpcResult<SettingsView>> {
  const before = taken;
  try {
    const view = await windowApi.getSettings();
    // What was saved meanwhile is newer.
    if (taken === before) take(view);
    return { ok: true, data: copy.get() };
  } catch (error) {
    return failed(error);
  }
}

/** The window's one copy of the settings; none until the main process has answered whoever followed them first. */
export const settings = readable(copy.get, (listener) => {
  // An AI client may change settings too.
  if (!following) windowApi.onSettings(take);
  following = true;
  if (!copy.get() && !reading) {
    reading = true;
    void readSettings().then(() => {
      reading = false;
    });
  }
  return copy.subscribe(listener);
});

/** One setting, and `unread` until it is known; draws again only when this one changes. */
export const useSetting = <Name extends keyof SettingsView>(name: Name, unread: SettingsView[Name]) =>
  settings.usePart((view) => (view ? view[name] : unread));

/** The only way to change settings: what was saved reaches every screen at once. */
export async function saveSettings(patch: Partial<EditableSettings>): Promise<IpcResult<SettingsView>> {
  const answer = await windowApi.saveSettings(patch, actorNow()).catch(failed);
  if (answer.ok && answer.data) take(answer.data);
  return answer;
}
