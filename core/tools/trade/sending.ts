import { z } from "zod";
import { because } from "../../../shared/refusals/refusals.ts";
import { byAi, going, theCall } from "../../call/call.ts";
import { addWarnings, heldAgainst, marginLeft, noteFilled } from "../../risk/filled.ts";
import { closingAll } from "../../risk/quick.ts";
import { steadyNow } from "../../steady-clock.ts";
import { FROM_WINDOW } from "../listing.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { BUNDLE_LIMIT_MS, clickedPrice, leavesBy, lots, shownLots, side, tokensAccount, waitsTurn } from "./inputs.ts";
import { openedSince, stillWaiting } from "./still-waiting.ts";

/**
 * A press is for the market of its moment, and the program may have stood still before it read of it. What closes or protects
 * goes however late it is. Once the gate has begun to check it, a press is in time, however slow the terminal answers: the
 * price deviation holds what the market does meanwhile. `checksCount`: their time counts as well.
 */
function openingBy<T>(moment: number | undefined, work: () => T, checksCount = false): T {
  if (moment === undefined) return work();
  const { revoked } = theCall();
  const end = steadyNow() + moment - Date.now();
  let isIn = false;
  const isLate = () => {
    const isOver = !isIn && steadyNow() > end;
    isIn = !isOver && !checksCount;
    return isOver;
  };
  return going({ revoked: () => revoked?.() ?? (isLate() ? because("click_too_old") : undefined) }, work);
}

export const sendingTools = [
  defineTool({
    name: "confirm_trade",
    title: "Confirm and send a previewed trade",
    description:
      "Step 2: sends exactly what was previewed. In LIVE mode this is a real order with real money: call it only after the user has seen the preview and said yes. In DRY_RUN it only repeats the broker's validation. A token works once and expires. Tell the user any warning in the result.",
    does: "sends",
    accounts: "none",
    opensRisk: false,
    unasked: "auto-orders",
    limitMs: BUNDLE_LIMIT_MS,
    repeatable: true,
    input: {
      confirm_token: z.string().min(1),
      account: tokensAccount,
      clicked_price: clickedPrice,
      shown_lots: shownLots,
      leaves_by: leavesBy,
      waits_turn: waitsTurn,
    },
    async run({ confirm_token, clicked_price, shown_lots, leaves_by = Number.POSITIVE_INFINITY, waits_turn }, rt) {
      // Read in time, it may wait for as long as what was sent before it takes.
      const moment = waits_turn && Date.now() <= leaves_by ? undefined : leaves_by;
      const send = () => rt.confirm(confirm_token, clicked_price, shown_lots);
      const answer = await openingBy(moment, () => going({ inSlip: waits_turn }, send));
      // Whoever sends an order on an account that the program made the active one has accepted it.
      if (!byAi() && answer.account === rt.active && rt.active !== rt.chosen) rt.setActive(rt.active);
      return answer;
    },
  }),

  defineTool({
    name: "quick_order",
    title: "Send a market order in one step",
    description:
      "A market order without SL or TP, checked against every limit and sent in the same call (no preview, no token), as the one-click buttons of the app do. The rules of confirm_trade apply: in LIVE mode it is a real order, so call it only when the user asked for exactly this order. For an order with a stop loss use preview_order.",
    does: "sends",
    accounts: "one",
    opensRisk: true,
    unasked: "never",
    input: {
      symbol: symbolText.describe("Symbol, e.g. XAUUSD"),
      side,
      volume: lots.describe("Lots"),
      clicked_price: clickedPrice,
      within_seconds: z.number().min(0).optional().describe("Not sent any more when it can't leave within this time"),
      leaves_by: leavesBy,
    },
    async run({ leaves_by, ...order }, rt) {
      const { guard } = rt.account();
      const answer = await openingBy(leaves_by, () => guard.quickOpen(order), true);
      if (!answer.executed) return answer;
      const looks = [
        noteFilled(guard, [{ reply: answer.result, order }]),
        heldAgainst(guard, order),
        marginLeft(guard),
      ];
      addWarnings(answer.result, (await Promise.all(looks)).flat());
      return answer;
    },
  }),

  defineTool({
    name: "get_risk_budget",
    title: "What is left of the risk limits",
    description:
      "The room that the limits leave right now, in one answer: entries, the day's result against the daily loss limit, orders in the last hour, trading hours, free margin and the AI pause, with can_open_now and the list of blockers. Read only. When can_open_now is false, stop planning new orders and tell the user why.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    essential: true,
    input: {
      /** The new order of a slip, with what it loses at its stop in the account's currency. */
      order: z.object({ symbol: symbolText, sl: z.number(), loss: z.number() }).optional().meta(FROM_WINDOW),
    },
    run: ({ order }, rt) => rt.account().guard.budget(order),
  }),

  defineTool({
    name: "close_all_now",
    title: "Close every position now",
    description:
      "The emergency exit: closes every position that the assistant may manage on the account in one call (preview and confirmation together). In LIVE mode these are real closing orders. Call it only when the user asked for it, or when a rule that the user gave says so. left_out counts the others, which stay open: tell the user. Pending orders are not cancelled, but a grid that is still being sent ends there.",
    does: "sends",
    accounts: "one",
    opensRisk: false,
    unasked: "auto-orders",
    input: { only_profit: z.boolean().optional().describe("Close only those that are in profit") },
    async run({ only_profit }, rt) {
      const { guard } = rt.account();
      return closingAll(guard, async () => {
        const { known, ...answer } = await guard.closeAll(only_profit);
        const opened_since = await openedSince(rt, known);
        const still_waiting = await stillWaiting(rt);
        return { ...answer, ...(opened_since && { opened_since }), ...(still_waiting && { still_waiting }) };
      });
    },
  }),
];
