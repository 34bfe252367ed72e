/*
 * Lays out the team's screen and keeps its small local state: which dialog is open and the text of
 * a notice. The board feeds the selection hook, the selected case feeds the actions hook, and the
 * columns are drawn from the results. A loaded board without cases swaps the header and columns
 * for the intro. The dialogs are rendered beside either layout, so they don't depend on which of
 * the two is showing.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { TEAM_DEFAULT } from "../../shared/settings.ts";
import { Elsewhere } from "../account/elsewhere.tsx";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { useSetting } from "../base/state/settings.ts";
import { ONE_PRESS } from "../base/state/stray-presses.ts";
import { Button } from "../base/widgets/button.tsx";
import { CaseList } from "./case-list.tsx";
import { CaseView } from "./case-view.tsx";
import { TeamHeader } from "./header.tsx";
import { TeamIntro } from "./intro.tsx";
import { NewTeamCaseDialog } from "./new-case-dialog.tsx";
import { TeamReportDialog } from "./report-dialog.tsx";
import { TeamSessionsDialog } from "./sessions-dialog.tsx";
import { SideColumn } from "./side.tsx";
import { useCaseActions } from "./use-case-actions.ts";
import { useShownCase } from "./use-shown-case.ts";
import { reloadTeam, useTeamBoard } from "./use-team-board.ts";
import "./screen.css";

/**
 * Holds no state: the first button only navigates, and the second calls back to TeamScreen, which
 * owns the text and clears it.
 */
function ScheduledNotice({ text, onClose }: { text: string; onClose(): void }) {
  const { go } = useApp();
  return (
    <div className="team-notice" role="status" data-tt-flash>
      <p>{text}</p>
      <Button small onClick={() => go("otomasi")}>
        {t("Lihat di Otomasi")}
      </Button>
      <Button small kind="quiet" onClick={onClose}>
        {t("Tutup")}
      </Button>
    </div>
  );
}

/** The AI team's cases on the active account. It only reads and asks: the main process runs them. */
export function TeamScreen() {
  const board = useTeamBoard();
  const cases = board?.cases ?? [];
  // An id can be there without its case. The middle column tells the two apart: no id asks the
  // user to pick a case, an id without a case reads as loading.
  const { id, shown, select } = useShownCase(cases);
  const actions = useCaseActions(shown, select);
  const { mode } = useSetting("team", TEAM_DEFAULT);
  // One value for all dialogs, so two can't be open at once. "new" and "simulation" open the same
  // dialog with a different flag.
  const [dialog, setDialog] = useState<"new" | "simulation" | "sessions" | "report">();
  const close = () => setDialog(undefined);
  const [notice, setNotice] = useState<string>();
  // Reads the board itself, not the `cases` fallback: while the board is loading this is false, so
  // the intro doesn't flash up before the cases are known.
  const isEmpty = board?.cases.length === 0;
  const { data: automations } = useTool("list_automations", { kind: "all", only_waiting: false }, 4000);
  // Stays undefined until the tool has answered, and Elsewhere is then given an empty list.
  const armed = automations?.armed.map(({ account, team_cases }) => ({ account, team_cases }));
  const elsewhere = <Elsewhere armed={armed ?? []} />;

  // Keying CaseView by id mounts a fresh one for another case, so local state doesn't leak from
  // one case into the next. The report needs a board and the sessions need a shown case; without
  // them the dialog isn't rendered, even if its name is set.
  return (
    <>
      <div className="team" data-team={isEmpty ? "intro" : "board"} {...ONE_PRESS}>
        {isEmpty ? (
          <>
            {elsewhere}
            <TeamIntro notice={notice} onNew={(simulated) => setDialog(simulated ? "simulation" : "new")} />
          </>
        ) : (
          <>
            <TeamHeader
              board={board}
              mode={mode}
              actions={actions}
              onNew={() => setDialog("new")}
              onReport={() => setDialog("report")}
            />
            {elsewhere}
            {notice && <ScheduledNotice text={notice} onClose={() => setNotice(undefined)} />}
            <div className="team-columns">
              <CaseList cases={cases} selected={id} onSelect={select} />
              {shown ? (
                <CaseView
                  key={id}
                  one={shown}
                  onSessions={() => setDialog("sessions")}
                  live={board?.live.find(({ caseId }) => caseId === id)}
                  actions={actions}
                />
              ) : (
                <p className="team-no-case">{id === undefined ? t("Pilih peluang di kiri.") : t("Memuat…")}</p>
              )}
              <SideColumn one={shown} board={board} />
            </div>
          </>
        )}
      </div>
      {dialog === "report" && board && <TeamReportDialog board={board} onClose={close} />}
      {dialog === "sessions" && shown && <TeamSessionsDialog key={id} id={shown.id} onClose={close} />}
      {(dialog === "new" || dialog === "simulation") && (
        <NewTeamCaseDialog
          mode={mode}
          simulated={dialog === "simulation"}
          onClose={close}
          onScheduled={setNotice}
          onOpened={(opened) => {
            // Selects the case that was just opened, then asks for a fresh board so that the case
            // can turn up in the list.
            select(opened);
            reloadTeam();
          }}
        />
      )}
    </>
  );
}
