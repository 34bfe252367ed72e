/*
 * Builds the chat engine from the program's services and passes what it emits on to the window.
 * The engine gets its key, settings, context and account as functions, so they are read when it
 * asks and not once at the start. Its events come back through emit, which pushes them and keeps
 * track of running tool calls. The IPC context at the end reuses the same settings functions for
 * the page's requests.
 */
import { join } from "node:path";
import type { ChatStreamEvent } from "../../shared/chat.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import { failed } from "../../shared/result.ts";
import { callReport } from "../ipc/call-report.ts";
import type { ChatIpcContext } from "../ipc/chat.ts";
import type { Program } from "../program.ts";
import type { Shell } from "../shell.ts";
import { Arranged } from "./arranged.ts";
import { accountInView, chatContext } from "./context.ts";
import { ChatEngine } from "./engine.ts";
import { chatSettingsView, saveChatSettings } from "./settings.ts";
import { ChatStore } from "./store.ts";

/** The chat, joined to the program. */
export function startChat(shell: Program): ChatEngine {
  const { runtime, tools, anthropicKey, providers } = shell.services;
  const { offers } = shell;
  const store = new ChatStore(join(shell.app.userData, "data", "chat.sqlite"));
  const provider = () => providers!.customProvider();
  /** The calls that have no answer yet, such as a click whose order is on its way. */
  const calls = new Set<string>();
  const chat: ChatEngine = new ChatEngine({
    tools: tools!,
    store,
    baseURL: shell.switches.anthropicApi,
    // A custom provider's key goes before the one in anthropicKey, which is read only where the
    // first is null or undefined.
    apiKey: () => provider()?.key ?? anthropicKey!.get(),
    provider,
    settings: () => chatSettingsView(shell, provider()),
    context: () => chatContext(runtime!),
    wishes: () => runtime!.context.wishes(),
    arranged: new Arranged(runtime!),
    account: () => accountInView(runtime!),
    looked: () => shell.ai.looked({ source: "chat" }),
    called: (tool, args, answer) => shell.ai.called(callReport("chat", tool, args, answer)),
    emit(event) {
      heard(shell, event);
      // Any status other than running ends a call. With a and b running, the end of a leaves b in
      // the set, so "ended" waits for b too.
      if (event.type === "tool" && event.status === "running") calls.add(event.id);
      else if (event.type === "tool") calls.delete(event.id);
      // A tool may outlast its stopped answer: until then nobody knows whether that ended without an order.
      if (!chat.answers && calls.size === 0) shell.ai.ended("chat");
    },
    offer: (offer) => offers.show(offer),
    outcomeOf(token, byClick) {
      const waits = byClick ? runtime!.canConfirm(token) : offers.waitsFor(token);
      // A known outcome wins. Without one, undefined means the token still waits, while
      // preview_over means that nothing waits for it any more.
      return runtime!.outcomeOf(token) ?? (waits ? undefined : failed(refuse("preview_over")));
    },
  });
  // The engine works on the store, so it stops before the store is closed.
  shell.quit.atEnd("chat", () => {
    chat.quit();
    store.close();
  });
  return chat;
}

function heard({ switches, push, log }: Program, event: ChatStreamEvent): void {
  if (switches.smoke && event.type !== "text") log("chat:", JSON.stringify(event));
  push("onChat", event);
}

export const chatIpcContext = (shell: Shell): ChatIpcContext => ({
  service: (name) => shell.service(name),
  settings: (own) => chatSettingsView(shell, own),
  saveSettings: (patch, own) => saveChatSettings(shell, patch, own),
  slowLoad: shell.switches.chatSlowLoad,
});
