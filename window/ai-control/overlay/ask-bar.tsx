import { useEffect, useRef, useState } from "react";
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { isPermissionKind, type UiPermissionKind } from "../../../shared/settings.ts";
import { readSettings, saveSettings } from "../../base/state/settings.ts";
import { typing } from "../../base/state/typing.ts";
import { useBorrowedFocus } from "../../base/widgets/focus.ts";
import { useArmed } from "../../base/widgets/use-armed.ts";
import { requireAiPin } from "../../pin/state.ts";
import { answerConsent } from "../guide/consent.ts";
import { type GuideQuestion, guideNow } from "../guide/state.ts";
import { UserButton } from "./user-button.tsx";

const COUNT_EVERY_MS = 500;

/** The answer reaches further than the question: with money at stake it says how far. */
const ALWAYS: Partial<Record<UiPermissionKind, Phrase>> = {
  order: "Selalu izinkan semua AI memakai tombol order",
  position: "Selalu izinkan semua AI menutup dan mengubah posisi dan order",
  risk: "Selalu izinkan semua AI mengubah batas risiko",
  terminalInput: "Selalu izinkan semua AI mengetik ke Terminal",
};

const secondsUntil = (until: number) => Math.max(0, Math.ceil((until - Date.now()) / 1000));

function useSecondsLeft(until: number): number {
  const [left, setLeft] = useState(() => secondsUntil(until));
  useEffect(() => {
    const timer = setInterval(() => setLeft(secondsUntil(until)), COUNT_EVERY_MS);
    return () => clearInterval(timer);
  }, [until]);
  return left;
}

async function allowAlways(ask: GuideQuestion, kind: UiPermissionKind): Promise<void> {
  if (!(await requireAiPin(t("Masukkan PIN untuk mengubah izin AI.")))) return;
  const read = await readSettings();
  if (read.ok && read.data) await saveSettings({ aiUiPermissions: { ...read.data.aiUiPermissions, [kind]: "auto" } });
  // The yes was for this question, not for one that has followed it meanwhile.
  if (guideNow().ask === ask) answerConsent(true);
}

/** The answers to an open question. A key or a click that was meant for something else can refuse, but never allow. */
export function AiAskBar({ ask }: { ask: GuideQuestion }) {
  const answers = useRef<HTMLElement>(null);
  const isTyping = typing.use();
  const armed = useArmed("by itself") && !isTyping;
  const left = useSecondsLeft(ask.until);
  const { kind } = ask;
  useBorrowedFocus(answers, "[data-ask=no]", true);
  return (
    <footer ref={answers}>
      <UserButton data-ask="no" run={() => answerConsent(false)}>
        {t("Tolak")}
      </UserButton>
      <UserButton data-ask="yes" kind="main" disabled={!armed} run={() => answerConsent(true)}>
        {t("Izinkan")}
      </UserButton>
      {isPermissionKind(kind) && (
        <UserButton data-ask="always" kind="quiet" disabled={!armed} run={() => allowAlways(ask, kind)}>
          {t(ALWAYS[kind] ?? "Selalu izinkan semua AI untuk hal seperti ini")}
        </UserButton>
      )}
      <span role="timer">{t("{n} dtk", { n: left })}</span>
    </footer>
  );
}
