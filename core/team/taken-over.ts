import type { PendingOrder, Position } from "../bridge/records.ts";
import { canBeByRule } from "../risk/moved-by-rule.ts";
import { wasOrderMoved } from "./entry-moved.ts";
import type { Job } from "./job.ts";
import { atBroker, type PlannedCase, type SentCase, setBy, userMovedOrder } from "./readings.ts";

/** Whether anybody but the team has changed one of these positions. */
export async function isTakenOver(job: Job, one: PlannedCase, positions: readonly Position[]): Promise<boolean> {
  const { audit } = job.guard;
  const isUsers = (position: Position) =>
    audit.isMovedByOthers(position.ticket, one.account) || setBy(one, position) === "user";
  if (positions.some(isUsers)) return true;
  const tightened = positions.filter((position) => setBy(one, position) === "rule or user");
  if (tightened.length === 0) return false;
  const { breakeven_at = 0, trail_distance = 0 } = one.plan;
  const rule = { be_trigger: breakeven_at, trail: trail_distance };
  // The expert may have lost the plan's rule, but not before it was set.
  const planned = (ticket: number) => (one.hand.ruled?.includes(ticket) ? rule : undefined);
  return !(await canBeByRule(job.guard, tightened, planned));
}

interface Entries {
  orders: PendingOrder[];
  positions: Position[];
}

/** Whether anybody but the team has changed one of the case's orders, whether it still waits or has filled since. */
export async function areOrdersMoved(job: Job, one: SentCase, { orders, positions }: Entries): Promise<boolean> {
  if (userMovedOrder(one, orders, positions)) return true;
  for (const position of positions) if (await wasOrderMoved(job, one, position)) return true;
  return false;
}

/** What these tickets are at the broker in this moment. Orders first: one that fills between the two reads is still found. */
async function entriesNow({ broker }: Job, tickets: readonly number[]): Promise<Entries> {
  await broker.prime({});
  const ours = ({ ticket }: { ticket: number }) => tickets.includes(ticket);
  return {
    orders: (await broker.getPendingOrders()).filter(ours),
    positions: (await broker.getPositions()).filter(ours),
  };
}

/** Whoever changes an order or a position of a case has taken all of it over. */
export async function isCaseTaken(job: Job): Promise<boolean> {
  const one = job.read();
  if (!atBroker(one)) return true;
  const now = await entriesNow(job, one.execution.tickets);
  return (await areOrdersMoved(job, one, now)) || isTakenOver(job, one, now.positions);
}

/** A position as it was seen; one that the team has just opened has the levels of the plan. */
export type Opened = Position | (Pick<Position, "ticket"> & { sl?: undefined; tp?: undefined });

/**
 * Whether this one position was changed since it was seen. It may have differed from the plan before, when its order was
 * changed: then it is owed the plan's rule all the same.
 */
export async function isTakenSince(job: Job, one: PlannedCase, { ticket, sl, tp }: Opened): Promise<boolean> {
  const { positions } = await entriesNow(job, [ticket]);
  const changed = positions.filter((now) => now.sl !== sl || now.tp !== tp);
  return job.guard.audit.isMovedByOthers(ticket, one.account) || isTakenOver(job, one, changed);
}
