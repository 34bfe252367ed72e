/*
 * Runs ChatStore against real SQLite files with a clock that the tests move by hand. Each test
 * starts with a new file and the same time, one minute before a month ends. The tests cover ids
 * and costs that outlive their conversation, the local day and month, the order of the list and
 * the removal of thinking. The last one checks the prices from which a reply's cost is worked out.
 */
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import { priceFor, usageRow } from "../providers/prices.ts";
import { ChatStore } from "./store.ts";

const folder = freshFolder();

let clock = 0;
let store: ChatStore;
let files = 0;
/**
 * Reads the current file number, so a second call within a test opens the same data again. The
 * store gets a function for the time, so moving the clock also affects a store that is already
 * open.
 */
function open(): ChatStore {
  const opened = new ChatStore(join(folder, "data", `${files}.sqlite`), () => clock);
  onTestFinished(() => opened.close());
  return opened;
}
beforeEach(() => {
  files++;
  // Months count from 0, so this is 31 May, 23:59 local time.
  clock = new Date(2026, 4, 31, 23, 59).getTime();
  store = open();
});

const spend = (conv: number, cost_usd: number) =>
  store.addUsage(conv, { input: 1, cache_write: 0, cache_read: 0, output: 1, cost_usd });

test("what a deleted conversation cost stays counted, and never passes to a new one", () => {
  const first = store.create("a");
  const second = store.create("b");
  spend(second.id, 2);
  store.append(second.id, { role: "user", content: "Hi" });
  // The newest one is removed, so the highest id left is 1. The next must still be 3, from the
  // last id that the file keeps.
  store.remove(second.id);
  store.close();
  store = open();
  const third = store.create("c");
  expect(third.id).toBeGreaterThan(second.id);
  expect(store.costOf(third.id)).toBe(0);
  store.removeAll();
  expect(store.list()).toEqual([]);
  expect([store.costToday(), store.costOf(second.id)]).toEqual([2, 2]);
  expect(store.create().id).toBeGreaterThan(third.id);
  expect(store.get(first.id)).toBeUndefined();
});

test("costs count in the local day and month", () => {
  spend(1, 1);
  // Two minutes later it is 1 June: the first cost leaves both the day and the month but stays
  // with its conversation. No conversation 1 has to exist, as usage rows have no foreign key.
  clock += 120_000;
  spend(1, 0.5);
  expect([store.costToday(), store.costThisMonth(), store.costOf(1)]).toEqual([0.5, 0.5, 1.5]);
});

test("the conversation that changed last comes first; a new title changes no time", () => {
  const [a, b] = [store.create("a"), store.create("b")];
  const order = () => store.list().map(({ id }) => id);
  // Both have the same time, so the higher id comes first.
  expect(order()).toEqual([b.id, a.id]);
  clock += 1000;
  store.append(a.id, { role: "user", content: "Hi" });
  clock += 1000;
  store.rename(b.id, "x".repeat(150));
  expect(order()).toEqual([a.id, b.id]);
  expect(store.get(b.id)?.title).toBe("x".repeat(120));
});

test("thinking goes, the rest of a reply stays", () => {
  const { id } = store.create();
  const thinking = { type: "thinking", thinking: "hm", signature: "s" } as const;
  const text = { type: "text", text: "Hello" } as const;
  store.append(id, { role: "user", content: [text] });
  store.append(id, { role: "assistant", content: [thinking, text] });
  store.append(id, { role: "assistant", content: [thinking, { type: "redacted_thinking", data: "d" }] });
  // One block goes from the first reply and two from the second. The latter would be left empty,
  // so it gets a "…" as text.
  expect(store.dropThinking(id)).toBe(3);
  expect(store.messages(id).map(({ content }) => content)).toEqual([[text], [text], [{ type: "text", text: "…" }]]);
  expect(store.dropThinking(id)).toBe(0);
});

test("a reply is priced by its model, or by its family", () => {
  const tokens = { input_tokens: 1000, cache_creation_input_tokens: 2000, cache_read_input_tokens: 10_000 };
  expect(usageRow("claude-sonnet-5-5", { ...tokens, output_tokens: 500 }).cost_usd).toBeCloseTo(0.013, 10);
  // None of these is known by its full name. "constructor" is also a property that plain objects
  // inherit, and must still get the fallback price.
  const prices = ["claude-sonnet-9", "x-haiku", "claude-opus-1", "constructor"].map(priceFor);
  expect(prices.map(({ price, known }) => [price.input, known])).toEqual([
    [3, false],
    [0.1, false],
    [5, false],
    [10, false],
  ]);
});
