/*
 * Checks how stored messages are made fit to send, and which of the user's words still count as
 * wishes. The first tests give sendable histories with lost, late, blank or oddly named parts and
 * compare the whole list that comes out. The last one runs writtenLately over a message and the
 * tool step it led to, followed by a new message.
 */
import { expect, test } from "vitest";
import type { ChatTranscriptItem, ToolStep } from "../../shared/chat.ts";
import { because } from "../../shared/refusals/refusals.ts";
import { sendable, writtenLately } from "./history.ts";
import type { ChatMessage } from "./store.ts";

const question = (text: string): ChatMessage => ({ role: "user", content: [{ type: "text", text }] });
const thinking = { type: "thinking", thinking: "hm", signature: "s" } as const;
const reply = (...content: Exclude<ChatMessage["content"], string>): ChatMessage => ({ role: "assistant", content });
const use = (id: string) => ({ type: "tool_use", id, name: "look", input: {} }) as const;
const result = (id: string, content: string) => ({ type: "tool_result", tool_use_id: id, content }) as const;
const said = (text: string) => ({ type: "text", text }) as const;

test("results follow their calls, wherever they were stored; a missing one is told as stopped", () => {
  // The first result has no call before it, so it is dropped, and its message goes too because
  // nothing else is in it.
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
  // A reply without blocks and one that ends in thinking both get a "…" at their end; a blank text
  // is replaced where it stands.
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
  // The dot and colon don't suit, so each id is made from the number of messages sent so far:
  // call_1_0, then call_3_0. The second call reuses the stored id, yet y must reach its own call.
  const sent = sendable([question("a"), ...call("x"), ...call("y")], true);
  const ids = sent.flatMap(({ content }) =>
    (content as { id?: string; tool_use_id?: string }[]).flatMap(({ id, tool_use_id }) => id ?? tool_use_id ?? []),
  );
  expect(ids[0]).toMatch(/^[\w-]+$/);
  expect([ids[1], ids[3], new Set(ids).size]).toEqual([ids[0], ids[2], 2]);
  expect(sent.at(-1)?.content).toMatchObject([{ content: "y" }]);
});

const asked = (text: string): ChatTranscriptItem => ({ kind: "user", text });
const step = (rest: Partial<ToolStep>): ChatTranscriptItem => ({
  ...{ kind: "tool", id: "1", name: "preview_order", input: {}, status: "ok", token: "a" },
  ...rest,
});
const declined = { ok: false, error: "", why: [because("declined")] } as unknown as ToolStep["outcome"];
const done = { ok: true, data: { fate: "sent" } } as unknown as ToolStep["outcome"];

// A step with a token and no deed is about a new order, so only what concerned that order goes.
// After a cancel the last message is judged sentence by sentence, and one with nothing left
// disappears.
test.each([
  ["Buy 0.01 gold, stop 4770.", { outcome: declined }, []],
  ["Buy 0.01 gold. And never more than 0.02 lot.", { outcome: declined }, ["And never more than 0.02 lot."]],
  [
    "No, scrap that, no gold buys for me today.",
    { outcome: done, deed: "cancel" as const },
    ["No, scrap that, no gold buys for me today."],
  ],
  ["Cancel the 4760 one.", { outcome: done, deed: "cancel" as const }, []],
])("what is over is no wish for the next AI: %s", (text, how, left) => {
  // The newest message is added after the steps before it are judged, so it stays whole.
  expect(writtenLately([asked(text), step(how)], "Look at gold in 2 hours.")).toEqual([
    ...left,
    "Look at gold in 2 hours.",
  ]);
});
