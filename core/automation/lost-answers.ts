import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { TradeReply } from "../bridge/records.ts";
import { asProgram } from "../call/call.ts";
import { foundOf, foundTickets } from "../desks/find-order.ts";
import { addWarnings } from "../risk/filled.ts";
import { noteFound } from "../risk/found-again.ts";
import { findAmongOthers } from "../risk/lost-orders.ts";
import { ownMagics } from "../risk/magic.ts";
import type { Runtime } from "../runtime.ts";
import { isOfAnother, ordersOfRows, searchFor } from "./maybe-sent.ts";
import { type ConditionalRow, endUnsent, noteSent } from "./outcome.ts";
import { settle } from "./settle.ts";

/**
 * Asks the broker what became of an order whose answer was lost, and tells its user. Answers false while the broker can't
 * be asked. Runs in the account's context.
 */
export async function settleLost(rt: Runtime, row: ConditionalRow): Promise<boolean> {
  const { left_after, error: _, why: __, fate: ___, ...data } = row.data;
  if (left_after === undefined) return false;
  const { guard } = rt.account();
  const found = await findAmongOthers(guard, {
    ...searchFor(rt, row, left_after),
    isAnother: (entry) => isOfAnother(rt, row, entry),
    magics: () => ownMagics(guard),
    pauseMs: guard.opts.lostMs,
  });
  if (!found) return false;
  const now = rt.automations.get(row.id);
  if (now?.kind !== "conditional" || now.data.left_after === undefined) return true;
  // Meanwhile another row may have found the same order.
  const others = ordersOfRows(rt, row.account);
  const order = foundTickets(found).find((ticket) => !others.includes(ticket));
  if (order === undefined) {
    endUnsent(rt, { ...row, data }, "refused", [because("conditional_absent")]);
  } else {
    rt.automations.note(row.id, { status: "sent", data: { ...data, result: { order } } });
    noteSent(rt, row, true, {});
    const own = foundOf([order], found);
    const fill_price = own.positions[0]?.price_open ?? own.closed[0]?.price;
    const result: TradeReply = { order, ...(fill_price && { fill_price }) };
    addWarnings(result, await noteFound(guard, own));
    rt.automations.note(row.id, { data: { ...data, result } });
  }
  return true;
}

/**
 * Once a terminal is back: the orders whose users were told that nobody knows what became of them, and those that an expert has
 * sent on an account which wasn't connected then.
 */
export async function settleLostAnswers(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  const rows = rt.automations.list("conditional", { status: "failed" });
  // The first that left comes first: the next may have waited for its answer, and never left.
  const inTurn = rows.sort((a, b) => (a.data.left_after ?? 0) - (b.data.left_after ?? 0));
  for (const row of inTurn) {
    const { left_after, result } = row.data;
    try {
      if (result) await asProgram(() => settle(rt, row, { status: "sent", result: JSON.stringify(result) }), known);
      else if (left_after !== undefined && row.account === account) await asProgram(() => settleLost(rt, row), known);
    } catch (error) {
      rt.log(`conditional ${row.id}: ${errorText(error)}`);
    }
  }
}
