import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { closedFor, inTimeOrder, isClosing } from "../analysis/deals.ts";
import { NOISE } from "../analysis/round.ts";
import { exact, sum } from "../analysis/sum.ts";
import type { Deal, Position } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import type { TradeGuard } from "./guard.ts";
import type { AskedPart } from "./previews/prepared.ts";

/** No close waits longer to learn of earlier ones. */
const LOOK_MS = 3000;

/** Not every expert tells who has closed something: without a reason it may have been the expert. */
const isByExpert = (deal: Deal): boolean => (closedFor(deal) ?? "EXPERT") === "EXPERT";

/**
 * The lots that a close whose answer was lost has closed itself, by position: a stop may have closed it since, its user in MT5,
 * or another request. `held`: what each held before. Undefined while that can't be told, as deals may be listed late and
 * another close may still be on its way.
 */
export async function closedItself(
  guard: TradeGuard,
  token: string,
  held: ReadonlyMap<number, number>,
  open: readonly Position[],
): Promise<ReadonlyMap<number, number> | undefined> {
  const { audit, broker, closes, opts } = guard;
  const goneOf = (ticket: number) => held.get(ticket)! - (open.find((one) => one.ticket === ticket)?.volume ?? 0);
  const isAnyGone = [...held.keys()].some((ticket) => goneOf(ticket) > NOISE);
  const latest = isAnyGone ? inTimeOrder(await broker.getHistory(HISTORY_DAYS)).toReversed() : [];
  const lots = new Map<number, number>();
  for (const ticket of held.keys()) {
    const since: Deal[] = [];
    let gone = goneOf(ticket);
    for (const deal of latest) {
      if (gone <= NOISE) break;
      if (deal.position_id !== ticket || !isClosing(deal)) continue;
      since.push(deal);
      gone -= deal.volume;
    }
    const isOut = (other: string) => other !== token && audit.of(other).every(({ outcome }) => outcome === "previewed");
    if (gone > NOISE || closes.justAsked(ticket, guard.now()).some(isOut)) return undefined;
    const answered = audit.endedBeside(token, opts.accountKey ?? "", ticket, "close");
    const named = answered.flatMap(({ deal, deals }) => deals ?? deal ?? []);
    // An answer to the close of several names no deals: its own came last.
    const unnamed = answered.filter(({ deal, deals }) => !(deals ?? deal)).length;
    const own = since.filter((deal) => isByExpert(deal) && !named.includes(deal.ticket)).slice(unnamed);
    lots.set(ticket, exact(sum(own, ({ volume }) => volume)));
  }
  return lots;
}

/** What whoever closes this position, or a part of it, must know of closes before that had no answer. */
export async function lostCloseWarnings(guard: TradeGuard, position: Position, part?: AskedPart): Promise<Reason[]> {
  const { closes, opts } = guard;
  const lost = closes.lastLost(position.ticket);
  const read = async () => {
    if (!lost || position.volume >= lost.held - NOISE) return false;
    const lots = await closedItself(guard, lost.token, new Map([[lost.ticket, lost.held]]), [position]);
    return lots && lots.get(lost.ticket)! > NOISE;
  };
  const isThrough = await Promise.race([read(), sleep(LOOK_MS, undefined, { ref: false })]).catch((error) => {
    opts.log?.("what became of a lost close could not be read:", errorText(error));
    return undefined;
  });
  return closes.lostWarnings(position, lost, isThrough, part);
}
