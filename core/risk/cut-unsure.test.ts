import { expect, onTestFinished, test } from "vitest";
import { toUser } from "../../shared/refusals/refusals.ts";
import { startCore } from "../../test/core-runtime.ts";
import { tellCutGrids, tellCutOrders } from "./bundles/cut-grids.ts";
import { tellUnsure } from "./cut-unsure.ts";
import "../../test/owners-call.ts";

test("what may have been sent as the program ended is told once while its terminal is away, and corrected when it is back", async () => {
  const read: string[] = [];
  const core = await startCore({ hooks: { onOrdersUnsure: async (_, why) => void read.push(...why.map(toUser)) } });
  onTestFinished(core.stop);
  const { rt } = core;
  const terminal = await core.terminal();
  const [key] = rt.accounts.keys();
  const told = () =>
    rt.events
      .recent({ kind: "warning", account: key })
      .sort((a, b) => a.id - b.id)
      .flatMap(({ data }) => data.why);
  const order = { symbol: "XAUUSD", side: "BUY", type: "limit", volume: 0.02, price: 1500 } as const;
  const row = { symbol: "XAUUSD", account: key };
  rt.audit.outgoing.note({ ...row, token: "a", action: "open", request: { ...order, comment: "zuv-a" }, lone: true });
  rt.audit.outgoing.giveUp(key);
  rt.audit.outgoing.note({ ...row, token: "b", action: "grid", request: { grid_id: 7, side: "SELL", orders: 2 } });
  const close = { token: "c", request: { action: "close", ticket: 9 } };
  rt.audit.outgoing.note({ ...row, token: "request-c", action: "request", request: close });
  await tellUnsure(rt);
  expect(told()).toEqual([]);

  await terminal.offline();
  await expect.poll(() => rt.online()).toEqual([]);
  await tellUnsure(rt);
  await tellUnsure(rt);
  const { comment: _, ...single } = { ...order, comment: "", n: 1 };
  const grid = { symbol: "XAUUSD", side: "SELL", n: 2 };
  const unsure = [single, grid].map((facts) => ({ code: "cut_orders_unsure", facts }));
  expect(told()).toEqual(unsure);
  expect(read).toEqual([
    expect.stringContaining("BUY LIMIT 0,02 XAUUSD @ 1500"),
    expect.stringContaining("2 × SELL XAUUSD"),
    expect.stringContaining("menutup XAUUSD #9"),
  ]);

  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.02, price: 1500, comment: "zuv-a", own: true });
  for (const volume of [0.01, 0.02])
    terminal.open({ symbol: "XAUUSD", side: "SELL", volume, comment: "ZUV grid 7", own: true });
  await terminal.online();
  await expect.poll(() => rt.online().length).toBe(1);
  await Promise.all([tellCutOrders(rt, key), tellCutGrids(rt, key)]);
  const known = [
    { ...single, sent: 1 },
    { ...grid, sent: 2 },
  ].map((facts) => ({ code: "cut_orders_known", facts }));
  await expect.poll(() => new Set(told())).toEqual(new Set([...unsure, ...known]));
});
