import { serverUtcOffsetHours } from "../broker/server-time.ts";
import { metSince } from "../desks/void-level.ts";
import { ct } from "../text/ct.ts";
import type { Job } from "./job.ts";
import { end } from "./moves/turns.ts";

/**
 * Ends an approved case whose stop the price has met since its plan was made, though it may have come back: the trade
 * would be over by now. A breakout hasn't begun before its entry.
 */
export async function endIfStopMet({ broker, read, notes, move, now }: Job): Promise<boolean> {
  const { plan, symbol } = read();
  const planned = notes().findLast(({ kind }) => kind === "plan");
  if (!plan || !planned || plan.order_type === "stop") return false;
  const made = Date.parse(planned.at);
  const { server_time } = await broker.getAccount();
  const from = made / 1000 + serverUtcOffsetHours(server_time, now()) * 3600;
  const idea = { symbol, side: plan.side === "BUY" ? "buy" : "sell", void_beyond: plan.sl } as const;
  const sl = await metSince(broker, idea, from, now() - made);
  if (sl === undefined || read().status !== "approved") return false;
  move(end("expired", ct("Harga sudah menyentuh SL rencana ini ({sl}), jadi ordernya tidak dikirim.", { sl })));
  return true;
}
