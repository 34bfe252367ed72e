import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer, type IncomingMessage, request } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { megabytesInUse } from "../../test/collect-garbage.ts";
import { OpenAiBridge } from "../providers/openai-bridge.ts";
import { ChatStore } from "./store.ts";
import { toItems } from "./transcript.ts";

const MB = 1024 * 1024;
const median = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]!;
const delta = (content: string) => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`;

/** A service that streams so many deltas of 1 KB, as fast as they are taken, and the translator before it. */
async function serve(deltas: number) {
  const batch = delta("x".repeat(1000)).repeat(Math.min(deltas, 64));
  const service = createServer(async (asked, response) => {
    for await (const _ of asked);
    response.writeHead(200, { "content-type": "text/event-stream" });
    for (let sent = 0; sent < deltas; sent += 64) if (!response.write(batch)) await once(response, "drain");
    response.end("data: [DONE]\n\n");
  });
  await new Promise<void>((listening) => service.listen(0, "127.0.0.1", listening));
  const baseURL = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  const bridge = new OpenAiBridge(() => ({ baseURL, key: "k" }), console.error);
  await bridge.start();
  const ask = (url: string) =>
    new Promise<IncomingMessage>((answered, failed) => {
      const headers = { "x-api-key": bridge.secret, "content-type": "application/json" };
      const body = JSON.stringify({ model: "m", stream: true, messages: [{ role: "user", content: "Hi" }] });
      request(url, { method: "POST", headers }, answered).on("error", failed).end(body);
    });
  const close = async () => {
    await bridge.stop();
    service.closeAllConnections();
    service.close();
  };
  return { direct: () => ask(baseURL), translated: () => ask(`${bridge.url}/v1/messages`), close };
}

async function firstText(ask: () => Promise<IncomingMessage>): Promise<number> {
  const start = performance.now();
  let at = 0;
  for await (const piece of await ask()) if (!at && String(piece).includes("xxx")) at = performance.now();
  return at - start;
}

async function firstToken() {
  const { direct, translated, close } = await serve(1);
  const added: number[] = [];
  for (let i = 0; i < 300; i++) added.push(-(await firstText(direct)) + (await firstText(translated)));
  await close();
  const ms = median(added.slice(50));
  return { figure: `${ms.toFixed(2)} ms`, ok: ms < 5 };
}

async function slowReader() {
  const { translated, close } = await serve(100 * 1024);
  const before = megabytesInUse();
  const answer = await translated();
  answer.pause();
  let held = 0;
  for (let i = 0; i < 10; i++) {
    await wait(50);
    held = Math.max(held, megabytesInUse() - before);
  }
  let read = 0;
  for await (const piece of answer) read += piece.length;
  await close();
  return { figure: `${held.toFixed(1)} MB of ${Math.round(read / MB)}`, ok: held < 5 && read > 100 * MB };
}

async function openLong() {
  const folder = mkdtempSync(join(tmpdir(), "chat-bench-"));
  const file = join(folder, "chat.sqlite");
  const store = new ChatStore(file);
  const { id } = store.create();
  const rows = Array.from({ length: 60 }, (_, i) => ({ ticket: i, symbol: "XAUUSD", price: 2400.5 + i, comment: "…" }));
  for (let i = 0; i < 250; i++) {
    store.append(id, {
      role: "user",
      content: [
        { type: "text", text: "Context" },
        { type: "text", text: `Ask ${i}` },
      ],
    });
    const name = i % 2 ? "get_positions" : "preview_order";
    store.append(id, { role: "assistant", content: [{ type: "tool_use", id: `t${i}`, name, input: {} }] });
    const content = JSON.stringify({ order: "BUY 0.1 XAUUSD", rows });
    store.append(id, { role: "user", content: [{ type: "tool_result", tool_use_id: `t${i}`, content }] });
    store.append(id, { role: "assistant", content: [{ type: "text", text: "An answer. ".repeat(40) }] });
  }
  store.close();
  const start = performance.now();
  const again = new ChatStore(file);
  const items = toItems(again.messages(id));
  again.costOf(id);
  const ms = performance.now() - start;
  again.close();
  rmSync(folder, { recursive: true });
  return { figure: `${ms.toFixed(1)} ms`, ok: ms < 100 && items.length === 750 };
}

export const benches: { what: string; bound: string; run(): Promise<{ figure: string; ok: boolean }> }[] = [
  { what: "AI translator: added to the first token, median", bound: "< 5 ms", run: firstToken },
  { what: "AI translator: held in memory for a reader that stands still", bound: "< 5 MB", run: slowReader },
  { what: "AI chat: open a conversation of 1,000 messages", bound: "< 100 ms", run: openLong },
];
