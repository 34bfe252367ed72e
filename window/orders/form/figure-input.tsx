import type { InputHTMLAttributes, KeyboardEvent } from "react";
import { decimalsOf } from "../../base/format.ts";
import { selectText } from "../../base/state/stray-keys.ts";
import { priceText, typedPrice } from "../../base/typed-price.ts";
import { ANY_DIGITS } from "./typed-order.ts";

interface FigureInputProps extends Omit<InputHTMLAttributes<HTMLInputElement>, "value" | "step" | "min"> {
  value: string;
  onText(text: string): void;
  /** What the arrow keys add and take away. */
  step: number;
  min?: number;
  /** Where the arrow keys begin in an empty field. */
  from?: number;
  /** How they read and write a figure that is no price. */
  read?(text: string): number;
  written?(value: number): string;
}

/** Keeps whatever is typed, so that the form can say what it can't read. Enter is the form's. */
export function FigureInput({ value, onText, step, min = 0, from = 0, read, written, ...field }: FigureInputProps) {
  const stepBy = (event: KeyboardEvent) => {
    const way = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    const now = read ? read(value) : typedPrice(value, ANY_DIGITS);
    if (!way || now === undefined || Number.isNaN(now)) return;
    event.preventDefault();
    const next = Math.max(min, (now || from) + way * step);
    onText(written ? written(next) : priceText(next, decimalsOf(step)));
  };
  return (
    <input
      {...field}
      inputMode="decimal"
      autoComplete="off"
      value={value}
      onFocus={selectText}
      onChange={({ target }) => onText(target.value)}
      onKeyDown={stepBy}
    />
  );
}
