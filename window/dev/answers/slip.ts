/*
 * Makes up the answers behind the order slip: previews of trades, and what comes of confirming
 * them. A preview takes its figures from a table and gets a token of its own. If it has legs or
 * steps, their names are kept under that token; `confirm` looks there first and runs them one by
 * one with progress pushes, or else answers for a single order. `status.mode` decides whether the
 * outcome counts as executed, and scenes bring in delays, refusals and lost answers.
 */
import type { BundleProgress, BundleStep, TradePreview } from "../../../shared/orders.ts";
import { OrderError } from "../../../shared/result.ts";
import type { ToolAnswer, ToolArgs } from "../../base/data/tools.ts";
import type { CalendarEvent } from "../../news/news.ts";
import type { SlipOrder } from "../../slip/open-slip.ts";
import type { SlipPreview } from "../../slip/preview.ts";
import { push, scene, type ToolAnswers } from "../fake-api.ts";
import { calendar, serverTime, status } from "./frame.ts";

/*
 * The screen "slip" has a button for each kind of preview; `offer('preview_grid')` sends one as an AI client would.
 * Scenes: "slow" previews and confirmations take long · "refuse" the preview · "fail" the broker refuses · "lost" no answer
 * to the order · "short" previews last 2 seconds · "news" · "other" offers are for the second account
 */

const long = scene("slow") ? 60_000 : 40;
const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));
const broker_check = { margin: 11.74, margin_free: 10_400, margin_level: 1200, comment: "Done" };

/**
 * At 0.02 lot, a price move of 1 is worth 2 USD. Leg 1 enters at 2350.4 and loses 49.9 × 2 = 99.8
 * at the common stop; each later leg enters 2 lower and loses 4 less, down to 23.8 for leg 20.
 * Each target is 8 above its entry, hence 16.
 */
const LEGS = Array.from({ length: 20 }, (_, i) => ({
  n: i + 1,
  type: i === 0 ? ("market" as const) : ("limit" as const),
  entry_price: 2350.4 - i * 2,
  loss_if_sl: -99.8 + i * 4,
  profit_if_tp: 16,
  price: 2350.4 - i * 2,
  volume: 0.02,
  sl: 2300.5,
  tp: 2358.4 - i * 2,
}));
const TICKETS = Array.from({ length: 6 }, (_, i) => `position ${51_204_388 + i}`);

/**
 * The keys also decide which preview tools exist, as `previews` is built from them. The examples
 * share one position, 0.1 lot opened at 2338.1, where a price move of 1 is worth 10 USD.
 */
const FIGURES: { [Name in SlipOrder["tool"]]?: (args: ToolArgs<Name>) => Partial<ToolAnswer<Name>> } = {
  preview_order: ({ type = "market", sl = null }) => ({
    order: `BUY ${type.toUpperCase().replaceAll("_", " ")} 0.1 XAUUSD`,
    ...(type === "stop_limit" && { trigger_price: 2355 }),
    ...(type !== "market" && { expires_at_server_time: "2024-06-03T18:30:00Z" }),
    entry_price: type === "market" ? 2350.42 : 2344,
    bid: 2350.21,
    ask: 2350.42,
    sl,
    tp: 2368,
    spread_cost: 2.1,
    loss_if_sl: sl ? -89.2 : null,
    profit_if_tp: 175.8,
    value_per_1_price_move: 10,
    warnings: sl ? [] : ["no stop loss: the loss on this position is not limited"],
    entries_after: "3 of 10",
    broker_check,
  }),
  // Half the position is closed, so a move of 1 counts 5 USD: (2350.21 − 2338.1) × 5 = 60.55.
  preview_close_position: () => ({
    order: "CLOSE 0.05 of BUY 0.1 XAUUSD (ticket 51204388)",
    opened_at: 2338.1,
    price_now: 2350.21,
    estimated_result: 60.55,
    broker_check: "ok",
  }),
  // Both results are counted from the opening price: (2340.5 − 2338.1) × 10 = 24 and (2368 −
  // 2338.1) × 10 = 299.
  preview_modify_position: () => ({
    order: "MODIFY BUY 0.1 XAUUSD (ticket 51204388)",
    sl: { from: 0, to: 2340.5 },
    tp: { from: 2368, to: 2368 },
    price_now: 2350.21,
    result_at_sl: 24,
    result_at_tp: 299,
    broker_check: "ok",
  }),
  preview_auto_stop: () => ({
    order: "AUTOMATIC STOP for BUY 0.1 XAUUSD (ticket 51204388)",
    opened_at: 2338.1,
    price_now: 2350.21,
    break_even: { when_price_reaches: 2343.1, stop_moves_to: 2338.6 },
    result_at_break_even: 5,
    trailing: "off",
    broker_check: "ok",
  }),
  preview_cancel_order: () => ({
    order: "CANCEL BUY_LIMIT 0.1 XAUUSD at 2344 (ticket 51204401)",
    broker_check: "ok",
  }),
  // The totals are typed in and must follow LEGS: 20 × 0.02 = 0.4 lot, 20 × 16 = 320 profit, −1996
  // + 760 = −1236 loss, and a mean entry of 2350.4 − 19 = 2331.4.
  preview_grid: () => ({
    order: "GRID BUY LIMIT 20 orders XAUUSD",
    grid_id: 3_153_012,
    comment: "ZUV grid 3153012",
    legs: LEGS,
    bid: 2350.21,
    ask: 2350.4,
    total_volume: 0.4,
    average_price: 2331.4,
    loss_if_all_sl: -1236,
    profit_if_all_tp: 320,
    basket_profit: null,
    margin: 47.01,
    currency: "USD",
    entries_after: "22 of 50",
    warnings: [
      "You hold BUY 0.02 lot XAUUSD. These orders add to it.",
      "Price has already passed 3 of the 20 orders, so the broker may refuse them, or fill them at once at its price.",
      "If all stops are hit, the assistant will be 1,236 USD down today; the daily limit is 1,000 USD.",
    ],
  }),
  preview_bulk_action: () => ({
    order: "REMOVE THE STOP LOSS of 4 position(s) and 2 pending order(s) on every symbol",
    bulk_action: "clear_sl",
    scope: { symbol: null, side: null },
    positions: 4,
    orders: 2,
    new_sl: 0,
    left_out: 1,
    steps: TICKETS,
  }),
  preview_grid_action: () => ({
    order: "CLOSE grid 3153012 XAUUSD",
    grid_id: 3_153_012,
    grid_action: "close_all",
    positions: 5,
    orders: 15,
    estimated_result: -42.7,
    steps: TICKETS,
  }),
};

const steps = new Map<string, string[]>();

/**
 * With a tool name known only at run time, the pairing of each tool with its own arguments can't
 * be typed, so it is widened here.
 */
const figuresOf = FIGURES as Record<string, (args: object) => Partial<SlipPreview>>;

function preview(tool: string, args: object): TradePreview {
  const figures = figuresOf[tool](args);
  const token = `${tool} ${Math.random()}`;
  // Legs are named by their number, other bundles by their steps. A single order has neither, and
  // the missing entry is what sends `confirm` down its other path.
  const names = figures.legs?.map(({ n }) => `order ${n}`) ?? figures.steps;
  if (names) steps.set(token, names);
  return {
    mode: status.mode,
    about: { action: tool === "preview_cancel_order" ? "cancel" : tool, symbol: "XAUUSD" },
    account: scene("other") ? status.accounts[1]?.key : (status.activeAccount ?? undefined),
    ...figures,
    confirm_token: token,
    expires_in_s: scene("short") ? 2 : 300,
    next: "",
  };
}

/**
 * Goes straight to `preview`, so neither the wait nor the scene "refuse" applies to an offer.
 */
const offer = (tool: string, args = {}) => push("onSlip", { tool, preview: preview(tool, args) });
Object.assign(globalThis, { offer });

const previews = Object.keys(FIGURES).map((tool) => [
  tool,
  async (args: Record<string, unknown>) => {
    await wait(long);
    if (scene("refuse")) {
      throw new Error(
        "Not allowed:\n- spread is 45 points; the limit is 30\n- a stop loss is required: the limit is 50 USD of risk per order",
      );
    }
    return preview(tool, args);
  },
]);

const LOST =
  "No answer from MT5 (Bridge timeout after 15000 ms for 'trade'). The order MAY have been executed: check get_positions / get_pending_orders before trying again.";

function stepResult(step: string, i: number): BundleStep {
  // Hits every third step from the second on: steps 2 and 5 of six. It is asked before "lost", so
  // with both scenes on, the third step still gets lost.
  if (scene("fail") && i % 3 === 1)
    return { step, sent: false, error: "order rejected by the broker: retcode 10019 No money" };
  if (scene("lost") && i === 2) return { step, sent: false, fate: "unknown", error: LOST };
  // Outside LIVE the step counts as not sent but has no error, so `bundle` doesn't count it as
  // failed.
  return { step, sent: status.mode === "LIVE", order: 51_204_500 + i };
}

/**
 * One step at a time, and a failed one doesn't stop those after it. Failures are told in the
 * result, not thrown. Of six steps with two failed, the answer is done 4, failed 2, and a warning;
 * without failures the warning is left out.
 */
async function bundle(token: string, names: string[]) {
  const done: BundleStep[] = [];
  const failed = () => done.filter(({ error }) => error).length;
  for (const [i, name] of names.entries()) {
    // Slow ones stop in the middle, for a picture.
    await wait(scene("slow") && i === 7 ? long : 60);
    const step = stepResult(name, i);
    done.push(step);
    const sums = { done: done.length, total: names.length, ok: done.length - failed(), failed: failed() };
    push("onBundleProgress", { token, grid_id: 0, account: "", ...sums, step } satisfies BundleProgress);
  }
  const warning = `${failed()} of ${names.length} did not go through. Check get_positions and get_pending_orders before doing anything else.`;
  return { steps: done, done: names.length - failed(), failed: failed(), ...(failed() > 0 && { warning }) };
}

async function confirm({ confirm_token }: ToolArgs<"confirm_trade">) {
  const live = status.mode === "LIVE";
  const names = steps.get(confirm_token);
  // Bundles leave here, before the scenes below: "lost" and "fail" strike their single steps
  // instead of the whole confirmation.
  if (names) return { mode: status.mode, executed: live, result: await bundle(confirm_token, names) };
  await wait(long);
  // The fate goes along with the error, to tell an order that may have been executed from one the
  // broker refused.
  if (scene("lost")) throw new OrderError(LOST, { fate: "unknown" });
  if (scene("fail")) throw new Error("order rejected by the broker: retcode 10019 No money");
  const reply = live ? { comment: "Request executed.", order: 51_204_512, deal: 48_002_117 } : { comment: "Done" };
  return { mode: status.mode, executed: live, result: reply };
}

const news: CalendarEvent = {
  id: 1,
  time: serverTime(-42 * 60_000),
  currency: "USD",
  event: "Nonfarm Payrolls",
  importance: "high",
  actual: null,
  forecast: 185,
  previous: 175,
  minutes_from_now: 42,
};

export const api = { slipWaiting: async () => [], slipDecline: async () => false };

export const tools: ToolAnswers = {
  ...Object.fromEntries(previews),
  confirm_trade: confirm,
  ...(scene("news") && { get_economic_calendar: () => calendar([news]) }),
};
