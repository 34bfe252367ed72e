/*
 * An input for a dollar amount whose text belongs to the parent: what is typed goes up raw through
 * `onChange` and comes back as `text`. The amount is parsed on each render only to choose between
 * hint and error.
 */
import { t } from "../../../shared/i18n/t.ts";
import { numberText } from "../../base/numbers.ts";
import { Field } from "../../base/widgets/field.tsx";
import { NotInForce } from "../not-in-force.tsx";
import { dollarsText, typedDollars } from "./dollars.ts";

interface DollarFieldProps {
  label: string;
  /** What an empty field means. */
  placeholder: string;
  max: number;
  text: string;
  /** The limit in force, of a form that may be left and saved by somebody else. */
  saved?: number;
  onChange(text: string): void;
}

export function DollarField({ label, placeholder, max, text, saved, onChange }: DollarFieldProps) {
  // An empty field counts as 0 and raises no error. Text that is no amount gives undefined, which
  // also differs from `saved`, so error and hint then show together.
  const usd = typedDollars(text, max);
  return (
    <Field
      label={label}
      hint={saved !== undefined && usd !== saved && <NotInForce now={dollarsText(saved)} />}
      error={usd === undefined && t("Isi angka dari 0 sampai {max}.", { max: numberText(max) })}
    >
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
