import { asProgram, begin, callerNamed, going } from "../../core/call/call.ts";
import { whyNot } from "../../core/call/may.ts";
import { closedSymbols } from "../../core/desks/closed-symbols.ts";
import type { Runtime } from "../../core/runtime.ts";
import { askedMode, openCase } from "../../core/tools/team/open-case.ts";
import { caseLeft } from "../../core/tools/work-left.ts";
import { toUser } from "../../shared/refusals/refusals.ts";
import { failed } from "../../shared/result.ts";
import { uiSourceOf } from "../../shared/settings.ts";
import type { ToolHost } from "../tool-host.ts";
import type { TaskHooks } from "./runner.ts";

/** Whether the team has as many cases as it may. One on the same symbol is in the way for another reason. */
export function waitsForPlace(rt: Runtime, account: string | null, symbol: string): boolean {
  const key = account ?? rt.active;
  const open = rt.team.running().filter((one) => one.account === key);
  return open.length >= rt.hooks.teamSettings().maxRunning && !open.some((one) => one.symbol === symbol);
}

/** How a scheduled task opens a team case. What can't be found out is no reason to leave a run out. */
export const teamTaskHooks = (rt: Runtime, tools: Pick<ToolHost, "call">): NonNullable<TaskHooks["team"]> => ({
  async open({ id, account }, request, maker, revoked) {
    // Since then the user may have taken from its maker what they had allowed.
    const ask = () => whyNot({ do: "call a tool", tool: openCase, leaves: caseLeft(rt, request) }, rt.rules());
    const why = begin(callerNamed(maker), ask, { arranged: true });
    if (why) return failed(toUser(why));
    const mode = askedMode(request, uiSourceOf(maker) !== undefined);
    const asked = { ...request, mode, origin: "task", task: id, account: account ?? undefined };
    return asProgram(() => going({ revoked }, () => tools.call("open_team_case", asked)));
  },

  async skipWhy({ account, data }, { symbol }, skip) {
    const { key, broker } = rt.resolve(account ?? undefined);
    const onSymbol = (entries: { symbol: string }[]) => entries.some((entry) => entry.symbol === symbol);
    if (skip.closed && (await closedSymbols(broker, [symbol]).catch(() => [])).length > 0) {
      return "the market is closed";
    }
    const busy = skip.busy && rt.team.running().find((one) => one.account === key && one.symbol === symbol);
    if (busy)
      return busy.id === data.case ? "the case before it is still running" : "another case on the symbol is open";
    if (skip.open_position && onSymbol(await broker.getPositions().catch(() => []))) {
      return "a position is open on the symbol";
    }
    return undefined;
  },
});
