/*
 * Draws the rows for how terminal text looks and keeps no draft of its own. Each control shows its
 * value from the `prefs` that the parent hands in and answers a change with a patch of that one
 * field to `terminalPrefs`. What is chosen therefore shows only once the parent renders again with
 * the new prefs. The two small row components give their control the row's name as its label too.
 */
import { useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { installedTerminalFonts, SYSTEM_FONT, TERMINAL_FONTS } from "../../terminal/look/fonts.ts";
import { type TerminalPrefs, terminalPrefs } from "../../terminal/look/prefs.ts";
import { SettingRow, SettingSwitch } from "../section.tsx";

const SCROLLBACKS = [1000, 5000, 10_000, 20_000, 50_000];
/**
 * Taken off its object once, when the module loads, and called bare from then on, so `patch` must
 * work without `this`.
 */
const { patch } = terminalPrefs;

interface SliderRowProps {
  name: string;
  value: number;
  /**
   * The value as text with its unit or decimals, made by the caller; the slider itself works with
   * the plain `value`.
   */
  shown: string;
  min: number;
  max: number;
  step: number;
  onChange(value: number): void;
}

/**
 * `range` gathers what isn't named here: value, min, max and step. It is spread onto the input, so
 * a prop added to SliderRowProps ends up as an attribute there unless it is taken out first.
 */
function SliderRow({ name, shown, onChange, ...range }: SliderRowProps) {
  return (
    <SettingRow name={name}>
      <span className="muted">{shown}</span>
      <input type="range" aria-label={name} {...range} onChange={({ target }) => onChange(target.valueAsNumber)} />
    </SettingRow>
  );
}

function SwitchRow({ name, ...rest }: { name: string; on: boolean; onChange(on: boolean): void }) {
  return (
    <SettingRow name={name}>
      <SettingSwitch label={name} {...rest} />
    </SettingRow>
  );
}

/** What holds for both themes. */
export function TextControls({ prefs }: { prefs: TerminalPrefs }) {
  // Passed as a function, so the list is made for the first render and not again with every patch.
  const [installed] = useState(installedTerminalFonts);
  // The chosen font stays in the list even where it isn't installed; otherwise the Select would
  // hold a value that none of its options has.
  const fonts = Object.keys(TERMINAL_FONTS).filter((id) => id === prefs.font || installed.includes(id));
  // Adds the saved length if it isn't a preset: 3000 gives 1000, 3000, 5000 and so on, while 5000
  // is still listed once thanks to the Set. The comparator is needed because a plain sort compares
  // as text and would put 10000 before 5000.
  const scrollbacks = [...new Set([...SCROLLBACKS, prefs.scrollback])].sort((a, b) => a - b);
  return (
    <>
      <SettingRow
        name={t("Kontras teks berwarna")}
        help={t(
          'Warna yang dipilih program AI bisa terlalu pucat, misalnya kuning di latar putih. "Nyaman" menggelapkan atau menerangkannya otomatis sampai terbaca.',
        )}
      >
        <SegmentedChoice
          label={t("Kontras teks berwarna")}
          value={prefs.contrast}
          options={[
            { value: 1, label: t("Apa adanya") },
            { value: 4.5, label: t("Nyaman") },
            { value: 7, label: t("Tinggi") },
          ]}
          onChange={(contrast) => patch({ contrast })}
        />
      </SettingRow>
      <SettingRow name={t("Jenis huruf")}>
        <Select
          label={t("Jenis huruf")}
          value={prefs.font}
          options={fonts.map((id) => ({ value: id, label: id === SYSTEM_FONT ? t("Bawaan sistem") : id }))}
          onChange={(font) => patch({ font })}
        />
      </SettingRow>
      <SliderRow
        name={t("Ukuran huruf")}
        value={prefs.fontSize}
        shown={`${prefs.fontSize} px`}
        min={10}
        max={22}
        step={0.5}
        onChange={(fontSize) => patch({ fontSize })}
      />
      <SliderRow
        name={t("Jarak baris")}
        value={prefs.lineHeight}
        shown={formatNumber(prefs.lineHeight, 2)}
        min={1}
        max={1.8}
        step={0.05}
        onChange={(lineHeight) => patch({ lineHeight })}
      />
      <SettingRow name={t("Riwayat gulir")}>
        <Select
          label={t("Riwayat gulir")}
          value={prefs.scrollback}
          options={scrollbacks.map((value) => ({ value, label: t("{n} baris", { n: formatNumber(value, 0) }) }))}
          onChange={(scrollback) => patch({ scrollback })}
        />
      </SettingRow>
      <SwitchRow name={t("Huruf sedikit lebih tebal")} on={prefs.bold} onChange={(bold) => patch({ bold })} />
      <SettingRow name={t("Bentuk kursor")}>
        <SegmentedChoice
          label={t("Bentuk kursor")}
          value={prefs.cursor}
          options={[
            { value: "block", label: t("Blok") },
            { value: "bar", label: t("Garis") },
            { value: "underline", label: t("Garis bawah") },
          ]}
          onChange={(cursor) => patch({ cursor })}
        />
      </SettingRow>
      <SwitchRow name={t("Kursor berkedip")} on={prefs.blink} onChange={(blink) => patch({ blink })} />
    </>
  );
}
