import type { ChatTranscriptItem, ToolStep } from "../../shared/chat.ts";

type Items = readonly ChatTranscriptItem[];

export function withText(items: Items, delta: string): Items {
  const last = items.at(-1);
  if (last?.kind !== "assistant") return [...items, { kind: "assistant", text: delta }];
  return items.with(-1, { kind: "assistant", text: last.text + delta });
}

export const withoutText = (items: Items): Items => (items.at(-1)?.kind === "assistant" ? items.slice(0, -1) : items);

/** Some services number their calls anew in every reply: only a step that still runs can be the same one. */
export function withStep(items: Items, step: ToolStep): Items {
  const at = items.findLastIndex((item) => item.kind === "tool" && item.id === step.id && item.status === "running");
  const item: ChatTranscriptItem = { kind: "tool", ...step };
  return at < 0 ? [...items, item] : items.with(at, item);
}
