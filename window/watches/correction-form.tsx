/*
 * Lets the user rate a finding and, for a bad one, write down what was wrong. What is typed lives
 * in a draft kept by finding id, and that draft is also the open state: without one,
 * FindingCorrectionForm draws the RatingLine instead. Saving goes through `rate`, and the draft is
 * dropped only after it has answered true, so a failure or a refused PIN leaves the words in
 * place.
 */
import { useId, useState } from "react";
import { z } from "zod";
import type { WatchBoardFinding, WatchBoardWatch } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { MAX_CORRECTIONS } from "../../shared/watch.ts";
import { Unsent, useUnsent } from "../base/state/unsent.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Field } from "../base/widgets/field.tsx";
import { LimitedArea } from "../base/widgets/limited-text.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { toggled } from "../base/widgets/toggled.ts";
import type { BoardCommands } from "./commands.ts";
import { CORRECTION_REASONS, correctionField, isCorrection, isTooLong, ruleOf } from "./corrections.ts";

const typedCorrection = z.object({ reasons: z.array(z.string()), text: z.string(), wantsRule: z.boolean() });
type TypedCorrection = z.infer<typeof typedCorrection>;
/**
 * An open form with nothing typed, which isn't the same as undefined, a closed one.
 */
const NOTHING: TypedCorrection = { reasons: [], text: "", wantsRule: true };

/** By finding; none where its form is closed. */
const unsentCorrection = new Unsent("finding-correction", typedCorrection.optional());

/**
 * True for an empty form too, since it is the draft's presence that counts, not its text.
 */
export const isBeingCorrected = ({ id }: Pick<WatchBoardFinding, "id">): boolean =>
  unsentCorrection.left(String(id)).get() !== undefined;

interface CorrectionFormProps {
  finding: WatchBoardFinding;
  /** The finding's own, unless that was deleted. */
  watch: WatchBoardWatch | undefined;
  /**
   * Opens the form from the start, but only for a finding that has no rating yet.
   */
  startOpen: boolean;
  busy: boolean;
  rate: BoardCommands["rate"];
}

/** The user rates the AI's call; a bad one can become a rule that every later round is told. */
export function FindingCorrectionForm({ finding, watch, startOpen, busy, rate }: CorrectionFormProps) {
  const { id, rating, rating_note } = finding;
  const [typed, setTyped] = useUnsent(unsentCorrection, () => (startOpen && !rating ? NOTHING : undefined), String(id));
  // Decides the focus alone, not whether the form shows. A draft left from before makes the form
  // appear while this is false, so it doesn't pull the focus to itself.
  const [opened, setOpened] = useState(startOpen);
  // Names the radio group. Forms of several findings can be open together, and with a shared name
  // a choice in one would clear the other's.
  const group = useId();
  const corrections = watch?.corrections ?? [];
  // The link between a rating and its rule is the text itself. With the note "Enter later" and the
  // corrections ["Enter later"] this is true; once the rule is removed from the watch, it is false
  // and the note is just a note.
  const hasRule = rating === "bad" && corrections.includes(rating_note ?? "");
  const correct = () => {
    // A bad rating is taken up again with its words, but without reasons, since those aren't saved
    // apart from the text. Changing a good one starts empty.
    setTyped(rating === "bad" ? { reasons: [], text: rating_note ?? "", wantsRule: hasRule } : NOTHING);
    setOpened(true);
  };
  if (!typed) return <RatingLine finding={finding} busy={busy} rate={rate} onCorrect={correct} />;

  const { reasons, text, wantsRule } = typed;
  const change = (fields: Partial<TypedCorrection>) => setTyped({ ...typed, ...fields });
  // A finding whose rule is already among the corrections may still be edited at the limit,
  // because it brings no additional one.
  const full = corrections.length >= MAX_CORRECTIONS && !hasRule;
  // The draft keeps the user's wish even when the list is full, so the rule is chosen again as
  // soon as there is room. As a rule the text must pass `isCorrection`; as a note it may be empty.
  const asRule = wantsRule && !full;
  const choose = (key: string) => {
    const chosen = toggled(reasons, key);
    // Writes the whole text anew from the chosen reasons, so words typed by hand before are
    // replaced.
    change({ reasons: chosen, text: ruleOf(chosen) });
  };
  const close = () => {
    setTyped(undefined);
    // Another screen may be shown by now.
    unsentCorrection.forget(String(id));
  };
  // A `verdict` of null removes the rating.
  const save = async (verdict: "bad" | null, words: { rule?: string; note?: string } = {}) => {
    // The watch is passed on only when its corrections change: a rule is written, or an earlier
    // one is replaced or dropped. `rate` may then ask for the PIN; with undefined it doesn't, so a
    // plain note needs none.
    if (await rate(id, verdict, words, words.rule || hasRule ? watch : undefined)) close();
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
            autoFocus={opened}
            value={text}
            onChange={(event) => change({ text: event.target.value })}
          />
        )}
      </Field>
      <div className="finding-choice" role="radiogroup" aria-label={t("Simpan sebagai")}>
        <label>
          <input
            type="radio"
            name={group}
            checked={asRule}
            disabled={full}
            onChange={() => change({ wantsRule: true })}
          />
          {t("Jadikan aturan untuk pantauan ini")}
        </label>
        <label>
          <input type="radio" name={group} checked={!asRule} onChange={() => change({ wantsRule: false })} />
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
        <Button small onClick={close}>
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
  // A good rating is sent at once. A bad one first opens the form, and nothing is sent until that
  // is saved, so cancelling leaves the finding unrated.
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

/**
 * Leaves both answers to its caller, since "bad" need not rate at once: in the line above it opens
 * the form.
 */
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
