/*
 * Draws the landing screen of the AI team: a fixed list of what three report roles guarantee, two
 * buttons that begin a case, and an optional notice at the bottom. No case is opened here. Both
 * buttons hand over to `onNew`, with true for a simulation and false for a case that may lead to
 * real orders, and the caller does the rest.
 */
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { ReportRole } from "../../shared/team.ts";
import { useApp } from "../base/app-context.ts";
import { Button } from "../base/widgets/button.tsx";
import { TeamRoleIcon } from "./marks.tsx";

/**
 * The phrases stay untranslated here and go through `t` at render, so the table can be built once
 * when the module loads. The role is also the React key of its row, so a role may stand here just
 * once.
 */
const POINTS: readonly [role: ReportRole, promise: Phrase, how: Phrase][] = [
  [
    "analyst",
    "Analis menulis rencana, manajer risiko bisa menolaknya.",
    "Penolakan itu dijaga aplikasi: tidak ada order tanpa persetujuan risiko.",
  ],
  [
    "executor",
    "Order dikirim aplikasi, persis sesuai rencana yang disetujui.",
    "Selalu dengan SL. Batas risiko Anda di Pengaturan tetap berlaku di atasnya.",
  ],
  [
    "reviewer",
    "Tiap peluang berakhir dengan satu kalimat hasil.",
    "Order, ditolak, atau tidak ada setup: Anda selalu tahu kenapa.",
  ],
];

const TeamIntroPoints = () => (
  <ul>
    {POINTS.map(([role, promise, how]) => (
      <li key={role}>
        <TeamRoleIcon role={role} />
        <div>
          <b>{t(promise)}</b>
          <p className="muted">{t(how)}</p>
        </div>
      </li>
    ))}
  </ul>
);

/** What the team is, for an account that has had no case yet. */
export function TeamIntro({ notice, onNew }: { notice: string | undefined; onNew(simulated: boolean): void }) {
  // Without a connection both buttons are off, the simulation too, and the hint beside them asks
  // to connect the EA first.
  const { connected } = useApp();
  return (
    <div className="team-intro">
      <header>
        <h1>{t("Tim Trading AI")}</h1>
        <p className="muted">
          {t(
            "Beberapa AI dengan tugas terpisah mengerjakan satu peluang dari analisa sampai review, dan Anda melihat tiap langkahnya.",
          )}
        </p>
      </header>
      <TeamIntroPoints />
      <div className="team-intro-start">
        <Button kind="main" data-tt-sim disabled={!connected} onClick={() => onNew(true)}>
          {t("Coba dalam simulasi")}
        </Button>
        <Button data-tt-new disabled={!connected} onClick={() => onNew(false)}>
          {t("Peluang baru")}
        </Button>
        <span className="muted">
          {connected ? t("Simulasi tidak mengirim order apa pun.") : t("Hubungkan EA dulu untuk memulai.")}
        </span>
      </div>
      <p className="team-small">
        {t(
          "Tim memakai Claude Code yang terpasang di komputer ini, dengan penyedia AI pilihan Anda. Penyedia, model, dan mode diatur di Pengaturan > AI.",
        )}
      </p>
      {notice && (
        <p className="team-notice" role="status" data-tt-flash>
          {notice}
        </p>
      )}
    </div>
  );
}
