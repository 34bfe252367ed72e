/*
 * Shows a new user three steps: installing the expert, its connection and an optional key for the
 * chat. The steps tick themselves off, from the app's status and from a key check that repeats
 * while the dialog is mounted. Leaving by either button saves that the onboarding is done, then
 * calls `onClose`.
 */
import { type ReactNode, useCallback, useEffect, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useTradingBlock } from "../account/terminal-block.tsx";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { useWindowEvent } from "../base/state/events.ts";
import { saveSettings } from "../base/state/settings.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { WebRequestGuide } from "./web-request-guide.tsx";
import "./first-run.css";

const KEY_CHECK_MS = 3000;

/** Whether a key for the AI chat is stored; none until that is known. */
function useKeyPresent(): boolean | undefined {
  // Undefined until the first answer, so that the chat step doesn't offer its button before a key
  // is known to be missing. A failed read keeps the last answer.
  const [present, setPresent] = useState<boolean>();
  // Its identity must stay the same: the effect below depends on it and would otherwise start a
  // new timer at each render.
  const read = useCallback(() => {
    windowApi.keyStatus().then(
      (key) => setPresent(key.present),
      () => {}, // Asked again in a moment.
    );
  }, []);
  // Saves waiting up to three seconds for the next check.
  useWindowEvent("zuv:models-changed", read);
  useEffect(() => {
    read();
    const timer = setInterval(read, KEY_CHECK_MS);
    return () => clearInterval(timer);
  }, [read]);
  return present;
}

function OnboardingMark({ ok, optional = false }: { ok: boolean; optional?: boolean }) {
  // Done wins over optional: an optional step that is finished reads "Selesai".
  const label = ok ? t("Selesai") : optional ? t("Opsional") : t("Belum");
  return (
    <span className={`onboarding-mark ${ok ? "on" : optional ? "opt" : ""}`.trim()} role="img" aria-label={label}>
      {ok && "✓"}
    </span>
  );
}

function Step(props: { done: boolean; optional?: boolean; title: ReactNode; children: ReactNode }) {
  return (
    <li className={props.done ? "first-run-step first-run-done" : "first-run-step"}>
      <OnboardingMark ok={props.done} optional={props.optional} />
      <div>
        <h3>{props.title}</h3>
        {props.children}
      </div>
    </li>
  );
}

function OpenEaFolder() {
  const [error, setError] = useState<string>();
  const open = async () => {
    // A folder that opens at the second try takes the earlier error away.
    const answer = await windowApi.openEaFolder();
    setError(answer.ok ? undefined : answer.error);
  };
  return (
    <>
      <Button onClick={() => void open()}>{t("Buka folder EA")}</Button>
      {error && <ErrorText>{error}</ErrorText>}
    </>
  );
}

/** The one step that may be left out. */
function ChatStep({ hasKey, onOpenChat }: { hasKey: boolean | undefined; onOpenChat(): void }) {
  // While `hasKey` is undefined the step is neither done nor offers its button.
  return (
    <Step
      done={hasKey === true}
      optional
      title={
        <>
          AI Chat <span className="muted">{t("(boleh dilewati)")}</span>
        </>
      }
    >
      <p>
        {t(
          "Untuk bertanya ke Claude, isi API key Anthropic milik Anda di panel AI Chat. Biayanya ditagih Anthropic langsung ke akun Anda.",
        )}
      </p>
      {hasKey === false && <Button onClick={onOpenChat}>{t("Buka panel AI Chat")}</Button>}
    </Step>
  );
}

/** Leads a new user to a connected terminal. It is answered with its buttons only, and never comes back by itself. */
export function FirstRunDialog({ onClose }: { onClose(): void }) {
  const { status, connected, chatOpen, toggleChat } = useApp();
  const hasKey = useKeyPresent();
  // A block keeps the first step open even when connected, so the second step can be ticked before
  // the first.
  const block = useTradingBlock(undefined, connected);
  // The chat can't be used behind a dialog, so this one steps aside until the key is stored or the chat is closed.
  const [aside, setAside] = useState(false);
  // Set while rendering: React renders again at once, and as `aside` is false by then, it doesn't
  // repeat. The hooks above run while the dialog is hidden too, so the key check goes on and can
  // bring it back.
  if (aside && (hasKey || !chatOpen)) setAside(false);
  if (aside) return null;

  const openChat = () => {
    // Toggling a chat that is open already would close it, and the dialog would be back at once
    // instead of stepping aside.
    if (!chatOpen) toggleChat();
    setAside(true);
  };
  const bridge = status?.bridge;
  // The setting is saved first: if that fails, `onClose` isn't called and the dialog isn't closed
  // from here.
  const finish = async () => {
    await saveSettings({ onboardingDone: true });
    onClose();
  };
  // Once connected, a bridge error isn't shown here. Otherwise the error goes before the advice to
  // wait, which stands in when there is none or no status yet.
  const state = connected
    ? t("Terhubung ke akun {login} di {server}.", { login: bridge?.login ?? "", server: bridge?.server ?? "" })
    : (bridge?.error ?? t("Menunggu EA. Pastikan MT5 terbuka dan tombol Algo Trading di toolbar menyala."));

  return (
    <Dialog
      title={t("Mulai pakai Zuvara")}
      className="first-run"
      actions={
        <>
          <Button kind="quiet" onClick={() => void finish()}>
            {t("Lewati dulu")}
          </Button>
          <Button kind="main" disabled={!connected} onClick={() => void finish()}>
            {t("Selesai")}
          </Button>
        </>
      }
    >
      <p className="muted">{t("Sekali saja. Status tiap langkah berubah sendiri saat sudah beres.")}</p>
      <ol className="first-run-steps">
        <Step done={connected && !block} title={t("Pasang EA ZUV di MetaTrader 5")}>
          <p>
            {t("Buka folder EA, salin")} <b>ZUV.ex5</b>{" "}
            {t("ke MT5: menu File, Open Data Folder, lalu folder MQL5, Experts.")}
          </p>
          <OpenEaFolder />
          <p>{t("Lalu izinkan EA terhubung ke ZUV. Langkah ini yang paling sering terlewat:")}</p>
          <WebRequestGuide />
          <p>
            {t("Di Navigator MT5, klik kanan Expert Advisors dan pilih Refresh, supaya ZUV muncul.")}{" "}
            {t("Terakhir, tarik EA ZUV dari Navigator ke chart mana saja.")}{" "}
            {t("Nyalakan tombol Algo Trading di toolbar MT5.")}
          </p>
          {block && <ErrorText>{block}</ErrorText>}
        </Step>
        <Step done={connected} title={t("EA terhubung")}>
          <p aria-live="polite">{state}</p>
        </Step>
        <ChatStep hasKey={hasKey} onOpenChat={openChat} />
      </ol>
    </Dialog>
  );
}
