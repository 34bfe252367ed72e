import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { restOfGrid } from "../analysis/grid-target.ts";
import type { Position } from "../bridge/records.ts";
import { groupGrids } from "./bundles/group-grids.ts";
import type { TradeGuard } from "./guard.ts";
import { mayManage } from "./ownership.ts";
import { soon } from "./soon.ts";

/** Warns where closing these lots leaves the rest of a grid at its total target, so that the expert closes that as well. */
export async function gridRestWarnings(guard: TradeGuard, closing: ReadonlyMap<number, number>): Promise<Reason[]> {
  const { broker, opts } = guard;
  if (!broker.basketSupported()) return [];
  // What can't be read is no reason to keep anybody from closing.
  const listed = await broker.getPositions().catch(() => []);
  const managed = listed.filter((position) => mayManage(guard, position));
  const rests = groupGrids(managed, [], opts.magic).flatMap(({ grid_id, positions }) => {
    const rest = restOfGrid(positions, closing);
    return rest && rest > 0 ? { grid_id, rest } : [];
  });
  if (rests.length === 0) return [];
  const baskets = await soon(broker.listBaskets().catch(() => []));
  return rests.flatMap(({ grid_id, rest }) => {
    const target = baskets.find(({ id }) => id === grid_id)?.target;
    return target && rest >= target ? [because("grid_rest_closes", { rest, target })] : [];
  });
}

/** What has filled of a grid since the positions `closed` were to be closed: "1 of 1 done" would be taken for the whole grid. */
export async function openedInGrid({ broker, opts }: TradeGuard, gridId: number, closed: readonly number[]) {
  // The closes have been sent, and a failure here must not stand in for their answer.
  const listed = await broker.getPositions().catch(() => undefined);
  if (!listed) return { note: "More of this grid may have opened meanwhile: look in list_grids, and tell the user." };
  const grid = groupGrids(listed, [], opts.magic).find(({ grid_id }) => grid_id === gridId);
  const tickets = grid?.positions.map(({ ticket }) => ticket).filter((ticket) => !closed.includes(ticket)) ?? [];
  if (tickets.length === 0) return undefined;
  const note =
    "These positions of the grid opened meanwhile and are open: tell the user. preview_grid_action closes them as well.";
  return { tickets, note };
}

export const lotsByTicket = (positions: readonly Pick<Position, "ticket" | "volume">[]): ReadonlyMap<number, number> =>
  new Map(positions.map(({ ticket, volume }) => [ticket, volume]));
