import { type InputHTMLAttributes, useState } from "react";
import { decimalsOf, withDecimalSign } from "../format.ts";
import { figureWhileTyped } from "../typed-price.ts";
import { takeTyped } from "./focus.ts";

interface NumberRules {
  min?: number;
  max?: number;
  /** Whole numbers only. */
  int?: boolean;
  /** An empty field stands for 0. */
  empty?: boolean;
  /** Shown at least, while nobody types. */
  decimals?: number;
  /** For figures that are read in a way of their own; NaN for what can't be. */
  read?(text: string): number;
}

interface NumberInputProps
  extends NumberRules,
    Omit<InputHTMLAttributes<HTMLInputElement>, "value" | "min" | "max" | "step" | "onChange"> {
  value: number;
  onValue(value: number): void;
  /** What the arrow keys add and take away. */
  step?: number;
  /**
   * Nothing is made of the number from before: what can't be read stays, and is passed on as NaN. On leaving, a number
   * beyond the bounds is passed on too, and 0 for an emptied field. Whoever takes them says what is wrong. Enter is the
   * form's.
   */
  strict?: boolean;
}

/** 0 for an empty text, NaN for what can't be read. */
function readNumber(text: string, { int, decimals, read }: NumberRules): number {
  if (text.trim() === "") return 0;
  const value = read ? read(text) : figureWhileTyped(text, int ? 0 : decimals);
  return int && !Number.isInteger(value) ? Number.NaN : value;
}

const isBeyond = (value: number, { min = -Infinity, max = Infinity }: NumberRules) => value < min || value > max;

/** None for what may still become a number within the bounds. */
function typedNumber(text: string, rules: NumberRules): number | undefined {
  if (text.trim() === "") return rules.empty ? 0 : undefined;
  const value = readNumber(text, rules);
  return isBeyond(value, rules) ? undefined : value;
}

const shownNumber = (value: number, decimals = 0) =>
  withDecimalSign(value.toFixed(Math.min(8, Math.max(decimals, decimalsOf(value)))));

/**
 * Passes on what is typed as soon as it is a number within the bounds. Anything else is marked, and on leaving the number
 * from before is back, unless the field is `strict`: the 15 on the way to 150 was never meant.
 */
export function NumberInput({
  value,
  onValue,
  min,
  max,
  int,
  empty,
  decimals,
  read,
  step,
  strict,
  ...field
}: NumberInputProps) {
  const [text, setText] = useState("");
  const [typing, setTyping] = useState(false);
  const [before, setBefore] = useState<number>();
  const rules = { min, max, int, empty, decimals, read };
  const isNumber = Number.isFinite(typedNumber(text, rules));
  const isWrong = typing ? text.trim() !== "" && !isNumber : Number.isNaN(value) || (strict && isBeyond(value, rules));
  const endTyping = () => {
    setTyping(false);
    setBefore(undefined);
  };
  const leave = () => {
    endTyping();
    if (!typing || isNumber) return;
    if (strict) onValue(readNumber(text, rules));
    else if (before !== undefined) onValue(before);
  };
  return (
    <input
      {...field}
      inputMode={int ? "numeric" : "decimal"}
      autoComplete="off"
      aria-invalid={isWrong || field["aria-invalid"]}
      value={typing || Number.isNaN(value) ? text : empty && value === 0 ? "" : shownNumber(value, decimals)}
      onChange={({ target }) => {
        setTyping(true);
        setText(target.value);
        const next = typedNumber(target.value, rules);
        if (next === undefined || (Number.isNaN(next) && !strict)) return;
        setBefore(before ?? value);
        onValue(next);
      }}
      onBlur={leave}
      onKeyDown={(event) => {
        if (step && (event.key === "ArrowUp" || event.key === "ArrowDown")) {
          event.preventDefault();
          const next = typedNumber((value + (event.key === "ArrowUp" ? step : -step)).toFixed(8), rules);
          endTyping();
          if (next !== undefined) onValue(next);
        }
        if (event.key !== "Enter") return;
        if (!strict) event.preventDefault();
        takeTyped(event.currentTarget);
      }}
    />
  );
}
