import { type InputHTMLAttributes, useState } from "react";
import { decimalsOf, withDecimalSign } from "../format.ts";
import { figureWhileTyped } from "../typed-price.ts";

interface NumberRules {
  min?: number;
  max?: number;
  /** Whole numbers only. */
  int?: boolean;
  /** An empty field stands for 0. */
  empty?: boolean;
  /** Shown at least, while nobody types. */
  decimals?: number;
}

interface NumberInputProps
  extends NumberRules,
    Omit<InputHTMLAttributes<HTMLInputElement>, "value" | "min" | "max" | "step" | "onChange"> {
  value: number;
  onValue(value: number): void;
  /** What the arrow keys add and take away. */
  step?: number;
}

function typedNumber(text: string, rules: NumberRules): number | undefined {
  const { min = -Infinity, max = Infinity, int, empty, decimals } = rules;
  if (text === "") return empty ? 0 : undefined;
  const value = figureWhileTyped(text, decimals);
  return Number.isFinite(value) && value >= min && value <= max && (!int || Number.isInteger(value))
    ? value
    : undefined;
}

const shownNumber = (value: number, decimals = 0) =>
  withDecimalSign(value.toFixed(Math.min(8, Math.max(decimals, decimalsOf(value)))));

/** Passes on what is typed as soon as it is a number within the bounds; anything else is marked, and gone on leaving. */
export function NumberInput({ value, onValue, min, max, int, empty, decimals, step, ...field }: NumberInputProps) {
  const [typed, setTyped] = useState<string>();
  const rules = { min, max, int, empty, decimals };
  return (
    <input
      {...field}
      inputMode={int ? "numeric" : "decimal"}
      autoComplete="off"
      aria-invalid={(Boolean(typed) && typedNumber(typed ?? "", rules) === undefined) || field["aria-invalid"]}
      value={typed ?? (empty && value === 0 ? "" : shownNumber(value, decimals))}
      onChange={({ target }) => {
        const text = target.value.replace(/[^\d.,-]/g, "");
        setTyped(text);
        const next = typedNumber(text, rules);
        if (next !== undefined) onValue(next);
      }}
      onBlur={() => setTyped(undefined)}
      onKeyDown={(event) => {
        if (step && (event.key === "ArrowUp" || event.key === "ArrowDown")) {
          event.preventDefault();
          const next = typedNumber((value + (event.key === "ArrowUp" ? step : -step)).toFixed(8), rules);
          setTyped(undefined);
          if (next !== undefined) onValue(next);
        }
        if (event.key !== "Enter") return;
        event.preventDefault();
        event.currentTarget.blur();
      }}
    />
  );
}
