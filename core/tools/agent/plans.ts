import { z } from "zod";
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import type { Broker } from "../../broker/broker.ts";
import { serverUtcOffsetHours } from "../../broker/server-time.ts";
import { author, byAi, clientName } from "../../call/call.ts";
import { voidMet, voidPassed } from "../../desks/void-level.ts";
import { PLAN_STATUSES, type TradePlan } from "../../store/plans.ts";
import { noteReadOf } from "../context/parts.ts";
import { refuseStrayPlan } from "../stray-plan.ts";
import { namesOf, ownName, refuseUnknown, symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { price, side } from "../trade/inputs.ts";

const DAY_MS = 86_400_000;

/** Whether the price has met the stop of a plan since it was written: its idea is over, though nobody has said so. */
async function stopMet(broker: Broker, { symbol, side, sl, created_at }: TradePlan): Promise<boolean> {
  const written = Date.parse(created_at);
  const age = Date.now() - written;
  const [timeframe, minutes] = age < DAY_MS ? (["M5", 5] as const) : (["H1", 60] as const);
  const [info, { server_time }, candles] = await Promise.all([
    broker.getSymbolInfo(symbol),
    broker.getAccount(),
    broker.getCandles(symbol, timeframe, Math.ceil(age / (minutes * 60_000)) + 1),
  ]);
  const idea = { side: side === "BUY" ? "buy" : "sell", void_beyond: sl } as const;
  const from = written / 1000 + serverUtcOffsetHours(server_time) * 3600;
  const since = candles.filter(({ time }) => time >= from);
  return (voidPassed(idea, info) ?? voidMet(idea, since, info)) !== undefined;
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
      if (id) return rt.plans.update(id, plan, author(), clientName());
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
      return rt.plans.create(fresh, author(), clientName());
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
        const waits = plan.status === "planned" && !plan.expired;
        // The plans can be read while the terminal is away.
        return waits && (await stopMet(rt.account().broker, plan).catch(() => false))
          ? { ...plan, stop_met: true }
          : plan;
      };
      const listed = rt.plans.list({ status, symbols: await namesOf(rt, symbol), limit });
      noteReadOf(rt, "trade plan", listed);
      const plans = await Promise.all(listed.map(look));
      return { count: plans.length, plans };
    },
  }),
];
