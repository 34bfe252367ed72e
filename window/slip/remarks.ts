import type { SentOrder } from "../../shared/orders.ts";
import type { HeldOrders, WaitingConditional } from "../../shared/refusals/orders.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { remarkTexts } from "../base/errors.ts";
import type { SlipPreview } from "./preview.ts";

const OF_EARLIER = [
  "order_arrived",
  "order_closed_since",
  "order_still_out",
  "order_absent",
  "close_went_through",
  "close_still_out",
  "level_changed_by_others",
  "part_just_closed",
] as const;

/** Whether all of these were just sent or set by AIs: `SlipAlsoSent` tells that, and by which. */
function isJustSent({ code, facts }: Reason, sent: readonly SentOrder[]): boolean {
  const { orders } = facts as { orders: readonly (HeldOrders | WaitingConditional)[] };
  if (code === "adds_to_conditional") {
    return (orders as readonly WaitingConditional[]).every(({ order, condition: { type, level } }) =>
      sent.some(
        ({ volume, condition }) => volume === order.volume && condition?.type === type && condition.level === level,
      ),
    );
  }
  const isSent = (type: string) => (at: number) =>
    sent.some(({ about, price }) => price === at && type === `${about.side}_${about.type}`.toUpperCase());
  return (
    code === "adds_to_held" &&
    (orders as readonly HeldOrders[]).every(({ type, prices }) => prices.length > 0 && prices.every(isSent(type)))
  );
}

/** What a preview tells beside its figures. `hasResult`: it stands above what came of the order. */
export function slipRemarks(
  { warnings = [], why, also_sent = [] }: SlipPreview,
  hasResult: boolean,
): readonly string[] {
  const told = why?.filter(
    (reason) =>
      // How many orders of the grid wait by now, `SlipGridRest` tells.
      !isFor([reason], "grid_orders_stay") &&
      // Nor whether MT5 still blocks trading: `SlipDetails` does.
      !isFor([reason], "trading_blocked_now") &&
      !isJustSent(reason, also_sent) &&
      // What came of earlier orders would be read as what came of this one.
      !(hasResult && isFor([reason], ...OF_EARLIER)),
  );
  return remarkTexts(warnings, told);
}
