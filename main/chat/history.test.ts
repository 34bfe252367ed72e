import { expect, test } from "vitest";
import { sendable } from "./history.ts";
import type { ChatMessage } from "./store.ts";

const question = (text: string): ChatMessage => ({ role: "user", content: [{ type: "text", text }] });
const thinking = { type: "thinking", thinking: "hm", signature: "s" } as const;
const reply = (...content: Exclude<ChatMessage["content"], string>): ChatMessage => ({ role: "assistant", content });
const use = (id: string) => ({ type: "tool_use", id, name: "look", input: {} }) as const;
const result = (id: string, content: string) => ({ type: "tool_result", tool_use_id: id, content }) as const;
const said = (text: string) => ({ type: "text", text }) as const;

test("results follow their calls, wherever they were stored; a missing one is told as stopped", () => {
  const stored = [
    { role: "user", content: [result("gone", "from before the window")] } as ChatMessage,
    question("a"),
    reply(use("1"), use("2")),
    question("b"),
    reply(said("c")),
    { role: "user", content: [result("1", "late")] } as ChatMessage,
    question("d"),
  ];
  expect(sendable(stored, false)).toMatchObject([
    question("a"),
    reply(use("1"), use("2")),
    { role: "user", content: [result("1", "late"), { tool_use_id: "2", is_error: true }, said("b")] },
    reply(said("c")),
    question("d"),
  ]);
});

test("nothing blank goes out", () => {
  const stored = [question("a"), reply(), question("b"), reply(said(" \n"), use("1")), question("c"), reply(thinking)];
  expect(sendable(stored, false).map(({ content }) => content)).toMatchObject([
    [said("a")],
    [said("…")],
    [said("b")],
    [said("…"), use("1")],
    [{ ...result("1", expect.stringContaining("periksa dulu")), is_error: true }, said("c")],
    [thinking, said("…")],
  ]);
});

test("calls of another service get ids that suit", () => {
  const call = (content: string): ChatMessage[] => [
    reply(use("functions.look:0")),
    { role: "user", content: [result("functions.look:0", content)] },
  ];
  const sent = sendable([question("a"), ...call("x"), ...call("y")], true);
  const ids = sent.flatMap(({ content }) =>
    (content as { id?: string; tool_use_id?: string }[]).flatMap(({ id, tool_use_id }) => id ?? tool_use_id ?? []),
  );
  expect(ids[0]).toMatch(/^[\w-]+$/);
  expect([ids[1], ids[3], new Set(ids).size]).toEqual([ids[0], ids[2], 2]);
  expect(sent.at(-1)?.content).toMatchObject([{ content: "y" }]);
});
