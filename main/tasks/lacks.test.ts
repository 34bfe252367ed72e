/*
 * Checks `lackOf` against a started core and a terminal that connects, reports its broker and goes
 * offline; `lack` builds the small task that is asked about.
 */
import { expect, test, vi } from "vitest";
import type { ScheduledTask } from "../../core/automation/records.ts";
import { startCore } from "../../test/core-runtime.ts";
import { lackOf } from "./lacks.ts";

test("a prompt and a case wait for their account's terminal and its broker, and a prompt without an account for nothing", async () => {
  const core = await startCore();
  const { rt } = core;
  const terminal = await core.terminal({ login: 1, server: "Demo", heartbeatEvery: 0 });
  const lack = (account: string | null, work: Partial<ScheduledTask> = {}) =>
    lackOf(rt, { account, data: { prompt: "close gold", repeat: "once", runs: 0, ...work } });
  // Nothing has reported the broker as up yet. `lackOf` wants a plain `true`, so a state that is
  // still unknown counts as a lack as well.
  expect(lack("Demo:1")).toBe("mt5");
  for (const up of [false, true]) {
    terminal.brokerUp(up);
    await vi.waitUntil(() => rt.bridge.brokerUp("Demo:1") === up);
    const team = { symbol: "XAUUSD", request: "look" };
    expect([lack("Demo:1"), lack("Demo:1", { team })]).toEqual(Array(2).fill(up ? undefined : "mt5"));
  }
  await terminal.offline();
  await vi.waitUntil(() => !rt.bridge.isConnected("Demo:1"));
  expect([lack("Demo:1"), lack(null)]).toEqual(["mt5", undefined]);
  await core.stop();
});
