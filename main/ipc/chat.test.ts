import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest";
import { Secrets } from "../../desktop/secrets.ts";
import { CH, type Channel } from "../../shared/channels.ts";
import type { AiProvider, ChatSettingsView, ChatStreamEvent } from "../../shared/chat.ts";
import { SimulatedAnthropic } from "../../sim/providers/anthropic.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { ChatEngine } from "../chat/engine.ts";
import { ChatStore } from "../chat/store.ts";
import { KeyStore } from "../providers/keys.ts";
import { ModelCatalog } from "../providers/models.ts";
import { AiProviders } from "../providers/provider.ts";
import { AI_PROVIDER_DEFAULT } from "../settings/schema.ts";
import { type ChatIpcContext, type ChatServices, registerChatIpc } from "./chat.ts";

const KEY = `sk-ant-${"k".repeat(30)}`;
let folder: string;
let model: SimulatedAnthropic;
let services: ChatServices;
let record: AiProvider;
let heard: (event: ChatStreamEvent) => void;
let ask: (channel: Channel, ...args: unknown[]) => Promise<unknown>;

beforeEach(async () => {
  folder = freshFolder();
  model = await new SimulatedAnthropic().listen();
  record = AI_PROVIDER_DEFAULT;
  const secrets = new Secrets(Buffer.alloc(32));
  const keys = new KeyStore({ file: join(folder, "anthropic-key.bin"), secrets, baseURL: model.url });
  const store = new ChatStore(join(folder, "chat.sqlite"));
  onTestFinished(() => store.close());
  const providers = new AiProviders({
    record: () => record,
    save(next) {
      record = next;
    },
    keys: new KeyStore({ file: join(folder, "provider-key.bin"), secrets }),
    bridge: () => undefined,
    changed: () => {},
    log: () => {},
  });
  const settings: ChatSettingsView = {
    model: "claude-sonnet-5-5",
    effort: "medium",
    dailyLimitUsd: 0,
    monthlyLimitUsd: 0,
    historyTurns: 0,
  };
  const chat = new ChatEngine({
    tools: { chatTools: [], call: async () => ({ ok: true }) },
    store,
    baseURL: model.url,
    apiKey: () => keys.get(),
    provider: () => providers.customProvider(),
    settings: () => settings,
    context: async () => ({ now: new Date(), zone: "UTC", mode: "DRY_RUN", accounts: [] }),
    wishes: () => [],
    arranged: {
      stop: () => [],
      heed: () => [],
      heedClaim: () => [],
      goesOn: () => [],
      waiting: () => [],
      note: () => "",
    },
    account: () => undefined,
    emit: (event) => heard(event),
    called: () => {},
    offer: () => {},
    outcomeOf: () => undefined,
    looked: () => {},
  });
  services = { chat, anthropicKey: keys, models: new ModelCatalog(model.url), providers };
  heard = () => {};
  ask = open(async (name) => services[name]);
});
afterEach(async () => {
  await model.close();
});

function open(service: ChatIpcContext["service"]): typeof ask {
  const handlers = new Map<string, (...args: unknown[]) => unknown>();
  const settings = (own?: { chatModel: string }) => ({ model: own?.chatModel }) as ChatSettingsView;
  const ipc = { handle: handlers.set.bind(handlers), on: () => {} };
  registerChatIpc(ipc, { service, settings, saveSettings: () => {} });
  return async (channel, ...args) => handlers.get(channel)!(...args);
}

test("a conversation from its beginning to its end; its costs stay", async () => {
  const { id } = (await ask(CH.chatCreate)) as { id: number };
  expect(await ask(CH.chatSend, id, "Hi")).toMatchObject({ ok: false, error: expect.stringContaining("API key") });
  expect(await ask(CH.keySave, KEY)).toMatchObject({ ok: true, data: { present: true, last4: "kkkk" } });
  model.script.push({ text: "one two three four", pace: 5, usage: { input: 500_000 } });
  const begun = new Promise<void>((resolve) => {
    heard = ({ type }) => type === "text" && resolve();
  });
  expect(await ask(CH.chatSend, id, "Count")).toEqual({ ok: true, data: true });
  await begun;
  expect(await ask(CH.chatLoad, id)).toMatchObject({
    busy: true,
    items: [{ text: "Count" }, { kind: "assistant", text: "one" }],
  });
  await ask(CH.chatDeleteAll);
  expect(await ask(CH.chatList)).toEqual([]);
  const next = (await ask(CH.chatCreate)) as { id: number };
  expect(await ask(CH.chatLoad, next.id)).toMatchObject({
    busy: false,
    costConv: 0,
    costToday: expect.closeTo(1, 3),
  });
});

test("what the window may not ask", async () => {
  services.chat.store.create();
  for (const id of [0, -1, 1.5, "1", undefined]) {
    await expect(ask(CH.chatDelete, id)).rejects.toThrow("bad conversation id");
  }
  expect(services.chat.store.list()).toHaveLength(1);
  const starting = open(() => Promise.reject(new Error("Aplikasi belum siap.")));
  expect(await starting(CH.chatSend, 0, "x".repeat(20_001))).toEqual({ ok: false, error: "Pesan terlalu panjang." });
  await expect(starting(CH.chatRename, 0, " ")).rejects.toThrow("empty title");
  await expect(starting(CH.chatSend, 0, "x".repeat(20_000))).rejects.toThrow("Aplikasi belum siap.");
  expect(await starting(CH.keySave, "x".repeat(401))).toMatchObject({ ok: false });
});

test("keys can be changed while the conversations can't be opened", async () => {
  const broken = open(async (name) => {
    if (name === "chat") throw new Error("file is not a database");
    return services[name];
  });
  await expect(broken(CH.chatList)).rejects.toThrow("file is not a database");
  expect(await broken(CH.keySave, KEY)).toMatchObject({ ok: true });
  expect(await broken(CH.providerGet)).toMatchObject({ kind: "anthropic" });
});

test("a service of the user's own changes the key, the models and the choice of model", async () => {
  model.script.push({ text: "pong" });
  const form = { preset: "other", baseURL: model.url, model: "big", key: "another-service-key" };
  expect(await ask(CH.providerSave, form)).toMatchObject({ ok: true });
  expect(await ask(CH.keyStatus)).toMatchObject({ present: true, last4: "-key" });
  expect(await ask(CH.chatModels)).toMatchObject({ models: [{ id: "big" }] });
  expect(await ask(CH.chatSettings)).toEqual({ model: "big" });
  expect(await ask(CH.providerOff, true)).toMatchObject({ kind: "anthropic", key: { present: false } });
  expect(await ask(CH.keyStatus)).toMatchObject({ present: false });
});
