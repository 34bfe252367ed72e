/*
 * Runs `lookForStuckStops` against a test terminal whose clock is moved by hand. Two positions
 * with automatic stops go through the same looks: the stop on gold stays where it was, while that
 * on EURUSD changes before each look. The warnings and the listed position then tell which of them
 * counted as stuck.
 */
import { expect, test } from "vitest";
import { startCore } from "../../test/core-runtime.ts";
import { asProgram } from "../call/call.ts";
import { lookForStuckStops } from "./stuck-stops.ts";
import "../../test/owners-call.ts";

test("an automatic stop that can't be moved is told once, and shown where it belongs; one that is only late isn't", async () => {
  const core = await startCore();
  let now = Date.now();
  const terminal = await core.terminal({ clock: () => now });
  const account = core.rt.online()[0];
  const hold = async (symbol: string, price: number, sl: number, rule: object) => {
    terminal.setPrice(symbol, price, 0);
    const { ticket } = terminal.open({ symbol, side: "BUY", volume: 0.1, sl, own: true });
    const { confirm_token } = await core.call("preview_auto_stop", { ticket, ...rule });
    await core.call("confirm_trade", { confirm_token });
    // Raised after the rule is confirmed, so that the distance hinders the stop's moves and not
    // the setting of the rule.
    terminal.setSymbol(symbol, { stops_level: 5000 });
    return ticket;
  };
  const stuck = await hold("XAUUSD", 2000, 1990, { be_trigger: 5, be_offset: 1 });
  const late = await hold("EURUSD", 1.1, 1.09, { trail: 0.001 });
  const told = () => core.rt.events.recent({ kind: "warning" }).map(({ data }) => data.why);
  const look = async (times: number, passed: number) => {
    for (let i = 0; i < times; i++) {
      now += passed;
      // A changed stop begins the count anew, so this one stays at 0 looks however many there are.
      const position = terminal.account.positions.get(late)!;
      position.sl = position.price_current - 0.001;
      terminal.setPrice("EURUSD", position.price_current + 0.001, 0);
      await asProgram(() => lookForStuckStops(core.rt, account));
    }
  };

  await look(4, 1000);
  terminal.setPrice("XAUUSD", 2007, 0);
  // The market is closed.
  await look(5, 0);
  // With the clock standing still, the five looks above counted nothing. These two bring the count
  // to 2, one short of a warning.
  await look(2, 1000);
  expect(told()).toEqual([]);
  // The first of these makes it 3 and warns, the other two must stay quiet. 2001 is the opening
  // price of 2000 plus the offset of 1.
  await look(3, 1000);
  const why = { code: "auto_stop_stuck", facts: { tickets: [stuck], sl: 1990, to: 2001 } };
  expect(told()).toEqual([[why]]);

  const shown = async () => {
    const { positions } = await core.call("get_positions", { symbol: "XAUUSD" });
    return positions[0].auto_stop_belongs_at;
  };
  // A gain of 3 is below the trigger of 5, yet the place reached at 2007 stays noted.
  terminal.setPrice("XAUUSD", 2003, 0);
  await look(4, 1000);
  expect([await shown(), told()]).toEqual([2001, [[why]]]);
  // What was noted belongs to a stop at 1990, so it no longer shows beside another one.
  terminal.account.positions.get(stuck)!.sl = 1995;
  expect(await shown()).toBeUndefined();
  await core.stop();
});
