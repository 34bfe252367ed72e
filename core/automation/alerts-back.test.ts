/*
 * Runs a core against a simulated terminal and looks at which alerts its expert holds after an
 * AI's changes are taken back. putAlertsBack makes the first try and notes what is left;
 * putWaitingAlertsBack does the rest later. In between, the terminal goes away, changes its
 * account or loses an answer.
 */
import { once } from "node:events";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { SimulatedTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { begin, callerNamed } from "../call/call.ts";
import { tellLostRules } from "../risk/lost-rules.ts";
import { madeAlerts, putAlertsBack, putWaitingAlertsBack } from "./alerts-back.ts";
import "../../test/owners-call.ts";

const ACCOUNT = "Zuvara-Demo:50012345";

let core: Awaited<ReturnType<typeof startCore>>;
let terminal: SimulatedTerminal;
beforeEach(async () => {
  // The short timeout keeps the test with the silent expert quick.
  core = await startCore({ cfg: { bridge: { host: "127.0.0.1", port: 0, requestTimeoutMs: 300 } } });
  terminal = await core.terminal();
});
afterEach(() => core.stop());

const add = (threshold: number) => terminal.expert.addAlert("price_above", "EURUSD", threshold);
const thresholds = () => [...terminal.expert.alerts.values()].map(({ threshold }) => threshold);
/** The AI has set one at 1.5 and deleted the user's at 1.3. */
function ofAi() {
  // Set at the expert itself, so no maker is known and the AI's alert can be recognised only by
  // its number.
  const [ai, user] = [add(1.5), add(1.3)];
  terminal.expert.alerts.delete(user.id);
  return { set: [ai], deleted: [user] };
}

test("what a terminal that is away can't put back is done once it is there, also after a restart", async () => {
  const asked = ofAi();
  await terminal.offline();
  // The core may notice the lost line later than the terminal; until then it would still try to
  // reach it.
  while (core.rt.bridge.isConnected(ACCOUNT)) await once(core.rt.bridge, "disconnected");
  expect(await putAlertsBack(core.rt, ACCOUNT, asked)).toMatchObject({ done: 0, left: asked });

  await core.stop();
  // The same folder keeps the noted work. The round that follows finds no terminal and must leave
  // that work due.
  core = await startCore({ folder: core.folder });
  await putWaitingAlertsBack(core.rt, Date.now());
  terminal = await core.terminal();
  add(1.5);
  // The second round must not set 1.3 again.
  for (const _ of [1, 2]) await putWaitingAlertsBack(core.rt, Date.now());
  expect(thresholds()).toEqual([1.3]);
});

test("an alert that is put back while its terminal is on another account isn't set again there", async () => {
  const logIn = async (login: number) => {
    Object.assign(terminal.options, { login });
    terminal.drop();
    await expect.poll(() => core.rt.bridge.isConnected(`Zuvara-Demo:${login}`)).toBe(true);
  };
  const [account, alert] = [core.rt.accounts.get(ACCOUNT)!, { kind: "equity_below", value: 4000 }];
  // Set through the core, so that a rule with its maker is kept; that rule could bring the alert
  // back later.
  await begin(callerNamed("mcp", "Gemini"), () => core.call("set_alert", alert));
  const set = await madeAlerts(core.rt, account);
  await logIn(7);
  await tellLostRules(core.rt, "Zuvara-Demo:7");
  expect(thresholds()).toEqual([]);
  expect(await putAlertsBack(core.rt, ACCOUNT, { set, deleted: [] })).toMatchObject({ done: 0 });
  await logIn(50_012_345);
  // Taking the alert back also drops its rule, so the call after this has nothing to set again.
  await putWaitingAlertsBack(core.rt, Date.now());
  await tellLostRules(core.rt, ACCOUNT);
  expect(thresholds()).toEqual([]);
});

test("an alert that its user has set again stays the only one; another AI's doesn't stand for it", async () => {
  const asked = ofAi();
  const again = { kind: "price_above", symbol: "EURUSD", value: 1.3 };
  await begin(callerNamed("mcp", "Gemini"), () => core.call("set_alert", again));
  // The alert at 1.3 has an AI as its maker, so the user's is still missing: one deletion and one
  // setting make 2.
  expect(await putAlertsBack(core.rt, ACCOUNT, asked)).toMatchObject({ done: 2, kept: 0 });
  expect(thresholds()).toEqual([1.3, 1.3]);
  // Now one without a maker is there and counts as the user's own, so nothing is left to do.
  expect(await putAlertsBack(core.rt, ACCOUNT, asked)).toMatchObject({ done: 0, kept: 1 });
  expect(thresholds()).toEqual([1.3, 1.3]);
});

test("an alert isn't set twice if the answer is lost, whether or not the line is", async () => {
  const asked = ofAi();
  // The expert sets the alert but doesn't answer. After the timeout the list is read again, and
  // 1.3 is found there.
  const loud = terminal.fault("alert_set", { silent: true });
  expect(await putAlertsBack(core.rt, ACCOUNT, asked)).toMatchObject({ done: 2, left: { set: [], deleted: [] } });
  loud();
  expect(thresholds()).toEqual([1.3]);

  terminal.expert.alerts.clear();
  terminal.fault("alert_set", { drop: "after", times: 1 });
  // Listen before the call: the terminal may be back before it returns.
  const back = once(core.rt.bridge, "connected");
  await putAlertsBack(core.rt, ACCOUNT, asked);
  await back;
  // If the list couldn't be read while the line was down, the alert was noted as left. This round
  // finds it already set and doesn't add a second.
  await putWaitingAlertsBack(core.rt, Date.now());
  expect(thresholds()).toEqual([1.3]);
});
