import { errorText } from "../../shared/error-text.ts";
import type { PendingOrder, Position } from "../bridge/records.ts";
import type { AccountReads } from "../broker/broker.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import type { TradeGuard } from "./guard.ts";
import { owns } from "./ownership.ts";

const HOUR_MS = 3_600_000;
/** The log's first entry may be an order, which is written there once it is answered. */
const ANSWERED_MS = 5000;

type Surroundings = Pick<TradeGuard, "audit" | "opts" | "now" | "timeOfDay" | "unsure" | "closes" | "mode" | "limits">;

interface Sent {
  at: number;
  simulated: boolean;
}

/** The new orders of one account that went out, or may have, and those of the simulation. */
export class SentOrders {
  readonly #guard: Surroundings;
  /** When those of the last hour went out, the ones before the program's start included. */
  #orders: Sent[];
  #count = 0;
  /** Where the log is too new to tell of the whole hour: what was sent before then only MT5 knows. */
  #loggedFrom: number | undefined;

  constructor(guard: Surroundings) {
    this.#guard = guard;
    this.#orders = sentBefore(guard);
    const clock = guard.timeOfDay();
    const began = guard.audit.began();
    const from = began === undefined ? clock : began - ANSWERED_MS;
    if (from > clock - HOUR_MS) this.#loggedFrom = from;
  }

  /**
   * Counts what was sent before the log was lost, as far as MT5 tells of it: not what was cancelled before it filled. `own`: what
   * this program has there.
   */
  async recall(own: { positions: Position[]; orders: PendingOrder[] }, reads: AccountReads): Promise<void> {
    if (this.#loggedFrom === undefined || this.#guard.limits.max_orders_per_hour === null) return;
    const [account, deals] = await Promise.all([reads.getAccount(), reads.getHistory(HISTORY_DAYS)]);
    const until = this.#loggedFrom;
    if (until === undefined || account.broker_connected === false) return;
    this.#loggedFrom = undefined;
    const opened = new Map<number, number>();
    for (const deal of deals) {
      if (deal.entry === "IN" && owns(this.#guard, deal)) opened.set(deal.position_id, deal.time);
    }
    for (const { ticket, time } of own.positions) opened.set(ticket, time);
    for (const { ticket, time_setup } of own.orders) opened.set(ticket, time_setup);
    for (const time of opened.values()) {
      const ago = Math.max(0, account.server_time - time) * 1000;
      if (this.#guard.timeOfDay() - ago < until) this.#orders.push({ at: this.#guard.now() - ago, simulated: false });
    }
  }

  /** Since the program's start. */
  get count(): number {
    return this.#count;
  }

  /** The simulation counts its own orders too, so that a limit can be practised; they use up no real one. */
  lastHour(): number {
    return this.#ofLastHour().length;
  }

  #ofLastHour(): Sent[] {
    const since = this.#guard.now() - HOUR_MS;
    this.#orders = this.#orders.filter(({ at }) => at > since);
    return this.#orders.filter(({ simulated }) => !simulated || this.#guard.mode === "DRY_RUN");
  }

  /** How long until the hour has room for another order; 0 while it has some. */
  untilRoom(most: number): number {
    const sent = this.#ofLastHour().map(({ at }) => at);
    if (sent.length < most) return 0;
    return sent.sort((a, b) => a - b)[sent.length - most] + HOUR_MS - this.#guard.now();
  }

  /** `sentAt` is the time of day (ms) of an order that went out a while ago. */
  add(simulated = false, sentAt?: number): void {
    this.#count += 1;
    const ago = sentAt === undefined ? 0 : Math.max(0, this.#guard.timeOfDay() - sentAt);
    this.#orders.push({ at: this.#guard.now() - ago, simulated });
  }
}

/** What the audit log knows of the last hour: neither a restart nor a kill may lift a limit. */
function sentBefore(guard: Surroundings): Sent[] {
  const { accountKey, log } = guard.opts;
  if (!accountKey) return [];
  const now = guard.now();
  const clock = guard.timeOfDay();
  try {
    guard.audit.outgoing.giveUp(accountKey);
  } catch (error) {
    log?.("the orders that were out at the program's end could not be written down:", errorText(error));
  }
  try {
    guard.closes.recover(guard.audit.lost.closes(accountKey, HOUR_MS));
    const orders = guard.audit.opened(accountKey, HOUR_MS);
    const steady = (at: number) => now - Math.max(0, clock - at);
    const lost = orders.flatMap((order) =>
      order.lost && !guard.audit.lost.neverCame(order.lost.token) ? order.lost : [],
    );
    const found = guard.audit.sentWith(
      lost.map(({ token }) => token),
      accountKey,
    );
    const withTickets = lost.map((order) => ({ ...order, ticket: found.get(order.token) ?? undefined }));
    guard.unsure.recover(withTickets, guard.audit.lost.told(accountKey), now);
    return orders.map(({ at, simulated }) => ({ at: steady(at), simulated }));
  } catch (error) {
    log?.("the orders of the last hour could not be read from the audit log:", errorText(error));
    return [];
  }
}
