import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { recordOf } from "../../../shared/is-record.ts";
import { failed } from "../../../shared/result.ts";
import { putBackText } from "../../../shared/undo-parts.ts";
import { useAsShown } from "../../account/hidden-numbers.ts";
import { useNamesElsewhere } from "../../account/name-elsewhere.ts";
import { windowApi } from "../../base/api.ts";
import { useApp } from "../../base/app-context.ts";
import { emit } from "../../base/state/events.ts";
import { noteLastingDeed } from "../../base/state/lasting-deed.ts";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import { Tip } from "../../base/widgets/tip.tsx";
import { WorkBar, WorkDot } from "../../base/widgets/work-bars.tsx";
import { resumeGuide, showStoppedResult, showUndoResult } from "../guide/guide.ts";
import type { AiGuideState, GuideQuestion, StoppedAi } from "../guide/state.ts";
import { offersEscape, settleByUser } from "../guide/user-stop.ts";
import { AiAskBar } from "./ask-bar.tsx";
import { stepText } from "./callout.tsx";
import { UserButton } from "./user-button.tsx";

type Worker = Pick<AiGuideState, "by" | "session" | "label" | "accounts">;

/** Answers how it went, and whether some of it is still to be put back. */
async function putBack(
  { by, session, label: ai }: Worker,
  namesElsewhere: ReturnType<typeof useNamesElsewhere>,
): Promise<[result: string, isUnfinished: boolean]> {
  const answer = await windowApi.tool("ui:undo", { by, session }).catch(failed);
  if (!answer.ok) return [answer.error, false];
  emit("zuv:put-back");
  // The user's next undo would else take an older change of theirs.
  noteLastingDeed("return");
  const report = recordOf(answer.data);
  const { settings, chart, parts: data, accounts, trades, waiting, running, kept, heirs, later, failed: left } = report;
  const why = Array.isArray(left) ? left.join("; ") : "";
  const account = Array.isArray(accounts) && namesElsewhere(accounts);
  const what = putBackText([chart === true ? "chart" : [], settings ?? [], data ?? []].flat().map(String));
  const parts = [
    what &&
      (account
        ? t("Perubahan {ai} di akun {account} dikembalikan: {what}", { ai, account, what })
        : t("Perubahan {ai} dikembalikan: {what}", { ai, what })),
    report.waits === true && t("Yang bisa membuka posisi kini menunggu Anda di Otomasi"),
    report.rewatched === true && t("Harga yang tercapai sebelum alertnya kembali tidak diberitahukan"),
    Array.isArray(later) &&
      later.length > 0 &&
      t("Dikembalikan otomatis begitu MT5 siap: {why}", { why: later.join("; ") }),
    why && t("Belum bisa dikembalikan: {why}", { why }),
    Number(kept) > 0 && t("{n} perubahan tetap karena sudah diubah lagi atau dipakai yang lain", { n: Number(kept) }),
    Array.isArray(heirs) &&
      heirs.length > 0 &&
      t("Untuk yang seperti sebelum AI, kembalikan juga perubahan {ai}", { ai: heirs.join(", ") }),
    Number(trades) > 0 && t("{n} order atau perubahan posisi darinya tidak dikembalikan", { n: Number(trades) }),
    Number(waiting) > 0 && t("{n} order bersyarat darinya masih menunggu: lihat Otomasi", { n: Number(waiting) }),
    Number(running) > 0 &&
      t("{n} pekerjaan yang dimulainya masih berjalan dan bisa mengirim order: lihat Tim dan Terminal", {
        n: Number(running),
      }),
  ];
  return [parts.filter(Boolean).join(". "), why !== ""];
}

/** If the call fails, the AI meets its limit again, and the bar says so again. */
const resume = (who: string) => windowApi.tool("ui:resume", { who }).then(resumeGuide, resumeGuide);

interface UndoButtonProps {
  worker: Worker;
  steady: boolean;
  onDone(result: string, isUnfinished: boolean): void;
}

function UndoButton({ worker, steady, onDone }: UndoButtonProps) {
  const [busy, setBusy] = useState(false);
  const namesElsewhere = useNamesElsewhere();
  const account = namesElsewhere(worker.accounts ?? []);
  const undo = async () => {
    setBusy(true);
    onDone(...(await putBack(worker, namesElsewhere)));
    setBusy(false);
  };
  return (
    <Tip
      text={t(
        worker.by === "chat"
          ? "Kembalikan chart, tampilan, gambar, watchlist, alert, catatan jurnal, tugas terjadwal, dan pantauan seperti sebelum permintaan terakhir yang mengubahnya. Order tidak ikut. Setelah ZUV keluar, tidak bisa lagi."
          : "Kembalikan yang baru diubah {ai}: chart, tampilan, gambar, watchlist, alert, catatan jurnal, tugas terjadwal, dan pantauan. Yang diubah Anda atau AI lain tetap. Order tidak ikut. Setelah ZUV keluar, tidak bisa lagi.",
        { ai: worker.label },
      )}
    >
      <UserButton data-ai-undo disabled={busy || !steady} run={undo}>
        {account ? t("Kembalikan di akun {account}", { account }) : t("Kembalikan")}
      </UserButton>
    </Tip>
  );
}

function whoText({ ask, hold, undone, mode, label: ai }: AiGuideState): string {
  if (ask) return t("{ai} ingin:", { ai });
  if (hold) return t("{ai} berhenti", { ai });
  // It may go on with something else.
  if (undone) return ai;
  return mode === "act" ? t("{ai} sedang mengoperasikan ZUV", { ai }) : t("{ai} sedang menunjukkan", { ai });
}

function lookOften(look: () => void): () => void {
  const timer = setInterval(look, 200);
  return () => clearInterval(timer);
}

/** Only while the key is the bar's. Its place stays, so that no button moves. */
function EscapeHint() {
  const isOffered = useSyncExternalStore(lookOften, offersEscape);
  return <kbd style={isOffered ? undefined : { visibility: "hidden" }}>Esc</kbd>;
}

/** Its figures move on while it stands there. Read out is only how it began. A long one scrolls: `onRead` once its end was in sight. */
function Question({ text, textNow = () => text, onRead }: GuideQuestion & { onRead(): void }) {
  const now = useSyncExternalStore(lookOften, textNow);
  const box = useRef<HTMLParagraphElement>(null);
  const look = () => {
    const { scrollTop = 0, clientHeight = 0, scrollHeight = 0 } = box.current ?? {};
    if (scrollTop + clientHeight >= scrollHeight - 2) onRead();
  };
  const lookAgain = useEffectEvent(look);
  useEffect(() => {
    if (!box.current) return;
    const sizes = new ResizeObserver(() => lookAgain());
    sizes.observe(box.current);
    return () => sizes.disconnect();
  }, []);
  return (
    <p ref={box} aria-live={now === text ? "assertive" : "off"} onScroll={look}>
      {useAsShown()(now)}
    </p>
  );
}

interface AiBarProps {
  state: AiGuideState;
  /** Whether a press can mean the AI and the button that stand there now. */
  steady: boolean;
  /** The last button ends what the bar tells, and stops nobody. */
  isDone: boolean;
  onEnd(): unknown;
}

/** Who is at work and at what. Whatever else it offers, the stop keeps its place. */
export function AiBar({ state, steady, isDone, onEnd }: AiBarProps) {
  const { who, ask, mode, line, undone, text } = state;
  const asShown = useAsShown();
  const hold = ask ? undefined : state.hold;
  const askKey = ask && `${ask.until} ${ask.text}`;
  const [read, setRead] = useState<string>();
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
        <Question key={`question ${askKey}`} {...ask} onRead={() => setRead(askKey)} />
      ) : (
        <p aria-live="polite" data-brief={(text && !hold) || undefined}>
          {asShown(hold ?? [stepText(state), line].filter(Boolean).join(": "))}
        </p>
      )}
      {state.undo && !ask && <UndoButton worker={state} steady={steady} onDone={showUndoResult} />}
      {hold && (
        <UserButton data-ai-resume kind="main" disabled={!steady} run={() => resume(who)}>
          {t("Lanjutkan")}
        </UserButton>
      )}
      {/* The bar may take the place of another AI's, under the hand that has just pressed there. */}
      <UserButton run={onEnd} {...SINGLE_PRESS}>
        {mode === "act" && !isDone ? t("Hentikan") : t("Selesai")}
      </UserButton>
      <EscapeHint />
      {ask && <AiAskBar key={askKey} ask={ask} isRead={read === askKey} />}
    </WorkBar>
  );
}

const OFFERS_MS = 3000;

/** What a press would put back by now. Whoever comes back after days has forgotten it. */
function useUndoable({ by, session, goesOn }: StoppedAi): string {
  const [what, setWhat] = useState("");
  useEffect(() => {
    if (!goesOn) return;
    const look = async () => {
      const answer = await windowApi.tool("ui:undo-offers").catch(failed);
      if (!answer.ok) return;
      const own = (answer.data as (Worker & { what: string[] })[]).find(
        (one) => one.by === by && one.session === session,
      );
      setWhat(putBackText(own?.what ?? []));
    };
    void look();
    const timer = setInterval(look, OFFERS_MS);
    return () => clearInterval(timer);
  }, [by, session, goesOn]);
  return what;
}

/** The chat has ended. Any other AI is a program of its own, which can only be kept off the screen and the data. */
function stoppedText({ ai, by, goesOn }: StoppedAi, isPaused: boolean, what: string): string {
  if (goesOn && what) return t("Yang diubah {ai} masih bisa dikembalikan: {what}.", { ai, what });
  if (goesOn) return t("Yang diubah {ai} masih bisa dikembalikan.", { ai });
  if (by === "chat") return t("Yang sudah dikerjakannya tetap ada.");
  return isPaused
    ? t("Programnya sendiri masih jalan: hentikan di sana.")
    : t("Ordernya jalan terus: jeda order AI di Pengaturan > AI.");
}

/** After the user's stop, or on another account: what goes on, and that what the AI did can still be put back. */
export function StoppedAiBar({ stopped, steady }: { stopped: StoppedAi; steady: boolean }) {
  const { ai, by, session, accounts, goesOn, untouched, result, unfinished } = stopped;
  const isPaused = Boolean(useApp().status?.aiPause);
  const what = useUndoable(stopped);
  return (
    // This bar appears under the pointer that has just pressed the stop.
    <WorkBar className="ai-bar" tone="waiting" data-ai-overlay {...SINGLE_PRESS}>
      <b>
        <WorkDot /> {goesOn ? ai : t("{ai} berhenti", { ai })}
      </b>
      <p aria-live="polite">{unfinished ?? result ?? stoppedText(stopped, isPaused, what)}</p>
      {result === undefined && !untouched && (
        <UndoButton
          worker={{ by, session, label: ai, accounts }}
          steady={steady}
          onDone={(...how) => showStoppedResult(stopped, ...how)}
        />
      )}
      <UserButton disabled={!steady} run={() => settleByUser(stopped)}>
        {t("Selesai")}
      </UserButton>
    </WorkBar>
  );
}
