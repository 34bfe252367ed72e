import type { ContentBlockParam, ToolResultBlockParam } from "@anthropic-ai/sdk/resources/messages";
import { z } from "zod";
import { readJson } from "../../core/store/json.ts";
import { CHANGING_TOOLS } from "../../core/tools/rights.ts";
import { FROM_APP } from "./context.ts";
import { blocksOf, questionIn } from "./history.ts";
import { resultText } from "./result-text.ts";
import { type ChatMessage, isThinking } from "./store.ts";

/** In characters: what earlier questions may take of a request, beside the tools, the newest question and its answer. */
const ROOM = 240_000;

/** Leaving out a shorter result would gain little. */
const LONG = 1000;

const LEFT_OUT =
  "Left out here, since the conversation has grown too long. If you need this, call the tool again: tell none of it from memory.";

/** Always Indonesian, as the notes before the questions are. */
const NOT_SENT = `${FROM_APP} Bagian awal percakapan ini tidak dikirim lagi kepada Anda, tetapi pengguna masih bisa membacanya. Bila ditanya tentang itu, katakan bahwa Anda tidak bisa melihatnya lagi: jangan menebak isinya dan jangan menyangkalnya.`;

const isQuestion = ({ role, content }: ChatMessage): boolean => role === "user" && questionIn(content) !== undefined;

/**
 * How much goes of what is more than `most`. That moves in steps of half of it, so that the beginning stays the same over
 * several questions and the service can keep it in its cache.
 */
function surplus(size: number, most: number): number {
  const step = Math.max(1, Math.floor(most / 2));
  return Math.ceil(Math.max(0, size - most) / step) * step;
}

type Reading = ToolResultBlockParam & { content: string };

/** The long results of tools that can be called again. Those of tools that change something tell what was done. */
function readingsIn(blocks: ContentBlockParam[]): (block: ContentBlockParam) => block is Reading {
  const tools = new Map<string, string>();
  const found = new Set<ContentBlockParam>();
  for (const block of blocks) {
    if (block.type === "tool_use") tools.set(block.id, block.name);
    if (block.type !== "tool_result" || typeof block.content !== "string" || block.content.length <= LONG) continue;
    if (!CHANGING_TOOLS.has(tools.get(block.tool_use_id) ?? "")) found.add(block);
  }
  return (block): block is Reading => found.has(block);
}

/** Thinking isn't sent once anything is left out. */
const sizeOf = (blocks: ContentBlockParam[]): number =>
  blocks.reduce((sum, block) => sum + (isThinking(block) ? 0 : JSON.stringify(block).length), 0);

const allOf = (messages: ChatMessage[]): ContentBlockParam[] => messages.flatMap(({ content }) => blocksOf(content));

type Shorter = Map<ContentBlockParam, ContentBlockParam>;

/** Leaves out the oldest results until the rest has room. */
function leftOut(blocks: ContentBlockParam[], readings: Reading[], room: number): Shorter {
  const shorter: Shorter = new Map();
  let excess = surplus(sizeOf(blocks), room);
  for (const reading of readings) {
    if (excess <= 0) break;
    shorter.set(reading, { ...reading, content: LEFT_OUT });
    excess -= sizeOf([reading]);
  }
  return shorter;
}

/** Shortens each to its share of the room, since a model that compares them needs something of all. */
function shared(readings: Reading[], room: number): Shorter {
  const most = room / readings.length;
  return new Map(
    readings.map((reading) => {
      const answer = readJson(z.unknown(), reading.content, reading.content);
      return [reading, { ...reading, content: resultText(answer, most) }];
    }),
  );
}

/**
 * The last `turns` questions and what followed each; 0 for all. Where the earlier ones take more than their room, their
 * oldest results are left out, and whole questions once their texts alone take half of it. `shortened`: how often all that
 * was still too long for the service. Each time a quarter is left of that room; from the second time on the newest
 * question's own results are shortened as well.
 */
export function historyWindow(messages: ChatMessage[], turns: number, shortened = 0): ChatMessage[] {
  const room = ROOM / 4 ** shortened;
  const questions = messages.flatMap((message, at) => (isQuestion(message) ? [at] : []));
  const newest = questions.at(-1) ?? 0;
  const isReading = readingsIn(allOf(messages));
  const textSize = (from: number, to: number) =>
    sizeOf(allOf(messages.slice(from, to)).filter((block) => !isReading(block)));

  let dropped = turns > 0 ? Math.min(surplus(questions.length, turns), questions.length - 1) : 0;
  for (let excess = surplus(textSize(questions[dropped], newest), room / 2); excess > 0; dropped++) {
    excess -= textSize(questions[dropped], questions[dropped + 1]);
  }
  const start = dropped > 0 ? questions[dropped] : 0;

  const earlier = allOf(messages.slice(start, newest));
  const latest = shortened > 1 ? allOf(messages.slice(newest)).filter(isReading) : [];
  const shorter = new Map([...leftOut(earlier, earlier.filter(isReading), room), ...shared(latest, 4 * room)]);
  if (start === 0 && shorter.size === 0) return messages;

  return messages.slice(start).map(({ role, content }, at) => {
    // Thinking is bound to all that was sent before it.
    const blocks = blocksOf(content).filter((block) => !isThinking(block));
    const sent = blocks.map((block) => shorter.get(block) ?? block);
    return { role, content: start > 0 && at === 0 ? [{ type: "text", text: NOT_SENT }, ...sent] : sent };
  });
}
