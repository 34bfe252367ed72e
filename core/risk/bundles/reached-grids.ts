import { errorText } from "../../../shared/error-text.ts";
import { because, reasonsOf } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { NOISE } from "../../analysis/round.ts";
import { asProgram } from "../../call/call.ts";
import { Turns } from "../../desks/turns.ts";
import type { TradeGuard } from "../guard.ts";
import { wasLeftOut } from "../missing-levels.ts";
import { Refused } from "../refused.ts";
import { holdBack } from "./end-sending.ts";
import { givenTickets, membersOf, owedTargets } from "./grid-target.ts";
import type { GridGroup } from "./group-grids.ts";

/**
 * What was on its way as the target was reached, or as the program ended, may open as late as this. A position that is still
 * open then is its owner's to close: the price may have gone anywhere since.
 */
const LATE_MS = 60_000;

/** One look at an account at a time: two would close the same position. */
const turns = new Turns<TradeGuard>();
/** How much each look has found of the grids that the expert was to close as a whole. */
const looks = new WeakMap<TradeGuard, Map<number, number>>();
/** The grids of which something couldn't be closed. */
const refused = new Refused(500);
/** The entries that their owner was told to decide on. */
const told = new WeakMap<TradeGuard, Set<number>>();

/**
 * The expert tells that this grid has reached its target, at this time: no more of it leaves, and what there is of it all the
 * same is closed. The expert may have been refused a close itself. Where it had the whole grid, what was added since without
 * its knowing is left alone.
 */
export function endAtTarget(guard: TradeGuard, gridId: number, at = Date.now()): void {
  const { audit, opts, previews } = guard;
  const account = opts.accountKey ?? "";
  for (const grid of previews.grids()) {
    if (grid.grid_id === gridId) holdBack(grid, because("grid_target_reached"));
  }
  // It may tell it again with each try.
  if (audit.owed.reachedGrids(account).some(({ id }) => id === gridId)) return;
  const isPart = owedTargets(guard).some(({ id }) => id === gridId);
  const isCut = audit.outgoing.grids(account).some(({ request }) => request.grid_id === gridId);
  const given = isPart || isCut ? undefined : givenTickets(guard, gridId);
  audit.owed.keepReached(account, { id: gridId, at, tickets: given?.join(",") ?? null });
  audit.rules.drop(account, { action: "basket", id: gridId });
}

/**
 * Closes and cancels what is left of the grids that are over, as often as it takes. It goes by the terminal's lists: an order
 * may fill before its answer comes, or without one. Answers what stays; its user is told of everything else here.
 */
export function closeReached(guard: TradeGuard): Promise<Reason[]> {
  return turns.take(guard, async () => {
    const { audit, opts } = guard;
    const account = opts.accountKey ?? "";
    const reached = audit.owed.reachedGrids(account);
    if (reached.length === 0 || guard.mode !== "LIVE" || !guard.broker.ready) return [];
    const grids = await guard.listGrids();
    const stays: Reason[] = [];
    for (const { id, at, tickets } of reached) {
      const all = grids.find(({ grid_id }) => grid_id === id);
      const grid = all && tickets ? only(all, tickets.split(",").map(Number)) : all;
      if (grid && tickets && isExpertAtIt(guard, grid)) continue;
      const isLate = Date.now() - at >= LATE_MS;
      const { kept, rest } = grid ? await leaveToOwner(guard, grid, isLate) : { kept: [], rest: [] };
      stays.push(...kept);
      if (grid && rest.length > 0) stays.push(...(await closeRest(guard, grid, rest, tickets ? 1 : 0)));
      // Until its user has read that it was cut short, this keeps what is left of it from getting its target again.
      const mayCome = !isLate || audit.outgoing.grids(account).some(({ request }) => request.grid_id === id);
      if (rest.length > 0 || mayCome) continue;
      audit.owed.dropReached(account, id);
      looks.get(guard)?.delete(id);
    }
    return stays;
  });
}

const only = (grid: GridGroup, tickets: readonly number[]): GridGroup => ({
  ...grid,
  positions: grid.positions.filter(({ ticket }) => tickets.includes(ticket)),
  orders: grid.orders.filter(({ ticket }) => tickets.includes(ticket)),
});

/** It closes one entry after the other, and may tell of the target before: each look finds fewer until it is through. */
function isExpertAtIt(guard: TradeGuard, grid: GridGroup): boolean {
  const known = looks.get(guard) ?? new Map<number, number>();
  looks.set(guard, known);
  const left = grid.positions.length + grid.orders.length;
  const before = known.get(grid.grid_id);
  known.set(grid.grid_id, left);
  return left !== before;
}

type Entry = GridGroup["positions"][number] | GridGroup["orders"][number];

/** Tells the owner what is theirs to decide on: what somebody has changed since it was sent, and a position found late. */
async function leaveToOwner(guard: TradeGuard, { symbol, positions, orders }: GridGroup, isLate: boolean) {
  const { audit, broker, opts } = guard;
  const all: Entry[] = [...positions, ...orders];
  const asked = audit.askedWith(opts.accountKey ?? "", membersOf({ positions, orders }));
  const { tick_size } = await broker.getSymbolInfo(symbol);
  // The broker rounds a price to its ticks.
  const differs = (now: number, sent = 0) => Math.abs(now - sent) > tick_size / 2 + NOISE;
  const isChanged = (entry: Entry) => {
    const sent = asked.get(entry.ticket);
    if (!sent) return false;
    const isMoved = entry.kind === "order" && differs(entry.price_open, sent.price);
    const levels = (["sl", "tp"] as const).filter((level) => !wasLeftOut(broker, entry, level));
    return isMoved || levels.some((level) => differs(entry[level], sent[level]));
  };
  const changed = all.filter(isChanged);
  const late = isLate ? positions.filter((position) => !changed.includes(position)) : [];
  const known = told.get(guard) ?? new Set();
  told.set(guard, known);
  const kept = [changed, late].flatMap((entries) => {
    if (entries.length === 0) return [];
    const tickets = entries.map(({ ticket }) => ticket);
    const reason = because("grid_rest_kept", { tickets, isChanged: entries === changed });
    const isNews = tickets.some((ticket) => !known.has(ticket));
    for (const ticket of tickets) known.add(ticket);
    if (isNews) opts.onTrouble?.({ event: "warning", symbol, why: [reason] });
    return reason;
  });
  const rest = all.filter((entry) => !changed.includes(entry) && !late.some(({ ticket }) => ticket === entry.ticket));
  return { kept, rest };
}

/** `quiet`: how many refusals aren't told yet, since the expert may be closing the same. */
async function closeRest(
  guard: TradeGuard,
  { grid_id, symbol }: GridGroup,
  all: readonly Entry[],
  quiet: number,
): Promise<Reason[]> {
  if (refused.isPausing(guard, grid_id)) {
    return [because("grid_rest_stays", { tickets: all.map(({ ticket }) => ticket), why: [] })];
  }
  const ended: number[] = [];
  const failed: number[] = [];
  const why = new Map<string, Reason>();
  const end = async ({ ticket, kind }: Entry) => {
    try {
      const preview = kind === "order" ? guard.previewCancel(ticket) : guard.previewClose(ticket, undefined, true);
      await guard.confirm((await preview).confirm_token);
      ended.push(ticket);
    } catch (error) {
      guard.opts.log?.(`${ticket} of a grid that is over could not be closed:`, errorText(error));
      failed.push(ticket);
      for (const reason of reasonsOf(error)) why.set(JSON.stringify(reason), reason);
    }
  };
  // One without an answer keeps none of the others open.
  await asProgram(() => Promise.all(all.map(end)));
  // One may have gone before its turn, or without an answer.
  const listed = failed.length > 0 ? await guard.listGrids() : [];
  const still = listed.filter((grid) => grid.grid_id === grid_id).flatMap(membersOf);
  const left = failed.filter((ticket) => still.includes(ticket));
  const isNews = refused.times(guard, grid_id) === quiet;
  if (left.length > 0) refused.note(guard, grid_id);
  else refused.forget(guard, grid_id);
  const stays = left.length > 0 ? [because("grid_rest_stays", { tickets: left, why: [...why.values()] })] : [];
  const news = [
    ...(ended.length > 0 ? [because("grid_rest_ended", { tickets: ended })] : []),
    ...(isNews ? stays : []),
  ];
  if (news.length > 0) guard.opts.onTrouble?.({ event: "warning", symbol, why: news });
  return stays;
}
