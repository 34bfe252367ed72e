/*
 * Lets the user pick how often prices are refreshed, and saves the choice at once. A choice goes
 * through `choose`, which shows it right away, waits for `saveSettings` and then hands the display
 * back to the saved value. A refused choice thus falls back to the old one, with the error below
 * it.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { saveSettings, settings } from "../base/state/settings.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { SettingsSection } from "./section.tsx";

/** Milliseconds between two looks at the price; 0 has the expert push every tick. */
const PRICE_REFRESH_CHOICES = [1000, 500, 250, 0];

const choiceLabel = (ms: number) => (ms === 0 ? t("Setiap tick") : ms === 1000 ? t("1 detik") : `${ms} ms`);

export function PriceSpeedSetting() {
  const saved = settings.usePart((view) => view?.priceRefreshMs);
  const [saving, setSaving] = useState<number>();
  const [error, setError] = useState<string>();
  // Nothing is shown until the settings are there. The test is for undefined, as 0 is a valid
  // choice.
  if (saved === undefined) return null;

  async function choose(priceRefreshMs: number) {
    setSaving(priceRefreshMs);
    const answer = await saveSettings({ priceRefreshMs });
    // Only the newest choice ends the waiting. With 500 and then 250 clicked, the answer for 500
    // finds 250 here and leaves it, so the control doesn't jump back in between.
    setSaving((newest) => (newest === priceRefreshMs ? undefined : newest));
    setError(answer.ok ? undefined : answer.error);
  }

  return (
    <SettingsSection title={t("Kecepatan harga")}>
      <SegmentedChoice
        label={t("Kecepatan harga")}
        value={saving ?? saved}
        options={PRICE_REFRESH_CHOICES.map((value) => ({ value, label: choiceLabel(value) }))}
        onChange={(ms) => void choose(ms)}
      />
      {error && <ErrorText>{error}</ErrorText>}
      <p className="settings-hint">
        {t(
          "Seberapa sering bid/ask dan candle terakhir di layar Pasar diperbarui. Setiap tick: EA mengirim harga begitu MT5 menerimanya, paling banyak 10 kali per detik.",
        )}
      </p>
    </SettingsSection>
  );
}
