import { type RefObject, useEffect, useRef, useState } from "react";
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { isPermissionKind, type UiPermissionKind } from "../../../shared/settings.ts";
import { useApp } from "../../base/app-context.ts";
import { readSettings, saveSettings, settings } from "../../base/state/settings.ts";
import { typing } from "../../base/state/typing.ts";
import { focusAlong, pathOf } from "../../base/widgets/focus.ts";
import { isPress } from "../../base/widgets/keys.ts";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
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

const WAY_IN = "F6";

/**
 * Nobody has called for the question, so it leaves the keyboard where its user is. This key leads there from anywhere, and
 * the answer leads back.
 */
function useWayIn(answers: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    let before: Element[] = [];
    const press = (event: KeyboardEvent) => {
      if (!isPress(WAY_IN, event) || answers.current?.contains(document.activeElement)) return;
      event.preventDefault();
      event.stopPropagation();
      before = pathOf(document.activeElement);
      answers.current?.focus();
    };
    addEventListener("keydown", press, true);
    return () => {
      removeEventListener("keydown", press, true);
      if (document.activeElement === document.body) focusAlong(before);
    };
  }, [answers]);
}

/** Whoever forbids what an AI asks for, or pauses its orders, has answered: a yes would do nothing any more. */
function useForbidden({ kind, trades }: GuideQuestion): void {
  const isNever = settings.usePart((view) => isPermissionKind(kind) && view?.aiUiPermissions[kind] === "never");
  const isPaused = useApp().status?.aiPause?.by === "user";
  const isForbidden = isNever || (trades !== undefined && isPaused);
  // What is forbidden isn't asked: the window has yet to hear that this is over.
  const [wasForbidden] = useState(isForbidden);
  useEffect(() => {
    if (isForbidden && !wasForbidden) answerConsent(false);
  }, [isForbidden, wasForbidden]);
}

/** The answers to an open question. A key or a click that was meant for something else answers nothing. */
export function AiAskBar({ ask, isRead }: { ask: GuideQuestion; isRead: boolean }) {
  const answers = useRef<HTMLElement>(null);
  const isTyping = typing.use();
  const seen = useArmed("by itself");
  const armed = seen && !isTyping && isRead;
  const left = useSecondsLeft(ask.until);
  const { kind } = ask;
  useWayIn(answers);
  useForbidden(ask);
  return (
    // It may come to light under the hand that has just closed a menu.
    <footer ref={answers} tabIndex={-1} {...SINGLE_PRESS}>
      <UserButton data-ask="no" disabled={!seen} run={() => answerConsent(false)}>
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
      {!isRead && <span>{t("Baca sampai akhir untuk mengizinkan")}</span>}
      <span role="timer">{t("{n} dtk", { n: left })}</span>
      <kbd>{WAY_IN}</kbd>
    </footer>
  );
}
