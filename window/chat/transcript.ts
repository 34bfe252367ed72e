import type { ChatTranscriptItem, ToolStep } from "../../shared/chat.ts";

type Items = readonly ChatTranscriptItem[];

export function withText(items: Items, delta: string): Items {
  const last = items.at(-1);
  if (last?.kind !== "assistant") return [...items, { kind: "assistant", text: delta }];
  return items.with(-1, { kind: "assistant", text: last.text + delta });
}

/** Some models write their thinking in front of the answer. */
export const withoutThinking = (text: string): string => text.replace(/^\s*<think>.*?(<\/think>\s*|$)/s, "");

export const withoutText = (items: Items): Items => (items.at(-1)?.kind === "assistant" ? items.slice(0, -1) : items);

/**
 * Adds a step, or updates the one with its id. Some services reuse ids in every reply, so only a step that still runs
 * is updated, or one that was shown as stopped and has ended after all.
 */
export function withStep(items: Items, step: ToolStep): Items {
  const last = (fits: (item: ToolStep) => boolean) =>
    items.findLastIndex((item) => item.kind === "tool" && item.id === step.id && fits(item));
  const running = last(({ status }) => status === "running");
  const at = running < 0 && step.status !== "running" ? last(({ status }) => status === "error") : running;
  const item: ChatTranscriptItem = { kind: "tool", ...step };
  return at < 0 ? [...items, item] : items.with(at, item);
}
