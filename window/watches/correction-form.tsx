import { useId, useState } from "react";
import type { WatchBoardFinding, WatchBoardWatch } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { MAX_CORRECTIONS } from "../../shared/watch.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Field } from "../base/widgets/field.tsx";
import { LimitedArea } from "../base/widgets/limited-text.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { toggled } from "../base/widgets/toggled.ts";
import type { BoardCommands } from "./commands.ts";
import { CORRECTION_REASONS, correctionField, isCorrection, isTooLong, ruleOf } from "./corrections.ts";

interface CorrectionFormProps {
  finding: WatchBoardFinding;
  /** The finding's own, unless that was deleted. */
  watch: WatchBoardWatch | undefined;
  startOpen: boolean;
  busy: boolean;
  rate: BoardCommands["rate"];
}

/** The user rates the AI's call; a bad one can become a rule that every later round is told. */
export function FindingCorrectionForm({ finding, watch, startOpen, busy, rate }: CorrectionFormProps) {
  const [open, setOpen] = useState(startOpen && !finding.rating);
  const [reasons, setReasons] = useState<string[]>([]);
  const [text, setText] = useState("");
  const [wantsRule, setWantsRule] = useState(true);
  const group = useId();
  const { id, rating, rating_note } = finding;
  const corrections = watch?.corrections ?? [];
  const hasRule = rating === "bad" && corrections.includes(rating_note ?? "");
  const correct = () => {
    if (rating === "bad") {
      setReasons([]);
      setText(rating_note ?? "");
      setWantsRule(hasRule);
    }
    setOpen(true);
  };
  if (!open) return <RatingLine finding={finding} busy={busy} rate={rate} onCorrect={correct} />;

  const full = corrections.length >= MAX_CORRECTIONS && !hasRule;
  const asRule = wantsRule && !full;
  const choose = (key: string) => {
    const chosen = toggled(reasons, key);
    setReasons(chosen);
    setText(ruleOf(chosen));
  };
  const save = (verdict: "bad" | null, words: { rule?: string; note?: string } = {}) => {
    void rate(id, verdict, words, words.rule || hasRule ? watch : undefined);
    setOpen(false);
  };
  return (
    <div className="finding-correction" {...AI_DENY}>
      <fieldset className="watch-row" {...SINGLE_PRESS}>
        <legend>{t("Apa yang salah?")}</legend>
        {CORRECTION_REASONS.map(({ key, label }) => (
          <Button key={key} small aria-pressed={reasons.includes(key)} onClick={() => choose(key)}>
            {t(label)}
          </Button>
        ))}
      </fieldset>
      <Field label={t("Aturan yang diikuti AI mulai putaran berikutnya")}>
        {(control) => (
          <LimitedArea
            {...control}
            {...correctionField()}
            // The button that opened the form is gone.
            autoFocus
            value={text}
            onChange={(event) => setText(event.target.value)}
          />
        )}
      </Field>
      <div className="finding-choice" role="radiogroup" aria-label={t("Simpan sebagai")}>
        <label>
          <input type="radio" name={group} checked={asRule} disabled={full} onChange={() => setWantsRule(true)} />
          {t("Jadikan aturan untuk pantauan ini")}
        </label>
        <label>
          <input type="radio" name={group} checked={!asRule} onChange={() => setWantsRule(false)} />
          {t("Hanya tandai peluang ini sebagai keputusan buruk")}
        </label>
      </div>
      {full && (
        <p className="warn">
          {t("Pantauan ini sudah punya {n} koreksi. Hapus satu dulu di kartunya.", { n: MAX_CORRECTIONS })}
        </p>
      )}
      <div className="watch-row">
        <Button
          kind="main"
          small
          disabled={busy || isTooLong(text) || (asRule && !isCorrection(text))}
          onClick={() => save("bad", asRule ? { rule: text.trim() } : { note: text.trim() || undefined })}
        >
          {t("Simpan koreksi")}
        </Button>
        <Button small onClick={() => setOpen(false)}>
          {t("Batal")}
        </Button>
        {rating && (
          <Button kind="quiet" small disabled={busy} onClick={() => save(null)}>
            {t("Hapus penilaian")}
          </Button>
        )}
        <span className="watch-small">
          {t("Berlaku mulai putaran berikutnya. Order yang sudah terpasang tidak diubah.")}
        </span>
      </div>
    </div>
  );
}

type RatingLineProps = Pick<CorrectionFormProps, "finding" | "busy" | "rate"> & { onCorrect(): void };

function RatingLine({ finding: { id, rating, rating_note }, busy, rate, onCorrect }: RatingLineProps) {
  if (!rating) {
    return (
      <div className="watch-row" {...AI_DENY}>
        <span className="muted">{t("Keputusan AI ini bagus?")}</span>
        <RateButtons busy={busy} onGood={() => rate(id, "good")} onBad={onCorrect} />
      </div>
    );
  }
  return (
    <p>
      <b>{t(rating === "good" ? "Anda menilai ini keputusan bagus." : "Anda menilai ini keputusan buruk.")}</b>{" "}
      {rating_note}{" "}
      <button type="button" className="link" {...AI_DENY} disabled={busy} onClick={onCorrect}>
        {t("Ubah")}
      </button>
    </p>
  );
}

export function RateButtons({ busy, onGood, onBad }: { busy: boolean; onGood(): void; onBad(): void }) {
  return (
    <>
      <Button small disabled={busy} onClick={onGood}>
        {t("Bagus")}
      </Button>
      <Button small disabled={busy} onClick={onBad}>
        {t("Buruk")}
      </Button>
    </>
  );
}
