import { isDeepStrictEqual } from "node:util";
import { routineNameKey } from "../../../shared/routines.ts";
import type { TeamCase } from "../../../shared/team.ts";
import { type AutomationOf, type AutomationRow, CUT_SHORT } from "../../automation/records.ts";
import { callerNamed, theCall } from "../../call/call.ts";
import { LEAVING } from "../../risk/declined.ts";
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

/** Nobody may be there when an AI works for its task, so the task's row tells what was refused to it, or still isn't sent. */
export function noteRefused({ automations }: Runtime, task: number, refused: readonly string[]): void {
  const row = automations.get(task);
  if (row?.kind !== "task" || isDeepStrictEqual(refused, row.data.refused ?? [])) return;
  automations.patch(task, { data: { ...row.data, refused: refused.length > 0 ? refused : undefined } });
}

/** The task as its last run went. For a routine's that hangs on the request that it has handed on to an AI then. */
export function asItWent(rt: Runtime, row: AutomationOf<"task">): AutomationOf<"task"> {
  const { routine, last_run, left_out_at = "" } = row.data;
  if (routine === undefined || !last_run) return row;
  const asked = handedOn(rt, routine, row.account).findLast(({ created_at }) => created_at >= last_run)?.data;
  if (!asked) return row;
  const { refused, last_result, cut_sent } = asked;
  const isCut = last_result === CUT_SHORT && left_out_at <= last_run;
  return { ...row, data: { ...row.data, refused, ...(isCut && { last_result, cut_sent }) } };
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

/**
 * Who cancels or pauses a task doesn't want the trades either that its AI in the terminal still comes to, nor the prompt of its
 * routine that still waits for an AI. Where that is their user, the AI that had set it isn't to set it anew at once. `asks`: see
 * `stopTask`.
 */
export function stopStarted(rt: Runtime, row: AutomationRow, asks = false): void {
  if (row.kind !== "task") return;
  const { id, account, data } = row;
  const maker = callerNamed(row.created_by, row.client);
  const ended = { id, account: account ?? "", prompt: data.prompt };
  rt.detached.guard.declined.noteEnded(ended, theCall().by, [maker], LEAVING);
  for (const id of tasksAtWork(rt, row)) stopTrades(rt, id, asks);
  if (row.data.routine === undefined) return;
  for (const { id } of handedOn(rt, row.data.routine, row.account)) rt.automations.cancel(id);
}

/** An AI that ends the task that it works for goes on with it: that may be what it was asked for. */
export function stopTrades({ hooks }: Runtime, task: number, asks = false): void {
  const { thread, press } = theCall();
  if ((press?.thread ?? thread)?.task?.()?.id !== task) hooks.stopTask(task, asks);
}

/** Whether what the routine has handed on to an AI still waits for it, or isn't known to be done. */
export const isAskedFor = (rt: Runtime, routine: string, account?: string | null): boolean =>
  handedOn(rt, routine, account).some(({ status, data }) => status === "pending" || data.run !== undefined);

/** Whether a run of the task has begun and isn't known to be over. */
export const isUnderWay = (rt: Runtime, { account, data }: AutomationOf<"task">): boolean =>
  data.run !== undefined || (data.routine !== undefined && isAskedFor(rt, data.routine, account));

/** Those for which an AI in the terminal may still be at work: this task, and what its routine handed on to one. */
function tasksAtWork(rt: Runtime, { id, account, data }: AutomationOf<"task">): number[] {
  const handed = data.routine === undefined ? [] : handedOn(rt, data.routine, account);
  return [id, ...handed.map((task) => task.id)].filter((task) => rt.hooks.worksOnTask(task));
}

/**
 * A task that runs once is over as soon as its AI has begun. Who cancels or pauses it while that one is at work may not have
 * seen that yet, and means this work.
 */
export const isOnlyAtWork = (rt: Runtime, row: AutomationRow): row is AutomationOf<"task"> =>
  row.kind === "task" && row.status === "done" && tasksAtWork(rt, row).length > 0;

/** For whoever cancels or pauses a task: what it has started and doesn't end with it. */
export function goesOn(rt: Runtime, row: AutomationRow) {
  if (row.kind !== "task") return undefined;
  const open = caseOf(rt, row);
  if (open && open.status !== "done" && open.status !== "reviewing") {
    const { id, symbol, account, status } = open;
    const note = `Team case ${id}, which this task opened, goes on and may send orders: cancel_team_case stops it, unless its position is open`;
    return { case: id, symbol, account, status, note };
  }
  const tasks = tasksAtWork(rt, row);
  if (tasks.length === 0) return undefined;
  const note =
    "The AI in the terminal may still be at work on what this task gave it: only the user can stop that. What it has sent stays, and conditional orders and tasks that it has set still wait and can send orders; whatever else it would send, close or change for it is refused, unless the user lets it go on or asks for it there again";
  return { tasks, note };
}
