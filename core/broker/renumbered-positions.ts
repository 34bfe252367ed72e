import { isRecord } from "../../shared/is-record.ts";
import type { TradeReply, TradeRequest } from "../bridge/records.ts";

/**
 * The positions of an account that have another ticket in the terminal than the one under which they were opened: a broker may
 * change it, as when it charges the swap overnight. Their deals keep the first, and so does this program in all that it knows.
 */
export class RenumberedPositions {
  /** By the first ticket. */
  readonly #now = new Map<number, number>();
  /** By each ticket that came later. */
  readonly #first = new Map<number, number>();

  note(first: number, now: number): void {
    this.#now.set(first, now);
    this.#first.set(now, first);
  }

  ticketNow(ticket: number): number {
    return this.#now.get(ticket) ?? ticket;
  }

  /** What the terminal lists by tickets. What it still keeps for an earlier ticket of a position is for nothing any more. */
  asOpened<T extends { ticket: number }>(listed: T[]): T[] {
    if (this.#now.size === 0) return listed;
    return listed.flatMap((one) => {
      if (!isRecord(one)) return one;
      const first = this.#first.get(one.ticket) ?? one.ticket;
      if (this.ticketNow(first) !== one.ticket) return [];
      return first === one.ticket ? one : { ...one, ticket: first };
    });
  }

  requestNow(request: TradeRequest): TradeRequest {
    if (this.#now.size === 0) return request;
    if ("ticket" in request) return { ...request, ticket: this.ticketNow(request.ticket) };
    if (!("tickets" in request)) return request;
    const tickets = request.tickets.split(",").map((ticket) => this.ticketNow(Number(ticket)));
    return { ...request, tickets: tickets.join(",") };
  }

  /** The answer to a request for several positions names each. */
  replyAsOpened<T extends TradeReply | undefined>(reply: T): T {
    if (this.#now.size === 0 || !isRecord(reply)) return reply;
    const lists = ["sent", "skipped"].flatMap((name) => {
      const list = reply[name];
      return Array.isArray(list) ? [[name, this.asOpened(list)]] : [];
    });
    return { ...reply, ...Object.fromEntries(lists) };
  }
}
