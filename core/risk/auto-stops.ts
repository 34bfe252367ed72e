import { because, isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { directionOf } from "../analysis/positions.ts";
import type { EaAutoRule, Position } from "../bridge/records.ts";
import { EPS } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";

/** For warnings alone: no change of a stop fails because the terminal doesn't tell its rules. */
export const knownRules = (guard: TradeGuard): Promise<readonly EaAutoRule[]> => guard.autoRules().catch(() => []);

/**
 * Where the expert's rule moves a stop right after it was loosened to `sl` (0: removed); nothing where it stays.
 * `rules`: where they were read for many positions at once.
 */
export async function movedBackTo(
  guard: TradeGuard,
  { ticket, type, price_open, sl: before }: Position,
  priceNow: number,
  sl: number,
  rules?: readonly EaAutoRule[],
): Promise<number | undefined> {
  const direction = directionOf(type);
  const isAbove = (level: number, other: number) => (level - other) * direction > EPS;
  if (sl > 0 && !isAbove(before, sl)) return undefined;
  const rule = (rules ?? (await knownRules(guard))).find((each) => each.ticket === ticket);
  if (!rule) return undefined;
  const { be_trigger, be_offset, trail } = rule;
  const hasGained = (distance: number) => distance > 0 && !isAbove(price_open + distance * direction, priceNow);
  const stops = [
    ...(hasGained(be_trigger) ? [price_open + be_offset * direction] : []),
    ...(hasGained(trail) ? [priceNow - trail * direction] : []),
  ].filter((stop) => sl === 0 || isAbove(stop, sl));
  return stops.sort((a, b) => (b - a) * direction)[0];
}

/** For several changes in one preview: how many of them the rules undo. */
export function movedBack(previews: readonly { why?: readonly Reason[] }[]): Reason[] {
  const n = previews.filter(({ why }) => isFor(why, "auto_stop_moves_back")).length;
  return n > 0 ? [because("auto_stops_move_back", { n })] : [];
}
