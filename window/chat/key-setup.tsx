import { type FormEvent, useState } from "react";
import { ANTHROPIC_KEY_STEP } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { windowApi } from "../base/api.ts";
import { emit } from "../base/state/events.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { SecretInput } from "../base/widgets/secret-input.tsx";

const KEYS_PAGE = "console.anthropic.com/settings/keys";

/** Shown in the conversation's place while there is no key. */
export function ApiKeySetup({ wasLost }: { wasLost?: boolean }) {
  const [key, setKey] = useState("");
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState<string>();
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    setSaving(true);
    setError(undefined);
    const answer = await windowApi.keySave(key).catch(failed);
    setSaving(false);
    if (!answer.ok) return setError(answer.error);
    setKey("");
    emit("zuv:models-changed");
  };
  return (
    <form className="chat-page chat-key" {...AI_DENY} onSubmit={(event) => void submit(event)}>
      <h3>{t("Pakai API key Anthropic Anda")}</h3>
      {wasLost && (
        <p>{t("Key yang tersimpan tidak bisa dibaca di komputer ini. Isi lagi: percakapan lama Anda masih ada.")}</p>
      )}
      <p className="muted">
        {t(
          "AI Chat berjalan dengan akun Anthropic milik Anda sendiri. Biayanya ditagih langsung oleh Anthropic sesuai pemakaian, biasanya beberapa sen dolar per pertanyaan analisa.",
        )}
      </p>
      <ol>
        <li>
          {t("Buka")}{" "}
          <a href={`https://${KEYS_PAGE}`} target="_blank" rel="noreferrer">
            {KEYS_PAGE}
          </a>{" "}
          {t("dan login.")}
        </li>
        <li>{t("Isi saldo kredit di menu Billing.")}</li>
        <li>{t(ANTHROPIC_KEY_STEP)}</li>
        <li>{t("Tempel di bawah.")}</li>
      </ol>
      <Field label="API key">
        {(control) => <SecretInput {...control} placeholder="sk-ant-…" value={key} onChange={setKey} />}
      </Field>
      <Button kind="main" type="submit" disabled={saving || !key.trim()}>
        {saving ? t("Mengecek key…") : t("Simpan dan tes")}
      </Button>
      {error && <ErrorText>{error}</ErrorText>}
      <p className="chat-hint">
        {t("Key disimpan terenkripsi oleh sistem operasi di laptop ini dan hanya dipakai untuk menghubungi Anthropic.")}
      </p>
      <p className="chat-hint">
        {t("Memakai model selain Claude, misalnya Qwen? Atur di Pengaturan > AI > Penyedia AI.")}
      </p>
    </form>
  );
}
