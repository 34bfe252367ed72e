/*
 * Cuts conversations built in memory with historyWindow and checks which questions and tool
 * results would still be sent. Sizes are chosen against the 240,000 characters that earlier
 * questions may take, so a change of that room or of its steps changes which results are expected
 * to go.
 */
import { expect, test } from "vitest";
import { blocksOf } from "./history.ts";
import { historyWindow } from "./history-window.ts";
import type { ChatMessage } from "./store.ts";

const question = (text: string): ChatMessage => ({ role: "user", content: [{ type: "text", text }] });
const answer = (text: string): ChatMessage => ({
  role: "assistant",
  content: [
    { type: "thinking", thinking: "hm", signature: "s" },
    { type: "text", text },
  ],
});
/**
 * Each call has the same id, so a result belongs to the latest call before it.
 */
const call = (name: string, content: string): ChatMessage[] => [
  { role: "assistant", content: [{ type: "tool_use", id: "call_0", name, input: {} }] },
  { role: "user", content: [{ type: "tool_result", tool_use_id: "call_0", content }] },
];
const asked = (name: string, size: number) => [question("?"), ...call(name, "x".repeat(size)), answer("!")];
const resultsIn = (messages: ChatMessage[]) =>
  messages
    .flatMap(({ content }) => blocksOf(content))
    .flatMap((block) => (block.type === "tool_result" ? [String(block.content)] : []));

// What goes is rounded up to steps of half the window: 21 questions are one over 20, so 10 go and
// 11 stay; 31 are 11 over, so 20 go.
test.each([
  [20, 20, 20],
  [20, 21, 11],
  [20, 30, 20],
  [20, 31, 11],
  [1, 5, 1],
  [0, 50, 50],
])("a window of %i over %i questions sends the last %i, and says that there were others", (turns, count, sent) => {
  const messages = Array.from({ length: count }, (_, i) => [question(`${i}`), answer("a")]).flat();
  const window = historyWindow(messages, turns);
  expect(window).toHaveLength(2 * sent);
  expect(blocksOf(window.at(-2)!.content).at(-1)).toEqual({ type: "text", text: `${count - 1}` });
  expect(window[1]?.content).toHaveLength(sent === count ? 2 : 1);
  expect(JSON.stringify(window).split("Bagian awal percakapan ini tidak dikirim lagi")).toHaveLength(
    sent === count ? 1 : 2,
  );
});

test("of what earlier questions have read the oldest goes; what was done and the newest question stay whole", () => {
  const earlier = [
    ...asked("preview_order", 5000),
    ...Array.from({ length: 5 }, () => asked("get_candles", 50_000)).flat(),
  ];
  const last = [
    question("And now?"),
    ...Array.from({ length: 6 }, () => call("get_candles", "y".repeat(60_000))).flat(),
  ];
  // Over 255,000 characters stand before the newest question, more than the room of 240,000. One
  // step of 120,000 must go, and it takes three results of 50,000 to cover that.
  const sent = historyWindow([...earlier, ...last], 20);
  const gone = expect.stringContaining("call the tool again");
  const whole = "x".repeat(50_000);
  expect(resultsIn(sent)).toEqual(["x".repeat(5000), gone, gone, gone, whole, whole, ...resultsIn(last)]);
  expect(sent).toHaveLength(earlier.length + last.length);
  // The room is now 60,000 with steps of 30,000, so 210,000 must go and four results fall just
  // short of it.
  const refused = resultsIn(historyWindow([...earlier, ...last], 20, 1));
  expect(refused).toEqual(["x".repeat(5000), gone, gone, gone, gone, gone, ...resultsIn(last)]);
  // The service keeps the beginning in its cache.
  const next = historyWindow([...earlier, ...last, answer("Up."), ...asked("get_candles", 50_000)], 20);
  // The fifth result isn't compared: it goes now, since the question that was newest counts as an
  // earlier one.
  expect(resultsIn(next).slice(0, 4)).toEqual(resultsIn(sent).slice(0, 4));
});

test("a whole conversation never outgrows the model: once texts alone take too much, the oldest questions go", () => {
  const messages = Array.from({ length: 400 }, (_, i) => [question(`${i}`), answer("a".repeat(2000))]).flat();
  const window = historyWindow(messages, 0);
  expect(JSON.stringify(window).length).toBeLessThan(120_000);
  expect(JSON.stringify(window).length).toBeGreaterThan(60_000);
  expect(blocksOf(window[0].content)[0]).toMatchObject({ text: expect.stringContaining("tidak dikirim lagi") });
  // One more question raises the excess from about 699,000 to 701,000. Both round up to 720,000,
  // so the window begins at the same question.
  expect(window.slice(1)).toEqual(historyWindow([...messages, question("400")], 0).slice(1, -1));
});
