import { createServer, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import Anthropic from "@anthropic-ai/sdk";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { CORE_TOOLS } from "../../core/tools/rights.ts";
import { type OpenAiStep, SimulatedOpenAi } from "../../sim/providers/openai.ts";
import { explain, explainOther } from "./errors.ts";
import { checkOpenAi, OpenAiBridge } from "./openai-bridge.ts";
import { ExtraContent } from "./openai-bridge-json.ts";
import { toOpenAi } from "./openai-bridge-request.ts";

const KEY = "sk-real-key";
const service = new SimulatedOpenAi();
const logged: unknown[] = [];
let upstream: { baseURL: string; key: string } | undefined;
const bridge = new OpenAiBridge(
  () => upstream,
  (...parts) => logged.push(parts),
);
let client: Anthropic;
beforeAll(async () => {
  service.key = KEY;
  await service.listen();
  await bridge.start();
  client = new Anthropic({ apiKey: bridge.secret, baseURL: bridge.url, maxRetries: 0 });
});
afterAll(async () => {
  await bridge.stop();
  await service.close();
  expect(JSON.stringify(logged)).not.toContain(KEY);
});

let plain: Server | undefined;
afterEach(() => {
  plain?.closeAllConnections();
  plain?.close();
  plain = undefined;
  service.toolsNeedNoEffort = false;
});

const question = { model: "m", max_tokens: 50, messages: [{ role: "user" as const, content: "Hi" }] };
const stream = (step: OpenAiStep, more = {}) => {
  upstream = { baseURL: `${service.url}/v1/`, key: KEY };
  service.script.push(step);
  return client.messages.stream({ ...question, ...more }).finalMessage();
};
const whole = (step: OpenAiStep, more = {}) => {
  upstream = { baseURL: service.url, key: KEY };
  service.script.push(step);
  return client.messages.create({ ...question, ...more });
};
const offer = (names: string[]) => names.map((name) => ({ name, input_schema: { type: "object" } }));
const line = (chunk: unknown) => `data: ${JSON.stringify(chunk)}\n\n`;
const delta = (delta: unknown, finish_reason: string | null = null) => line({ choices: [{ delta, finish_reason }] });

test("a request goes out as chat completions want it", () => {
  const extras = new ExtraContent();
  extras.keep("c1", { signature: "s" });
  const image = { type: "image", source: { type: "base64", media_type: "image/png", data: "AA==" } };
  const request = {
    model: "m",
    system: [
      { type: "text", text: "One" },
      { type: "text", text: "Two" },
    ],
    stop_sequences: ["a", "b", "c", "d", "e"],
    tools: [{ name: "look", input_schema: { type: "object" } }, { type: "web_search" }],
    tool_choice: { type: "any" },
    messages: [
      { role: "assistant", content: [{ type: "thinking", thinking: "hm" }] },
      { role: "assistant", content: [{ type: "tool_use", id: "c1", name: "look", input: { at: 1 } }] },
      {
        role: "user",
        content: [
          { type: "tool_result", tool_use_id: "c1", content: "seen" },
          { type: "tool_result", tool_use_id: "c2", content: [{ type: "text", text: "no" }], is_error: true },
          { type: "text", text: "And this?" },
          image,
        ],
      },
    ],
  };
  const call = { id: "c1", type: "function", function: { name: "look", arguments: '{"at":1}' } };
  const sent = toOpenAi(request, "https://api.openai.com/v1", extras);
  expect(sent).toEqual({
    model: "m",
    max_completion_tokens: 4096,
    stop: ["a", "b", "c", "d"],
    tool_choice: "required",
    tools: [{ type: "function", function: { name: "look", description: "", parameters: { type: "object" } } }],
    messages: [
      { role: "system", content: "One\nTwo" },
      { role: "assistant", content: null, tool_calls: [{ ...call, extra_content: { signature: "s" } }] },
      { role: "tool", tool_call_id: "c1", content: "seen" },
      { role: "tool", tool_call_id: "c2", content: "ERROR: no" },
      {
        role: "user",
        content: [
          { type: "text", text: "And this?" },
          { type: "image_url", image_url: { url: "data:image/png;base64,AA==" } },
        ],
      },
    ],
  });
  expect(toOpenAi({ max_tokens: 9 }, "https://api.openai.com.example/v1", extras)).toMatchObject({ max_tokens: 9 });
});

test.each([false, true])(
  "text, tool calls and usage come back as a message; calls without a position: %s",
  async (withoutIndex) => {
    const message = await stream({
      text: "Let me look. 📈",
      tools: [
        { name: "get_positions", arguments: { account: "all" } },
        { name: "get_quotes", arguments: { symbols: ["XAUUSD"] } },
      ],
      usage: { input: 100, output: 20, cached: 60 },
      withoutIndex,
    });
    expect(message).toMatchObject({
      content: [
        { type: "text", text: "Let me look. 📈" },
        { type: "tool_use", name: "get_positions", input: { account: "all" } },
        { type: "tool_use", name: "get_quotes", input: { symbols: ["XAUUSD"] } },
      ],
      stop_reason: "tool_use",
      usage: { input_tokens: 40, output_tokens: 20, cache_read_input_tokens: 60, cache_creation_input_tokens: 0 },
    });
  },
);

test("what a service attaches to a call goes back with it", async () => {
  const extra_content = { google: { thought_signature: "abc" } };
  const { content } = await stream({ tools: [{ name: "look", arguments: {}, extra_content }] });
  service.script.push({ text: "Done" });
  await client.messages.create({ ...question, messages: [{ role: "assistant", content }] });
  expect(service.asked.at(-1)?.body.messages[0].tool_calls[0].extra_content).toEqual(extra_content);
});

const text = (text: string, more = {}) => ({ type: "reasoning.text", index: 0, text, ...more });
const sealed = { type: "reasoning.encrypted", index: 0, data: "abc" };

test.each([
  [
    "in pieces",
    stream,
    [text("Let me ", { format: "f" }), text("look", { format: null }), text("", { signature: "s" }), sealed],
  ],
  ["whole", whole, [text("Let me look", { format: "f", signature: "s" }), sealed]],
])("reasoning that came %s with a call goes back with it", async (_, ask, reasoning) => {
  const { content } = await ask({ reasoning, tools: ["one", "two"].map((name) => ({ name, arguments: {} })) });
  await ask({ text: "Done" }, { messages: [{ role: "assistant", content }] });
  expect(service.asked.at(-1)?.body.messages[0].reasoning_details).toEqual([
    text("Let me look", { format: "f", signature: "s" }),
    sealed,
  ]);
});

test("of more tools than the protocol takes, the core ones all stay", async () => {
  const many = Array.from({ length: 150 }, (_, i) => `tool_${i}`);
  await stream({ text: "Hi" }, { tools: offer([...many, ...CORE_TOOLS]) });
  const sent = service.asked.at(-1)?.body.tools.map((tool: { function: { name: string } }) => tool.function.name);
  expect(sent).toEqual([...CORE_TOOLS, ...many].slice(0, 128));
});

test("a model that takes tools only without reasoning is asked so once more, and from then on at once", async () => {
  service.toolsNeedNoEffort = true;
  const efforts = async (more: object, step: OpenAiStep = { text: "Hi" }) => {
    const before = service.asked.length;
    await stream(step, more);
    return service.asked.slice(before).map(({ body }) => body.reasoning_effort);
  };
  const withTool = { model: "picky", tools: offer(["look"]) };
  expect(await efforts(withTool)).toEqual([undefined, "none"]);
  expect(await efforts(withTool)).toEqual(["none"]);
  expect(await efforts({ model: "picky" })).toEqual([undefined]);

  service.toolsNeedNoEffort = false;
  expect(await efforts({ ...withTool, model: "another" })).toEqual([undefined]);
  const refusal = { status: 400, error: "Unknown field reasoning_effort" };
  service.script.push(refusal);
  expect(await efforts(withTool)).toEqual(["none", undefined]);
  expect(await efforts(withTool)).toEqual([undefined]);
  service.script.push(refusal);
  await expect(efforts(withTool, refusal)).rejects.toMatchObject({ apiMessage: refusal.error });
});

test("text that comes as a list of parts is all there, and thinking is paid for as output", async () => {
  expect(
    await stream({ text: "It is 144", inParts: true, usage: { input: 35, output: 12, thinking: 62 } }),
  ).toMatchObject({
    content: [{ type: "text", text: "It is 144" }],
    usage: { input_tokens: 35, output_tokens: 74 },
  });
});

test.each([
  [`No signature for ${KEY}`, "No signature for …"],
  ['{"error":{"code":400,"message":"No signature"}}', "No signature"],
  [{ error: { message: "No signature" } }, "No signature"],
])("what the service behind the service said is told: %j", async (passedOn, words) => {
  await expect(stream({ status: 400, error: "Provider returned error", passedOn })).rejects.toMatchObject({
    apiMessage: `Provider returned error: ${words}`,
  });
});

test("an answer that finishes with an error is one, and is told without a gap for its status", async () => {
  const why = "the model ended its answer with an error";
  await expect(whole({ finish: "error" })).rejects.toMatchObject({ status: 500, apiMessage: why });
  const error = await stream({ finish: "error" }).catch((error) => error);
  expect([explainOther("Gemini", error), explain(error)]).toEqual([
    `Gemini melaporkan error: ${why}`,
    "Server Anthropic sedang bermasalah atau sibuk. Coba lagi beberapa saat lagi.",
  ]);
});

test.each([
  ["cut short", { text: "Hi", finish: "length" }, "max_tokens"],
  // its arguments may be cut as well
  ["cut in a call", { tools: [{ name: "look", arguments: { volume: 0.15 } }], finish: "length" }, "max_tokens"],
  ["a finish reason only", { text: "Hi", withoutDone: true }, "end_turn"],
  ["[DONE] only", { raw: [delta({ content: "Hi" }), "data: [DONE]"] }, "end_turn"],
] as const)("an answer ends for its reason: %s", async (_, step, reason) => {
  expect((await stream(step as OpenAiStep)).stop_reason).toBe(reason);
});

test.each([
  ["ends without a word", { raw: [delta({ content: "Hi" })] }, "terputus"],
  ["is cut", { text: "one two three four", breakAfter: 3 }, "terminated"],
  ["tells an error", { text: "Hi", errorChunk: { message: "Overheated" } }, "Overheated"],
  [
    "tells an error beside its text",
    { raw: [line({ error: { message: `Bad key ${KEY}` }, choices: [{ delta: {}, finish_reason: "error" }] })] },
    "Bad key …",
  ],
  [
    "mixes up two calls",
    {
      raw: [0, 1, 0].map((index) =>
        delta({ tool_calls: [{ index, id: `c${index}`, function: { name: "look", arguments: '{"volume":0.1' } }] }),
      ),
    },
    "mencampur",
  ],
  [
    "ends in a call",
    {
      tools: [
        { name: "look", arguments: '{"volume":0.0' },
        { name: "look", arguments: {} },
      ],
    },
    "terputus",
  ],
] as [string, OpenAiStep, string][])("an answer that %s is an error", async (_, step, message) => {
  await expect(stream(step)).rejects.toMatchObject({ type: "api_error", message: expect.stringContaining(message) });
});

test("a call that is cut in a whole answer is an error, and one that was given nothing isn't", async () => {
  const call = (input: string) => ({ tools: [{ name: "look", arguments: input }] });
  await expect(whole(call('{"symbol":"EURU'))).rejects.toMatchObject({ status: 500 });
  for (const ask of [whole, stream]) {
    for (const nothing of ["", "null"]) expect(await ask(call(nothing))).toMatchObject({ stop_reason: "tool_use" });
  }
});

test("the service's errors keep their status, and never the key", async () => {
  await expect(stream({ status: 429, error: `Slow down, ${KEY}` })).rejects.toMatchObject({
    status: 429,
    type: "rate_limit_error",
    apiMessage: "Slow down, …",
  });
  upstream = undefined;
  await expect(client.messages.create(question)).rejects.toMatchObject({ status: 503 });
  upstream = { baseURL: "http://127.0.0.1:1", key: KEY };
  await expect(client.messages.create(question)).rejects.toMatchObject({ status: 502 });
});

async function serve(respond: (response: ServerResponse) => void): Promise<void> {
  const server = createServer((request, response) => {
    request.resume();
    response.writeHead(200, { "content-type": "text/event-stream" });
    respond(response);
  });
  plain = server;
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  upstream = { baseURL: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, key: "" };
}

test("a character that is split over two packets arrives whole", async () => {
  const bytes = Buffer.from(delta({ content: "é📈" }, "stop"));
  const cut = bytes.indexOf(Buffer.from("📈")) + 2;
  let rest = () => {};
  await serve((response) => {
    response.write(bytes.subarray(0, cut));
    rest = () => response.end(bytes.subarray(cut));
  });
  const answer = client.messages.stream(question);
  // The bridge has begun to answer, so the first packet has left.
  await answer.emitted("streamEvent");
  rest();
  expect(await answer.finalText()).toBe("é📈");
});

test("a client that goes away ends the request to the service", async () => {
  let gone: Promise<unknown> = Promise.resolve();
  await serve((response) => {
    gone = new Promise((closed) => response.on("close", closed));
    response.write(delta({ content: "Hi" }));
  });
  const answer = client.messages.stream(question);
  answer.on("text", () => answer.abort());
  await expect(answer.finalMessage()).rejects.toThrow("aborted");
  await gone;
});

test("only those who know the secret are served", async () => {
  const send = (path: string, secret: string, method = "POST", body = "0123456789") =>
    fetch(bridge.url + path, { method, headers: { "x-api-key": secret }, body: method === "GET" ? undefined : body });
  const status = async (...asked: Parameters<typeof send>) => (await send(...asked)).status;
  expect(await status("/v1/messages", `${bridge.secret}0`)).toBe(401);
  expect(await status("/v1/messages", "é".repeat(24))).toBe(401);
  expect(await status("/v1/messages", bridge.secret, "GET")).toBe(404);
  expect(await status("/v1/messages?beta=true", bridge.secret, "POST", "[]")).toBe(400);
  expect(await status("/v1/messages", bridge.secret, "POST", "x".repeat(30_000_001))).toBe(413);
  const counted = await send("/v1/messages/count_tokens", bridge.secret, "POST", '{"a": "b"}');
  expect(await counted.json()).toEqual({ input_tokens: 3 });
});

test("a service is tried with one question that offers a tool", async () => {
  service.script.push({ text: "pong" });
  expect(await checkOpenAi({ baseURL: service.url, key: KEY }, "m")).toBeUndefined();
  expect(service.asked.at(-1)?.body).toMatchObject({ model: "m", max_tokens: 16, tools: [{ type: "function" }] });
  service.toolsNeedNoEffort = true;
  service.script.push({ text: "pong" }, { finish: "error" });
  expect(await checkOpenAi({ baseURL: service.url, key: KEY }, "m")).toBeUndefined();
  expect(await checkOpenAi({ baseURL: service.url, key: KEY }, "m")).toMatchObject({ status: 500 });
  expect(await checkOpenAi({ baseURL: service.url, key: "wrong" }, "m")).toMatchObject({ status: 401 });
  expect(await checkOpenAi({ baseURL: "http://127.0.0.1:1", key: KEY }, "m")).toMatchObject({ status: 0 });
});
