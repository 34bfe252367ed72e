import { aimOf, concerns } from "../../../shared/aims.ts";
import { conditionedOrder, conditionText } from "../../../shared/condition-text.ts";
import { oneLine } from "../../../shared/one-line.ts";
import { because } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { routineNameKey } from "../../../shared/routines.ts";
import { spelled } from "../../../shared/spelled.ts";
import type { ConditionalRow } from "../../automation/outcome.ts";
import type { AutomationOf, AutomationRow, ScheduledTask } from "../../automation/records.ts";
import type { Runtime } from "../../runtime.ts";
import type { EndedWork, LeftWork } from "../tool.ts";
import { isOnlyAtWork } from "./started.ts";

/** The user's question has room for so many. */
const MOST_NAMED = 3;

type Asked = ConditionalRow | AutomationOf<"task">;

/** What else is set to happen by itself is the program's own. */
export const isAsked = (row: AutomationRow | undefined): row is Asked =>
  row?.kind === "conditional" || row?.kind === "task";

/** The prompt of a task, or a conditional order in words. */
export const workText = (row: Asked): string =>
  row.kind === "task"
    ? row.data.prompt
    : conditionText(conditionedOrder(row.data.order, row.data.symbol), row.data.condition);

/** The account of a task; a conditional order is looked for on the one that is meant. */
export function taskAccount({ automations }: Runtime, id: number): string | undefined {
  const row = automations.get(id);
  return row?.kind === "task" ? (row.account ?? undefined) : undefined;
}

/** A pause that carries no AI's name is its user's, by a press or by their words. */
export const isPausedByUser = (row: AutomationRow | undefined): row is AutomationOf<"task"> =>
  row?.kind === "task" && row.status === "paused" && !row.data.paused_by;

/**
 * For a call that cancels or changes it. What an AI has changed of its user's is still theirs, and so is what they have given
 * another time.
 */
export function waitingWork(rt: Runtime, id: number): EndedWork | undefined {
  const row = rt.automations.get(id);
  if (!isAsked(row) || !(["pending", "paused"].includes(row.status) || isOnlyAtWork(rt, row))) return undefined;
  const { account, created_by, client, made_by } = row;
  const maker = client ? `${created_by}:${client}` : created_by;
  const isUsers = made_by === "user" || (row.kind === "task" && row.data.timed_by === "user");
  const decided = row.kind === "task" && row.data.put_back ? ("put_back" as const) : undefined;
  return { by: isUsers ? "user" : maker, prompt: workText(row), account: account ?? undefined, decided };
}

/** The newest tasks that wait for the same account and may be about the same as this one, which its user is asked for: all run. */
export function tasksBeside(
  { automations }: Runtime,
  account: string,
  { prompt: asked, schedule, routine }: LeftWork,
): Reason[] {
  if (!schedule) return [];
  const follows = ({ routine: played, from_routine: of = played }: ScheduledTask) =>
    of !== undefined && routine !== undefined && routineNameKey(of) === routineNameKey(routine);
  const aim = aimOf(spelled(asked));
  return automations
    .list("task", { status: "pending", account: account || null })
    .filter(({ data }) => !follows(data))
    .filter(({ data }) => concerns(spelled(data.prompt), aim))
    .slice(0, MOST_NAMED)
    .map(({ id, due_at, data }) =>
      because("task_runs_too", { number: id, next_run: due_at, prompt: oneLine(data.prompt, 100) }),
    );
}
