/*
 * Runs a real core against a test terminal to check two things: when the computer is held awake,
 * and what waitingAutomations reports for a quit. Protection is set up as a user would do it, by
 * previewing an automatic stop and confirming it with the token. The terminal's state reaches the
 * core with a delay, so the tests poll after changing it.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { ConditionalOrder } from "../core/automation/records.ts";
import { keepAwake } from "../desktop/power.ts";
import { startCore } from "../test/core-runtime.ts";
import { Awake, guardedByExperts, NOTHING_WAITS, waitingAutomations } from "./awake.ts";
import "../test/owners-call.ts";

// Vitest lifts this above the imports, so awake.ts gets the mock too and the machine's power
// settings stay untouched.
vi.mock("../desktop/power.ts", () => ({ keepAwake: vi.fn() }));

test("the computer stays awake while an expert moves a position's stop, though no automation waits", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const release = vi.fn();
  vi.mocked(keepAwake).mockReturnValue(release);
  const awake = new Awake({
    waiting: () => NOTHING_WAITS,
    running: () => guardedByExperts(core.rt),
    wanted: () => true,
    log: () => {},
  });
  // Syncs first, then gives the holds taken and released so far: [1, 0] means awake now, [1, 1]
  // let go again.
  const calls = () => {
    awake.sync();
    return [vi.mocked(keepAwake).mock.calls.length, release.mock.calls.length];
  };

  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  await expect.poll(() => core.rt.book.get(core.rt.active!)?.last?.positions).toBe(1);
  // An open position alone holds nothing; the trailing stop confirmed below does.
  expect(calls()).toEqual([0, 0]);
  const { confirm_token } = await core.call("preview_auto_stop", { ticket, trail: 5 });
  await core.call("confirm_trade", { confirm_token });
  expect(calls()).toEqual([1, 0]);
  terminal.close(ticket);
  await expect.poll(calls).toEqual([1, 1]);
  await core.stop();
});

test("a quit is told which conditional orders the experts keep, and which only this program watches", async () => {
  const core = await startCore();
  // The order with ea_sends false counts twice, in inExperts and in unsent. The two without a
  // runner are watched here.
  for (const kept of [{ runner: "ea" }, { runner: "ea", ea_sends: false }, {}, {}] as const)
    core.rt.automations.add("conditional", "Demo:1", kept as ConditionalOrder, "user", Date.now() + 60_000);
  expect(waitingAutomations(core.rt)).toEqual({ ...NOTHING_WAITS, inExperts: 2, unsent: 1, watchedHere: 2 });
  await core.stop();
});

test("a quit is told what an expert no longer does since its terminal is on another account, and not where MT5 is merely closed", async () => {
  const core = await startCore({ hooks: { settledMs: 300 } });
  onTestFinished(() => core.stop());
  const terminal = await core.terminal({ login: 101 });
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  const { confirm_token } = await core.call("preview_auto_stop", { ticket, trail: 5 });
  await core.call("confirm_trade", { confirm_token });
  await core.call("set_alert", { kind: "equity_below", value: 4000 });
  const waiting = () => waitingAutomations(core.rt);

  await terminal.offline();
  await expect.poll(() => core.rt.bridge.accounts).toEqual([]);
  // With no account connected, the stop and the alert aren't reported as lost.
  expect(waiting()).toEqual(NOTHING_WAITS);
  // Changed while offline, so the terminal comes back on the other account.
  Object.assign(terminal.options, { login: 888 });
  await terminal.online();
  // The label is the account left behind, with its trailing stop and its equity alert.
  const strayed = [{ label: "101", stops: 1, targets: 0, alerts: 1 }];
  await expect.poll(waiting, { timeout: 10_000 }).toEqual({ ...NOTHING_WAITS, strayed });
  Object.assign(terminal.options, { login: 101 });
  await terminal.offline();
  await terminal.online();
  await expect.poll(waiting, { timeout: 10_000 }).toEqual(NOTHING_WAITS);
});
