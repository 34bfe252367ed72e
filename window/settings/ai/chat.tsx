/*
 * Shows the chat's key, model, effort and limits, and saves changes to them. Settings come from a
 * store shared with the chat panel, while provider and key status are read separately, so each
 * part appears when its own data is there. Model, effort and limits all go through one `save`,
 * which changes the store at once and reverts it on refusal. What came of the last action ends up
 * in one outcome line at the bottom.
 */
import { useEffect, useState } from "react";
import type { ChatSettingsView, KeyStatus } from "../../../shared/chat.ts";
import { errorText } from "../../../shared/error-text.ts";
import { t } from "../../../shared/i18n/t.ts";
import { windowApi } from "../../base/api.ts";
import { emit } from "../../base/state/events.ts";
import { Button } from "../../base/widgets/button.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { SettingsSection } from "../section.tsx";
import { ChatLimitsForm } from "./chat-limits.tsx";
import { chatSettings, readChatSettings, saveChatSettings } from "./chat-settings.ts";
import { AssistantModelSelect, useAssistantModels } from "./model-select.tsx";
import { type Outcome, SaveOutcome } from "./save-outcome.tsx";
import { useProviderFact } from "./use-provider-fact.ts";
import "./chat.css";

/** The chat's key, model and cost limits. */
export function ChatSettingsSection() {
  const settings = chatSettings.use();
  const provider = useProviderFact(windowApi.aiProvider);
  const key = useProviderFact(windowApi.keyStatus);
  // Replaced whole by each result, so a successful save also clears the error of an earlier one.
  // With no error here, a failed reading of the key status is shown instead.
  const [outcome, setOutcome] = useState<Outcome>({});
  // False until the provider is known, so the Anthropic wording is what shows first.
  const custom = provider.value?.kind === "custom";
  // The store may already hold settings from the chat panel; they show at once and this reading
  // refreshes them. The `void` keeps the promise from being returned to React, which expects a
  // cleanup function or nothing.
  useEffect(() => void readChatSettings().catch((error) => setOutcome({ error: errorText(error) })), []);

  // The promise resolves with the reason for a refusal or with undefined, and does not reject when
  // the call fails. That is why a single `then` covers both cases and the note is passed along
  // either way.
  const save = (patch: Partial<ChatSettingsView>) =>
    void saveChatSettings(patch).then((error) => setOutcome({ error, note: t("Tersimpan.") }));
  // Success is announced as an event rather than written to the outcome; only a failure sets the
  // error text.
  const removeKey = () =>
    void windowApi.keyRemove().then(
      () => emit("zuv:models-changed"),
      (error) => setOutcome({ error: errorText(error) }),
    );

  // The limits form is mounted only once settings exist, because it copies its starting values on
  // mount and would not pick them up later.
  return (
    <SettingsSection id="ai-chat" title="AI Chat">
      <dl className="settings-facts chat-facts">
        <dt>{custom ? "API key" : t("API key Anthropic")}</dt>
        <dd>
          {custom
            ? t("Memakai penyedia lain. Key dan model diatur di bagian Penyedia AI di atas.")
            : key.value && <AnthropicKey status={key.value} onRemove={removeKey} />}
        </dd>
        <dt>{t("Model")}</dt>
        <dd>
          {settings && (
            <ModelChoice
              model={settings.model}
              custom={custom}
              hasKey={key.value?.present ?? false}
              onChange={(model) => save({ model })}
            />
          )}
        </dd>
        {settings && !custom && (
          <>
            <dt>{t("Ketelitian")}</dt>
            <dd>
              <SegmentedChoice
                label={t("Ketelitian asisten")}
                value={settings.effort}
                options={[
                  { value: "medium", label: "Normal" },
                  { value: "high", label: t("Teliti") },
                ]}
                onChange={(effort) => save({ effort })}
              />
              <p className="settings-hint">
                {t("Teliti berpikir lebih lama dan biasanya lebih mahal per pertanyaan.")}
              </p>
            </dd>
          </>
        )}
      </dl>
      {settings && <ChatLimitsForm first={settings} onSave={save} />}
      <SaveOutcome note={outcome.note} error={outcome.error ?? key.error} />
    </SettingsSection>
  );
}

/**
 * The caller renders this only after the key status was read, so "not filled in" is never shown
 * for a status that is still unknown.
 */
function AnthropicKey({ status, onRemove }: { status: KeyStatus; onRemove(): void }) {
  if (!status.present) return t("Belum diisi. Buka panel AI Chat untuk mengisinya.");
  return (
    <div className="settings-actions">
      {t("Tersimpan, berakhiran {last4}", { last4: status.last4 ?? "" })}
      <Button small onClick={onRemove}>
        {t("Hapus key")}
      </Button>
    </div>
  );
}

interface ModelChoiceProps {
  model: string;
  /** Another provider is in use. */
  custom: boolean;
  /**
   * Also false while the key status is unread, which keeps the reload button disabled until then.
   */
  hasKey: boolean;
  onChange(model: string): void;
}

function ModelChoice({ model, custom, hasKey, onChange }: ModelChoiceProps) {
  const { list, loading, error, reload } = useAssistantModels();
  // Anything but a list from the API, including no list yet, gets the text about built-in choices.
  const source =
    list?.source === "api"
      ? t(
          "Daftar ini diambil dari akun Anthropic Anda, jadi model baru langsung muncul. Harga per juta token input / output.",
        )
      : t("Pilihan bawaan aplikasi. Simpan API key supaya daftar model diambil dari akun Anthropic Anda.");
  // A loading error takes precedence over the note that came with the list.
  const note = error ?? list?.note;
  return (
    <>
      <div className="settings-actions">
        <AssistantModelSelect value={model} list={list} onChange={onChange} />
        {!custom && (
          <Button disabled={loading || !hasKey} onClick={reload}>
            {loading ? t("Memuat…") : t("Muat ulang")}
          </Button>
        )}
      </div>
      <p className="settings-hint">
        {custom
          ? t("Dua model dari bagian Penyedia AI. Model juga bisa diganti dari bawah kotak pesan asisten.")
          : `${source} ${t("Analisa entry dan review: Sonnet. Pertanyaan ringan seperti saldo atau posisi: Haiku sudah cukup. Model juga bisa diganti dari bawah kotak pesan asisten.")}`}
      </p>
      {note && <p className="settings-hint">{note}</p>}
    </>
  );
}
