import { useState } from "react";
import { type Phrase, t } from "../../../../shared/i18n/t.ts";
import { callTool } from "../../../base/data/call-tool.ts";
import { Button } from "../../../base/widgets/button.tsx";
import { type Status, StatusChip } from "../../../base/widgets/status-chip.tsx";
import { useArmed } from "../../../base/widgets/use-armed.ts";
import { Attachments } from "./attachments.tsx";
import { useAttempt } from "./attempt.ts";
import { factsLine, momentText, parameterText } from "./facts.ts";
import { DeleteButton, type Opening, Passage } from "./parts.tsx";
import type { Strategy } from "./records.ts";

type StrategyStatus = Strategy["status"];

const STRATEGY_STATUS_LABELS: Record<StrategyStatus, { label: Phrase; tone: Status["tone"] }> = {
  draft: { label: "Draf", tone: "waiting" },
  approved: { label: "Disetujui", tone: "good" },
  running: { label: "Berjalan", tone: "good" },
  paused: { label: "Dijeda", tone: "off" },
  retired: { label: "Tidak dipakai", tone: "off" },
};

const NEXT_STEP: Partial<Record<StrategyStatus, { label: Phrase; to: StrategyStatus }>> = {
  draft: { label: "Setujui versi ini", to: "approved" },
  approved: { label: "Tandai berjalan", to: "running" },
  running: { label: "Jeda", to: "paused" },
  paused: { label: "Lanjutkan", to: "running" },
};

/** An AI marked the strategy as approved, but the user hasn't approved it yet. */
const byAiOnly = ({ approved_at, approved_by }: Strategy) => approved_at !== null && approved_by !== "user";

export function StrategyCard({ strategy, open, onOpen }: { strategy: Strategy } & Opening) {
  const { name, symbol, side, status, version, approved_at } = strategy;
  const { label, tone } = STRATEGY_STATUS_LABELS[status];
  const [opened, setOpened] = useState(version);
  const toggle = () => {
    setOpened(version);
    onOpen(!open);
  };
  const approval = byAiOnly(strategy)
    ? t("ditandai disetujui oleh AI, belum Anda setujui")
    : approved_at && t("disetujui {at}", { at: momentText(approved_at) });
  return (
    <li className="context-item">
      <button type="button" className="context-strategy-head" aria-expanded={open} onClick={toggle}>
        <b>{name}</b> <span className="settings-tag">{symbol}</span> <span className="settings-tag">{side}</span>{" "}
        <StatusChip tone={byAiOnly(strategy) ? "waiting" : tone} text={t(label)} />{" "}
        <span className="context-facts">{factsLine(t("versi {n}", { n: version }), approval)}</span>
      </button>
      {open && (
        <div className="context-strategy context-text">
          <div className="context-text copyable">
            <Parameters params={strategy.params} />
            <Passage name={t("Aturan")} content={strategy.rules} />
            <Passage name={t("Asumsi")} content={strategy.assumptions} />
            <Passage name={t("Hasil uji")} content={strategy.test_result} />
            <Passage name={t("Catatan persetujuan")} content={strategy.approval_note} />
          </div>
          <Attachments files={strategy.attachments} />
          <StatusButtons key={version} strategy={strategy} opened={opened} />
          <p className="settings-hint">
            {t("Status di sini adalah catatan untuk AI. Mengubahnya tidak mengirim, menjeda, atau menutup order.")}
          </p>
        </div>
      )}
    </li>
  );
}

function Parameters({ params }: Pick<Strategy, "params">) {
  const entries = Object.entries(params);
  if (entries.length === 0) return null;
  return (
    <dl className="context-parameters">
      {entries.map(([name, value]) => (
        <div key={name}>
          <dt className="context-facts">{name}</dt>
          <dd>{parameterText(value)}</dd>
        </div>
      ))}
    </dl>
  );
}

interface StatusButtonsProps {
  strategy: Strategy;
  /** The version with which the card was opened. */
  opened: number;
}

function StatusButtons({ strategy, opened }: StatusButtonsProps) {
  const { id, status, version, approved_version: approved } = strategy;
  // An AI may save another version under the hand that is about to approve the one before it.
  const armed = useArmed("by itself", version === opened);
  const attempt = useAttempt();
  const next = NEXT_STEP[status] && NEXT_STEP[byAiOnly(strategy) ? "draft" : status];
  const moveTo = (to: StrategyStatus) => {
    const approval_note = t("Disetujui pengguna di aplikasi (versi {n})", { n: version });
    void attempt(
      callTool("set_strategy_status", { id, status: to, ...(to === "approved" && { approval_note, version }) }),
    );
  };
  return (
    <div className="settings-actions">
      {next && (
        <>
          <Button
            small
            kind={next.to === "approved" ? "main" : "plain"}
            disabled={!armed}
            onClick={() => moveTo(next.to)}
          >
            {t(next.label)}
          </Button>
          <Button small onClick={() => moveTo("retired")}>
            {t("Berhenti dipakai")}
          </Button>
        </>
      )}
      <DeleteButton
        what="strategy"
        id={id}
        // Nothing else on the card of a new draft tells that the version before it goes, too.
        question={
          approved && approved < version ? t("Hapus juga versi {n} yang Anda setujui?", { n: approved }) : undefined
        }
      />
    </div>
  );
}
