import type { UiPermission, UiPermissionKind, UiPermissions } from "./settings.ts";

/** A service that the user can choose behind the chat, the AI team and the watches. */
interface AiPreset {
  id: string;
  name: string;
  baseURL: string;
  model: string;
  /** For light turns. */
  fastModel: string;
  /** Without it the address speaks the Anthropic Messages protocol. */
  protocol?: "openai";
  /** Runs on this computer and takes no key. */
  local?: true;
  /** The hint of the form: each workspace may have its own address, or a plan for coding tools only. */
  note?: "workspace" | "coding";
}

export const AI_PRESETS: readonly AiPreset[] = [
  {
    id: "qwen-payg",
    name: "Qwen, Model Studio (bayar per token)",
    baseURL: "https://dashscope-intl.aliyuncs.com/apps/anthropic",
    model: "qwen3.7-max",
    fastModel: "qwen3.6-flash",
    note: "workspace",
  },
  {
    id: "qwen-coding",
    name: "Qwen, Coding Plan",
    baseURL: "https://coding-intl.dashscope.aliyuncs.com/apps/anthropic",
    model: "qwen3.7-plus",
    fastModel: "qwen3.7-plus",
    note: "coding",
  },
  {
    id: "qwen-token",
    name: "Qwen, Token Plan",
    baseURL: "https://token-plan.ap-southeast-1.maas.aliyuncs.com/apps/anthropic",
    model: "qwen4-max",
    fastModel: "qwen3.6-flash",
    note: "coding",
  },
  {
    id: "deepseek",
    name: "DeepSeek",
    baseURL: "https://api.deepseek.com/anthropic",
    model: "deepseek-v4-pro",
    fastModel: "deepseek-flash",
  },
  {
    id: "kimi",
    name: "Kimi (Moonshot AI)",
    baseURL: "https://api.moonshot.ai/anthropic",
    model: "kimi-k3",
    fastModel: "kimi-k3",
  },
  {
    id: "glm",
    name: "GLM (Z.ai)",
    baseURL: "https://api.z.ai/api/anthropic",
    model: "glm-5.3",
    fastModel: "glm-5.3-flash",
  },
  {
    id: "minimax",
    name: "MiniMax",
    baseURL: "https://api.minimax.io/anthropic",
    model: "MiniMax-M3.1-Flash",
    fastModel: "MiniMax-M3.1-Flash",
  },
  {
    id: "openai",
    name: "OpenAI (GPT)",
    baseURL: "https://api.openai.com/v1",
    model: "gpt-5.6-terra",
    fastModel: "gpt-5.6-terra",
    protocol: "openai",
  },
  {
    id: "gemini",
    name: "Google Gemini",
    baseURL: "https://generativelanguage.googleapis.com/v1beta/openai",
    model: "gemini-4-carbon",
    fastModel: "gemini-4-hydrogen",
    protocol: "openai",
  },
  {
    id: "openrouter",
    name: "OpenRouter",
    baseURL: "https://openrouter.ai/api/v1",
    model: "",
    fastModel: "",
    protocol: "openai",
  },
  {
    id: "ollama",
    name: "Ollama (lokal)",
    baseURL: "http://localhost:11434",
    model: "qwen3.5",
    fastModel: "qwen3.5",
    local: true,
  },
  {
    id: "lmstudio",
    name: "LM Studio (lokal)",
    baseURL: "http://localhost:1234",
    model: "openai/gpt-oss-20b",
    fastModel: "openai/gpt-oss-20b",
    local: true,
  },
  { id: "other", name: "", baseURL: "", model: "", fastModel: "" },
];

/** A model name as other services write it. */
export const PROVIDER_MODEL = /^[A-Za-z0-9][A-Za-z0-9._:/[\]-]{0,79}$/;
export const MODEL_ID = /^claude-[a-z0-9][a-z0-9.-]{0,79}$/;
/** The key travels to this address, so plain http goes to this computer only. */
export const PROVIDER_URL =
  /^(https:\/\/[A-Za-z0-9.-]+|http:\/\/(127\.0\.0\.1|localhost))(:\d+)?(\/[A-Za-z0-9._~/-]*)?$/;

export const isLocalUrl = (url: string): boolean => /^https?:\/\/(127\.0\.0\.1|localhost)(:\d+)?(\/|$)/.test(url);

const serverOf = (url: string) => /^https?:\/\/[^/]+/.exec(url.toLowerCase())?.[0];

/** A stored key is used again only for an address of the server that it was typed for. */
export const sameServer = (a: string, b: string): boolean => serverOf(a) !== undefined && serverOf(a) === serverOf(b);

/** USD for a million tokens. */
export const MAX_PROVIDER_PRICE = 1000;

type RiskyKind = "order" | "position" | "risk" | "terminalInput";
type AiUiPreset = Omit<UiPermissions, RiskyKind>;

/** What an AI must ask before it changes something in the window; 0 steps means no limit. */
export const AI_UI_PRESETS = {
  full: {
    look: "auto",
    chart: "auto",
    drawing: "auto",
    watchlist: "auto",
    alert: "auto",
    journal: "auto",
    export: "auto",
    language: "auto",
    scheduled: "auto",
    stepsPerMinute: 0,
    stepsPerSession: 0,
  },
  balanced: {
    look: "auto",
    chart: "auto",
    drawing: "ask",
    watchlist: "ask",
    alert: "ask",
    journal: "ask",
    export: "auto",
    language: "ask",
    scheduled: "auto",
    stepsPerMinute: 60,
    stepsPerSession: 300,
  },
  careful: {
    look: "ask",
    chart: "ask",
    drawing: "never",
    watchlist: "ask",
    alert: "ask",
    journal: "ask",
    export: "ask",
    language: "never",
    scheduled: "ask",
    stepsPerMinute: 20,
    stepsPerSession: 100,
  },
} as const satisfies Record<string, AiUiPreset>;

/** No preset touches these. */
const AI_UI_RISKY_DEFAULT = {
  order: "auto",
  position: "auto",
  risk: "never",
  terminalInput: "never",
} as const satisfies Record<RiskyKind & UiPermissionKind, UiPermission>;

/** The permissions of a new installation. */
export const PERMS_DEFAULT: UiPermissions = { ...AI_UI_PRESETS.full, ...AI_UI_RISKY_DEFAULT };
