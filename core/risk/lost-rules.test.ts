import { expect, test } from "vitest";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import type { LostRules } from "./lost-rules.ts";
import "../../test/owners-call.ts";

test("what an expert was to do by itself and has forgotten is told once, as long as it is needed", async () => {
  const told: LostRules[] = [];
  const core = await startCore({ hooks: { onRulesLost: async (lost) => void told.push(lost) } });
  const port = Number(core.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => core.rt.online().length).toBe(1);
  const open = (symbol: string) => terminal.open({ symbol, side: "BUY", volume: 0.1, own: true }).ticket;
  const [kept, lost, closed, removed] = [open("XAUUSD"), open("EURUSD"), open("GBPUSD"), open("USDJPY")];
  const setRule = async (ticket: number, trail: number) =>
    core.call("confirm_trade", {
      confirm_token: (await core.call("preview_auto_stop", { ticket, trail })).confirm_token,
    });
  await setRule(kept, 5);
  for (const ticket of [lost, closed]) await setRule(ticket, 0.005);
  await setRule(removed, 0.5);
  await setRule(removed, 0);
  const { positions } = await core.call("get_positions");
  const marks = positions.map(({ ticket, auto_stop }: { ticket: number; auto_stop?: true }) => [ticket, auto_stop]);
  expect(Object.fromEntries(marks)).toEqual({ [kept]: true, [lost]: true, [closed]: true });
  await core.call("set_alert", { kind: "equity_below", value: 4000 });
  await core.call("set_alert", { kind: "price_above", value: 4900, symbol: "XAUUSD" });
  const rules = () => core.rt.audit.expertRules(core.rt.active!);
  // Another copy of the program has set this one: it is known from the next look on.
  const elsewhere = open("USDCAD");
  const rule = { ticket: elsewhere, symbol: "USDCAD", be_trigger: 0, be_offset: 0, trail: 0.01 };
  terminal.expert.autos.set(elsewhere, rule);
  terminal.drop();
  await expect.poll(rules, { timeout: 10_000 }).toContainEqual(expect.objectContaining({ id: elsewhere }));

  const { ticket } = terminal.place({
    symbol: "AUDUSD",
    type: "BUY_LIMIT",
    volume: 0.1,
    price: 0.5,
    comment: "ZUV grid 7",
  });
  // The line was lost before the expert had it.
  const basket = { action: "basket", id: 7, target: 20, tickets: String(ticket) };
  core.rt.audit.record("failed", { action: "basket", request: basket, account: core.rt.active });

  // An alert that has rung isn't set again.
  await core.call("set_alert", { kind: "price_above", value: 0.9, symbol: "AUDUSD" });
  expect(rules()).toContainEqual(expect.objectContaining({ threshold: 0.9 }));
  terminal.setPrice("AUDUSD", 0.91, 10);
  await expect.poll(rules).not.toContainEqual(expect.objectContaining({ threshold: 0.9 }));

  terminal.close(closed);
  for (const ticket of [lost, closed, elsewhere]) terminal.expert.autos.delete(ticket);
  terminal.expert.alerts.clear();
  terminal.drop();
  await expect
    .poll(() => told, { timeout: 10_000 })
    .toEqual([{ account: core.rt.active, stops: ["EURUSD", "USDCAD"], grids: ["AUDUSD"] }]);
  expect([...terminal.expert.alerts.values()]).toMatchObject([
    { kind: "equity_below", threshold: 4000 },
    { kind: "price_above", threshold: 4900, symbol: "XAUUSD" },
  ]);
  await expect.poll(rules).toMatchObject([{ action: "alert" }, { action: "alert" }, { id: kept }]);
  await terminal.stop();
  await core.stop();
}, 30_000);

test.each([
  ["closed at its target while nobody heard it is told once", "executed", [[7, 20, 30]]],
  ["never got a target for has not been closed by it", "failed", []],
] as const)(
  "a grid that its expert %s",
  async (_, outcome, said) => {
    const core = await startCore();
    const port = Number(core.rt.bridge.address.split(":")[1]);
    const terminal = await startTerminal({ port, reconnectEvery: 20 });
    await expect.poll(() => core.rt.online().length).toBe(1);
    const { price_open } = terminal.open({
      symbol: "XAUUSD",
      side: "BUY",
      volume: 0.1,
      comment: "ZUV grid 7",
      own: true,
    });
    const [ticket] = terminal.account.positions.keys();
    const basket = { action: "basket", id: 7, target: 20, tickets: String(ticket) };
    core.rt.audit.record(outcome, { action: "basket", request: basket, account: core.rt.active });
    await terminal.offline();
    terminal.setPrice("XAUUSD", price_open + 3, 10);
    terminal.close(ticket);
    await terminal.online();
    const told = () => core.rt.events.recent({ kind: "basket" }).map(({ data }) => [data.id, data.target, data.profit]);
    await expect.poll(() => core.rt.audit.expertRules(core.rt.active!), { timeout: 10_000 }).toEqual([]);
    expect(told()).toEqual(said);
    await terminal.stop();
    await core.stop();
  },
  30_000,
);
