/*
 * Drives the program against a simulated terminal that has opened a buy without its stop and
 * target, and checks which level the program then sets, which it gives up to the user and what it
 * says about that. The setup before each test leaves one such position behind a fault that refuses
 * changes; a test ends that fault with `reopen`, moves price or clock, and runs the program's
 * search for missing levels by calling `look`. The position is then read straight from the
 * terminal, and the warnings through the program's events.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import type { SimulatedTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { asProgram } from "../call/call.ts";
import { lookForMissing } from "./missing-levels.ts";

const HOUR = 3_600_000;

let core: Awaited<ReturnType<typeof startCore>>;
let terminal: SimulatedTerminal;
let now: number;
/** Lets the broker take levels again. */
let reopen: () => void;

/** A buy at 2000 whose stop at 1990 and target at 2010 the broker has left out, and refuses until its market is open again. */
beforeEach(async () => {
  core = await startCore();
  // The terminal reads `now` anew at each call of its clock, so a test moves the terminal's time
  // by adding to this variable.
  now = Date.now();
  terminal = await core.terminal({ clock: () => now });
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.account.takesLevels = false;
  // Only opening gets past the fault: the order fills, while a later change or close is refused
  // until `reopen` is called.
  const match = ({ action }: { action?: unknown }) => action !== "open";
  reopen = terminal.fault("trade", { refuse: "rejected: retcode 10018 Market closed", match });
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: 1990, tp: 2010 };
  const { confirm_token } = await core.call("preview_order", order);
  await core.call("confirm_trade", { confirm_token });
});
afterEach(() => core.stop());

/**
 * Read anew at each call, as the map's entry may have changed or gone; undefined once nothing is
 * open.
 */
const position = () => [...terminal.account.positions.values()][0];

async function look(): Promise<void> {
  const account = core.rt.online()[0];
  await asProgram(() => lookForMissing(account), account);
}

async function told(): Promise<string[]> {
  const { events } = await core.call("get_events", { kind: "warning" });
  return events.flatMap(({ data }: { data: { why: { code: string }[] } }) => data.why.map(({ code }) => code));
}

test.each([
  ["closes a position right after a gap, as its stop would have", 0, "closed_past_level"],
  ["leaves one open that the price has been past for hours", 9 * HOUR, "left_past_level"],
])("the program %s", async (_, later, code) => {
  // Both cases have the price at 1980, ten below the buy's stop. They differ only in how long it
  // has been there when the market takes trades again: 0 hours ends in a close, 9 hours in a
  // position left open with a warning.
  now += 48 * HOUR;
  terminal.setPrice("XAUUSD", 1980, 0);
  now += later;
  reopen();
  await look();
  await look();
  expect([terminal.account.positions.size, await told()]).toEqual([later ? 1 : 0, expect.arrayContaining([code])]);
});

test("a stop that was too near to the price is set as soon as there is room, without a pause", async () => {
  await look();
  reopen();
  await look();
  expect(position().sl).toBe(0);
  // With points of 0.01, 1050 of them are 10.50. At 2000.4 the stop at 1990 is 10.40 away and
  // still too near; at 2001 it is 11 away, and the very next look must set it.
  terminal.setSymbol("XAUUSD", { stops_level: 1050 });
  terminal.setPrice("XAUUSD", 2000.4, 0);
  await look();
  expect(position().sl).toBe(0);
  terminal.setPrice("XAUUSD", 2001, 0);
  await look();
  expect(position().sl).toBe(1990);
});

// The refused 1970 differs from the owed 1990, which is enough to make the stop the user's. At
// 1980 the price is already past the order's stop, so the position's survival also shows that the
// program no longer acts on that level.
test("whoever was refused a stop of their own doesn't get the order's, is told, and still gets its target", async () => {
  const asked = core.call("preview_modify_position", { ticket: position().ticket, sl: 1970 });
  await expect(asked).rejects.toThrow("has NO stop loss, and the app sets none");
  reopen();
  terminal.setPrice("XAUUSD", 1980, 0);
  await expect.poll(() => look().then(position), { timeout: 5000 }).toMatchObject({ sl: 0, tp: 2010 });
  expect(await told()).toContain("stop_left_to_user");
});

test.each([
  ["stop in MT5", { sl: 1970 }, { sl: 1970, tp: 2010 }, false],
  ["target in MT5", { tp: 2030 }, { sl: 1990, tp: 2030 }, false],
  ["stop in the program", { sl: 1970 }, { sl: 1970, tp: 2010 }, true],
  ["target in the program", { tp: 2030 }, { sl: 1990, tp: 2030 }, true],
])("whoever sets a %s still gets the other level of the order", async (_, own, both, isHere) => {
  reopen();
  if (isHere) {
    const { confirm_token } = await core.call("preview_modify_position", { ticket: position().ticket, ...own });
    await core.call("confirm_trade", { confirm_token });
  } else Object.assign(position(), own);
  // Each poll runs a look before it reads the position, so the program gets as many tries as the
  // timeout allows.
  await expect.poll(() => look().then(position), { timeout: 5000 }).toMatchObject(both);
});

// A level counts as somebody's own only if it differs from the owed one by more than rounding
// noise. Here 1990 is asked and 1990 is owed, so the stop stays the program's task.
test("a refused try to set the very stop of the order leaves that to the program", async () => {
  await expect(core.call("preview_modify_position", { ticket: position().ticket, sl: 1990 })).rejects.toThrow("closed");
  reopen();
  await expect.poll(() => look().then(position), { timeout: 5000 }).toMatchObject({ sl: 1990, tp: 2010 });
});
