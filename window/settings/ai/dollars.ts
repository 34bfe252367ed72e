import { numberText, typedNumber } from "../../base/numbers.ts";

/** 0, which switches a limit or a price off, is an empty field. */
export const dollarsText = (usd: number): string => numberText(usd || null);

/** None for what is no amount up to `max`: a slip of the finger must not switch a limit off. */
export function typedDollars(text: string, max: number): number | undefined {
  const usd = typedNumber(text) ?? 0;
  return usd >= 0 && usd <= max ? usd : undefined;
}
