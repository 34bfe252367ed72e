/*
 * Runs each tool of the table twice against one test core, first with the guard's dry run on and
 * then with it off, and checks how outcomeOf reads the answer. In simulation the reading must
 * match the table. Live it must be "live", except for the conditional order, which waits both
 * times. The rows share the core, so what one row does live is there when the next begins.
 */
import { expect, test } from "vitest";
import { begin, callerNamed } from "../../core/call/call.ts";
import { SENDING_TOOLS } from "../../core/tools/rights.ts";
import { errorText } from "../../shared/error-text.ts";
import { teamCore } from "../../test/team-core.ts";
import { outcomeOf } from "./activity-outcome.ts";

const ORDER = { symbol: "XAUUSD", side: "BUY", volume: 0.1 };
const SL = { ...ORDER, sl: 1990 };
const CONDITION = { condition: "price_above", level: 2005 };

/** Each tool that sends, with how its step reads in simulation; the guard of the AI team does nothing there. */
const SENDS: Record<string, [input: object, simulated: "dry" | "waits" | "refused"]> = {
  confirm_trade: [{}, "dry"],
  quick_order: [ORDER, "dry"],
  place_bracket_order: [{ ...SL, tps: [2010, 2020] }, "dry"],
  set_conditional_order: [{ ...SL, ...CONDITION }, "waits"],
  guard_move_stop: [{ sl: 1991, reason: "tighter" }, "refused"],
  guard_close_position: [{ reason: "out" }, "refused"],
  close_all_now: [{}, "dry"],
};

test("what a tool sends is told as sent, and in simulation as only tested", async () => {
  // A sending tool without a row fails here, and so does a row whose tool no longer sends.
  expect(new Set(Object.keys(SENDS))).toEqual(SENDING_TOOLS);
  const { approved, desk, call, rt, key } = await teamCore();
  const id = await approved();
  await desk.execute(id);
  const { guard } = rt.resolve(key);
  const told = async (tool: string, input: object) => {
    // Each run of confirm_trade gets the token of a fresh preview; for other tools more is false
    // and spreads to nothing.
    const more = tool === "confirm_trade" && { confirm_token: (await call("preview_order", SL)).confirm_token };
    const work = () => call(tool, { ...input, ...more });
    // A rejected call becomes an answer with ok false, so that outcomeOf can read it too.
    const answer = await (tool.startsWith("guard_") ? begin(callerNamed(`team:guard:${id}`), work) : work()).then(
      (data) => ({ ok: true, text: JSON.stringify(data) }),
      (error) => ({ ok: false, text: errorText(error) }),
    );
    const { ok, sent, waits } = outcomeOf(tool, answer);
    return ok ? (waits ? "waits" : sent) : "refused";
  };
  for (const [tool, [input, simulated]] of Object.entries(SENDS)) {
    guard.setDryRun(true);
    const inSimulation = await told(tool, input);
    guard.setDryRun(false);
    expect([tool, inSimulation, await told(tool, input)]).toEqual([
      tool,
      simulated,
      simulated === "waits" ? "waits" : "live",
    ]);
  }
});
