import type { EaAlertWords } from "../../shared/alert-kinds.ts";
import { errorText } from "../../shared/error-text.ts";
import { because, reasonsOf } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { groupBy } from "../analysis/group-by.ts";
import { orderSide } from "../analysis/positions.ts";
import type { Deal, PendingOrder, Position } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { hasItsBroker, isOfLine } from "../broker/line.ts";
import { asProgram } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";
import type { AlertRule, ExpertRule, GuardingRule } from "../store/expert-rules.ts";
import { canMoveStop } from "./auto-stops.ts";
import type { CutGrid } from "./bundles/cut-grids.ts";
import { gridIdOf } from "./bundles/grid-legs.ts";
import { lastClosing } from "./bundles/grid-result.ts";
import { owedTargets, setTarget } from "./bundles/grid-target.ts";
import type { GridGroup } from "./bundles/group-grids.ts";
import { outdatedStops } from "./outdated-rules.ts";
import { moveOverdueStops } from "./overdue-stops.ts";
import {
  isAlike,
  isOthersAlert,
  knownAlerts,
  noteOwners,
  noteSetting,
  ownAlerts,
  reachedUnwatched,
} from "./own-alerts.ts";
import { Refused } from "./refused.ts";
import { findRenumbered } from "./renumbered.ts";

interface MaybeElsewhere {
  /** Another expert was given the rule, and goes on with it while its terminal runs. */
  elsewhere?: true;
}

/** What a terminal no longer does by itself. */
export interface LostRules {
  account: string;
  /** The positions whose stops it no longer moves. */
  stops: ({ ticket: number; symbol: string } & MaybeElsewhere)[];
  /** Those that it no longer closes at their profit. */
  grids: (Pick<CutGrid, "grid_id" | "symbol" | "side"> & MaybeElsewhere)[];
  /** The grids that passed their target while their terminal was on another account. */
  passed: { grid_id: number; symbol: string; profit: number; target: number }[];
}

type BasketRule = Extract<ExpertRule, { action: "basket" }>;

/** The accounts whose owed targets are just being looked at. */
const owing = new Set<string>();
/**
 * What an expert has refused as it was to get it again, by its `nameOf`, and the looks that have failed. While Algo Trading is
 * off it refuses all, and once that is on again its user counts on their stops: no pause is long.
 */
const refused = new Refused<string>(500, 15_000);
/** So many refusals in a row are told: fewer may pass within seconds. */
const TOLD_AFTER = 4;
/** The accounts whose expert has greeted, and whose terminal may still list too little. */
const unsettled = new Set<string>();
/** When each account had been heard last before its expert greeted. */
const lastHeard = new Map<string, string | undefined>();
/** The accounts whose experts are being asked. */
const looking = new Set<string>();
/** What each account's user is being told of. That may take hours, and keeps no other rule from being set meanwhile. */
const telling = new Map<string, readonly GuardingRule[]>();

/**
 * Tells the user which of the rules that the expert had it has lost, as after MT5 was installed anew, while what they were
 * for is still open, and which of those have come back, as with another version of the expert. Alerts are set again. What
 * the expert has now is noted for the next time, also if another copy or version of this program gave it.
 */
export async function tellLostRules(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  const look = lookOf(rt, account);
  if (looking.has(account)) {
    refused.note(known.guard, look);
    return;
  }
  looking.add(account);
  try {
    const found = await findLostRules(rt, known, look)
      .catch((error) => void noteRefusal(rt, known, look, error))
      .finally(() => looking.delete(account));
    if (!found || telling.has(account)) return;
    const { lost, rules } = found;
    telling.set(account, rules);
    try {
      await rt.hooks.onRulesLost(lost);
      // Only now: the program may end before its user has read it. What they have set again meanwhile isn't gone.
      for (const rule of rt.audit.rules.gone(account)) {
        if (rules.some((one) => isSame(one, rule))) rt.audit.rules.keep(account, { ...rule, gone: "told" });
      }
    } finally {
      telling.delete(account);
    }
  } catch (error) {
    rt.log(`could not look for lost rules (${account}):`, errorText(error));
    return;
  }
  // Another expert may have connected while its user was reading.
  await tellLostRules(rt, account);
}

/**
 * What of this is still so: until its user reads of it, somebody may have set it again, or closed what it was for. A terminal
 * that can't be asked may have it all open.
 */
export async function stillLost(rt: Runtime, lost: LostRules): Promise<LostRules> {
  const { account, stops, grids, passed } = lost;
  const { broker } = rt.accounts.get(account)!;
  const look = async () => {
    const [orders, positions] = [await broker.getPendingOrders(), await broker.getPositions()];
    return !unsettled.has(account) && (await hasItsBroker(broker)) ? { orders, positions } : undefined;
  };
  const open = await asProgram(look).catch(() => undefined);
  const gone = rt.audit.rules.gone(account);
  const left = gone.filter((rule) => !open || neededFor(rule, open.positions, open.orders).length > 0);
  const isLeft = (action: GuardingRule["action"], id: number) => left.some((rule) => isSame(rule, { action, id }));
  return {
    account,
    stops: stops.filter(({ ticket }) => isLeft("auto", ticket)),
    grids: grids.filter(({ grid_id }) => isLeft("basket", grid_id)),
    passed: passed.filter(({ grid_id }) => isLeft("basket", grid_id)),
  };
}

/** What the expert was to watch of a position goes with its old ticket, and is set again. */
export async function lookForRenumbered(rt: Runtime, known: TradingAccount): Promise<void> {
  // That look begins with the same, and what it has just read would wipe out what is noted here.
  if (unsettled.has(known.key) || looking.has(known.key)) return;
  try {
    if (await findRenumbered(known)) await tellLostRules(rt, known.key);
  } catch (error) {
    // It is tried again once the line is back.
    if (!isOfLine(error)) throw error;
  }
}

/** A terminal that has connected since may still list too little, and gets a look of its own once it has settled. */
const lookOf = ({ bridge }: Runtime, account: string): string =>
  `the look for what the EA has lost since ${bridge.infoOf(account).connectedAt?.toISOString()}`;

/** Sets again what can be, and answers what its user must be told of, if anything. */
async function findLostRules(
  rt: Runtime,
  known: TradingAccount,
  look: string,
): Promise<{ lost: LostRules; rules: readonly GuardingRule[] } | undefined> {
  const { key: account, broker } = known;
  await findRenumbered(known, lastHeard.get(account));
  const before = rt.audit.rules.of(account);
  const [orders, positions] = [await broker.getPendingOrders(), await broker.getPositions()];
  const autos = await broker.getAutoRules();
  const outdated = outdatedStops(rt, account, rt.bridge.expertOf(account), autos);
  const baskets = broker.basketSupported() ? await broker.listBaskets() : [];
  // A terminal that is still fetching its account, or has lost its broker, lists too little.
  if (!(await hasItsBroker(broker))) return undefined;
  unsettled.delete(account);

  const held: ExpertRule[] = [
    ...autos.map(({ ticket: id, be_trigger, be_offset, trail }) => {
      const settled = { removing: undefined, setting: undefined, strayed: undefined, renumbered: undefined };
      return { action: "auto" as const, id, be_trigger, be_offset, trail, ...settled };
    }),
    ...baskets.map(({ id, target }) => ({ action: "basket" as const, id, target, strayed: undefined })),
  ];
  const wereGone = rt.audit.rules.gone(account);
  // Whoever reads right now that a grid isn't closed at its target any more counts on that.
  const isTold = (rule: GuardingRule) =>
    rule.gone === "told" || (telling.get(account)?.some((one) => isSame(one, rule)) ?? false);
  // Whoever sends a grid, or tells that it was cut short, sees to its target.
  const sending = rt.audit.outgoing.grids(account).map(({ request }) => request.grid_id);
  const gone: GuardingRule[] = [];
  const refusals: Refusal[] = [];
  for (const rule of [...rt.audit.rules.of(account), ...wereGone.filter((rule) => !isTold(rule))]) {
    if (rule.action === "alert" || (rule.action === "basket" && sending.includes(rule.id))) continue;
    // What was set while the expert was asked may be missing in its answer.
    if (!rule.gone && !before.some((one) => isSame(one, rule))) continue;
    const isHeld = held.some((one) => isSame(one, rule));
    if (rule.action === "auto" && (rule.removing || rule.setting === true) && !isHeld) {
      rt.audit.rules.drop(account, rule);
      continue;
    }
    if (isHeld) continue;
    const [first] = openFor(rule, positions, orders);
    const isBack =
      first && !rule.gone && (await asProgram(() => setBack(rt, known, rule, first.symbol, refusals), known));
    if (!isBack) gone.push(rule);
  }
  tellRefused(known, refusals);
  const grids = gone.some(({ action }) => action === "basket") ? await known.guard.listGrids() : [];
  const owed = rt.audit.rules.of(account).filter((rule) => rule.action === "basket" && rule.unset);
  const lost: LostRules = { account, stops: [], grids: [], passed: [] };
  const rules: GuardingRule[] = [];
  const over: BasketRule[] = [];
  const news: News[] = [];
  for (const rule of gone) {
    const [first] = neededFor(rule, positions, orders);
    const grid = grids.find(({ grid_id }) => rule.action === "basket" && grid_id === rule.id);
    const passed = grid && !isReplaced(grid) && passedTarget(rule, grid.floating);
    const elsewhere = rt.audit.rules.isWithAnother(account, rule, rt.bridge.expertOf(account)) || undefined;
    // What it never got for the whole grid isn't lost: it is asked for again.
    if (first && (passed || !owed.some((one) => isSame(one, rule)))) {
      if (grid && passed) {
        lost.passed.push({ grid_id: rule.id, symbol: grid.symbol, profit: grid.floating, target: passed });
      } else if (rule.action === "auto") lost.stops.push({ ticket: rule.id, symbol: first.symbol, elsewhere });
      else lost.grids.push({ grid_id: rule.id, symbol: first.symbol, side: orderSide(first.type), elsewhere });
      rules.push(rule);
      if (!rule.gone) news.push({ rule, symbol: first.symbol, elsewhere, ...(passed && { profit: grid.floating }) });
      rt.audit.rules.keep(account, { ...rule, gone: "untold", ...(passed && { passed: true }) });
    } else if (rule.action === "basket") {
      if (rule.unset !== true) over.push(rule);
    } else if (openFor(rule, positions, orders).length > 0) {
      // Nobody misses a break-even that is done. It ends here, or it would come back once its user loosens the stop.
      rt.audit.rules.drop(account, rule);
    }
  }
  noteLost(known, news);
  await tellReached(rt, known, over);
  for (const rule of wereGone) {
    const [first] = neededFor(rule, positions, orders);
    if (!first) rt.audit.rules.drop(account, rule);
    else if (isTold(rule) && held.some((one) => isSame(one, rule))) tellBack(known, rule, first.symbol);
  }
  for (const rule of held) {
    // Its user has removed or changed it, and it isn't put right yet.
    if (rule.action === "auto" && outdated.some(({ ticket }) => ticket === rule.id)) continue;
    const noted = rt.audit.rules.of(account).find((one) => isSame(one, rule));
    rt.audit.rules.keep(account, { ...noted, ...rule });
  }
  // A terminal that can't tell its alerts mustn't keep its user from hearing of the stops.
  await putAlertsBack(rt, known).then(
    () => refused.forget(known.guard, look),
    (error) => noteRefusal(rt, known, look, error),
  );
  for (const rule of gone) {
    // Another terminal that has just taken over may list its positions seconds later.
    const isOver = rule.action === "basket" || rule.idle;
    if (isOver && neededFor(rule, positions, orders).length === 0) rt.audit.rules.drop(account, rule);
  }
  return rules.length > 0 ? { lost, rules } : undefined;
}

/**
 * The target that this profit is at, if the expert never had it for the whole grid, or has lost it as its terminal was on
 * another account.
 */
const passedTarget = (rule: GuardingRule, profit: number): number | undefined =>
  rule.action === "basket" && (rule.strayed || rule.unset) && rule.target && profit >= rule.target
    ? rule.target
    : undefined;

/**
 * Gives the expert the targets that it has refused, or that a broken line has kept from it, and those that were passed: each
 * as soon as it takes it, and once its grid's profit is below it.
 */
export async function setOwedTargets(rt: Runtime, known: TradingAccount): Promise<void> {
  const { key, broker, guard } = known;
  const { rules } = rt.audit;
  const owed = owedTargets(guard).filter((rule) => !refused.isPausing(guard, nameOf(rule)));
  const isLookedAt = () => unsettled.has(key) || looking.has(key);
  if (owed.length === 0 || owing.has(key) || isLookedAt()) return;
  owing.add(key);
  try {
    const grids = await guard.listGrids();
    // The line may have broken meanwhile, and what is set now would look forgotten to whoever has just read the rules.
    if (!(await hasItsBroker(broker)) || isLookedAt()) return;
    for (const rule of owed) {
      const grid = grids.find(({ grid_id }) => grid_id === rule.id);
      if (!grid || isReplaced(grid)) rules.drop(key, rule);
      else if (rule.gone) await setLate(rt, known, rule, "grid_target_back");
      else if (!(await setLate(rt, known, rule))) tellPassed(known, rule, grid);
    }
  } catch (error) {
    // It is tried again once the line is back.
    if (!isOfLine(error)) throw error;
  } finally {
    owing.delete(key);
  }
}

/**
 * Gives the expert the automatic stops and alerts that it has refused to take back, as soon as it takes them. Where the look
 * for what it has lost has failed, that is done again.
 */
export async function setRefusedBack(rt: Runtime, known: TradingAccount): Promise<void> {
  const { key, broker, guard } = known;
  if (looking.has(key)) return;
  const isDue = (name: string) => refused.has(guard, name) && !refused.isPausing(guard, name);
  const look = lookOf(rt, key);
  // Once the terminal has its broker back, a look follows by itself.
  if (rt.bridge.brokerUp(key) === false) return refused.forget(guard, look);
  if (isDue(look)) return tellLostRules(rt, key);
  const due = rt.audit.rules.of(key).filter((rule) => isDue(nameOf(rule)));
  const stops = due.filter((rule) => rule.action === "auto");
  const hasAlerts = due.some(({ action }) => action === "alert");
  if (unsettled.has(key) || (stops.length === 0 && !hasAlerts)) return;
  looking.add(key);
  try {
    const positions = stops.length > 0 ? await broker.getPositions() : [];
    const refusals: Refusal[] = [];
    for (const rule of stops) {
      const [position] = openFor(rule, positions, []);
      // It has closed, or somebody has set its rule since.
      if (!position || !rule.strayed) refused.forget(guard, nameOf(rule));
      else await setBack(rt, known, rule, position.symbol, refusals);
    }
    tellRefused(known, refusals);
    if (hasAlerts) await putAlertsBack(rt, known);
  } catch (error) {
    // It is tried again once the line is back.
    if (!isOfLine(error)) throw error;
  } finally {
    looking.delete(key);
  }
}

/** An alert gets another number each time that it is set. */
const nameOf = (rule: Known | AlertRule): string =>
  "threshold" in rule
    ? `setting alert ${[rule.kind, rule.threshold, rule.symbol].filter(Boolean).join(" ")}`
    : `setting ${rule.action} ${rule.id}`;

/** Notes what has failed, and is tried again; answers whether the user is to hear of it now. */
function noteRefusal(rt: Runtime, { key, guard }: TradingAccount, name: string, error: unknown): boolean {
  refused.note(guard, name);
  const times = refused.times(guard, name);
  if (times === 1) rt.log(`${name} has failed (${key}), and is tried until it works:`, errorText(error));
  return times === TOLD_AFTER;
}

interface Refusal {
  ticket: number;
  symbol: string;
  error: unknown;
}

/** Tells of the stops that stand still since the expert refuses their rules. */
function tellRefused({ guard }: TradingAccount, refusals: readonly Refusal[]): void {
  for (const [symbol, together] of groupBy(refusals, (one) => one.symbol)) {
    const tickets = together.map(({ ticket }) => ticket);
    const why = [because("auto_stop_waits", { tickets, why: reasonsOf(together[0].error) })];
    guard.opts.onTrouble?.({ event: "warning", symbol, why });
  }
}

/** Tells once of a grid whose profit had come to its target before the expert took that. */
function tellPassed({ key, guard }: TradingAccount, rule: BasketRule, { symbol, floating: profit }: GridGroup): void {
  const target = passedTarget(rule, profit);
  // The expert may have closed it meanwhile.
  if (!target || rule.passed || !owedTargets(guard).some(({ id }) => id === rule.id)) return;
  guard.audit.rules.keep(key, { ...rule, passed: true });
  guard.opts.onTrouble?.({ event: "warning", symbol, why: [because("grid_target_passed", { target, profit })] });
}

/** Its user has given all of it take profits instead of the target, which the expert has for no part of it. */
const isReplaced = ({ basket_profit, positions, orders }: GridGroup): boolean =>
  basket_profit === null && [...positions, ...orders].every(({ tp }) => tp > 0);

interface News extends MaybeElsewhere {
  rule: GuardingRule;
  symbol: string;
  /** That of a grid which has passed its target. */
  profit?: number;
}

/** Its user may be away, and the box that asks them what to do leaves no trace. */
function noteLost({ guard }: TradingAccount, news: readonly News[]): void {
  for (const [symbol, lost] of groupBy(news, (one) => one.symbol)) {
    const stops = lost.filter(({ rule }) => rule.action === "auto");
    const stopReasons = [...groupBy(stops, ({ elsewhere }) => elsewhere)].map(([elsewhere, some]) =>
      because(elsewhere ? "auto_stop_with_another" : "auto_stop_lost", { tickets: some.map(({ rule }) => rule.id) }),
    );
    const targets = lost.flatMap(({ rule, profit, elsewhere }) => {
      if (rule.action === "auto") return [];
      const { target = 0 } = rule;
      return profit === undefined
        ? because(elsewhere ? "grid_target_with_another" : "grid_target_lost", { target })
        : because("grid_target_passed", { target, profit });
    });
    const why = [...stopReasons, ...targets];
    guard.opts.onTrouble?.({ event: "warning", symbol, why });
  }
}

type Known = Pick<ExpertRule, "action" | "id">;
const isSame = (one: Known, other: Known): boolean => one.action === other.action && one.id === other.id;

/** The user may have made up for what was lost, and counts on that alone. */
function tellBack({ guard }: TradingAccount, rule: GuardingRule, symbol: string): void {
  const why =
    rule.action === "basket"
      ? because("grid_target_back", { target: rule.target ?? 0 })
      : because("auto_stop_back", { ticket: rule.id });
  guard.opts.onTrouble?.({ event: "warning", symbol, why: [why] });
}

/**
 * Notes where an expert is that has just greeted. If its terminal was on another account before, it saw no position of this one
 * there, and sees none of that one now: what is missing on either is set again.
 */
export function noteExpert(rt: Runtime, account: string): void {
  const { audit, book, bridge } = rt;
  unsettled.add(account);
  lastHeard.set(account, book.get(account)?.last_seen);
  const expert = bridge.expertOf(account)!;
  audit.rules.noteLeft(account, expert);
  const known = audit.rules.knownExpert(expert);
  if (known?.account === account) return;
  const left = known && { [known.account]: audit.rules.of(known.account), ...known.left };
  audit.rules.keepExpert(expert, { alerts: [], ...known, account, left });
  if (!known) return;
  for (const key of [known.account, account]) noteStrayed(rt, key, expert);
}

/** Notes that an expert is turned away on another account: it sees no position of its own one there, either. */
export function noteTurnedAway(rt: Runtime, account: string, expert: string): void {
  const own = rt.audit.rules.knownExpert(expert)?.account;
  if (own && own !== account) noteStrayed(rt, own, expert);
}

function noteStrayed({ audit, book, bridge }: Runtime, account: string, expert: string): void {
  // It has another expert by now, which was given all.
  if ((bridge.expertOf(account) ?? expert) !== expert) return;
  const strayed = book.get(account)?.last_seen;
  for (const rule of audit.rules.of(account)) {
    if (!rule.strayed) audit.rules.keep(account, { ...rule, strayed });
  }
}

/**
 * Gives the expert again what went missing as its terminal, or that of the expert before it, was on another account; answers
 * whether it has it now, or gets that stop as soon as it takes it. `refusals` gets what its user is to hear of. Of a rule that
 * is missing for another reason nobody knows who has taken it back. It gets them in simulation, too: that doesn't end what
 * protects real positions.
 */
async function setBack(
  rt: Runtime,
  known: TradingAccount,
  rule: GuardingRule,
  symbol: string,
  refusals: Refusal[],
): Promise<boolean> {
  const { key, broker, guard } = known;
  if (!rule.strayed) return false;
  if (rule.action === "basket") return !rule.unset && setLate(rt, known, rule, "grid_target_back");
  const { id, be_trigger = 0, be_offset = 0, trail = 0 } = rule;
  if (!be_trigger && !trail) return false;
  const asked = { be_trigger, be_offset, trail };
  // It was given to an expert before, whoever has opened the position.
  const request = { action: "auto", ticket: id, ...asked, foreign: 1 } as const;
  // A change that is just leaving knows better.
  const left = await guard.turns.look(request);
  try {
    const now = rt.audit.rules.of(key).find((one) => isSame(one, rule));
    const isWanted = now?.action === "auto" && !now.removing;
    if (!isWanted || (await broker.getAutoRules()).some(({ ticket }) => ticket === id)) {
      refused.forget(guard, nameOf(rule));
      return true;
    }
    await broker.trade(request, false);
    guard.auditSafe("executed", { action: "auto", symbol, request, account: key });
    // What the program still has to make up for outlasts that.
    const given = rule.stuck?.isOwed && rt.audit.rules.of(key).find((one) => isSame(one, rule));
    if (given && given.action === "auto") rt.audit.rules.keep(key, { ...given, stuck: rule.stuck });
  } catch (error) {
    if (isOfLine(error)) throw error;
    if (noteRefusal(rt, known, nameOf(rule), error)) refusals.push({ ticket: id, symbol, error });
    return true;
  } finally {
    left();
  }
  const isNews = !rule.renumbered || refused.times(guard, nameOf(rule)) >= TOLD_AFTER;
  refused.forget(guard, nameOf(rule));
  if (isNews) tellBack(known, rule, symbol);
  void moveOverdueStops(guard, [id], asked, rt.bridge.brokerTimeAt(key, Date.parse(rule.strayed)));
  return true;
}

/**
 * Gives the expert the target of a grid that was cut short while it was sent; answers whether it has it now. No grid is
 * closed by surprise: not where its profit is there already, nor where its user has since set take profits instead.
 */
export async function setLate(
  rt: Runtime,
  known: TradingAccount,
  { id, target }: Pick<BasketRule, "id" | "target">,
  told: "grid_target_late" | "grid_target_back" = "grid_target_late",
): Promise<boolean> {
  const { key, guard } = known;
  const name = nameOf({ action: "basket", id });
  const grid = (await guard.listGrids()).find(({ grid_id }) => grid_id === id);
  if (!grid || !target || !(grid.floating < target) || isReplaced(grid)) return false;
  // A part of it may have reached that just now, and the rest is being closed.
  if (rt.audit.owed.reachedGrids(key).some((reached) => reached.id === id)) return false;
  try {
    await setTarget(guard, grid, target);
    refused.forget(guard, name);
  } catch (error) {
    // It is tried again once the line is back.
    if (isOfLine(error)) throw error;
    rt.audit.rules.note(key, { action: "basket", id, target, tickets: "" }, true);
    // Of one that it never got its user has heard already.
    const hadIt = rt.audit.rules.of(key).some((rule) => rule.action === "basket" && rule.id === id && rule.strayed);
    if (noteRefusal(rt, known, name, error) && hadIt) {
      const why = [because("grid_target_waits", { why: reasonsOf(error) })];
      guard.opts.onTrouble?.({ event: "warning", symbol: grid.symbol, why });
    }
    return false;
  }
  guard.opts.onTrouble?.({ event: "warning", symbol: grid.symbol, why: [because(told, { target })] });
  return true;
}

/** Tells of the grids that the expert has closed at their target while nobody heard it. */
export async function tellReached(
  { events, bridge }: Runtime,
  { key, broker }: TradingAccount,
  over: readonly BasketRule[],
): Promise<void> {
  const heard = events.recent({ kind: "basket", account: key }).map(({ data }) => data.id);
  const unheard = over.filter(({ id }) => !heard.includes(id));
  if (unheard.length === 0) return;
  const deals = await broker.getHistory(HISTORY_DAYS);
  const isFromHere = ({ ticket, time }: Deal) =>
    events
      .recent({ kind: "deal", account: key, sinceUnix: time, untilUnix: time + 1 })
      .some(({ data }) => data.deal === ticket && data.closed_here);
  for (const { id, target } of unheard) {
    const closing = lastClosing(deals, id, isFromHere);
    if (!target || !closing || closing.profit < target) continue;
    const { profit, last } = closing;
    // The line stood as the last position closed: had that been for the target, the expert would have told it itself.
    if (events.wasPushed(last.ticket, key)) continue;
    bridge.tellEvent(key, { event: "basket", id, target, profit, time: last.time });
  }
}

/** What is open that this rule is for. */
function openFor(rule: ExpertRule, positions: readonly Position[], orders: readonly PendingOrder[]) {
  if (rule.action === "basket") {
    // What has the grid's comment from somebody else was never to close with it.
    const given = rule.unset || !rule.tickets ? undefined : rule.tickets.split(",").map(Number);
    const members = [...positions, ...orders].filter(({ comment }) => gridIdOf(comment) === rule.id);
    return given ? members.filter(({ ticket }) => given.includes(ticket)) : members;
  }
  return rule.action === "auto" ? positions.filter(({ ticket }) => ticket === rule.id) : [];
}

/** What is open and counts on this rule. */
export const neededFor = (rule: ExpertRule, positions: readonly Position[], orders: readonly PendingOrder[]) =>
  openFor(
    rule,
    positions.filter((position) => rule.action !== "auto" || canMoveStop(rule, position)),
    orders,
  );

/**
 * Notes the rules whose position or grid is over: while the terminal is away, they aren't told as what it guards. They aren't
 * dropped before the next look for lost ones, since a terminal may list too little for a while.
 */
export async function noteIdleRules(rt: Runtime, { key, broker, guard }: TradingAccount): Promise<void> {
  const { audit } = rt;
  const before = audit.rules.of(key).filter(({ action }) => action !== "alert");
  if (before.length === 0 || unsettled.has(key)) return;
  try {
    const [orders, positions] = [await broker.getPendingOrders(), await broker.getPositions()];
    if (!(await hasItsBroker(broker))) return;
    const sending = audit.outgoing.grids(key).map(({ request }) => request.grid_id);
    for (const rule of audit.rules.of(key)) {
      // What was set meanwhile may be for a position that came after the lists.
      if (rule.action === "alert" || !before.some((one) => isSame(one, rule))) continue;
      const isOver =
        rule.action === "auto"
          ? !positions.some(({ ticket }) => ticket === rule.id)
          : !sending.includes(rule.id) && neededFor(rule, positions, orders).length === 0;
      if (isOver === Boolean(rule.idle)) continue;
      audit.rules.keep(key, { ...rule, idle: isOver || undefined });
      // The look for lost rules has missed this one, whose position is listed only now.
      if (!isOver) refused.note(guard, lookOf(rt, key));
    }
  } catch (error) {
    if (!isOfLine(error)) throw error;
  }
}

/** Sets those alerts again that the expert has lost. One that it refuses is tried again until it takes it. */
async function putAlertsBack(rt: Runtime, account: TradingAccount): Promise<void> {
  const { key, broker, guard } = account;
  const alerts = () => rt.audit.rules.of(key).filter((rule) => rule.action === "alert");
  // What is set from now on may be missing in the list that comes.
  const known = alerts();
  const listed = await ownAlerts(rt, account);
  const setBy: SetBy = new Map();
  const untold: { rule: AlertRule; error: unknown }[] = [];
  const back: AlertRule[] = [];
  for (const rule of known) {
    const { kind, threshold, symbol = "", by } = rule;
    const isListed = listed.some((one) => isAlike(one, rule));
    try {
      const reached = isListed ? undefined : await reachedUnwatched(rt, account, rule);
      // It may have been deleted, or have rung, while that was read or the ones before it were set.
      const now = alerts().find((one) => isAlike(one, rule));
      if (now && reached !== undefined) {
        rt.bridge.tellEvent(key, { event: "alert", time: reached, id: now.id, kind, symbol, threshold });
        continue;
      }
      const isMissing = now && !isListed;
      if (isMissing) noteSetting(rt, key, rule);
      if (isMissing) setBy.set((await broker.setAlert(kind, threshold, symbol)).id, by);
      if (isMissing && refused.times(guard, nameOf(rule)) >= TOLD_AFTER) back.push(rule);
      refused.forget(guard, nameOf(rule));
    } catch (error) {
      if (isOfLine(error)) throw error;
      if (noteRefusal(rt, account, nameOf(rule), error)) untold.push({ rule, error });
    }
  }
  await noteAlerts(rt, account, setBy);
  const currency = rt.book.get(key)?.last?.currency ?? undefined;
  const tell = (rules: readonly AlertRule[], reasonFor: (alerts: EaAlertWords[]) => Reason) => {
    if (rules.length === 0) return;
    const alerts = rules.map(({ symbol, kind, threshold }) => ({ symbol, kind, threshold, currency }));
    const symbol = [...new Set(rules.flatMap((rule) => rule.symbol || []))].join(", ");
    guard.opts.onTrouble?.({ event: "warning", symbol, why: [reasonFor(alerts)] });
  };
  const waiting = untold.map(({ rule }) => rule);
  tell(waiting, (alerts) => because("alerts_wait", { alerts, why: reasonsOf(untold[0].error) }));
  tell(back, (alerts) => because("alerts_back", { alerts }));
}

/** The AI that has just set an alert, by the alert's number; nothing for anybody else. */
type SetBy = Map<number, string | undefined>;

/** Whoever sets or deletes alerts of the expert calls this. Those that it has lost stay noted: they are still to be set again. */
export async function noteAlerts(
  rt: Runtime,
  { key, broker }: TradingAccount,
  setBy: SetBy = new Map(),
): Promise<void> {
  const { audit } = rt;
  const asked = knownAlerts(rt, key);
  const listed = await broker.listAlerts();
  // Those of the account before, until they are taken out.
  const others = listed.filter((one) => !setBy.has(one.id) && isOthersAlert(rt, key, one));
  const known = audit.rules.of(key).filter((rule) => rule.action === "alert");
  for (const rule of known) {
    const isKept = listed.some((one) => isAlike(one, rule));
    const isTaken = listed.some(({ id }) => id === rule.id);
    if (isKept || isTaken) audit.rules.drop(key, rule);
    // Another alert has its number by now.
    if (isTaken && !isKept) audit.rules.keep(key, { ...rule, id: -rule.id });
  }
  for (const one of listed) {
    const { id, kind, symbol, threshold, state } = one;
    if (state !== "active" || others.includes(one)) continue;
    const alike = known.filter((rule) => isAlike(one, rule));
    const before = alike.find((rule) => rule.id === id) ?? alike[0] ?? { found: true };
    const { by, found } = setBy.has(id) ? { by: setBy.get(id) } : before;
    audit.rules.keep(key, { action: "alert", id, kind, threshold, symbol, by, found });
  }
  noteOwners(rt, key, listed, asked);
}
