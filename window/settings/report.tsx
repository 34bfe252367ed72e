import { type FormEvent, useEffect, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { Button } from "../widgets/button.tsx";
import { Field } from "../widgets/field.tsx";
import { typedNumber } from "./numbers.ts";
import { SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

export function ReportSettings() {
  const { view, save } = useSettings();
  const [rate, setRate] = useState("");
  const saved = view?.usdIdrRate;
  useEffect(() => setRate(saved ? String(saved) : ""), [saved]);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void save({ usdIdrRate: typedNumber(rate) || 0 });
  };
  return (
    <SettingsSection title="Report">
      <form className="settings-line" onSubmit={submit}>
        <Field label={t("Kurs rupiah per 1 USD")}>
          {(control) => (
            <input
              {...control}
              type="number"
              min={0}
              max={1_000_000}
              step={1}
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
      <p className="settings-hint">
        {t("Dipakai hanya kalau broker tidak punya harga USD/IDR. Kosongkan untuk tidak menampilkan rupiah.")}
      </p>
      <p>
        {t("Folder report:")} <span className="copyable settings-path">{view?.reportsDir}</span>
      </p>
    </SettingsSection>
  );
}
