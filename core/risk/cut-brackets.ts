import { errorText } from "../../shared/error-text.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { directionOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import type { Position } from "../bridge/records.ts";
import { sanitize } from "../bridge/wire.ts";
import { asProgram } from "../call/call.ts";
import { daysSince, type FoundOrder, findOrder, foundOf } from "../desks/find-order.ts";
import type { Runtime } from "../runtime.ts";
import type { BracketUnderWay } from "../store/audit.ts";
import { noteFound } from "./found-again.ts";
import { noteLostOrders } from "./lost-orders.ts";
import { ownMagics } from "./magic.ts";
import { tellEach } from "./tell-each.ts";

/** What went of an entry with several targets when the program ended while it sent it. */
export interface CutBracket {
  account: string;
  symbol: string;
  /** What became of the order of each target. One that was sent and isn't there any more has ended. */
  targets: { tp: number; state: "open" | "waiting" | "ended" | "unsent" }[];
  /** Whether what is open or waits has the break-even rule that was asked for; absent if it has had it all along. */
  rule?: "set" | "missing";
  /** What its user must know of the positions. */
  why: readonly Reason[];
}

/**
 * Tells the user of each entry with several targets that the program's end has cut short, as soon as the account's
 * terminal can say what went. No more orders are sent, but the positions get the break-even rule that was to follow.
 */
export async function tellCutBrackets(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  // The latest first: whoever reads of an older one takes that for the entry that they have just seen go.
  await tellEach(rt, known, rt.audit.brackets(account).reverse(), async ({ token, at, symbol, request }) => {
    const { side, comment, server_time: since, legs } = request;
    const sentNow = () => {
      const sent = rt.audit.sentWith(
        legs.map((leg) => leg.token),
        account,
      );
      return { sent, tickets: [...sent.values()].filter((ticket) => ticket !== null) };
    };
    const before = sentNow();
    const seen = await findOrder(known.broker, {
      ...{ symbol, side, comment: sanitize(comment), magics: () => ownMagics(known.guard), since },
      others: rt.audit.knownTickets(account).filter((ticket) => !before.tickets.includes(ticket)),
      days: daysSince(at, Date.now()),
      expected: before.sent.size,
    });
    // The terminal has lost its broker: it is asked again once that is back.
    if (!seen) return;

    // What was seen may belong to another entry like this one that was cut short as well.
    await noteLostOrders(known.guard, [...seen.positions, ...seen.orders, ...seen.closed]);
    const { sent, tickets } = sentNow();
    const found = foundOf(tickets, seen);
    const targets = legs.map(({ token, tp }) => ({ tp, state: stateOf(found, sent.get(token)) }));
    const rule = await ruleOf(rt, known, request, found);
    const why = await noteFound(known.guard, found);
    const cut: CutBracket = { account, symbol, targets, rule, why };
    return async () => {
      await rt.hooks.onBracketCut(cut);
      known.guard.unsure.told(tickets);
      if (!rule && targets.every(({ state }) => state !== "unsent")) {
        rt.audit.arrived(token);
        return;
      }
      const detail = { error: "the program ended while it sent this entry", ...cut };
      asProgram(() => rt.audit.record("failed", { token, action: "bracket", symbol, request, detail, account }));
    };
  });
}

function stateOf(
  { orders, positions }: FoundOrder,
  ticket: number | null | undefined,
): CutBracket["targets"][number]["state"] {
  if (!ticket) return "unsent";
  if (positions.some((position) => position.ticket === ticket)) return "open";
  return orders.some((order) => order.ticket === ticket) ? "waiting" : "ended";
}

/** Sets the break-even rule on the positions that lack it. */
async function ruleOf(
  rt: Runtime,
  account: TradingAccount,
  { break_even, waits }: BracketUnderWay,
  { positions, orders }: FoundOrder,
): Promise<CutBracket["rule"]> {
  if (!break_even) return undefined;
  const { broker, guard } = account;
  const ruled = new Set((await broker.getAutoRules()).map(({ ticket }) => ticket));
  const bare = positions.filter(
    (position) => !ruled.has(position.ticket) && !isSecured(position, break_even.be_offset),
  );
  if (waits) return bare.length + orders.length > 0 ? "missing" : undefined;
  if (bare.length === 0) return undefined;
  try {
    for (const { ticket } of bare) {
      const { executed } = await asProgram(
        async () => guard.confirm((await guard.previewAuto(ticket, break_even, {})).confirm_token),
        account,
      );
      if (!executed) return "missing";
    }
    return "set";
  } catch (error) {
    rt.log(`no break-even rule for what was cut short (${account.key}):`, errorText(error));
    return "missing";
  }
}

/** Whether the stop stands where the rule would put it, or better. */
export const isSecured = ({ type, sl, price_open }: Position, offset: number): boolean =>
  sl > 0 && directionOf(type) * (sl - price_open) >= offset - NOISE;
