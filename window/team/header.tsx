/*
 * Renders the head of the team page: the mode for new cases, a badge for simulation, counts of
 * running cases and of today's use, and the buttons. All counts come from the board that the
 * parent passes in; without one, zero cases run and today's limits are left out. The only state
 * kept here is whether the button that cancels everything is armed.
 */
import { useState } from "react";
import type { TeamBoardData } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import type { TeamCase } from "../../shared/team.ts";
import { useApp } from "../base/app-context.ts";
import { Button } from "../base/widgets/button.tsx";
import { PageHead } from "../base/widgets/page.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { StatusChip } from "../base/widgets/status-chip.tsx";
import { Tip } from "../base/widgets/tip.tsx";
import { canCancel, isRunning } from "./cases.ts";
import { MODE_LABELS } from "./texts.ts";
import type { CaseActions } from "./use-case-actions.ts";

/** Says so when the team's orders go nowhere. */
function SimulationBadge({ board }: { board: TeamBoardData | undefined }) {
  // The app's dry run is checked first and shows its badge even without a board. The second badge
  // needs a board with a real account on which sending isn't allowed.
  const { mode, go } = useApp();
  if (mode === "DRY_RUN") return <StatusChip tone="unsure" text={t("Simulasi")} />;
  if (!board?.real || board.sendAllowed) return null;
  return (
    <Tip text={t("Akun real: tim belum Anda izinkan mengirim order di akun ini. Atur di Pengaturan > AI.")}>
      <button type="button" onClick={() => go("pengaturan/ai/tim-akun")}>
        <StatusChip tone="unsure" text={t("Akun real: simulasi")} />
      </button>
    </Tip>
  );
}

/**
 * A maximum of zero hides its count instead of showing "3 of 0". A count is marked full once it
 * reaches the maximum, so 5 of 5 is already full.
 */
function Today({ today: { cases, calls, maxCases, maxCalls } }: Pick<TeamBoardData, "today">) {
  return (
    <>
      {maxCases > 0 && (
        <span className="team-count" data-tt-today="cases" data-full={cases >= maxCases}>
          {t("Hari ini")} <b>{t("{a} dari {b} peluang", { a: cases, b: maxCases })}</b>
        </span>
      )}
      {maxCalls > 0 && (
        <span className="team-count" data-tt-today="calls" data-full={calls >= maxCalls}>
          <b>{t("{a} dari {b} panggilan alat", { a: calls, b: maxCalls })}</b>
        </span>
      )}
    </>
  );
}

/** Asks for a second press on the same button. */
function CancelAll({ ids, actions }: { ids: readonly number[]; actions: CaseActions }) {
  // The first press arms the button, the second cancels, and losing focus disarms it. The ids are
  // those of the latest render, so a case that began between the two presses is included, and the
  // number on the label follows. The button is disabled only while armed with every id already
  // being cancelled.
  const [armed, setArmed] = useState(false);
  return (
    <Tip
      text={t(
        "Membatalkan semua peluang yang masih berjalan. Order tertunda yang dipasang tim ikut dibatalkan; posisi yang sudah terbuka tidak ditutup.",
      )}
    >
      <Button
        className="team-cancel-all"
        kind={armed ? "danger" : "plain"}
        data-tt-stop={!armed || undefined}
        data-tt-stop-yes={armed || undefined}
        disabled={armed && ids.every((id) => actions.cancelling.includes(id))}
        onBlur={() => setArmed(false)}
        {...SINGLE_PRESS}
        onClick={() => {
          // `armed` keeps the value of this render after the setter is called. So the first press
          // only arms, and the second disarms and still goes on to cancel.
          setArmed(!armed);
          if (armed) actions.cancel(ids);
        }}
      >
        {armed ? t("Batalkan {n} peluang?", { n: ids.length }) : t("Batalkan peluang berjalan")}
      </Button>
    </Tip>
  );
}

interface HeaderProps {
  /**
   * Undefined while there is no board to show.
   */
  board: TeamBoardData | undefined;
  /** Of new cases. */
  mode: TeamCase["mode"];
  actions: CaseActions;
  onNew(): void;
  onReport(): void;
}

export function TeamHeader({ board, mode, actions, onNew, onReport }: HeaderProps) {
  const { connected } = useApp();
  // Wider than what can be cancelled: of three cases that are approved, active and reviewing, all
  // three count as running, but only the approved one is cancelled by the button.
  const running = board?.cases.filter(isRunning) ?? [];
  // Once this is empty, `CancelAll` is unmounted and its armed state goes with it, so a button
  // that appears later needs two presses again.
  const cancellable = running.filter(canCancel).map(({ id }) => id);
  return (
    <PageHead
      className="team-header"
      title={t("Tim Trading AI")}
      views={
        <div className="team-state">
          <span data-tt-mode>
            <StatusChip tone="off" text={t(MODE_LABELS[mode])} />
          </span>
          <SimulationBadge board={board} />
          <span className="team-count">
            {t("Berjalan")} <b>{running.length}</b>
          </span>
          {board && <Today today={board.today} />}
        </div>
      }
    >
      {cancellable.length > 0 && <CancelAll ids={cancellable} actions={actions} />}
      <Button data-tt-report onClick={onReport}>
        {t("Rapor tim")}
      </Button>
      <Button kind="main" data-tt-new disabled={!connected} onClick={onNew}>
        {t("Peluang baru")}
      </Button>
    </PageHead>
  );
}
