/*
 * Declares the tools that prepare a trade and two that only read the guard's state. Nearly all the
 * work is done elsewhere: a run takes the account from the runtime, gives the checked input to its
 * guard and returns the answer. What is decided here is which combinations of input are refused,
 * how omitted values travel on, and when a closing preview also tells of orders still waiting. The
 * preview tools end at a token, and sending is left to confirm_trade.
 */
import { z } from "zod";
import { unfit } from "../../../shared/refusals/refusals.ts";
import { autoStops, changedRule } from "../../risk/auto-stops.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import {
  APPROVAL,
  clickedPrice,
  expiresInMinutes,
  level,
  lots,
  ofAll,
  orderType,
  price,
  side,
  ticket,
} from "./inputs.ts";
import { waitingAfter } from "./still-waiting.ts";

/**
 * Zero has to pass here, unlike in price, because 0 for all three distances is how a rule is
 * removed. An omitted distance has no default, so it remains distinguishable from 0.
 */
const distance = z.number().min(0).optional();

/**
 * Only preview_order declares opensRisk true; the tools that close, change or cancel declare
 * false. A new preview tool should end its description with APPROVAL as the others do, since that
 * text tells the caller to wait for the user.
 */
export const previewTools = [
  defineTool({
    name: "get_trade_limits",
    title: "Trading limits and mode",
    description:
      "The execution mode (DRY_RUN or LIVE), the app's risk limits (lot per order, number of entries, allowed symbols and more), the EA's own limits, and how many entries the assistant has open. Read only.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    essential: true,
    run: (_, rt) => rt.account().guard.status(),
  }),

  defineTool({
    name: "preview_order",
    title: "Preview a new order",
    description: `Step 1 of opening a position or placing a pending order: checks the risk limits, has the broker validate the order, and shows entry price, margin, spread cost and the result at SL and TP. Use the plain symbol name (XAUUSD); the account's suffix is found by itself.${APPROVAL}`,
    does: "previews",
    accounts: "one",
    opensRisk: true,
    unasked: "auto-orders",
    essential: true,
    input: {
      symbol: symbolText.describe("Symbol, e.g. XAUUSD"),
      side,
      type: z.enum(["market", "limit", "stop", "stop_limit"]).optional().describe("Omit for market"),
      volume: lots.describe("Lots"),
      price: price.describe("Order price of a pending order; the trigger price of a stop_limit"),
      limit_price: price.describe("stop_limit only: the price of the limit order that the trigger places"),
      expires_in_minutes: expiresInMinutes.describe(
        "Pending orders only: removed after this many minutes. Omit for good till cancelled",
      ),
      sl: price.describe("Stop loss price"),
      tp: price.describe("Take profit price"),
      clicked_price: clickedPrice,
      comment: z.string().max(24).optional(),
    },
    // An omitted type counts as a mismatch too: limit_price 2395 with no type is refused here,
    // before orderType can complain about a price without a type.
    run({ type, ...order }, rt) {
      if (order.limit_price !== undefined && type !== "stop_limit") {
        throw unfit('limit_price only goes with type "stop_limit"; the price of a limit order is price');
      }
      // Type was split off above so that orderType can settle it: price 2400 without a type
      // throws, while neither of them gives "market". A clicked_price plays no part in this, so a
      // click without a type stays a market order.
      return rt.account().guard.previewOpen({ ...order, type: orderType(type, order.price) });
    },
  }),

  defineTool({
    name: "preview_close_position",
    title: "Preview closing a position",
    description: `Step 1 of closing all or part of a position. Only positions that the assistant opened, unless the limits allow others.${APPROVAL}`,
    does: "previews",
    accounts: "one",
    opensRisk: false,
    unasked: "auto-orders",
    essential: true,
    input: { ticket, volume: price.describe("Lots to close; omit to close the whole position") },
    // The volume borrows the schema of price because that has no default. With lots, an omitted
    // volume would become 0.01 and close a sliver instead of the whole position.
    async run({ ticket, volume }, rt) {
      const preview = await rt.account().guard.previewClose(ticket, volume);
      // The lookup runs only if the preview has no stays_open; even a 0 there would skip it. The
      // await must come before the spread, as spreading a promise adds no fields.
      return { ...preview, ...(preview.stays_open === undefined && (await waitingAfter(rt, [ticket]))) };
    },
  }),

  defineTool({
    name: "preview_close_positions",
    title: "Preview closing many positions at once",
    description: `Step 1 of closing several positions together (needs EA 1.21 or later): the EA sends all closes at once, so that every position gets a price close to now. Positions that may not be managed are left out. The confirmation reports what was sent and what was skipped; the fills follow within moments.${APPROVAL}`,
    does: "previews",
    accounts: "one",
    opensRisk: false,
    unasked: "auto-orders",
    input: {
      tickets: z.array(ticket).min(1).max(500),
      only_profit: z.boolean().optional().describe("Close only those that are in profit at that moment, swap included"),
      of_all: ofAll,
    },
    async run({ tickets, only_profit, of_all }, rt) {
      // The undefined holds the place of the third parameter, so that of_all arrives as the
      // fourth.
      const preview = await rt.account().guard.previewCloseMany(tickets, only_profit, undefined, of_all);
      // Uses the tickets of the preview, not those asked for: if 12 was left out of 11, 12 and 13,
      // only 11 and 13 are looked up. With only_profit the lookup is skipped, since which
      // positions close is settled only at that moment.
      return { ...preview, ...(!only_profit && (await waitingAfter(rt, preview.tickets, preview.of_all))) };
    },
  }),

  defineTool({
    name: "preview_modify_position",
    title: "Preview changing SL / TP",
    description: `Step 1 of changing the stop loss and/or take profit of a position. 0 removes a level; an omitted one stays as it is.${APPROVAL}`,
    does: "previews",
    accounts: "one",
    opensRisk: false,
    unasked: "auto-orders",
    essential: true,
    input: {
      ticket,
      sl: level.describe("New stop loss price; 0 removes it"),
      tp: level.describe("New take profit price; 0 removes it"),
    },
    // Passes 0 and undefined on as they are: sl 0 without tp removes the stop and keeps the take
    // profit. A fallback such as "sl || undefined" would lose the removal.
    run: ({ ticket, sl, tp }, rt) => rt.account().guard.previewModify(ticket, sl, tp),
  }),

  defineTool({
    name: "preview_auto_stop",
    title: "Preview break-even / trailing stop",
    description: `Step 1 of a break-even and/or trailing rule that the EA keeps on one of the assistant's positions. Distances are in price units (5 means 5.00 on XAUUSD). be_trigger: once the price is this far in profit, the stop moves to the entry price plus be_offset. trail: once the price is this far in profit, the stop follows at that distance. The stop only ever moves in the position's favour. All three 0 removes the rule.${APPROVAL}`,
    does: "previews",
    accounts: "one",
    opensRisk: false,
    unasked: "auto-orders",
    input: { ticket, be_trigger: distance, be_offset: distance, trail: distance },
    async run({ ticket, ...given }, rt) {
      const { guard } = rt.account();
      // The rule is worked out first, from the three distances without the ticket, and on the same
      // guard that then previews it. If that fails, no preview is made.
      return guard.previewAuto(ticket, await changedRule(guard, ticket, given));
    },
  }),

  defineTool({
    name: "list_auto_stops",
    title: "List break-even / trailing rules",
    description:
      "The break-even and trailing rules that the EA applies now. One on a position of others goes on when managing those is switched off; preview_auto_stop with 0 for all still removes it. Read only.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    live: true,
    run: (_, rt) => autoStops(rt.account().guard),
  }),

  defineTool({
    name: "preview_cancel_order",
    title: "Preview cancelling a pending order",
    description: `Step 1 of cancelling a pending order that the assistant placed.${APPROVAL}`,
    does: "previews",
    accounts: "one",
    opensRisk: false,
    unasked: "auto-orders",
    essential: true,
    input: { ticket },
    run: ({ ticket }, rt) => rt.account().guard.previewCancel(ticket),
  }),

  defineTool({
    name: "preview_modify_order",
    title: "Preview moving a pending order",
    description: `Step 1 of moving a pending order: its price and/or SL / TP. 0 removes SL or TP; omitted fields stay as they are. Needs EA 1.12 or newer.${APPROVAL}`,
    does: "previews",
    accounts: "one",
    opensRisk: false,
    unasked: "auto-orders",
    essential: true,
    input: {
      ticket,
      price: price.describe("New order price"),
      sl: level.describe("New stop loss price; 0 removes it"),
      tp: level.describe("New take profit price; 0 removes it"),
    },
    // Omitted fields are missing from change, so sl 0 alone arrives as just that. The price can't
    // be 0, because an order can lose its levels but not its price.
    run: ({ ticket, ...change }, rt) => rt.account().guard.previewModifyOrder(ticket, change),
  }),
];
