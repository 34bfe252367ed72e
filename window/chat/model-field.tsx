/*
 * Shows a labelled select for the stored assistant model, locked while the shown conversation is
 * being answered.
 */
import { t } from "../../shared/i18n/t.ts";
import { chatSettings, saveChatSettings } from "../settings/ai/chat-settings.ts";
import { AssistantModelSelect, useAssistantModels } from "../settings/ai/model-select.tsx";
import type { ChatSession } from "./session.ts";

/** The model of the next question. */
export function ChatModelField({ chat, id = "chat-model" }: { chat: ChatSession; id?: string }) {
  const model = chatSettings.usePart((settings) => settings?.model);
  const busy = chat.state.usePart((state) => state.busy);
  const { list } = useAssistantModels();
  // No model is known until the settings have been read, so nothing is drawn till then.
  if (model === undefined) return null;
  // Whatever the save answers replaces the error shown before, in the same field that failed
  // questions use.
  const change = async (model: string) => chat.state.patch({ error: await saveChatSettings({ model }) });
  return (
    <>
      <label className="unseen" htmlFor={id}>
        {t("Model asisten")}
      </label>
      <AssistantModelSelect
        id={id}
        value={model}
        list={list}
        disabled={busy}
        onChange={(model) => void change(model)}
      />
    </>
  );
}
