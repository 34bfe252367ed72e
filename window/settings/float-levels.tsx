/*
 * A settings form for the three percentages of balance at which a floating result moves up a
 * level. `FloatLevelsSection` waits for the settings view, then `LevelsForm` turns the saved
 * levels into texts and edits those. Submitting and going back to the defaults share one `save`,
 * which sends the levels, keeps the outcome for display and refills the fields from the answer.
 */
import { type FormEvent, useState } from "react";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { EditableSettings } from "../../shared/settings.ts";
import { numberText, typedNumber } from "../base/numbers.ts";
import { saveSettings } from "../base/state/settings.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { FLOAT_LEVELS_DEFAULT } from "../orders/float-levels.ts";
import { SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

type Levels = EditableSettings["floatLevels"];

/**
 * By position these match the levels and the texts: index 0 is the lowest threshold.
 */
const LABELS = ["Sedang mulai dari", "Tinggi mulai dari", "Sangat tinggi mulai dari"] as const satisfies Phrase[];

const textsOf = (levels: Levels): string[] => levels.map(numberText);

/** From where a position's floating result counts as medium, high and very high. */
export function FloatLevelsSection() {
  const { view } = useSettings();
  if (!view) return null;
  return (
    <SettingsSection title={t("Tingkat floating posisi")} ai={AI_DENY}>
      <p>
        {t(
          "Penanda di tab Posisi menunjukkan besar floating profit atau loss satu posisi terhadap balance: kecil, sedang, tinggi, sangat tinggi. Di bawah batas pertama dihitung kecil.",
        )}
      </p>
      <LevelsForm saved={view.floatLevels} />
    </SettingsSection>
  );
}

function LevelsForm({ saved }: { saved: Levels }) {
  // Filled once, on mounting: a later change of `saved` doesn't overwrite what is being typed.
  const [texts, setTexts] = useState(() => textsOf(saved));
  const [outcome, setOutcome] = useState<"saved" | { refused: string }>();
  const save = async (floatLevels: Levels) => {
    const answer = await saveSettings({ floatLevels });
    // This only picks the wording of a refusal; the answer decides whether the levels were saved.
    // The first level is compared with 0, and equal neighbours don't count as rising: 0.1, 0.3,
    // 0.6 passes, 0.3, 0.3, 0.6 doesn't.
    const rising = floatLevels.every((level, i) => level > (floatLevels[i - 1] ?? 0));
    const why = (error: string) =>
      rising ? error : t("Isi tiga angka di atas 0 yang makin besar, misalnya 0,1 lalu 0,3 lalu 0,6.");
    setOutcome(answer.ok ? "saved" : { refused: why(answer.error) });
    // After a refusal the typed texts stay, ready to be corrected. After a success this also
    // brings the default levels into the fields.
    if (answer.ok && answer.data) setTexts(textsOf(answer.data.floatLevels));
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // A text that yields no number becomes 0, which breaks the rise at whatever place it stands,
    // so a refusal then shows the hint about three rising numbers.
    void save(texts.map((text) => typedNumber(text) || 0) as Levels);
  };
  return (
    <form className="settings-form" noValidate onSubmit={submit} data-float-levels>
      <div className="settings-fields">
        {LABELS.map((label, i) => (
          <Field key={label} label={`${t(label)} ${t("(% balance)")}`}>
            {(control) => (
              <input
                {...control}
                inputMode="decimal"
                value={texts[i]}
                onChange={(event) => {
                  setTexts(texts.with(i, event.target.value));
                  // The last outcome spoke of the earlier texts, so any edit takes it away.
                  setOutcome(undefined);
                }}
              />
            )}
          </Field>
        ))}
      </div>
      <div className="settings-actions">
        <Button kind="main" type="submit">
          {t("Simpan tingkat")}
        </Button>
        <Button kind="quiet" onClick={() => void save(FLOAT_LEVELS_DEFAULT)}>
          {t("Kembali ke bawaan")}
        </Button>
        {outcome === "saved" && <span role="status">{t("Tersimpan dan langsung berlaku.")}</span>}
      </div>
      {typeof outcome === "object" && <ErrorText>{outcome.refused}</ErrorText>}
    </form>
  );
}
