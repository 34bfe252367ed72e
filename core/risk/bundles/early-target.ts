import { isFor } from "../../../shared/refusals/refusals.ts";
import { steadyNow } from "../../steady-clock.ts";
import type { TradeGuard } from "../guard.ts";
import type { Bundle } from "./bundle.ts";
import { membersOf } from "./grid-target.ts";

/** A grid that is sent more quickly gets its target once, when all of it is there. */
const MOMENT_MS = 1000;

/**
 * Gives the expert the target of a grid that is still being sent: what has come of it by then may reach the target before the
 * last order has left. No order waits for that, and whether the whole grid has its target in the end is told with its outcome.
 * What has come is read from the terminal's lists: an order may fill long before its answer is there, or without one.
 */
export function targetEarly(guard: TradeGuard, bundle: Bundle) {
  const { grid_id: id, basket: target = 0 } = bundle;
  let lookedAt = steadyNow();
  let given = "";
  let isGiving = false;
  let isThrough = false;
  const isOver = () =>
    isThrough ||
    (bundle.declined !== undefined && isFor([bundle.declined], "grid_closed_early", "grid_target_reached"));
  const give = async () => {
    const grid = (await guard.listGrids()).find(({ grid_id }) => grid_id === id);
    const tickets = grid ? membersOf(grid).join(",") : "";
    if (isOver() || !tickets || tickets === given) return;
    given = tickets;
    await guard.broker.trade({ action: "basket", id, target, tickets }, false);
    if (!isOver()) guard.audit.rules.keep(guard.opts.accountKey ?? "", { action: "basket", id, target });
  };
  const lookNow = () => {
    if (isGiving || isOver() || !guard.broker.ready) return;
    lookedAt = steadyNow();
    isGiving = true;
    give()
      .catch(() => {
        given = "";
      })
      .finally(() => {
        isGiving = false;
      });
  };
  /** To be called whenever an order has come. */
  const look = () => {
    if (steadyNow() - lookedAt >= MOMENT_MS) lookNow();
  };
  // An order that hangs keeps those before it waiting. By the other clock a moment may still lack a millisecond then.
  const timer = setInterval(lookNow, MOMENT_MS);
  const end = () => {
    isThrough = true;
    clearInterval(timer);
  };
  return { look, end };
}
