/*
 * Renders filters as toggle buttons whose state the caller holds: a press reports only the value,
 * and `pressed` changes with the next props.
 */
import type { ReactNode } from "react";
import "./chips.css";

interface ChipsProps {
  label: string;
  /**
   * `value` is also the React key, so it must be unique in the row.
   */
  chips: readonly { value: string; label: ReactNode; pressed: boolean }[];
  onPress(value: string): void;
}

/** A row of filters, each on or off. */
export function Chips({ label, chips, onPress }: ChipsProps) {
  return (
    <fieldset className="chips" aria-label={label}>
      {chips.map((chip) => (
        <button key={chip.value} type="button" aria-pressed={chip.pressed} onClick={() => onPress(chip.value)}>
          {chip.label}
        </button>
      ))}
    </fieldset>
  );
}
