import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Secrets } from "../../desktop/secrets.ts";
import { SimulatedAnthropic } from "../../sim/providers/anthropic.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { expectOwnerOnly } from "../../test/platform.ts";
import { KeyStore } from "./keys.ts";
import { ModelCatalog } from "./models.ts";

const KEY = `sk-ant-api03-${"k".repeat(30)}`;
const folder = freshFolder();
const service = new SimulatedAnthropic();
beforeAll(async () => {
  await service.listen();
  service.key = KEY;
});
afterAll(async () => {
  await service.close();
});

const secrets = new Secrets(Buffer.alloc(32, 1));
const open = (name: string, locks = secrets) =>
  new KeyStore({ file: join(folder, name), secrets: locks, baseURL: service.url });

test("a key is kept once Anthropic has accepted it, encrypted and for its owner only", async () => {
  const keys = open("a");
  expect(await keys.save("sk-ant-short")).toMatchObject({ ok: false });
  expect(await keys.save(KEY.replace("k", "x"))).toMatchObject({ ok: false });
  expect(keys.status()).toEqual({ present: false, last4: null, encryption: true });
  expect(await keys.save(`  ${KEY}\n`)).toEqual({ ok: true, data: { present: true, last4: "kkkk", encryption: true } });
  expect(open("a").get()).toBe(KEY);
  expectOwnerOnly(join(folder, "a"));
  for (const file of readdirSync(folder)) expect(readFileSync(join(folder, file), "latin1")).not.toContain("kkkk");
  expect(keys.remove().present).toBe(false);
  expect(open("a").get()).toBeUndefined();
});

test("without a key store nothing is kept; what can't be decrypted is no key, and a new one replaces it", async () => {
  const locked = open("b", new Secrets(undefined));
  expect(await locked.save(KEY)).toMatchObject({ ok: false });
  expect(locked.put(KEY)).toBe(false);
  writeFileSync(join(folder, "b"), new Secrets(Buffer.alloc(32, 2)).encrypt(KEY));
  const keys = open("b");
  expect(keys.status()).toMatchObject({ present: false, unreadable: true });
  keys.put(KEY);
  expect(keys.status().unreadable).toBeUndefined();
  expect(open("b").get()).toBe(KEY);
});

test("models: every page, the usable ones only, cheapest first, asked once for each key", async () => {
  service.models = [
    ...Array.from({ length: 120 }, (_, i) => ({ id: `claude-old-${i}`, efforts: [] })),
    { id: "claude-opus-5", efforts: null },
    { id: "claude-strange-1", efforts: null },
    { id: "claude-weak-1", efforts: ["medium"] },
    { id: "other-model", efforts: ["medium", "high"] },
    { id: "claude-sonnet-5", display_name: "Sonnet" },
    { id: "claude-haiku-9" },
  ];
  const catalog = new ModelCatalog(service.url);
  const before = service.asked.length;
  const list = await catalog.list(KEY, false);
  expect(list).toMatchObject({ source: "api" });
  expect(list.models.map(({ id, name, priceKnown }) => [id, name, priceKnown])).toEqual([
    ["claude-haiku-9", "claude-haiku-9", false],
    ["claude-sonnet-5", "Sonnet", true],
    ["claude-opus-5", "claude-opus-5", true],
  ]);
  expect(await catalog.list(KEY, false)).toBe(list);
  expect(service.asked.length - before).toBe(2);
  await catalog.list(KEY, true);
  expect(service.asked.length - before).toBe(4);
});

test("models: the built-in ones stand in, with a note that says why", async () => {
  const catalog = new ModelCatalog(service.url);
  expect(await catalog.list(undefined, true)).toMatchObject({ source: "builtin", note: undefined });
  expect(await catalog.list("wrong", false)).toMatchObject({
    source: "builtin",
    note: expect.stringContaining("Daftar model dari Anthropic belum bisa dimuat. API key tidak valid"),
  });
  service.models = [];
  const empty = await catalog.list(KEY, false);
  expect(empty.models.map(({ id }) => id)).toEqual(["claude-haiku-5-5", "claude-sonnet-5-5"]);
  expect(empty.note).toContain("tidak mengembalikan model");
});
