/*
 * Checks the simulated services over real connections, with Anthropic's own client, fetch or
 * Node's https. Each test starts its services through one helper, which also registers them to be
 * closed after the test, whether it passes or fails. Scripted model services use up one step per
 * model request, so within a test the order of calls has to match the order of the steps.
 */
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { get } from "node:https";
import { json } from "node:stream/consumers";
import Anthropic from "@anthropic-ai/sdk";
import { afterEach, expect, test } from "vitest";
import { SimulatedAnalyses } from "./analyses.ts";
import { SimulatedAnthropic } from "./anthropic.ts";
import type { SimulatedService } from "./http-server.ts";
import { SimulatedOpenAi } from "./openai.ts";
import { CERTIFICATE, SimulatedReleaseFeed } from "./release-feed.ts";
import { SimulatedTelegram } from "./telegram.ts";

const running: SimulatedService[] = [];
afterEach(async () => {
  // Taking all entries out while looping leaves the list empty, so the next test does not close
  // these services again.
  for (const service of running.splice(0)) await service.close();
});

/**
 * Returns the service under its own type, so a test can still reach members such as script or
 * posts. The address is known once this has resolved.
 */
async function run<T extends SimulatedService>(service: T): Promise<T> {
  running.push(service);
  return service.listen();
}

// biome-ignore lint/suspicious/noExplicitAny: tests read the fields that they expect
type Answer = { status: number; body: any };

/**
 * Expects a JSON answer and fails on other content, so pictures and event streams are fetched
 * directly instead.
 */
async function send(
  url: string,
  method = "GET",
  body?: unknown,
  headers: Record<string, string> = {},
): Promise<Answer> {
  // Without a body the field stays undefined, as fetch rejects a GET request that carries one.
  const response = await fetch(url, { method, headers, body: body === undefined ? undefined : JSON.stringify(body) });
  return { status: response.status, body: await response.json() };
}

/**
 * The literal type on the role is needed: widened to string, it would not fit the client's
 * parameter type.
 */
const question = { model: "claude-sonnet-5-5", max_tokens: 50, messages: [{ role: "user" as const, content: "Hi" }] };

test("Anthropic's own client reads text, thinking and tool use, streamed and whole", async () => {
  // The double space and the line break show whether cutting the text into pieces keeps its
  // whitespace.
  const step = {
    thinking: "Let me see.",
    text: "Looking at  gold.\nNow.",
    tools: [{ name: "get_candles", input: { symbol: "XAUUSD" } }],
  };
  // The step is given twice, once for the streamed request and once for the whole one.
  const service = await run(new SimulatedAnthropic([step, step]));
  const client = new Anthropic({ apiKey: "k", baseURL: service.url });
  const streamed = await client.messages.stream(question).finalMessage();
  const whole = await client.messages.create(question);
  expect(streamed.content).toMatchObject([
    { type: "thinking", thinking: "Let me see." },
    { type: "text", text: "Looking at  gold.\nNow." },
    { type: "tool_use", name: "get_candles", input: { symbol: "XAUUSD" } },
  ]);
  expect(whole.content.map(({ type }) => type)).toEqual(["thinking", "text", "tool_use"]);
  // Neither value is in the step: the stop reason follows from the tool, and the usage is the
  // default. The 20 shows that the client took the final count, since the stream opens with 1.
  expect(streamed).toMatchObject({ stop_reason: "tool_use", usage: { input_tokens: 100, output_tokens: 20 } });
  expect(service.messages[0]).toMatchObject({ ...question, stream: true });
});

test("Anthropic's errors, cut streams and model pages arrive as such", async () => {
  // The cut after 4 events lets through the message start, the ping, the block start and the first
  // word, so the client is left with an unfinished message.
  const service = await run(
    new SimulatedAnthropic([
      { status: 400, error: "thinking signature" },
      { text: "one two three four", breakAfter: 4 },
      { text: "one", errorEvent: { type: "overloaded_error", message: "Overloaded" } },
    ]),
  );
  service.key = "right";
  // Retries are off because each one would take the next step and shift the expectations below.
  const client = new Anthropic({ apiKey: "right", baseURL: service.url, maxRetries: 0 });
  const answers = () => client.messages.stream(question).finalMessage();
  await expect(answers()).rejects.toThrow("thinking signature");
  // No text is expected here, as the wording for a lost connection is the client's own.
  await expect(answers()).rejects.toThrow();
  await expect(answers()).rejects.toThrow("Overloaded");
  // The fourth request finds the three steps used up.
  await expect(answers()).rejects.toThrow("script has ended");
  const stranger = new Anthropic({ apiKey: "wrong", baseURL: service.url, maxRetries: 0 });
  await expect(stranger.models.retrieve("claude-sonnet-5-5")).rejects.toMatchObject({ status: 401 });
  // With one model to a page, the client must follow has_more and ask again to list both.
  const listed = [];
  for await (const model of client.models.list({ limit: 1 })) listed.push(model.id);
  expect(listed).toEqual(["claude-sonnet-5-5", "claude-haiku-5-5"]);
});

test("chat completions stream text and tool calls in fragments", async () => {
  const step = { text: "Let me look.", tools: [{ name: "get_positions", arguments: { account: "all" } }] };
  const service = await run(new SimulatedOpenAi([step, step]));
  const url = `${service.url}/v1/chat/completions`;
  const body = { model: "m", stream: true, stream_options: { include_usage: true } };
  const text = await (await fetch(url, { method: "POST", body: JSON.stringify(body) })).text();
  // Events end with an empty line, so the split leaves an empty last piece, which the filter
  // drops.
  const lines = text.split("\n\n").filter(Boolean);
  // Taken off before the parsing below, since this line is not JSON.
  expect(lines.pop()).toBe("data: [DONE]");
  // The prefix "data: " is six characters long.
  const chunks = lines.map((line) => JSON.parse(line.slice(6)));
  // The usage chunk has an empty choices list and so adds no delta.
  const deltas = chunks.flatMap(({ choices }) => choices.map((choice: { delta: unknown }) => choice.delta));
  expect(deltas.map(({ content }) => content ?? "").join("")).toBe("Let me look.");
  const parts = deltas.flatMap(({ tool_calls = [] }) => tool_calls);
  expect(parts[0]).toMatchObject({ index: 0, function: { name: "get_positions" } });
  // The 17 characters of {"account":"all"} come as 12 and 5, after a first part with empty
  // arguments; they parse only once joined.
  expect(JSON.parse(parts.map((part) => part.function.arguments).join(""))).toEqual({ account: "all" });
  // The usage chunk comes last because the request asked for it: 100 + 20 by default, with no
  // thinking added.
  expect(chunks.at(-1).usage.total_tokens).toBe(120);
  // Without the stream flag the second step comes back as one object.
  const whole = await send(url, "POST", { model: "m" });
  expect(whole.body.choices[0]).toMatchObject({ finish_reason: "tool_calls", message: { content: "Let me look." } });
});

test("Telegram knows its bots and chats", async () => {
  const service = await run(new SimulatedTelegram());
  const token = `123456789:${"a".repeat(35)}`;
  service.tokens.add(token);
  service.refusals.set("5", { status: 400, description: "Bad Request: chat not found" });
  const call = (bot: string, method: string, body = {}) => send(`${service.url}/bot${bot}/${method}`, "POST", body);
  expect(await call(token, "getMe")).toMatchObject({ status: 200, body: { ok: true } });
  // Only the first "1" is replaced, which gives a well-formed token that was never added.
  expect(await call(token.replace("1", "2"), "getMe")).toMatchObject({ status: 401, body: { ok: false } });
  expect((await call(token, "sendMessage", { chat_id: "5", text: "x" })).body.description).toContain("chat not found");
  await call(token, "sendMessage", { chat_id: "7", text: "hello" });
  // The exact list also proves that the refused message to chat "5" was not recorded.
  expect(service.sent).toEqual([{ token, chat: "7", text: "hello" }]);
});

test("the release feed speaks https", async () => {
  const service = await run(new SimulatedReleaseFeed({ version: "2.0" }));
  // This request is not given the certificate, so the connection is expected to fail; the next one
  // names it as its authority.
  await expect(fetch(`${service.url}/latest.json`)).rejects.toThrow();
  const request = get(`${service.url}/download/latest.json`, { ca: readFileSync(CERTIFICATE) });
  // The event's arguments arrive as an array, hence the destructuring. A connection error would
  // reject here.
  const [response] = await once(request, "response");
  expect(await json(response)).toEqual({ version: "2.0" });
});

test("an analysis is posted, listed, seen and deleted by its author only", async () => {
  const service = await run(new SimulatedAnalyses("x-credential"));
  const [ana, ben] = [{ "x-credential": "ana" }, { "x-credential": "ben" }];
  // Two bytes that mark a JPEG and two of filler: enough for the type check, and a length of 4 to
  // recognise below.
  const image = Buffer.from([0xff, 0xd8, 1, 2]).toString("base64");
  const post = {
    title: "Gold",
    symbol: "XAUUSDm",
    direction: "BUY",
    entry: 10,
    sl: 9,
    tp: 12,
    visibility: "PUBLIC",
    image,
  };
  const url = `${service.url}/analyses`;
  // Ana has no name yet, so the same post is refused here and accepted after the rename.
  expect((await send(url, "POST", post, ana)).body.code).toBe("NAME_REQUIRED");
  await send(`${url}/me`, "PUT", { name: "Ana" }, ana);
  expect((await send(`${url}/me`, "PUT", { name: "Ana" }, ben)).body.code).toBe("NAME_TAKEN");
  const { body } = await send(url, "POST", post, ana);
  // The pair is cut from "XAUUSDm", and the ratio is |12 - 10| / |10 - 9| = 2.
  expect(body).toMatchObject({ pair: "XAUUSD", rr: 2, mine: true, author: { name: "Ana" } });
  // Sent without a credential, so the post is nobody's own; a single post fits on one page, so
  // next is null.
  expect((await send(`${url}?pair=XAUUSD`)).body).toMatchObject({ items: [{ id: body.id, mine: false }], next: null });
  expect((await (await fetch(service.url + body.thumb)).arrayBuffer()).byteLength).toBe(4);
  // Ben has to try before Ana deletes the post, or the answer would be ANALYSIS_NOT_FOUND.
  expect((await send(`${url}/${body.id}`, "DELETE", undefined, ben)).body.code).toBe("NOT_AUTHOR");
  expect((await send(`${url}/${body.id}`, "DELETE", undefined, ana)).status).toBe(200);
  expect((await send(`${url}/${body.id}`)).body.code).toBe("ANALYSIS_NOT_FOUND");
});
