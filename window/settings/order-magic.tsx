/*
 * Lets the user choose where the magic number of orders comes from, and type it if it is fixed.
 * Each choice is sent by itself through the section's save, whose answer becomes the line below:
 * saved, or the reason for a refusal. The number is judged here only to word that refusal, not to
 * hold back the request.
 */
import { type FormEvent, useState } from "react";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { EditableSettings, OrderMagicMode } from "../../shared/settings.ts";
import { typedNumber } from "../base/numbers.ts";
import { saveSettings } from "../base/state/settings.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

/**
 * The order of the keys is the order of the buttons. The satisfies clause stops compilation when a
 * mode has no entry here.
 */
const MODES = {
  ea: ["Dari EA", "Order memakai magic number yang diisi di input EA."],
  static: ["Tetap", "Semua order memakai satu angka di bawah ini."],
  dynamic: ["Acak", "Tiap entry mendapat angka acak baru."],
  empty: ["Kosong", "Order dikirim tanpa magic number (0), seperti order manual."],
} as const satisfies Record<OrderMagicMode, [name: Phrase, hint: Phrase]>;

/**
 * The largest signed 32-bit integer, 2^31 - 1. The refusal text spells the same number out, so
 * both have to change together.
 */
const MOST = 2_147_483_647;

export function OrderMagicSection() {
  const { view } = useSettings();
  // Shared by the mode and the number: the latest answer replaces the one before, and an old line
  // stays until then.
  const [outcome, setOutcome] = useState<"saved" | { refused: string }>();
  if (!view) return null;
  const mode = view.orderMagicMode;
  const save = async (patch: Partial<EditableSettings>) => {
    const answer = await saveSettings(patch);
    const { orderMagicValue: value = 1 } = patch;
    const possible = Number.isInteger(value) && value >= 1 && value <= MOST;
    // Used only after a refusal. If 0 is refused, the user reads the allowed range; if 7 is
    // refused, the cause lies elsewhere and the original error is kept.
    const why = (error: string) => (possible ? error : t("Magic number harus angka bulat 1 sampai 2147483647."));
    setOutcome(answer.ok ? "saved" : { refused: why(answer.error) });
  };
  return (
    <SettingsSection title={t("Magic number order")} ai={AI_DENY}>
      <SegmentedChoice
        label={t("Magic number order")}
        value={mode}
        options={(Object.keys(MODES) as OrderMagicMode[]).map((value) => ({ value, label: t(MODES[value][0]) }))}
        onChange={(orderMagicMode) => void save({ orderMagicMode })}
      />
      <p className="settings-hint">
        {t(MODES[mode][1])}
        {mode !== "ea" && ` ${t("Butuh EA 1.16 atau lebih baru. Aplikasi tetap mengenali entry-nya sendiri.")}`}
      </p>
      {mode === "static" && (
        <FixedNumber saved={view.orderMagicValue} onSave={(orderMagicValue) => void save({ orderMagicValue })} />
      )}
      {outcome === "saved" && <p role="status">{t("Tersimpan. Berlaku untuk order berikutnya.")}</p>}
      {typeof outcome === "object" && <ErrorText>{outcome.refused}</ErrorText>}
    </SettingsSection>
  );
}

/** The main process decides whether the number can be one. */
function FixedNumber({ saved, onSave }: { saved: number; onSave(value: number): void }) {
  // Taken from the saved value once, on mounting, so a save from elsewhere doesn't overwrite
  // typing. Leaving the fixed mode and coming back mounts the field anew.
  const [text, setText] = useState(String(saved));
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Text that gives no number becomes 0, which lies below the allowed range; a refusal then gets
    // the range message.
    onSave(typedNumber(text) || 0);
  };
  return (
    <form className="settings-line" noValidate onSubmit={submit}>
      <Field label={t("Magic number")}>
        {(control) => (
          <input
            {...control}
            inputMode="numeric"
            autoComplete="off"
            value={text}
            onChange={(event) => setText(event.target.value)}
          />
        )}
      </Field>
      <Button type="submit">{t("Simpan")}</Button>
    </form>
  );
}
