import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { NOISE } from "../analysis/round.ts";
import type { TradeRequest } from "../bridge/records.ts";
import type { Level } from "../broker/levels-seen.ts";
import { theCall } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";

type Change = Pick<Extract<TradeRequest, { action: "modify" }>, "ticket" | Level>;

const LEVELS = ["sl", "tp"] as const;
const LEFT = { sl: "stop_left_to_user", tp: "target_left_to_user" } as const;

const left = new WeakMap<TradeGuard, Set<string>>();

/** Whether the program no longer sets this level of the position's order, though the broker has left it out. */
export const isLeftToUser = (guard: TradeGuard, ticket: number, level: Level): boolean =>
  left.get(guard)?.has(`${level} ${ticket}`) === true;

/** The program sets these levels of the position's order no more. A full disk must not make a change look like a failed one. */
export function leaveToUser(guard: TradeGuard, ticket: number, levels: readonly Level[]): void {
  const { audit, opts } = guard;
  const known = left.get(guard) ?? new Set();
  left.set(guard, known);
  for (const level of levels) known.add(`${level} ${ticket}`);
  try {
    audit.owed.dropUnwanted(opts.accountKey ?? "", ticket, levels);
  } catch (error) {
    opts.log?.(`that the levels of ${ticket} are left to its user could not be noted:`, errorText(error));
  }
}

function owedTo({ audit, opts }: TradeGuard, ticket: number) {
  try {
    return audit.owed.missingLevels(opts.accountKey ?? "").find((one) => one.ticket === ticket);
  } catch (error) {
    opts.log?.(`what is still to be set on ${ticket} could not be read:`, errorText(error));
    return undefined;
  }
}

/**
 * Somebody has given a position other levels than those that its order had and the program still owes it, or has tried to
 * (`isRefused`). Those are theirs from now on; a level that they haven't touched is still set. Tells the user what the position
 * then lacks, and answers what it told.
 */
export function noteOwnLevels(guard: TradeGuard, change: Change, isRefused = false): Reason[] {
  const { opts } = guard;
  const { ticket } = change;
  const owed = owedTo(guard, ticket);
  if (!owed || (isRefused && guard.mode !== "LIVE")) return [];
  const others = LEVELS.filter(
    (level) => owed[level] > 0 && change[level] !== undefined && Math.abs(change[level] - owed[level]) > NOISE,
  );
  const isDesks = theCall().by.kind === "seat";
  if (others.length === 0 || (isDesks && isRefused)) return [];
  leaveToUser(guard, ticket, others);
  const lacking = others.filter((level) => isRefused || (level === "sl" && !change.sl));
  if (isDesks || lacking.length === 0) return [];
  const why = lacking.map((level) => because(LEFT[level], { ticket }));
  opts.onTrouble?.({ event: "warning", symbol: owed.symbol, why });
  return why;
}
