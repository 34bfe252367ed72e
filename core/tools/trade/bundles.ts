/*
 * Declares the tools whose one call concerns many orders: three previews (a new grid, an action on
 * a whole grid, a bulk change) and a listing of grids. Each preview runs on input that its schema
 * has checked, refuses combinations that don't fit together where it tests for them, and hands the
 * rest to the guard of the call's account, which builds the preview. The listing joins what the
 * guard, the broker and the record of waiting orders know about each grid, matched by grid id.
 */
import { z } from "zod";
import { refusedFor, remarks, unfit } from "../../../shared/refusals/refusals.ts";
import { blocksOf } from "../../bridge/expert-words.ts";
import { isoFromUnix, withIsoTimes } from "../../broker/server-time.ts";
import { withClosed } from "../../risk/bundles/grid-groups.ts";
import { GRID_MAX_ORDERS, GRID_MIN_ORDERS, gridIdOf } from "../../risk/bundles/grid-legs.ts";
import { ownName, refuseUnknown, symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { APPROVAL, BUNDLE_LIMIT_MS, expiresInMinutes, level, lots, price, side, ticket } from "./inputs.ts";
import { automationsWaiting } from "./still-waiting.ts";

/**
 * `as const` keeps the literal names, so `z.enum` can both check them at run time and give
 * `order_types` its type. Market orders have no place in the list, since cancel_pending concerns
 * orders that still wait.
 */
const BULK_ORDER_TYPES = [
  "BUY_LIMIT",
  "SELL_LIMIT",
  "BUY_STOP",
  "SELL_STOP",
  "BUY_STOP_LIMIT",
  "SELL_STOP_LIMIT",
] as const;

/** Tools whose one confirmation sends many requests. */
export const bundleTools = [
  defineTool({
    name: "preview_grid",
    title: "Preview a grid of orders",
    description: `Step 1 of a grid entry: several orders of one side at equal distances. kind limit steps away from the price (entries on a pullback), kind stop steps with it (entries on a break-out). The whole grid counts as one trade for the risk limit per trade, and needs one free entry per order. Every order carries the comment "ZUV grid <grid_id>". tp_mode basket closes the whole grid once its open positions' profit reaches basket_profit; the EA watches that (1.27 and later).${APPROVAL}`,
    does: "previews",
    accounts: "one",
    opensRisk: true,
    unasked: "never",
    limitMs: BUNDLE_LIMIT_MS,
    input: {
      symbol: symbolText.describe("Symbol, e.g. XAUUSD"),
      side,
      kind: z.enum(["limit", "stop"]),
      orders: z.int().min(GRID_MIN_ORDERS).max(GRID_MAX_ORDERS).describe("How many orders"),
      step: z.number().positive().describe("Distance between two orders in price units (2 means 2.00 on XAUUSD)"),
      first_price: price.describe("Price of the first order; omit to open it at market"),
      volume: lots.describe("Lots of the first order"),
      lot_mode: z
        .enum(["same", "add", "multiply"])
        .default("same")
        .describe("add: each next order lot_add more; multiply: each next order lot_multiplier times the one before"),
      lot_add: z.number().min(0).optional(),
      lot_multiplier: z.number().min(1).optional(),
      sl_mode: z
        .enum(["price", "distance", "none"])
        .optional()
        .describe(
          "price: one stop loss price for every order; distance: sl away from each order's own price; omit for none",
        ),
      sl: price,
      tp_mode: z
        .enum(["distance", "price", "basket", "none"])
        .optional()
        .describe(
          "distance: tp away from each order's price; price: one target for all; basket: at basket_profit; omit for none",
        ),
      tp: price,
      basket_profit: price.describe("tp_mode basket: in account currency"),
      expires_in_minutes: expiresInMinutes.describe("The waiting orders are removed after this many minutes"),
    },
    // Refuses lot settings that the chosen mode would leave unused. `lot_mode` defaults to "same",
    // so `lot_add: 0.01` given without a mode is refused here instead of yielding a grid of equal
    // lots that the caller didn't mean.
    run(request, rt) {
      const { lot_mode, lot_add, lot_multiplier } = request;
      // Compared with undefined because 0 is a valid `lot_add`: a plain truth test would let 0
      // through beside another mode. The reverse case, mode "add" without `lot_add`, isn't judged
      // here and goes on to the guard.
      if (lot_add !== undefined && lot_mode !== "add") throw unfit("lot_add needs lot_mode add");
      if (lot_multiplier !== undefined && lot_mode !== "multiply")
        throw unfit("lot_multiplier needs lot_mode multiply");
      return rt.account().guard.previewGrid(request);
    },
  }),

  defineTool({
    name: "list_grids",
    title: "Grids on the account",
    description:
      'The grids on the account (orders with the comment "ZUV grid <id>"), newest first: filled positions, waiting orders, those that the broker dropped, floating and closed result, average open price and the profit target that the EA watches.',
    does: "reads",
    accounts: "one",
    unasked: "never",
    live: true,
    async run(_, rt) {
      const { key: account, broker, guard } = rt.account();
      // Holds one id per dropped order, with repeats, because the count below relies on them: [7,
      // 7, 9] gives grid 7 a `dropped` of 2 and grid 9 one of 1.
      const dropped = rt.waitingOrders.dropped(account).map(({ comment }) => gridIdOf(comment));
      // Neither answer needs the other, so both are asked for at once. If either fails, the whole
      // listing fails.
      const [{ currency }, grids] = await Promise.all([broker.getAccount(), guard.listGrids()]);
      // What blocks the EA matters only to a grid with a profit target, so the trade limits are
      // read just when some grid has one. A `basket_profit` of 0 counts as none.
      const hasTarget = grids.some(({ basket_profit }) => basket_profit);
      const blocks = hasTarget ? blocksOf(await broker.getTradeLimits()) : [];
      // The order of the spreads matters: `dropped`, `positions`, `orders` and `started` come
      // after `...grid` and replace its raw values. Where a grid has no target or nothing blocks
      // it, the conditional spread adds no key.
      return (await withClosed(guard, grids)).map((grid) => ({
        account,
        currency,
        ...grid,
        ...(grid.basket_profit && blocks.length > 0 && remarks("target_blocked_by", blocks)),
        dropped: dropped.filter((id) => id === grid.grid_id).length,
        positions: withIsoTimes(grid.positions),
        orders: withIsoTimes(grid.orders),
        started: isoFromUnix(grid.started),
      }));
    },
  }),

  defineTool({
    name: "preview_grid_action",
    title: "Preview an action on a whole grid",
    description: `Step 1 of one action on every member of a grid (grid_id from list_grids): modify sets sl and/or tp on all, cancel removes the waiting orders, close closes the positions, close_all does both.${APPROVAL}`,
    does: "previews",
    accounts: "one",
    opensRisk: false,
    unasked: "never",
    limitMs: BUNDLE_LIMIT_MS,
    input: {
      grid_id: z.int().positive(),
      action: z.enum(["modify", "cancel", "close", "close_all"]),
      sl: level.describe("modify: stop loss price for every member; 0 removes it"),
      tp: level.describe("modify: take profit price for every member; 0 removes it"),
    },
    // `sl` and `tp` are passed by position and have the same type, so the compiler wouldn't notice
    // if they changed places. Whether they fit the action is left to the guard.
    run: ({ grid_id, action, sl, tp }, rt) => rt.account().guard.previewGridAction(grid_id, action, sl, tp),
  }),

  defineTool({
    name: "preview_bulk_action",
    title: "Preview removing SL / TP or cancelling pending orders in bulk",
    description: `Step 1 of one action on many positions and orders at once: clear_sl removes stop losses, clear_tp removes take profits, cancel_pending cancels pending orders (of chosen kinds with order_types). Narrow it with symbol, side or tickets. Only what the assistant may manage is touched; left_out counts the rest. What the risk limits refuse is listed in skipped, while the others still go. Without their stop losses, trades have no limit on their loss: tell the user so. For one grid use preview_grid_action.${APPROVAL}`,
    does: "previews",
    accounts: "one",
    opensRisk: false,
    unasked: "never",
    limitMs: BUNDLE_LIMIT_MS,
    input: {
      action: z.enum(["clear_sl", "clear_tp", "cancel_pending"]),
      symbol: symbolText.optional().describe("Only this symbol; omit for every symbol"),
      side: side.optional().describe("Only this side"),
      tickets: z.array(ticket).optional(),
      order_types: z.array(z.enum(BULK_ORDER_TYPES)).min(1).optional().describe("cancel_pending: only these kinds"),
      include: z
        .enum(["positions", "orders", "all"])
        .default("all")
        .describe("clear_sl and clear_tp: open positions, pending orders, or both"),
    },
    async run(request, rt) {
      const { action, order_types, include } = request;
      // Ignored, either would widen the action: "clear the stops of my BUY LIMITs" would clear every position's, too.
      if (order_types && action !== "cancel_pending") {
        throw unfit(`order_types only goes with cancel_pending; for ${action} give include, symbol or side`);
      }
      // `include` defaults to "all", so this refuses just a caller that has written "positions"
      // itself. "orders" and "all" pass for cancel_pending.
      if (include === "positions" && action === "cancel_pending") {
        throw unfit("cancel_pending cancels orders; to close positions use preview_close_positions");
      }
      try {
        const preview = await rt.account().guard.previewBulkAction(request);
        // True when neither kinds nor tickets narrow the cancelling. Only then does the answer
        // also mention automations that still wait, for the symbol in the preview's scope, or
        // without a symbol where that is null.
        const isOfAll = action === "cancel_pending" && !order_types && !request.tickets;
        const still_waiting = isOfAll && automationsWaiting(rt, preview.scope.symbol ?? undefined);
        return { ...preview, ...(still_waiting && { still_waiting }) };
      } catch (error) {
        // "Nothing to change" may simply come from a symbol name that the broker doesn't know. For
        // that refusal alone the name is looked into; if `refuseUnknown` doesn't throw, the first
        // error goes on to the caller.
        const symbol = refusedFor(error, "nothing_to_change") && (await ownName(rt, request.symbol));
        if (symbol) await refuseUnknown(rt, symbol);
        throw error;
      }
    },
  }),
];
