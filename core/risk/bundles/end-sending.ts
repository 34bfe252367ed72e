import { setTimeout as sleep } from "node:timers/promises";
import { because, reasonsOf } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import type { PendingOrder, Position } from "../../bridge/records.ts";
import { type Caller, going } from "../../call/call.ts";
import type { TradeGuard } from "../guard.ts";
import { listedOf } from "../lost-orders.ts";
import type { StoredPreview } from "../open-previews.ts";
import { isPart } from "../own-closes.ts";
import { owns } from "../ownership.ts";
import type { Levels } from "../previews/prepared.ts";
import { ticketsOf } from "../turns.ts";
import { type Bundle, lotsOf, type PlannedStep } from "./bundle.ts";
import { undone } from "./step-outcome.ts";

/** No close waits longer for the answer to an order that was just on its way: an AI may give up on a later one. */
const LAST_ORDER_MS = 20_000;

/**
 * What has come of something that is being sent in several steps, with the lots that were ordered. What was closed or cancelled
 * since is out of it, also where its answer comes only then.
 */
export class Come extends Map<number, number> {
  readonly #ended = new Set<number>();

  override set(ticket: number, lots: number): this {
    return this.#ended.has(ticket) ? this : super.set(ticket, lots);
  }

  override delete(ticket: number): boolean {
    this.#ended.add(ticket);
    return super.delete(ticket);
  }
}

/** What opens in several steps. */
interface Sending {
  /** Why what hasn't left stays unsent. */
  declined?: Reason;
  /** Ends with the last of its steps, or of those that were to be waited for. */
  sending?: Promise<unknown>;
  changed?: Reason;
}

/** An entry with several targets that is being sent. */
export interface BracketSending extends Sending {
  readonly tickets: Come;
  /** Its orders that have no answer yet. */
  coming(): StoredPreview[];
  /** The latest of these that has begun to leave. */
  leaving?: Promise<unknown>;
  /** What they get instead of the levels that were asked for. */
  levels?: Levels;
}

export interface GridsEnd {
  /** Their ids. */
  grids: ReadonlySet<number>;
  brackets?: readonly BracketSending[];
  /** Single orders that were confirmed and hadn't left: they end with these. */
  queued?: readonly StoredPreview[];
  /** Their positions are closed as well. */
  whole: boolean;
  /** They don't end, and what is still to come of them gets these. */
  levels?: Levels;
  /**
   * Closes, cancels or changes what else there is by now. `done` are the entries that had their turn, and `closed` those of
   * them that were to close: an order may have filled before its cancel.
   */
  rest(done: ReadonlySet<number>, closed: ReadonlySet<number>): Promise<PlannedStep[]>;
  /** The same for what is open alone, where positions are to close. */
  open?(closed: ReadonlySet<number>): Promise<PlannedStep[]>;
}

/** What of it hasn't left stays unsent. */
export function holdBack(preview: StoredPreview | Bundle, reason: Reason): void {
  if (!("legs" in preview)) preview.declined = undone(preview.request, reason);
  else {
    preview.declined = reason;
    for (const leg of preview.legs) holdBack(leg.preview, reason);
  }
}

/** Whoever closes a grid, or cancels its waiting orders, wants no more of them. Answers what was being sent. */
export function endSending(guard: TradeGuard, { ends, by }: Bundle): Sending[] {
  if (!ends || guard.mode !== "LIVE") return [];
  const ended = guard.previews.grids().filter(({ grid_id }) => ends.grids.has(grid_id));
  const { levels, brackets = [] } = ends;
  if (levels) {
    const going = brackets.filter((bracket) => guard.brackets.has(bracket));
    return [
      ...ended.map((grid) => changeSending(grid, levels)),
      ...going.map((bracket) => changeBracket(guard, bracket, levels)),
    ];
  }
  guard.declined.addEnded(ended, by);
  for (const grid of ended) holdBack(grid, because(ends.whole ? "grid_closed_early" : "grid_ended_early"));
  endQueued(guard, by, ends.queued);
  return [...ended, ...endBrackets(guard, by, ends.brackets)];
}

/** Of these, what hasn't left stays unsent. */
function endQueued(guard: TradeGuard, by: Caller, orders: readonly StoredPreview[] = []): void {
  const rest = orders.filter((order) => guard.previews.isComing(order));
  guard.declined.addEnded(rest, by);
  for (const order of rest) holdBack(order, because("turn_ended"));
}

/** The orders of a grid that have no answer yet. */
export const comingOf = ({ legs, done = 0 }: Bundle): Bundle["legs"] => legs.slice(done);

/** As what a new order will wait at the broker; nothing for one at the market. */
export function waitsAs({ request }: StoredPreview): PendingOrder["type"] | undefined {
  if (request.action !== "open" || request.price === undefined) return undefined;
  return `${request.side}_${request.type}`.toUpperCase() as PendingOrder["type"];
}

/** Answers what to wait for: an order that was just on its way still has the old levels. */
function changeSending(grid: Bundle, levels: Levels): Sending {
  const coming = comingOf(grid);
  for (const { preview } of coming) giveLevels(preview, levels);
  grid.changed = because("grid_changed_early");
  return { sending: Promise.allSettled(coming.map(({ leaving }) => leaving)), changed: grid.changed };
}

function changeBracket({ previews }: TradeGuard, bracket: BracketSending, levels: Levels): Sending {
  const coming = bracket.coming();
  for (const preview of coming) giveLevels(preview, levels);
  bracket.levels = { ...bracket.levels, ...levels };
  bracket.changed = because("targets_changed_early");
  // One that waits for its turn may wait for this change.
  const isOut = coming.some(({ token }) => previews.isUnderWay(token));
  return { sending: isOut ? bracket.leaving : undefined, changed: bracket.changed };
}

/** For a new order that hasn't left. */
export function giveLevels(preview: StoredPreview, { sl, tp }: Levels): void {
  const { request } = preview;
  if (request.action !== "open") return;
  // Without a level the request has no field for it.
  const levels = { sl: (sl ?? request.sl) || undefined, tp: (tp ?? request.tp) || undefined };
  preview.request = { ...request, ...levels };
}

/** For `by`, who closes all positions. Answers the entries with several targets that were being sent. */
export function endAllSending(guard: TradeGuard, by: Caller): BracketSending[] {
  if (guard.mode !== "LIVE") return [];
  guard.closedAll += 1;
  guard.opts.onEnding?.();
  const grids = guard.previews.grids();
  guard.declined.addEnded(grids, by);
  for (const grid of grids) holdBack(grid, because("grid_ended_early"));
  const atMarket = guard.previews.queued().filter((order) => !waitsAs(order));
  endQueued(guard, by, atMarket);
  return endBrackets(guard, by, [...guard.brackets]);
}

function endBrackets(guard: TradeGuard, by: Caller, ended: readonly BracketSending[] = []): BracketSending[] {
  const going = ended.filter((bracket) => guard.brackets.has(bracket) && !bracket.declined);
  const rest = going.flatMap((bracket) => bracket.coming());
  guard.declined.addEnded(rest, by);
  for (const bracket of going) bracket.declined = because("targets_ended_early");
  return going;
}

/**
 * For whoever has read the lists and may close or cancel what is there: an order may be listed before its answer comes, or
 * without one. Its user sees it, and may mean to keep it.
 */
export function noteListed(guard: TradeGuard, listed: readonly (Position | PendingOrder)[]): void {
  const { brackets, unsure } = guard;
  for (const bracket of brackets) {
    const [next] = bracket.coming();
    const come = next && listedOf(guard, next.token, listed);
    if (come) bracket.tickets.set(come.ticket, lotsOf(next));
  }
  unsure.see(listed.filter((entry) => owns(guard, entry)));
}

/** For whoever is to close or cancel this one alone. What can't be read keeps nothing open. */
export async function noteBeside(guard: TradeGuard, entry: Position | PendingOrder): Promise<void> {
  const others = guard.brackets.size > 0 ? await entriesOf(guard) : [];
  noteListed(guard, [entry, ...others.filter(({ ticket }) => ticket !== entry.ticket)]);
}

/** More may have come since its preview of what is being sent: its user sees that, and has a yes for what they read there alone. */
export async function noteSince(guard: TradeGuard, preview: StoredPreview): Promise<void> {
  const { brackets, mode, previews } = guard;
  if (mode !== "LIVE" || brackets.size + previews.grids().length === 0) return;
  const entries = await entriesOf(guard);
  noteListed(guard, entries);
  if (preview.request.action === "close")
    preview.ofAll &&= entries.filter((entry) => !("time_setup" in entry)).length <= 1;
}

const entriesOf = ({ broker }: TradeGuard): Promise<(Position | PendingOrder)[]> =>
  Promise.all([broker.getPositions(), broker.getPendingOrders()]).then(
    (lists) => lists.flat(),
    () => [],
  );

/** The entries with several targets that are being sent, and of which no more than these has come yet. */
export const bracketsWithin = ({ brackets }: TradeGuard, tickets: readonly number[]): BracketSending[] =>
  [...brackets].filter(
    ({ tickets: come }) => come.size > 0 && [...come.keys()].every((ticket) => tickets.includes(ticket)),
  );

/**
 * For a single request that is about to leave: ends what is being sent and would go on without what that takes away. Answers
 * the entries with several targets of which more may have come than its preview knew.
 */
export function endWith(guard: TradeGuard, preview: StoredPreview): BracketSending[] {
  if (guard.mode !== "LIVE") return [];
  const { request, held, gains, ofAll, brackets, by } = preview;
  const isWhole =
    request.action === "cancel" ||
    request.action === "close_many" ||
    (request.action === "close" && !isPart(request, held));
  const tickets = gains ?? (isWhole ? ticketsOf(request) : []);
  if (tickets.length > 0) guard.opts.onEnding?.(tickets);
  const within = bracketsWithin(guard, tickets).filter((bracket) => brackets?.includes(bracket) ?? true);
  const ended = ofAll ? endAllSending(guard, by) : endBrackets(guard, by, within);
  const through = brackets?.filter((bracket) => !bracket.declined) ?? [];
  for (const whole of [...guard.brackets, ...guard.previews.grids()]) {
    for (const ticket of tickets) whole.tickets?.delete(ticket);
  }
  return [...ended, ...through];
}

/**
 * Closes what was still on its way of the entries that were ended, or cancels it, beside `done`. Answers what must be told to
 * whoever has ended them, also of those that were through before.
 */
export async function endLate(
  guard: TradeGuard,
  entries: readonly BracketSending[],
  done: readonly number[],
  cancels = false,
): Promise<Reason[]> {
  if (entries.length === 0) return [];
  const ended = entries.filter(({ declined }) => declined);
  const isOver = await hasEnded(ended);
  const { broker, opts } = guard;
  await broker.prime({});
  const listed = await (cancels ? broker.getPendingOrders() : broker.getPositions()).catch(() => undefined);
  // What can't be looked for is taken to be there.
  const comeOf = (some: readonly BracketSending[]) =>
    some
      .flatMap(({ tickets }) => [...tickets.keys()])
      .filter((ticket) => !done.includes(ticket) && (listed?.some((entry) => entry.ticket === ticket) ?? true));
  const why: Reason[] = ended.length > 0 ? [because("targets_ended_early")] : [];
  for (const ticket of comeOf(ended)) {
    try {
      const preview = await (cancels ? guard.previewCancel(ticket) : guard.previewClose(ticket, undefined, true));
      await going({ signal: undefined }, () => guard.confirm(preview.confirm_token));
      const symbol = listed?.find((entry) => entry.ticket === ticket)?.symbol ?? "";
      // The receipt of the close may stand there already, and tells of no other position.
      if (!cancels) opts.onTrouble?.({ event: "warning", symbol, why: [because("closed_after_others", { ticket })] });
    } catch (error) {
      why.push(because(cancels ? "order_refused" : "close_refused", { ticket, why: reasonsOf(error) }));
    }
  }
  const since = comeOf(entries.filter(({ declined }) => !declined));
  if (since.length > 0) why.push(because("targets_opened_since", { tickets: since }));
  if (ended.length > 0 && (!isOver || guard.unsure.any)) why.push(because("grid_may_go_on"));
  return why;
}

/** Waits for the orders of these that were just on their way; answers whether all have their answer. */
export async function hasEnded(ended: readonly Sending[]): Promise<boolean> {
  const all = Promise.allSettled(ended.map(({ sending }) => sending)).then(() => true);
  return Promise.race([all, sleep(LAST_ORDER_MS, false, { ref: false })]);
}
