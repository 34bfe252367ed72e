import type { Deed } from "./deed.ts";
import type { ConfirmResult } from "./orders.ts";
import type { IpcResult, Problem } from "./result.ts";

/** In characters. */
export const MAX_CHAT_MESSAGE = 20_000;

/** The highest cost limits that can be set. */
export const MAX_DAILY_USD = 1000;
export const MAX_MONTHLY_USD = 10_000;

export interface ConversationSummary {
  id: number;
  title: string;
  updated_at: string;
}

type ToolStepStatus = "running" | "ok" | "error";

export interface ToolStep {
  id: string;
  name: string;
  input: Record<string, unknown>;
  status: ToolStepStatus;
  error?: string;
  why?: Problem["why"];
  /**
   * What the step was about, where only its answer tells that: the control that was clicked, the alert that was set, an
   * order's prices.
   */
  detail?: string;
  /** A report that the step wrote, for the window to open. */
  file?: string;
  /** One line that describes the previewed order. */
  preview?: string;
  /** What that does to what lies at the broker already. */
  deed?: Deed;
  /** The key of the account that the order or the alert is for. */
  account?: string;
  /** Tells that preview from every other: orders of different accounts or stops can have the same line. */
  token?: string;
  /** What became of that order; absent while its user may still answer it. */
  outcome?: IpcResult<ConfirmResult>;
  /** What came of each order, close or the like that a press has sent: the control tells only what was asked for. */
  answers?: IpcResult<ConfirmResult>[];
}

export type ChatTranscriptItem =
  /** `account`: the key of the one on the screen as they asked; none while that showed all of them. */
  | { kind: "user"; text: string; account?: string }
  | { kind: "assistant"; text: string }
  | ({ kind: "tool" } & ToolStep)
  /** Its user has put back here what it had changed by then. */
  | { kind: "put back"; what: readonly string[] }
  /** Why the answer before it ended there, or what their question has held. */
  | { kind: "told"; text: string }
  /** The answer before it says that something was done at the broker, and has neither prepared nor changed anything. */
  | { kind: "nothing done" };

export interface ConversationView {
  items: ChatTranscriptItem[];
  costConv: number;
  costToday: number;
  busy: boolean;
  warning?: string;
  /** Why the last question has no whole answer. */
  notice?: string;
  error?: string;
}

export type ChatStreamEvent = { conv: number } & (
  | { type: "start" }
  | { type: "title"; title: string }
  | { type: "text"; delta: string }
  /** The reply broke off and is asked for anew: its text so far is void. */
  | { type: "again" }
  | ({ type: "tool" } & ToolStep)
  | { type: "done"; costConv: number; costToday: number; notice?: string; warning?: string }
  | { type: "error"; message: string; costConv: number; costToday: number }
);

export interface ChatSettingsView {
  model: string;
  effort: "medium" | "high";
  /** 0 means no limit, as for the month. */
  dailyLimitUsd: number;
  monthlyLimitUsd: number;
  /** 0 means the whole conversation. */
  historyTurns: number;
}

export interface KeyStatus {
  present: boolean;
  last4: string | null;
  /** Whether the system can keep secrets now. */
  encryption: boolean;
  /** One is stored that can't be read, such as another computer's. */
  unreadable?: boolean;
}

export interface ModelOption {
  id: string;
  name: string;
  input: number;
  output: number;
  priceKnown: boolean;
}

export interface ModelList {
  models: ModelOption[];
  source: "api" | "builtin";
  note?: string;
}

/** What the user chose as the service behind the chat, the AI team and the watches. */
export interface AiProvider {
  kind: "anthropic" | "custom";
  preset: string;
  baseURL: string;
  model: string;
  fastModel: string;
  priceIn: number;
  priceOut: number;
  chatUse: "main" | "fast";
  protocol: "anthropic" | "openai";
  tools: "all" | "core";
}

export type AiProviderForm = Omit<AiProvider, "kind" | "chatUse"> & { key?: string };

export interface AiProviderView extends Omit<AiProvider, "chatUse"> {
  key: { present: boolean; last4: string | null };
  encryption: boolean;
}
