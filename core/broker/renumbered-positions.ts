import { isRecord } from "../../shared/is-record.ts";
import type { Position, TradeReply, TradeRequest } from "../bridge/records.ts";

/** What names several positions, with commas, by other tickets of theirs: each once. */
export const withTickets = (tickets: string, of: (ticket: number) => number): string =>
  [...new Set(tickets.split(",").map((ticket) => of(Number(ticket))))].join(",");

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

  /** Of the position that has, or had, this ticket. */
  firstTicket(ticket: number): number {
    return this.#first.get(ticket) ?? ticket;
  }

  ticketNow(ticket: number): number {
    const first = this.firstTicket(ticket);
    return this.#now.get(first) ?? first;
  }

  /**
   * These positions or orders are there under their own tickets. What still waited of an order fills under the ticket that its
   * first position had, and that one goes by its later ticket from then on.
   */
  tellApart(listed: readonly { ticket: number }[]): void {
    if (this.#now.size === 0) return;
    for (const one of listed) {
      if (!isRecord(one) || this.ticketNow(one.ticket) === one.ticket) continue;
      const first = this.firstTicket(one.ticket);
      this.#now.delete(first);
      for (const [later, of] of this.#first) if (of === first) this.#first.delete(later);
    }
  }

  /** What the terminal lists by tickets. What it still keeps for an earlier ticket of a position is for nothing any more. */
  asOpened<T extends { ticket: number }>(listed: T[]): T[] {
    if (this.#now.size === 0) return listed;
    return listed.flatMap((one) => {
      if (!isRecord(one)) return one;
      const first = this.firstTicket(one.ticket);
      if (this.ticketNow(first) !== one.ticket) return [];
      return first === one.ticket ? one : { ...one, ticket: first };
    });
  }

  /** The same for positions, which are asked for by either ticket. */
  positionsAsOpened(listed: Position[]): Position[] {
    this.tellApart(listed);
    return this.asOpened(listed).map((one) => {
      const now = this.#now.get(one?.ticket);
      return now === undefined ? one : { ...one, mt5_ticket: now };
    });
  }

  requestNow(request: TradeRequest): TradeRequest {
    if (this.#now.size === 0) return request;
    if ("ticket" in request) return { ...request, ticket: this.ticketNow(request.ticket) };
    if (!("tickets" in request)) return request;
    return { ...request, tickets: withTickets(request.tickets, (ticket) => this.ticketNow(ticket)) };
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
