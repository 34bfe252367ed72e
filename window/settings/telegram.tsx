/*
 * Shows Telegram's settings in one of three shapes: a notice that it is still to come, a form for
 * a bot's token and chat ID, or the stored bot with its test and remove buttons. The shape follows
 * the shared Telegram status, not the answer of a call. Saving, testing and removing therefore go
 * through one routine, which makes the call, reads the status again and only then tells the
 * outcome.
 */
import { type FormEvent, useState } from "react";
import { TELEGRAM_BOT_HELP } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { readTelegramStatus, useTelegramStatus } from "../alerts/telegram-status.ts";
import { windowApi } from "../base/api.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Field } from "../base/widgets/field.tsx";
import { SecretInput } from "../base/widgets/secret-input.tsx";
import { SettingsSection } from "./section.tsx";

function ComingSoon({ stored }: { stored: boolean }) {
  return (
    <SettingsSection title="Telegram" tag={t("Segera hadir")}>
      <p>
        {t(
          "Alert ke Telegram belum tersedia di versi ini dan akan hadir di pembaruan berikutnya. Untuk sekarang, alert memberi tahu lewat aplikasi, suara, dan notifikasi sistem.",
        )}
        {stored && ` ${t("Bot yang sudah Anda simpan tetap tersimpan dan belum dipakai.")}`}
      </p>
    </SettingsSection>
  );
}

/**
 * The typed values live only as long as this form is mounted. Once the status reports a stored
 * bot, the facts replace the form and the token goes with it; if a save fails and the status stays
 * the same, the fields keep their text for another try. Blanks alone don't enable the button, but
 * `onSave` gets both values as typed, untrimmed.
 */
function BotForm({ busy, onSave }: { busy: boolean; onSave(token: string, chatId: string): void }) {
  const [token, setToken] = useState("");
  const [chatId, setChatId] = useState("");
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    onSave(token, chatId);
  };
  return (
    <form className="settings-line" onSubmit={submit}>
      <Field label={t("Token bot")}>
        {(control) => <SecretInput {...control} placeholder="123456789:ZA…" value={token} onChange={setToken} />}
      </Field>
      <Field label="Chat ID">
        {(control) => (
          <input
            {...control}
            inputMode="numeric"
            autoComplete="off"
            placeholder={t("mis. 123456789")}
            value={chatId}
            onChange={(event) => setChatId(event.target.value)}
          />
        )}
      </Field>
      <Button kind="main" type="submit" disabled={busy || !token.trim() || !chatId.trim()}>
        {busy ? t("Memeriksa…") : t("Simpan")}
      </Button>
    </form>
  );
}

export function TelegramSettings() {
  const status = useTelegramStatus();
  const [busy, setBusy] = useState(false);
  const [message, setMessage] = useState<{ ok: boolean; text: string }>();
  // Only an explicit `false` opens the settings: while there is no status yet, `status?.soon` is
  // undefined and the notice shows. Below this line the status is known to exist. The hooks stay
  // above it, because React needs the same ones on every render.
  if (status?.soon !== false) return <ComingSoon stored={status?.present ?? false} />;

  async function attempt(call: Promise<IpcResult>, done: string): Promise<void> {
    setBusy(true);
    setMessage(undefined);
    // A rejected call turns into a failed answer here, so the steps below still run and the
    // buttons don't stay disabled.
    const answer = await call.catch(failed);
    // Awaited before `busy` ends, so that the form or facts already match the new state when the
    // outcome appears.
    await readTelegramStatus();
    setBusy(false);
    setMessage({ ok: answer.ok, text: answer.ok ? done : answer.error });
  }
  const save = (token: string, chatId: string) =>
    void attempt(
      windowApi.telegramSave(token, chatId),
      t("Tersimpan. Kirim pesan uji untuk memastikan pesannya sampai."),
    );
  const test = () =>
    void attempt(
      windowApi.telegramSend(t("Pesan uji dari Zuvara. Alert yang mencentang Telegram akan masuk ke chat ini.")),
      t("Pesan uji terkirim. Periksa Telegram Anda."),
    );
  // Any call that resolves counts as done. The empty text keeps the status line unseen, since the
  // facts giving way to the form show the removal; a failure still brings its error.
  const remove = () =>
    void attempt(
      windowApi.telegramRemove().then(() => ({ ok: true })),
      "",
    );

  // Whoever sets the bot decides where the user's alerts go: that is never an AI.
  return (
    <SettingsSection title="Telegram" ai={AI_DENY}>
      <p>{t(TELEGRAM_BOT_HELP)}</p>
      {status.present ? (
        <>
          <dl className="settings-facts">
            <dt>Bot</dt>
            <dd>{t("Token tersimpan, berakhiran {last4}", { last4: status.last4 ?? "" })}</dd>
            <dt>Chat ID</dt>
            <dd className="copyable">{status.chatId}</dd>
          </dl>
          <div className="settings-actions">
            <Button disabled={busy} onClick={test}>
              {t("Kirim pesan uji")}
            </Button>
            <Button onClick={remove}>{t("Hapus token")}</Button>
          </div>
        </>
      ) : (
        <BotForm busy={busy} onSave={save} />
      )}
      {!status.encryption && (
        <p className="warn">
          {t("Sistem operasi ini tidak menyediakan penyimpanan terenkripsi, jadi token tidak bisa disimpan.")}
        </p>
      )}
      <p role="status" className={!message?.text ? "unseen" : message.ok ? "settings-hint" : "loss copyable"}>
        {message?.text}
      </p>
    </SettingsSection>
  );
}
