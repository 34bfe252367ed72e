import { type Aim, aimOf, concerns } from "../../shared/aims.ts";
import { spelled } from "../../shared/spelled.ts";
import type { TeamPlan } from "../../shared/team.ts";

/** What an order is to trade, and in which direction. */
export type AimedOrder = Pick<TeamPlan, "side"> & { symbol: string };

export const aimAt = ({ symbol, side }: Pick<AimedOrder, "symbol"> & Partial<AimedOrder>): Aim => ({
  ...aimOf(symbol.toLowerCase()),
  sides: side ? [side] : [],
});

/** A text without its sentences about another instrument or side than the order's, if that has one. One in doubt stays. */
export function wordsFor(order: Pick<AimedOrder, "symbol"> & Partial<AimedOrder>, text: string): string {
  const aim = aimAt(order);
  return text
    .split(/(?<=[.;!?])\s|\n/)
    .filter((sentence) => concerns(spelled(sentence), aim))
    .join("\n");
}
