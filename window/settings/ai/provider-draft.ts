/*
 * Turns a saved AI provider into the text fields of a form and back. `draftOf` fills a draft from
 * the saved view, `presetFields` overwrites part of it when another service is chosen, and
 * `formOf` checks it and gives the version to send, with prices as numbers. The saved view is
 * needed again at the end, because an empty key field means something different depending on the
 * server.
 */
import { AI_PRESETS, isLocalUrl, MAX_PROVIDER_PRICE, sameServer } from "../../../shared/ai-presets.ts";
import type { AiProviderForm, AiProviderView } from "../../../shared/chat.ts";
import { PROVIDER_CODING_HINT, PROVIDER_LOCAL_HINT, PROVIDER_WORKSPACE_HINT } from "../../../shared/i18n/passages.ts";
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { dollarsText, typedDollars } from "./dollars.ts";

/** The form's fields as they are typed. */
export interface ProviderDraft extends Omit<AiProviderForm, "priceIn" | "priceOut"> {
  /**
   * Only what was typed now. The view tells no more of a stored key than its last four characters,
   * so a draft starts with this empty.
   */
  key: string;
  priceIn: string;
  priceOut: string;
}

const presetOf = (id: string) => AI_PRESETS.find((preset) => preset.id === id);

export function providerDisplayName(preset: string, baseURL = ""): string {
  const name = presetOf(preset)?.name;
  if (name) return name.replace("bayar per token", t("bayar per token")).replace("(lokal)", t("(lokal)"));
  return (URL.canParse(baseURL) && new URL(baseURL).host) || t("Lainnya");
}

/** What choosing a service puts into the form. */
export function presetFields(preset: string) {
  // An id that isn't in the list gives empty fields and the Anthropic protocol.
  const { baseURL = "", model = "", fastModel = "", protocol = "anthropic" } = presetOf(preset) ?? {};
  return { preset, baseURL, model, fastModel, protocol } satisfies Partial<ProviderDraft>;
}

export function draftOf(view: AiProviderView): ProviderDraft {
  // Stands in for what the view leaves empty. The protocol is judged by the saved address: without
  // one, the preset's own counts.
  const usual = presetFields(view.preset);
  return {
    preset: view.preset,
    protocol: view.baseURL ? view.protocol : usual.protocol,
    baseURL: view.baseURL || usual.baseURL,
    model: view.model || usual.model,
    fastModel: view.fastModel || usual.fastModel,
    tools: view.tools,
    key: "",
    priceIn: dollarsText(view.priceIn),
    priceOut: dollarsText(view.priceOut),
  };
}

/** What an empty key field means. The stored key is only used for the server that it was saved for. */
export function keyWithoutTyping({ baseURL }: ProviderDraft, saved: AiProviderView): "stored" | "needless" | "missing" {
  // Asked before the local check, so a local server that has a stored key gives "stored" and not
  // "needless".
  if (saved.key.present && sameServer(baseURL.trim(), saved.baseURL)) return "stored";
  return isLocalUrl(baseURL.trim()) ? "needless" : "missing";
}

/** What is sent to be tried and saved; none while something is missing or wrong. */
export function formOf(draft: ProviderDraft, saved: AiProviderView): AiProviderForm | undefined {
  const { key: typed, ...fields } = draft;
  const key = typed.trim();
  const priceIn = typedDollars(draft.priceIn, MAX_PROVIDER_PRICE);
  const priceOut = typedDollars(draft.priceOut, MAX_PROVIDER_PRICE);
  // The prices are compared with undefined because 0 is valid: it is what an empty price field
  // gives.
  if (!draft.baseURL.trim() || !draft.model.trim() || priceIn === undefined || priceOut === undefined) return undefined;
  if (!key && keyWithoutTyping(draft, saved) === "missing") return undefined;
  // `fields` still holds the prices as text, so the numbers must come after it. `key` is left out
  // when nothing was typed, rather than sent empty.
  return { ...fields, priceIn, priceOut, ...(key && { key }) };
}

/** What is worth knowing about this service in particular. */
export function serviceHints({ preset, protocol }: ProviderDraft): Phrase[] {
  const { local, note } = presetOf(preset) ?? {};
  // Several can apply at once, and they are shown in this order. The protocol comes from the
  // draft, so its hint also follows a choice made by hand.
  const hints: (Phrase | false | undefined)[] = [
    protocol === "openai" &&
      "Layanan ini berbicara protokol OpenAI. ZUV menerjemahkannya di komputer ini; key Anda hanya dikirim ke layanan itu.",
    preset === "openai" &&
      "Pakai model yang mendukung pemanggilan tool lewat Chat Completions. Menurut dokumen OpenAI, sebagian model GPT-6 hanya mendukungnya lewat Responses API, yang belum didukung di sini.",
    preset === "openrouter" && "Isi nama model persis seperti di OpenRouter, dengan bentuk pembuat/model.",
    local && PROVIDER_LOCAL_HINT,
    note === "workspace" && PROVIDER_WORKSPACE_HINT,
    note === "coding" && PROVIDER_CODING_HINT,
  ];
  return hints.filter((hint) => typeof hint === "string");
}
