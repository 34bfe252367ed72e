/*
 * Tests AiProviders against two simulated services, one for each protocol, that listen for the
 * whole run. Before each test, begin empties their scripts, removes the stored key and builds a
 * new AiProviders on the default record. The lists of requests and the log keep growing, so tests
 * look at the last entries or compare with a count taken earlier. A test queues the answers it
 * needs, saves a form, then checks the result, what was asked and what was kept.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest";
import { Secrets } from "../../desktop/secrets.ts";
import type { AiProvider } from "../../shared/chat.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { SimulatedAnthropic } from "../../sim/providers/anthropic.ts";
import { SimulatedService } from "../../sim/providers/http-server.ts";
import { SimulatedOpenAi } from "../../sim/providers/openai.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { loadSettings, saveAiProvider } from "../settings/file.ts";
import { AI_PROVIDER_DEFAULT } from "../settings/schema.ts";
import { KeyStore } from "./keys.ts";
import { AiProviders, providerModels, providerName } from "./provider.ts";

const KEY = "a-real-provider-key";
const folder = freshFolder();
const [messages, completions] = [new SimulatedAnthropic(), new SimulatedOpenAi()];
beforeAll(() => Promise.all([messages.listen(), completions.listen()]));
afterAll(async () => {
  await Promise.all([messages.close(), completions.close()]);
});

const logged: string[] = [];
const bridge = { url: "http://127.0.0.1:5" as string | undefined, secret: "of this run" };
/**
 * While true, saving the record throws, as it would on a full disk. begin resets it.
 */
let broken = false;
let keys: KeyStore;
let providers: AiProviders;
let record: AiProvider;
beforeEach(() => begin(new Secrets(Buffer.alloc(32, 1))));

function begin(secrets: Secrets): void {
  // Emptied in place, so an answer that one test left over can't serve the next.
  messages.script.length = 0;
  completions.script.length = 0;
  broken = false;
  const { settings, file } = loadSettings(folder);
  record = AI_PROVIDER_DEFAULT;
  keys = new KeyStore({ file: join(folder, "provider-key.bin"), secrets });
  // The key file lies in a folder that all the tests share, so a key of the test before would
  // still be there.
  keys.remove();
  providers = new AiProviders({
    record: () => record,
    save(next) {
      if (broken) throw new Error("disk full");
      record = saveAiProvider(file, settings, next).aiProvider;
    },
    keys,
    bridge: () => bridge,
    changed: () => {},
    log: (...parts) => logged.push(parts.join(" ")),
  });
}

/**
 * Valid as it stands, so a test names only the fields it is about.
 */
const form = (fields: object = {}) => ({ preset: "other", baseURL: messages.url, model: "big", key: KEY, ...fields });
/**
 * One answer is used up by each model asked, so count is the number of questions expected.
 */
const answers = (count: number) => messages.script.push(...Array.from({ length: count }, () => ({ text: "pong" })));

test("a service is saved once each of its models has answered, and its key is nowhere in the clear", async () => {
  answers(2);
  const saved = await providers.aiProviderSave(
    form({ baseURL: `${messages.url}/`, fastModel: "small", priceIn: 1500, priceOut: "2", tools: "core" }),
  );
  // The slash at the end of the address is gone, and both 1500 and the text "2" come back as a
  // price of 0. last4 is the end of KEY.
  expect(saved).toMatchObject({
    ok: true,
    data: { kind: "custom", baseURL: messages.url, priceIn: 0, priceOut: 0, key: { present: true, last4: "-key" } },
  });
  expect(messages.messages.slice(-2).map(({ model }) => model)).toEqual(["big", "small"]);
  expect(messages.messages.at(-1).tools).toHaveLength(1);
  // The key goes out in both headers.
  expect(messages.asked.at(-1)?.headers).toMatchObject({ authorization: `Bearer ${KEY}`, "x-api-key": KEY });
  const host = new URL(messages.url).host;
  expect(providers.customProvider()).toMatchObject({ name: host, key: KEY, chatModel: "big", core: true });
  expect(providerModels(providers.customProvider()!).models.map(({ id }) => id)).toEqual(["big", "small"]);
  // latin1 maps each byte to one character, so a key inside a binary file would be found too.
  const files = readdirSync(folder).map((name) => readFileSync(join(folder, name), "latin1"));
  expect([...files, ...logged, JSON.stringify(saved)].join()).not.toContain(KEY);

  providers.aiProviderOff(true);
  expect(providers.customProvider()).toBeUndefined();
  // The key is gone after switching off, yet the model name stays in the record.
  expect(providers.aiProviderView()).toMatchObject({ kind: "anthropic", model: "big", key: { present: false } });
});

test("a stored key goes to no other server than its own", async () => {
  answers(2);
  await providers.aiProviderSave(form());
  // An empty key with an unchanged address uses the stored one; this takes the second queued
  // answer.
  expect(await providers.aiProviderSave(form({ model: "new", key: "" }))).toMatchObject({ ok: true });
  const asked = completions.asked.length;
  // The first host only begins like the loopback address, so comparing the start of the text would
  // wrongly take it for this computer.
  for (const baseURL of ["https://127.0.0.1.example", "https://other.example/anthropic"]) {
    expect(await providers.aiProviderSave(form({ baseURL, key: "" }))).toEqual({
      ok: false,
      error: "Isi API key penyedia ini dulu.",
    });
  }
  // Another port of this computer is another server; it is asked without the key.
  completions.script.push({ text: "pong" });
  const local = await providers.aiProviderSave(form({ baseURL: completions.url, key: "", protocol: "openai" }));
  expect(local).toMatchObject({ ok: true, data: { key: { present: false, last4: null } } });
  expect(completions.asked[asked]?.headers.authorization).toBeUndefined();
  expect(providers.upstream()).toEqual({ baseURL: completions.url, key: "" });
  // With the openai protocol a session gets the bridge's address and secret, while upstream keeps
  // the service's own address.
  expect(providers.customProvider()).toMatchObject({ baseURL: bridge.url, key: bridge.secret });
  expect(providers.providerSessionEnv()).toMatchObject({ ANTHROPIC_AUTH_TOKEN: bridge.secret, ANTHROPIC_API_KEY: "" });
});

test("where no key can be kept, a service on this computer still works", async () => {
  begin(new Secrets(undefined));
  // This form carries a key, which can't be stored here, so the save fails.
  expect(await providers.aiProviderSave(form())).toMatchObject({ ok: false });
  completions.script.push({ text: "pong" });
  const local = await providers.aiProviderSave(form({ baseURL: completions.url, key: "", protocol: "openai" }));
  expect(local).toMatchObject({ ok: true, data: { kind: "custom", key: { present: false, last4: null } } });
  // Though no key is stored, the status says present for this keyless service, unlike the key
  // field of the saved data above.
  expect(providers.providerKeyStatus()).toMatchObject({ present: true, last4: null });
  expect(providers.upstream()).toEqual({ baseURL: completions.url, key: "" });
});

test("a redirect takes no key to another server", async () => {
  // Status 307 keeps method and body, so a client that followed it would repeat the question at
  // the other server.
  const moved = await new SimulatedService((_, response) => {
    response.writeHead(307, { location: `${messages.url}/v1/messages` }).end();
  }).listen();
  const asked = messages.asked.length;
  const answer = await providers.aiProviderSave(form({ baseURL: moved.url }));
  await moved.close();
  expect(answer).toEqual({ ok: false, error: expect.stringContaining("307") });
  // The unchanged count shows that the redirect wasn't followed.
  expect(messages.asked).toHaveLength(asked);
});

// Each row spoils one field of a valid form; the second value is part of the message expected for
// it.
test.each([
  [{ baseURL: "http://example.com" }, "Alamat endpoint"],
  [{ baseURL: "https://example.com/?a=b" }, "Alamat endpoint"],
  [{ baseURL: `https://example.com/${"a".repeat(300)}` }, "Alamat endpoint"],
  [{ fastModel: "a b" }, "Nama model"],
  [{ key: "a b" }, "Format key"],
])("what can't be right is refused before anybody is asked: %j", async (fields, error) => {
  const asked = messages.asked.length;
  expect(await providers.aiProviderSave(form(fields))).toEqual({ ok: false, error: expect.stringContaining(error) });
  expect(messages.asked).toHaveLength(asked);
});

test("a refusal stores nothing, and repeats no key", async () => {
  const refused = async (fields = {}) => (await providers.aiProviderSave(form(fields))) as { error: string };
  answers(1);
  messages.script.push({ status: 404, error: "no such model" });
  // The first model answers and the second is refused, so the message has to name the fast one.
  // The port differs from run to run.
  expect((await refused({ fastModel: "small" })).error).toMatch(/^Model cepat "small": 127.0.0.1:\d+ menolak model/);
  messages.script.push({ status: 418, error: `Unknown key ${KEY}` });
  // The service repeats the key in its own error text, and the message shows "…" in its place.
  expect((await refused()).error).toMatch(/melaporkan error 418: Unknown key …$/);
  completions.script.push({ status: 429 });
  expect((await refused({ baseURL: completions.url, protocol: "openai" })).error).toContain("Terlalu banyak");
  // After three refusals both the record and the key store are as begin left them.
  expect([record, keys.get()]).toEqual([AI_PROVIDER_DEFAULT, undefined]);

  answers(2);
  await providers.aiProviderSave(form());
  // The second queued answer lets the model check pass, so the failure comes from saving the
  // record.
  broken = true;
  expect((await refused({ key: "another-key" })).error).toBe("disk full");
  // The new key must not outlive a record that couldn't be saved: the old pair stays together.
  expect([record.model, keys.get()]).toEqual(["big", KEY]);
});

test("names", () => {
  expect(providerName("qwen-coding", "")).toBe("Qwen");
  setLang("en");
  // The language is shared by the whole module, and this hook restores it even when an expectation
  // fails.
  onTestFinished(() => setLang("id"));
  expect(providerName("ollama", "")).toBe("Ollama (local)");
  // A service without a preset name is called by its host and port, without the path.
  expect(providerName("other", "https://ai.example:8443/v1")).toBe("ai.example:8443");
});
