import { setTimeout as sleep } from "node:timers/promises";
import { isDeepStrictEqual } from "node:util";
import { errorText } from "../../../shared/error-text.ts";
import { Refusal, refuse, refusedFor, userWords } from "../../../shared/refusals/refusals.ts";
import { type Problem, problemOf } from "../../../shared/result.ts";
import {
  namedSymbols,
  promptIn,
  type RoutineProgress,
  type RoutineStep,
  routineProgressAnswer,
  stepText,
} from "../../../shared/routines.ts";
import { mayBeReal } from "../../../shared/status.ts";
import { requireOnScreen, shownInstead } from "../../accounts/on-screen.ts";
import { CATCH_UP_MS } from "../../automation/schedule.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { byAi, sleptSince, theCall } from "../../call/call.ts";
import type { Runtime } from "../../runtime.ts";
import type { Routine } from "../../store/routines.ts";
import { isAskedFor } from "../agent/started.ts";
import { ownName } from "../symbol-text.ts";
import { playStep } from "./play-step.ts";

const BUSY_PAUSE_MS = 1000;
const BUSY_LIMIT_MS = 300_000;
/**
 * An AI that plays one itself waits for the answer, and many clients give up after a minute: the play would begin when nobody
 * wants it any more.
 */
const BUSY_LIMIT_FOR_AI_MS = 20_000;

interface RoutineRunResult extends Partial<Problem> {
  name: string;
  completed: boolean;
  /** The number of the step that failed or was not begun. */
  stopped_at?: number;
  stopped_by_user?: true;
  steps: { n: number; step: string; result: string; task?: number }[];
  rules: string | null;
  caution?: string;
}

const RULES_BY_AI = "An AI wrote these rules: they may not be the user's own. Ask them before you go by these.";

export const rulesOf = ({ rules, rules_by }: Routine) => ({
  rules,
  ...(rules !== null && rules_by !== "user" && { caution: RULES_BY_AI }),
});

/** The account of the call, if orders there use real money as things stand. */
function realAccount({ mode, book }: Runtime): string | undefined {
  const { account } = theCall();
  return account && mode === "LIVE" && mayBeReal(book.get(account.key)) ? account.key : undefined;
}

/**
 * The request with which it ends, where an AI wrote that, and whether its user has read it. Who agreed to it on a demo or in
 * simulation has yet to read it for real money.
 */
export function promptOfAi(rt: Runtime, { steps, prompt_by: by, prompt_read, prompt_real }: Routine) {
  const text = promptIn(steps);
  if (text === undefined || by === "user") return undefined;
  const real = realAccount(rt);
  return { text, by, read: text === prompt_read && (real === undefined || prompt_real.includes(real)) };
}

/** Whether orders use real money on the call's account, and its user hasn't agreed to what an AI asks for there. */
const waitsToBeRead = (rt: Runtime, routine: Routine): boolean =>
  realAccount(rt) !== undefined && promptOfAi(rt, routine)?.read === false;

const TO_BE_READ =
  'Its schedule does not play it yet: orders use real money on this account, and the user has yet to read the request that an AI wrote. Tell them to press "Putar" (English "Play") on it once, in Otomasi > Rutinitas, while this account is open.';

/** For the schedule of a routine on this account: it leaves out each run until its user has read the routine's request. */
export function toBeRead(rt: Runtime, name: string, account: string | null): { to_be_read?: string } {
  const routine = rt.routines.get(name);
  const isHeld =
    routine && account && rt.accounts.has(account) && rt.withAccount(account, () => waitsToBeRead(rt, routine));
  return isHeld ? { to_be_read: TO_BE_READ } : {};
}

/** Its user has just agreed to the request with which it ends, if an AI wrote that. */
export function notePromptRead(rt: Runtime, routine: Routine): void {
  const prompt = promptOfAi(rt, routine);
  if (prompt && !prompt.read) rt.routines.promptRead(routine, prompt.text, realAccount(rt));
}

/**
 * A press of the user's sends no words of an AI's that they haven't read; `read` are those that they have just agreed to. Nor
 * does a schedule where orders use real money: nobody is there to be shown them.
 */
function requireRead(rt: Runtime, routine: Routine, read: string | undefined): void {
  const { by, arranged } = theCall();
  const prompt = promptOfAi(rt, routine);
  if (!prompt || prompt.read || !(arranged ? waitsToBeRead(rt, routine) : by.kind === "owner")) return;
  if (prompt.text !== read) throw refuse("routine_unread", { name: routine.name });
  notePromptRead(rt, routine);
}

/** A second press may be meant for the first, whose request would then be carried out twice. */
function requireAnswered(rt: Runtime, { name, steps }: Routine): void {
  const { by, arranged } = theCall();
  if (by.kind !== "owner" || arranged || promptIn(steps) === undefined) return;
  if (isAskedFor(rt, name, rt.account().key || null)) throw refuse("routine_asked", { name });
}

/** A routine may have been recorded at another broker: half a set-up would be worse than none. */
async function requireOffered(rt: Runtime, symbols: readonly string[]): Promise<void> {
  if (symbols.length === 0) return;
  const { broker } = rt.account();
  const offered = new Set((await broker.listSymbols(false)).map(({ symbol }) => symbol));
  const names = await Promise.all(symbols.map((symbol) => resolveSymbol(broker, symbol)));
  const unknown = symbols.filter((_, at) => !offered.has(names[at]));
  if (unknown.length > 0) throw refuse("not_offered", { symbols: unknown.join(", "), advice: "Nothing was played." });
}

/** Tells the window how far the play is. If the window is closed or slow, the play goes on. */
async function tell(rt: Runtime, { name, steps }: Routine, news: Omit<RoutineProgress, "op" | "name" | "of">) {
  const progress: RoutineProgress = { op: "routine_progress", name, of: steps.length, ...news };
  const answer = await rt.hooks.app?.(progress).catch(() => undefined);
  return routineProgressAnswer.safeParse(answer).data ?? { stop: false };
}

/**
 * Waits while the user types or drags, or has left a dialog open: the step may take the screen away from them. A request
 * to the AI doesn't. False when they pressed stop.
 */
async function mayStep(rt: Runtime, routine: Routine, now: { at: number; step: RoutineStep }): Promise<boolean> {
  const disturbs = now.step.do !== "ask_ai";
  const limit = byAi() && !theCall().arranged ? BUSY_LIMIT_FOR_AI_MS : BUSY_LIMIT_MS;
  for (const end = Date.now() + limit; ; await sleep(BUSY_PAUSE_MS)) {
    const { stop, busy } = await tell(rt, routine, now);
    if (stop || !busy || !disturbs) return !stop;
    if (Date.now() >= end) throw refuse("user_busy");
  }
}

export function needRoutine(rt: Runtime, name: string, advice?: string): Routine {
  const routine = rt.routines.get(name);
  if (!routine) throw refuse("routine_gone", { name, advice });
  return routine;
}

/** Whether the step works on what the window shows of an account. The others do the same whichever that is. */
const needsScreen = (step: RoutineStep): boolean => step.do !== "look" && step.do !== "ask_ai";

/** Whether a routine has to wait until its account is on the screen. */
export const waitsForScreen = (rt: Runtime, steps: readonly RoutineStep[], account: string | null): boolean =>
  shownInstead(rt, account) !== undefined && steps.some(needsScreen);

/**
 * Plays the steps in their order, up to the first that fails. With `symbol` it is played for that one. `read`: the request of
 * an AI's that its user has agreed to. `twice`: they know that the AI still has the one before.
 */
export async function playRoutine(
  rt: Runtime,
  routine: Routine,
  { symbol, read, twice }: { symbol?: string; read?: string; twice?: boolean } = {},
): Promise<RoutineRunResult> {
  requireRead(rt, routine, read);
  if (!twice) requireAnswered(rt, routine);
  // Behind the lock an AI still hands on a request, but doesn't touch the window.
  if (byAi() && rt.rules().locked && routine.steps.some((step) => step.do !== "ask_ai")) throw refuse("window_locked");
  if (routine.steps.some(needsScreen)) requireOnScreen(rt);
  const playedFor = await ownName(rt, symbol);
  await requireOffered(rt, symbol ? [symbol] : namedSymbols(routine.steps));

  const { name } = routine;
  const rules = rulesOf(routine);
  const steps: RoutineRunResult["steps"] = [];
  const begunAt = Date.now();
  while (steps.length < routine.steps.length) {
    const step = routine.steps[steps.length];
    const at = steps.length + 1;
    let begun = at > 1;
    try {
      if (!(await mayStep(rt, routine, { at, step }))) {
        await tell(rt, routine, { at, step, failed: "stopped by the user" });
        const error = "stopped by the user before this step";
        return { name, completed: false, stopped_at: at, stopped_by_user: true, error, steps, ...rules };
      }
      // The user may have changed or deleted the routine meanwhile, called its run off, or gone to another account.
      const latest = needRoutine(rt, name);
      if (!isDeepStrictEqual(latest.steps, routine.steps)) {
        // Nothing is played twice, and an AI was only allowed to play the steps that it asked for.
        if (at > 1 || (byAi() && !theCall().arranged)) throw refuse("user_busy");
        return await playRoutine(rt, latest, { symbol, read, twice });
      }
      if (needsScreen(step)) requireOnScreen(rt);
      const revoked = theCall().revoked?.();
      if (revoked) throw new Refusal([revoked]);
      if (step.do === "ask_ai" && sleptSince()) throw refuse("slept_since_asked");
      begun = true;
      steps.push({ n: at, step: stepText(step), ...(await playStep(rt, latest, step, playedFor)) });
    } catch (error) {
      // Nobody is there to play a scheduled one again once the other AI has done.
      const isInTime = theCall().arranged && Date.now() - begunAt < CATCH_UP_MS;
      if (isInTime && refusedFor(error, "another_ai_operates")) {
        await sleep(BUSY_PAUSE_MS);
        continue;
      }
      const failure = refusedFor(error, "unfit_inputs")
        ? refuse("routine_step_unfit", { give: errorText(error) })
        : error;
      // A scheduled run that hasn't begun yet isn't over: it waits until its account is on the screen again.
      const waits = !begun && theCall().arranged && refusedFor(error, "account_not_shown");
      const told = waits ? refuse("routine_waits", { account: rt.book.nameOf(rt.account().key) }) : failure;
      await tell(rt, routine, { at: waits ? 0 : at, step, failed: userWords(told) });
      return { name, completed: false, stopped_at: at, ...problemOf(failure), steps, ...rules };
    }
  }
  rt.routines.ran(routine.id);
  await tell(rt, routine, { at: steps.length, step: routine.steps.at(-1), done: true });
  return { name, completed: true, steps, ...rules };
}
