/*
 * Writes trade plans down, changes them and lists them; the plan store in the runtime is what both
 * tools share. Saving with an id goes straight to changePlan, while a new plan must first pass the
 * checks on its fields, symbol, prices and twins. The price noted at creation is where withStopMet
 * later starts from when the plans are listed. A change also answers with what became of the
 * orders that the plan holds back.
 */
import { z } from "zod";
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import { heldByPlan } from "../../automation/blocked.ts";
import { author, byAi, clientName } from "../../call/call.ts";
import type { Runtime } from "../../runtime.ts";
import { PLAN_STATUSES } from "../../store/plans.ts";
import { noteReadOf } from "../context/parts.ts";
import { refuseStrayPlan } from "../stray-plan.ts";
import { keptOf, ownName, refuseUnknown, symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { price, side } from "../trade/inputs.ts";
import { waitForYes } from "../wait-for-yes.ts";
import { withStopMet } from "./stop-met.ts";

/** Names the orders that are held since the plan was cancelled, once their expert knows of it. */
async function tellHeld(rt: Runtime, plan: number): Promise<string | undefined> {
  const held = heldByPlan(rt, plan);
  if (held.length === 0) return undefined;
  // The experts are told only if one of the held orders is run by an EA; for others there is
  // nobody to reach.
  const unreached = held.some(({ data }) => data.runner === "ea") ? await rt.tellExperts() : [];
  // An expert of another account that can't be reached doesn't matter to this answer.
  const isUnheard = unreached.some(({ account }) => account === rt.account().key);
  return [
    waitForYes(held.map(({ id }) => id)),
    ...(isUnheard ? ["MT5 could not be told yet: until it is, its EA may still send those that it keeps."] : []),
  ].join(" ");
}

/**
 * The update comes first, because tellHeld asks what is held by the plan as it then stands. Where
 * nothing is held, the answer has no next at all.
 */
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
      // An empty symbol becomes undefined, so it counts as not given. The validity runs from this
      // call, also for a plan that is changed: 90 minutes given at 10:00 UTC end at 11:30 UTC.
      const plan = {
        ...given,
        symbol: (await ownName(rt, given.symbol)) || undefined,
        timeframe: given.timeframe?.toUpperCase(),
        valid_until: valid_minutes ? new Date(Date.now() + valid_minutes * 60_000).toISOString() : undefined,
      };
      // The input takes only positive ids, so this test can't miss one. What follows is for new
      // plans.
      if (id) return changePlan(rt, id, plan);
      const { symbol, side, entry_from, sl, reasoning } = plan;
      if (!symbol || !side || !entry_from || !sl || !reasoning) {
        throw unfit("a new plan needs symbol, side, entry_from, sl and reasoning");
      }
      await refuseUnknown(rt, symbol);
      await refuseStrayPlan(rt.account().broker, symbol, { ...plan, entry_from, sl });
      // Names the five checked fields again for the type's sake: in the spread alone they would
      // still be optional.
      const fresh = { ...plan, symbol, side, entry_from, sl, reasoning };
      // Its user would cancel one, and the other would still be traded.
      const twin = byAi() && rt.plans.twinOf(fresh);
      if (twin) throw refuse("kept_twin", { what: "trade plan", number: twin.id });
      // Asked for before the plan is stored, so that nothing is awaited between create and
      // noteStop. A failed read only costs the starting price, not the plan.
      const info = await rt
        .account()
        .broker.getSymbolInfo(symbol)
        .catch(() => undefined);
      const made = rt.plans.create(fresh, author(), clientName());
      // The same side of the quote that stopMet holds against the stop. A BUY with its stop at
      // 3240, written at a bid of 3250, starts on the entry's side, so the first later low of 3240
      // or less meets the stop.
      if (info?.bid) rt.plans.noteStop(made.id, { price: side === "BUY" ? info.bid : info.ask });
      // Whoever writes it down once its order is in, or its user has said no, must not have another AI trade it again.
      const { status = made.status, outcome } = plan;
      const isNew = status === made.status && !outcome;
      // A status other than the one that create gave, or any outcome, goes through changePlan, so
      // the caller also hears of held orders.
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
      const listed = await keptOf(rt, symbol, (symbols) => rt.plans.list({ status, symbols, limit }));
      noteReadOf(rt, "trade plan", listed);
      // Promise.all keeps the order of the list. The broker is asked only for plans that are
      // planned, not expired and not yet noted as stopped at their present sl; if it can't answer,
      // the plan is listed without the mark.
      const plans = await Promise.all(listed.map((plan) => withStopMet(rt, plan)));
      return { count: plans.length, plans };
    },
  }),
];
