/*
 * Turns the closing of one or several positions, a change of stop and target, or an automatic stop
 * rule into a request for the broker, with the figures, warnings and earlier state that belong to
 * it. The paths share one order: find the positions that may be managed, throw a refusal if there
 * are problems, build the request, then run the broker's check and the warning lookups side by
 * side. Warnings don't stop a request; they are put into the figures. With `unread` set, the
 * closing paths skip the lookups behind most of their warnings. Distances in a stop rule are in
 * price units and count in the direction of profit.
 */
import { because, remarks } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { loosens } from "../../analysis/changed-since.ts";
import { moneyPerPriceAt } from "../../analysis/money-per-price.ts";
import { directionOf, floatingOf, isEatenBySwap } from "../../analysis/positions.ts";
import { NOISE } from "../../analysis/round.ts";
import { sum } from "../../analysis/sum.ts";
import type { EaAutoRule, Position, SymbolInfo, TradeRequest } from "../../bridge/records.ts";
import { assertGone } from "../../broker/line.ts";
import { byAi } from "../../call/call.ts";
import type { AutoRequest } from "../../store/expert-rules.ts";
import {
  type AutoRule,
  canMoveStop,
  knownRules,
  movedBackTo,
  toldRules,
  usersRuleWarnings,
  wantedStop,
} from "../auto-stops.ts";
import { bracketsWithin, noteBeside, noteListed } from "../bundles/end-sending.ts";
import { gridIdOf } from "../bundles/grid-legs.ts";
import { caseRestWarnings } from "../case-rest.ts";
import { memberProblems, ownHandWarnings, positionRiskProblems } from "../change.ts";
import { blockedForAi, replacedWarnings, ruleInsideSpreadWarnings, stopProblems } from "../checks.ts";
import { closingCommission } from "../closing-commission.ts";
import { distanceProblems, FAR, farLevelWarnings, levelProblems, unreachedProblems } from "../distances.ts";
import { gridRestWarnings, lotsByTicket } from "../grid-rest.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { partsJustClosed } from "../just-closed.ts";
import { closeDeviation } from "../limits.ts";
import { userSendsWarnings, usersLevelWarnings } from "../loosened-stops.ts";
import { widenedStopWarnings } from "../loss.ts";
import { lostCloseWarnings } from "../lost-closes.ts";
import { inDigits, ruleOnTicks } from "../off-tick.ts";
import {
  foreignFlag,
  leftAlone,
  manageablePositions,
  missingEntry,
  OTHERS,
  openPosition,
  ownPosition,
  owns,
  reopeningWarnings,
  takeoverWarnings,
} from "../ownership.ts";
import { removedLevelWarnings } from "../removed-levels.ts";
import { restWarnings } from "../rest-levels.ts";
import { movedStopWarnings } from "../stop-out.ts";
import { unhedgedWarnings } from "../unhedged.ts";
import { fixed, partsOf } from "../volume.ts";
import { minimumProblems, stepProblems } from "../volume-problems.ts";
import {
  brokerCheck,
  exitCheck,
  type Levels,
  levelChange,
  putBackWarnings,
  resultAt,
  swapIncluded,
} from "./prepared.ts";

/**
 * Without `part` the whole position is closed. A part must leave a valid size by the symbol's
 * minimum and step, unless it takes all that is left; more than is held is refused, not cut down.
 */
export async function prepareClose(guard: TradeGuard, ticket: number, part?: number, unread?: boolean) {
  const askedPart = part === undefined ? undefined : { ticket, volume: part, since: guard.now() };
  const asked: Asked = { action: "close", ticket, volume: part };
  await guard.broker.prime({ ticket });
  const position = await ownPosition(guard, ticket, asked);
  await noteBeside(guard, position);
  // The size and side as they were found, with the time, so that the state after the close can be
  // compared with it.
  const held = { side: position.type, volume: position.volume, at: guard.now() };
  const { symbol } = position;
  const info = await guard.broker.getSymbolInfo(symbol);
  const volume = part ?? position.volume;
  // A position whose volume reads as 0 has no size to send: unless a part was asked for, the
  // request then goes out without a volume.
  const isKnown = part !== undefined || volume > 0;
  // All that is left of a position may be less than a new order: whether it closes is the broker's to say.
  const leavesRest = part !== undefined && !(part >= position.volume - NOISE);
  // A minimum of 0 sets no limit, so the test is skipped then; the step is tested for any part
  // that leaves a rest.
  const problems = leavesRest && info.volume_min > 0 ? minimumProblems(info, part) : [];
  if (leavesRest) problems.push(...stepProblems(info, part));
  // Put in front of the other problems, so that the refusal opens with the reason that matters
  // most: asking for 0.60 of a position of 0.50. The tolerance lets float noise pass as the whole
  // position.
  if (volume > position.volume + NOISE) {
    problems.unshift(because("volume_above_position", { volume, held: position.volume }));
  }
  if (problems.length > 0) throw guard.refusal(asked, symbol, problems);

  const request: TradeRequest = {
    action: "close",
    ticket,
    ...(isKnown && { volume }),
    deviation: closeDeviation(guard.limits),
    ...foreignFlag(guard, position),
  };
  // A volume may have to be closed in several parts. The broker's check below is asked about the
  // first of them, while the returned request keeps the full volume.
  const parts = partsOf(volume, info);
  const closing = new Map([[ticket, volume]]);
  const [broker_check, blocked, commission, gridRest, caseRest, unhedged, lost, justClosed] = await Promise.all([
    exitCheck(guard, { ...request, ...(isKnown && { volume: parts[0] }) }, symbol, unread),
    unread ? [] : blockedForAi(guard),
    closingCommission(guard, [{ symbol, volume }], unread),
    unread ? [] : gridRestWarnings(guard, closing),
    unread || leavesRest ? [] : caseRestWarnings(guard, [ticket]),
    unread ? [] : unhedgedWarnings(guard, closing),
    unread ? [] : lostCloseWarnings(guard, position, askedPart),
    unread ? [] : partsJustClosed(guard, [position], !askedPart),
  ]);
  // Rounded to 8 digits because subtracting lots leaves noise: 0.3 - 0.2 gives 0.09999999999999998
  // in floating point and would be shown like that.
  const rest = fixed(position.volume - volume, 8);
  // A rest below the minimum is a warning and not a refusal: closing 0.10 of 0.15 with a minimum
  // of 0.10 is let through, and the user is told that 0.05 stays open.
  const isSmall = leavesRest && rest < info.volume_min - NOISE;
  const warnings = [
    ...blocked,
    ...(parts.length > 1 ? [because("closes_in_parts", { most: info.volume_max, n: parts.length })] : []),
    ...(isSmall ? [because("rest_below_minimum", { rest, least: info.volume_min })] : []),
    ...lost,
    ...justClosed,
    ...gridRest,
    ...caseRest,
    ...unhedged,
    ...reopeningWarnings(guard, ticket),
  ];
  // Result and swap are scaled by the share that closes: with a floating result of -40 on 0.50
  // lots, closing 0.20 is estimated at -16.
  const figures = {
    order: `CLOSE ${volume} of ${position.type} ${position.volume} ${symbol} (ticket ${ticket})`,
    volume,
    ...(volume < position.volume - NOISE && { stays_open: rest }),
    opened_at: position.price_open,
    price_now: position.price_current,
    // Two positions may differ in nothing else that their user knows.
    sl: position.sl || null,
    tp: position.tp || null,
    estimated_result: fixed((floatingOf(position) * volume) / position.volume, 2),
    ...swapIncluded((position.swap * volume) / position.volume),
    ...commission,
    ...(warnings.length > 0 && remarks("warnings", warnings)),
    broker_check,
  };
  // The size is compared first, so that a partial close doesn't cost the look at the grid and the
  // positions.
  const ofAll = volume >= position.volume - NOISE && (await isAllOfGrid(guard, position));
  return { request, symbol, figures, held, part: askedPart, lots: info, ofAll };
}

/** Whether nothing but this is open while the rest of its grid is being sent: whoever closes it closes all that they see. */
async function isAllOfGrid({ broker, previews }: TradeGuard, { comment }: Position): Promise<boolean> {
  const grid = gridIdOf(comment);
  // A grid that was declined doesn't count as still being sent. The positions are fetched after
  // this, and not at all when no such grid is found.
  const isGoing = grid !== undefined && previews.grids().some(({ grid_id, declined }) => grid_id === grid && !declined);
  return isGoing && (await broker.getPositions()).length === 1;
}

export async function prepareCloseMany(
  guard: TradeGuard,
  given: readonly number[],
  onlyProfit: boolean,
  unread?: boolean,
  allSeen?: boolean,
) {
  // Repeated tickets are dropped before anything is counted, so the same ticket given twice is one
  // position in the request and in the figures.
  const tickets = [...new Set(given)];
  const asked: Asked = { action: "close_many", tickets, ...(onlyProfit && { only_profit: 1 }) };
  // Known without a question to the terminal: whoever closes in a hurry goes on to close one by one.
  if (guard.broker.ready && !guard.broker.closesTogether()) {
    throw guard.refusal(asked, undefined, [because("closing_many_needs_ea")]);
  }
  if (!unread) await guard.broker.prime({});
  const open = await guard.broker.getPositions();
  const at = guard.now();
  // From here on the given tickets shrink in steps: found are those still open, manageable those
  // that may be touched, and allowed those that go into the request. Whatever falls out on the way
  // is reported as left out or not open.
  const found = open.filter((position) => tickets.includes(position.ticket));
  noteListed(guard, open);
  if (found.length === 0) await assertGone(guard.broker);
  const manageable = await manageablePositions(guard, found);
  if (manageable.length === 0) {
    // Two different reasons for an empty result: none of the tickets is open any more, or they are
    // open but belong to others.
    const why =
      found.length === 0
        ? [await missingEntry(guard, tickets[0], because("positions_gone"))]
        : leftAlone(guard, because("positions_of_others", { limit: OTHERS }));
    throw guard.refusal(asked, undefined, why);
  }
  // The expert goes by the price alone, and would take a loss where the swap is more than the profit.
  const allowed = onlyProfit ? manageable.filter((one) => !isEatenBySwap(one)) : manageable;
  if (allowed.length === 0) throw guard.refusal(asked, undefined, [because("positions_without_profit")]);

  const symbols = [...new Set(allowed.map((position) => position.symbol))];
  // One request covers several symbols, and the star stands in where there isn't a single one to
  // name.
  const symbol = symbols.length === 1 ? symbols[0] : "*";
  const request: TradeRequest = {
    action: "close_many",
    tickets: allowed.map((position) => position.ticket).join(","),
    ...(onlyProfit && { only_profit: 1 }),
    deviation: closeDeviation(guard.limits),
    ...(allowed.some((position) => !owns(guard, position)) && { foreign: 1 }),
  };
  // With only_profit the request still names all the allowed positions, but the estimate counts
  // those whose price profit is above zero now. With profits of 30, -5 and 10, three tickets are
  // sent and two are counted.
  const counted = onlyProfit ? allowed.filter((position) => position.profit > 0) : allowed;
  // Undefined, and not an empty list, when profit doesn't matter: the next line then falls back to
  // all the given tickets.
  const gains = onlyProfit ? counted.map((position) => position.ticket) : undefined;
  const brackets = bracketsWithin(guard, gains ?? tickets);
  const closing = lotsByTicket(counted);
  const [broker_check, blocked, commission, gridRest, caseRest, unhedged, justClosed] = await Promise.all([
    exitCheck(guard, request, symbol, unread),
    unread ? [] : blockedForAi(guard),
    closingCommission(guard, counted, unread, symbols),
    unread ? [] : gridRestWarnings(guard, closing),
    unread ? [] : caseRestWarnings(guard, [...closing.keys()]),
    unread ? [] : unhedgedWarnings(guard, closing),
    unread ? [] : partsJustClosed(guard, counted, true),
  ]);
  const warnings = [
    ...blocked,
    ...justClosed,
    ...gridRest,
    ...caseRest,
    ...unhedged,
    ...(tickets.length === 1 ? reopeningWarnings(guard, tickets[0]) : []),
  ];
  // Who closes the only position by its ticket may mean that one alone.
  const isAll = async () => found.length === open.length && (found.length > 1 || isAllOfGrid(guard, found[0]));
  // What the caller says in allSeen wins, false included; the positions are judged here when it
  // was left undefined. Closing just the profitable ones is not counted as closing all.
  const ofAll = !onlyProfit && (allSeen ?? (await isAll()));
  // Open but not part of the request, whether because they belong to others or because swap eats
  // their profit. Tickets that aren't open at all are listed apart, in notOpen.
  const leftOut = found.filter((position) => !allowed.includes(position)).map(({ ticket }) => ticket);
  const notOpen = tickets.filter((ticket) => found.every((position) => position.ticket !== ticket));
  const note = onlyProfit ? " (only those in profit)" : "";
  const held = allowed.map(({ ticket, type: side, volume }) => ({ ticket, side, volume }));
  const figures = {
    order: `CLOSE ${allowed.length} positions${note}: ${symbols.join(", ")}`,
    positions: allowed.length,
    tickets: allowed.map(({ ticket }) => ticket),
    held,
    ...(onlyProfit && { only_profit: true }),
    ...(ofAll && { of_all: true }),
    left_out: leftOut.length,
    ...(leftOut.length > 0 && { left_out_tickets: leftOut }),
    ...(notOpen.length > 0 && { not_open_tickets: notOpen }),
    estimated_result: fixed(sum(counted, floatingOf), 2),
    ...swapIncluded(sum(counted, ({ swap }) => swap)),
    ...commission,
    ...(warnings.length > 0 && remarks("warnings", warnings)),
    broker_check,
  };
  // The time is left out for an unread close, so a caller must not count on `at` being there.
  const of = new Map(allowed.map(({ ticket, type: side, volume, symbol }) => [ticket, { side, volume, symbol }]));
  return { request, symbol, symbols, figures, ofAll, brackets, gains, heldEach: { of, ...(!unread && { at }) } };
}

/** `rules`: the expert's, where they have been read for many positions at once. */
export async function prepareModify(
  guard: TradeGuard,
  ticket: number,
  given: Levels,
  rules?: readonly EaAutoRule[],
  ofGrid?: boolean,
) {
  const asked: Asked = { action: "modify", ticket, sl: given.sl, tp: given.tp };
  await guard.broker.prime({ ticket });
  const position = await ownPosition(guard, ticket, asked);
  const { symbol, type, volume } = position;
  // Tested against undefined because 0 is a valid wish: it takes the level away.
  if (given.sl === undefined && given.tp === undefined) {
    throw guard.refusal(asked, symbol, [because("no_levels_given")]);
  }

  const [info, { currency }] = await Promise.all([guard.broker.getSymbolInfo(symbol), guard.broker.getAccount()]);
  const { sl, tp } = inDigits(given, info);
  // The price at which the position would close: a BUY is closed at the bid, a SELL at the ask.
  const priceNow = type === "BUY" ? info.bid : info.ask;
  // Without a price, the expert decides where a level may lie.
  const problems = priceNow > 0 ? stopProblems(type, priceNow, sl, tp, info, true) : [];
  // All problems are gathered before the refusal is thrown, so that one answer names them
  // together. For a position changed as part of its grid, the test against its fellow members is
  // skipped.
  problems.push(
    ...levelProblems(info, { sl, tp }, position.price_open),
    ...(await positionRiskProblems(guard, position, sl)),
    ...(ofGrid ? [] : await memberProblems(guard, position, { sl })),
  );
  if (problems.length > 0) throw guard.refusal(asked, symbol, problems);

  // Holds just the levels that were asked for. A key with undefined would look like a change to
  // whoever tests for its presence, and a 0 has to get through as a removal.
  const levels = { ...(sl !== undefined && { sl }), ...(tp !== undefined && { tp }) };
  const request: TradeRequest = { action: "modify", ticket, ...levels, ...foreignFlag(guard, position) };
  const at = resultOf(position, info, currency);
  // The results are taken by position, so a lookup that is added or moved needs its name at the
  // same place on the left. `sl &&` skips the stop checks both for a stop not mentioned and for
  // one removed with 0; the removal gets its own warning below.
  const [broker_check, blocked, commission, ofUser, early, ofDay, ofRest, userSends, replaced] = await Promise.all([
    brokerCheck(guard, request, symbol),
    blockedForAi(guard),
    // Of several that change together, nobody reads each result.
    closingCommission(guard, [position], !byAi() || ofGrid === true || rules !== undefined),
    usersLevelWarnings(guard, position, levels),
    sl && !ofGrid ? movedStopWarnings(guard, info, [ticket], { sl }, at(sl)) : [],
    sl && !ofGrid && loosens(position, sl) ? widenedStopWarnings(guard, currency, info, [ticket], { sl }) : [],
    // The orders of a grid are changed with it.
    ofGrid ? [] : restWarnings(guard, position, levels, info, currency),
    ofGrid || rules ? [] : userSendsWarnings(guard, [request]),
    ofGrid ? [] : replacedWarnings(guard, position, levels),
  ]);
  // Rules are looked up when a stop is set or removed, since a new target alone has no bearing on
  // them. Rules handed in by the caller save one read for each position.
  const rule =
    sl === undefined ? undefined : (rules ?? (await knownRules(guard))).find((each) => each.ticket === ticket);
  const back = rule && sl !== undefined ? movedBackTo(rule, position, priceNow, sl) : undefined;
  const ofStop = sl === 0 ? [because("no_stop_loss")] : [...early, ...ofDay];
  // Until the rule has a stop there again, the position has the one that was asked for, or none.
  const warnings = [
    ...blocked,
    ...putBackWarnings(guard, position, levels),
    ...ofUser,
    ...removedLevelWarnings([position], levels),
    ...(back?.isNow ? [] : ofStop),
    ...userSends,
    ...(sl && loosens(position, sl) ? ownHandWarnings(guard, position, sl, currency, info) : []),
    ...farLevelWarnings(info, { sl, tp }, position.price_open),
    ...takeoverWarnings(guard, position, sl),
    ...ofRest,
    ...replaced,
  ];
  // Also returned to the caller, apart from the warnings. The two rule warnings exclude each
  // other: a stop that the rule will move back isn't also announced as one that it moves on.
  const goesBack = back && because("auto_stop_moves_back", { to: fixed(back.to, info.digits) });
  if (goesBack) warnings.push(goesBack);
  else if (rule && sl && canMoveStop(rule, { ...position, sl })) warnings.push(because("auto_stop_moves_on"));
  // Left out when many positions are changed together, because the target of a grid would be
  // mentioned again for each of them.
  if (tp !== undefined && !ofGrid && !rules) warnings.push(...(await targetWarnings(guard, position, currency)));
  const figures = {
    order: `MODIFY ${type} ${volume} ${symbol} (ticket ${ticket})`,
    opened_at: position.price_open,
    sl: levelChange(position.sl, sl),
    tp: levelChange(position.tp, tp),
    price_now: priceNow,
    result_at_sl: at(sl ?? position.sl),
    result_at_tp: at(tp ?? position.tp),
    ...swapIncluded(position.swap),
    ...commission,
    ...(warnings.length > 0 && remarks("warnings", warnings)),
    broker_check,
  };
  const seen = { sl: position.sl, tp: position.tp };
  return { request, symbol, figures, seen, opened: position, ofGrid, raisesRisk: loosens(position, sl), goesBack };
}

/** What the position brings if it closes at a price, with the swap that it was charged so far. */
function resultOf({ type, volume, price_open, swap }: Position, info: SymbolInfo, currency: string) {
  // Worked out anew for each level, because the money that a price step is worth can depend on the
  // price itself when the profit has to be converted. The returned function can be asked for stop
  // and target alike.
  const perPrice = (level: number) => moneyPerPriceAt(level, info, currency, volume);
  return (level: number) => resultAt(level, price_open, directionOf(type), perPrice, swap);
}

async function targetWarnings({ broker }: TradeGuard, { comment }: Position, currency: string): Promise<Reason[]> {
  const grid = gridIdOf(comment);
  if (grid === undefined || !broker.basketSupported()) return [];
  // This warning is a courtesy: if the baskets can't be listed, the change goes on without it.
  const baskets = await broker.listBaskets().catch(() => []);
  return baskets.flatMap(({ id, target }) => (id === grid ? [because("grid_target_stays", { target, currency })] : []));
}

/** `ruled`: the rule that the position had when its caller decided on this one, where that was before now. */
export async function prepareAuto(guard: TradeGuard, ticket: number, rule: AutoRule, ruled?: AutoRule) {
  // The zeros come first so that the rule's own values replace them, and the refusal shows a
  // number for what the rule leaves out.
  const asked: Asked = { action: "auto", ticket, be_trigger: 0, be_offset: 0, trail: 0, ...rule };
  // A rule with neither trigger nor trail takes the old one away. An offset alone also lands here,
  // but autoProblems refuses it before a request is built.
  const isRemoval = !rule.be_trigger && !rule.trail;
  await guard.broker.prime({ ticket });
  // A rule outlives the leave to manage others' positions. The program may always take back its own.
  const position = await (isRemoval ? openPosition : ownPosition)(guard, ticket, asked);
  const { symbol, type, volume, price_open } = position;
  const [info, { currency }] = await Promise.all([guard.broker.getSymbolInfo(symbol), guard.broker.getAccount()]);
  // From here on the adjusted distances count, not those in `rule`: checks, request and figures
  // share them, so what is shown is what is sent.
  const { be_trigger = 0, be_offset = 0, trail = 0 } = ruleOnTicks(rule, info, directionOf(type) * price_open);
  // How far the target lies from the opening price, in the direction of profit: a BUY opened at
  // 1.1000 with its target at 1.1050 gives 0.0050. Without a target it is 0.
  const away = position.tp ? directionOf(type) * (position.tp - price_open) : 0;
  const problems = [
    ...autoProblems(info, be_trigger, be_offset, trail),
    ...unreachedProblems(info, away, { be_trigger, trail }),
  ];
  if (problems.length > 0) throw guard.refusal(asked, symbol, problems);

  const request: AutoRequest = {
    action: "auto",
    ticket,
    be_trigger,
    be_offset,
    trail,
    ...foreignFlag(guard, position),
  };
  // Commission is asked for when there is a break-even part, since the figures show it nowhere
  // else.
  const [broker_check, blocked, commission, rules] = await Promise.all([
    brokerCheck(guard, request, symbol),
    blockedForAi(guard),
    be_trigger > 0 ? closingCommission(guard, [position]) : undefined,
    toldRules(guard),
  ]);
  // Undefined has two causes, no rule for this ticket or no rules read at all; the code below
  // looks at `rules` where the difference matters.
  const old = rules?.find((each) => each.ticket === ticket);
  const rest = isRemoval
    ? []
    : [...autoWarnings(info, { be_trigger, be_offset, trail }, old), ...farWarnings(info, position, be_trigger, trail)];
  // The rule may set a stop at once, or only once the price has gained enough.
  const isBare =
    position.sl === 0 && !wantedStop({ be_trigger, be_offset, trail }, position, position.price_current, 0);
  const warnings = [
    ...blocked,
    ...(isBare ? [because("no_stop_loss")] : []),
    ...(rules ? usersRuleWarnings(guard, request, old) : []),
    ...rest,
  ];
  const what = isRemoval ? "REMOVE automatic stop rule of" : "AUTOMATIC STOP for";
  // Turns a distance into a price: a SELL opened at 1.2000 reaches a distance of 0.0030 at 1.1970,
  // a BUY at 1.2030.
  const reached = (distance: number) => fixed(price_open + directionOf(type) * distance, info.digits);
  const atPrices = ({ be_trigger, be_offset, trail }: Required<AutoRule>) => ({
    break_even: be_trigger
      ? { when_price_reaches: reached(be_trigger), stop_moves_to: reached(be_offset) }
      : ("off" as const),
    trailing: trail ? { starts_when_price_reaches: reached(trail), stop_follows_at_distance: trail } : ("off" as const),
  });
  const figures = {
    order: `${what} ${type} ${volume} ${symbol} (ticket ${ticket})`,
    opened_at: price_open,
    price_now: position.price_current,
    ...atPrices({ be_trigger, be_offset, trail }),
    // A stop at the opening price may still cost its owner: neither swap nor commission is in the price.
    ...(be_trigger > 0 && {
      result_at_break_even: resultOf(position, info, currency)(reached(be_offset)),
      ...swapIncluded(position.swap),
      ...commission,
    }),
    ...(old && { replaces: atPrices(old) }),
    note: "Applied by the EA inside MT5 every second, also while this server is off. It stops when MT5 is closed or the EA is removed from the chart.",
    ...(warnings.length > 0 && remarks("warnings", warnings)),
    broker_check,
  };
  // Taking a rule away counts as more risk even if no old rule was found, because the old one may
  // not have been readable.
  const raisesRisk = isRemoval || (old !== undefined && protectsLess({ be_trigger, be_offset, trail }, old));
  // When the caller brings the rule it decided on, the position isn't returned for comparison.
  const opened = ruled ? undefined : position;
  // Three answers: the caller's rule if there is one, otherwise the rule found now, with an empty
  // object for a position that has none. It stays undefined when the rules couldn't be read, so
  // that not knowing isn't mistaken for having no rule.
  return { request, symbol, figures, raisesRisk, opened, ruled: ruled ?? (rules && (old ?? {})) };
}

/** Whether a part of the old rule ends, sets in later or keeps the stop further away. */
function protectsLess({ be_trigger, be_offset, trail }: Required<AutoRule>, old: EaAutoRule): boolean {
  // A part that was off before can't become later. With 0.0020 before, both 0 and 0.0030 count as
  // later, and 0.0010 doesn't.
  const isLater = (now: number, before: number) => before > 0 && (now === 0 || now > before + NOISE);
  return (
    isLater(trail, old.trail) ||
    isLater(be_trigger, old.be_trigger) ||
    (old.be_trigger > 0 && be_offset < old.be_offset - NOISE)
  );
}

/**
 * Tests the distances of a rule against each other and against the broker's least stop distance.
 * All zeros, a removal, trips none of the tests written out here.
 */
export function autoProblems(info: SymbolInfo, trigger: number, offset: number, trail: number): Reason[] {
  // The broker's limit is given in points and the rule in price units: a level of 30 with a point
  // of 0.00001 becomes 0.0003.
  const least = fixed(info.stops_level * info.point, info.digits);
  const tooClose = (distance: number) => distance < least - NOISE;
  const problems = distanceProblems(info, { be_trigger: trigger, be_offset: offset, trail });
  if (trigger > 0 && offset > trigger) problems.push(because("be_lock_beyond_trigger"));
  if (trigger === 0 && offset > 0) problems.push(because("be_lock_alone"));
  if (trail > 0 && tooClose(trail)) problems.push(because("trail_too_close", { least }));
  // What counts is the gap between price and stop at the moment the trigger is reached. A trigger
  // of 0.0020 with an offset of 0.0018 leaves 0.0002, too close where 0.0003 is the least.
  if (trigger > 0 && tooClose(trigger - offset)) problems.push(because("be_too_close", { least }));
  return problems;
}

function farWarnings({ digits, point }: SymbolInfo, position: Position, trigger: number, trail: number): Reason[] {
  const { type, price_open, price_current: now } = position;
  const parts = [
    ["break-even", trigger],
    ["trailing", trail],
  ] as const;
  return parts.flatMap(([part, given]) => {
    const at = price_open + directionOf(type) * given;
    // The way still to go as a share of the current price. It is negative once the price has
    // passed the point where the part sets in, so no warning follows then.
    const away = (directionOf(type) * (at - now)) / now;
    if (given === 0 || !(away > FAR)) return [];
    const facts = { part, given, points: fixed(given * point, digits), at: fixed(at, digits) };
    return [because("auto_stop_sets_in_far", { ...facts, percent: fixed(away * 100, 1) })];
  });
}

function autoWarnings(info: SymbolInfo, rule: Required<AutoRule>, old: EaAutoRule | undefined): Reason[] {
  const parts = [
    ["break-even", old?.be_trigger, rule.be_trigger],
    ["trailing", old?.trail, rule.trail],
  ] as const;
  // A part that was off before, or whose distance is the same within the tolerance, gives no
  // warning. Going from 0.0020 to 0.0030 is told as a change, and from 0.0020 to 0 as an end.
  const warnings = parts.flatMap(([part, distance = 0, now]) => {
    if (distance === 0 || Math.abs(distance - now) <= NOISE) return [];
    return now > 0
      ? because("auto_stop_part_changes", { part, distance, now })
      : because("auto_stop_part_ends", { part, distance });
  });
  return [...warnings, ...ruleInsideSpreadWarnings(info, rule)];
}
