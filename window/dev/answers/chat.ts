/*
 * Answers the chat's calls for its key, models, settings and provider with fixed values; only the
 * scene "first" changes one, by reporting no key.
 */
import type { WindowApi } from "../../../shared/api.ts";
import { scene } from "../fake-api.ts";

/**
 * Both the only model offered and the one chosen in the settings, so the choice is always in the
 * list.
 */
const MODEL = { id: "claude-sonnet-5-5", name: "Claude Sonnet 5.5", input: 3, output: 15, priceKnown: true };

export const api: Partial<WindowApi> = {
  keyStatus: async () => ({ present: !scene("first"), last4: "a1b2", encryption: true }),
  chatList: async () => [],
  chatModels: async () => ({ models: [MODEL], source: "builtin" }),
  chatSettings: async () => ({
    model: MODEL.id,
    effort: "medium",
    dailyLimitUsd: 0,
    monthlyLimitUsd: 0,
    historyTurns: 20,
  }),
  aiProvider: async () => ({
    ...{ kind: "anthropic", preset: "qwen-payg", protocol: "anthropic", tools: "all", encryption: true },
    ...{ baseURL: "", model: "", fastModel: "", priceIn: 0, priceOut: 0, key: { present: false, last4: null } },
  }),
};
