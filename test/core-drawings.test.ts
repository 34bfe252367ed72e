/*
 * Saves, lists, deletes and redraws chart drawings through the tools, as different callers and
 * under changing symbol names. Each test gets a new core with one simulated terminal whose symbols
 * end in c, so ids start at 1 and nothing is left from the test before. A call made through begin
 * acts for an AI, while a bare core.call acts for the window. The renaming tests replace or
 * reconnect the terminal halfway and have to wait for the bridge's event before they ask again.
 */
import { once } from "node:events";
import { afterEach, beforeEach, expect, test } from "vitest";
import { forgetNames } from "../core/broker/symbol-names.ts";
import { begin, callerNamed } from "../core/call/call.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";

/** A Wednesday afternoon of the broker's clock; it stands still. */
const NOW = Date.UTC(2025, 5, 11, 12);
const GOLD = { symbol: "xauusd" };
const LINE = { ...GOLD, kind: "hline", points: [{ t: 1, p: 2300 }] };

let core: Awaited<ReturnType<typeof startCore>>;
let terminal: SimulatedTerminal;
/**
 * Runs a tool as the named kind of AI. That caller decides the source that is stored, whatever the
 * input claims.
 */
const by = (source: string, name: string, input: Record<string, unknown>) =>
  begin(callerNamed(source), () => core.call(name, input));

beforeEach(async () => {
  core = await startCore();
  terminal = await core.terminal({ suffix: "c", clock: () => NOW });
});
afterEach(() => core.stop());

test("a time in milliseconds doesn't put a drawing thousands of years ahead", async () => {
  // Points are kept in unix seconds, so NOW in milliseconds has to come out divided by 1000.
  const points = [{ t: NOW, p: 2300 }];
  expect(await by("mcp", "save_chart_drawing", { ...LINE, points })).toMatchObject({ points: [{ t: NOW / 1000 }] });
});

test("an AI's drawing carries its real author and no set; the window may bring both back", async () => {
  const claimed = { ...LINE, source: "ai-chat", set: "analisa:H1", layer: "zones", dim: true };
  const plain = { symbol: "XAUUSDc", set: null, layer: null, dim: false };
  expect(await by("terminal", "save_chart_drawing", claimed)).toMatchObject({ ...plain, source: "ai-terminal" });
  expect(await by("mcp", "save_chart_drawing", { ...LINE, source: "user" })).toMatchObject({ source: "ai-mcp" });
  expect(await core.call("save_chart_drawing", claimed)).toMatchObject({
    source: "ai-chat",
    set: "analisa:H1",
    dim: true,
  });
  const { id } = await core.call("save_chart_drawing", { ...LINE, text: "mine" });

  // An AI may change the text of the user's drawing, but its claim to be the author is ignored and
  // the source stays user.
  expect(await by("chat", "save_chart_drawing", { id, text: null, source: "ai-chat" })).toMatchObject({
    text: null,
    source: "user",
  });
  // The source "ai" takes in ai-terminal, ai-mcp and ai-chat: three of the four drawings, without
  // the user's.
  expect(await core.call("list_chart_drawings", { ...GOLD, source: "ai" })).toMatchObject({
    symbol: "XAUUSDc",
    count: 3,
  });
  await expect(core.call("save_chart_drawing", GOLD)).rejects.toThrow("a new drawing needs symbol, kind and points");
});

test("points take the times that candles come with", async () => {
  const { candles } = await core.call("get_candles", { ...GOLD, timeframe: "H1", count: 2 });
  const points = candles.map(({ time, close }: { time: string; close: number }) => ({ t: time, p: close }));
  const { points: kept } = await core.call("save_chart_drawing", { ...GOLD, kind: "trend", points });
  expect(kept.map(({ t }: { t: number }) => t)).toEqual(
    candles.map((one: { time: string }) => Date.parse(one.time) / 1000),
  );
  // February has no 30th, so the time is refused instead of running over into March.
  points[0].t = "2026-02-30";
  await expect(core.call("save_chart_drawing", { ...GOLD, kind: "trend", points })).rejects.toThrow("ISO 8601");
});

test("deleting together spares the user's drawings, locked ones, and those of other AIs and timeframes", async () => {
  // Ids follow the order of saving: 1 is the user's, 2 the terminal AI's, and 3 to 5 the chat's,
  // of which 4 is locked and 5 names no timeframe.
  await core.call("save_chart_drawing", { ...LINE, tfs: ["H4"] });
  await by("terminal", "save_chart_drawing", { ...LINE, tfs: ["H4"] });
  for (const more of [{ tfs: ["H4"] }, { tfs: ["H4"], locked: true }, {}])
    await by("chat", "save_chart_drawing", { ...LINE, ...more });

  // On H4 the chat AI reaches only 3 and 4, and the lock spares 4. A drawing without timeframes,
  // as 5 is, isn't taken for one of H4.
  expect(await by("chat", "delete_chart_drawings", { ...GOLD, timeframe: " h4" })).toMatchObject({
    sources: ["ai-chat"],
    removed_ids: [3],
    kept_locked: 1,
  });
  // Without a timeframe the window clears what AIs have left, 2 and 5. The user's own 1 stays, and
  // 4 is still locked.
  expect(await core.call("delete_chart_drawings", GOLD)).toMatchObject({ removed_ids: [2, 5], kept_locked: 1 });
});

test("an outside AI's own drawings are no other's, and deleting those of all tells whose they were", async () => {
  const iris = <T>(work: () => T) => begin(callerNamed("mcp", "Iris"), work);
  for (const name of ["Iris", "Otto", "Uma"])
    await begin(callerNamed("mcp", name), () => core.call("save_chart_drawing", LINE));
  expect(await iris(() => core.call("delete_chart_drawings", GOLD))).toMatchObject({ removed: 1, made_by: ["Iris"] });
  // Naming "ai" as the source widens the deletion from the caller's own drawings to those of the
  // other clients.
  expect(await iris(() => core.call("delete_chart_drawings", { ...GOLD, source: "ai" }))).toMatchObject({
    removed: 2,
    made_by: ["Otto", "Uma"],
  });
});

test("a structure set is drawn, replaced, hidden and removed as a whole or by layer", async () => {
  const mine = await core.call("save_chart_drawing", LINE);
  const first = await by("chat", "draw_chart_analysis", { ...GOLD, layers: ["structure", "liquidity", "fib"] });
  expect(first).toMatchObject({
    set: "analisa:H1",
    replaced: 0,
    drawn: first.items.length,
    swing_range: { low: expect.any(Number) },
  });
  const { drawings } = await core.call("list_chart_drawings", { source: "ai-chat" });
  expect(drawings).toMatchObject(first.items.map(({ layer }: { layer: string }) => ({ layer, tfs: ["H1"] })));

  // A lock holds against deleting, but not against a redraw: replaced still equals the whole first
  // set.
  await core.call("save_chart_drawing", { id: drawings[0].id, locked: true });
  const second = await core.call("draw_chart_analysis", GOLD);
  expect(second.replaced).toBe(first.drawn);

  const update = (action: string, layer?: string) => core.call("update_chart_analysis", { ...GOLD, action, layer });
  // Hiding twice changes nothing the second time, so the count falls to 0.
  expect([(await update("hide")).changed, (await update("hide")).changed]).toEqual([second.drawn, 0]);
  const { changed, left } = await update("remove", "liquidity");
  expect([changed > 0, changed + left]).toEqual([true, second.drawn]);
  await update("remove");
  // The user's line is compared whole, which shows that drawing, hiding and removing the set never
  // touched it.
  expect((await core.call("list_chart_drawings")).drawings).toEqual([mine]);
});

test("what is drawn on a symbol goes along whenever its broker renames it", async () => {
  const names: string[][] = [];
  for (const suffix of [".m", "", "c"]) {
    const { symbol: old } = await core.call("save_chart_drawing", LINE);
    // Listening starts before the stop, or the event could pass before anyone waits for it.
    const left = once(core.rt.bridge, "disconnected");
    await terminal.stop();
    await left;
    terminal = await core.terminal({ suffix, clock: () => NOW });
    // A chart that was open asks by the old name once more.
    await core.call("list_chart_drawings", { symbol: old });
    const { drawings } = await core.call("list_chart_drawings", GOLD);
    names.push(drawings.map(({ symbol }: { symbol: string }) => symbol));
    expect((await core.call("list_chart_drawings", { symbol: "EURUSD" })).count).toBe(0);
  }
  // Each round adds one drawing, so the lists grow from 1 to 3. All of them carry the newest name,
  // also when the last round returns to the suffix of the start.
  expect(names).toEqual([["XAUUSD.m"], Array(2).fill("XAUUSD"), Array(3).fill("XAUUSDc")]);
});

test("so it does when that symbol alone is renamed, and what was noted or traded on it is found by either name", async () => {
  await core.call("save_chart_drawing", LINE);
  terminal.close(terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01 }).ticket);
  const names: string[][] = [];
  const notes: number[] = [];
  const trades: number[] = [];
  for (const name of ["XAUUSD.m", "XAUUSD", "XAUUSD.x"]) {
    await core.call("add_journal_note", { ...GOLD, note: "n" });
    // Renames gold alone in the list that the terminal sends, and leaves the other symbols with
    // their c.
    const bend = (list: unknown) => JSON.parse(JSON.stringify(list).replaceAll("XAUUSDc", name));
    terminal.fault("symbols", { bend });
    const back = once(core.rt.bridge, "connected");
    // The connection has to drop and return before the core goes by the changed list.
    terminal.drop();
    await back;
    const { drawings } = await core.call("list_chart_drawings", GOLD);
    names.push(drawings.map(({ symbol }: { symbol: string }) => symbol));
    notes.push((await core.call("get_journal", GOLD)).length);
    for (const asked of [GOLD, { symbol: "XAUUSDc" }])
      trades.push((await core.call("get_trade_history", asked)).closed_trades);
  }
  // Notes grow by one a round although each was written under another name. The single trade is
  // found six times: three rounds, asked by the short and by the first name.
  expect([names, notes, trades]).toEqual([
    [["XAUUSD.m"], ["XAUUSD"], ["XAUUSD.x"]],
    [1, 2, 3],
    [1, 1, 1, 1, 1, 1],
  ]);
});

test("they stay where the old name is still a symbol, though the short one is another's now", async () => {
  await core.call("save_chart_drawing", LINE);
  await core.call("list_chart_drawings", GOLD);
  // Now XAUUSDc and XAUUSD both exist. The short name means the exact match, and the drawing must
  // not follow it there.
  terminal.fault("symbols", { bend: (list) => [...(list as object[]), { symbol: "XAUUSD" }] });
  const back = once(core.rt.bridge, "connected");
  terminal.drop();
  await back;
  expect(await core.call("list_chart_drawings", GOLD)).toMatchObject({ symbol: "XAUUSD", count: 0 });
  expect(await core.call("list_chart_drawings", { symbol: "XAUUSDc" })).toMatchObject({ count: 1 });
});

test("what was kept on a symbol is found while its terminal is away", async () => {
  const symbol = "XAUUSD";
  const plan = { symbol: "EURUSD", side: "BUY", entry_from: 1.1, sl: 1.09, tps: [1.2], reasoning: "x" };
  await core.call("save_chart_drawing", LINE);
  await core.call("add_journal_note", { symbol, note: "n" });
  await core.call("save_strategy", { symbol, name: "Highs", side: "SELL" });
  await core.call("save_trade_plan", plan);
  const { broker } = core.rt.accounts.values().next().value!;
  const left = once(core.rt.bridge, "disconnected");
  await terminal.stop();
  await left;
  // With the terminal gone and the names forgotten, nothing can translate XAUUSD to XAUUSDc any
  // more, yet what was saved has to be found.
  forgetNames(broker);
  expect(await core.call("list_chart_drawings", { symbol })).toMatchObject({ count: 1 });
  expect(await core.call("get_journal", { symbol })).toHaveLength(1);
  expect((await core.call("get_strategies", { symbol, status: "all" })).strategies).toHaveLength(1);
  expect(await core.call("get_trade_plans", { symbol: plan.symbol })).toMatchObject({ count: 1 });
});

test.each([
  ["get_trade_plans", {}],
  ["get_strategies", {}],
  ["get_journal", {}],
  ["add_journal_note", { note: "n" }],
  ["log_decision", { action: "Bought", reasoning: "Trend" }],
])("%s refuses an AI that names a symbol as no broker does", async (tool, input) => {
  await expect(by("mcp", tool, { symbol: "gold", ...input })).rejects.toThrow("gold is not a symbol of this account");
});

test("too short a history draws nothing", async () => {
  terminal.fault("candles", { answer: [] });
  await expect(core.call("draw_chart_analysis", GOLD)).rejects.toThrow("only 0 candles of XAUUSDc H1 are available");
});
