/*
 * Runs the core against a test terminal to check two effects of closing: the onEnding hook hears
 * what was closed on purpose, and an order still being checked is refused once everything is
 * closed. Both results depend on the order of the steps, so these wait for each other.
 */
import { expect, test, vi } from "vitest";
import { startCore } from "../../../test/core-runtime.ts";

const ORDER = { symbol: "XAUUSD", side: "BUY", volume: 0.01 } as const;

test("whoever has more to send hears of each position that somebody closes, and of none that its stop closes", async () => {
  const onEnding = vi.fn();
  const core = await startCore({ hooks: { onEnding } });
  const terminal = await core.terminal();
  const account = core.rt.active;
  terminal.setPrice("XAUUSD", 4800);
  const [stopped, byHand, here] = [4790, 0, 0].map((sl) => terminal.open({ ...ORDER, sl }).ticket);
  const isClosed = (ticket: number) =>
    core.rt.events
      .recent({ kind: "deal", account })
      .some(({ data }) => data.entry === "OUT" && data.position_id === ticket);
  terminal.setPrice("XAUUSD", 4789);
  // Had the stop been reported, its ticket would stand first in the calls compared below.
  await expect.poll(() => isClosed(stopped)).toBe(true);
  terminal.close(byHand);
  await expect.poll(() => isClosed(byHand)).toBe(true);
  const { confirm_token } = await core.call("preview_close_position", { ticket: here });
  await core.call("confirm_trade", { confirm_token });
  await expect.poll(() => isClosed(here)).toBe(true);
  // At 4789 a buy from 4700 is in profit and one from 4900 at a loss, so only_profit takes the
  // first alone.
  const [gain] = [4700, 4900].map((price) => terminal.open({ ...ORDER, price }).ticket);
  await core.call("close_all_now", { only_profit: true });
  await core.call("close_all_now");
  expect(onEnding.mock.calls.slice(0, 4)).toEqual([
    [account, [byHand]],
    [account, [here]],
    [account, [gain]],
    [account, undefined],
  ]);
  await core.stop();
});

test.each(["at once", "by its preview"])(
  "an order that is sent %s and is still being checked doesn't leave once everything is closed",
  async (how) => {
    const core = await startCore({ limits: { max_spread_points: 1000 } });
    const terminal = await core.terminal();
    terminal.open({ ...ORDER, symbol: "EURUSD" });
    // Taken before the fault is set, so that its single delay is left for the check on sending.
    const token = how === "at once" ? undefined : (await core.call("preview_order", ORDER)).confirm_token;
    terminal.fault("snapshot", { delay: 1000, times: 1 });
    const checked = terminal.next("snapshot");
    const sent = token ? core.call("confirm_trade", { confirm_token: token }) : core.call("quick_order", ORDER);
    // Expected before the next await, as a refusal during close_all_now would otherwise be
    // unhandled.
    const refused = expect(sent).rejects.toThrow("it was not sent");
    await checked;
    await core.call("close_all_now");
    await refused;
    expect(terminal.account.positions.size).toBe(0);
    await core.stop();
  },
);
