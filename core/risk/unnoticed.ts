import type { PreviewSubject, SentOrder } from "../../shared/orders.ts";
import { isAi, theCall } from "../call/call.ts";
import { type Sender, senderName, withSent } from "./also-sent.ts";

/** Within this time after an AI has sent an order, its user may not have seen it yet. */
const UNNOTICED_MS = 30_000;

/** The new orders that AIs have just sent on an account without a press of its user. */
export class UnnoticedOrders {
  #sent: { at: number; order: SentOrder }[] = [];

  note(by: Sender, order: SentOrder, now: number): void {
    if (by === "mt5" || !isAi(by) || theCall().by.kind === "owner") return;
    this.#sent = [...this.#lately(now), { at: now, order: { ...order, by: senderName(by) } }];
  }

  /** Those of the same symbol and side; `since` a time, if only these count. */
  like({ symbol, side }: PreviewSubject, now: number, since = Number.NEGATIVE_INFINITY): SentOrder[] {
    return this.#lately(now)
      .filter(({ at, order: { about } }) => at >= since && about.symbol === symbol && about.side === side)
      .reduce<SentOrder[]>((sent, { order }) => withSent(sent, order), []);
  }

  #lately(now: number) {
    return this.#sent.filter(({ at }) => now - at < UNNOTICED_MS);
  }
}
