/*
 * Checks the automatic stop that a position gets from its entry, against a simulated terminal
 * whose expert keeps rules by ticket. One test has the rule removed before the entry asks again;
 * the other withholds the terminal's answers, so that the core must learn from the expert itself
 * what holds.
 */
import { expect, test } from "vitest";
import { startCore } from "../../test/core-runtime.ts";
import { asProgram } from "../call/call.ts";
import { setFirstRule } from "./auto-stops.ts";
import { lookForStuckStops } from "./stuck-stops.ts";
import "../../test/owners-call.ts";

test("a rule that somebody has removed isn't set again for the entry that brought it, but for whoever asks anew", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 2000);
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990, own: true });
  const { guard } = core.rt.online()[0];
  const rule = { be_trigger: 5, be_offset: 0 };
  // Goes through preview and confirmation, the way a caller changes a rule, and not through
  // `setFirstRule`.
  const ask = async (distances: object) => {
    const { confirm_token } = await core.call("preview_auto_stop", { ticket, ...distances });
    await core.call("confirm_trade", { confirm_token });
  };
  await setFirstRule(guard, ticket, rule);
  // Repeating it while the rule stands is no error.
  await setFirstRule(guard, ticket, rule);
  // No distances at all means removal.
  await ask({});
  await expect(setFirstRule(guard, ticket, rule)).rejects.toThrow("the automatic stop was changed");
  expect(terminal.expert.autos.size).toBe(0);
  await ask(rule);
  expect(terminal.expert.autos.size).toBe(1);
  await core.stop();
});

test("a rule whose answer stays out is known as the expert has it", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 2000);
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990, own: true });
  const [account] = core.rt.online();
  // Only the real request stays unanswered; dry runs still get their reply, so previews work. The
  // expert carries the change out all the same.
  terminal.fault("trade", { silent: true, match: ({ action, dry }) => action === "auto" && dry === "0" });
  // Not awaited, as no answer comes. The catch keeps a late failure from surfacing as an unhandled
  // rejection.
  const unanswered = [setFirstRule(account.guard, ticket, { be_trigger: 5 }).catch(() => {})];
  await expect.poll(() => terminal.expert.autos.size).toBe(1);
  // That of an entry is set again by itself: its user is told of no change that was cut short.
  expect(core.rt.audit.outgoing.cutRequests(account.key)).toEqual([]);
  const isListed = async () => {
    await asProgram(() => lookForStuckStops(core.rt, account));
    return (await core.call("get_positions")).positions[0].auto_stop ?? false;
  };
  // Asked twice, since a second look for stuck stops must not drop the rule either.
  expect([await isListed(), await isListed()]).toEqual([true, true]);
  const change = async (distances: object) => {
    const { confirm_token } = await core.call("preview_auto_stop", { ticket, ...distances });
    unanswered.push(core.call("confirm_trade", { confirm_token }).catch(() => {}));
  };
  await change({ be_trigger: 5, trail: 3 });
  await expect.poll(() => terminal.expert.autos.get(ticket)?.trail).toBe(3);
  expect(await isListed()).toBe(true);
  expect(core.rt.audit.rules.of(account.key)).toMatchObject([{ id: ticket, trail: 3 }]);
  await change({});
  await expect.poll(() => terminal.expert.autos.size).toBe(0);
  expect(await isListed()).toBe(false);
  // A record that still says "being set" doesn't count as a rule while the expert has none.
  core.rt.audit.rules.keep(account.key, { action: "auto", id: ticket, setting: true });
  expect(await isListed()).toBe(false);
  await core.stop();
  // Waits only after the stop, so that no request outlives the test.
  await Promise.all(unanswered);
});
