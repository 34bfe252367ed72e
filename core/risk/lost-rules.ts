import { errorText } from "../../shared/error-text.ts";
import { hasItsBroker } from "../broker/line.ts";
import type { Runtime } from "../runtime.ts";
import type { ExpertRule } from "../store/audit.ts";
import { gridIdOf } from "./bundles/grid-legs.ts";
import { isSecured } from "./cut-brackets.ts";

/** What a terminal no longer does by itself. */
export interface LostRules {
  account: string;
  /** The symbol of each position whose stop no longer moves. */
  stops: string[];
  /** The symbol of each grid that is no longer closed at its profit. */
  grids: string[];
}

const isOf = ({ action, id }: ExpertRule, { ticket, comment }: { ticket: number; comment: string }): boolean =>
  (action === "auto" ? ticket : gridIdOf(comment)) === id;

/**
 * Tells the user, once, which of the rules that the expert was given it has lost, as after MT5 was installed anew, while
 * what they were for is still open.
 */
export async function tellLostRules(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  const given = rt.audit.expertRules(account);
  if (!known?.broker.ready || given.length === 0) return;
  const { broker } = known;
  try {
    const [orders, positions] = [await broker.getPendingOrders(), await broker.getPositions()];
    const held = {
      auto: (await broker.getAutoRules()).map(({ ticket }) => ticket),
      basket: broker.basketSupported() ? (await broker.listBaskets()).map(({ id }) => id) : [],
    };
    // A terminal that is still fetching its account, or has lost its broker, lists too little.
    if (!(await hasItsBroker(broker))) return;

    const lost: LostRules = { account, stops: [], grids: [] };
    for (const rule of given) {
      const { action, id, be_offset = 0, trail } = rule;
      const open = positions.filter((position) => isOf(rule, position));
      const left = [...open, ...orders.filter((order) => action === "basket" && isOf(rule, order))];
      if (left.length > 0 && held[action].includes(id)) continue;
      const isDone = action === "auto" && !trail && open.every((position) => isSecured(position, be_offset));
      if (left.length > 0 && !isDone) lost[action === "auto" ? "stops" : "grids"].push(left[0].symbol);
      rt.audit.dropExpertRule(account, rule);
    }
    if (lost.stops.length + lost.grids.length > 0) await rt.hooks.onRulesLost(lost);
  } catch (error) {
    rt.log(`could not look for lost rules (${account}):`, errorText(error));
  }
}
