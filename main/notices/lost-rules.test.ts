import { expect, onTestFinished, test } from "vitest";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { startCore } from "../../test/core-runtime.ts";
import type { Shell } from "../shell.ts";
import { tellLostRules } from "./lost-rules.ts";
import "../../test/owners-call.ts";

test("the notice of lost rules leaves out what was set again while it waited, and goes once all is", async () => {
  let isRead = false;
  let closeSlip = () => {};
  const slip = new Promise<void>((resolve) => (closeSlip = resolve));
  const shown: string[] = [];
  const ask = async (box: MessageBox) => {
    await slip;
    // As a box that waited too long: it gives up without showing, and `tellAndLead` builds a new
    // one.
    if (!(await box.isDue!())) return 1;
    shown.push(box.detail!);
    // Stays open until what it tells has changed. The answer 1 is the second button, so no screen
    // is opened and the program above needs no `push`.
    return box.passed!.then(() => 1);
  };
  const core = await startCore({
    hooks: {
      settledMs: 300,
      onRulesLost: async (lost) => {
        const program = {
          shown: Promise.resolve(),
          switches: {},
          pin: {},
          quit: {},
          ask,
          services: { runtime: core.rt },
        };
        await tellLostRules(program as unknown as Shell, lost);
        isRead = true;
      },
    },
  });
  onTestFinished(() => core.stop());
  const terminal = await core.terminal();
  const open = (symbol: string) => terminal.open({ symbol, side: "BUY", volume: 0.1, own: true }).ticket;
  const [gold, euro, closed] = [open("XAUUSD"), open("EURUSD"), open("GBPUSD")];
  const trail = async (ticket: number) => {
    const { confirm_token } = await core.call("preview_auto_stop", { ticket, trail: ticket === gold ? 5 : 0.005 });
    await core.call("confirm_trade", { confirm_token });
  };
  for (const ticket of [gold, euro, closed]) await trail(ticket);
  // The expert forgets its rules and the line drops, after which the core finds all three gone.
  terminal.expert.autos.clear();
  terminal.drop();
  await expect.poll(() => core.rt.audit.rules.gone(core.rt.active!), { timeout: 10_000 }).toHaveLength(3);

  await trail(gold);
  terminal.close(closed);
  closeSlip();
  await expect.poll(() => shown).toEqual([expect.stringContaining("1 posisi (EURUSD)")]);
  // The box is still open, as the rule for EURUSD is still lost.
  expect(isRead).toBe(false);
  await trail(euro);
  await expect.poll(() => isRead, { timeout: 5000 }).toBe(true);
  // With nothing left to tell, the loop ends without another box.
  expect(shown).toHaveLength(1);
}, 30_000);
