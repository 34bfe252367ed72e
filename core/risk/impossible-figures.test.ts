/*
 * Feeds a guarded terminal answers that hold impossible figures and checks which requests the
 * guard still lets through. A shared setup opens one position and one pending order on true
 * figures, then hands each test a way to bend the answer to a single terminal command. The tests
 * expect refusals that name the bad figure wherever risk could grow, while tightening a stop,
 * cancelling and closing still work. The order matters: a bend set before the setup had sent its
 * two orders would already stop those.
 */
import { setTimeout } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import type { RiskLimits } from "../../shared/risk.ts";
import { guardedTerminal } from "../../test/guarded-terminal.ts";
import "../../test/owners-call.ts";

const buy = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl: 2340 } as const;
const LIMITS = { max_spread_points: 100, max_daily_loss_usd: 500, max_risk_per_trade_usd: 50 };

type Told = Record<string, unknown>;
/**
 * The bent fields are spread last so that they win; one given as undefined overwrites the real
 * value too.
 */
const each = (list: unknown, fields: Told) => (list as Told[]).map((one) => ({ ...one, ...fields }));

/** A position and a pending order of the program's own, on a terminal that can be made to tell something else. */
async function start(limits: Partial<RiskLimits> = LIMITS) {
  const running = await guardedTerminal(limits);
  onTestFinished(running.stop);
  const { guard, terminal } = running;
  terminal.setPrice("XAUUSD", 2350, 20);
  // Takes the preview's promise unawaited, so a refusal while preparing and one while confirming
  // both reject the same call.
  const send = async (preview: Promise<{ confirm_token: string }>) => guard.confirm((await preview).confirm_token);
  const position = (await send(guard.previewOpen(buy))).result.order!;
  const order = (await send(guard.previewOpen({ ...buy, type: "limit", price: 2345 }))).result.order!;
  // The tests bend single commands such as positions or account, so the snapshot is refused here.
  terminal.fault("snapshot", { refuse: "busy" });
  const bend = (command: string, change: (data: unknown) => unknown) => terminal.fault(command, { bend: change });
  return { ...running, send, position, order, bend };
}

const record = (fields: Told) => (data: unknown) => ({ ...(data as Told), ...fields });
const list = (fields: Told) => (data: unknown) => each(data, fields);

// The first column is matched as a part of the message. A name with a trailing space, such as
// "position ", stands for a record that is null as a whole, with no field to name.
test.each<[string, string, (data: unknown) => unknown]>([
  ["symbol.spread", "symbol_info", record({ spread: null })],
  ["symbol.ask", "symbol_info", record({ ask: undefined })],
  ["symbol.bid", "symbol_info", record({ bid: 0, volume_min: undefined, tick_value: null })],
  ["position.profit", "positions", list({ profit: null })],
  ["position.swap", "positions", list({ swap: "1", profit: 0 })],
  ["position.volume", "positions", list({ volume: null, price_open: null })],
  ["position.magic", "positions", list({ own: undefined, magic: null })],
  ["position ", "positions", (data) => [null, ...(data as Told[])]],
  ["order.volume", "orders", list({ volume: -1 })],
  ["account.server_time", "account", record({ server_time: undefined })],
  ["account.server_time", "account", record({ server_time: 1e300 })],
  ["account.currency", "account", record({ currency: null })],
  ["deal.time", "history", list({ time: undefined })],
  ["deal ", "history", () => [null]],
])(
  "an impossible %s stops every new order by its name, and nothing that lowers the risk",
  async (figure, command, change) => {
    const { guard, terminal, send, position, order, bend } = await start();
    const before = guard.previewOpen(buy);
    // Finished while the figures are still good, so that the refusal below can only come from the
    // confirmation.
    await before;
    const undo = bend(command, change);
    const grid = { ...buy, kind: "limit", orders: 2, step: 2, sl_mode: "price" } as const;
    const refusal = `the terminal's figure ${figure}`;
    await expect(send(before)).rejects.toThrow(refusal);
    await expect(guard.previewOpen(buy)).rejects.toThrow(refusal);
    await expect(guard.quickOpen(buy)).rejects.toThrow(refusal);
    // Asked twice, since a first refusal must not let the second attempt through.
    for (const _ of [1, 2]) await expect(guard.previewGrid(grid)).rejects.toThrow(refusal);
    // The two are the setup's own orders; none of the refused ones reached the terminal.
    expect(terminal.sent).toBe(2);

    // Moves the buy's stop up from 2340 to 2345, which lowers the risk; the pending order's stop
    // then goes from 5 to 3 below its price of 2345.
    await send(guard.previewModify(position, 2345));
    await send(guard.previewModifyOrder(order, { sl: 2342 }));
    await send(guard.previewCancel(order));
    await send(guard.previewClose(position));
    expect([...terminal.account.positions, ...terminal.account.orders]).toEqual([]);

    // The same order passes once the figures are true again, so a refusal leaves no lasting block.
    undo();
    expect(await send(guard.previewOpen(buy))).toMatchObject({ fate: "sent" });
  },
);

test("a deal without its time is not taken for an old one at a later read", async () => {
  let now = Date.now();
  const { guard, terminal, stop } = await guardedTerminal(LIMITS, { clock: () => now });
  onTestFinished(stop);
  terminal.setPrice("XAUUSD", 2350, 20);
  await guard.confirm((await guard.previewOpen(buy)).confirm_token);
  terminal.fault("history", { bend: list({ time: 1 }) });
  for (const _ of [1, 2]) {
    await expect(guard.previewOpen(buy)).rejects.toThrow("deal.time");
    // Moves only the guard's clock; the wait below takes real time.
    now += 5000;
    // So long one snapshot answers the reads that follow it.
    await setTimeout(300);
  }
});

test("a stop is not widened on a position whose open price can't be read", async () => {
  const { guard, position, bend } = await start();
  bend("positions", list({ price_open: null }));
  // Going from 2340 to 2000 would widen the stop.
  await expect(guard.previewModify(position, 2000)).rejects.toThrow(
    `position.price_open of ${position} cannot be read`,
  );
});

test("without a daily limit a history that can't be read only leaves out the day's result", async () => {
  const { guard, bend } = await start({});
  bend("history", () => [null]);
  // The result is null, not 0, which would read as a day without profit or loss.
  expect(await guard.previewOpen(buy)).toMatchObject({ assistant_result_today: null });
});
