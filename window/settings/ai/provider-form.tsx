/*
 * The form for the service behind the AI chat. It keeps no state: `draft` comes from the parent,
 * each field reports a partial change through `onChange`, and the checked form is worked out anew
 * on each render. That result decides whether the button can be pressed and is what `onSubmit`
 * receives. The parent runs the test and the save, tells of them through `busy`, and passes the
 * outcome as `children`.
 */
import type { FormEvent, ReactNode } from "react";
import { AI_PRESETS, MAX_PROVIDER_PRICE } from "../../../shared/ai-presets.ts";
import type { AiProviderForm, AiProviderView } from "../../../shared/chat.ts";
import { PROVIDER_TEST_HINT, PROVIDER_TOOLS_HINT } from "../../../shared/i18n/passages.ts";
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Field } from "../../base/widgets/field.tsx";
import { SecretInput } from "../../base/widgets/secret-input.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { SettingRow } from "../section.tsx";
import { DollarField } from "./dollar-field.tsx";
import {
  formOf,
  keyWithoutTyping,
  type ProviderDraft,
  presetFields,
  providerDisplayName,
  serviceHints,
} from "./provider-draft.ts";

/**
 * `as const` keeps the values as literals, so that the chosen one fits the draft's `protocol` and
 * isn't just any string.
 */
const PROTOCOLS = [
  { value: "anthropic", label: "Anthropic Messages" },
  { value: "openai", label: "OpenAI Chat Completions" },
] as const;

interface FieldsProps {
  saved: AiProviderView;
  draft: ProviderDraft;
  /**
   * Gets only the fields that changed; the parent has to merge them into the draft.
   */
  onChange(fields: Partial<ProviderDraft>): void;
}

function ProviderFields({ saved, draft, onChange }: FieldsProps) {
  // Follows the address as it is typed: changing the host can turn "stored" into "missing", which
  // changes the placeholder and brings up the hint about the saved key's host.
  const key = keyWithoutTyping(draft, saved);
  // One text for each answer of `keyWithoutTyping`. The dots with the last four characters are
  // only a placeholder; the value of the field stays empty until a key is typed.
  const keyPlaceholder = {
    stored: `•••• ${saved.key.last4 ?? ""}`,
    needless: t("Tidak perlu untuk layanan lokal"),
    missing: "sk-…",
  }[key];
  // Gives an input its value and its handler for one text field of the draft. The computed name
  // makes the change hold that field alone.
  const typedInto = (field: "baseURL" | "model" | "fastModel") => ({
    autoComplete: "off",
    spellCheck: false,
    value: draft[field],
    onChange: (event: { target: HTMLInputElement }) => onChange({ [field]: event.target.value }),
  });
  // The price stays text while it is typed. As a number, "0," on the way to "0,5" would lose its
  // comma. An empty field is a price of 0, which the placeholder describes as not counted. `saved`
  // isn't passed, so these fields show no hint about a value in force.
  const price = (field: "priceIn" | "priceOut") => ({
    placeholder: t("Tidak dihitung"),
    max: MAX_PROVIDER_PRICE,
    text: draft[field],
    onChange: (text: string) => onChange({ [field]: text }),
  });
  // Choosing a service replaces the address, both models and the protocol together; key, prices
  // and tools stay as they are. The protocol can only be chosen by hand for "other", as the other
  // services bring their own.
  return (
    <div className="provider-fields">
      <Field label={t("Layanan")}>
        {(control) => (
          <Select
            {...control}
            label={t("Layanan")}
            value={draft.preset}
            options={AI_PRESETS.map(({ id }) => ({ value: id, label: providerDisplayName(id) }))}
            onChange={(preset) => onChange(presetFields(preset))}
          />
        )}
      </Field>
      <Field label={t("Alamat endpoint")}>
        {(control) => <input {...control} {...typedInto("baseURL")} placeholder="https://…/apps/anthropic" />}
      </Field>
      {draft.preset === "other" && (
        <div className="provider-wide">
          <Field label={t("Protokol")}>
            {(control) => (
              <Select
                {...control}
                label={t("Protokol")}
                value={draft.protocol}
                options={PROTOCOLS}
                onChange={(protocol) => onChange({ protocol })}
              />
            )}
          </Field>
        </div>
      )}
      <Field label={t("Model utama")}>
        {(control) => <input {...control} {...typedInto("model")} placeholder="qwen4-max" />}
      </Field>
      <Field label={t("Model cepat")}>
        {(control) => <input {...control} {...typedInto("fastModel")} placeholder={t("Sama dengan model utama")} />}
      </Field>
      <div className="provider-wide">
        <Field
          label="API key"
          hint={
            key === "missing" &&
            saved.key.present &&
            t("Key yang tersimpan hanya dikirim ke {host}. Isi key untuk alamat ini.", {
              host: providerDisplayName("other", saved.baseURL),
            })
          }
        >
          {(control) => (
            <SecretInput
              {...control}
              placeholder={keyPlaceholder}
              value={draft.key}
              onChange={(typed) => onChange({ key: typed })}
            />
          )}
        </Field>
      </div>
      <DollarField label={t("Harga input, USD per juta token")} {...price("priceIn")} />
      <DollarField label={t("Harga output, USD per juta token")} {...price("priceOut")} />
    </div>
  );
}

interface ProviderFormProps extends FieldsProps {
  /**
   * True while a save is being tried. It changes the button's text and holds back a second submit.
   */
  busy: boolean;
  onSubmit(form: AiProviderForm): void;
  /** What came of the last save. */
  children: ReactNode;
}

/**
 * `fields` gathers the three props that `ProviderFields` takes, so they can be passed on together
 * and still be read here.
 */
export function ProviderForm({ busy, onSubmit, children, ...fields }: ProviderFormProps) {
  const { saved, draft, onChange } = fields;
  // Undefined while something is missing or out of range, for example a price of 1001 or a new
  // host without a key. The button is then disabled, and the message, if there is one, stands at
  // the field itself.
  const form = formOf(draft, saved);
  const submit = (event: FormEvent) => {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault();
    // The same condition as on the button. It also makes sure that `onSubmit` never gets
    // undefined.
    if (form && !busy) onSubmit(form);
  };
  return (
    <form className="settings-form" onSubmit={submit}>
      <ProviderFields {...fields} />
      <SettingRow name={t("Tool untuk AI Chat")} help={t(PROVIDER_TOOLS_HINT)}>
        <SegmentedChoice
          label={t("Tool untuk AI Chat")}
          value={draft.tools}
          options={[
            { value: "all", label: t("Semua tool") },
            { value: "core", label: t("Inti saja") },
          ]}
          onChange={(tools) => onChange({ tools })}
        />
      </SettingRow>
      <div className="settings-block">
        <div className="settings-actions">
          <Button kind="main" type="submit" disabled={busy || !form}>
            {busy ? t("Menguji sambungan…") : t("Simpan dan uji")}
          </Button>
        </div>
        {children}
      </div>
      <div className="settings-block settings-hint">
        {serviceHints(draft).map((hint) => (
          <p key={hint}>{t(hint)}</p>
        ))}
        <p>{t(PROVIDER_TEST_HINT)}</p>
        <p className="warn">
          {t(
            "Masih eksperimental: model selain Claude belum diuji dengan seluruh tool ZUV. Coba dulu di Mode eksekusi Simulasi sebelum membiarkannya mengirim order ke akun sungguhan. Batas biaya AI Chat hanya bekerja kalau harga di atas diisi.",
          )}
        </p>
      </div>
    </form>
  );
}
