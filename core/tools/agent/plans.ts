import { z } from "zod";
import { errorText } from "../../../shared/error-text.ts";
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import { type Timeframe, timeframeSeconds } from "../../../shared/timeframes.ts";
import { NOISE } from "../../analysis/round.ts";
import { heldByPlan } from "../../automation/blocked.ts";
import type { Broker } from "../../broker/broker.ts";
import { serverUtcOffsetHours } from "../../broker/server-time.ts";
import { author, byAi, clientName } from "../../call/call.ts";
import type { Runtime } from "../../runtime.ts";
import { PLAN_STATUSES, type TradePlan } from "../../store/plans.ts";
import { noteReadOf } from "../context/parts.ts";
import { refuseStrayPlan } from "../stray-plan.ts";
import { keptOf, ownName, refuseUnknown, symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { price, side } from "../trade/inputs.ts";
import { waitForYes } from "../wait-for-yes.ts";

/** The shortest of these whose candles since a plan was written are few: the one in which it was written tells nothing. */
const TIMEFRAMES = ["M1", "M5", "M15", "H1"] as const;
const FEW = 500;

/**
 * Whether the price has met the stop of a plan since it was written: its idea is over, though nobody has said so. A break-out
 * may be written while the price is still beyond its stop, which it can only meet once it has been on the entry's side of it.
 */
async function stopMet(broker: Broker, plan: TradePlan, priceThen?: number | null): Promise<boolean> {
  const { symbol, side, sl, created_at } = plan;
  const written = Date.parse(created_at);
  const countOf = (timeframe: Timeframe) => Math.ceil((Date.now() - written) / 1000 / timeframeSeconds(timeframe)) + 1;
  const timeframe = TIMEFRAMES.find((one) => countOf(one) <= FEW) ?? "H1";
  const [{ bid, ask, point }, { server_time }, candles] = await Promise.all([
    broker.getSymbolInfo(symbol),
    broker.getAccount(),
    broker.getCandles(symbol, timeframe, countOf(timeframe)),
  ]);
  const from = written / 1000 + serverUtcOffsetHours(server_time) * 3600;
  const now = { open: bid, high: bid, low: bid, close: bid, spread: (ask - bid) / point };
  const path = [...candles.filter(({ time }) => time >= from), ...(bid > 0 ? [now] : [])];
  const isShort = (price: number) => (side === "BUY" ? price > sl : price < sl - NOISE);
  let hasBegun = !!priceThen && isShort(priceThen);
  return path.some(({ open, high, low, close, spread }) => {
    // Candles tell the bids, and the ask meets the stop of a sell.
    const costs = side === "BUY" ? 0 : spread * point;
    const [best, worst] = side === "BUY" ? [high, low] : [low, high];
    const wasShort = hasBegun || isShort(open + costs);
    hasBegun = wasShort || isShort(best + costs);
    // Where a candle has come from beyond the stop, only its last price surely came after that.
    return hasBegun && !isShort((wasShort ? worst : close) + costs);
  });
}

/** Names the orders that are held since the plan was cancelled, once their expert knows of it. */
async function tellHeld(rt: Runtime, plan: number): Promise<string | undefined> {
  const held = heldByPlan(rt, plan);
  if (held.length === 0) return undefined;
  const unreached = held.some(({ data }) => data.runner === "ea") ? await rt.tellExperts() : [];
  const isUnheard = unreached.some(({ account }) => account === rt.account().key);
  return [
    waitForYes(held.map(({ id }) => id)),
    ...(isUnheard ? ["MT5 could not be told yet: until it is, its EA may still send those that it keeps."] : []),
  ].join(" ");
}

async function changePlan(rt: Runtime, id: number, change: Parameters<Runtime["plans"]["update"]>[1]) {
  const changed = rt.plans.update(id, change, author(), clientName());
  const next = await tellHeld(rt, id);
  return { ...changed, ...(next && { next }) };
}

export const planTools = [
  defineTool({
    name: "save_trade_plan",
    title: "Write down a trade plan",
    description:
      "Saves a trade idea so another agent, a later session or the user can act on it: symbol, side, the entry zone, stop, targets, the risk to take, the reasoning, and what would make the plan void. Give id to change a plan (only the fields you give change), including its status (planned, active once the order is in, done, cancelled) and outcome (tickets, result, or why it was dropped). A plan is a note: saving one sends nothing to the broker.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "auto-orders",
    input: {
      id: z.int().positive().optional().describe("Change this plan instead of making a new one"),
      symbol: symbolText.optional(),
      side: side.optional(),
      timeframe: z.string().optional(),
      entry_from: price,
      entry_to: price.describe("Other end of the entry zone; omit for one price"),
      sl: price,
      tps: z.array(z.number().positive()).max(4).optional(),
      risk_percent: z.number().positive().max(100).optional(),
      reasoning: z.string().max(2000).optional(),
      invalidation: z.string().max(500).optional().describe("What makes this plan void, e.g. an H1 close below 3240"),
      valid_minutes: z.int().min(1).max(43_200).optional().describe("The plan expires after this long"),
      status: z.enum(PLAN_STATUSES).optional(),
      outcome: z.string().max(500).optional(),
    },
    async run({ id, valid_minutes, ...given }, rt) {
      const plan = {
        ...given,
        symbol: (await ownName(rt, given.symbol)) || undefined,
        timeframe: given.timeframe?.toUpperCase(),
        valid_until: valid_minutes ? new Date(Date.now() + valid_minutes * 60_000).toISOString() : undefined,
      };
      if (id) return changePlan(rt, id, plan);
      const { symbol, side, entry_from, sl, reasoning } = plan;
      if (!symbol || !side || !entry_from || !sl || !reasoning) {
        throw unfit("a new plan needs symbol, side, entry_from, sl and reasoning");
      }
      await refuseUnknown(rt, symbol);
      await refuseStrayPlan(rt.account().broker, symbol, { ...plan, entry_from, sl });
      const fresh = { ...plan, symbol, side, entry_from, sl, reasoning };
      // Its user would cancel one, and the other would still be traded.
      const twin = byAi() && rt.plans.twinOf(fresh);
      if (twin) throw refuse("kept_twin", { what: "trade plan", number: twin.id });
      const info = await rt
        .account()
        .broker.getSymbolInfo(symbol)
        .catch(() => undefined);
      const made = rt.plans.create(fresh, author(), clientName());
      if (info?.bid) rt.plans.noteStop(made.id, { price: side === "BUY" ? info.bid : info.ask });
      // Whoever writes it down once its order is in, or its user has said no, must not have another AI trade it again.
      const { status = made.status, outcome } = plan;
      const isNew = status === made.status && !outcome;
      return isNew ? made : changePlan(rt, made.id, { status, outcome });
    },
  }),

  defineTool({
    name: "get_trade_plans",
    title: "Trade plans",
    description:
      "The trade plans saved on this account, newest first. status: open (planned and not expired, or active; the default), planned, active, done, cancelled, or all. An agent that executes reads the open plans, checks each against the market and its invalidation, and reports back with save_trade_plan. Read only.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    input: {
      status: z.enum(["open", "all", ...PLAN_STATUSES]).default("open"),
      symbol: symbolText.optional(),
      limit: z.int().min(1).max(100).default(20),
    },
    async run({ status, symbol, limit }, rt) {
      const look = async (plan: TradePlan): Promise<TradePlan & { stop_met?: true }> => {
        if (plan.status !== "planned" || plan.expired) return plan;
        const { id, sl } = plan;
        const seen = rt.plans.stopSeen(id);
        if (seen?.met_sl !== sl) {
          // The plans can be read while the terminal is away.
          if (!(await stopMet(rt.account().broker, plan, seen?.price).catch(() => false))) return plan;
          try {
            rt.plans.noteStop(id, { met_sl: sl });
          } catch (error) {
            rt.log(`trade plan ${id}: that its stop was met can't be written: ${errorText(error)}`);
          }
        }
        return { ...plan, stop_met: true };
      };
      const listed = await keptOf(rt, symbol, (symbols) => rt.plans.list({ status, symbols, limit }));
      noteReadOf(rt, "trade plan", listed);
      const plans = await Promise.all(listed.map(look));
      return { count: plans.length, plans };
    },
  }),
];
