import type { Position } from "../bridge/records.ts";
import { orNaN, round } from "./round.ts";
import { sum } from "./sum.ts";

/** `profit` includes swap, as the expert counts it. */
type Member = Pick<Position, "ticket" | "volume" | "profit">;

/**
 * Where a grid stands once so many lots of each of its positions are closed; nothing where none is, or none stays open. The
 * expert counts what is open alone: without a losing position the rest may be above the grid's total target at once.
 */
export function restOfGrid(positions: readonly Member[], closing: ReadonlyMap<number, number>): number | undefined {
  if (!positions.some(({ ticket }) => closing.has(ticket))) return undefined;
  const stays = ({ ticket, volume }: Member) => Math.max(0, 1 - (closing.get(ticket) ?? 0) / volume);
  const rest = positions.filter((position) => stays(position) > 1e-9);
  return rest.length > 0 ? round(sum(rest, (position) => orNaN(position.profit) * stays(position))) : undefined;
}
