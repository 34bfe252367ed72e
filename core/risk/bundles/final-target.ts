import type { BundleStep } from "../../../shared/orders.ts";
import { because, isFor, reasonsOf, toAi } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { type Problem, problemOf } from "../../../shared/result.ts";
import { NoAnswerError } from "../../bridge/no-answer.ts";
import type { Persist } from "../../broker/line.ts";
import type { TradeGuard } from "../guard.ts";
import { type Bundle, bundleRow } from "./bundle.ts";
import { membersOf } from "./grid-target.ts";

type BasketOutcome =
  | { set: true; target: number; tickets: number[] }
  | { set: false; target: number; note: string; why: readonly Reason[] }
  | ({ set: false; target: number } & Problem);

/** Hands the expert the profit target of the whole grid, over the orders that exist now. */
export async function setBasket(
  guard: TradeGuard,
  bundle: Bundle,
  steps: readonly BundleStep[],
  dryRun: boolean,
  persist: Persist,
): Promise<BasketOutcome> {
  const target = bundle.basket!;
  const { declined } = bundle;
  const unset = (reason: Reason) => ({ set: false, target, note: toAi(reason), why: [reason] }) as const;
  if (dryRun) return unset(because("grid_target_simulated"));
  if (declined && isFor([declined], "grid_closed_early", "grid_target_reached")) return unset(declined);
  const request = { action: "basket" as const, id: bundle.grid_id, target, tickets: "" };
  const row = { ...bundleRow(bundle), action: "basket", request };
  try {
    const tickets = await comeOf(guard, bundle, steps, persist);
    if (tickets.length === 0) return unset(because("grid_unsent"));
    request.tickets = tickets.join(",");
    // Neither a pause of AIs nor simulation, begun meanwhile, keeps its exit from the orders that have left.
    await persist(() => guard.broker.trade(request, false), { twice: true });
    guard.auditSafe("executed", { ...row, detail: { tickets } });
    return { set: true, target, tickets };
  } catch (error) {
    const lost = error instanceof NoAnswerError;
    const reason = because(lost ? "grid_target_unsure" : "grid_target_waits", { why: reasonsOf(error) });
    const problem = { error: toAi(reason), why: [reason] };
    guard.auditSafe(lost ? "unknown" : "failed", { ...row, detail: lost ? problem : problemOf(error) });
    return { set: false, target, ...problem };
  }
}

/** The tickets of what has come of a grid so far. */
async function comeOf(guard: TradeGuard, { grid_id: id }: Bundle, steps: readonly BundleStep[], persist: Persist) {
  const sent = steps.flatMap((step) => (step.sent && step.order !== undefined ? [step.order] : []));
  // Include orders whose answer was lost, also with the line just now: they would stay open when the others close.
  const isUnsure = steps.some(({ fate }) => fate === "unknown");
  const grids = isUnsure ? await persist(() => guard.listGrids()) : [];
  const found = grids.filter(({ grid_id }) => grid_id === id).flatMap(membersOf);
  return [...new Set([...sent, ...found])];
}
