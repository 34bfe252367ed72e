import { because } from "../../shared/refusals/refusals.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { inTimeOrder, isClosing, isTrade, lotsLeft } from "../analysis/deals.ts";
import { groupBy } from "../analysis/group-by.ts";
import { NOISE } from "../analysis/round.ts";
import { sum } from "../analysis/sum.ts";
import type { Deal, EaEvent, Position } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import type { Level } from "../broker/levels-seen.ts";
import { withTickets } from "../broker/renumbered-positions.ts";
import { isUnknown } from "../broker/symbol-names.ts";
import { Turns } from "../desks/turns.ts";
import { steadyNow } from "../steady-clock.ts";
import type { AuditLog } from "../store/audit.ts";
import type { RenumberedPosition } from "../store/owed.ts";
import type { TradeGuard } from "./guard.ts";

const DAY_S = 86_400;
/** So long after it was opened, a terminal surely lists a position with its deal, and all that was opened with it. */
const LISTED_S = 30;
/** So long a terminal that has just started may take to fetch the deals of what it lists. */
const FETCHED_MS = 60_000;

type Levels = Partial<Record<Level, number>>;

interface Listed {
  position: Position;
  /** When it was listed last. */
  at: string;
}

interface Renumbered extends RenumberedPosition {
  /** The later ticket that it had before, if any. */
  last?: number;
  symbol: string;
}

/** A position under a ticket that nobody knows. */
interface Strange {
  position: Position;
  isOld: boolean;
  /** The first tickets of those whose deals have left one like it. */
  alike: readonly number[];
}

const turns = new Turns<TradeGuard>();
/** The positions of each account that are known by their ticket. */
const known = new WeakMap<TradeGuard, Map<number, Listed>>();
/** By ticket, until when the deals of a position that nobody knows may still come. */
const awaited = new WeakMap<TradeGuard, Map<number, number>>();

/**
 * Finds the positions to which their broker has given another ticket, as when it charges the swap overnight. No event tells of
 * it, and the expert drops what it keeps for the earlier one. Their deals still have the first, and from now on the program
 * knows them by that again, also in what was set or prepared under the other one meanwhile. Where a part of their order still
 * waits, or has filled since, the first ticket is that part's, and they go by the other one. Answers whether the expert is to get
 * one of their automatic stops anew. `lastHeard`: when the account was heard before its terminal connected.
 */
export function findRenumbered({ key, broker, guard }: TradingAccount, lastHeard?: string): Promise<boolean> {
  return turns.take(guard, async () => {
    const positions = await broker.getPositions();
    const seen = known.get(guard) ?? new Map<number, Listed>();
    known.set(guard, seen);
    const note = (position: Position) => seen.set(position.ticket, { position, at: new Date().toISOString() });
    const strange = positions.filter(({ ticket }) => !seen.has(ticket));
    for (const position of positions) if (!strange.includes(position)) note(position);
    if (strange.length === 0) {
      // They may get another ticket while the program is closed.
      if (positions.length > 0) guard.audit.owed.keepListed(key, positions);
      return false;
    }

    const { server_time, broker_connected } = await broker.getAccount();
    if (broker_connected === false) return false;
    const { audit, opts } = guard;
    const listed = new Set(positions.map(({ ticket }) => ticket));
    const unheld = audit.rules.of(key).flatMap((rule) => (rule.action === "auto" && !listed.has(rule.id) ? rule : []));
    const before = audit.owed.renumbered(key);
    const listedBefore = new Map(audit.owed.listed(key).map((one) => [one.ticket, one]));
    // Whoever was to see to a position has seen it listed.
    const wasListed = new Set([
      ...seen.keys(),
      ...listedBefore.keys(),
      ...unheld.map(({ id }) => id),
      ...before.map(({ first }) => first),
      ...audit.owed.missingLevels(key).map(({ ticket }) => ticket),
    ]);
    const days = Math.ceil((server_time - Math.min(...strange.map(({ time }) => time))) / DAY_S) + 1;
    // A long history takes long, and is read only where an automatic stop may hang on it.
    const deals = await broker.getHistory(unheld.length > 0 ? days : Math.min(days, HISTORY_DAYS));
    const opened = groupBy(inTimeOrder(deals.filter(isTrade)), (deal) => deal.position_id);
    const older = await olderNames(broker, [...opened.values()], positions);

    const byTicket = new Map(positions.map((position) => [position.ticket, position]));
    // What is listed under its first ticket may be the rest of its order, which has filled later.
    const dealsBefore = (id: number) => {
      const { time = Number.POSITIVE_INFINITY } = byTicket.get(id) ?? {};
      return opened.get(id)!.filter((deal) => deal.time < time);
    };
    // Of those that are known already under the ticket that they have now.
    const taken = new Set(before.flatMap(({ first, now }) => (listed.has(now) ? first : [])));

    const matched: Omit<Renumbered, "apart">[] = [];
    const unmatched: Strange[] = [];
    for (const position of strange) {
      const { ticket: now, symbol, time } = position;
      const noted = before.find((one) => one.now === now);
      if (noted && !noted.apart) {
        // The broker has just listed what still waited of its order.
        matched.push({ first: noted.first, now, symbol });
      } else if (noted || opened.has(now) || audit.askedWith(key, [now]).size > 0) note(position);
      else {
        const isOld = server_time - time >= LISTED_S;
        const alike = [...opened.keys()].filter(
          (id) => !taken.has(id) && (isOld || wasListed.has(id)) && haveLeft(dealsBefore(id), position, older),
        );
        unmatched.push({ position, isOld, alike });
      }
    }
    const asked = audit.askedWith(
      key,
      unmatched.flatMap(({ alike }) => alike),
    );
    const firsts = matchByLevels(unmatched, (id) => seen.get(id)?.position ?? listedBefore.get(id) ?? asked.get(id));
    for (const [{ ticket: now, symbol }, first] of firsts) {
      const last = before.find((one) => one.first === first && !listed.has(one.now))?.now;
      matched.push({ first, now, last, symbol });
    }
    const isFound = new Set(firsts.values());
    const mayCome = ({ ticket, time }: Position) => {
      if (unheld.length === 0 || deals.some((deal) => deal.time === time)) return false;
      const ends = awaited.get(guard) ?? new Map<number, number>();
      awaited.set(guard, ends);
      const end = ends.get(ticket) ?? steadyNow() + FETCHED_MS;
      ends.set(ticket, end);
      return steadyNow() < end;
    };
    const unknown = unmatched.flatMap(({ position, isOld }) =>
      isOld && !firsts.has(position) && !mayCome(position) ? position : [],
    );
    for (const position of unknown) note(position);
    for (const [symbol, those] of groupBy(unknown, (one) => one.symbol)) {
      // One of them may be that of a rule which has lost its position. Of what was over before the start its user has heard.
      const lost = unheld.filter((rule) => {
        const first = before.find(({ now }) => now === rule.id)?.first ?? rule.id;
        const isNews = seen.has(rule.id) || !rule.idle;
        return isNews && !isFound.has(first) && those.some((one) => isLikely(opened.get(first), one, older));
      });
      const why = [because("auto_stop_unmatched", { tickets: lost.map(({ id }) => id) })];
      if (lost.length > 0) opts.onTrouble?.({ event: "warning", symbol, why });
    }
    if (matched.length === 0) return false;
    const waiting = new Set((await broker.getPendingOrders()).map(({ ticket }) => ticket));
    const isUsed = (ticket: number) => listed.has(ticket) || waiting.has(ticket);
    const found = matched.map((one): Renumbered => ({ ...one, apart: isUsed(one.first) ? 1 : 0 }));
    const lostAt = (ticket: number) => seen.get(ticket)?.at ?? lastHeard ?? new Date().toISOString();
    // First what can fail: a position that has its ticket back isn't looked at again.
    const hasStops = noteLost(guard, key, found, lostAt);
    const nameOf = (id: number) => {
      const one = found.find((each) => isOf(each, id));
      return one ? (one.apart ? one.now : one.first) : id;
    };
    renameRules(guard, key, found, nameOf);
    guard.previews.rename(nameOf);
    for (const one of found) {
      audit.owed.keepRenumbered(key, one);
      if (one.apart) note(byTicket.get(one.now)!);
      else broker.renumbered(one.first, one.now);
    }
    const renamed = found.filter(({ apart }) => !apart);
    for (const [symbol, those] of groupBy(renamed, (one) => one.symbol)) {
      const positions = those.map(({ first: ticket, now }) => ({ ticket, now }));
      const why = [because("positions_renumbered", { positions })];
      opts.onTrouble?.({ event: "warning", symbol, why });
    }
    return hasStops;
  });
}

/**
 * Finds which of these positions is which, as far as that is certain. Those of one entry may differ in their levels alone: in
 * the target rather than in the stop, which a rule moves on. Where they don't differ at all, each may be any of them.
 */
function matchByLevels(
  unmatched: readonly Strange[],
  lastLevels: (first: number) => Levels | undefined,
): Map<Position, number> {
  const found = new Map<Position, number>();
  const taken = new Set<number>();
  const isAlike = (one: Levels | undefined, other: Levels, levels: readonly Level[]) =>
    levels.every((level) => one && Math.abs((one[level] ?? 0) - (other[level] ?? 0)) <= NOISE);
  for (const levels of [["sl", "tp"], ["tp"], []] as const) {
    const fitting = ({ position, alike }: Strange) =>
      found.has(position) ? [] : alike.filter((id) => !taken.has(id) && isAlike(lastLevels(id), position, levels));
    for (const one of unmatched) {
      const firsts = fitting(one);
      const rivals = unmatched.filter((other) => fitting(other).some((id) => firsts.includes(id)));
      const isCertain =
        firsts.length <= rivals.length && rivals.every(({ position }) => isAlike(position, one.position, ["sl", "tp"]));
      if (firsts.length === 0 || !isCertain) continue;
      found.set(one.position, firsts[0]);
      taken.add(firsts[0]);
    }
  }
  return found;
}

/** Whether the position has, or had, this ticket. */
const isOf = ({ first, now, last }: Renumbered, id: number): boolean => id === first || id === now || id === last;

/** Has the rules of these positions set again; answers whether one is an automatic stop. */
function noteLost(
  { audit }: TradeGuard,
  account: string,
  found: readonly Renumbered[],
  lostAt: (ticket: number) => string,
): boolean {
  const lostBy = (id: number) => found.find(({ first, last }) => id === first || id === last);
  let hasStops = false;
  for (const rule of audit.rules.of(account)) {
    const one = rule.action === "auto" && lostBy(rule.id);
    if (one) {
      // Its user isn't told of one that has the terminal's ticket now, and hears that its stop is back.
      const renumbered = one.apart ? undefined : true;
      audit.rules.keep(account, { ...rule, idle: undefined, strayed: lostAt(rule.id), renumbered });
      hasStops = true;
    } else if (rule.action === "basket" && rule.tickets?.split(",").some((ticket) => lostBy(Number(ticket)))) {
      audit.rules.keep(account, { ...rule, idle: undefined, unset: rule.unset ?? "unsure" });
    }
  }
  return hasStops;
}

/** What was set for a position under another ticket of it goes by the one that it has here, and with that on to the next. */
function renameRules(
  { audit }: TradeGuard,
  account: string,
  found: readonly Renumbered[],
  nameOf: (ticket: number) => number,
): void {
  const rules = audit.rules.of(account);
  // What was set under its ticket of now is the latest.
  const isSetSince = (id: number) =>
    found.some(({ now }) => now === id) && rules.some((rule) => rule.action === "auto" && rule.id === id);
  for (const rule of rules) {
    if (rule.action === "auto" && nameOf(rule.id) !== rule.id) {
      const id = nameOf(rule.id);
      audit.rules.drop(account, rule);
      if (!isSetSince(id)) audit.rules.keep(account, { ...rule, id });
    } else if (rule.action === "basket" && rule.tickets) {
      // What waits of an order, or has filled since, belongs to its grid as well.
      const others = found.flatMap(({ apart, first }) =>
        apart && rule.tickets?.split(",").includes(`${first}`) ? first : [],
      );
      const tickets = [withTickets(rule.tickets, nameOf), ...others].join(",");
      audit.rules.keep(account, { ...rule, tickets });
    }
  }
}

/** The expert names a position by its ticket of now. */
export function withFirstTicket<Event extends EaEvent>({ owed }: AuditLog, event: Event, account: string): Event {
  if (event.ticket === undefined) return event;
  const position = owed.renumbered(account).find(({ now, apart }) => now === event.ticket && !apart);
  return position ? { ...event, ticket: position.first } : event;
}

/** The names of symbols under which something was opened that is open still, and which their broker has changed since. */
async function olderNames(
  broker: Broker,
  opened: readonly (readonly Deal[])[],
  positions: readonly Position[],
): Promise<ReadonlySet<string>> {
  const names = new Set(opened.flatMap((deals) => (lotsLeft(deals) > NOISE ? deals[0].symbol : [])));
  for (const { symbol } of positions) names.delete(symbol);
  for (const name of names) if (!(await isUnknown(broker, name))) names.delete(name);
  return names;
}

/**
 * Whether these deals of one position, the oldest first, have left this one. `older`: names that symbols had before. What an order
 * has turned round gets another ticket, too, and is a new position: what was set for the old one has ended with it.
 */
function haveLeft(
  deals: readonly Deal[],
  { symbol, type, volume, price_open, time }: Position,
  older: ReadonlySet<string>,
): boolean {
  if (deals.some(({ entry }) => entry === "INOUT")) return false;
  const entries = deals.filter((deal) => !isClosing(deal));
  if (entries[0]?.time !== time || Math.abs(lotsLeft(deals) - volume) > NOISE) return false;
  if (entries.some((deal) => (deal.symbol !== symbol && !older.has(deal.symbol)) || deal.type !== type)) return false;
  const price = sum(entries, (deal) => deal.price * deal.volume) / sum(entries, (deal) => deal.volume);
  // The terminal may round the mean of several.
  return Math.abs(price - price_open) <= price_open * 1e-6;
}

/** Whether these deals have left a position that isn't listed any more, of the same symbol and side. */
const isLikely = (deals: readonly Deal[] = [], { symbol, type }: Position, older: ReadonlySet<string>): boolean =>
  lotsLeft(deals) > NOISE && (deals[0].symbol === symbol || older.has(deals[0].symbol)) && deals[0].type === type;
