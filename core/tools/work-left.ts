import { type Held, heldBy, wantsNoOrder } from "../../shared/no-order.ts";
import { promptIn, type RoutineStep } from "../../shared/routines.ts";
import type { ScheduledTask, TeamRequest } from "../automation/records.ts";
import type { Schedule } from "../automation/schedule-record.ts";
import { byAi } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";
import type { LeftWork } from "./tool.ts";

/** What tools say of the work that they leave to others, see `LeftWork`. */

/** The prompt of a routine for the AI in the terminal, if it has one. */
export function routineLeft(
  { steps = [], rules }: { steps?: readonly RoutineStep[]; rules?: string | null } = {},
  schedule?: Schedule,
): LeftWork | undefined {
  const prompt = promptIn(steps);
  return prompt === undefined
    ? undefined
    : { for: "terminal", prompt, schedule, held: heldBy(withRules(prompt, rules)) };
}

const withRules = (prompt: string, rules?: string | null) => [rules, prompt].filter(Boolean).join("\n");

/** A case whose order the program sends; nothing for one whose order is left to the user. */
export function caseLeft(rt: Runtime, team: TeamRequest, schedule?: Schedule): LeftWork | undefined {
  const { symbol, request, mode, simulated } = team;
  // A case that opens later follows the setting of then, and nobody is asked any more. Its user's own choice stands above it.
  const follows = schedule || (mode === "auto" && !byAi()) ? "auto" : rt.hooks.teamSettings().mode;
  if (simulated || mode === "advisor" || follows === "advisor" || wantsNoOrder(request)) return undefined;
  return { for: "team", prompt: `${symbol}: ${request}`, schedule };
}

/** What a task asks of the AI in the terminal: a routine's request after its name, and nothing for one that has none. */
export function askedByTask(
  { routines }: Runtime,
  { prompt, routine }: Pick<ScheduledTask, "prompt" | "routine">,
): string | undefined {
  if (routine === undefined) return prompt;
  const asked = promptIn(routines.get(routine)?.steps);
  return asked && `${routine}: ${asked}`;
}

/** For which words a task's AI opens nothing without its user, if it has one. */
export function taskHeld(
  rt: Runtime,
  task: Pick<ScheduledTask, "prompt" | "words" | "team" | "routine" | "from_routine">,
): Held | undefined {
  const { prompt, words, team, routine, from_routine = "" } = task;
  if (team) return undefined;
  if (routine !== undefined) return routineLeft(rt.routines.get(routine))?.held;
  return heldBy(withRules(prompt, rt.routines.get(from_routine)?.rules), words);
}

export function taskLeft(rt: Runtime, task: ScheduledTask, schedule?: Schedule): LeftWork | undefined {
  const { prompt, team, routine } = task;
  if (team) return caseLeft(rt, team, schedule);
  if (routine !== undefined) return routineLeft(rt.routines.get(routine), schedule);
  return { for: "terminal", prompt, schedule, held: taskHeld(rt, task) };
}
