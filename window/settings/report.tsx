/*
 * Edits the rupiah rate for reports and opens their folder. The text of the field is a local copy
 * of the saved rate; submitting passes it through `typedRupiahRate` and saves only what that
 * accepts. Two errors are kept apart: `refused` belongs to the typed rate, `error` to opening the
 * folder.
 */
import { type FormEvent, useEffect, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../base/api.ts";
import { numberText } from "../base/numbers.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { typedRupiahRate } from "./rupiah-rate.ts";
import { SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

export function ReportSettings() {
  const { view, save } = useSettings();
  const [rate, setRate] = useState("");
  const [refused, setRefused] = useState<string>();
  const saved = view?.usdIdrRate;
  // Fills the field when the saved rate arrives or changes, replacing what was typed. It depends
  // on the rate and not on `view`, so a change of another setting leaves the text alone. A rate of
  // 0 is handed on as null, like a missing one.
  useEffect(() => setRate(numberText(saved || null)), [saved]);
  const [error, setError] = useState<string>();
  const openFolder = async () => {
    const opened = await windowApi.openReportsFolder();
    setError(opened.ok ? undefined : opened.error);
  };
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const typed = typedRupiahRate(rate);
    // Set on every attempt, so a good rate removes the earlier refusal.
    setRefused(typed.error);
    if (typed.error === undefined) void save({ usdIdrRate: typed.rate });
  };
  return (
    <SettingsSection title="Report">
      <form className="settings-line" onSubmit={submit}>
        <Field label={t("Kurs rupiah per 1 USD")}>
          {(control) => (
            <input
              {...control}
              inputMode="decimal"
              placeholder={t("Otomatis dari broker")}
              value={rate}
              onChange={(event) => setRate(event.target.value)}
            />
          )}
        </Field>
        <Button type="submit" disabled={!view}>
          {t("Simpan")}
        </Button>
      </form>
      {refused && <ErrorText>{refused}</ErrorText>}
      <p className="settings-hint">
        {t("Dipakai hanya kalau broker tidak punya harga USD/IDR. Kosongkan untuk tidak menampilkan rupiah.")}
      </p>
      <p>
        <span className="muted">{t("Folder report:")}</span>{" "}
        <span className="copyable settings-path">{view?.reportsDir}</span>{" "}
        <Button small onClick={() => void openFolder()}>
          {t("Buka folder")}
        </Button>
      </p>
      {error && <ErrorText>{error}</ErrorText>}
    </SettingsSection>
  );
}
