import { type InputHTMLAttributes, useState } from "react";
import { decimalsOf, ungrouped, withDecimalSign } from "../format.ts";

interface NumberRules {
  min?: number;
  max?: number;
  /** Whole numbers only. */
  int?: boolean;
  /** An empty field stands for 0. */
  empty?: boolean;
  /** Often a thousand or more: "4.785" may then mean thousands, and is not taken for less than five. */
  large?: boolean;
}

interface NumberInputProps
  extends NumberRules,
    Omit<InputHTMLAttributes<HTMLInputElement>, "value" | "min" | "max" | "step" | "onChange"> {
  value: number;
  onValue(value: number): void;
  /** Shown at least, while nobody types. */
  decimals?: number;
  /** What the arrow keys add and take away. */
  step?: number;
}

export function typedWithin(text: string, rules: NumberRules): number | undefined {
  const { min = -Infinity, max = Infinity, int, empty, large = int } = rules;
  if (text === "") return empty ? 0 : undefined;
  if (large && /^[1-9]\d{0,2}[.,]\d{3}$/.test(text)) return undefined;
  const value = Number(ungrouped(text).replace(",", "."));
  return Number.isFinite(value) && value >= min && value <= max && (!int || Number.isInteger(value))
    ? value
    : undefined;
}

const shownNumber = (value: number, decimals: number) =>
  withDecimalSign(value.toFixed(Math.min(8, Math.max(decimals, decimalsOf(value)))));

/**
 * Passes on what is typed as soon as it is a number within the bounds. Anything else is marked, and gone on leaving: then
 * the number from before the typing holds, and none of those that it began with.
 */
export function NumberInput(props: NumberInputProps) {
  const { value, onValue, min, max, int, empty, large, decimals = 0, step, ...field } = props;
  const [typed, setTyped] = useState<string>();
  const [before, setBefore] = useState(value);
  const rules = { min, max, int, empty, large };
  return (
    <input
      {...field}
      inputMode={int ? "numeric" : "decimal"}
      autoComplete="off"
      aria-invalid={(Boolean(typed) && typedWithin(typed ?? "", rules) === undefined) || field["aria-invalid"]}
      value={typed ?? (empty && value === 0 ? "" : shownNumber(value, decimals))}
      onChange={({ target }) => {
        const text = target.value.replace(/[^\d.,-]/g, "");
        setTyped(text);
        if (typed === undefined) setBefore(value);
        const next = typedWithin(text, rules);
        if (next !== undefined) onValue(next);
        else if (typed !== undefined && value !== before) onValue(before);
      }}
      onBlur={() => setTyped(undefined)}
      onKeyDown={(event) => {
        if (step && (event.key === "ArrowUp" || event.key === "ArrowDown")) {
          event.preventDefault();
          const next = typedWithin((value + (event.key === "ArrowUp" ? step : -step)).toFixed(8), rules);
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
