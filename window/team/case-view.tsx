/*
 * Shows one case in full: head, summary and role stages on top, the thread of notes in the middle,
 * errors and buttons at the bottom. The parent passes in the case, its live session and the
 * actions; the parts derive their texts from these and hold no copy of the case. A live session
 * adds the time left to the summary and a working row to the thread.
 */
import { useLayoutEffect, useRef } from "react";
import type { LiveTeamSession } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { hasBroker } from "../account/account.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { useApp } from "../base/app-context.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { CaseButtons } from "./case-buttons.tsx";
import { CaseHead } from "./case-head.tsx";
import { isRunning, type ShownCase } from "./cases.ts";
import { AutomaticTag, TeamRoleIcon, useTimeLeft } from "./marks.tsx";
import { TeamNoteRow, WorkingRow } from "./note-row.tsx";
import { CaseResult } from "./result.tsx";
import { AUTO_ROLES, teamRoleName } from "./roles.ts";
import { teamStageCards } from "./stages.ts";
import { teamCaseStatusLine, teamShortStatus } from "./status.ts";
import type { CaseActions } from "./use-case-actions.ts";
import { useGuardHeld } from "./use-guard-held.ts";
import { useOpenPositions } from "./use-open-positions.ts";
import "./case-view.css";

interface CaseProps {
  one: ShownCase;
  /** The session that works on it now. */
  live: LiveTeamSession | undefined;
}

/**
 * A component of its own, so that the hook for the time left runs only while a session is live and
 * its updates don't redraw the summary.
 */
const SessionTimeLeft = ({ deadline }: { deadline: number }) => (
  <small data-tt-live>{t("sisa {time}", { time: useTimeLeft(deadline) })}</small>
);

/**
 * The tones of the long status line, which differ from those of the short status in the case list:
 * "wait" shows as now and "bad" as no.
 */
const MARKS = { bad: "no", wait: "now", you: undefined, plain: undefined } as const;

function Summary({ one, live }: CaseProps) {
  const { active, currency } = useApp();
  const open = useOpenPositions(one);
  // With no active account the last argument is true, just as for an account that has a broker.
  const { text, tone, small } = teamCaseStatusLine(one, currency, open, !active || hasBroker(active));
  const asShown = useAsShown();
  // The short status expects a board case, which carries `sent` and `r` directly. Here both come
  // from `execution`: null gives false and null. Only the role is used; tone and text come from
  // the long status line.
  const { role } = teamShortStatus({ ...one, sent: one.execution !== null, r: one.execution?.r ?? null });
  return (
    <div className="team-summary" data-tt-sum data-tone={tone}>
      <TeamRoleIcon role={role} state={MARKS[tone]} />
      <p className="copyable" aria-live="polite">
        {asShown(text)}
      </p>
      {one.simulated && isRunning(one) && <small>{t("simulasi")}</small>}
      {small && <small>{small}</small>}
      {live && <SessionTimeLeft deadline={live.deadline} />}
    </div>
  );
}

function Stages({ one }: { one: ShownCase }) {
  // Replaces the guard's usual subtitle, but only while the guard is the current stage; if it is
  // empty, the subtitle from the stage card stays.
  const held = useGuardHeld();
  return (
    <ol className="team-stages" aria-label={t("Urutan peran")}>
      {teamStageCards(one).map(({ role, state, sub }) => (
        <li key={role} data-tt-role={role} data-tt-state={state} aria-current={state === "now" ? "step" : undefined}>
          <div>
            <TeamRoleIcon role={role} state={state} />
            {AUTO_ROLES.includes(role) && <AutomaticTag />}
          </div>
          <b>{teamRoleName(role)}</b>
          <span className="team-small">{(role === "guard" && state === "now" && held) || sub}</span>
        </li>
      ))}
    </ol>
  );
}

function Thread({ one, live }: CaseProps) {
  const thread = useRef<HTMLDivElement>(null);
  // A text that changes when a note is added or another role starts or stops working, such as from
  // "3 guard" to "4 undefined". Redraws that leave it the same don't scroll, so a reader who has
  // scrolled up isn't pulled down by them.
  const rows = `${one.notes.length} ${live?.role}`;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows what is added to the thread
  useLayoutEffect(() => {
    // Runs before the browser paints, so the new row doesn't first appear out of sight. The full
    // height is more than can be scrolled, and the browser stops at the end.
    thread.current?.scrollTo({ top: thread.current.scrollHeight });
  }, [rows]);
  return (
    <div className="team-thread" ref={thread}>
      <div>
        {one.notes.map((note, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: notes are only ever added at the end
          <TeamNoteRow key={at} note={note} of={one} />
        ))}
        {live && <WorkingRow session={live} />}
        <CaseResult one={one} />
      </div>
    </div>
  );
}

/** One case from its request to its review. Only the thread scrolls: where it stands and its buttons stay in sight. */
export function CaseView({ one, live, actions, onSessions }: CaseProps & { actions: CaseActions; onSessions(): void }) {
  // The errors serve the buttons below them, too: `CaseButtons` uses their joined text as the key
  // of the execute button, so a changed set of errors mounts it anew and its waiting time starts
  // again.
  return (
    <section
      className="team-case"
      data-tt-case={one.id}
      data-tt-status={one.status}
      data-tt-outcome={one.outcome ?? ""}
    >
      <div className="team-case-top">
        <CaseHead one={one} />
        <Summary one={one} live={live} />
        <Stages one={one} />
      </div>
      <Thread one={one} live={live} />
      <footer>
        {actions.errors.map((error) => (
          <ErrorText key={error}>{error}</ErrorText>
        ))}
        <CaseButtons one={one} actions={actions} onSessions={onSessions} />
      </footer>
    </section>
  );
}
