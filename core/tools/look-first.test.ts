import { expect, test } from "vitest";
import { startCore } from "../../test/core-runtime.ts";
import { begin } from "../call/call.ts";

test("a client whose order may have been executed gets no new one before it has looked", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const thread = {};
  const call = (tool: string, input = {}) =>
    begin({ kind: "ai", client: "mcp" }, () => core.call(tool, input), { thread });
  const buy = () => call("quick_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01 });

  terminal.fault("trade", { refuse: "rejected: retcode 10012", times: 1, match: ({ dry }) => dry === "0" });
  await expect(buy()).rejects.toThrow("MAY have been executed: check get_positions");
  for (const _ of [1, 2]) await expect(buy()).rejects.toThrow("you have not looked since");
  await call("get_positions");
  expect(await buy()).toMatchObject({ executed: true });
  expect(terminal.account.positions.size).toBe(1);

  // The same part closed twice may be all of the position. All of it can't be closed twice.
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  const half = () => call("preview_close_position", { ticket, volume: 0.05 });
  const { confirm_token } = await half();
  terminal.fault("trade", { refuse: "rejected: retcode 10012", times: 1, match: ({ dry }) => dry === "0" });
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow("MAY have been executed");
  await expect(half()).rejects.toThrow("you have not looked since");
  expect(await call("preview_close_position", { ticket })).toMatchObject({ volume: 0.1 });
  await core.stop();
});
