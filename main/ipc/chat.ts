import { CH } from "../../shared/channels.ts";
import type { ChatSettingsView } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ChatEngine } from "../ai/chat-engine.ts";
import type { ChatStore, Conversation } from "../ai/chat-store.ts";
import { toItems } from "../ai/chat-transcript.ts";
import type { KeyStore } from "../ai/keys.ts";
import type { ModelCatalog } from "../ai/models.ts";
import { type AiProviders, type ProviderInUse, providerModels } from "../ai/provider.ts";
import { attempt, failed, type IpcFrame } from "./frame.ts";

const MAX_MESSAGE = 20_000;
const MAX_KEY = 400;

export interface ChatServices {
  engine: ChatEngine;
  store: ChatStore;
  /** The user's key for Anthropic. */
  keys: KeyStore;
  models: ModelCatalog;
  providers: AiProviders;
}

export interface ChatIpcContext {
  /** Waits for them while the program starts; rejects with what keeps them away. */
  services: () => Promise<ChatServices>;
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

export function registerChatIpc(frame: IpcFrame, context: ChatIpcContext): void {
  const { services, settings, saveSettings, slowLoad } = context;
  const own = async () => (await services()).providers.customProvider();

  frame.handle(CH.chatList, async () => (await services()).store.list().map(summary));
  frame.handle(CH.chatCreate, async () => summary((await services()).store.create()));
  frame.handle(CH.chatRename, async (id, title) => {
    const name = typeof title === "string" ? title.trim() : "";
    if (!name) throw new Error("empty title");
    (await services()).store.rename(conversationId(id), name);
  });
  frame.handle(CH.chatDelete, async (id) => {
    const { engine, store } = await services();
    const conv = conversationId(id);
    engine.stop(conv);
    store.remove(conv);
  });
  frame.handle(CH.chatDeleteAll, async () => {
    const { engine, store } = await services();
    engine.stopAll();
    store.removeAll();
  });
  frame.handle(CH.chatLoad, async (id) => {
    const { engine, store, providers } = await services();
    const conv = conversationId(id);
    if (slowLoad?.conv === conv) await new Promise((loaded) => setTimeout(loaded, slowLoad.ms));
    return {
      items: toItems(store.messages(conv)),
      costConv: store.costOf(conv),
      costToday: store.costToday(),
      busy: engine.busy(conv),
      warning: engine.warning(settings(providers.customProvider())),
    };
  });
  frame.handle(CH.chatSend, async (id, text) => {
    if (typeof text !== "string" || text.length > MAX_MESSAGE) return failed(t("Pesan terlalu panjang."));
    const { engine } = await services();
    const refusal = engine.send(conversationId(id), text);
    return refusal === undefined ? { ok: true, data: true } : failed(refusal);
  });
  frame.handle(CH.chatStop, async (id) => (await services()).engine.stop(conversationId(id)));

  // The choices can be seen even when the chat can't start.
  frame.handle(CH.chatSettings, async () => settings(await own().catch(() => undefined)));
  frame.handle(CH.chatSettingsSave, (patch) =>
    attempt(async () => {
      saveSettings(patch as Partial<ChatSettingsView>, await own());
      return settings(await own());
    }),
  );
  frame.handle(CH.chatModels, async (refresh) => {
    const { keys, models, providers } = await services();
    const provider = providers.customProvider();
    return provider ? providerModels(provider) : models.list(keys.get(), refresh === true);
  });

  frame.handle(CH.keyStatus, async () => {
    const { keys, providers } = await services();
    return providers.customProvider() ? providers.providerKeyStatus() : keys.status();
  });
  frame.handle(CH.keySave, async (key) => {
    if (typeof key !== "string" || key.length > MAX_KEY) return failed(t("Format key tidak dikenali."));
    const { keys, models } = await services();
    models.clear();
    return keys.save(key);
  });
  frame.handle(CH.keyRemove, async () => {
    const { keys, models } = await services();
    models.clear();
    return keys.remove();
  });

  frame.handle(CH.providerGet, async () => (await services()).providers.aiProviderView());
  frame.handle(CH.providerSave, async (form) => {
    const { providers } = await services();
    return providers.aiProviderSave(form);
  });
  frame.handle(CH.providerOff, async (forget) => (await services()).providers.aiProviderOff(forget === true));
}
