/*
 * Calls a few small tools through a ToolHost, over the real in-memory connection between client
 * and server. One host is shared and started once; tests that need a slow or failing tool build
 * their own, since tools are registered during `start`. The language is set to Indonesian first,
 * because the expected errors are compared word by word.
 */
import { beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import { begin, callerNamed, sourceOf } from "../core/call/call.ts";
import type { Runtime } from "../core/runtime.ts";
import { errorResult } from "../core/tools/result.ts";
import { setLang } from "../shared/i18n/t.ts";
import { OrderError } from "../shared/result.ts";
import { ToolHost } from "./tool-host.ts";

const registerTools: Runtime["registerTools"] = (server) => {
  const text = (value: string, isError?: true) => ({ content: [{ type: "text" as const, text: value }], isError });
  const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  server.registerTool("who", { title: "Who", description: "Who asks", inputSchema: {} }, async () => {
    // The pause lets calls overlap. The source is read after it, so a source kept in one shared
    // variable would by then belong to another call.
    await wait(1);
    return text(JSON.stringify({ source: sourceOf() ?? "user" }));
  });
  server.registerTool("say", { inputSchema: { text: z.string(), error: z.boolean().default(false) } }, (input) =>
    text(input.text, input.error || undefined),
  );
  server.registerTool("picture", { inputSchema: {} }, () => ({
    content: [{ type: "image" as const, data: "AA==", mimeType: "image/png" }, text('{"file":"a.png"}').content[0]],
  }));
  // The name matters, not the answer: ToolHost looks it up among the sending tools, to keep it
  // from the chat and to tell an order's fate.
  server.registerTool("confirm_trade", { inputSchema: {} }, () => text("sent"));
};

const host = new ToolHost({ registerTools });
beforeAll(async () => {
  setLang("id");
  // Must come before `start`: without a client a call answers with an error instead of throwing or
  // waiting.
  expect(await host.call("who")).toEqual({ ok: false, error: "Aplikasi belum siap." });
  await host.start();
});

test("each call reaches the tool under the source of its own caller", async () => {
  const sources = [undefined, "chat", "mcp", "team:risk:12", "terminal", undefined];
  // Six calls are under way at once, each begun under its own caller. The two without a name come
  // back as "user".
  const answers = await Promise.all(sources.map((source) => begin(callerNamed(source), () => host.call("who"))));
  expect(answers).toEqual(sources.map((source) => ({ ok: true, data: { source: source ?? "user" } })));
});

// Unknown names are cut to 60 characters, so 100 come back as 60. An array is refused as arguments
// although it is an object in JavaScript. An error with empty text gets the general message, and
// the number 5 fails the tool's own schema.
test.each([
  ["x".repeat(100), {}, `Tool tidak dikenal: ${"x".repeat(60)}`],
  [null, {}, "Tool tidak dikenal: null"],
  ["say", null, "Argumen tool harus berupa objek."],
  ["say", ["text"], "Argumen tool harus berupa objek."],
  ["say", { text: "no such symbol", error: true }, "no such symbol"],
  ["say", { text: "", error: true }, "Tool gagal."],
  ["say", { text: 5 }, expect.stringContaining("text")],
])("what is wrong reaches the caller: %s %j", async (name, args, error) => {
  expect(await host.call(name, args)).toEqual({ ok: false, error });
});

test("answers come as values, else as their text, never as pictures, which they say", async () => {
  expect(await host.call("say", { text: '{"a":[1]}' })).toEqual({ ok: true, data: { a: [1] } });
  // This text is no JSON, so it is handed over as it is; the one above parses and arrives as an
  // object.
  expect(await host.call("say", { text: "done." })).toEqual({ ok: true, data: "done." });
  expect(await host.call("picture")).toEqual({
    ok: true,
    data: { note: expect.stringContaining("you see nothing of it"), file: "a.png" },
  });
});

test("the chat is offered no tool that sends, the window may call it", async () => {
  expect(host.chatTools.map(({ name, description }) => [name, description])).toEqual([
    ["who", "Who. Who asks"],
    ["say", ""],
    ["picture", ""],
  ]);
  expect(await host.call("confirm_trade")).toEqual({ ok: true, data: "sent" });
});

test("a tool may take its time: an order on its way, or a question to the user, is not told as failed", async () => {
  const slow = new ToolHost({
    registerTools: (server) => {
      server.registerTool("slow", { inputSchema: {} }, async () => {
        // Nine minutes, under the host's general limit of ten but far over the MCP client's own
        // default of one minute, which would end this call.
        await new Promise((resolve) => setTimeout(resolve, 540_000));
        return { content: [{ type: "text", text: "done" }] };
      });
    },
  });
  await slow.start();
  // Faked after `start`, so that connecting runs on real timers, and before the call, so that the
  // call's time limit is set on the fake clock.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const answer = slow.call("slow");
  await vi.advanceTimersByTimeAsync(550_000);
  expect(await answer).toEqual({ ok: true, data: "done" });
});

test.each([
  ["its answer was lost", async () => errorResult(new OrderError("lost", { fate: "unknown" })), "unknown"],
  ["it failed before any order left", async () => errorResult("timeout"), "refused"],
  ["it never ends", () => new Promise<never>(() => {}), "unknown"],
])("the failure of a tool that sends tells its order's fate when %s", async (_, handler, fate) => {
  const sending = new ToolHost({
    registerTools: (server) => void server.registerTool("confirm_trade", { inputSchema: {} }, handler),
  });
  await sending.start();
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // Registered before the expectation, so real timers return even when the test fails.
  onTestFinished(() => void vi.useRealTimers());
  const answer = sending.call("confirm_trade");
  // The handler that doesn't end is given up by now only because confirm_trade has a time limit of
  // its own, at most 300,000 ms; the general one of 600,000 would still be running.
  await vi.advanceTimersByTimeAsync(300_000);
  expect(await answer).toMatchObject({ ok: false, fate });
});
