/*
 * Builds what the tests of the team's desk start from: a running core, a simulated terminal with
 * gold at 2000 and an empty calendar, and a desk on the core's own team and accounts. The desk and
 * the terminal take their time from one clock that a test can push ahead. Cases opened here go
 * through the team's own moves, so they reach the desk in the state that those moves leave.
 */
import { onTestFinished } from "vitest";
import { accountKey } from "../core/accounts/key.ts";
import { TeamDesk, type TeamDeskOptions } from "../core/team/desk.ts";
import { submitRiskReview } from "../core/team/moves/risk.ts";
import { start, submitAnalysis } from "../core/team/moves/turns.ts";
import type { TeamCase, TeamPlan } from "../shared/team.ts";
import type { TerminalOptions } from "../sim/terminal/terminal.ts";
import { type CoreOptions, startCore } from "./core-runtime.ts";
import { GOLD_PLAN, isOpening } from "./team-plan.ts";
import "./owners-call.ts";

/** The core in LIVE, a terminal with gold held at 2000, and a desk whose clock the test moves, with the broker's or `wrong`. */
export async function teamCore(
  { calledOff, onDeclined, ...options }: CoreOptions & Pick<TeamDeskOptions, "calledOff" | "onDeclined"> = {},
  terminalOptions: Partial<TerminalOptions> = {},
) {
  const core = await startCore(options);
  onTestFinished(() => core.stop());
  const { rt } = core;
  // Moving ahead moves the desk and the terminal together. Moving wrong moves the desk alone, as
  // when the computer's clock differs from the broker's.
  const clock = { ahead: 0, wrong: 0, now: () => right() + clock.wrong };
  const right = () => Date.now() + clock.ahead;
  const terminal = await core.terminal({ reconnectEvery: 20, clock: right, ...terminalOptions });
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.setCalendar([]);
  const key = accountKey(terminal.options.login, terminal.options.server);
  const { team, accounts } = rt;
  const sendOff = options.hooks?.teamSendOff;
  const desk = new TeamDesk({ team, accounts, sendOff, calledOff, onDeclined, now: clock.now, lostMs: 40 });

  function open(more: Partial<TeamCase> = {}): number {
    const asked = { symbol: "XAUUSD", request: "look", mode: "auto", challenger: false, simulated: false } as const;
    return rt.withAccount(key, () => team.open({ ...asked, trigger: "user", ...more })).id;
  }

  // Leaves the case approved but unsent; a test sends it with desk.execute. The checks must come
  // before the review, and more can change the mode or the symbol.
  async function approved(plan: Partial<TeamPlan> = {}, more?: Partial<TeamCase>): Promise<number> {
    const id = open(more);
    team.move(id, start());
    team.move(id, submitAnalysis("analyst", { plan: { ...GOLD_PLAN, ...plan } }));
    await desk.riskChecks(id);
    team.move(id, submitRiskReview("risk", { decision: "approve", reason: "fine" }));
    return id;
  }

  return {
    ...core,
    connect: core.terminal,
    terminal,
    key,
    clock,
    team,
    desk,
    open,
    approved,
    kinds: (id: number) => team.notes(id).map(({ kind }) => kind),
    told: (id: number) => team.notes(id).map(({ text }) => text),
    /** Real new orders that reached the expert. */
    opens: () => terminal.commands("trade").filter(({ params }) => isOpening(params)).length,
  };
}
