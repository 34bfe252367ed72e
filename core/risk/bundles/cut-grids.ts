import { errorText } from "../../../shared/error-text.ts";
import type { Broker } from "../../broker/broker.ts";
import { asProgram } from "../../call/call.ts";
import { daysSince, findOrder, foundTickets } from "../../desks/find-order.ts";
import type { Runtime } from "../../runtime.ts";
import { gridComment } from "./grid-legs.ts";

/** What went of a grid when the program ended while it sent it. */
export interface CutGrid {
  account: string;
  symbol: string;
  /** How many were to go. */
  orders: number;
  filled: number;
  waiting: number;
  /** Something of it waits or is open. */
  isOpen: boolean;
  /** The profit at which the whole grid was to be closed; absent if the expert watches it, or none was wanted. */
  unsetTarget?: number;
}

/** The tokens of grids that their user is being told of. */
const telling = new Set<string>();

/**
 * Tells the user of each grid that the program's end has cut short, as soon as the account's terminal can say what went.
 * Nothing more of it is sent: the prices are others by now.
 */
export async function tellCutGrids(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  // The guard knows the grids that it sends itself.
  const isCut = ({ token }: { token: string }) => !telling.has(token) && !known.guard.previews.wasConfirmed(token);
  for (const { token, at, symbol, request } of rt.audit.grids(account).filter(isCut)) {
    telling.add(token);
    try {
      const { grid_id, orders, basket } = request;
      const comment = gridComment(grid_id);
      const days = daysSince(at, Date.now());
      const found = await findOrder(known.broker, { symbol, comment, days, expected: orders });
      // The terminal has lost its broker: it is asked again once that is back.
      if (!found) continue;
      const sent = foundTickets(found).length;
      const waiting = found.orders.length;
      const isOpen = waiting + found.positions.length > 0;
      const unsetTarget = isOpen && !(await isWatched(known.broker, grid_id)) ? basket : undefined;
      if (sent === orders && unsetTarget === undefined) {
        rt.audit.arrived(token);
        continue;
      }
      const cut = { account, symbol, orders, filled: sent - waiting, waiting, isOpen, unsetTarget };
      await rt.hooks.onGridCut(cut);
      const detail = { error: "the program ended while it sent this grid", ...cut };
      asProgram(() => rt.audit.record("failed", { token, action: "grid", symbol, request, detail, account }));
    } catch (error) {
      rt.log(`could not tell what went of a grid (${account}):`, errorText(error));
    } finally {
      telling.delete(token);
    }
  }
}

const isWatched = async (broker: Broker, gridId: number): Promise<boolean> =>
  broker.basketSupported() && (await broker.listBaskets()).some(({ id }) => id === gridId);
