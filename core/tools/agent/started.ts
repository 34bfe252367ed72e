import { routineNameKey } from "../../../shared/routines.ts";
import type { TeamCase } from "../../../shared/team.ts";
import type { AutomationOf, AutomationRow } from "../../automation/records.ts";
import type { Runtime } from "../../runtime.ts";

/** What scheduled tasks have started: it goes on by itself, whatever becomes of its task. */

/** Noted as the case is opened: a task that is cancelled the next moment must know of it. */
export function noteCase({ automations }: Runtime, task: number, id: number): void {
  const row = automations.get(task);
  if (row?.kind === "task") automations.patch(task, { data: { ...row.data, case: id, run: undefined } });
}

/** Noted before an AI's first call for the task is carried out: a run that is cut from here on isn't made again by itself. */
export function noteBegun({ automations }: Runtime, task: number): void {
  const row = automations.get(task);
  if (row?.kind !== "task" || !row.data.run) return;
  // With its status, it is on disk at once.
  automations.patch(task, { status: row.status, data: { ...row.data, run: { ...row.data.run, begun: true } } });
}

/** The team case that the task opened last, as it stands now. */
export const caseOf = ({ team }: Runtime, { data }: AutomationOf<"task">): TeamCase | undefined =>
  data.case === undefined ? undefined : team.find(data.case);

/** The prompts that a routine has handed on to the AI in the terminal: on this account, or on all. */
export function handedOn({ automations }: Runtime, routine: string, account?: string | null): AutomationOf<"task">[] {
  const key = routineNameKey(routine);
  return automations
    .list("task", { account })
    .filter(({ data: { from_routine: from } }) => from !== undefined && routineNameKey(from) === key);
}

/** Who cancels or pauses a routine's schedule doesn't want its prompt either that still waits for an AI. */
export function cancelHanded(rt: Runtime, row: AutomationRow): void {
  if (row.kind !== "task" || row.data.routine === undefined) return;
  for (const { id } of handedOn(rt, row.data.routine, row.account)) rt.automations.cancel(id);
}

/** Whether what the routine has handed on to an AI still waits for it, or isn't known to be done. */
export const isAskedFor = (rt: Runtime, routine: string, account?: string | null): boolean =>
  handedOn(rt, routine, account).some(({ status, data }) => status === "pending" || data.run !== undefined);

/** Whether a run of the task has begun and isn't known to be over. */
export const isUnderWay = (rt: Runtime, { account, data }: AutomationOf<"task">): boolean =>
  data.run !== undefined || (data.routine !== undefined && isAskedFor(rt, data.routine, account));

/** Whether an AI in the terminal may still be at work for the task, or for what its routine handed on to one. */
function isAtWork(rt: Runtime, { id, account, data }: AutomationOf<"task">): boolean {
  const handed = data.routine === undefined ? [] : handedOn(rt, data.routine, account);
  return [id, ...handed.map((task) => task.id)].some(rt.hooks.worksOnTask);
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
