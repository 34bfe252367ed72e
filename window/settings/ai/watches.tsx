/*
 * Sets how many watch rounds may run at once and the default entry size for new watches. Both are
 * forms with a typed number that is checked on submit and then saved, unlike a switch that saves
 * on the click. They follow one pattern: the text is kept as typed, the number is derived from it
 * on each render, and an outcome decides which message stands below. WatchParallelSection waits
 * for the settings, because both forms take their starting text from them on mount.
 */
import { type FormEvent, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { SettingsView } from "../../../shared/settings.ts";
import { formatNumber } from "../../base/format.ts";
import { numberText, typedNumber } from "../../base/numbers.ts";
import { Button } from "../../base/widgets/button.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { Field } from "../../base/widgets/field.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { sizeProblem } from "../../watches/editor/form.ts";
import { SettingsSection } from "../section.tsx";
import { useSave } from "../use-save.ts";
import { useSettings } from "../use-settings.ts";

/**
 * Gigabytes of memory counted for one round, the same figure as the 400 MB in the hint: 5 rounds
 * give 2 GB.
 */
const GB_A_ROUND = 0.4;

/**
 * The result of the last submit; undefined means nothing to report, which is also the state after
 * an edit or a failed save.
 */
type Outcome = "saved" | "wrong" | undefined;

/** How many rounds of the watches run at once, and how large the entries of a new watch are. */
export function WatchParallelSection() {
  const { view } = useSettings();
  // Must return before the forms are mounted: their text is set from the stored values once and
  // wouldn't catch up later.
  if (!view) return null;
  return (
    <SettingsSection title={t("Pantau")} id="pantau">
      <ParallelRounds saved={view.watchParallel} />
      <WatchSizeSection view={view} />
    </SettingsSection>
  );
}

/**
 * saved is the stored number. It fills the input at first, keeps the button disabled while the
 * text equals it, and stands in for the hint when the text isn't valid.
 */
function ParallelRounds({ saved }: { saved: number }) {
  const { save, error } = useSave();
  const [text, setText] = useState(String(saved));
  const [outcome, setOutcome] = useState<Outcome>();
  // Text that can't be read as a number becomes 0, which lies outside the range and so is refused
  // like any wrong number.
  const watchParallel = typedNumber(text) ?? 0;
  // Whole numbers from 1 to 50, both included: 50 passes, while 0, 51 and 2.5 don't.
  const valid = Number.isInteger(watchParallel) && watchParallel >= 1 && watchParallel <= 50;
  // The memory estimate follows the typing as long as it is valid. With 3 stored, typing 10 shows
  // 4 GB, and typing 99 falls back to the 1.2 GB of the stored 3.
  const n = valid ? watchParallel : saved;
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    setOutcome(valid ? undefined : "wrong");
    // The success message waits for the save and needs its result to be truthy; otherwise the
    // outcome stays empty and the error of useSave is shown instead.
    if (valid && (await save({ watchParallel }))) setOutcome("saved");
  };
  return (
    <div className="settings-block">
      <form className="settings-line" noValidate onSubmit={(event) => void submit(event)}>
        <Field label={t("Putaran bersamaan paling banyak (1 sampai 50)")}>
          {(control) => (
            <input
              {...control}
              inputMode="numeric"
              value={text}
              onChange={(event) => {
                setText(event.target.value);
                // A message about the previous text would be misleading beside the new one.
                setOutcome(undefined);
              }}
            />
          )}
        </Field>
        <Button type="submit" disabled={text === String(saved)}>
          {t("Simpan")}
        </Button>
      </form>
      <p className="settings-hint">
        {t(
          "Tiap putaran adalah satu sesi Claude Code yang memakai sekitar 400 MB memori selama 10 sampai 20 detik. {n} putaran bersamaan memerlukan sekitar {gb} GB memori bebas. Putaran yang tidak kebagian tempat menunggu sebentar, lalu dilewati.",
          { n, gb: formatNumber(n * GB_A_ROUND, 1) },
        )}
      </p>
      {outcome === "wrong" ? (
        <ErrorText>{t("Isi angka 1 sampai 50.")}</ErrorText>
      ) : (
        error && <ErrorText>{error}</ErrorText>
      )}
      {outcome === "saved" && <p role="status">{t("Tersimpan. Berlaku mulai putaran berikutnya.")}</p>}
    </div>
  );
}

/**
 * What differs between the two ways of sizing an entry. key is the field of the settings that
 * holds the number, so each way has a number of its own; label and hint are translated where they
 * are drawn.
 */
const SIZES = {
  lot: {
    key: "watchSizeLot",
    label: "Lot (paling kecil 0,01)",
    hint: "Lot yang sama di setiap entry.",
  },
  risk: {
    key: "watchSizePercent",
    label: "Persen ekuitas (0,01 sampai 99)",
    hint: "Lot dihitung agar rugi di stop loss sebesar persen ini dari ekuitas. Paling kecil lot terkecil simbol, jadi risiko sebenarnya bisa lebih besar.",
  },
} as const;

function WatchSizeSection({ view }: { view: SettingsView }) {
  const { save, error } = useSave();
  // The way that is being looked at, which may differ from the stored one until the form is
  // submitted.
  const [mode, setMode] = useState(view.watchSizeMode);
  const { key, label, hint } = SIZES[mode];
  const [text, setText] = useState(numberText(view[key]));
  const [outcome, setOutcome] = useState<Outcome>();
  const value = typedNumber(text) ?? 0;
  // The problem as a text to show, or something falsy if the number will do. It is worked out on
  // each render but shown only after a submit, so nobody is corrected in the middle of typing.
  const wrong = sizeProblem(mode, value);
  const choose = (chosen: typeof mode) => {
    setMode(chosen);
    // Loads the stored number of the chosen way. A lot size must not be carried over as a
    // percentage: 0.5 lots and 0.5% are different things. Text that wasn't saved is dropped.
    setText(numberText(view[SIZES[chosen].key]));
    setOutcome(undefined);
  };
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    setOutcome(wrong ? "wrong" : undefined);
    // Mode and number are saved together, so the number can't end up under the wrong way of
    // sizing. Just the field of the current mode is written, as in watchSizeMode "risk" with
    // watchSizePercent 2; the stored lot is not part of the save.
    if (!wrong && (await save({ watchSizeMode: mode, [key]: value }))) setOutcome("saved");
  };
  // The warning above 5% follows the typed value at once and doesn't block saving: 5 shows
  // nothing, 5.1 does, and a lot size never does.
  return (
    <div className="settings-part">
      <div className="setting-row">
        <h4>{t("Ukuran entry bawaan untuk pantauan baru")}</h4>
        <SegmentedChoice
          label={t("Ukuran entry bawaan untuk pantauan baru")}
          value={mode}
          options={[
            { value: "lot", label: t("Lot tetap") },
            { value: "risk", label: t("Risiko %") },
          ]}
          onChange={choose}
        />
      </div>
      <form className="settings-line" noValidate onSubmit={(event) => void submit(event)}>
        <Field label={t(label)}>
          {(control) => (
            <input
              {...control}
              inputMode="decimal"
              value={text}
              onChange={(event) => {
                setText(event.target.value);
                setOutcome(undefined);
              }}
            />
          )}
        </Field>
        <Button type="submit">{t("Simpan")}</Button>
      </form>
      <p className="settings-hint">
        {t(hint)}{" "}
        {t(
          "Batas risiko akun di Order dan risiko tetap berlaku di atasnya, dan tiap pantauan bisa diberi ukuran sendiri di lembarnya.",
        )}
      </p>
      {mode === "risk" && value > 5 && (
        <p className="warn">
          {t("Di atas 5%: beberapa stop loss berturut-turut bisa menghabiskan sebagian besar akun.")}
        </p>
      )}
      {outcome === "wrong" ? <ErrorText>{wrong}</ErrorText> : error && <ErrorText>{error}</ErrorText>}
      {outcome === "saved" && (
        <p role="status">{t("Tersimpan. Berlaku untuk pantauan baru; pantauan yang sudah ada tidak berubah.")}</p>
      )}
    </div>
  );
}
