/*
 * Draws the one chooser that a report kind asks for: a list of weeks, of months, or of symbols. It
 * keeps no state: the value comes from `options`, and a choice goes back as an object with just
 * the changed field, which the caller has to merge into the rest.
 */
import { t } from "../../shared/i18n/t.ts";
import { useAllowedSymbols } from "../symbols/use-symbols.ts";
import type { ReportOptions } from "./kinds.ts";

interface OptionProps {
  of: keyof ReportOptions;
  options: ReportOptions;
  onChange(changed: Partial<ReportOptions>): void;
}

/** The week, the month or the symbol that a report is to be about. */
export function ReportOption({ of, options, onChange }: OptionProps) {
  if (of === "symbol") return <SymbolOption symbol={options.symbol} onChange={(symbol) => onChange({ symbol })} />;
  const weeks = of === "weeksAgo";
  // A name's place in the list is its value, so the order matters: picking the third week entry
  // gives `{ weeksAgo: 2 }`. Weeks reach back to 3, months to 2.
  const names = weeks
    ? [t("Minggu ini"), t("Minggu lalu"), ...[2, 3].map((n) => t("{n} minggu lalu", { n }))]
    : [t("Bulan ini"), t("Bulan lalu"), t("{n} bulan lalu", { n: 2 })];
  return (
    <label>
      {t(weeks ? "Minggu" : "Bulan")}
      <select value={options[of]} onChange={(event) => onChange({ [of]: Number(event.target.value) })}>
        {names.map((name, ago) => (
          <option key={name} value={ago}>
            {name}
          </option>
        ))}
      </select>
    </label>
  );
}

function SymbolOption({ symbol, onChange }: { symbol: string; onChange(symbol: string): void }) {
  const allowed = useAllowedSymbols();
  // The list must show the symbol that the report is made for, allowed or not.
  const offered = allowed.includes(symbol) ? allowed : [symbol, ...allowed];
  return (
    <label>
      {t("Simbol")}
      <select value={symbol} onChange={(event) => onChange(event.target.value)}>
        {offered.map((name) => (
          <option key={name}>{name}</option>
        ))}
      </select>
    </label>
  );
}
