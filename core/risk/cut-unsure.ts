import { errorText } from "../../shared/error-text.ts";
import type { CutOrders } from "../../shared/refusals/orders.ts";
import { because } from "../../shared/refusals/refusals.ts";
import { noteWarning } from "../accounts/recording.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { hasItsBroker } from "../broker/line.ts";
import type { Runtime } from "../runtime.ts";
import type { OutgoingOrders } from "../store/outgoing-orders.ts";

type Cut = ReturnType<OutgoingOrders["entries"]>[number];

function ordersOf({ symbol, request }: Pick<Cut, "symbol" | "request">): CutOrders {
  if ("legs" in request) return { symbol, side: request.side, n: request.legs.length };
  if ("orders" in request) return { symbol, side: request.side, n: request.orders };
  const { side, type, volume, price } = request;
  return { symbol, side, n: 1, type, volume, price };
}

/** The tokens of those of which their user is being told. */
const telling = new Set<string>();

/**
 * Orders that were on their way when the program ended may be open while their terminal is away: their user is told so until
 * they have read it. What became of them is told as soon as it is back.
 */
export async function tellUnsure(rt: Runtime): Promise<void> {
  await Promise.all([...rt.accounts.values()].map((account) => tellUnsureOn(rt, account)));
}

async function tellUnsureOn(rt: Runtime, { key, broker, guard }: TradingAccount): Promise<void> {
  const { outgoing } = rt.audit;
  const cut = outgoing.entries(key);
  if (cut.length === 0 || (await hasItsBroker(broker))) return;
  const tokens = cut.map(({ token }) => token);
  const found = rt.audit.sentWith(tokens, key);
  // The guard knows what it sends itself.
  const isUnsure = ({ token }: Cut) =>
    !telling.has(token) &&
    !guard.previews.wasConfirmed(token) &&
    !found.get(token) &&
    [null, "event"].includes(outgoing.heard(token));
  const unsure = cut.filter(isUnsure);
  if (unsure.length === 0) return;
  const why = unsure.map((one) => because("cut_orders_unsure", ordersOf(one)));
  for (const [i, { token, symbol }] of unsure.entries()) {
    telling.add(token);
    if (outgoing.heard(token)) continue;
    outgoing.noteHeard(token, "event");
    noteWarning(rt, key, symbol, [why[i]]);
  }
  await rt.hooks.onOrdersUnsure(key, why);
  for (const { token } of unsure) if (outgoing.heard(token) === "event") outgoing.noteHeard(token, "notice");
}

/** Whoever has read among the events that they may have been sent finds there what became of them, too. */
export function correctUnsure(rt: Runtime, account: string, cut: Cut, sent: number): void {
  const { outgoing } = rt.audit;
  try {
    if ([null, "fate"].includes(outgoing.heard(cut.token))) return;
    outgoing.noteHeard(cut.token, "fate");
    noteWarning(rt, account, cut.symbol, [because("cut_orders_known", { ...ordersOf(cut), sent })]);
  } catch (error) {
    // Their user is told in the window as well, and what protects them comes first.
    rt.log(`what became of cut orders could not be noted (${account}):`, errorText(error));
  }
}
