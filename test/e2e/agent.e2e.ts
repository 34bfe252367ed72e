/*
 * Plays one gold trade through the tools that an AI client calls, from strategy and plan to the
 * first target, then restarts the program on the same data folder and lets a second client read
 * back what the first one stored. Ids flow forward: those of the strategy and the plan, and the
 * ticket of the fill, go into later calls, so the steps depend on their order. The market moves
 * only when the test sets a price.
 */
import type { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { until } from "../harness.ts";
import { openProgram, terminalConnected } from "./opened.ts";
import { ask, joinAi, openRoad } from "./road.ts";

declare const zuv: WindowApi;

const save = async (ai: Client, tool: string, args: Record<string, unknown>) =>
  (await ask<{ id: number }>(ai, tool, args)).id;

test("an AI looks after a gold trade, and finds what it decided in its next conversation", async () => {
  const { dataDir, page, program, terminal } = await openRoad();
  await page.evaluate(async () => {
    const before = await zuv.riskGet();
    if (before.ok && before.data)
      await zuv.riskSave({ ...before.data, max_lot_per_order: 1, max_assistant_entries: 5 });
  });
  terminal.setPrice("XAUUSD", 4000, 20);

  const ai = await joinAi(dataDir);
  expect(ai.getInstructions()).toContain("call get_agent_context");
  expect(await ask(ai, "get_agent_context")).toMatchObject({ preferences: [], handoff: null, strategies: [] });
  await ask(ai, "set_preference", { key: "Risk", text: "One percent a trade" });
  const idea = { symbol: "xauusd", side: "BUY" };
  const strategy_id = await save(ai, "save_strategy", { ...idea, name: "Pullback" });
  await ask(ai, "set_strategy_status", { id: strategy_id, status: "approved", approval_note: "go ahead" });
  const levels = { ...idea, sl: 3985, tps: [4010, 4020], risk_percent: 1 };
  const plan_id = await save(ai, "save_trade_plan", { ...levels, entry_from: 3990, reasoning: "support" });

  // Entry 3990 and stop 3985 lie 5 apart. At 100 ounces a lot, 0.2 lot loses 5 × 100 × 0.2 = 100
  // there, and the two targets split the order into two legs of 0.1.
  expect(await ask(ai, "place_bracket_order", { ...levels, type: "limit", price: 3990 })).toMatchObject({
    fate: "sent",
    legs: [{ volume: 0.1 }, { volume: 0.1 }],
    sizing: { lots: 0.2, loss_at_stop: 100 },
  });

  /** The market moves once the wait is under way: that asks for the price again and again. */
  async function waitWhile(bid: number, kind: string) {
    const reads = () => terminal.commands("symbol_info").length;
    const before = reads();
    // Both prices that end a wait here stay far above 3000, so it is the event kind that answers,
    // not the price condition.
    const wait = { symbol: "xauusd", kinds: [kind], price_below: 3000, timeout_seconds: 20 };
    const answer = ask<{ event: string; data: { position_id: number } }>(ai, "wait_for_event", wait);
    await until("the wait", () => reads() >= before + 3);
    terminal.setPrice("XAUUSD", bid);
    return answer;
  }
  // With the spread of 0.20 a bid of 3989.8 puts the ask at 3990, where the buy limit fills.
  const fill = await waitWhile(3989.8, "position_opened");
  const ticket = fill.data.position_id;
  expect(terminal.account.positions.has(ticket)).toBe(true);
  await ask(ai, "save_trade_plan", { id: plan_id, status: "active", outcome: `filled #${ticket}` });
  await ask(ai, "log_decision", { action: "holding", reasoning: "filled at support", ticket, plan_id, strategy_id });
  // Only the leg aimed at 4010 closes here; the one aimed at 4020 stays open for the handoff.
  expect(await waitWhile(4010, "position_closed")).toMatchObject({ event: "position_closed", data: { reason: "TP" } });
  expect(await ask(ai, "send_notification", { title: "Gold", body: "First target" })).toHaveProperty(
    "telegram",
    "not asked",
  );
  await ask(ai, "save_handoff", { goal: "Gold long", status: "One leg runs", symbols: ["xauusd"], strategy_id });
  await ask(ai, "save_session_summary", { about: "Gold long", done: ["took the first target"], status: "running" });
  await ai.close();

  await program.stop();
  // Moved while the program is down: the handoff was saved at 4010, so the next conversation must
  // be told 4015 − 4010 = 5.
  terminal.setPrice("XAUUSD", 4015);
  await terminalConnected((await openProgram(dataDir)).page);
  const next = await joinAi(dataDir);
  expect(await ask(next, "get_agent_context")).toMatchObject({
    preferences: [{ key: "risk", written_by: "mcp:stranger" }],
    handoff: { status: "One leg runs", prices_since: [{ bid_then: 4010, bid_now: 4015, moved: 5 }] },
    strategies: [{ name: "Pullback", approval_note: "go ahead" }],
    session_summaries: [{ decisions: ["took the first target"] }],
  });
  expect(await ask(next, "get_trade_plans")).toMatchObject({
    plans: [{ status: "active", outcome: `filled #${ticket}` }],
  });
  expect(await ask(next, "get_journal", { strategy_id })).toMatchObject([
    { ticket, note: '[AI “stranger”] holding\nfilled at support\n(plan #1, strategy #1 v1 "Pullback")' },
  ]);
});
