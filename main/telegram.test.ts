/*
 * Tests the Telegram store against a local HTTP server that stands in for the Bot API. The server
 * records each request in calls and replies with whatever answer holds at that moment, so a test
 * sets answer before the call it is meant for. Folder, key, clock and server are made anew before
 * each test, and open builds a store from their present values. Opening a second store in one test
 * thus shows what the first has left on disk.
 */
import { randomBytes } from "node:crypto";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { Secrets } from "../desktop/secrets.ts";
import { setLang } from "../shared/i18n/t.ts";
import { TelegramStore } from "./telegram.ts";

/**
 * Nine times four characters make 36 after the colon, and the last four are what the status shows.
 */
const TOKEN = `123456789:${"Ab_-".repeat(9)}`;

let userData: string;
let server: Server;
let calls: { url: string; body: Record<string, unknown> }[];
let answer: { status: number; body: string };
let now: number;
let secrets: Secrets;

beforeEach(async () => {
  setLang("id");
  userData = mkdtempSync(join(tmpdir(), "zuv-telegram-"));
  now = 1_000_000;
  calls = [];
  answer = { status: 200, body: '{"ok":true,"result":{}}' };
  secrets = new Secrets(randomBytes(32));
  server = createServer(async (request, response) => {
    const chunks = await request.toArray();
    calls.push({ url: request.url!, body: JSON.parse(Buffer.concat(chunks).toString()) });
    response.writeHead(answer.status).end(answer.body);
  });
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
});
afterEach(() => {
  server.close();
  rmSync(userData, { recursive: true });
});

const open = () => {
  const api = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return new TelegramStore({ userData, secrets, api, now: () => now });
};

// Also covers the spaces around token and chat ID, which are trimmed before use.
test("a bot is kept encrypted once Telegram knows it, and a refused one leaves the earlier in place", async () => {
  expect(await open().save(` ${TOKEN} `, " -100123 ")).toEqual({
    ok: true,
    data: { present: true, last4: "Ab_-", chatId: "-100123", encryption: true },
  });
  expect(calls).toEqual([{ url: `/bot${TOKEN}/getMe`, body: {} }]);
  expect(readFileSync(join(userData, "telegram.bin"), "utf8")).not.toContain("123456789");

  answer = { status: 401, body: '{"ok":false,"description":"Unauthorized"}' };
  // A new store, so the chat ID checked after the refusal must come from the file of the first
  // save.
  const store = open();
  expect(await store.save(TOKEN.replace("1", "9"), "@channel")).toMatchObject({
    ok: false,
    error: expect.stringMatching(/ditolak/),
  });
  expect(store.status().chatId).toBe("-100123");

  // Content that can't be decrypted counts as no bot instead of throwing.
  writeFileSync(join(userData, "telegram.bin"), "of another user");
  expect(open().status().present).toBe(false);
  expect(store.remove().present).toBe(false);
  expect(await open().send("x")).toMatchObject({ ok: false, error: expect.stringMatching(/belum diatur/) });
});

test("nothing is asked of Telegram for a bot that can't be or can't be kept", async () => {
  expect(await open().save("123:short", "12345")).toMatchObject({
    ok: false,
    error: expect.stringMatching(/Format token/),
  });
  expect(await open().save(TOKEN, "me")).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Chat ID berupa angka/),
  });
  // Secrets without a key can't encrypt, so the save is refused before any request. The empty
  // calls below cover all three refusals.
  secrets = new Secrets(undefined);
  expect(await open().save(TOKEN, "12345")).toMatchObject({ ok: false, error: expect.stringMatching(/terenkripsi/) });
  expect(calls).toEqual([]);
});

test("twenty messages a minute go out, cut to 1500 characters and never within one", async () => {
  const store = open();
  await store.save(TOKEN, "@channel");
  // Drops the getMe request of the save, so that just messages are counted.
  calls = [];
  // The emoji takes two UTF-16 units, the 1500th and 1501st. A plain cut at 1500 would split it,
  // so 1499 characters remain.
  const long = `${"a".repeat(1499)}😀${"b".repeat(1500)}`;
  // All 21 start at the same clock time; the last is refused without a request.
  const sent = await Promise.all(Array.from({ length: 21 }, () => store.send(long)));
  expect(sent.filter(({ ok }) => ok)).toHaveLength(20);
  expect(sent[20]).toMatchObject({ ok: false, error: expect.stringMatching(/^Terlalu banyak pesan/) });
  expect(calls).toHaveLength(20);
  expect(calls[0].body).toEqual({ chat_id: "@channel", text: "a".repeat(1499), disable_web_page_preview: true });
  // A full minute later there is room again.
  now += 60_000;
  expect(await store.send("later")).toEqual({ ok: true, data: true });
});

test.each([
  [400, '{"ok":false,"description":"Bad Request: chat not found"}', /^Chat ID tidak ditemukan/],
  [403, '{"ok":false,"description":"Forbidden: bot was blocked by the user"}', /^Bot belum boleh/],
  [429, '{"ok":false,"description":"Too Many Requests"}', /^Telegram menolak: Too Many Requests$/],
  [502, "<html>", /^Telegram menolak: HTTP 502$/],
])("a refusal with status %i is told in words", async (status, body, error) => {
  const store = open();
  await store.save(TOKEN, "12345");
  // Set after the save, which needs the good answer to its own request.
  answer = { status, body };
  expect(await store.send("x")).toMatchObject({ ok: false, error: expect.stringMatching(error) });
});
