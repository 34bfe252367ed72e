import { because, refuse } from "../../shared/refusals/refusals.ts";
import type { TeamCase, TeamNote } from "../../shared/team.ts";
import type { SymbolInfo, TradeReply } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { going } from "../call/call.ts";
import { ourTimeAt } from "../desks/find-order.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { majorReleases, symbolCurrencies } from "../risk/news.ts";
import type { Move } from "./moves/move.ts";
import type { News } from "./risk-checks.ts";
import { teamSource } from "./roles.ts";

/** What a piece of the desk's work on one case needs, while it is that account's turn. */
export interface Job {
  broker: Broker;
  guard: TradeGuard;
  /** The case as it is stored now. */
  read: () => TeamCase;
  notes: () => TeamNote[];
  move: (move: Move) => TeamCase;
  /** Tells whoever has opened the case that its user has ended what it entered. */
  declined: () => void;
  now: () => number;
  /** The pause between two looks for what was lost. */
  lostMs: number;
}

/**
 * Previews and confirms a real change, unless `isTaken` finds right before it leaves that it is no longer the team's to make.
 * Fails in simulation, where it would only be checked and seem done.
 */
export async function carryOut(
  { guard, read }: Job,
  preview: () => Promise<{ confirm_token: string }>,
  isTaken: () => Promise<boolean>,
): Promise<TradeReply> {
  const { id } = read();
  const takenOver = async () => ((await isTaken()) ? because("case_taken_over", { number: id }) : undefined);
  const send = async () => guard.confirm((await preview()).confirm_token);
  const answer =
    guard.mode === "LIVE" ? await going({ takenOver, plannedBy: teamSource("executor", id) }, send) : undefined;
  if (!answer?.executed) throw refuse("simulation_on");
  return answer.result;
}

/**
 * When this happened at the broker (ms of ours), whose terminal may have been away since. `time` is its broker's; what isn't known
 * counts as just happened. `sentAt`: nothing of the case can have happened before.
 */
export async function momentOf({ broker, now }: Job, time: number | undefined, sentAt: string): Promise<number> {
  if (time === undefined) return now();
  const at = ourTimeAt(time, await broker.getAccount(), now());
  // A time that can't be read is none.
  return Math.min(Math.max(at, Date.parse(sentAt)), now()) || now();
}

/** The major releases for a symbol within so many minutes, the nearest first; nothing where the calendar is empty. */
export async function newsAhead(broker: Broker, info: SymbolInfo, minutes: number): Promise<News[] | undefined> {
  const currencies = symbolCurrencies(info);
  if (currencies.length === 0) return [];
  const { server_time: from } = await broker.getAccount();
  const events = await majorReleases(broker, currencies, from, [from, from + minutes * 60]);
  return events
    ?.map((event) => ({ ...event, minutes: Math.max(0, Math.round((event.time - from) / 60)) }))
    .sort((a, b) => a.time - b.time);
}
