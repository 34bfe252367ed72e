import { AI_PRESETS, isLocalUrl, MAX_PROVIDER_PRICE, sameServer } from "../../shared/ai-presets.ts";
import type { AiProvider, AiProviderView, KeyStatus, ModelList } from "../../shared/chat.ts";
import { PROVIDER_ADDRESS_FORMAT } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { AI_PROVIDER } from "../settings/schema.ts";
import { providerClient } from "./client.ts";
import { explainOther, explainStatus, withoutKey } from "./errors.ts";
import { type KeyStore, MAX_KEY, NO_ENCRYPTION } from "./keys.ts";
import { checkOpenAi, type OpenAiBridge } from "./openai-bridge.ts";
import type { Upstream } from "./openai-bridge-ask.ts";
import { providerEnv } from "./session-env.ts";
import { trialQuestion } from "./trial-question.ts";

/** Stands for the key of a service on this computer that takes none. */
const LOCAL_KEY = "local";
const CHECK_LIMIT_MS = 30_000;

/** The service that the user put in Anthropic's place, as clients of the Messages protocol reach it. */
export interface ProviderInUse {
  name: string;
  baseURL: string;
  key: string;
  model: string;
  fastModel: string;
  chatModel: string;
  /** USD for a million tokens. */
  priceIn: number;
  priceOut: number;
  /** The chat offers its core tools only. */
  core: boolean;
}

interface ProviderHooks {
  record: () => AiProvider;
  save: (record: AiProvider) => void;
  keys: KeyStore;
  /** None when it could not start. */
  bridge: () => Pick<OpenAiBridge, "url" | "secret"> | undefined;
  /** Another service answers from now on. */
  changed: () => void;
  log: (...parts: unknown[]) => void;
}

/** What users call the service: without the plan that a preset's name may go on with. */
export function providerName(preset: string, baseURL: string): string {
  const name = AI_PRESETS.find(({ id }) => id === preset)?.name;
  if (name) return name.split(",")[0]!.replace("(lokal)", t("(lokal)"));
  return URL.canParse(baseURL) ? new URL(baseURL).host : baseURL;
}

export function providerModels({ model, fastModel, priceIn, priceOut }: ProviderInUse): ModelList {
  const models = [...new Set([model, fastModel])];
  return {
    models: models.map((id) => ({ id, name: id, input: priceIn, output: priceOut, priceKnown: true })),
    source: "builtin",
  };
}

/** One short question; answers what is wrong, for the user. */
async function checkProvider(name: string, baseURL: string, key: string, model: string): Promise<string | undefined> {
  const client = providerClient(baseURL, key, { maxRetries: 0, timeout: CHECK_LIMIT_MS });
  try {
    await client.messages.create(trialQuestion(model));
    return undefined;
  } catch (error) {
    return withoutKey(explainOther(name, error), key);
  }
}

/** The form as the window sent it, in the record's terms. */
function readForm(form: unknown) {
  const fields = recordOf(form);
  const text = (value: unknown) => (typeof value === "string" ? value.trim() : "");
  const price = (value: unknown) =>
    typeof value === "number" && value >= 0 && value <= MAX_PROVIDER_PRICE ? value : 0;
  const model = text(fields.model);
  return {
    key: text(fields.key),
    record: {
      kind: "custom",
      preset: text(fields.preset).slice(0, 40),
      baseURL: text(fields.baseURL).replace(/\/+$/, ""),
      model,
      fastModel: text(fields.fastModel) || model,
      priceIn: price(fields.priceIn),
      priceOut: price(fields.priceOut),
      protocol: fields.protocol === "openai" ? "openai" : "anthropic",
      tools: fields.tools === "core" ? "core" : "all",
    } satisfies Partial<AiProvider>,
  };
}

/** Which service answers the chat, the AI team, the watches and the AI in the terminal. */
export class AiProviders {
  readonly #hooks: ProviderHooks;

  constructor(hooks: ProviderHooks) {
    this.#hooks = hooks;
  }

  /** None while Anthropic answers. */
  customProvider(): ProviderInUse | undefined {
    const { record, bridge } = this.#hooks;
    const { protocol, preset, baseURL, model, fastModel, chatUse, priceIn, priceOut, tools } = record();
    const key = this.#key();
    if (!key) return undefined;
    const reached = protocol === "openai" ? bridge() : { url: baseURL, secret: key };
    if (!reached?.url) return undefined;
    const fast = fastModel || model;
    return {
      name: providerName(preset, baseURL),
      baseURL: reached.url,
      key: reached.secret,
      model,
      fastModel: fast,
      chatModel: chatUse === "fast" ? fast : model,
      priceIn,
      priceOut,
      core: tools === "core",
    };
  }

  /** Where the translator for chat completions sends its requests. */
  upstream(): Upstream | undefined {
    const { protocol, baseURL } = this.#hooks.record();
    const key = protocol === "openai" ? this.#key() : undefined;
    return key === undefined ? undefined : { baseURL, key: sentKey(baseURL, key) };
  }

  /** For the AI command-line sessions. */
  providerSessionEnv(): Record<string, string> | undefined {
    const provider = this.customProvider();
    return provider && providerEnv(provider);
  }

  aiProviderView(): AiProviderView {
    const { chatUse, ...record } = this.#hooks.record();
    const { present, last4, encryption } = this.providerKeyStatus();
    const shown = present && last4 !== null;
    return {
      ...record,
      kind: this.customProvider() ? "custom" : "anthropic",
      key: { present: shown, last4: shown ? last4 : null },
      encryption,
    };
  }

  providerKeyStatus(): KeyStatus {
    const { keys } = this.#hooks;
    const isLocal = (this.#key() ?? keys.get()) === LOCAL_KEY;
    return isLocal ? { ...keys.status(), present: true, last4: null } : keys.status();
  }

  /** A service on this computer needs none, so it also works on a system that can keep none. */
  #key(): string | undefined {
    const { record, keys } = this.#hooks;
    const { kind, baseURL } = record();
    if (kind !== "custom") return undefined;
    return keys.get() ?? (!keys.status().encryption && isLocalUrl(baseURL) ? LOCAL_KEY : undefined);
  }

  /** Nothing is stored before the service has answered for each model. */
  async aiProviderSave(form: unknown): Promise<IpcResult<AiProviderView>> {
    const { record: current, keys, changed, log } = this.#hooks;
    const { key: typed, record } = readForm(form);
    const { preset, baseURL, model, fastModel, protocol, tools } = record;
    const { shape } = AI_PROVIDER;
    if (!baseURL || !shape.baseURL.safeParse(baseURL).success) return failed(t(PROVIDER_ADDRESS_FORMAT));
    const models = [...new Set([model, fastModel])];
    if (!models.every((name) => name && shape.model.safeParse(name).success)) {
      return failed(t("Nama model tidak dikenali. Tulis persis seperti di dokumen penyedianya, misalnya qwen4-max."));
    }
    if (typed.length > MAX_KEY || /\s/.test(typed)) return failed(t("Format key tidak dikenali."));
    // A key goes to no other server than the one it was typed for.
    const kept = sameServer(baseURL, current().baseURL) ? keys.get() : undefined;
    const key = typed || kept || (isLocalUrl(baseURL) ? LOCAL_KEY : "");
    if (!key) return failed(t("Isi API key penyedia ini dulu."));
    if (key !== LOCAL_KEY && !keys.status().encryption) return failed(t(NO_ENCRYPTION));

    const name = providerName(preset, baseURL);
    for (const tried of models) {
      const why = await (protocol === "openai"
        ? checkOther(name, { baseURL, key: sentKey(baseURL, key) }, tried)
        : checkProvider(name, baseURL, key, tried));
      if (why) return failed(tried === model ? why : t('Model cepat "{model}": {why}', { model: tried, why }));
    }
    try {
      this.#store({ ...record, chatUse: current().chatUse }, key);
    } catch (error) {
      return failed((error as Error).message);
    }
    changed();
    log("ai provider: custom", JSON.stringify({ preset, baseURL, model, fastModel, protocol, tools }));
    return { ok: true, data: this.aiProviderView() };
  }

  /** Back to Anthropic; the form keeps its fields. */
  aiProviderOff(forget: boolean): AiProviderView {
    const { record, save, keys, changed, log } = this.#hooks;
    save({ ...record(), kind: "anthropic" });
    if (forget) keys.remove();
    changed();
    log("ai provider: anthropic", ...(forget ? ["(key removed)"] : []));
    return this.aiProviderView();
  }

  /** In this order no crash leaves the key of one service with the address of another. */
  #store(record: AiProvider, key: string): void {
    const { keys, save } = this.#hooks;
    const old = keys.get();
    if (key === old) {
      save(record);
      return;
    }
    keys.remove();
    try {
      save(record);
    } catch (error) {
      if (old) keys.put(old);
      throw error;
    }
    keys.put(key);
  }
}

const sentKey = (baseURL: string, key: string): string => (key === LOCAL_KEY && isLocalUrl(baseURL) ? "" : key);

async function checkOther(name: string, upstream: Upstream, model: string): Promise<string | undefined> {
  const problem = await checkOpenAi(upstream, model);
  return problem && explainStatus(name, problem.status, problem.message);
}
