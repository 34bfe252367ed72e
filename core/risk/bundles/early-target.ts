import { because, isFor, reasonsOf } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { steadyNow } from "../../steady-clock.ts";
import type { TradeGuard } from "../guard.ts";
import type { Bundle } from "./bundle.ts";
import { holdBack } from "./end-sending.ts";

/** A grid that is sent more quickly gets its target once, when all of it is there. */
const MOMENT_MS = 1000;

/**
 * Gives the expert the target of a grid that is still being sent: what has come of it by then may reach the target before the
 * last order has left. No order waits for that, and whether the whole grid has its target in the end is told with its outcome.
 * `come`: the tickets so far.
 */
export function targetEarly(guard: TradeGuard, { grid_id: id, basket: target = 0 }: Bundle, come: Come) {
  let lookedAt = steadyNow();
  let given = "";
  let isOver = false;
  const give = async () => {
    const tickets = (await come()).join(",");
    if (isOver || guard.mode !== "LIVE" || tickets === given) return;
    given = tickets;
    await guard.broker.trade({ action: "basket", id, target, tickets }, false);
    guard.audit.keepExpertRule(guard.opts.accountKey ?? "", { action: "basket", id, target });
  };
  /** To be called whenever an order has come. */
  const look = () => {
    if (steadyNow() - lookedAt < MOMENT_MS || !guard.broker.ready) return;
    lookedAt = steadyNow();
    give().catch(() => {
      given = "";
    });
  };
  // An order that hangs keeps those before it waiting.
  const timer = setInterval(look, MOMENT_MS);
  const end = () => {
    isOver = true;
    clearInterval(timer);
  };
  return { look, end };
}

type Come = () => Promise<readonly number[]>;

/** The expert has closed what there was of this grid: if it is still being sent, no more of it leaves. */
export function endAtTarget(guard: TradeGuard, gridId: number): void {
  for (const grid of guard.previews.grids()) {
    if (grid.grid_id === gridId) holdBack(grid, because("grid_target_reached"));
  }
}

/** Closes or cancels what was just on its way then. Answers what must be told of it. */
export async function closeLate(guard: TradeGuard, gridId: number): Promise<Reason[]> {
  try {
    const isLeft = (await guard.listGrids()).some(({ grid_id }) => grid_id === gridId);
    if (!isLeft) return guard.unsure.any ? [because("grid_may_go_on")] : [];
    const { confirm_token } = await guard.previewGridAction(gridId, "close_all");
    const { why = [] } = (await guard.confirm(confirm_token)).result;
    return why.filter((reason) => !isFor([reason], "grid_closed_early"));
  } catch (error) {
    return [because("grid_may_go_on"), ...reasonsOf(error)];
  }
}
