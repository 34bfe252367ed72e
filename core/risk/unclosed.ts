import { setTimeout as sleep } from "node:timers/promises";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradeReply } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { assertGone } from "../broker/line.ts";
import { steadyNow } from "../steady-clock.ts";
import { addWarnings } from "./filled.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import { closing } from "./own-closes.ts";

const LOOK_MS = 250;
/** How long after the last one went the others are given up. */
const QUIET_MS = 6000;
const LONGEST_MS = 30_000;

interface Closing {
  ticket: number;
  symbol: string;
}

const ticketsOf = (list: unknown): { ticket: number }[] => (Array.isArray(list) ? list : []);

/**
 * The expert answers a request to close several positions once it has asked the broker for each. Waits until they are gone,
 * moves those that stay from the reply's `sent` to its `skipped`, tells the user of them, and answers what there is to say.
 */
export async function noteUnclosed(
  { broker, opts }: TradeGuard,
  { request, symbol }: StoredPreview,
  reply: TradeReply,
): Promise<Reason | undefined> {
  if (request.action !== "close_many") return undefined;
  const { sent, skipped } = reply;
  const asked = Array.isArray(sent)
    ? ticketsOf(sent).map(({ ticket }) => ticket)
    : request.tickets.split(",").map(Number);
  const open = await stillOpen(
    broker,
    asked.map((ticket) => ({ ticket, symbol })),
  );
  if (open.length === 0) return undefined;

  const tickets = open.map(({ ticket }) => ticket);
  if (Array.isArray(sent)) {
    reply.sent = ticketsOf(sent).filter(({ ticket }) => !tickets.includes(ticket));
    reply.skipped = [...ticketsOf(skipped), ...tickets.map((ticket) => ({ ticket, reason: "open" }))];
  }
  const why = [because("still_open", { tickets })];
  addWarnings(reply, why);
  opts.onTrouble?.({ event: "refused", symbol: [...new Set(open.map((one) => one.symbol))].join(", "), why });
  return why[0];
}

/**
 * How many of the positions of a closing whose answer was lost are known to be gone; none for any other request. Waits for
 * them as for those whose closing was answered.
 */
export async function closedUnanswered({ broker }: TradeGuard, { request, symbol }: StoredPreview) {
  const asked = closing(request);
  if (asked.length === 0) return undefined;
  const open = await stillOpen(
    broker,
    asked.map((ticket) => ({ ticket, symbol })),
  );
  return { closed: asked.length - open.length, open: open.length };
}

async function stillOpen(broker: Broker, asked: readonly Closing[]): Promise<readonly Closing[]> {
  const end = steadyNow() + LONGEST_MS;
  let quietEnd = steadyNow() + QUIET_MS;
  for (let open = asked; ; await sleep(LOOK_MS)) {
    const before = open.length;
    open = await lookFor(broker, open).catch(() => open);
    if (open.length < before) quietEnd = steadyNow() + QUIET_MS;
    if (open.length === 0 || steadyNow() >= Math.min(end, quietEnd)) return open;
  }
}

async function lookFor(broker: Broker, closing: readonly Closing[]): Promise<Closing[]> {
  const positions = await broker.getPositions();
  if (positions.length === 0) await assertGone(broker);
  const tickets = new Set(closing.map(({ ticket }) => ticket));
  return positions.filter(({ ticket }) => tickets.has(ticket));
}
