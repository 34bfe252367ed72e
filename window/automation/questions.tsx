/*
 * Asks what a user has to decide around a task: before it runs out of turn, and after its schedule
 * has stopped while something it began goes on. The first question only reports yes or no to its
 * caller. The second splits by whether a team case is named: a case is read anew while the dialog
 * stands and can be cancelled from it, while for work in the Terminal the dialog sends back
 * whether the AI may go on.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { taskText } from "../../shared/task-text.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { AccountLine } from "../account/widgets.tsx";
import { windowApi } from "../base/api.ts";
import { callTool } from "../base/data/call-tool.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { givenPriceText, lotText } from "../base/format.ts";
import { joined } from "../base/joined.ts";
import { digitsOf } from "../base/price-digits.ts";
import { AI_DENY, aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { openTerminalForTask } from "../terminal/open-for-task.ts";
import { startMark } from "./start-mark.ts";
import type { Task } from "./texts.ts";

/** What a task has started that doesn't end with it. */
export type GoesOn = NonNullable<ToolAnswer<"cancel_automation">["goes_on"]>;

/** A task that is to run at once, and what its user has to know before. */
export interface Early {
  task: Task;
  title: string;
  text: string;
  /** Its last run has just begun. */
  twice?: true;
}

/**
 * There is no third answer: closing the dialog counts as no.
 */
interface RunNowProps extends Early {
  onNo(): void;
  onYes(): void;
}

/**
 * The focus mark sits on the refusing button, so that starting the task takes a deliberate choice.
 * Nothing is started here; onYes leaves that to the caller.
 */
export function RunNowQuestion({ task, title, text, onNo, onYes }: RunNowProps) {
  const asShown = useAsShown();
  return (
    <Dialog
      title={title}
      onClose={onNo}
      actions={
        <>
          <Button data-autofocus onClick={onNo} {...SINGLE_PRESS}>
            {t("Batal")}
          </Button>
          <Button kind="main" onClick={onYes} {...SINGLE_PRESS}>
            {t("Jalankan sekarang")}
          </Button>
        </>
      }
      ai={startMark(task)}
    >
      <AccountLine of={task.account} />
      <b>{asShown(taskText(task))}</b>
      <p>{text}</p>
    </Dialog>
  );
}

interface GoesOnProps {
  going: GoesOn;
  onClose(): void;
}

/** Who stops a schedule may think that this stops what it has begun, too. */
export const GoesOnQuestion = ({ going, onClose }: GoesOnProps) =>
  going.case === undefined ? (
    <TerminalGoesOn tasks={going.tasks} onClose={onClose} />
  ) : (
    <CaseGoesOn going={going} onClose={onClose} />
  );

/** A case goes on behind its question: it may fill or end while its user reads. */
function CaseGoesOn({ going, onClose }: { going: Extract<GoesOn, { case: number }>; onClose(): void }) {
  const { case: id, symbol, account } = going;
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const { data: now } = useTool("get_team_case", { id, account }, 1000);
  // Later spreads win: nulls stand in for a plan or execution that isn't there, then comes what
  // was known when the schedule stopped, then the latest reading. Before the first reading
  // arrives, `now` is undefined and its spread adds nothing.
  const { status, plan, execution } = { plan: null, execution: null, ...going, ...now };
  // A rejected call is turned into a failed answer, so busy is released either way. A refusal
  // keeps the dialog open with its error, and the user can try again.
  async function cancel(): Promise<void> {
    setBusy(true);
    const answer = await callTool("cancel_team_case", { id, account }).catch(failed);
    setBusy(false);
    if (answer.ok) onClose();
    else setError(answer.error);
  }
  // An active case has an open position, which the cancel button can't undo, so that button is
  // disabled.
  const isOpen = status === "active";
  // A case under review counts as over already. With neither flag set, the case may still send an
  // order, and cancelling makes sense.
  const isOver = status === "reviewing" || status === "done";
  // Which buttons exist goes by the status at the stop, and whether cancelling is possible by the
  // latest one. A case that turns active while the dialog is open keeps its cancel button,
  // disabled. The lot shown is the last open one where it is known, else that of the execution.
  return (
    <Dialog
      title={
        isOver ? t("Peluang {symbol} sudah selesai", { symbol }) : t("Peluang {symbol} masih berjalan", { symbol })
      }
      urgent
      onClose={onClose}
      actions={
        <>
          <Button data-autofocus={going.status === "active" || undefined} onClick={onClose} {...SINGLE_PRESS}>
            {isOpen || isOver ? t("Mengerti") : t("Biarkan berjalan")}
          </Button>
          {/* It keeps its place: who was about to press it must not close the question instead. */}
          {going.status !== "active" && (
            <Button
              kind="main"
              data-autofocus
              disabled={busy || isOpen || isOver}
              onClick={() => void cancel()}
              {...SINGLE_PRESS}
            >
              {t("Batalkan peluang")}
            </Button>
          )}
        </>
      }
      ai={aiConfirm("position", `${symbol} #${id}`)}
    >
      <AccountLine of={account} />
      {isOpen && plan && execution && (
        <b>
          {joined(
            ", ",
            `${plan.side} ${lotText(now?.last_open_lot ?? execution.lot)} lot ${symbol}`,
            execution.price !== null &&
              t("masuk {price}", { price: givenPriceText(execution.price, digitsOf(symbol)) }),
          )}
        </b>
      )}
      <p role="status">{goesOnText(id, { isOpen, isOver })}</p>
      {error && <ErrorText>{error}</ErrorText>}
    </Dialog>
  );
}

/**
 * The flags come from different values of one status, so they can't both be true.
 */
function goesOnText(id: number, { isOpen, isOver }: { isOpen: boolean; isOver: boolean }): string {
  if (isOver) return t("Jadwalnya sudah berhenti, dan peluang #{id} yang sudah dimulainya juga sudah selesai.", { id });
  return isOpen
    ? t("Jadwalnya sudah berhenti. Posisi dari peluang #{id} tetap terbuka dan dijaga tim sampai Anda menutupnya.", {
        id,
      })
    : t(
        "Jadwalnya sudah berhenti, tetapi peluang #{id} yang sudah dimulainya masih berjalan dan bisa mengirim order.",
        { id },
      );
}

/** Until it is answered, the AI waits with whatever it would trade. */
function TerminalGoesOn({ tasks, onClose }: { tasks: readonly number[]; onClose(): void }) {
  // Set once the AI has read that its task was stopped. Permission comes too late then, so that
  // button is disabled and the text changes.
  const [isLate, setLate] = useState(false);
  const [error, setError] = useState<string>();
  const answer = (goes_on: boolean) => windowApi.tool("ui:stopped-task", { tasks, goes_on }).catch(failed);
  // Three ends: a refusal shows its error, an answer with data set means too late, and otherwise
  // the dialog closes. It calls onClose and not close, which would send a no right after the yes.
  async function letGoOn(): Promise<void> {
    const answered = await answer(true);
    if (!answered.ok) setError(answered.error);
    else if (answered.data) setLate(true);
    else onClose();
  }
  // Closing without a choice counts as no. When it is too late already, there is nothing left to
  // answer.
  const close = () => {
    if (!isLate) void answer(false);
    onClose();
  };
  // Going to the Terminal gives no permission either, as it closes the question first. Of several
  // tasks, the first one is opened.
  const toTerminal = () => {
    close();
    void openTerminalForTask(tasks[0]);
  };
  return (
    <Dialog
      title={t("AI di Terminal mungkin masih bekerja")}
      urgent
      onClose={close}
      actions={
        <>
          <Button disabled={isLate} onClick={() => void letGoOn()} {...SINGLE_PRESS} {...AI_DENY}>
            {t("Biarkan berjalan")}
          </Button>
          <Button onClick={close} {...SINGLE_PRESS}>
            {isLate ? t("Mengerti") : t("Biarkan berhenti")}
          </Button>
          <Button kind="main" data-autofocus onClick={toTerminal} {...SINGLE_PRESS}>
            {t("Buka Terminal")}
          </Button>
        </>
      }
      ai={aiConfirm("terminalInput")}
    >
      <p>
        {isLate
          ? t("AI sudah membaca bahwa tugas ini dihentikan. Bila tetap ingin dikerjakan, minta lagi di Terminal.")
          : t(
              "Jadwalnya sudah berhenti. AI mungkin masih mengerjakan tugas ini, tetapi tidak lagi mengirim, menutup, atau mengubah apa pun, kecuali Anda membiarkannya berjalan. Yang sudah terkirim tetap ada. Order bersyarat dan tugas yang sudah dipasangnya tetap menunggu, dan bisa mengirim order.",
            )}
      </p>
      {error && <ErrorText>{error}</ErrorText>}
    </Dialog>
  );
}
