import type { AlertChoice } from "./words.ts";

interface ChoiceProps<Value> {
  label: string;
  value: Value;
  options: readonly AlertChoice<Value>[];
  onChange(value: Value): void;
}

/** A list to choose from that answers with the value itself, not with its text. */
export function Choice<Value extends string | number>({ label, value, options, onChange }: ChoiceProps<Value>) {
  return (
    <select aria-label={label} value={value} onChange={({ target }) => onChange(options[target.selectedIndex].value)}>
      {options.map((option) => (
        <option key={option.value} value={option.value}>
          {option.label()}
        </option>
      ))}
    </select>
  );
}
