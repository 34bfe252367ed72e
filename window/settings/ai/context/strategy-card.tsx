/*
 * Renders a strategy as a row that opens to its text, attachments, status buttons and, where there
 * is one, the draft that waits for approval. StrategyCard holds the newest version number that the
 * user has read and hands it down with its setter; ApproveButton compares its own version with it
 * and offers either the approval or ReadAgain. Status changes, approvals and discarded drafts go
 * to set_strategy_status through useAttempt. Their answers are not stored here, so the card
 * changes only when its `strategy` prop does.
 */
import { useState } from "react";
import { type Phrase, t } from "../../../../shared/i18n/t.ts";
import { useAsShown } from "../../../account/hidden-numbers.ts";
import { callTool } from "../../../base/data/call-tool.ts";
import { useTool } from "../../../base/data/use-tool.ts";
import { unlessHeld } from "../../../base/state/held-presses.ts";
import { Button } from "../../../base/widgets/button.tsx";
import { ErrorText } from "../../../base/widgets/error-text.tsx";
import { SINGLE_PRESS } from "../../../base/widgets/single-press.ts";
import { type Status, StatusChip } from "../../../base/widgets/status-chip.tsx";
import { Attachments } from "./attachments.tsx";
import { useAttempt } from "./attempt.ts";
import { authorText, factsLine, momentText, parameterText } from "./facts.ts";
import { AskingButton, DeleteButton, type Opening, Passage, ReadAgain } from "./parts.tsx";
import type { Strategy } from "./records.ts";

type StrategyStatus = Strategy["status"];

/**
 * Being a full Record, it stops compiling when a status is added to the type without a label here.
 */
const STRATEGY_STATUS_LABELS: Record<StrategyStatus, { label: Phrase; tone: Status["tone"] }> = {
  draft: { label: "Draf", tone: "waiting" },
  approved: { label: "Disetujui", tone: "good" },
  running: { label: "Berjalan", tone: "good" },
  paused: { label: "Dijeda", tone: "off" },
  retired: { label: "Tidak dipakai", tone: "off" },
};

/**
 * Draft and retired have no entry: StatusButtons offers a draft the approval instead, and a
 * retired strategy neither. Running and paused lead to each other.
 */
const NEXT_STEP: Partial<Record<StrategyStatus, { label: Phrase; to: StrategyStatus }>> = {
  approved: { label: "Tandai berjalan", to: "running" },
  running: { label: "Jeda", to: "paused" },
  paused: { label: "Lanjutkan", to: "running" },
};

/** An AI marked the strategy as approved, but the user hasn't approved it yet. */
const byAiOnly = ({ approved_at, approved_by }: Strategy) => approved_at !== null && approved_by !== "user";

/**
 * With version 3 and draft 4 this is 4; without a draft it is 3.
 */
const newestOf = ({ version, draft_version }: Strategy): number => draft_version ?? version;

export function StrategyCard({ strategy, open, onOpen }: { strategy: Strategy } & Opening) {
  const { name, symbol, side, status, version, draft_version: draft, approved_at } = strategy;
  const { label, tone } = STRATEGY_STATUS_LABELS[status];
  // If the card was opened at version 3 and an AI then saves draft 4, `read` stays 3, so
  // ApproveButton asks the user to read 4 first.
  const [read, setRead] = useState(newestOf(strategy));
  const asShown = useAsShown();
  const toggle = () => {
    // Opening puts the newest version before the user, so it counts as read from then on. Closing
    // sets it too, but the press that opens the card again overwrites that.
    setRead(newestOf(strategy));
    onOpen(!open);
  };
  // A mark by an AI alone is told in words without a date, the user's own approval with its date.
  // Without any approval this is null.
  const approval = byAiOnly(strategy)
    ? t("ditandai disetujui oleh AI, belum Anda setujui")
    : approved_at && t("disetujui {at}", { at: momentText(approved_at) });
  const waiting = draft !== null && t("draf versi {n} menunggu persetujuan Anda", { n: draft });
  // For an approval by an AI alone the chip keeps the label of its status but takes the waiting
  // tone. StatusButtons and Draft are keyed by their version: when another version comes, they
  // mount anew, and a delete question that stood open for the old one is gone.
  return (
    <li className="context-item">
      <button type="button" className="context-strategy-head" aria-expanded={open} onClick={toggle}>
        <b>{asShown(name)}</b> <span className="settings-tag">{symbol}</span>{" "}
        <span className="settings-tag">{side}</span>{" "}
        <StatusChip tone={byAiOnly(strategy) ? "waiting" : tone} text={t(label)} />{" "}
        <span className="context-facts">{factsLine(t("versi {n}", { n: version }), approval, waiting)}</span>
      </button>
      {open && (
        <div className="context-strategy context-text">
          <StrategyText of={strategy} approval={strategy.approval_note} />
          <Attachments files={strategy.attachments} />
          <StatusButtons key={version} strategy={strategy} read={read} onRead={setRead} />
          {draft !== null && <Draft key={draft} id={strategy.id} version={draft} read={read} onRead={setRead} />}
          <p className="settings-hint">
            {t("Status di sini adalah catatan untuk AI. Mengubahnya tidak mengirim, menjeda, atau menutup order.")}
          </p>
        </div>
      )}
    </li>
  );
}

/**
 * What a strategy and one of its saved versions have in common, so StrategyText can show either.
 */
type Text = Pick<Strategy, "params" | "rules" | "assumptions" | "test_result">;

/**
 * Draft passes no approval; the null it defaults to makes Passage show nothing.
 */
function StrategyText({ of, approval = null }: { of: Text; approval?: string | null }) {
  return (
    <div className="context-text copyable">
      <Parameters params={of.params} />
      <Passage name={t("Aturan")} content={of.rules} />
      <Passage name={t("Asumsi")} content={of.assumptions} />
      <Passage name={t("Hasil uji")} content={of.test_result} />
      <Passage name={t("Catatan persetujuan")} content={approval} />
    </div>
  );
}

function Parameters({ params }: Pick<Strategy, "params">) {
  const asShown = useAsShown();
  const entries = Object.entries(params);
  // Without this, a strategy that has no parameters would leave an empty list in the card.
  if (entries.length === 0) return null;
  return (
    <dl className="context-parameters">
      {entries.map(([name, value]) => (
        <div key={name}>
          <dt className="context-facts">{name}</dt>
          <dd>{asShown(parameterText(value))}</dd>
        </div>
      ))}
    </dl>
  );
}

/** The newest version, which waits beside the one that stays in force until the user approves this one. */
function Draft({ id, version, ...reading }: ApproveButtonProps) {
  // A saved version never changes.
  const { data, error } = useTool("get_strategies", { id }, 0);
  const asShown = useAsShown();
  const attempt = useAttempt();
  // The `in` check narrows the answer to the shape that lists versions. The result is falsy until
  // the answer comes, and also when this version isn't among those listed.
  const draft = data && "versions" in data && data.versions.find((one) => one.version === version);
  // Nothing shows while it loads. An error shows only when there is no draft to show, so one that
  // was found stays on the screen.
  if (!draft) return error ? <ErrorText>{error}</ErrorText> : null;
  // Names the version, unlike moveTo in StatusButtons, which sends the id alone. With version 3
  // and draft 4, this sends 4.
  const discard = () => void attempt(callTool("set_strategy_status", { id, version, status: "retired" }));
  return (
    <section className="context-draft context-text" aria-labelledby={`draft-${id}`}>
      <b id={`draft-${id}`}>{t("Draf versi {n}, belum berlaku", { n: version })}</b>
      <p className="context-facts">
        {factsLine(
          asShown(draft.name),
          draft.symbol,
          draft.side,
          authorText(draft.saved_by),
          momentText(draft.saved_at),
        )}
      </p>
      <StrategyText of={draft} />
      <div className="settings-actions">
        <ApproveButton id={id} version={version} {...reading} />
        <AskingButton label={t("Hapus draf ini")} onYes={discard} />
      </div>
    </section>
  );
}

interface Reading {
  /** The newest version that the user has read: the card was opened with it, or they have said so since. */
  read: number;
  onRead(version: number): void;
}

/**
 * StatusButtons fills this with the strategy's own version, Draft with the number of the draft;
 * both share one `read`.
 */
interface ApproveButtonProps extends Reading {
  id: number;
  version: number;
}

function ApproveButton({ id, version, read, onRead }: ApproveButtonProps) {
  const attempt = useAttempt();
  const approval_note = t("Disetujui pengguna di aplikasi (versi {n})", { n: version });
  // `as const` keeps the status as the literal "approved"; widened to a string it would not fit
  // the tool's arguments.
  const approval = { id, version, status: "approved", approval_note } as const;
  // A file or another strategy that an AI saves moves this button under a hand that was on its way to the next card.
  const approve = () => void attempt(unlessHeld(() => callTool("set_strategy_status", approval)));
  // With `read` at 3, draft 4 shows ReadAgain, and its press raises `read` to 4, which brings the
  // approve button. Version 3 can be approved all along, since older versions count as read.
  if (version > read) return <ReadAgain onRead={() => onRead(version)} />;
  return (
    <Button small kind="main" onClick={approve} {...SINGLE_PRESS}>
      {t("Setujui versi ini")}
    </Button>
  );
}

function StatusButtons({ strategy, ...reading }: { strategy: Strategy } & Reading) {
  const { id, status, version, approved_version: approved, draft_version: draft } = strategy;
  const attempt = useAttempt();
  // Chooses the first button. A status with a next step gets that step, unless only an AI has
  // approved the strategy: then the user is offered the approval, as for a draft, before it can be
  // marked as running.
  const next = NEXT_STEP[status];
  const moveTo = (to: StrategyStatus) => void attempt(callTool("set_strategy_status", { id, status: to }));
  // A retired strategy keeps only the delete button.
  return (
    <div className="settings-actions">
      {status !== "retired" && (
        <>
          {next && !byAiOnly(strategy) ? (
            <Button small onClick={() => moveTo(next.to)}>
              {t(next.label)}
            </Button>
          ) : (
            <ApproveButton id={id} version={version} {...reading} />
          )}
          <Button small onClick={() => moveTo("retired")}>
            {t("Berhenti dipakai")}
          </Button>
        </>
      )}
      <DeleteButton what="strategy" id={id} question={deleteQuestion(version, approved, draft)} />
    </div>
  );
}

/** Names the version that goes, too, where the press may have been meant for the other alone. */
function deleteQuestion(version: number, approved: number | null, draft: number | null): string | undefined {
  // The draft goes first: with version 3 and draft 4 the question names 4, whatever was approved
  // before.
  if (draft !== null) return t("Hapus beserta draf versi {n}?", { n: draft });
  // With approved 2 and version 3 the question names 2. If the approved version is the current
  // one, or there is none, the result is undefined and AskingButton falls back to its default
  // question.
  if (approved && approved < version) return t("Hapus juga versi {n} yang Anda setujui?", { n: approved });
}
