import { useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { failed } from "../../../shared/result.ts";
import { windowApi } from "../../base/api.ts";
import { useApp } from "../../base/app-context.ts";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import { Tip } from "../../base/widgets/tip.tsx";
import { WorkBar, WorkDot } from "../../base/widgets/work-bars.tsx";
import { endUndoOffer, resumeGuide, showStoppedResult, showUndoResult, stopGuide } from "../guide/guide.ts";
import type { AiGuideState, StoppedAi } from "../guide/state.ts";
import { AiAskBar } from "./ask-bar.tsx";
import { stepText } from "./callout.tsx";
import { UserButton } from "./user-button.tsx";

async function undoText(): Promise<string> {
  const answer = await windowApi.tool("ui:undo").catch(failed);
  if (!answer.ok) return answer.error;
  const n = isRecord(answer.data) ? Number(answer.data.trades) : 0;
  return n > 0
    ? t("Dikembalikan seperti sebelum AI. {n} order atau perubahan posisi dari AI tidak dikembalikan.", { n })
    : t("Dikembalikan seperti sebelum AI");
}

/** If the call fails, the AI meets its limit again, and the bar says so again. */
const resume = () => windowApi.tool("ui:resume").then(resumeGuide, resumeGuide);

function UndoButton({ onDone }: { onDone(result: string): void }) {
  const [busy, setBusy] = useState(false);
  const undo = async () => {
    setBusy(true);
    onDone(await undoText());
    setBusy(false);
  };
  return (
    <Tip
      text={t(
        "Kembalikan chart, tampilan, gambar, watchlist, alert, dan catatan jurnal seperti sebelum AI mulai. Order tidak ikut.",
      )}
    >
      <UserButton data-ai-undo disabled={busy} run={undo}>
        {t("Kembalikan")}
      </UserButton>
    </Tip>
  );
}

function whoText({ ask, hold, undone, mode, label: ai }: AiGuideState): string {
  if (ask) return t("{ai} ingin:", { ai });
  if (hold || undone) return t("{ai} berhenti", { ai });
  return mode === "act" ? t("{ai} sedang mengoperasikan ZUV", { ai }) : t("{ai} sedang menunjukkan", { ai });
}

/** Who is at work and at what. Whatever else it offers, the stop keeps its place. */
export function AiBar({ state }: { state: AiGuideState }) {
  const { ask, mode, line, undone, text } = state;
  const hold = ask ? undefined : state.hold;
  return (
    <WorkBar
      className="ai-bar"
      tone={ask || hold || undone ? "waiting" : "working"}
      data-ai-overlay
      data-mode={mode}
      data-asking={ask && "1"}
    >
      <b>
        <WorkDot /> {whoText(state)}
      </b>
      {ask ? (
        <p aria-live="assertive">{ask.text}</p>
      ) : (
        <p aria-live="polite" data-brief={(text && !hold) || undefined}>
          {hold ?? [stepText(state), line].filter(Boolean).join(": ")}
        </p>
      )}
      {state.undo && !ask && <UndoButton onDone={showUndoResult} />}
      {hold && (
        <UserButton data-ai-resume kind="main" run={resume}>
          {t("Lanjutkan")}
        </UserButton>
      )}
      <UserButton run={() => stopGuide(true)}>
        {mode === "act" && !hold && !undone ? t("Hentikan") : t("Selesai")}
      </UserButton>
      <kbd>Esc</kbd>
      {ask && <AiAskBar key={`${ask.until} ${ask.text}`} ask={ask} />}
    </WorkBar>
  );
}

/** After the user's stop: what the AI did can still be put back. */
export function StoppedAiBar({ stopped }: { stopped: StoppedAi }) {
  const { ai, result } = stopped;
  // The stop ends its work on the screen alone.
  const goesOn = useApp().status?.aiPause
    ? t("Gambar dan alert darinya jalan terus: Pengaturan > AI.")
    : t("Gambar, alert, dan order jalan terus: Pengaturan > AI.");
  return (
    // This bar appears under the pointer that has just pressed the stop.
    <WorkBar className="ai-bar" tone="waiting" data-ai-overlay {...SINGLE_PRESS}>
      <b>
        <WorkDot /> {t("{ai} berhenti", { ai })}
      </b>
      <p aria-live="polite">{result ?? goesOn}</p>
      {result === undefined && <UndoButton onDone={(text) => showStoppedResult(stopped, text)} />}
      <UserButton run={endUndoOffer}>{t("Selesai")}</UserButton>
    </WorkBar>
  );
}
