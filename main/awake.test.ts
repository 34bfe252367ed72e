import { expect, test, vi } from "vitest";
import type { ConditionalOrder } from "../core/automation/records.ts";
import { keepAwake } from "../desktop/power.ts";
import { startCore } from "../test/core-runtime.ts";
import { Awake, guardedByExperts, NOTHING_WAITS, waitingAutomations } from "./awake.ts";
import "../test/owners-call.ts";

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
  const calls = () => {
    awake.sync();
    return [vi.mocked(keepAwake).mock.calls.length, release.mock.calls.length];
  };

  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  await expect.poll(() => core.rt.book.get(core.rt.active!)?.last?.positions).toBe(1);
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
  for (const runner of ["ea", undefined, undefined] as const)
    core.rt.automations.add("conditional", "Demo:1", { runner } as ConditionalOrder, "user", Date.now() + 60_000);
  expect(waitingAutomations(core.rt)).toEqual({ ...NOTHING_WAITS, inExperts: 1, watchedHere: 2 });
  await core.stop();
});
