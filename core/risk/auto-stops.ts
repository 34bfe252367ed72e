import { errorText } from "../../shared/error-text.ts";
import { because, isFor, remarks, unfit } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { loosens } from "../analysis/changed-since.ts";
import { directionOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { blocksOf } from "../bridge/expert-words.ts";
import type { EaAutoRule, Position, TradeRequest } from "../bridge/records.ts";
import { going, isWrittenByAi, talkOf, theCall } from "../call/call.ts";
import type { AutoRequest, ExpertRule } from "../store/expert-rules.ts";
import type { ConfirmResult } from "./confirm.ts";
import { isUsersYes, REMEMBERED_MS } from "./declined.ts";
import type { TradeGuard } from "./guard.ts";
import { fixed } from "./volume.ts";

/** `lost`: the expert doesn't have it now, and gets it again as soon as it takes it. Until then it moves no stop. */
export interface KeptRule extends EaAutoRule {
  lost?: true;
}

/** The break-even and trailing rules that hold: all of them may move the stop of an open position. */
export async function keptRules({ audit, broker, opts }: TradeGuard): Promise<KeptRule[]> {
  const lost = audit.rules
    .inForce(opts.accountKey ?? "")
    .flatMap((rule) => (rule.action === "auto" && rule.strayed && !rule.removing && rule.setting !== true ? rule : []));
  const held = await broker.getAutoRules();
  const missing = lost.filter(({ id }) => !held.some(({ ticket }) => ticket === id));
  if (missing.length === 0) return held;
  const positions = await broker.getPositions();
  const back = missing.flatMap(({ id: ticket, be_trigger = 0, be_offset = 0, trail = 0 }) => {
    const position = positions.find((each) => each.ticket === ticket);
    return position ? { ticket, symbol: position.symbol, be_trigger, be_offset, trail, lost: true as const } : [];
  });
  return [...held, ...back];
}

/** Nothing where the terminal doesn't tell its rules: no change of a stop fails because of that. */
export const toldRules = (guard: TradeGuard): Promise<readonly EaAutoRule[] | undefined> =>
  guard.autoRules().catch(() => undefined);

export const knownRules = async (guard: TradeGuard): Promise<readonly EaAutoRule[]> => (await toldRules(guard)) ?? [];

/** Price distances that the expert keeps by itself; all 0 is no rule. */
export interface AutoRule {
  be_trigger?: number;
  be_offset?: number;
  trail?: number;
}

/** The rule that is meant for a position: of the one that it has, an AI gives only what is to change, and zeros to remove it. */
export async function changedRule(guard: TradeGuard, ticket: number, given: AutoRule): Promise<AutoRule> {
  if (!isWrittenByAi()) return given;
  if (Object.keys(given).length === 0) {
    throw unfit("give be_trigger, be_offset, trail or several of them (0 for all three removes the rule)");
  }
  const old = (await knownRules(guard)).find((rule) => rule.ticket === ticket);
  if (!old) return given;
  const { be_trigger = old.be_trigger, trail = old.trail } = given;
  return { be_trigger, be_offset: given.be_offset ?? (be_trigger ? old.be_offset : 0), trail };
}

export const isSameRule = (one: AutoRule, other: AutoRule): boolean =>
  (["be_trigger", "be_offset", "trail"] as const).every(
    (distance) => Math.abs((one[distance] ?? 0) - (other[distance] ?? 0)) <= NOISE,
  );

/**
 * Notes that a rule is being set or removed; without `leaving`, that this was refused. If the answer is lost, the lists show a
 * rule that the expert has, and it hasn't forgotten one that is gone.
 */
export function noteRuleChange({ audit, opts }: TradeGuard, request: TradeRequest, leaving?: true): void {
  if (request.action !== "auto") return;
  const account = opts.accountKey ?? "";
  try {
    if (request.be_trigger || request.trail) audit.rules.noteSetting(account, request, leaving);
    else audit.rules.noteRemoval(account, request.ticket, leaving);
  } catch (error) {
    opts.log?.("that an automatic stop is being changed could not be written down:", errorText(error));
  }
}

/**
 * Sets the rule that a position was to have from its opening on. Whoever has given it another one since, or has removed this
 * one, knows it better.
 */
export function setFirstRule(guard: TradeGuard, ticket: number, rule: AutoRule): Promise<ConfirmResult> {
  const takenOver = async () =>
    guard.audit.hasRemovedRule(guard.opts.accountKey ?? "", ticket)
      ? because("changed_since", { what: "automatic stop", now: 0 })
      : undefined;
  return going({ takenOver, signal: undefined }, async () =>
    guard.confirm((await guard.previewAuto(ticket, rule, {})).confirm_token),
  );
}

/** For an AI that changes a rule which its user has set themselves, or sets one where they have removed it. */
export function usersRuleWarnings(guard: TradeGuard, request: AutoRequest, old: AutoRule = {}): Reason[] {
  if (theCall().by.kind !== "ai") return [];
  const { ticket } = request;
  const users = guard.audit.usersRule(guard.opts.accountKey ?? "", ticket);
  if (!users || !isSameRule(users, old) || isSameRule(users, request)) return [];
  const { be_trigger, trail } = users;
  return [because("changes_users_auto_stop", { ticket, be_trigger, trail })];
}

/** An AI that sets a rule anew where its user has just removed it is told so once, instead. */
export function setsRemovedRule(guard: TradeGuard, request: AutoRequest): Reason[] {
  const { by, begun, agreed, arranged } = theCall();
  const { ticket, be_trigger, trail } = request;
  if (by.kind !== "ai" || agreed || arranged || isUsersYes() || !(be_trigger || trail)) return [];
  const users = guard.audit.usersRule(guard.opts.accountKey ?? "", ticket);
  const now = guard.now();
  if (!users || users.be_trigger || users.trail || now - users.at >= REMEMBERED_MS) return [];
  const call = JSON.stringify([talkOf(), "auto", ticket]);
  if (guard.toldFirst.knows(call, now, begun.told ?? 0, [users.at], 0)) return [];
  guard.toldFirst.tell(call, now, [users.at]);
  return [because("auto_stop_just_removed", { ticket })];
}

/** Where the rule wants the position's stop at this price, if that is nearer to the price than `sl` (0: none). */
export function wantedStop(
  { be_trigger, be_offset, trail }: Required<AutoRule>,
  { type, price_open }: Pick<Position, "type" | "price_open">,
  price: number,
  sl: number,
): number | undefined {
  const direction = directionOf(type);
  const isAbove = (level: number, other: number) => (level - other) * direction > NOISE;
  const hasGained = (distance: number) => distance > 0 && !isAbove(price_open + distance * direction, price);
  const stops = [
    ...(hasGained(be_trigger) ? [price_open + be_offset * direction] : []),
    ...(hasGained(trail) ? [price - trail * direction] : []),
  ].filter((stop) => sl === 0 || isAbove(stop, sl));
  return stops.sort((a, b) => (b - a) * direction)[0];
}

/** Whether the stop stands where the rule would put it, or better. */
export const isSecured = ({ type, sl, price_open }: Position, offset: number): boolean =>
  sl > 0 && directionOf(type) * (sl - price_open) >= offset - NOISE;

/** Whether a break-even can set in at all: a position whose target is no farther away closes before. */
export const setsInBeforeTarget = ({ type, tp, price_open }: Position, trigger: number): boolean =>
  tp === 0 || directionOf(type) * (tp - price_open) > trigger;

/** Whether the rule can still move the position's stop. A break-even that has moved it has done all that it was for. */
export const canMoveStop = (
  { trail, be_offset = 0 }: Pick<Extract<ExpertRule, { action: "auto" }>, "trail" | "be_offset">,
  position: Position,
): boolean => Boolean(trail) || !isSecured(position, be_offset);

/**
 * Where the expert's rule will want a stop that is loosened to `sl` (0: removed), now or once the price has gained enough;
 * nothing where it stays. The broker may still refuse the move.
 */
export function movedBackTo(
  rule: EaAutoRule,
  position: Position,
  priceNow: number,
  sl: number,
): { to: number; isNow: boolean } | undefined {
  if (sl > 0 && !loosens(position, sl)) return undefined;
  const now = wantedStop(rule, position, priceNow, sl);
  if (now !== undefined) return { to: now, isNow: true };
  const gains = [rule.be_trigger, rule.trail].filter((distance) => distance > 0).sort((a, b) => a - b);
  const begins = gains.map((distance) => position.price_open + distance * directionOf(position.type));
  const to = begins.map((price) => wantedStop(rule, position, price, sl)).find((stop) => stop !== undefined);
  return to === undefined ? undefined : { to, isNow: false };
}

/** A rule with its position, and where the position's stop belongs by now if it doesn't stand there. */
interface StandingStop<Rule extends EaAutoRule> {
  rule: Rule;
  position?: Position;
  belongsAt?: number;
}

/** The rules with their stops as they stand: the expert doesn't tell when the broker refuses to move one. */
export async function standingStops<Rule extends EaAutoRule>(
  guard: TradeGuard,
  rules: readonly Rule[],
): Promise<StandingStop<Rule>[]> {
  if (rules.length === 0) return [];
  const positions = await guard.broker.getPositions();
  return Promise.all(
    rules.map(async (rule) => {
      const position = positions.find(({ ticket }) => ticket === rule.ticket);
      if (!position) return { rule };
      const wanted = wantedStop(rule, position, position.price_current, position.sl);
      if (wanted === undefined) return { rule, position };
      // The broker rounds a stop to its ticks.
      const { tick_size } = await guard.broker.getSymbolInfo(rule.symbol);
      const isThere = Math.abs(wanted - position.sl) < tick_size;
      return { rule, position, belongsAt: isThere ? undefined : fixed(wanted, 8) };
    }),
  );
}

/** The same for AIs. */
export async function autoStops(guard: TradeGuard) {
  const stops = await standingStops(guard, await guard.autoRules());
  const blocks = stops.length > 0 ? blocksOf(await guard.broker.getTradeLimits()) : [];
  return stops.map(({ rule: { lost, ...told }, position, belongsAt }) => {
    const rule = { ...told, ...(blocks.length > 0 && remarks("blocked_by", blocks)) };
    if (!position) return rule;
    const { sl } = position;
    if (lost) {
      return { ...rule, sl, note: "the EA has lost this rule and moves no stop by it until the app has set it again" };
    }
    if (belongsAt === undefined) return { ...rule, sl };
    const note = `by this rule the stop belongs at ${belongsAt} now. If it still stands at ${sl} some seconds later, the broker refuses to move it: tell the user`;
    return { ...rule, sl, note };
  });
}

/** For several changes in one preview: how many of the stops the rules move back, and how many they move on. */
export function movedByRules(previews: readonly { why?: readonly Reason[] }[]): Reason[] {
  const back = previews.filter(({ why }) => isFor(why, "auto_stop_moves_back")).length;
  const on = previews.filter(({ why }) => isFor(why, "auto_stop_moves_on")).length;
  return [
    ...(back > 0 ? [because("auto_stops_move_back", { n: back })] : []),
    ...(on > 0 ? [because("auto_stops_move_on", { n: on })] : []),
  ];
}
