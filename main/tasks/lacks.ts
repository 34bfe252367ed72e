import type { Runtime } from "../../core/runtime.ts";
import { waitsForScreen } from "../../core/tools/routines/play.ts";
import { namedSymbols } from "../../shared/routines.ts";
import type { Lack, TaskRow } from "./outcome.ts";
import { waitsForPlace } from "./team-hooks.ts";

/** Whether the account's terminal is here and has its broker. One that has just started tells so a moment later. */
const isLinked = ({ bridge }: Runtime, account: string): boolean => bridge.brokerUp(account) === true;

/** What a task whose time has come must wait for. */
export function lackOf(rt: Runtime, { account, data }: Pick<TaskRow, "account" | "data">): Lack | undefined {
  const { routine, team, forced } = data;
  const steps = rt.routines.get(routine ?? "")?.steps ?? [];
  const known = rt.accounts.get(account ?? rt.active ?? "");
  // A routine can do without the broker, and one that names no symbol even without a terminal.
  if (namedSymbols(steps).length > 0 && known?.broker.ready === false) return "mt5";
  // A prompt may be there to close a position, and a case judges by the prices: the run would be used up for nothing.
  const isWork = team !== undefined || (routine === undefined && account !== null);
  if (isWork && known && !isLinked(rt, known.key)) return "mt5";
  // Who starts one now is told at once that there is no place.
  if (team && !forced && waitsForPlace(rt, account, team.symbol)) return "place";
  return waitsForScreen(rt, steps, account) ? "screen" : undefined;
}
