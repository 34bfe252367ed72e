import { ct } from "../text/ct.ts";
import { type KeyFigure, result } from "./page/blocks.ts";
import { conv } from "./page/currency.ts";
import { fmt, joined, share, signed } from "./page/format.ts";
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

/** The largest fall in money; the largest in percent may be another one. */
export const drawdownFigure = (figure: KeyFigure, percent: number | null): KeyFigure => ({
  ...figure,
  line: joined("; ", figure.line, percent !== null && ct("persentase terbesar {pct}", { pct: share(percent) })),
});
