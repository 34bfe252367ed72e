import type { ContentBlockParam, TextBlockParam, ToolResultBlockParam } from "@anthropic-ai/sdk/resources/messages";
import type { ChatTranscriptItem, ToolStep } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import { wantsNoOrder, withoutSent } from "../../shared/no-order.ts";
import { takenBack } from "../../shared/takes-back.ts";
import { isCarriedOut, isDeclined } from "./prepared.ts";
import { type ChatMessage, isThinking } from "./store.ts";

export const blocksOf = (content: ChatMessage["content"]): ContentBlockParam[] =>
  typeof content === "string" ? [{ type: "text", text: content }] : content;

/** The context note stands before a question, and a note of the program may follow a tool's result. */
export function questionIn(content: ChatMessage["content"]): TextBlockParam | undefined {
  const blocks = blocksOf(content);
  return blocks[0]?.type === "tool_result" ? undefined : blocks.findLast((block) => block.type === "text");
}

/** "No, scrap that, no gold buys for me today" wants more than the cancel that it has led to. */
function withoutEnded(written: readonly string[]): string[] {
  const wantsMore = (one: string) => wantsNoOrder(`buy\n${one}`) || takenBack(one).some(({ entries }) => entries);
  return written.map((text, at) =>
    at < written.length - 1
      ? text
      : text
          .split(/(?<=[.;!?])\s|\n/)
          .filter(wantsMore)
          .join("\n"),
  );
}

const MAX_WRITTEN = 5;
const MAX_LENGTH = 2000;

/**
 * The last few messages of the user with their newest, which may only answer what the model has asked back. What was about an
 * order that they have by now, or have declined, is left out: it is no wish for the next one.
 */
export function writtenLately(items: readonly ChatTranscriptItem[], newest: string): string[] {
  let written: string[] = [];
  let steps: ToolStep[] = [];
  for (const item of [...items, { kind: "user", text: newest } as const]) {
    if (item.kind === "tool") steps.push(item);
    if (item.kind !== "user") continue;
    const opens = steps.some(({ token, deed }) => token !== undefined && deed === undefined);
    if (isDeclined(steps) || isCarriedOut(steps)) written = opens ? withoutSent(written) : withoutEnded(written);
    written.push(item.text);
    steps = [];
  }
  const last = written.filter(Boolean).slice(-MAX_WRITTEN);
  while (last.length > 1 && last.join("\n").length > MAX_LENGTH) last.shift();
  return last;
}

/** Of a tool that was at work as its turn ended. */
export const unknownText = (): string =>
  t("Dihentikan sebelum hasilnya diketahui. Mungkin sudah terjadi: periksa dulu.");

const FORM_OF_ID = /^[\w-]+$/;

/**
 * Stored messages as every service accepts them, whatever came between: a crash, a stop, or another service. Each call
 * of a tool is followed by one message that begins with its results, wherever those were stored; nobody speaks twice
 * in a row after a question without an answer; no message and no text is blank.
 * `plainIds`: the ids of another service's calls may not suit this one.
 */
export function sendable(messages: ChatMessage[], plainIds: boolean): ChatMessage[] {
  const sent: { role: ChatMessage["role"]; content: ContentBlockParam[] }[] = [];
  const waiting = new Map<string, ToolResultBlockParam>();
  const ids = new Set<string>();
  for (const { role, content } of messages) {
    const blocks = blocksOf(content);
    if (role === "assistant") {
      const results: ToolResultBlockParam[] = [];
      const said = blocks.map((block) => {
        if (block.type !== "tool_use") return block;
        const suits = !plainIds || (FORM_OF_ID.test(block.id) && !ids.has(block.id));
        const id = suits ? block.id : `call_${sent.length}_${results.length}`;
        ids.add(id);
        // What had begun goes on after a stop: its result may come later, or never after a kill.
        results.push({ type: "tool_result", tool_use_id: id, content: unknownText(), is_error: true });
        waiting.set(block.id, results.at(-1)!);
        return { ...block, id };
      });
      sent.push({ role, content: said });
      if (results.length > 0) sent.push({ role: "user", content: results });
      continue;
    }
    const rest = blocks.filter((block) => {
      if (block.type !== "tool_result") return true;
      const { tool_use_id, ...result } = block;
      const place = waiting.get(tool_use_id);
      if (place) Object.assign(place, { is_error: undefined }, result);
      return false;
    });
    const last = sent.at(-1);
    if (last?.role === "user") last.content.push(...rest);
    else if (rest.length > 0) sent.push({ role, content: rest });
  }
  return sent.map(({ role, content }) => ({ role, content: withoutBlanks(content) }));
}

const NOTHING: ContentBlockParam = { type: "text", text: "…" };

function withoutBlanks(blocks: ContentBlockParam[]): ContentBlockParam[] {
  const filled = blocks.map((block) => (block.type === "text" && block.text.trim() === "" ? NOTHING : block));
  const last = filled.at(-1);
  // A reply can be cut while the model still thinks; no service takes one that ends so.
  return !last || isThinking(last) ? [...filled, NOTHING] : filled;
}
