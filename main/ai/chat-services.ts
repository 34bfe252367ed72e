/*
 * Builds the services that AIs work with, from stored keys up to the chat engine; each function
 * takes the shell and gives back one service, started where it needs that. They find one another
 * in `shell.services`. The bridge and the providers refer to each other through functions that run
 * later, so neither has to exist while the other is built. The chat reads its services once, at
 * its own start, so those must be there by then. What happens in a chat flows back through a
 * single function, which also reports finished tool calls.
 */
import { join } from "node:path";
import type { ChatStreamEvent } from "../../shared/chat.ts";
import { chatSettingsView, saveChatSettings } from "../chat-settings.ts";
import type { ChatIpcContext } from "../ipc/chat.ts";
import { saveAiProvider } from "../settings.ts";
import { neededSettings, settingsOf } from "../settings-apply.ts";
import type { Shell } from "../shell.ts";
import { chatContext } from "./chat-context.ts";
import { ChatEngine } from "./chat-engine.ts";
import { ChatStore } from "./chat-store.ts";
import { KeyStore } from "./keys.ts";
import { ModelCatalog } from "./models.ts";
import { OpenAiBridge } from "./openai-bridge.ts";
import { AiProviders } from "./provider.ts";

/** The chat and the services behind all AIs, joined to the program. Each finds those before it started. */
export const CHAT_SERVICES = {
  anthropicKey: startAnthropicKey,
  models: startModels,
  aiBridge: startAiBridge,
  providers: startProviders,
  chat: startChat,
};

function startAnthropicKey({ app, services, switches }: Shell): KeyStore {
  const file = join(app.userData, "anthropic-key.bin");
  return new KeyStore({ file, secrets: services.secrets!, baseURL: switches.anthropicApi });
}

function startModels({ switches }: Shell): ModelCatalog {
  return new ModelCatalog(switches.anthropicApi);
}

async function startAiBridge({ services, quit, log }: Shell): Promise<OpenAiBridge> {
  // The providers start after the bridge, so they are looked up at each use; until then this gives
  // undefined.
  const bridge = new OpenAiBridge(() => services.providers?.upstream(), log);
  await bridge.start();
  // Reached only once the bridge has started: a failed start throws before this and registers
  // nothing to stop.
  quit.atEnd("ai bridge", () => bridge.stop());
  return bridge;
}

function startProviders(shell: Shell): AiProviders {
  const { app, services, log } = shell;
  return new AiProviders({
    record: () => settingsOf(shell).aiProvider,
    save(record) {
      // The result has to be put back into the shell, or later readers would still work with the
      // settings from before the save.
      shell.settings = saveAiProvider(shell.settingsFile, neededSettings(shell), record);
    },
    keys: new KeyStore({ file: join(app.userData, "provider-key.bin"), secrets: services.secrets! }),
    bridge: () => services.aiBridge,
    changed: () => services.models?.clear(),
    log,
  });
}

function startChat(shell: Shell): ChatEngine {
  const { runtime, tools, anthropicKey, providers } = shell.services;
  const store = new ChatStore(join(shell.app.userData, "data", "chat.sqlite"));
  const provider = () => providers!.customProvider();
  const chat = new ChatEngine({
    tools: tools!,
    store,
    baseURL: shell.switches.anthropicApi,
    // Asked anew at each use, so a changed provider or key needs no new engine. A custom
    // provider's key goes first; without a provider, or with one that has no key, the Anthropic
    // key is used.
    apiKey: () => provider()?.key ?? anthropicKey!.get(),
    provider,
    settings: () => chatSettingsView(shell, provider()),
    context: () => chatContext(runtime!),
    emit: (event) => heard(shell, event),
  });
  shell.quit.atEnd("chat", () => {
    // Chats are stopped before the store closes, so that stopping them can still use it.
    chat.stopAll();
    store.close();
  });
  return chat;
}

function heard({ switches, ai, push, log }: Shell, event: ChatStreamEvent): void {
  if (switches.smoke && event.type !== "text") log("chat:", JSON.stringify(event));
  // One call may send several events. With "running" and then "ok", only the second is reported,
  // so the call counts once.
  if (event.type === "tool" && event.status !== "running") {
    const { name: tool, input: args, status, error = "" } = event;
    // Any final status but "ok" counts as failed. `text` carries the error alone, so a call
    // without one reports an empty text.
    ai.called({ source: "chat", tool, args, ok: status === "ok", text: error });
  }
  push("onChat", event);
}

export const chatIpcContext = (shell: Shell): ChatIpcContext => ({
  service: (name) => shell.service(name),
  settings: (own) => chatSettingsView(shell, own),
  saveSettings: (patch, own) => saveChatSettings(shell, patch, own),
  slowLoad: shell.switches.chatSlowLoad,
});
