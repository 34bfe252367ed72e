import { type Aim, aimOf, concerns } from "../../shared/aims.ts";
import { spelled } from "../../shared/spelled.ts";
import type { TeamPlan } from "../../shared/team.ts";

/** What an order is to trade, and in which direction. */
export type AimedOrder = Pick<TeamPlan, "side"> & { symbol: string };

export const aimAt = ({ symbol, side }: Pick<AimedOrder, "symbol"> & Partial<AimedOrder>): Aim => ({
  ...aimOf(symbol.toLowerCase()),
  sides: side ? [side] : [],
});

const SENTENCES = /(?<=[.;!?])\s|\n/;

/** A text without its sentences about another instrument or side than the order's, if that has one. One in doubt stays. */
export function wordsFor(order: Pick<AimedOrder, "symbol"> & Partial<AimedOrder>, text: string): string {
  const aim = aimAt(order);
  return text
    .split(SENTENCES)
    .filter((sentence) => concerns(spelled(sentence), aim))
    .join("\n");
}

/** "Only sell" and "focus on euro" say something of all others, too. */
const INSTEAD = /\b(?:only|just|instead|rather|focus|stick|hanya|saja|cukup|fokus|lebih baik|mending)\b/;

/** "No trades until I sell the van" is about all of them, whatever else it speaks of. */
const OF_ALL =
  /\b(?:trades|trading|orders?|money|risks?|everything|anything|nothing|stop|wait|pause|until|transaksi|uang|risiko|semua|libur|sampai)\b/;

/** Whether a text may be against the order: it has a sentence that isn't about another instrument or side alone. */
export const mayRuleOut = (order: AimedOrder, text: string): boolean =>
  text
    .split(SENTENCES)
    .map(spelled)
    .some((said) => /\w/.test(said) && (INSTEAD.test(said) || OF_ALL.test(said) || concerns(said, aimAt(order))));
