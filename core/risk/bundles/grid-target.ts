import { because, isFor, reasonsOf } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import type { TradeRequest } from "../../bridge/records.ts";
import { asProgram } from "../../call/call.ts";
import type { TradeGuard } from "../guard.ts";
import { guardPersistence } from "../persistence.ts";
import { gridIdOf } from "./grid-legs.ts";
import type { GridGroup } from "./group-grids.ts";

/** An order that has filled in part has the ticket of its position, and the expert counts what it is given twice as two. */
export const membersOf = ({ positions, orders }: Pick<GridGroup, "positions" | "orders">): number[] => [
  ...new Set([...positions, ...orders].map(({ ticket }) => ticket)),
];

/** The targets that the expert still has to get, or has for a part of their grid alone. */
export const owedTargets = ({ audit, opts: { accountKey = "" } }: TradeGuard) =>
  [...audit.rules.of(accountKey), ...audit.rules.gone(accountKey)].flatMap((rule) =>
    rule.action === "basket" && (rule.gone ? rule.passed : rule.unset) ? rule : [],
  );

/** What the expert was given of a grid, and closes at its target; nothing where that isn't known. */
export function givenTickets({ audit, opts: { accountKey = "" } }: TradeGuard, gridId: number): number[] | undefined {
  const rule = audit.rules.of(accountKey).find(({ action, id }) => action === "basket" && id === gridId);
  return rule?.action === "basket" && rule.tickets ? rule.tickets.split(",").map(Number) : undefined;
}

/**
 * Has the expert close all that there is of a grid at this profit, also what its terminal is late to list. It watches only what
 * it is given by its tickets.
 */
export async function setTarget(guard: TradeGuard, grid: GridGroup, target: number): Promise<void> {
  const { grid_id: id, symbol } = grid;
  const late = guard.unlisted.ticketsOf((comment) => gridIdOf(comment) === id);
  const tickets = [...new Set([...membersOf(grid), ...late])].join(",");
  const request: TradeRequest = { action: "basket", id, target, tickets };
  await guard.broker.trade(request, false);
  guard.auditSafe("executed", { action: "basket", symbol, request, account: guard.opts.accountKey });
}

/**
 * For orders that have come to a grid after the expert got its target: sent later with the grid's comment, or found after a
 * lost answer. Without this they would stay open when the others close. Answers, and tells its user, why the expert doesn't
 * know of them yet.
 */
export async function joinTarget(guard: TradeGuard, symbol: string, comment: string | undefined): Promise<Reason[]> {
  const id = gridIdOf(comment);
  if (id === undefined || !guard.broker.basketSupported()) return [];
  const join = async (): Promise<Reason | undefined> => {
    const target = (await guard.broker.listBaskets()).find((basket) => basket.id === id)?.target;
    const grid = target && (await guard.listGrids()).find(({ grid_id }) => grid_id === id);
    if (!grid) return undefined;
    // What the expert didn't know of has brought it there: an order that is added closes no grid by surprise.
    if (grid.floating >= target) return because("grid_target_passed", { target, profit: grid.floating });
    await asProgram(() => setTarget(guard, grid, target));
    return undefined;
  };
  const reason = await guardPersistence(guard)(join, { twice: true }).catch((error) =>
    because("grid_target_misses", { why: reasonsOf(error) }),
  );
  if (!reason) return [];
  const { rules } = guard.audit;
  const account = guard.opts.accountKey ?? "";
  const rule = rules.of(account).find((one) => one.action === "basket" && one.id === id);
  const passed = isFor([reason], "grid_target_passed") && ({ passed: true } as const);
  if (rule?.action === "basket") rules.keep(account, { ...rule, unset: "unsure", ...passed });
  guard.opts.onTrouble?.({ event: "warning", symbol, why: [reason] });
  return [reason];
}
