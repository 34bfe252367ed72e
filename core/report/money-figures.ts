import { type KeyFigure, result } from "./page/blocks.ts";
import { conv } from "./page/currency.ts";
import { fmt, share, signed } from "./page/format.ts";
import type { OfAccount } from "./records.ts";

/** Key figures in the account's currency, each with its worth in USD and rupiah under it. */
export function moneyFigures({ fx, currency }: OfAccount) {
  const change = (label: string, value: number | null): KeyFigure => ({
    label,
    value: signed(value),
    line: conv(fx, value, true),
  });
  return {
    amount: (label: string, value: number | null): KeyFigure => ({ label, value: fmt(value), line: conv(fx, value) }),
    change,
    /** The one figure of a section that the eye should find first. */
    outcome: (label: string, value: number | null): KeyFigure => ({
      ...change(label, value),
      value: result(value),
      unit: value !== null && currency,
    }),
  };
}

export const inBrackets = (percent: number | null): string | false => percent !== null && `(${share(percent)})`;
