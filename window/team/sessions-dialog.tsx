/*
 * Loads the AI session logs of one case through the window's API and lists them in a dialog. The
 * answer is kept as a single result in state: undefined while loading, then either an error or the
 * logs. Sessions turns each of these into its own display, and Session draws one log. The request
 * runs once per case id and isn't repeated, so a log that grows later isn't followed.
 */
import { useEffect, useState } from "react";
import type { TeamSessionLog } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { windowApi } from "../base/api.ts";
import { Dialog } from "../base/widgets/dialog.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Markdown } from "../base/widgets/markdown.tsx";
import { RoleName } from "./marks.tsx";
import { runOutcomeText } from "./texts.ts";
import "./dialogs.css";

function Session({ role, model, lines }: TeamSessionLog) {
  const asShown = useAsShown();
  // Tool calls are left out. Of the rest, an "end" line is worded by its outcome, and the others
  // are drawn as Markdown after the hidden-numbers hook.
  const said = lines.filter(({ kind }) => kind !== "call");
  return (
    <section className="team-session copyable">
      <h3>
        <RoleName role={role} /> <span className="team-small">{model}</span>
      </h3>
      <ol>
        {said.map(({ kind, text }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a log is read once and never changes its order
          <li key={at}>
            {kind === "end" ? <p className="muted">{runOutcomeText(text)}</p> : <Markdown text={asShown(text)} />}
          </li>
        ))}
      </ol>
    </section>
  );
}

/**
 * The checks must keep this order: `ok` can't be read before there is an answer, nor the data
 * before `ok` is known. Sessions are keyed by role and number, so that pair has to be unique.
 */
function Sessions({ answer }: { answer: IpcResult<TeamSessionLog[]> | undefined }) {
  if (!answer) return <p className="muted">{t("Memuat…")}</p>;
  if (!answer.ok) return <ErrorText>{answer.error}</ErrorText>;
  if (!answer.data?.length) return <p className="muted">{t("Belum ada sesi AI untuk peluang ini.")}</p>;
  return answer.data.map((session) => <Session key={`${session.role} ${session.n}`} {...session} />);
}

/** What each role's session said, and how it ended. */
export function TeamSessionsDialog({ id, onClose }: { id: number; onClose(): void }) {
  const [answer, setAnswer] = useState<IpcResult<TeamSessionLog[]>>();
  // Catching before `then` turns a rejected call into a failed result, so it ends up in the same
  // state and shows as an error. `void` keeps the effect from returning the promise, which React
  // would take for a cleanup.
  useEffect(() => void windowApi.teamSessions(id).catch(failed).then(setAnswer), [id]);
  return (
    <Dialog title={t("Sesi AI peluang #{id}", { id })} className="team-dialog-wide" light closeButton onClose={onClose}>
      <Sessions answer={answer} />
    </Dialog>
  );
}
