import { errorText } from "../../shared/error-text.ts";
import type { CutOrders } from "../../shared/refusals/orders.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { noteWarning } from "../accounts/recording.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { hasItsBroker } from "../broker/line.ts";
import type { Runtime } from "../runtime.ts";
import type { OutgoingOrders } from "../store/outgoing-orders.ts";
import { cutCloses } from "./cut-closes.ts";
import { whatIsCut } from "./cut-requests.ts";
import { ticketsOf } from "./turns.ts";

type Cut = ReturnType<OutgoingOrders["entries"]>[number];

function ordersOf({ symbol, request }: Pick<Cut, "symbol" | "request">): CutOrders {
  if ("legs" in request) return { symbol, side: request.side, n: request.legs.length };
  if ("orders" in request) return { symbol, side: request.side, n: request.orders };
  const { side, type, volume, price } = request;
  return { symbol, side, n: 1, type, volume, price };
}

/** What closes, cancels or changes. Closes that were pressed in the window are told as a whole. */
function deedsOf(outgoing: OutgoingOrders, account: string): { token: string; why: Reason }[] {
  const several = outgoing.changes(account).map(({ token, symbol }) => ({
    token,
    why: because("cut_deed_unsure", { what: "several", symbol, tickets: [] }),
  }));
  const cut = cutCloses(outgoing, account);
  const pressed = new Set(cut.flatMap(({ request: { tickets } }) => tickets));
  const closes = cut.map(({ token, symbol, request: { tickets } }) => ({
    token,
    why: because("cut_deed_unsure", { what: "close", symbol, tickets }),
  }));
  const requests = outgoing.cutRequests(account).flatMap(({ token, symbol, request: { request } }) => {
    const [what, tickets] = [whatIsCut(request), ticketsOf(request)];
    if (what === "close" && tickets.every((ticket) => pressed.has(ticket))) return [];
    return { token, why: because("cut_deed_unsure", { what, symbol, tickets }) };
  });
  return [...several, ...closes, ...requests];
}

/** The tokens of those of which their user is being told. */
const telling = new Set<string>();

/**
 * Orders that were on their way when the program ended may be open while their terminal is away, and what was to close may
 * be, too: their user is told so until they have read it. What became of them is told as soon as it is back.
 */
export async function tellUnsure(rt: Runtime): Promise<void> {
  await Promise.all([...rt.accounts.values()].map((account) => tellUnsureOn(rt, account)));
}

async function tellUnsureOn(rt: Runtime, { key, broker, guard }: TradingAccount): Promise<void> {
  const { outgoing } = rt.audit;
  const cut = outgoing.entries(key);
  const deeds = deedsOf(outgoing, key);
  if (cut.length + deeds.length === 0 || (await hasItsBroker(broker))) return;
  const tokens = cut.map(({ token }) => token);
  const found = rt.audit.sentWith(tokens, key);
  // The guard knows what it sends itself.
  const isUnsure = ({ token }: Pick<Cut, "token">) =>
    !telling.has(token) &&
    !guard.previews.wasConfirmed(token) &&
    !found.get(token) &&
    [null, "event"].includes(outgoing.heard(token));
  const orders = cut.filter(isUnsure);
  const unsure = [
    ...orders.map((one) => ({ token: one.token, why: because("cut_orders_unsure", ordersOf(one)) })),
    ...deeds.filter(isUnsure),
  ];
  if (unsure.length === 0) return;
  for (const { token } of unsure) telling.add(token);
  for (const [i, { token, symbol }] of orders.entries()) {
    if (outgoing.heard(token)) continue;
    outgoing.noteHeard(token, "event");
    noteWarning(rt, key, symbol, [unsure[i].why]);
  }
  await rt.hooks.onOrdersUnsure(
    key,
    unsure.map(({ why }) => why),
  );
  for (const { token } of unsure) if (outgoing.heard(token) !== "fate") outgoing.noteHeard(token, "notice");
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
