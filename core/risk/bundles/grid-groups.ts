/*
 * Lists the grids that exist now, built from the broker's positions and waiting orders, and
 * prepares one change, cancellation or closing of a whole grid as a bundle of single steps. A
 * preview reads the grid, refuses what can't work, plans steps for its tickets, has them previewed
 * together and stores the legs with their warnings. Legs that a grid has yet to send come from the
 * bundles in guard.previews, so that checks can count orders the broker doesn't list yet. Some
 * stored bundles also carry functions that read the grid again later, for what has arrived or
 * filled since the preview.
 */
import { because, remarks } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { directionOf } from "../../analysis/positions.ts";
import { sum } from "../../analysis/sum.ts";
import type { EaAutoRule, PendingOrder, Position } from "../../bridge/records.ts";
import { HISTORY_DAYS } from "../../broker/deal-history.ts";
import { assertGone } from "../../broker/line.ts";
import { knownRules, movedByRules } from "../auto-stops.ts";
import { gridStopFigures, gridStopProblems } from "../change.ts";
import { blockedForAi, stopProblems } from "../checks.ts";
import { closingCommission } from "../closing-commission.ts";
import { lotsByTicket } from "../grid-rest.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { userSendsWarnings, usersLevelsMoved } from "../loosened-stops.ts";
import { mayManage } from "../ownership.ts";
import type { Levels } from "../previews/prepared.ts";
import { removedLevelWarnings } from "../removed-levels.ts";
import { soon } from "../soon.ts";
import { requestsOf } from "../turns.ts";
import { unhedgedWarnings } from "../unhedged.ts";
import { fixed } from "../volume.ts";
import { type Bundle, orderLeg, type PlannedStep, positionLeg, previewWhole } from "./bundle.ts";
import { comingOf, type GridsEnd, waitsAs } from "./end-sending.ts";
import { closedResult } from "./grid-result.ts";
import { givenTickets, membersOf, owedTargets } from "./grid-target.ts";
import { type GridGroup, groupGrids } from "./group-grids.ts";

const DAY_S = 86_400;

/** The latest first. */
export async function listGrids(guard: TradeGuard): Promise<GridGroup[]> {
  const { broker } = guard;
  // The catch is attached at once: targets that can't be read leave basket_profit null instead of
  // failing the whole list.
  const targets = broker.basketSupported() ? broker.listBaskets().catch(() => []) : [];
  // Taken before the broker is read. An order sent in between may then be in both lists, where
  // comingTo drops it by its price; taken afterwards, it could be in neither.
  const sending = guard.previews.grids().filter(({ declined }) => !declined);
  const unsent = new Map(sending.map((grid) => [grid.grid_id, comingOf(grid)]));
  await broker.prime({});
  const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
  const managed = (entry: Position | PendingOrder) => mayManage(guard, entry);
  const grids = groupGrids(positions.filter(managed), orders.filter(managed), guard.opts.magic);
  // An empty list has to pass assertGone first: if that rejects, the caller gets its error and not
  // "no grids".
  if (grids.length === 0) await assertGone(broker);
  const baskets = await targets;
  const owed = owedTargets(guard);
  return grids.map((grid) => {
    const missing = owed.find(({ id }) => id === grid.grid_id)?.target;
    const basket_profit = baskets.find((basket) => basket.id === grid.grid_id)?.target ?? null;
    // Tickets are compared only where a target is set and none is still owed. With tickets 11, 12
    // and 13 in the grid and 11 and 12 given, not_watched is [13].
    const given = basket_profit && !missing ? givenTickets(guard, grid.grid_id) : undefined;
    const added = given ? membersOf(grid).filter((ticket) => !given.includes(ticket)) : [];
    const coming = comingTo(grid, unsent.get(grid.grid_id) ?? []).length;
    return {
      ...grid,
      ...(coming > 0 && { coming }),
      basket_profit,
      ...(missing && { target_not_set_yet: missing }),
      ...(added.length > 0 && { not_watched: added }),
    };
  });
}

/**
 * The same grids with what their closed positions have brought: what is left of a losing one may stand in profit. Null where
 * the history can't be read.
 */
export async function withClosed<Grid extends Pick<GridGroup, "grid_id" | "started">>(
  { broker }: TradeGuard,
  grids: readonly Grid[],
): Promise<(Grid & { closed_result?: number | null })[]> {
  if (grids.length === 0) return [];
  const read = async () => {
    const { server_time } = await broker.getAccount();
    const oldest = Math.min(...grids.map(({ started }) => started));
    // One read serves all the grids, so the oldest sets its length. A start 40.5 days ago asks for
    // ceil(40.5) + 1 = 42 days, unless HISTORY_DAYS is more.
    return broker.getHistory(Math.max(HISTORY_DAYS, Math.ceil((server_time - oldest) / DAY_S) + 1));
  };
  // A failed account read ends here as well as a failed history. Null then becomes each
  // closed_result, while an empty list of deals still goes through closedResult.
  const deals = await read().catch(() => null);
  return grids.map((grid) => ({ ...grid, closed_result: deals && closedResult(deals, grid.grid_id) }));
}

export type GridAction = "modify" | "cancel" | "close" | "close_all";

const ACTION_WORDS: Record<GridAction, string> = {
  modify: "CHANGE SL/TP of",
  cancel: "CANCEL the waiting orders of",
  close: "CLOSE the positions of",
  close_all: "CLOSE",
};

/**
 * Throws a refusal when nothing can be done; nothing is stored before the last line. A level that
 * is undefined stays as it is on each order, while 0 counts as given.
 */
export async function previewGridAction(guard: TradeGuard, grid_id: number, action: GridAction, levels: Levels) {
  const { sl, tp } = levels;
  const asked: Asked = { action: `grid_${action}`, grid_id, sl, tp };
  // Looked up before listGrids waits for the broker, for the same reason as there. Only a change
  // needs the unsent legs, to check its levels against them; for the other actions `coming` stays
  // empty.
  const sending = action === "modify" && guard.previews.grids().find((each) => each.grid_id === grid_id);
  const unsent = sending ? comingOf(sending) : [];
  const grid = (await listGrids(guard)).find((each) => each.grid_id === grid_id);
  if (!grid) {
    await assertGone(guard.broker);
    throw guard.refusal(asked, undefined, [because("grid_gone", { grid: grid_id })]);
  }
  const { symbol } = grid;
  if (action === "modify" && sl === undefined && tp === undefined)
    throw guard.refusal(asked, symbol, [because("no_levels_given")]);

  // Cancelling touches waiting orders only, so it is allowed even where the filled ones have
  // merged into one position.
  if (action !== "cancel" && (await isInPosition(guard, symbol)))
    throw guard.refusal(asked, symbol, [because("grid_in_position", { symbol })]);

  const coming = comingTo(grid, unsent);
  // `kept` are tickets that can't take the new levels. They get no step, are named in a warning,
  // and are skipped again when `rest` plans what remains.
  const kept = action === "modify" ? await beyondLevels(guard, grid, levels) : [];
  const going = without(grid, ({ ticket }) => kept.includes(ticket));
  // The stop checks and figures count orders still to come, because they will share the risk. The
  // steps don't include them: they have no ticket yet.
  const withComing = (some: GridGroup) => ({ ...some, orders: [...some.orders, ...coming] });
  const tooMuch =
    action === "modify"
      ? [...crossedProblems(grid, coming, levels), ...(await gridStopProblems(guard, withComing(grid), sl, kept))]
      : [];
  if (tooMuch.length > 0) throw guard.refusal(asked, symbol, tooMuch);

  const rules = sl === undefined ? [] : await knownRules(guard);
  const steps = action === "modify" ? modifySteps(guard, going, levels, rules) : closeSteps(guard, grid, action);
  // For a grid with members only "cancel" and "close" can end up without steps, hence just two
  // codes: beyondLevels never holds back everything, and "close_all" takes both kinds.
  if (steps.length === 0) {
    await assertGone(guard.broker);
    const code = action === "cancel" ? "grid_without_orders" : "grid_without_positions";
    throw guard.refusal(asked, symbol, [because(code, { grid: grid_id })]);
  }
  const { legs, previews } = await previewWhole(guard, asked, symbol, steps);
  const { result_at_sl, warnings } = await gridStopFigures(
    guard,
    withComing(going),
    action === "modify" ? sl : undefined,
  );
  // Stored with the bundle too, not only shown among the warnings.
  const leaves = kept.length > 0 ? because("grid_orders_keep_levels", { tickets: kept }) : undefined;
  warnings.unshift(...(await blockedForAi(guard)), ...(leaves ? [leaves] : []));
  warnings.push(...movedByRules(previews), ...usersLevelsMoved(previews));
  if (action === "modify") {
    warnings.push(...removedLevelWarnings([...going.positions, ...going.orders], levels));
    warnings.push(...(await userSendsWarnings(guard, requestsOf({ legs }))));
  }
  // A new take profit on the orders doesn't replace the target of the whole grid, so both are in
  // force afterwards.
  if (action === "modify" && levels.tp !== undefined && grid.basket_profit) {
    const { currency } = await guard.broker.getAccount();
    warnings.push(because("grid_target_stays", { target: grid.basket_profit, currency }));
  }
  if (coming.length > 0) warnings.push(because("grid_still_coming", { orders: coming.length }));
  if (action === "close" && (grid.waiting > 0 || grid.coming)) {
    warnings.push(because("grid_orders_stay", { orders: grid.waiting, coming: grid.coming }));
  }
  const closes = action === "close" || action === "close_all";
  const lots = grid.positions.map(({ volume }) => ({ symbol, volume }));
  // Without a closing the first list is empty, so `told` is undefined and closed_result is left
  // out below.
  const [[told], commission, unhedged] = await Promise.all([
    closes ? soon(withClosed(guard, [grid])) : [],
    closingCommission(guard, lots, !closes, [symbol]),
    closes ? unhedgedWarnings(guard, lotsByTicket(grid.positions)) : [],
  ]);
  warnings.push(...unhedged);
  // The counts are of what this action touches, so "cancel" has 0 positions and "close" 0 orders.
  // A new_sl of null means that no stop was given. A closed_result of 0 is shown, but null, for an
  // unreadable history, is not.
  const figures = {
    order: `${ACTION_WORDS[action]} grid ${grid_id} ${symbol}`,
    grid_id,
    grid_action: action,
    positions: action === "cancel" ? 0 : grid.filled,
    orders: action === "close" ? 0 : going.orders.length,
    ...(action === "modify" && { new_sl: sl ?? null, new_tp: tp ?? null }),
    ...(result_at_sl !== undefined && { result_at_sl }),
    ...(action === "modify" && tp && { result_at_tp: resultAtTarget(going, previews) }),
    ...(warnings.length > 0 && remarks("warnings", warnings)),
    ...(typeof told?.closed_result === "number" && { closed_result: told.closed_result }),
    ...(closes && { estimated_result: grid.floating }),
    ...commission,
    steps: legs.map((leg) => leg.label),
  };
  const gridNow = async () => (await listGrids(guard)).find((each) => each.grid_id === grid_id);
  // Without `ends` the bundle is confined to the tickets previewed. That is enough for "close",
  // which leaves waiting orders alone, and for a change to a grid with nothing left to send.
  const ends: GridsEnd | undefined =
    action === "close" || (action === "modify" && !sending)
      ? undefined
      : {
          grids: new Set([grid_id]),
          whole: action === "close_all",
          ...(action === "modify" && { levels }),
          ...(action === "close_all" && {
            // Finds positions that aren't closed yet, such as an order that filled after the
            // preview. Passing "close" leaves the waiting orders to `rest`.
            async open(closed) {
              const now = await gridNow();
              return now
                ? closeSteps(
                    guard,
                    without(now, ({ ticket }) => closed.has(ticket)),
                    "close",
                    true,
                  )
                : [];
            },
          }),
          async rest(done, closed) {
            const now = await gridNow();
            if (!now) return [];
            // Orders are checked against `done` but positions against `closed`. A ticket that is
            // in `done` only is skipped as an order, yet still gets closed if it is listed as a
            // position by now.
            if (action !== "modify") {
              const orders = now.orders.filter(({ ticket }) => !done.has(ticket));
              const positions = now.positions.filter(({ ticket }) => !closed.has(ticket));
              return closeSteps(guard, { ...now, orders, positions }, action, true);
            }
            const left = without(now, ({ ticket }) => done.has(ticket) || kept.includes(ticket));
            // A level that wasn't given matches whatever the entry has. With sl 1990 and no tp, an
            // entry at 1990/2010 is finished, while one at 0/2010 gets a step.
            const hasThem = (entry: { sl: number; tp: number }) =>
              (sl ?? entry.sl) === entry.sl && (tp ?? entry.tp) === entry.tp;
            return modifySteps(guard, without(left, hasThem), levels, rules);
          },
        };
  return guard.storeBundle({ kind: "grid_action", legs, symbol, grid_id, ends, leaves }, asked, figures);
}

/**
 * Whether the grid's filled orders are part of a netting account's one position. Nobody may have read yet the deals that
 * show it.
 */
async function isInPosition({ broker }: TradeGuard, symbol: string): Promise<boolean> {
  const positions = await broker.getPositions();
  if (!positions.some((position) => position.symbol === symbol)) return false;
  if (broker.knownNetting() === undefined) await soon(broker.getHistory(HISTORY_DAYS).catch(() => []));
  // Still undefined after the read counts as no, so the action isn't refused for want of an
  // answer.
  return broker.knownNetting() === true;
}

/**
 * What one target for all of it brings. Stop orders fill on the price's way there. Limit orders don't, and count only while
 * nothing else is left of the grid.
 */
function resultAtTarget(
  { positions, orders }: GridGroup,
  previews: readonly { result_at_tp?: number | null }[],
): number {
  // Matched to the previews by index, so it relies on modifySteps planning positions first and
  // orders after them. One position, one limit and one stop order give true, false, true: the
  // first and third results are added.
  const isReached = [...positions.map(() => true), ...orders.map(({ type }) => type.endsWith("_STOP"))];
  const reached = previews.filter((_, i) => isReached[i]);
  // With only limit orders left, all previews count. A preview without a result adds 0.
  return fixed(
    sum(reached.length > 0 ? reached : previews, (preview) => preview.result_at_tp ?? 0),
    2,
  );
}

function modifySteps(
  guard: TradeGuard,
  { positions, orders }: GridGroup,
  { sl, tp }: Levels,
  rules: readonly EaAutoRule[],
): PlannedStep[] {
  // Each ticket has its own step. An order gets a second function that changes the same ticket as
  // a position, because it may fill before its turn.
  return [
    ...positions.map(({ ticket }) => positionLeg([ticket], () => guard.previewModify(ticket, sl, tp, rules, true))),
    ...orders.map(({ ticket }) =>
      orderLeg(
        ticket,
        () => guard.previewModifyOrder(ticket, { sl, tp }, true),
        () => guard.previewModify(ticket, sl, tp, undefined, true),
      ),
    ),
  ];
}

type GridOrder = GridGroup["orders"][number];

/**
 * Only the two lists are filtered. Totals such as `filled`, `waiting` and `floating` are copied as
 * they were, so count the lists of the result instead.
 */
const without = (
  { positions, orders, ...grid }: GridGroup,
  isOut: (entry: Pick<GridOrder, "ticket" | "sl" | "tp">) => boolean,
): GridGroup => ({
  ...grid,
  positions: positions.filter((position) => !isOut(position)),
  orders: orders.filter((order) => !isOut(order)),
});

/** Those of a grid's unsent orders that aren't listed by now, as they will wait. */
function comingTo({ positions, orders, started: time }: GridGroup, unsent: Bundle["legs"]): GridOrder[] {
  return unsent.flatMap(({ preview }) => {
    const { request } = preview;
    const type = waitsAs(preview);
    if (!type || request.action !== "open" || request.price === undefined) return [];
    const { price: price_open, volume, sl = 0, tp = 0 } = request;
    // An entry at the same price means that the order has arrived. With 1998.5 and 1996.5 unsent
    // and 1998.5 listed, only 1996.5 is still coming.
    if ([...positions, ...orders].some((entry) => entry.price_open === price_open)) return [];
    // The ticket 0 is a placeholder, so these entries serve for checks and counts and must not
    // become steps.
    return { ticket: 0, kind: "order", type, time, price_open, volume, sl, tp };
  });
}

/**
 * The waiting orders at whose prices these levels can't stand, such as those below a stop that was moved into profit. They
 * must not keep the others from getting it; where there are no others, each is told with its reason.
 */
async function beyondLevels(
  { broker }: TradeGuard,
  { symbol, side, positions, orders }: GridGroup,
  { sl, tp }: Levels,
): Promise<readonly number[]> {
  const info = await broker.getSymbolInfo(symbol);
  const beyond = orders.filter(({ price_open }) => stopProblems(side, price_open, sl, tp, info).length > 0);
  // For a BUY grid with its stop moved to 2001, a waiting order at 1998 is beyond. If a position
  // is open, that order is held back; if such orders are all there is, none is, and each runs into
  // its own refusal.
  const isAll = positions.length === 0 && beyond.length === orders.length;
  return isAll ? [] : beyond.map(({ ticket }) => ticket);
}

/** What the broker tells of each order that is there already. */
function crossedProblems({ side }: GridGroup, coming: readonly GridOrder[], { sl, tp }: Levels): Reason[] {
  const sign = directionOf(side);
  // A price equal to the level counts as crossed, and a level of 0 or undefined crosses nothing.
  // For BUY orders at 1998.5 and 1996.5 with sl 1997, the differences 1.5 and -0.5 give one. The
  // take profit uses the opposite sign.
  const crossedBy = (level: number | undefined, way: number) =>
    level ? coming.filter(({ price_open }) => way * (price_open - level) <= 0).length : 0;
  const [bySl, byTp] = [crossedBy(sl, sign), crossedBy(tp, -sign)];
  return [
    ...(sl && bySl > 0 ? [because("grid_sl_crossed", { sl, n: bySl })] : []),
    ...(tp && byTp > 0 ? [because("grid_tp_crossed", { tp, n: byTp })] : []),
  ];
}

/** What is open loses meanwhile, so it goes first. `unread`: the steps are sent at once. */
function closeSteps(
  guard: TradeGuard,
  { positions, orders }: GridGroup,
  action: Exclude<GridAction, "modify">,
  unread?: boolean,
): PlannedStep[] {
  const tickets = action === "cancel" ? [] : positions.map(({ ticket }) => ticket);
  // Where the broker closes several at once, all positions share one step. "close_all" on 3
  // positions and 2 orders then has 3 steps, otherwise 5.
  const closes =
    tickets.length > 0 && guard.broker.closesTogether()
      ? [positionLeg(tickets, () => guard.previewCloseMany(tickets, false, unread))]
      : tickets.map((ticket) => positionLeg([ticket], () => guard.previewClose(ticket, undefined, unread)));
  const cancels =
    action === "close" ? [] : orders.map(({ ticket }) => orderLeg(ticket, () => guard.previewCancel(ticket, true)));
  return [...closes, ...cancels];
}
