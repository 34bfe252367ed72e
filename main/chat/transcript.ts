import { z } from "zod";
import { readJson } from "../../core/store/json.ts";
import { CHANGING_TOOLS, DATA_TOOLS, PREVIEW_TOOLS, SENDING_TOOLS } from "../../core/tools/rights.ts";
import type { UndoPart } from "../../core/tools/tool.ts";
import type { ChatTranscriptItem, ToolStep } from "../../shared/chat.ts";
import { deedOf } from "../../shared/deed.ts";
import { t } from "../../shared/i18n/t.ts";
import { isRecord, recordOf } from "../../shared/is-record.ts";
import type { ConfirmResult } from "../../shared/orders.ts";
import { ALERT_TOOLS, detailOf, undeletedText, wasUntaken } from "../ai/activity-outcome.ts";
import { claimsDeed } from "./claims.ts";
import { blocksOf, questionIn, unknownText } from "./history.ts";
import { pricesOf } from "./prepared.ts";
import type { ChatMessage } from "./store.ts";

type StepEnd = Omit<ToolStep, "id" | "name" | "input">;

/** Of one of the orders or closes that a press has sent; of an unknown one the step itself tells. */
function answerOf(answer: unknown): NonNullable<ToolStep["answers"]> {
  const { result, error, fate, why } = recordOf(answer);
  if (isRecord(result)) return [{ ok: true, data: answer as ConfirmResult }];
  if (typeof error !== "string" || fate === "unknown") return [];
  return [{ ok: false, error, fate: "refused", ...(Array.isArray(why) && { why }) }];
}

/** Of a previewed order: what tells it from others, and what became of it later. */
function previewOf(answered: Record<string, unknown>): Partial<StepEnd> {
  const { order, account, about, confirm_token: token } = answered;
  if (typeof order !== "string") return {};
  return {
    deed: deedOf({ about: { action: String(recordOf(about).action) } }),
    ...(typeof account === "string" && { account }),
    detail: pricesOf(answered) || undefined,
    preview: order,
    ...(typeof token === "string" && { token }),
  };
}

/** How an answered step ended: what it was about, a report to open, a previewed order to look at. */
export function endOf(tool: string, answer: () => unknown): StepEnd {
  const read = () => recordOf(answer());
  const detail = detailOf(tool, read);
  const end: StepEnd = { status: "ok", ...(detail && { detail }) };
  if (wasUntaken(tool, read)) {
    const error = t("Aplikasi menahannya, jadi tidak ada yang dikirim atau diubah.");
    const { why } = read();
    return { ...end, status: "error", error, ...(Array.isArray(why) && { why }) };
  }
  const undeleted = undeletedText(tool, read);
  if (undeleted) return { ...end, status: "error", error: undeleted };
  if (tool.startsWith("ui_")) {
    const { fate, answers, slip } = read();
    const told = Array.isArray(answers) ? answers.flatMap(answerOf) : [];
    return {
      ...end,
      ...(fate === "unknown" && { status: "error", error: t("Order mungkin sudah terkirim: periksa posisi Anda") }),
      ...(told.length > 0 && { answers: told }),
      ...previewOf(recordOf(slip)),
    };
  }
  const previews = PREVIEW_TOOLS.has(tool);
  if (!previews && !ALERT_TOOLS.has(tool) && !tool.startsWith("render_")) return end;
  const answered = read();
  const { file, account } = answered;
  if (typeof account === "string") end.account = account;
  if (previews) return { ...end, ...previewOf(answered) };
  return typeof file === "string" ? { ...end, file } : end;
}

const parsed = (text: unknown): unknown => typeof text === "string" && readJson(z.unknown(), text, undefined);

/** What had begun to change something may have done so. Its AI is told the same. */
const stoppedText = (tool: string): string =>
  CHANGING_TOOLS.has(tool) && !PREVIEW_TOOLS.has(tool) ? unknownText() : t("Dihentikan.");

/** All that has come since the last question. */
export const lastAnswer = (items: ChatTranscriptItem[]): ChatTranscriptItem[] =>
  items.slice(items.findLastIndex(({ kind }) => kind === "user") + 1);

/** Whether an answer has done more than read. */
export const hasActed = (answer: ChatTranscriptItem[]): boolean =>
  answer.some((item) => item.kind === "tool" && CHANGING_TOOLS.has(item.name));

const ARRANGES: ReadonlySet<UndoPart | undefined> = new Set(["tasks", "watches", "routines"]);

/** Whether an answer has done anything to orders or positions, or to what opens them later. A click may have done so. */
export const hasTraded = (answer: ChatTranscriptItem[]): boolean =>
  answer.some(
    (item) =>
      item.kind === "tool" &&
      (PREVIEW_TOOLS.has(item.name) ||
        SENDING_TOOLS.has(item.name) ||
        ARRANGES.has(DATA_TOOLS.get(item.name)) ||
        /^ui_|team_case|_trading$/.test(item.name)),
  );

/** Whoever reads "your stop is at 1992 now" may leave the computer. */
function noteNothingDone(items: ChatTranscriptItem[]): void {
  const answer = lastAnswer(items);
  if (hasActed(answer)) return;
  const hasLooked = answer.some(({ kind }) => kind === "tool");
  const claims = answer.some((item) => item.kind === "assistant" && claimsDeed(item.text, hasLooked));
  if (claims) items.push({ kind: "nothing done" });
}

/** A conversation as the window shows it. A step without a result was stopped, unless its answer is still `underWay`. */
export function toItems(messages: ChatMessage[], underWay = false): ChatTranscriptItem[] {
  const items: ChatTranscriptItem[] = [];
  const steps = new Map<string, ToolStep>();
  for (const { role, content, why, putBack, account, told } of messages) {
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
    }
    for (const block of blocks) {
      const step = block.type === "tool_result" && steps.get(block.tool_use_id);
      if (!step) continue;
      const result = block.content;
      const end: StepEnd = block.is_error
        ? { status: "error", error: typeof result === "string" ? result : "", why: why?.[step.id], account }
        : endOf(step.name, () => parsed(result));
      Object.assign(step, end);
    }
    const question = role === "user" && questionIn(content);
    if (question) noteNothingDone(items);
    if (question) items.push({ kind: "user", text: question.text, ...(account && { account }) });
    if (told) items.push({ kind: "told", text: told });
    if (putBack) items.push({ kind: "put back", what: putBack });
  }
  if (!underWay) noteNothingDone(items);
  const ended = underWay ? items.findLastIndex(({ kind }) => kind === "user") : items.length;
  for (const item of items.slice(0, ended)) {
    if (item.kind === "tool" && item.status === "running") {
      Object.assign(item, { status: "error", error: stoppedText(item.name) });
    }
  }
  return items;
}
