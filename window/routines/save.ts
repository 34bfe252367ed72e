import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { MAX_PROMPT, MAX_ROUTINE_NAME, MAX_RULES, type RoutineStep, routineNameKey } from "../../shared/routines.ts";
import { callTool } from "../base/data/call-tool.ts";
import { type Edits, isOvertaken, overtakenText } from "../base/state/edits.ts";
import { tooLong } from "../base/widgets/limited-text.tsx";
import { defaultSchedule, editableSchedule, scheduleRequest, validateSchedule } from "../schedule/editable.ts";
import { runsAgainText } from "../schedule/texts.ts";
import { type StepsGround, validateRoutineSteps } from "./check-steps.ts";
import { type RoutineView, routinesOf } from "./saved.ts";
import { askingLast } from "./steps.ts";

export const routineForm = z.object({
  name: z.string(),
  /** They may be half chosen yet: saving checks them. */
  steps: z.array(z.custom<RoutineStep>()).readonly(),
  rules: z.string(),
  pinned: z.boolean(),
  scheduled: z.boolean(),
  schedule: editableSchedule,
});
export type RoutineForm = z.infer<typeof routineForm>;

export const formOf = (routine: RoutineView | undefined): RoutineForm => ({
  name: routine?.name ?? "",
  steps: routine?.steps.map(({ n: _n, text: _text, ...step }) => step) ?? [],
  rules: routine?.rules ?? "",
  pinned: routine?.pinned ?? false,
  scheduled: Boolean(routine?.schedule),
  schedule: { ...defaultSchedule(), ...routine?.schedule?.schedule },
});

interface SaveOutcome {
  /** None when all is saved. */
  problem?: string;
  /** The routine as it is now, where somebody else has changed the same of it. */
  overtakenBy?: RoutineForm;
  /** Nothing was saved: it has played so often by its schedule, and its user must say yes to the next time. */
  ran?: number;
  /** Nothing was saved: it is scheduled on this account, and its user must say yes to that. */
  playsOn?: string;
  /** The name under which the routine is stored now; it may have been saved though its schedule wasn't. */
  storedAs: string | undefined;
}

const named = (routines: readonly RoutineView[], name: string | undefined) =>
  routines.find((routine) => name !== undefined && routineNameKey(routine.name) === routineNameKey(name));

async function problemOf({ name, steps, rules, scheduled, schedule }: RoutineForm, ground: StepsGround) {
  if (!name.trim()) return t("Beri nama rutinitas ini.");
  const prompts = steps.map((step) => (step.do === "ask_ai" ? tooLong(step.prompt, MAX_PROMPT) : undefined));
  const long = [tooLong(name, MAX_ROUTINE_NAME), ...prompts, tooLong(rules, MAX_RULES)].find(Boolean);
  if (long) return long;
  if (steps.length === 0) return t("Tambahkan paling sedikit satu langkah.");
  return (scheduled && validateSchedule(schedule)) || validateRoutineSteps(steps, ground);
}

/** Whether the stored schedule stays as it is. */
function keepsSchedule({ scheduled, schedule }: RoutineForm, old: RoutineView | undefined): boolean {
  const stored = old?.schedule?.schedule;
  if (!scheduled || !stored) return false;
  // Optional fields that the stored schedule lacks must not be taken from the form.
  const before = { ...schedule, every_min: undefined, end: undefined, missed: undefined, ...stored };
  return JSON.stringify(scheduleRequest(before)) === JSON.stringify(scheduleRequest(schedule));
}

/**
 * Checks and saves a routine that is stored as `storedAs`, or is new: what was changed is laid over it as it is now. It
 * never replaces another routine.
 * `ran`: how many plays by its schedule its user knows of. `account` is the one that its user looks at, or has said yes to: a
 * schedule on another is left as it is.
 */
export async function saveRoutine(
  { stored, edits, ran }: { stored: RoutineForm; edits: Edits<RoutineForm>; ran: number | undefined },
  storedAs: string | undefined,
  ground: StepsGround,
  account: string | undefined,
): Promise<SaveOutcome> {
  const list = await callTool("list_routines").catch(failed);
  if (!list.ok) return { problem: list.error, storedAs };
  const old = named(routinesOf(list.data), storedAs);
  const latest = old ? formOf(old) : stored;
  const form = { ...latest, ...edits.typed };
  const problem = await problemOf(form, ground);
  if (problem) return { problem, storedAs };
  if (old && isOvertaken(latest, edits)) return { problem: overtakenText(), overtakenBy: latest, storedAs };

  // The name as it will be stored, to find the routine again.
  const name = form.name.trim().replace(/\s+/g, " ");
  const namesake = named(routinesOf(list.data), name);
  if (namesake && namesake !== old) return { problem: t("Nama itu sudah dipakai. Pilih nama lain."), storedAs };

  const playsOn = old?.schedule?.account ?? undefined;
  if (playsOn && playsOn !== account) return { playsOn, storedAs };

  const keeps = keepsSchedule(form, old);
  const runs = old?.schedule?.runs;
  const again = form.scheduled && !keeps && runs !== ran && runsAgainText(form.schedule, old?.schedule?.next);
  if (again) return { problem: again, ran: runs, storedAs };

  const asked = form.scheduled ? scheduleRequest(form.schedule) : null;
  const saved = await callTool("save_routine", {
    account,
    name,
    renames: old?.name,
    steps: askingLast(form.steps),
    rules: form.rules.trim() || null,
    pinned: form.pinned,
    // Not sent when unchanged: a run that is due or was asked for at once would be dropped.
    schedule: keeps ? undefined : asked,
  }).catch(failed);
  if (saved.ok) return { storedAs: name };
  const isStored = (await callTool("list_routines", { name }).catch(failed)).ok;
  return { problem: saved.error, storedAs: isStored ? name : storedAs };
}
