import { randomBytes } from "node:crypto";
import { errorText } from "../../shared/error-text.ts";
import { because, isFor, Refusal, reasonsOf, refusedFor, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { fateOf, type OrderFate, type Problem } from "../../shared/result.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import { directionOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { exact, sum } from "../analysis/sum.ts";
import { RETCODE_INVALID_EXPIRATION, retcodeOf } from "../bridge/no-answer.ts";
import type { Side, SymbolInfo, TradeReply } from "../bridge/records.ts";
import { resolveSymbol } from "../broker/symbol-names.ts";
import { byAi, going, theCall } from "../call/call.ts";
import type { BracketUnderWay } from "../store/outgoing-orders.ts";
import { setFirstRule } from "./auto-stops.ts";
import { type BracketSending, Come, giveLevels } from "./bundles/end-sending.ts";
import { closeLate } from "./bundles/ended-outside.ts";
import { joinTarget } from "./bundles/grid-target.ts";
import { asRest, hasLeft } from "./bundles/step-outcome.ts";
import { announce, arrived } from "./bundles/under-way.ts";
import { restRiskProblems } from "./change.ts";
import { entriesLimit, roomProblems } from "./checks.ts";
import type { ConfirmResult } from "./confirm.ts";
import { distanceProblems, levelProblems, unreachedProblems } from "./distances.ts";
import { entryPrice } from "./entry-price.ts";
import { jointFate } from "./fate.ts";
import { noteFilled } from "./filled.ts";
import type { Asked, TradeGuard } from "./guard.ts";
import { riskProblems } from "./loss.ts";
import { bareProblems, completeOpened, whyClosed } from "./missing-levels.ts";
import { ruleOnTicks } from "./off-tick.ts";
import type { StoredPreview } from "./open-previews.ts";
import { moveOverdueStops } from "./overdue-stops.ts";
import { entriesBeforeOrder, unclosed } from "./ownership.ts";
import { guardPersistence } from "./persistence.ts";
import { DEFAULT_COMMENT } from "./previews/new-order.ts";
import { autoProblems } from "./previews/position.ts";
import { fixed, floorToStep, splitLot } from "./volume.ts";
import { SLACK } from "./worst-for-risk.ts";

export interface BracketRequest {
  symbol: string;
  side: Side;
  type?: "market" | "limit" | "stop";
  price?: number;
  /** Of all orders together. */
  volume: number;
  sl?: number;
  /** As for a single order. That of the click holds the first one: the others follow it. */
  worst_price?: number;
  by_risk?: boolean;
  clicked_price?: number;
  /** One order for each target. */
  tps: readonly number[];
  comment?: string;
  /** For waiting orders. If the symbol takes none that expire, they are sent without an end. */
  expires_in_minutes?: number;
  be_trigger?: number;
  be_offset?: number;
  /** Its caller is a desk: it notes on disk what it sends, and finds out by itself what a kill has cut short. */
  noted?: true;
}

interface BracketLeg extends Partial<Problem> {
  /** Counts from 1. */
  target: number;
  volume: number;
  tp: number;
  sent: boolean;
  fate?: OrderFate;
  result?: TradeReply;
  note?: string;
  break_even?: { be_trigger: number; be_offset: number };
}

export interface Bracket {
  mode: ExecutionMode;
  executed: boolean;
  fate?: OrderFate;
  symbol: string;
  side: Side;
  type: "market" | "limit" | "stop";
  sl?: number;
  total_volume: number;
  legs: BracketLeg[];
  warning?: string;
  /** What its user must know of the orders: which ones are missing, and what opened otherwise than asked for. */
  why?: readonly Reason[];
  break_even_notes?: string[];
  note?: string;
}

/** Of what a preview warns of, its AI reads this in the answer: the order isn't held for it, or only once. */
const TOLD_AFTER = [
  "near_margin_call",
  "near_margin_call_in_money",
  "order_margin_short",
  "joins_grid",
  "news_unread",
  "fills_outside_hours",
  "fills_in_news_pause",
  "netting_untold",
  "opposite_held",
  "opposite_filled",
  "opposite_waits",
] as const;

/** What each of its orders gets. Throws what is wrong with all of them together. */
export async function splitBracket(guard: TradeGuard, asked: BracketRequest) {
  const symbol = await resolveSymbol(guard.broker, asked.symbol);
  await guard.broker.prime({ symbol });
  const info = await guard.broker.getSymbolInfo(symbol);
  const request = ruleOnTicks(asked, info);
  const earlier = sentBefore(guard, request, info);
  const volumes = await legVolumes(guard, request, symbol, earlier?.tickets);
  return { symbol, info, request, earlier, volumes };
}

/** One entry with one stop and several targets. Every order is previewed before the first one is sent. */
export async function placeBracket(guard: TradeGuard, asked: BracketRequest): Promise<Bracket> {
  const { era, mode } = guard;
  const { side, type = "market", price, worst_price, by_risk, sl, tps, comment } = asked;
  const { symbol, info, request, earlier, volumes } = await splitBracket(guard, asked);
  const { server_time } = await guard.broker.getAccount();

  const token = randomBytes(8).toString("hex");
  const tokens: string[] = [];
  const previews: StoredPreview[] = [];
  const legs: BracketLeg[] = [];
  const whole: BracketSending = { tickets: new Come(), coming: () => previews.slice(legs.length) };
  let { expires_in_minutes } = request;
  let warned: readonly Reason[] | undefined;
  async function previewLeg(i: number): Promise<void> {
    // The first one answers for all, so that none is left out once others are open.
    const { be_trigger, be_offset, clicked_price } = request;
    const rule = type === "market" ? { be_trigger, be_offset } : undefined;
    const first = i === 0 && { unread: request.volume, clicked_price, rule };
    const own = { volume: volumes[i], tp: tps[i], bracket: earlier?.bracket ?? token, ...first };
    const leg = { symbol, side, type, price, worst_price, by_risk, sl, comment, ...own };
    const preview = await guard.previewOpen({ ...leg, expires_in_minutes }).catch((error) => {
      const takesNoEnd = retcodeOf(errorText(error)) === RETCODE_INVALID_EXPIRATION;
      if (expires_in_minutes === undefined || !takesNoEnd) throw error;
      expires_in_minutes = undefined;
      return guard.previewOpen(leg);
    });
    tokens[i] = preview.confirm_token;
    if (i === 0) warned = preview.why;
    previews[i] = guard.previews.find(tokens[i]) as StoredPreview;
    if (whole.levels) giveLevels(previews[i], whole.levels);
  }
  for (const i of tps.keys()) await previewLeg(i);
  guard.assertEra(era);

  const row = { token, action: "bracket", symbol, account: guard.opts.account() };
  const isNoted = mode === "LIVE" && !request.noted;
  const note = () => isNoted && announce(guard, { ...row, request: underWay(request, server_time, tokens) }, true);
  guard.previews.sending(row.token);
  note();

  const call = theCall();
  const revoked = () => whole.declined ?? call.revoked?.();

  /** Why the entry goes no further than the orders that are open. */
  async function laterProblems(i: number): Promise<Reason[]> {
    const opened = legs.flatMap(({ result }) => result?.order ?? []);
    const bare = await bareProblems(guard, opened);
    const problems = [...bare, ...stoppedOut(guard, opened, previews[i])];
    return problems.length > 0 ? problems : grownRisk(guard, request, symbol, earlier?.tickets);
  }

  /** The first attempt spends the token, so another one needs a new preview. */
  async function confirmLeg(i: number): Promise<ConfirmResult> {
    if (!guard.has(tokens[i])) {
      // Other limits were saved meanwhile, by which all of it is one trade, too.
      const risky = era === guard.era ? [] : await wholeRiskProblems(guard, request, info, earlier?.tickets);
      if (risky.length > 0) throw guard.refusal({ action: "bracket", ...request }, symbol, risky);
      await previewLeg(i);
      note();
    }
    if (!guard.previews.isOfMode(era)) guard.assertEra(era);
    const problems = i > 0 && type === "market" ? await laterProblems(i) : [];
    if (problems.length > 0) throw guard.refusal({ action: "bracket", ...request }, symbol, problems);
    const confirm = async () => {
      const answer = await guard.confirm(tokens[i]);
      if (answer.result.order) whole.tickets.set(answer.result.order, volumes[i]);
      return answer;
    };
    const leaving = going({ revoked }, confirm);
    whole.leaving = leaving;
    return leaving;
  }

  // A terminal that is gone for some seconds must not leave half a bracket.
  const persist = guardPersistence(guard);
  let failure: readonly Reason[] | undefined;
  /** Each position gets its rule as soon as it is open, beside the orders that follow. */
  const ruling: Promise<Unruled | undefined>[] = [];
  const sendLegs = async () => {
    for (const [i, tp] of tps.entries()) {
      const leg = { target: i + 1, volume: volumes[i], tp };
      if (failure !== undefined) {
        legs.push({ ...leg, sent: false, note: "not sent: an earlier leg failed" });
        continue;
      }
      try {
        const { executed, fate, result } = await persist(() => confirmLeg(i));
        legs.push({ ...leg, sent: executed, ...(fate && { fate }), result });
      } catch (error) {
        const problem = { error: errorText(error), why: reasonsOf(error) };
        legs.push(asRest({ ...leg, sent: false, fate: fateOf(error), ...problem }, legs));
        failure = legs[i].why;
      }
      if (mode === "LIVE") ruling.push(setBreakEven(guard, request, legs[i]));
    }
  };
  guard.brackets.add(whole);
  whole.sending = sendLegs();
  await whole.sending;
  guard.brackets.delete(whole);
  if (failure !== undefined) guard.previews.discard(tokens);
  // Its caller reads no answer.
  if (failure && isFor(failure, "caller_gone") && hasLeft(legs)) {
    guard.opts.onTrouble?.({ event: "warning", symbol, why: [unsentReason(legs, failure)] });
  }
  if (failure && !hasLeft(legs) && isFor(failure, "order_unmeant", "declined_ask_first")) {
    if (isNoted) arrived(guard, row.token);
    throw new Refusal(failure);
  }

  const unruled = (await Promise.all(ruling)).filter((one) => one !== undefined);
  const bare = unruled.flatMap(({ owed }) => owed ?? []);
  const ruled = legs.flatMap(({ break_even, result }) => (break_even && result?.order) || []);
  const overdue = await moveOverdueStops(guard, ruled, request);
  const notes = [
    ...unsetBreakEven(request, mode),
    ...unruled.map(({ note }) => note),
    ...overdue.map(({ reason }) => toAi(reason)),
    ...lateBreakEven(request, info, legs),
  ];
  if (isNoted && bare.length > 0) {
    const owed = bare.map(({ target }) => tokens[target - 1]);
    announce(guard, { ...row, action: "late_rules", request: underWay(request, server_time, tokens, owed) }, false);
  } else if (isNoted) arrived(guard, row.token);
  const live = mode === "LIVE";
  const carried = legs.flatMap(({ result }, i) => {
    const { request: order, worst: worst_price } = previews[i];
    return result && order.action === "open" ? { reply: result, order: { ...order, worst_price } } : [];
  });
  const [late, filled, unjoined] = await Promise.all([
    live && type === "market" && !whole.declined ? closeLate(guard, symbol, whole) : [],
    live ? noteFilled(guard, carried) : [],
    live && hasLeft(legs) ? joinTarget(guard, symbol, comment) : [],
  ]);
  const why = [
    ...(failure ? [unsentReason(legs, failure)] : []),
    ...(whole.changed ? [whole.changed] : []),
    ...late,
    ...filled,
    ...unjoined,
    ...(call.by.kind === "ai" ? (warned ?? []).filter((reason) => isFor([reason], ...TOLD_AFTER)) : []),
    ...((legs[0].sent && previews[0].addedTo) || []),
  ];
  const warning = why.map(toAi).join("; ");
  return {
    mode,
    executed: live && legs.some((leg) => leg.sent),
    ...(live && { fate: jointFate(legs) }),
    symbol,
    side,
    type,
    sl,
    total_volume: fixed(
      volumes.reduce((sum, volume) => sum + volume, 0),
      8,
    ),
    legs,
    ...(warning && { warning }),
    ...(why.length > 0 && { why }),
    ...(notes.length > 0 && { break_even_notes: notes }),
    ...(!live && failure === undefined && { note: "DRY_RUN: the broker accepted every leg, but nothing was sent." }),
  };
}

/** After a lost answer that order may have left: only those after it are surely missing. */
function unsentReason(legs: readonly BracketLeg[], why: readonly Reason[]): Reason {
  const missing = legs.filter(({ result, fate }) => !result && fate !== "unknown");
  const volume = exact(sum(missing, (leg) => leg.volume));
  // Whoever has ended it doesn't want the rest.
  const isWanted = hasLeft(legs) && missing.length > 0 && !isFor(why, "targets_ended_early", "ended_in_mt5");
  const isOver = isFor(why, "risk_above_limit", "risk_above_limit_now", "targets_risk_with_rest");
  const tooMany = isFor(why, "price_left_risk") && ({ too_many: true } as const);
  const rest = isWanted && !isOver && { rest: { volume, tps: missing.map(({ tp }) => tp), ...tooMany } };
  const unsure = legs.filter(({ fate }) => fate === "unknown").length;
  const counts = { n: legs.length, unsent: missing.length, ...(unsure > 0 && { unsure }) };
  return because("targets_unsent", { ...counts, why, ...rest, ...(isWanted && isOver && { over_limit: true }) });
}

/** `of`: the tokens of those of its orders that it is about. */
function underWay(
  request: BracketRequest,
  server_time: number,
  tokens: readonly string[],
  of = tokens,
): BracketUnderWay {
  const { side, type = "market", tps, comment = DEFAULT_COMMENT, be_trigger = 0, be_offset = 0 } = request;
  return {
    ...{ side, comment, server_time, waits: type !== "market" },
    legs: tps.map((tp, i) => ({ token: tokens[i], tp })).filter(({ token }) => of.includes(token)),
    ...(byAi() && { by_ai: true }),
    ...(be_trigger > 0 && { break_even: { be_trigger, be_offset } }),
  };
}

/** The volume of each order. Throws if the limits don't allow that many orders. */
async function legVolumes(
  guard: TradeGuard,
  request: BracketRequest,
  symbol: string,
  earlier?: readonly number[],
): Promise<number[]> {
  const asked: Asked = { action: "bracket", ...request };
  const n = request.tps.length;
  const info = await guard.broker.checked.getSymbolInfo(symbol);
  const { volume_step, volume_min } = info;
  // Check the break-even distances before any order leaves: positions would be open without their rule otherwise.
  const { be_trigger = 0, be_offset = 0 } = request;
  const entry = entryPrice({ ...request, type: request.type ?? "market" }, info);
  const away = Math.max(...request.tps.map((tp) => directionOf(request.side) * (tp - entry)));
  const problems = [
    ...levelProblems(info, { price: request.price }),
    ...levelProblems(info, { sl: request.sl }, entry),
    ...request.tps.flatMap((tp) => levelProblems(info, { tp }, entry)),
    ...(be_trigger > 0 ? autoProblems(info, be_trigger, be_offset, 0) : distanceProblems(info, { be_offset })),
    ...unreachedProblems(info, away, { be_trigger: request.be_trigger }),
  ];
  if (problems.length > 0) throw guard.refusal(asked, symbol, problems);
  const share = floorToStep(request.volume / n, volume_step);
  if (!(share >= volume_min - NOISE)) {
    const facts = { volume: request.volume, n, share, least: volume_min };
    throw guard.refusal(asked, symbol, [because("targets_too_small", facts)]);
  }
  const [{ count: used }, room] = await Promise.all([entriesBeforeOrder(guard), entriesLimit(guard)]);
  const full = roomProblems("targets_entries_full", room, n, used);
  if (full.length > 0) throw guard.refusal(asked, symbol, full);
  const { max_orders_per_hour: maxSent } = guard.limits;
  const sent = guard.ordersLastHour();
  if (maxSent !== null && sent + n > maxSent) {
    const facts = { limit: "max_orders_per_hour", n, sent, most: maxSent } as const;
    throw guard.refusal(asked, symbol, [because("targets_hour_full", facts)]);
  }
  const risky = await wholeRiskProblems(guard, request, info, earlier);
  if (risky.length > 0) throw guard.refusal(asked, symbol, risky);
  return splitLot(request.volume, n, volume_step);
}

/** What has left of the same entry, if this is the part of it that was missing. */
function sentBefore({ audit, opts }: TradeGuard, { side, sl, tps }: BracketRequest, info: SymbolInfo) {
  const { symbol, digits } = info;
  const levels = { sl: fixed(sl ?? 0, digits), tps: tps.map((tp) => fixed(tp, digits)) };
  return sl ? audit.bracketWithout(opts.accountKey ?? "", { symbol, side, ...levels }) : undefined;
}

/**
 * The targets share one entry and one stop, so the limit on risk holds for all of them together. `earlier`: the tickets of
 * those that were sent before.
 */
async function wholeRiskProblems(
  guard: TradeGuard,
  request: BracketRequest,
  info: SymbolInfo,
  earlier?: readonly number[],
): Promise<Reason[]> {
  const { type = "market", side, volume, sl } = request;
  const entry = entryPrice({ ...request, type }, info);
  if (guard.limits.max_risk_per_trade_usd === null || !entry) return [];
  const { currency } = await guard.broker.checked.getAccount();
  const problems = riskProblems(guard.limits, currency, info, { volume, entry, sl });
  if (problems.length > 0 || !sl || !earlier) return problems;
  return restRiskProblems(guard, earlier, { symbol: info.symbol, side, volume, entry, sl });
}

/** Where the program had to close one of them at the stop that all share, the next one would be closed at once, too. */
function stoppedOut(guard: TradeGuard, tickets: readonly number[], { request }: StoredPreview): Reason[] {
  const isAtStop = ({ facts }: Reason) =>
    request.action === "open" && (facts as { level?: number }).level === request.sl;
  return tickets.flatMap((ticket) => whyClosed(guard, ticket) ?? []).filter(isAtStop);
}

/**
 * While the first orders open, the price may run until all of them together risk more than is allowed: then the others stay
 * away. A tick keeps none of them.
 */
async function grownRisk(
  guard: TradeGuard,
  request: BracketRequest,
  symbol: string,
  earlier?: readonly number[],
): Promise<Reason[]> {
  await guard.broker.prime({ symbol });
  const now = await guard.broker.checked.getSymbolInfo(symbol);
  const most = { ...request, volume: request.volume / (1 + SLACK) };
  const problems = (asked: BracketRequest) => wholeRiskProblems(guard, asked, now, earlier);
  return (await problems(most)).length > 0 ? problems(request) : [];
}

/**
 * Whoever wants the break-even at the first target may measure its distance from the price that they see, while a BUY opens
 * a spread above that. The price may then take the first target and turn before the rule sets in.
 */
function lateBreakEven(
  { side, tps, be_trigger = 0, be_offset = 0 }: BracketRequest,
  { bid, ask, digits }: SymbolInfo,
  legs: readonly BracketLeg[],
): string[] {
  const direction = directionOf(side);
  const [first] = [...tps].sort((a, b) => direction * (a - b));
  const toFirst = legs.flatMap(({ tp, break_even, result }) =>
    break_even && tp !== first && result?.fill_price ? direction * (first - result.fill_price) : [],
  );
  const away = Math.min(...toFirst);
  const spread = ask - bid;
  const inTime = fixed(away - spread, digits);
  const isJustBehind = be_trigger > away - NOISE && be_trigger < away + 2 * spread;
  if (!isJustBehind || inTime <= be_offset) return [];
  return [
    `be_trigger ${be_trigger} counts from the fill price and may set in only after the target at ${first} was taken, which is ${fixed(away, digits)} away: if the price turns there, the other positions keep their full stop. If the break-even is meant for that target, set be_trigger ${inTime} on them with preview_auto_stop`,
  ];
}

/** Why no position gets the break-even rule at all. */
function unsetBreakEven({ type = "market", be_trigger = 0 }: BracketRequest, mode: ExecutionMode): string[] {
  if (!(be_trigger > 0)) return [];
  if (mode === "DRY_RUN") return ["DRY_RUN: no position exists, so no break-even rule was set"];
  if (type === "market") return [];
  return ["break-even rules go on positions: set them with preview_auto_stop once the pending orders are filled"];
}

interface Unruled {
  note: string;
  /** It is to get the rule later. */
  owed?: BracketLeg;
}

/** Whether the terminal may only be late to list this position. */
async function isLate(guard: TradeGuard, ticket = 0): Promise<boolean> {
  const open = await unclosed(guard, [ticket]).catch((error) => {
    guard.opts.log?.(`whether ${ticket} has closed again could not be read:`, errorText(error));
    return [ticket];
  });
  return open.length > 0;
}

/** Sets the break-even rule on the position of this order, if it has one; answers why that failed. */
async function setBreakEven(
  guard: TradeGuard,
  { type = "market", be_trigger = 0, be_offset = 0 }: BracketRequest,
  leg: BracketLeg,
): Promise<Unruled | undefined> {
  if (!(be_trigger > 0) || type !== "market" || (!leg.sent && leg.fate !== "unknown")) return undefined;
  const ticket = leg.result?.order;
  try {
    if (typeof ticket !== "number") throw new Error("MT5 gave no ticket");
    // Whatever its user has declined since, what has been sent gets the protection that it was asked for with.
    const setRule = async () => {
      await completeOpened(guard);
      return going({ agreed: true }, () => setFirstRule(guard, ticket, { be_trigger, be_offset }));
    };
    const { executed } = await guardPersistence(guard)(setRule, { twice: true });
    if (!executed) throw new Error("DRY_RUN was switched on meanwhile");
    leg.break_even = { be_trigger, be_offset };
    return undefined;
  } catch (error) {
    // It has closed again, or its target comes before the rule would set in, as with a break-even at the first target.
    const isUnlisted = refusedFor(error, "position_gone", "ea_position_gone");
    if (refusedFor(error, "beyond_target") || (isUnlisted && !(await isLate(guard, ticket)))) return undefined;
    const cause = isUnlisted ? "MT5 does not list its position yet" : errorText(error);
    const note = `target ${leg.target}: break-even not set (${cause})`;
    if (refusedFor(error, "auto_stop_set_since", "changed_since")) return { note };
    const next = refusedFor(error, "ai_paused")
      ? "unless that is resumed within seconds, the app leaves it unset for good, and tells the user"
      : "the app tries again by itself in a moment, and tells the user";
    return { note: `${note}; ${next}`, owed: leg };
  }
}
