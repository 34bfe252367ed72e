/*
 * Small pieces for showing and choosing a release's currency and importance. The two choosers keep
 * no state: they show the value they are given and hand a new one to `onChange`.
 */
import { t } from "../../shared/i18n/t.ts";
import { Chips } from "../base/widgets/chips.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { type Importance, impactLabel } from "../news/news.ts";
import { CALENDAR_CURRENCIES, type Impact } from "./choices.ts";
import "./parts.css";

export function CurrencyTag({ code }: { code: string }) {
  return <span className="calendar-currency">{code}</span>;
}

/** Three bars, as on the cards. */
export function ImpactMark({ importance }: { importance: Importance }) {
  return (
    <span className="calendar-impact" data-impact={importance}>
      <i />
      {impactLabel(importance)}
    </span>
  );
}

export function ImpactChoice({ value, onChange }: { value: Impact; onChange(impact: Impact): void }) {
  // Each value is a lower bound, so "moderate" lets high releases through as well.
  const options = [
    { value: "high", label: t("Tinggi") },
    { value: "moderate", label: t("Sedang ke atas") },
    { value: "low", label: t("Semua") },
  ] as const;
  return <SegmentedChoice label={t("Dampak")} value={value} options={options} onChange={onChange} />;
}

export function CurrencyChips({ chosen, onChange }: { chosen: readonly string[]; onChange(chosen: string[]): void }) {
  // Turns over just the pressed code. With USD and EUR chosen, EUR leaves USD alone, and GBP gives
  // USD, EUR, GBP. The result keeps the order of the full list, and without the last code it is
  // empty, which stands for all.
  const toggle = (code: string) =>
    onChange(CALENDAR_CURRENCIES.filter((one) => chosen.includes(one) !== (one === code)));
  return (
    <Chips
      label={t("Mata uang")}
      chips={CALENDAR_CURRENCIES.map((code) => ({ value: code, label: code, pressed: chosen.includes(code) }))}
      onPress={toggle}
    />
  );
}
