import { z } from "zod";
import { readJson } from "../../core/store/json.ts";
import { PREVIEW_TOOLS } from "../../core/tools/rights.ts";
import type { ChatTranscriptItem, ToolStep } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import { blocksOf } from "./history.ts";
import type { ChatMessage } from "./store.ts";

/** What the window offers beside a step: a report to open, a previewed order to look at. */
export function offerOf(tool: string, answer: () => unknown): Pick<ToolStep, "file" | "preview" | "account" | "token"> {
  const previews = PREVIEW_TOOLS.has(tool);
  if (!previews && !tool.startsWith("render_")) return {};
  const { file, order, account, confirm_token: token } = recordOf(answer());
  if (!previews) return typeof file === "string" ? { file } : {};
  if (typeof order !== "string") return {};
  return {
    preview: order,
    ...(typeof account === "string" && { account }),
    ...(typeof token === "string" && { token }),
  };
}

const parsed = (text: unknown): unknown => typeof text === "string" && readJson(z.unknown(), text, undefined);

/** A conversation as the window shows it. A step without a result was stopped, unless its answer is still `underWay`. */
export function toItems(messages: ChatMessage[], underWay = false): ChatTranscriptItem[] {
  const items: ChatTranscriptItem[] = [];
  const steps = new Map<string, ToolStep>();
  for (const { role, content } of messages) {
    const blocks = blocksOf(content);
    if (role === "assistant") {
      for (const block of blocks) {
        if (block.type === "text" && block.text.trim()) items.push({ kind: "assistant", text: block.text });
        if (block.type !== "tool_use") continue;
        const { id, name } = block;
        const step: ChatTranscriptItem & ToolStep = {
          kind: "tool",
          id,
          name,
          input: recordOf(block.input),
          status: "running",
        };
        steps.set(id, step);
        items.push(step);
      }
      continue;
    }
    for (const block of blocks) {
      const step = block.type === "tool_result" && steps.get(block.tool_use_id);
      if (!step) continue;
      const result = block.content;
      if (block.is_error) Object.assign(step, { status: "error", error: typeof result === "string" ? result : "" });
      else
        Object.assign(
          step,
          { status: "ok" },
          offerOf(step.name, () => parsed(result)),
        );
    }
    // The context note stands before the question.
    const question = blocks.findLast((block) => block.type === "text");
    if (question) items.push({ kind: "user", text: question.text });
  }
  const ended = underWay ? items.findLastIndex(({ kind }) => kind === "user") : items.length;
  for (const item of items.slice(0, ended)) {
    if (item.kind === "tool" && item.status === "running") {
      Object.assign(item, { status: "error", error: t("Dihentikan.") });
    }
  }
  return items;
}
