import type { ModelInfo } from "@anthropic-ai/sdk/resources/models";
import { MODEL_ID } from "../../shared/ai-presets.ts";
import type { ModelList, ModelOption } from "../../shared/chat.ts";
import { locale, t } from "../../shared/i18n/t.ts";
import { anthropicClient } from "./client.ts";
import { explain } from "./errors.ts";
import { priceFor } from "./prices.ts";

const PAGE = 100;
const TIME_LIMIT_MS = 15_000;

function option(id: string, name: string): ModelOption {
  const { price, known } = priceFor(id);
  return { id, name, input: price.input, output: price.output, priceKnown: known };
}

const BUILTIN_MODELS: readonly ModelOption[] = [
  option("claude-haiku-5-5", "Claude Haiku 5.5"),
  option("claude-sonnet-5-5", "Claude Sonnet 5.5"),
];

const builtin = (note?: string): ModelList => ({ models: [...BUILTIN_MODELS], source: "builtin", note });

/** The chat lets its user choose between two efforts, so the model must know both. */
function usable({ id, capabilities }: Pick<ModelInfo, "id" | "capabilities">): boolean {
  if (!MODEL_ID.test(id)) return false;
  if (!capabilities) return priceFor(id).known;
  const { supported, medium, high } = capabilities.effort;
  return supported && medium.supported && high.supported;
}

/** The Anthropic models that the chat can use, cheapest first. */
export class ModelCatalog {
  readonly #baseURL: string | undefined;
  #kept: { key: string; list: ModelList } | undefined;

  /** `baseURL`: where the models are listed, if not at Anthropic. */
  constructor(baseURL?: string) {
    this.#baseURL = baseURL;
  }

  async list(key: string | undefined, refresh: boolean): Promise<ModelList> {
    if (!key) return builtin();
    if (this.#kept?.key === key && !refresh) return this.#kept.list;
    try {
      const models = await this.#fetch(key);
      if (models.length === 0) {
        return builtin(t("Anthropic tidak mengembalikan model yang cocok untuk asisten. Menampilkan pilihan bawaan."));
      }
      const list: ModelList = { models, source: "api" };
      this.#kept = { key, list };
      return list;
    } catch (error) {
      return builtin(t("Daftar model dari Anthropic belum bisa dimuat. {why}", { why: explain(error) }));
    }
  }

  clear(): void {
    this.#kept = undefined;
  }

  async #fetch(key: string): Promise<ModelOption[]> {
    const client = anthropicClient(key, this.#baseURL, { maxRetries: 1, timeout: TIME_LIMIT_MS });
    const models = new Map<string, ModelOption>();
    for await (const model of client.models.list({ limit: PAGE })) {
      if (usable(model)) models.set(model.id, option(model.id, model.display_name || model.id));
    }
    return [...models.values()].sort(
      (a, b) => a.input - b.input || a.output - b.output || a.name.localeCompare(b.name, locale()),
    );
  }
}
