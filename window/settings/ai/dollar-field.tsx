import { t } from "../../../shared/i18n/t.ts";
import { numberText } from "../../base/numbers.ts";
import { Field } from "../../base/widgets/field.tsx";
import { typedDollars } from "./dollars.ts";

interface DollarFieldProps {
  label: string;
  /** What an empty field means. */
  placeholder: string;
  max: number;
  text: string;
  onChange(text: string): void;
}

export function DollarField({ label, placeholder, max, text, onChange }: DollarFieldProps) {
  const wrong = typedDollars(text, max) === undefined;
  return (
    <Field label={label} error={wrong && t("Isi angka dari 0 sampai {max}.", { max: numberText(max) })}>
      {(control) => (
        <input
          {...control}
          inputMode="decimal"
          autoComplete="off"
          placeholder={placeholder}
          value={text}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    </Field>
  );
}
