import { loosenedHedges } from "../../core/analysis/loosened-hedges.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { SlipPosition } from "./preview.ts";

/** What stands open by itself once so many lots of these are closed, of all that is open. */
export const hedgeReasons = (
  open: readonly SlipPosition[],
  closed: readonly Pick<SlipPosition, "ticket" | "volume">[],
): readonly Reason[] =>
  loosenedHedges(open, new Map(closed.map(({ ticket, volume }) => [ticket, volume]))).map((hedge) =>
    because("hedge_loosened", hedge),
  );
