/*
 * Runs the Telegram store against a simulated Bot API on a real local connection, with a fresh
 * data folder for each test. The clock and the secrets are variables that a test can change, and
 * every refusal is matched by its Indonesian wording, which is why the language is set first.
 */
import { randomBytes } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { Secrets } from "../../desktop/secrets.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { SimulatedTelegram } from "../../sim/providers/telegram.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { TelegramStore } from "./telegram.ts";

/**
 * Nine times four characters make 36 after the colon, within the 30 to 60 that the store accepts,
 * and end in the four that the status shows.
 */
const TOKEN = `123456789:${"Ab_-".repeat(9)}`;

let userData: string;
let telegram: SimulatedTelegram;
let now: number;
let secrets: Secrets;

beforeEach(async () => {
  setLang("id");
  userData = freshFolder();
  now = 1_000_000;
  secrets = new Secrets(randomBytes(32));
  telegram = await new SimulatedTelegram().listen();
  telegram.tokens.add(TOKEN);
});
afterEach(async () => {
  await telegram.close();
});

/**
 * Each call gives a store with nothing in memory, so it must read the file. It takes the secrets
 * as they are at that moment, but follows the clock through the closure.
 */
const open = () => new TelegramStore({ userData, secrets, api: telegram.url, now: () => now });
const refusal = (error: RegExp) => ({ ok: false, error: expect.stringMatching(error) });

test("a bot is kept encrypted once Telegram knows it, and a refused one leaves the earlier in place", async () => {
  expect(await open().save(` ${TOKEN} `, " -100123 ")).toEqual({
    ok: true,
    data: { present: true, last4: "Ab_-", chatId: "-100123", encryption: true },
  });
  expect(readFileSync(join(userData, "telegram.bin"), "latin1")).not.toContain("123456789");

  const store = open();
  // Changing the first digit keeps the token well formed, so it gets past the format check and is
  // refused by the simulator instead.
  expect(await store.save(TOKEN.replace("1", "9"), "@channel")).toEqual(refusal(/^Token bot ditolak/));
  expect(store.status().chatId).toBe("-100123");

  // The store that saved still has its bot in memory; only a newly opened one meets the unreadable
  // file.
  writeFileSync(join(userData, "telegram.bin"), "of another user");
  expect(open().status().present).toBe(false);
  expect(store.remove().present).toBe(false);
  expect(await open().send("x")).toEqual(refusal(/belum diatur/));
});

test("nothing is asked of Telegram for a bot that can't be or can't be kept", async () => {
  expect(await open().save("123:short", "12345")).toEqual(refusal(/^Format token/));
  expect(await open().save(TOKEN, "me")).toEqual(refusal(/^Chat ID berupa angka/));
  secrets = new Secrets(undefined);
  expect(await open().save(TOKEN, "12345")).toEqual(refusal(/terenkripsi/));
  // All three refusals, for format, chat ID and missing encryption, come before the first request.
  expect(telegram.asked).toEqual([]);
});

test("twenty messages a minute go out, cut to 1500 characters but never within one", async () => {
  const store = open();
  await store.save(TOKEN, "@channel");
  // The emoji takes two UTF-16 units, at 1499 and 1500. A plain cut at 1500 would keep half of it,
  // so the text ends at 1499.
  const long = `${"a".repeat(1499)}😀${"b".repeat(1500)}`;
  const sent = await Promise.all(Array.from({ length: 21 }, () => store.send(long)));
  expect(sent.filter(({ ok }) => ok)).toHaveLength(20);
  expect(sent[20]).toEqual(refusal(/^Terlalu banyak pesan/));
  expect(telegram.sent).toHaveLength(20);
  expect(telegram.sent[0]).toEqual({ token: TOKEN, chat: "@channel", text: "a".repeat(1499) });
  // Exactly a minute later the earlier sends no longer count, since only ages below 60,000 ms do.
  now += 60_000;
  expect(await store.send("later")).toEqual({ ok: true, data: true });
});

test("a refusal is told in words", async () => {
  const store = open();
  await store.save(TOKEN, "12345");
  for (const [status, description, error] of [
    [400, "Bad Request: chat not found", /^Chat ID tidak ditemukan/],
    [403, "Forbidden: bot was blocked by the user", /^Bot belum boleh/],
    [429, "Too Many Requests", /^Telegram menolak: Too Many Requests$/],
  ] as const) {
    telegram.refusals.set("12345", { status, description });
    expect(await store.send("x")).toEqual(refusal(error));
  }
  await telegram.close();
  expect(await store.send("x")).toEqual(refusal(/^Telegram tidak bisa dihubungi/));
  // The teardown closes whatever simulator is current, so the one closed above is replaced.
  telegram = await new SimulatedTelegram().listen();
});
