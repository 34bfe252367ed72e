import { expect, test } from "vitest";
import { startTerminal } from "../../../sim/terminal/terminal.ts";
import { startCore } from "../../../test/core-runtime.ts";
import type { CutOrder } from "./cut-grids.ts";
import "../../../test/owners-call.ts";

test("of two single orders that were on their way when the program ended, the one is told that hasn't arrived", async () => {
  const first = await startCore();
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  // As if the program had been killed before it noted the outcome.
  first.rt.audit.record = () => {};
  terminal.fault("trade", { drop: "before", match: ({ dry, side }) => dry === "0" && side === "SELL" });
  const order = { symbol: "XAUUSD", volume: 0.02 };
  await first.call("quick_order", { ...order, side: "BUY" });
  await first.call("quick_order", { ...order, side: "SELL" }).catch(() => {});
  expect(terminal.account.positions.size).toBe(1);
  await first.stop();

  const told: CutOrder[] = [];
  const second = await startCore({
    folder: first.folder,
    cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
    hooks: { onOrderCut: async (cut) => void told.push(cut) },
  });
  const account = first.rt.active!;
  await expect.poll(() => told, { timeout: 20_000 }).toEqual([{ account, side: "SELL", ...order }]);
  await expect.poll(() => second.rt.audit.cutOrders(account)).toEqual([]);
  await terminal.stop();
  await second.stop();
}, 30_000);
