/*
 * Turns one request into a bundle of single previews that are confirmed with one token. The
 * entries are narrowed to those in scope and then to those that may be managed; each becomes a
 * planned step, and the steps that are refused are reported while the others stay. Beside that it
 * finds the grids and entries with several targets that are still being sent and decides whether
 * the action reaches their unsent orders too. That goes into the bundle as `ends`, whose `rest`
 * reads the account again when it is called and plans steps for what has come since.
 */
import { because, isFor, Refusal, remarks, toAi } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { orderSide } from "../../analysis/positions.ts";
import { sum } from "../../analysis/sum.ts";
import type { EaAutoRule, PendingOrder, Position, Side } from "../../bridge/records.ts";
import { assertGone } from "../../broker/line.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { knownRules, movedByRules } from "../auto-stops.ts";
import { blockedForAi } from "../checks.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { userSendsWarnings, usersLevelsMoved } from "../loosened-stops.ts";
import type { StoredPreview } from "../open-previews.ts";
import { goneOrder, mayManage, missingEntry } from "../ownership.ts";
import { requestsOf, ticketsOf } from "../turns.ts";
import { orderLeg, type PlannedStep, positionLeg, previewSteps } from "./bundle.ts";
import { bracketsWithin, comingOf, type GridsEnd, noteListed, waitsAs } from "./end-sending.ts";
import { gridIdOf } from "./grid-legs.ts";

/**
 * The filters add up: an entry must pass each one that is given. An empty `tickets` list is a
 * filter that nothing passes, unlike an omitted one.
 */
export interface BulkActionRequest {
  action: "clear_sl" | "clear_tp" | "cancel_pending";
  /** Omitted or blank: every symbol. */
  symbol?: string;
  /**
   * A position's type is its side; for a waiting order the side is derived from its kind.
   */
  side?: Side;
  /** Omitted: whatever else is asked for alone decides. */
  tickets?: readonly number[];
  /** For cancel_pending; omitted: every kind. */
  order_types?: readonly PendingOrder["type"][];
  /** For clear_sl and clear_tp. */
  include?: "positions" | "orders" | "all";
}

const ACTION_WORDS = {
  clear_sl: "REMOVE THE STOP LOSS of",
  clear_tp: "REMOVE THE TAKE PROFIT of",
  cancel_pending: "CANCEL",
};
/**
 * Limits the reasons spelled out for refused steps, and also how many missing tickets are looked
 * up.
 */
const SKIPPED_SHOWN = 5;

/** One action on many entries. What the limits refuse is left out with its reason; the others still go. */
export async function previewBulkAction(guard: TradeGuard, request: BulkActionRequest) {
  const { broker } = guard;
  const { action, side, order_types: kinds } = request;
  const asked: Asked = { ...request, action: `bulk_${action}` };
  const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
  const entries = [...positions, ...orders];
  noteListed(guard, entries);
  const symbol = await chosenSymbol(guard, request.symbol, entries);
  const ofKinds = kinds ? kinds.join(", ") : undefined;

  const found = inScope(request, symbol, positions, orders);
  const items = [...found.positions, ...found.orders];
  // Comes before the refusal below, so if it throws, the caller gets that error and isn't told
  // that there was nothing to change.
  if (items.length === 0) await assertGone(broker);
  const taken = items.filter((item) => mayManage(guard, item));
  // Counts what fits the request but may not be managed. What the limits refuse is told apart from
  // it, as `skipped`.
  const leftOut = items.length - taken.length;
  // For a cancel only waiting orders count as present, so a ticket that has become a position is
  // reported as gone. For the levels either list will do.
  const gone = await whyGone(guard, request, action === "cancel_pending" ? orders : entries);
  if (taken.length === 0) {
    throw guard.refusal(asked, symbol, [
      because("nothing_to_change", { action, kinds, symbol, side, others: leftOut }),
      ...gone,
    ]);
  }
  // Named tickets that are gone, out of scope, without the level or not to be managed. One that
  // the limits refuse isn't among them, since it was taken and is told in `skipped`.
  const unchanged = request.tickets?.filter((one) => !taken.some(({ ticket }) => ticket === one)) ?? [];

  // The previews take time in which more may come.
  const ends = action === "cancel_pending" ? endsOf(guard, request, symbol, orders, taken) : undefined;
  // Read once here and handed to each position's step.
  const rules = action === "clear_sl" ? await knownRules(guard) : [];
  // Positions come before orders, and previewSteps keeps that order in the legs, which is the
  // order of sending.
  const steps = [
    ...found.positions.filter((each) => taken.includes(each)).map((each) => positionStep(guard, action, each, rules)),
    ...found.orders.filter((each) => taken.includes(each)).map((each) => orderStep(guard, action, each)),
  ];
  const { legs, previews, refused: skipped } = await previewSteps(guard, asked, symbol, steps);
  // If not one step passed, the reasons become the refusal and no bundle is stored.
  if (legs.length === 0) throw new Refusal(skipped);
  // Taken from the legs, not from `taken`: a refused entry keeps its level, and a grid with such
  // an entry must not pass for wholly cleared in stillComing.
  const cleared = new Set(legs.flatMap(({ preview }) => ticketsOf(preview.request)));
  const changed = taken.filter(({ ticket }) => cleared.has(ticket));
  // With named tickets the symbols come from what is really changed. If one on XAUUSD is refused
  // and one on XAGUSD passes, this gives "XAGUSD". Without tickets it is the requested symbol, or
  // undefined for every symbol.
  const where = request.tickets ? [...new Set(changed.map((item) => item.symbol))].join(", ") : symbol;
  const scope = `${side ? `${side} ` : ""}${where ?? "every symbol"}`;
  // The ends of a cancel were settled before the previews. Those of a cleared level can be known
  // only now, as they depend on which entries passed.
  const still = ends
    ? { ends, warnings: comingWarnings(guard, ends, taken) }
    : stillComing(guard, request, symbol, entries, cleared);

  const told = previews.flatMap(({ why = [] }) => why);
  // Of the remarks on the single previews, only these kinds are passed on from here. The Map below
  // is keyed by their text, so a remark that several entries share is told once.
  const once = told.filter((reason) =>
    isFor([reason], "netting_levels", "netting_waits", "netting_untold", "ends_team_case", "watch_leaves_stop"),
  );
  const warnings = [
    ...(await blockedForAi(guard)),
    ...gone,
    ...(skipped.length > 0 ? [leftOutFor(skipped)] : []),
    ...movedByRules(previews),
    ...usersLevelsMoved(previews),
    ...(await userSendsWarnings(guard, requestsOf({ legs }))),
    ...still.warnings,
    ...new Map(once.map((reason) => [toAi(reason), reason])).values(),
  ];
  // Relies on the label that a single ticket gets. A leg for several tickets would start with
  // "positions " and be counted as an order, so positionStep must go on passing one ticket each.
  const positionCount = legs.filter((leg) => leg.label.startsWith("position ")).length;
  const orderCount = legs.length - positionCount;
  const what =
    action === "cancel_pending"
      ? `${orderCount} pending order(s)${ofKinds ? ` (${ofKinds})` : ""}`
      : `${positionCount} position(s) and ${orderCount} pending order(s)`;
  const figures = {
    order: `${ACTION_WORDS[action]} ${what} on ${scope}`,
    bulk_action: action,
    scope: { symbol: where ?? null, side: side ?? null, ...(kinds && { order_types: kinds }) },
    positions: positionCount,
    orders: orderCount,
    ...(action === "clear_sl" && { new_sl: 0 }),
    ...(action === "clear_tp" && { new_tp: 0 }),
    ...(leftOut > 0 && { left_out: leftOut }),
    ...(unchanged.length > 0 && { left_out_tickets: unchanged }),
    ...(skipped.length > 0 && { skipped: skipped.map(toAi) }),
    ...(warnings.length > 0 && remarks("warnings", warnings)),
    steps: legs.map((leg) => leg.label),
  };
  // The bundle keeps this because it changes what a confirmation does: in the tests, an order that
  // has moved since the preview is cancelled if no tickets were named and left alone if it was
  // named.
  const isNamed = request.tickets !== undefined;
  const whole = { kind: "bulk", legs, symbol: symbol ?? "", grid_id: 0, ends: still.ends, isNamed } as const;
  return guard.storeBundle(whole, asked, figures);
}

/** Of the named tickets that aren't there: whoever goes by an old list takes an order that has filled for cancelled. */
function whyGone(
  guard: TradeGuard,
  { action, tickets = [] }: BulkActionRequest,
  listed: readonly { ticket: number }[],
): Promise<Reason[]> {
  // The Set makes a ticket that was named twice be explained once.
  const absent = [...new Set(tickets)].filter((one) => !listed.some(({ ticket }) => ticket === one));
  const why = (ticket: number) =>
    action === "cancel_pending"
      ? goneOrder(guard, ticket)
      : missingEntry(guard, ticket, because("position_gone", { ticket }));
  return Promise.all(absent.slice(0, SKIPPED_SHOWN).map(why));
}

/**
 * The grids, and the entries with several targets that are being sent, of which it cancels all that waits. Whoever names no
 * tickets means what is still to come as well, though none of it may be listed yet.
 */
function endsOf(
  guard: TradeGuard,
  { side, tickets, order_types: kinds }: BulkActionRequest,
  symbol: string | undefined,
  orders: readonly PendingOrder[],
  taken: readonly { ticket: number }[],
): GridsEnd {
  // Whether an unsent order falls under the request. It has no ticket that could have been named,
  // so a request by tickets never means it; nor is one meant for which waitsAs gives no kind.
  const isMeant = (coming: StoredPreview) => {
    const type = waitsAs(coming);
    if (tickets || !type || (symbol && coming.symbol !== symbol)) return false;
    return (!side || orderSide(type) === side) && (kinds?.includes(type) ?? true);
  };
  // One meant order among those still to come is enough to bring in its grid.
  const comingGrids = guard.previews.grids().filter((grid) => comingOf(grid).some(({ preview }) => isMeant(preview)));
  const comingBrackets = [...guard.brackets].filter((bracket) => bracket.coming().some(isMeant));
  const queued = guard.previews.queued().filter(isMeant);
  const idOf = ({ comment }: PendingOrder) => gridIdOf(comment);
  const going = new Set(taken.map(({ ticket }) => ticket));
  // The grids that keep at least one listed order. If two of a grid's three listed orders are
  // cancelled, its id lands here and the list doesn't count as a reason to end it.
  const stay = new Set(orders.filter(({ ticket }) => !going.has(ticket)).map(idOf));
  const listed = orders.flatMap((order) => idOf(order) ?? []).filter((id) => !stay.has(id));
  // A grid with a meant order still to come is added whatever `stay` says, which also covers one
  // that has no listed order yet.
  const grids = new Set([...listed, ...comingGrids.map(({ grid_id }) => grid_id)]);
  // A bracket can be found both ways, through its cancelled tickets and through what is to come;
  // the Set keeps it once.
  const brackets = [...new Set([...bracketsWithin(guard, [...going]), ...comingBrackets])];
  return {
    grids,
    brackets,
    queued,
    whole: false,
    async rest(done) {
      // Without grids and brackets no order could belong to them, which saves asking the broker.
      const now = grids.size + brackets.length > 0 ? await guard.broker.getPendingOrders() : [];
      // An order without a grid id is looked up as NaN, so it can match only through a bracket's
      // tickets. Those are read at this moment and include what came after the preview.
      const isOfThem = (order: PendingOrder) =>
        grids.has(idOf(order) ?? Number.NaN) || brackets.some(({ tickets }) => tickets.has(order.ticket));
      const left = now.filter((order) => !done.has(order.ticket) && isOfThem(order));
      return left.map((order) => orderStep(guard, "cancel_pending", order));
    },
  };
}

/** What is still to come of the orders that it cancels, and whether that ends as well. */
function comingWarnings(
  guard: TradeGuard,
  { grids, brackets = [], queued = [] }: GridsEnd,
  taken: readonly { comment: string }[],
): Reason[] {
  // Grids of which at least one order is cancelled, whether or not they end with it.
  const touched = new Set(taken.map(({ comment }) => gridIdOf(comment)));
  const sending = guard.previews.grids().filter(({ declined }) => !declined);
  const unsent = (some: typeof sending) => sum(some, (grid) => comingOf(grid).length);
  // Adds up three sources. A grid with 2 unsent orders and 1 queued order give `orders: 3`.
  const ended =
    unsent(sending.filter(({ grid_id }) => grids.has(grid_id))) +
    sum(brackets, (bracket) => bracket.coming().length) +
    queued.length;
  // Orders of grids that lose some waiting orders but go on, as after a cancel by ticket.
  const kept = unsent(sending.filter(({ grid_id }) => touched.has(grid_id) && !grids.has(grid_id)));
  return [
    ...(ended > 0 ? [because("coming_cancelled", { orders: ended })] : []),
    ...(kept > 0 ? [because("coming_not_cancelled", { orders: kept })] : []),
  ];
}

/**
 * Of which grids and entries with several targets, while they are being sent, it clears all that has come: the rest goes
 * without that level as well. Its user is told of that, and of those that keep theirs.
 */
function stillComing(
  guard: TradeGuard,
  request: BulkActionRequest,
  symbol: string | undefined,
  entries: readonly (Position | PendingOrder)[],
  cleared: ReadonlySet<number>,
): { ends?: GridsEnd; warnings: Reason[] } {
  const { action, side, include = "all" } = request;
  const [level, name] = action === "clear_sl" ? (["sl", "SL"] as const) : (["tp", "TP"] as const);
  // An unsent order that has no such level loses nothing and isn't counted.
  const unsent = (coming: readonly StoredPreview[]) =>
    coming.filter(
      ({ request: order }) =>
        order.action === "open" &&
        order[level] &&
        (!symbol || order.symbol === symbol) &&
        (!side || order.side === side),
    ).length;
  // True if at least one entry that has come bears the level and every such entry is being
  // cleared. With two targets come, clearing both gives true and clearing one gives false. A
  // request for positions or orders alone never reaches what is still to come.
  const isCleared = (come: typeof entries) => {
    const withLevel = come.filter((entry) => entry[level] > 0);
    return include === "all" && withLevel.length > 0 && withLevel.every(({ ticket }) => cleared.has(ticket));
  };
  // Grids and brackets share one shape here, so that they can be sorted and counted together.
  // Those with no matching unsent order drop out and cause no warning.
  const sending = [
    ...guard.previews.grids().map((grid) => ({
      grid,
      orders: unsent(comingOf(grid).map(({ preview }) => preview)),
      come: entries.filter(({ comment }) => gridIdOf(comment) === grid.grid_id),
    })),
    ...[...guard.brackets].map((bracket) => ({
      bracket,
      orders: unsent(bracket.coming()),
      come: entries.filter(({ ticket }) => bracket.tickets.has(ticket)),
    })),
  ].filter(({ orders }) => orders > 0);
  const [going, kept] = [true, false].map((is) => sending.filter(({ come }) => isCleared(come) === is));
  const told = (code: "coming_cleared" | "coming_kept", of: typeof sending) =>
    of.length > 0 ? [because(code, { orders: sum(of, ({ orders }) => orders), level: name })] : [];
  const warnings = [...told("coming_cleared", going), ...told("coming_kept", kept)];
  if (going.length === 0) return { warnings };
  const grids = new Set(going.flatMap((each) => ("grid" in each ? each.grid.grid_id : [])));
  const brackets = going.flatMap((each) => ("bracket" in each ? each.bracket : []));
  // For clear_tp `levels` is { tp: 0 }: the unsent orders are to go without the level, while
  // `rest` deals with those that came with it.
  const ends: GridsEnd = {
    grids,
    brackets,
    whole: false,
    levels: { [level]: 0 },
    async rest(done) {
      const [positions, orders] = await Promise.all([guard.broker.getPositions(), guard.broker.getPendingOrders()]);
      const isLeft = ({ ticket, comment }: Position | PendingOrder) =>
        !done.has(ticket) &&
        (grids.has(gridIdOf(comment) ?? Number.NaN) || brackets.some(({ tickets }) => tickets.has(ticket)));
      // Side, symbol and tickets are left out on purpose, because isLeft goes by grid and bracket.
      // What remains is the check for the level, so entries that already came without it get no
      // step.
      const found = inScope({ action }, undefined, positions, orders);
      const rules = action === "clear_sl" ? await knownRules(guard) : [];
      return [
        ...found.positions.filter(isLeft).map((each) => positionStep(guard, action, each, rules)),
        ...found.orders.filter(isLeft).map((each) => orderStep(guard, action, each)),
      ];
    },
  };
  return { ends, warnings };
}

/** The account's name of the symbol, looked for among what is open first; nothing for every symbol. */
async function chosenSymbol(
  guard: TradeGuard,
  text: string | undefined,
  entries: readonly (Position | PendingOrder)[],
): Promise<string | undefined> {
  const wanted = text?.trim();
  if (!wanted) return undefined;
  const names = entries.map((entry) => entry.symbol);
  // An exact match goes first, in case two names differ only in their case. After that "xauusd"
  // finds an open XAUUSD, and the broker is asked only if neither search succeeds.
  if (names.includes(wanted)) return wanted;
  const sameName = names.find((name) => name.toUpperCase() === wanted.toUpperCase());
  return sameName ?? (await resolveSymbol(guard.broker, wanted));
}

function inScope(
  { action, side, tickets, order_types, include = "all" }: BulkActionRequest,
  symbol: string | undefined,
  positions: readonly Position[],
  orders: readonly PendingOrder[],
) {
  // The side is passed in because the two lists keep it differently: as a position's type, or
  // within an order's kind.
  const chosen = (entry: Position | PendingOrder, entrySide: Side) =>
    (!symbol || entry.symbol === symbol) && (!side || entrySide === side) && (tickets?.includes(entry.ticket) ?? true);
  const ownOrders = orders.filter((order) => chosen(order, orderSide(order.type)));
  if (action === "cancel_pending") {
    return { positions: [], orders: ownOrders.filter((order) => order_types?.includes(order.type) ?? true) };
  }
  // A level of 0 means that there is none, so such an entry has nothing to clear.
  const hasLevel = (entry: Position | PendingOrder) => (action === "clear_sl" ? entry.sl : entry.tp) > 0;
  return {
    positions:
      include === "orders" ? [] : positions.filter((position) => chosen(position, position.type) && hasLevel(position)),
    orders: include === "positions" ? [] : ownOrders.filter(hasLevel),
  };
}

type Action = BulkActionRequest["action"];

function positionStep(
  guard: TradeGuard,
  action: Action,
  { ticket }: Position,
  rules: readonly EaAutoRule[],
): PlannedStep {
  // The 0 removes the one level; the other is passed as undefined because the request doesn't
  // concern it.
  const [sl, tp] = action === "clear_sl" ? [0, undefined] : [undefined, 0];
  return positionLeg([ticket], () => guard.previewModify(ticket, sl, tp, rules));
}

function orderStep(guard: TradeGuard, action: Action, { ticket }: PendingOrder): PlannedStep {
  // Only a function at this point: the preview is made when previewSteps gets to this step, at
  // most TOGETHER of them at a time.
  const preview = () =>
    action === "cancel_pending"
      ? guard.previewCancel(ticket)
      : guard.previewModifyOrder(ticket, action === "clear_sl" ? { sl: 0 } : { tp: 0 });
  return orderLeg(ticket, preview);
}

function leftOutFor(skipped: readonly Reason[]): Reason {
  // With 7 skipped, `n` is 7, five reasons are spelled out and the mark shows that there are more.
  const more = skipped.length > SKIPPED_SHOWN ? " …" : "";
  return because("some_left_out", { n: skipped.length, why: skipped.slice(0, SKIPPED_SHOWN), more });
}
