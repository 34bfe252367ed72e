import type { ChatSettingsView } from "../../../shared/chat.ts";
import { failed } from "../../../shared/result.ts";
import { windowApi } from "../../base/api.ts";
import { store } from "../../base/state/store.ts";

/** The one copy that the chat panel and the settings both show; none until it was read. */
export const chatSettings = store<ChatSettingsView | undefined>(undefined);

export const readChatSettings = async (): Promise<void> => chatSettings.set(await windowApi.chatSettings());

/** Shows the change at once and takes it back when it is refused. Answers why it was, if it was. */
export async function saveChatSettings(patch: Partial<ChatSettingsView>): Promise<string | undefined> {
  const before = chatSettings.get();
  const hoped = before && { ...before, ...patch };
  chatSettings.set(hoped);
  const answer = await windowApi.saveChatSettings(patch).catch(failed);
  if (answer.ok) {
    chatSettings.set(answer.data);
    return undefined;
  }
  if (chatSettings.get() === hoped) chatSettings.set(before);
  return answer.error;
}
