import type { TeamCase } from "../../../shared/team.ts";
import type { AutomationOf, AutomationRow } from "../../automation/records.ts";
import type { Runtime } from "../../runtime.ts";
import { routineLeft } from "../work-left.ts";

/** What scheduled tasks have started: it goes on by itself, whatever becomes of its task. */

/** Noted as the case is opened: a task that is cancelled the next moment must know of it. */
export function noteCase({ automations }: Runtime, task: number, id: number): void {
  const row = automations.get(task);
  if (row?.kind === "task") automations.patch(task, { data: { ...row.data, case: id } });
}

/** The team case that the task opened last, as it stands now. */
export const caseOf = ({ team }: Runtime, { data }: AutomationOf<"task">): TeamCase | undefined =>
  data.case === undefined ? undefined : team.find(data.case);

/** Whether an AI in the terminal may still be at work for the task, or for what its routine handed on to one. */
function isAtWork({ automations, routines, hooks }: Runtime, { id, account, data }: AutomationOf<"task">): boolean {
  const handed = data.routine === undefined ? undefined : routineLeft(routines.get(data.routine)?.steps)?.prompt;
  const tasks = handed === undefined ? [] : automations.list("task", { account });
  return [id, ...tasks.filter((task) => task.data.prompt === handed).map((task) => task.id)].some(hooks.worksOnTask);
}

/** For whoever cancels or pauses a task: what it has started and doesn't end with it. */
export function goesOn(rt: Runtime, row: AutomationRow) {
  if (row.kind !== "task") return undefined;
  const open = caseOf(rt, row);
  if (open && open.status !== "done" && open.status !== "reviewing") {
    const { id, symbol, account, status } = open;
    const note = `Team case ${id}, which this task opened, goes on and may send orders: cancel_team_case stops it, unless its position is open`;
    return { case: id, symbol, account, status, note };
  }
  if (!isAtWork(rt, row)) return undefined;
  return { note: "The AI in the terminal may still be at work on what this task gave it: only the user can stop that" };
}
