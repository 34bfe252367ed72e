import { z } from "zod";
import type { Runtime } from "../../runtime.ts";
import { jsonResult } from "../result.ts";
import type { ToolServer } from "../server.ts";
import { symbolText } from "../symbol-text.ts";
import { APPROVAL, expiresInMinutes, level, lots, price, side, ticket } from "./inputs.ts";

export function registerPreviewTools(server: ToolServer, rt: Runtime): void {
  server.registerTool(
    "get_trade_limits",
    {
      title: "Trading limits and mode",
      description:
        "The execution mode (DRY_RUN or LIVE), the app's risk limits (lot per order, number of entries, allowed symbols and more), the EA's own limits, and how many entries the assistant has open. Read only.",
    },
    async () => jsonResult(await rt.account().guard.status()),
  );

  server.registerTool(
    "preview_order",
    {
      title: "Preview a new order",
      description: `Step 1 of opening a position or placing a pending order: checks the risk limits, has the broker validate the order, and shows entry price, margin, spread cost and the result at SL and TP. Use the plain symbol name (XAUUSD); the account's suffix is found by itself.${APPROVAL}`,
      inputSchema: {
        symbol: symbolText.describe("Symbol, e.g. XAUUSD"),
        side,
        type: z.enum(["market", "limit", "stop", "stop_limit"]).default("market"),
        volume: lots.describe("Lots"),
        price: price.describe("Order price of a pending order; the trigger price of a stop_limit"),
        limit_price: price.describe("stop_limit only: the price of the limit order that the trigger places"),
        expires_in_minutes: expiresInMinutes.describe(
          "Pending orders only: removed after this many minutes. Omit for good till cancelled",
        ),
        sl: price.describe("Stop loss price"),
        tp: price.describe("Take profit price"),
        comment: z.string().max(24).optional(),
      },
    },
    async (order) => jsonResult(await rt.account().guard.previewOpen(order)),
  );

  server.registerTool(
    "preview_close_position",
    {
      title: "Preview closing a position",
      description: `Step 1 of closing all or part of a position. Only positions that the assistant opened, unless the limits allow others.${APPROVAL}`,
      inputSchema: { ticket, volume: price.describe("Lots to close; omit to close the whole position") },
    },
    async ({ ticket, volume }) => jsonResult(await rt.account().guard.previewClose(ticket, volume)),
  );

  server.registerTool(
    "preview_close_positions",
    {
      title: "Preview closing many positions at once",
      description: `Step 1 of closing several positions together (needs EA 1.21 or later): the EA sends all closes at once, so that every position gets a price close to now. Positions that may not be managed are left out. The confirmation reports what was sent and what was skipped; the fills follow within moments.${APPROVAL}`,
      inputSchema: {
        tickets: z.array(ticket).min(1).max(500),
        only_profit: z.boolean().optional().describe("Close only those that are in profit at that moment"),
      },
    },
    async ({ tickets, only_profit }) => jsonResult(await rt.account().guard.previewCloseMany(tickets, only_profit)),
  );

  server.registerTool(
    "preview_modify_position",
    {
      title: "Preview changing SL / TP",
      description: `Step 1 of changing the stop loss and/or take profit of a position. 0 removes a level; an omitted one stays as it is.${APPROVAL}`,
      inputSchema: {
        ticket,
        sl: level.describe("New stop loss price; 0 removes it"),
        tp: level.describe("New take profit price; 0 removes it"),
      },
    },
    async ({ ticket, sl, tp }) => jsonResult(await rt.account().guard.previewModify(ticket, sl, tp)),
  );

  const distance = z.number().min(0).default(0);
  server.registerTool(
    "preview_auto_stop",
    {
      title: "Preview break-even / trailing stop",
      description: `Step 1 of a break-even and/or trailing rule that the EA keeps on one of the assistant's positions. Distances are in price units (5 means 5.00 on XAUUSD). be_trigger: once the price is this far in profit, the stop moves to the entry price plus be_offset. trail: once the price is this far in profit, the stop follows at that distance. The stop only ever moves in the position's favour. All three 0 removes the rule.${APPROVAL}`,
      inputSchema: { ticket, be_trigger: distance, be_offset: distance, trail: distance },
    },
    async ({ ticket, ...rule }) => jsonResult(await rt.account().guard.previewAuto(ticket, rule)),
  );

  server.registerTool(
    "list_auto_stops",
    {
      title: "List break-even / trailing rules",
      description: "The break-even and trailing rules that the EA applies now. Read only.",
    },
    async () => jsonResult(await rt.account().guard.autoRules()),
  );

  server.registerTool(
    "preview_cancel_order",
    {
      title: "Preview cancelling a pending order",
      description: `Step 1 of cancelling a pending order that the assistant placed.${APPROVAL}`,
      inputSchema: { ticket },
    },
    async ({ ticket }) => jsonResult(await rt.account().guard.previewCancel(ticket)),
  );

  server.registerTool(
    "preview_modify_order",
    {
      title: "Preview moving a pending order",
      description: `Step 1 of moving a pending order: its price and/or SL / TP. 0 removes SL or TP; omitted fields stay as they are. Needs EA 1.12 or newer.${APPROVAL}`,
      inputSchema: {
        ticket,
        price: price.describe("New order price"),
        sl: level.describe("New stop loss price; 0 removes it"),
        tp: level.describe("New take profit price; 0 removes it"),
      },
    },
    async ({ ticket, ...change }) => jsonResult(await rt.account().guard.previewModifyOrder(ticket, change)),
  );
}
