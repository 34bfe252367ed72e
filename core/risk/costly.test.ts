/*
 * Runs orders that cost their user dearly through one started core and its simulated terminal, and
 * checks that each is refused with its reason before the same caller's repeat of it goes through.
 * The core is started once for all the cases, so what an earlier case sent isn't reset for a later
 * one. Every case asks under its own caller name, which keeps their refusals apart.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startCore } from "../../test/core-runtime.ts";
import { begin, callerNamed } from "../call/call.ts";

let core: Awaited<ReturnType<typeof startCore>>;
beforeAll(async () => {
  core = await startCore({ limits: { max_lot_per_order: 5 } });
  const terminal = await core.terminal({ balance: 9858 });
  terminal.setPrice("XAUUSD", 4800, 20);
});
afterAll(() => core.stop());

/**
 * `input` is spread last, so a case can turn the default BUY into a SELL. Each call gets a new
 * `thread` object: a repeat can't be recognised by that, only by what stays the same, such as the
 * caller's name and the order.
 */
const call = (name: string, tool: string, input: object) =>
  begin(callerNamed("mcp", name), () => core.call(tool, { symbol: "XAUUSD", side: "BUY", ...input }), { thread: {} });

const SMALL = { volume: 0.01, sl: 4780, tps: [4820] };
const STOP_OUT = "the broker's stop-out comes before this stop: the loss there is";

// The losses count from the ask, 0.20 above the bid: 2.4 lots from 4800.20 to 4760 lose 2.4 × 100
// × 40.20 = 9648 USD of the 9858 there.
test.each<[string, string, object, object, string]>([
  // Neither of the two orders would do it alone.
  ["stop", "place_bracket_order", { volume: 2.4, sl: 4760, tps: [4880, 4890] }, { sl: 4750 }, `${STOP_OUT} 9648 USD`],
  [
    "stop after a condition",
    "set_conditional_order",
    { condition: "price_above", level: 4810, volume: 5, sl: 4710 },
    { sl: 4700 },
    `${STOP_OUT} 50100 USD`,
  ],
  [
    "stop within the spread",
    "place_bracket_order",
    { ...SMALL, type: "limit", price: 4790, sl: 4789.9 },
    { sl: 4789.85 },
    "would be stopped out as it fills",
  ],
  ["break-even", "place_bracket_order", { ...SMALL, be_trigger: 0.05 }, { be_trigger: 0.1 }, "the next small move"],
])(
  "an AI's order with a %s that surely costs its user is sent once it asks again",
  async (name, tool, order, other, why) => {
    await expect(call(name, tool, order)).rejects.toThrow(why);
    // A correction that costs as much is no yes.
    await expect(call(name, tool, { ...order, ...other })).rejects.toThrow("nothing was sent yet");
    // The changed order took the place of the first one, so the first has to be refused anew
    // before its repeat counts.
    await expect(call(name, tool, order)).rejects.toThrow(why);
    expect(await call(name, tool, order)).toMatchObject({ mode: "LIVE" });
  },
);

test("an AI's order that only comes close to a margin call is sent, and says so", async () => {
  const near = expect.stringContaining("close to the broker's margin call");
  const sell = { symbol: "XAUUSD", side: "SELL", type: "market", volume: 5 };
  // Five lots sold beforehand tie up margin, so that one more lot comes close to the margin call.
  const { confirm_token } = await core.call("preview_order", sell);
  await core.call("confirm_trade", { confirm_token });
  const [quick, bracket] = [
    { side: "SELL", volume: 1 },
    { side: "SELL", volume: 1, sl: 4801, tps: [4790, 4780] },
  ];
  await expect(call("margin", "quick_order", quick)).rejects.toThrow("nothing was sent yet");
  // A quick order carries the warning inside `result`, a bracket order beside `executed`.
  expect(await call("margin", "quick_order", quick)).toMatchObject({ executed: true, result: { warning: near } });
  await expect(call("margin", "place_bracket_order", bracket)).rejects.toThrow("nothing was sent yet");
  expect(await call("margin", "place_bracket_order", bracket)).toMatchObject({ executed: true, warning: near });
});
