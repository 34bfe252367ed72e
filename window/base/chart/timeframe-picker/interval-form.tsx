/*
 * Takes a count and a unit from the user and turns them into an added interval. Submitting passes
 * both to addCustomTimeframe, which checks and stores them; the form itself only holds the text,
 * the unit and whether the last try was refused. A refused count stays in the field with the
 * unit's range shown as the error, until something in the form changes.
 */
import { type SubmitEvent, useState } from "react";
import { type Phrase, t } from "../../../../shared/i18n/t.ts";
import { Button } from "../../widgets/button.tsx";
import { Field } from "../../widgets/field.tsx";
import { isTimeframeUnit, type TimeframeUnit } from "../timeframes.ts";
import { addCustomTimeframe } from "./lists.ts";

/**
 * These ranges are only told to the user. The limits that count are the `most` values in
 * timeframes.ts, so both have to change together.
 */
const UNITS: Record<TimeframeUnit, { name?: Phrase; range: Phrase }> = {
  T: { range: "Isi 1 sampai 10000 tick." },
  S: { name: "detik", range: "Isi 1 sampai 59 detik." },
  M: { name: "menit", range: "Isi 1 sampai 720 menit." },
  H: { name: "jam", range: "Isi 1 sampai 24 jam." },
  D: { name: "hari", range: "Isi 1 sampai 30 hari." },
  W: { name: "minggu", range: "Isi 1 sampai 12." },
  MN: { name: "bulan", range: "Isi 1 sampai 12." },
};

export function IntervalForm({ onAdded }: { onAdded(id: string): void }) {
  const [count, setCount] = useState("");
  const [unit, setUnit] = useState<TimeframeUnit>("M");
  const [refused, setRefused] = useState(false);

  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    const info = addCustomTimeframe(unit, count);
    setRefused(!info);
    if (!info) return;
    setCount("");
    // The button is about to be disabled, and would take the focus with it.
    event.currentTarget.querySelector("input")?.focus();
    // The id is in its normal form, so 60 minutes arrive as "H1". An interval that the menu offers
    // already gets here too: it isn't stored again, but it is still reported.
    onAdded(info.id);
  };

  return (
    <form className="timeframe-form" onSubmit={submit} onChange={() => setRefused(false)}>
      <Field label={t("Tambah interval sendiri")} error={refused && t(UNITS[unit].range)}>
        {(control) => (
          <div className="timeframe-form-row">
            <input
              {...control}
              inputMode="numeric"
              autoComplete="off"
              placeholder="45"
              value={count}
              onChange={(event) => setCount(event.target.value)}
            />
            <select
              aria-label={t("Satuan")}
              value={unit}
              onChange={({ target: { value } }) => isTimeframeUnit(value) && setUnit(value)}
            >
              {Object.entries(UNITS).map(([value, { name }]) => (
                <option key={value} value={value}>
                  {name ? t(name) : "tick"}
                </option>
              ))}
            </select>
            <Button type="submit" disabled={count === ""}>
              {t("Tambah")}
            </Button>
          </div>
        )}
      </Field>
    </form>
  );
}
