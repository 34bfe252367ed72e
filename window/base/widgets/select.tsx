import type { SelectHTMLAttributes } from "react";

export interface Choice<Value> {
  value: Value;
  label: string;
  disabled?: boolean;
}

interface SelectProps<Value> extends Omit<SelectHTMLAttributes<HTMLSelectElement>, "value" | "onChange"> {
  /** Read out as its name. */
  label: string;
  value: Value;
  options: readonly Choice<NoInfer<Value>>[];
  onChange(value: NoInfer<Value>): void;
}

/** The platform's own list, answering with the value that was offered instead of its text. */
export function Select<Value extends string | number>({ label, options, onChange, ...rest }: SelectProps<Value>) {
  return (
    <select aria-label={label} onChange={({ target }) => onChange(options[target.selectedIndex].value)} {...rest}>
      {options.map(({ value, label, disabled }) => (
        <option key={value} value={value} disabled={disabled}>
          {label}
        </option>
      ))}
    </select>
  );
}
