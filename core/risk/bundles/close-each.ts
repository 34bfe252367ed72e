/*
 * Previews the close of each open position by itself and stores those that passed as legs of one
 * bulk bundle. Positions whose preview was refused come back as skipped, and the refusal is thrown
 * only where no leg is left.
 */
import { Refusal } from "../../../shared/refusals/refusals.ts";
import { floatingOf } from "../../analysis/positions.ts";
import { sum } from "../../analysis/sum.ts";
import type { Position } from "../../bridge/records.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { fixed } from "../volume.ts";
import { positionLeg, previewSteps } from "./bundle.ts";

/**
 * Closes for an expert that can't close several positions together: one after another, to be confirmed at once. One that is
 * refused keeps no other open.
 */
export async function previewCloseEach(guard: TradeGuard, open: readonly Position[]) {
  const asked: Asked = { action: "close_many", tickets: open.map(({ ticket }) => ticket) };
  const steps = open.map(({ ticket }) => positionLeg([ticket], () => guard.previewClose(ticket, undefined, true)));
  const { legs, refused } = await previewSteps(guard, asked, undefined, steps);
  if (legs.length === 0) throw new Refusal(refused);

  // The figures must cover just what will be closed: of 3 positions with 1 refused, they count 2
  // and sum the result of those 2. A request without a ticket adds false here, which equals no
  // position's ticket.
  const going = new Set(legs.map(({ preview: { request } }) => "ticket" in request && request.ticket));
  const closing = open.filter(({ ticket }) => going.has(ticket));
  const symbols = [...new Set(closing.map(({ symbol }) => symbol))];
  const figures = {
    order: `CLOSE ${closing.length} positions one by one: ${symbols.join(", ")}`,
    positions: closing.length,
    estimated_result: fixed(sum(closing, floatingOf), 2),
  };
  const preview = guard.storeBundle({ kind: "bulk", legs, symbol: "", grid_id: 0 }, asked, figures);
  return { preview, skipped: refused };
}
