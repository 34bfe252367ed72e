import { setTimeout as sleep } from "node:timers/promises";
import { recordOf } from "../../shared/is-record.ts";
import { allClosed } from "../analysis/deals.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { hasItsBroker } from "../broker/line.ts";
import type { Runtime } from "../runtime.ts";
import { sentOn } from "./maybe-sent.ts";
import type { ConditionalRow } from "./outcome.ts";

/** A list of automations waits no longer for a slow terminal. */
const LOOK_MS = 1000;

/** How a limit or stop order stands that was sent; "gone" if it was cancelled or has expired, or closed too long ago. */
export type Standing = "waiting" | "open" | "closed" | "gone";

function waitingTicket({ status, data }: ConditionalRow): number | undefined {
  const { order } = recordOf(data.result);
  return status === "sent" && data.order.type !== "market" && typeof order === "number" ? order : undefined;
}

/**
 * How the orders of these rows stand that were to wait at the broker, by the row's id. Those are left out of which the
 * terminal tells nothing now. Runs in the account's context.
 */
export async function standingOrders(rt: Runtime, rows: readonly ConditionalRow[]): Promise<Map<number, Standing>> {
  const { key, broker } = rt.account();
  const sent = rows.flatMap((row) => {
    const ticket = sentOn(row) === key ? waitingTicket(row) : undefined;
    return ticket === undefined ? [] : [{ id: row.id, ticket }];
  });
  const none = new Map<number, Standing>();
  if (sent.length === 0) return none;
  const look = async () => {
    // In this order, one that moves on between two reads is still found.
    const waiting = new Set((await broker.getPendingOrders()).map(({ ticket }) => ticket));
    const open = new Set((await broker.getPositions()).map(({ ticket }) => ticket));
    const isOver = sent.some(({ ticket }) => !waiting.has(ticket) && !open.has(ticket));
    const deals = isOver ? await broker.getHistory(HISTORY_DAYS) : [];
    if (!(await hasItsBroker(broker))) return none;
    const standing = (ticket: number): Standing => {
      if (open.has(ticket)) return "open";
      if (waiting.has(ticket)) return "waiting";
      const own = deals.filter(({ position_id }) => position_id === ticket);
      if (own.length === 0) return "gone";
      return allClosed(own) ? "closed" : "open";
    };
    return new Map(sent.map(({ id, ticket }) => [id, standing(ticket)]));
  };
  return Promise.race([look().catch(() => none), sleep(LOOK_MS, none, { ref: false })]);
}
