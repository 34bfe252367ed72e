import { isFor } from "../../shared/refusals/refusals.ts";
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

/** What a preview tells beside its figures. `hasResult`: it stands above what came of the order. */
export function slipRemarks({ warnings = [], why }: SlipPreview, hasResult: boolean): readonly string[] {
  const told = why?.filter(
    (reason) =>
      // How many orders of the grid wait by now, `SlipGridRest` tells.
      !isFor([reason], "grid_orders_stay") &&
      // What came of earlier orders would be read as what came of this one.
      !(hasResult && isFor([reason], ...OF_EARLIER)),
  );
  return remarkTexts(warnings, told);
}
