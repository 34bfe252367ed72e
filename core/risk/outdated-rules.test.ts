/*
 * Takes one account through two simulated terminals in turn and checks that the expert of the
 * first ends up with the stops and alerts of now. The rules and alerts are set through the first
 * terminal, which then goes offline. While a second one has the login, some of them are removed or
 * changed. The first then returns, either after the second has left or while that still holds the
 * account, and both ways have to end alike.
 */
import { expect, onTestFinished, test } from "vitest";
import type { SimulatedTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import "../../test/owners-call.ts";

test.each(["is back", "is turned away"])(
  "what was removed or changed while another MT5 had the account is put right as soon as the first %s",
  async (how) => {
    // Nothing that waits for a terminal to settle has a part in it.
    const core = await startCore({ hooks: { settledMs: 60_000 } });
    onTestFinished(() => core.stop());
    const login = 71;
    const first = await core.terminal({ login, token: "first" });
    first.setPrice("XAUUSD", 2000, 0);
    const open = () => first.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true }).ticket;
    const [kept, removed, changed, byHand] = [open(), open(), open(), open()];
    const setRule = async (ticket: number, trail: number) => {
      const { confirm_token } = await core.call("preview_auto_stop", { ticket, trail });
      await core.call("confirm_trade", { confirm_token });
    };
    const setAlert = (value: number) => core.call("set_alert", { kind: "equity_below", value });
    for (const ticket of [kept, removed, changed, byHand]) await setRule(ticket, 3);
    for (const value of [100, 200]) await setAlert(value);
    const trails = ({ expert }: SimulatedTerminal) =>
      [...expert.autos.values()].map(({ ticket, trail }) => [ticket, trail]);
    const alerts = ({ expert }: SimulatedTerminal) => [...expert.alerts.values()].map(({ threshold }) => threshold);

    const leave = async (terminal: SimulatedTerminal) => {
      await terminal.offline();
      await expect.poll(() => core.rt.online()).toEqual([]);
    };
    await leave(first);
    const second = await core.terminal({ login, token: "second" });
    second.setPrice("XAUUSD", 2000, 0);
    // Both terminals share the position objects, but each rule is copied, so that a change at the
    // second expert leaves what the first one keeps as it was.
    for (const [ticket, position] of first.account.positions) second.account.positions.set(ticket, position);
    for (const [ticket, rule] of first.expert.autos) second.expert.autos.set(ticket, { ...rule });
    // A trail of 0 leaves nothing of the rule, which removes it.
    for (const ticket of [removed, byHand]) await setRule(ticket, 0);
    await setRule(changed, 12);
    await setAlert(200);
    for (const { id } of [...second.expert.alerts.values()].filter(({ threshold }) => threshold === 200))
      await core.call("delete_alert", { which: id });
    if (how === "is back") await leave(second);

    // Somebody has changed this one in the terminal itself.
    first.expert.autos.get(byHand)!.trail = 7;
    await first.online();
    await expect
      .poll(() => trails(first))
      .toEqual([
        [kept, 3],
        [changed, 12],
        [byHand, 7],
      ]);
    await expect.poll(() => alerts(first)).toEqual([100]);
    const warnings = () => core.rt.events.recent({ kind: "warning" }).flatMap(({ data }) => data.why);
    // The newest comes first: putRight goes through the stops in the expert's order, `removed`
    // before `changed`, and drops the alerts last. `kept` and `byHand` give no warning.
    await expect.poll(warnings).toMatchObject([
      { code: "alerts_outdated", facts: { alerts: [{ kind: "equity_below", threshold: 200 }] } },
      { code: "auto_stop_outdated", facts: { ticket: changed, isSet: true } },
      { code: "auto_stop_outdated", facts: { ticket: removed, isSet: false } },
    ]);
  },
);
