import { errorText } from "../../shared/error-text.ts";
import { OrderError, type OrderFacts } from "../../shared/result.ts";

/** What every tool answers. A picture is one more part beside the text. */
type ToolContent = { type: "text"; text: string } | { type: "image"; data: string; mimeType: string };

/** `_meta` is the protocol's place for what is not meant for the model. */
export type ToolResult = { content: ToolContent[]; isError?: true; _meta?: { order?: OrderFacts } };

/** What a tool answers that has a picture to show beside its data. */
export class Pictured<Answer> {
  readonly answer: Answer;
  /** The PNG in base64. */
  readonly png: string;

  constructor(answer: Answer, png: string) {
    this.answer = answer;
    this.png = png;
  }
}

export function jsonResult(value: unknown): ToolResult {
  if (value instanceof Pictured) {
    const facts = { type: "text", text: JSON.stringify(value.answer, null, 2) } as const;
    return { content: [facts, { type: "image", data: value.png, mimeType: "image/png" }] };
  }
  return { content: [{ type: "text", text: JSON.stringify(value ?? null) }] };
}

export function errorResult(error: unknown): ToolResult {
  const facts = error instanceof OrderError && { _meta: { order: error.facts } };
  return { content: [{ type: "text", text: errorText(error) }], isError: true, ...facts };
}

/** What a failure tells beside its words. If a sending tool's failure names no fate, no order had left. */
export function orderFacts({ _meta }: ToolResult, sends: boolean): OrderFacts {
  const { why, account, ...order } = { fate: "refused", ..._meta?.order } as const;
  return { ...(why && { why }), ...(account && { account }), ...(sends && order) };
}

export function resultText({ content }: ToolResult): string {
  const part = content.find(({ type }) => type === "text");
  return part?.type === "text" ? part.text : "";
}

/** What the answer's text holds as JSON; the text itself when it is none. */
export function resultData(result: ToolResult): unknown {
  const text = resultText(result);
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** Spread into an answer beside its rows: empty when nothing was left out. */
type Cut = { truncated: true; total: number; note: string } | Record<never, never>;

/** The newest `limit` rows of a list that runs from oldest to newest, and a word about the rest. */
export function capRows<Row>(rows: Row[], limit: number, hint: string): { rows: Row[]; cut: Cut } {
  if (rows.length <= limit) return { rows, cut: {} };
  return { rows: rows.slice(rows.length - limit), cut: { truncated: true, total: rows.length, note: hint } };
}
