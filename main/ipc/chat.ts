import { CH } from "../../shared/channels.ts";
import { type ChatSettingsView, MAX_CHAT_MESSAGE } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import type { Conversation } from "../chat/store.ts";
import { MAX_KEY } from "../providers/keys.ts";
import { type ProviderInUse, providerModels } from "../providers/provider.ts";
import type { Services } from "../services.ts";
import { attempt, type Ipc } from "./ipc.ts";

/** Each by itself, so that keys can be changed even when the conversations can't be opened. */
export type ChatServices = Pick<Services, "chat" | "anthropicKey" | "models" | "providers">;

export interface ChatIpcContext {
  /** Waits for it while the program starts; rejects with what keeps it away. */
  service: <Name extends keyof ChatServices>(name: Name) => Promise<ChatServices[Name]>;
  /** Each with the service in Anthropic's place, if the user has one. */
  settings: (own: ProviderInUse | undefined) => ChatSettingsView;
  saveSettings: (patch: Partial<ChatSettingsView>, own: ProviderInUse | undefined) => void;
  /** Development: one conversation that takes its time to load. */
  slowLoad?: { conv: number; ms: number };
}

function conversationId(id: unknown): number {
  if (Number.isInteger(id) && (id as number) > 0) return id as number;
  throw new Error("bad conversation id");
}

const summary = ({ id, title, updated_at }: Conversation) => ({ id, title, updated_at });

export function registerChatIpc(ipc: Ipc, context: ChatIpcContext): void {
  const { service, settings, saveSettings, slowLoad } = context;
  const own = async () => (await service("providers")).customProvider();

  ipc.handle(CH.chatList, async () => (await service("chat")).store.list().map(summary));
  ipc.handle(CH.chatCreate, async () => summary((await service("chat")).store.create()));
  ipc.handle(CH.chatRename, async (id, title) => {
    const name = typeof title === "string" ? title.trim() : "";
    if (!name) throw new Error("empty title");
    (await service("chat")).store.rename(conversationId(id), name);
  });
  ipc.handle(CH.chatDelete, async (id) => {
    const chat = await service("chat");
    const conv = conversationId(id);
    chat.stop(conv);
    chat.store.remove(conv);
  });
  ipc.handle(CH.chatDeleteAll, async () => {
    const chat = await service("chat");
    chat.stopAll();
    chat.store.removeAll();
  });
  ipc.handle(CH.chatLoad, async (id) => {
    const chat = await service("chat");
    const conv = conversationId(id);
    if (slowLoad?.conv === conv) await new Promise((loaded) => setTimeout(loaded, slowLoad.ms));
    // Before the rest is read: an answer that ended during a wait would be told as still going on.
    const warning = chat.warning(settings(await own()));
    const busy = chat.busy(conv);
    return {
      ...chat.cutShort(conv),
      items: chat.items(conv),
      costConv: chat.store.costOf(conv),
      costToday: chat.store.costToday(),
      busy,
      warning,
    };
  });
  ipc.handle(CH.chatSend, async (id, text) => {
    if (typeof text !== "string" || text.length > MAX_CHAT_MESSAGE) return failed(t("Pesan terlalu panjang."));
    const refusal = (await service("chat")).send(conversationId(id), text);
    return refusal === undefined ? { ok: true, data: true } : failed(refusal);
  });
  ipc.handle(CH.chatStop, async (id) => (await service("chat")).stop(conversationId(id)));

  // The choices can be seen even when the chat can't start.
  ipc.handle(CH.chatSettings, async () => settings(await own().catch(() => undefined)));
  ipc.handle(CH.chatSettingsSave, (patch) =>
    attempt(async () => {
      saveSettings(patch as Partial<ChatSettingsView>, await own());
      return settings(await own());
    }),
  );
  ipc.handle(CH.chatModels, async (refresh) => {
    const provider = await own();
    if (provider) return providerModels(provider);
    return (await service("models")).list((await service("anthropicKey")).get(), refresh === true);
  });

  ipc.handle(CH.keyStatus, async () => {
    const providers = await service("providers");
    return providers.customProvider() ? providers.providerKeyStatus() : (await service("anthropicKey")).status();
  });
  ipc.handle(CH.keySave, async (key) => {
    if (typeof key !== "string" || key.length > MAX_KEY) return failed(t("Format key tidak dikenali."));
    (await service("models")).clear();
    return (await service("anthropicKey")).save(key);
  });
  ipc.handle(CH.keyRemove, async () => {
    (await service("models")).clear();
    return (await service("anthropicKey")).remove();
  });

  ipc.handle(CH.providerGet, async () => (await service("providers")).aiProviderView());
  ipc.handle(CH.providerSave, (form) =>
    service("providers").then((providers) => providers.aiProviderSave(form), failed),
  );
  ipc.handle(CH.providerOff, async (forget) => (await service("providers")).aiProviderOff(forget === true));
}
