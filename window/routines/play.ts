import { t } from "../../shared/i18n/t.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
import { failed as refused } from "../../shared/result.ts";
import type { RoutineProgress, RoutineStep } from "../../shared/routines.ts";
import { userFillsForm, userHasLeft, userIsIdle } from "../ai-control/guide/user-idle.ts";
import { actorNow } from "../base/data/actor.ts";
import { callTool } from "../base/data/call-tool.ts";
import type { ToolArgs, ToolOutcome } from "../base/data/tools.ts";
import { problemLine } from "../base/errors.ts";
import { currentAccountKey } from "../base/state/account-key.ts";
import { type Readable, store } from "../base/state/store.ts";
import { notTaken } from "../base/state/untaken-presses.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { screenHeld } from "../base/widgets/layers.ts";
import { ensureMarketScreen, marketScreen } from "../market/handles/reach.ts";
import type { MarketSnapshot } from "../market/handles/snapshot.ts";
import { userWorksCharts } from "../market/handles/user-touches.ts";
import type { RoutineView } from "./saved.ts";
import { routineStepText } from "./steps.ts";

/** The routine that is being played, whoever started it. The main process plays; the window follows, and may ask to stop. */
export interface RoutinePlayState {
  on: boolean;
  name: string;
  /** The step being played, from 1; 0 before the first report. */
  at: number;
  of: number;
  text: string;
  done: boolean;
  /** Why it ended early. */
  failed: string | null;
  /** The user asked to stop; the step under way finishes. */
  stop: boolean;
  /** This window started it. */
  mine: boolean;
  canUndo: boolean;
}

const IDLE: RoutinePlayState = {
  on: false,
  name: "",
  at: 0,
  of: 0,
  text: "",
  done: false,
  failed: null,
  stop: false,
  mine: false,
  canUndo: false,
};
const DONE_STAYS_MS = 12_000;

const state = store(IDLE);
export const playState: Readable<RoutinePlayState> = state;

export const isPlaying = ({ on, done, failed }: RoutinePlayState): boolean => on && !done && failed === null;

let before: { snap: MarketSnapshot; hash: string } | undefined;
let closing: ReturnType<typeof setTimeout> | undefined;
/** Counted up so that a play which was closed or overtaken doesn't write over a newer one when it returns. */
let plays = 0;

/** How long a user who types a figure may pause between two digits. */
const TYPING_MS = 20_000;

/**
 * Another screen would close the user's dialog or form, and lose what they have written in it. Once they have left, only that
 * counts: what merely stands open, such as the slip of an order that was sent, would hold up every routine of a night.
 */
const userIsBusy = (): boolean =>
  (screenHeld() && !userHasLeft()) ||
  userFillsForm() ||
  !userIsIdle() ||
  userWorksCharts() ||
  (!userIsIdle(TYPING_MS) && document.activeElement?.matches("input, textarea") === true);

/** What is still to come once it is played: its request for the AI waits as a task until that one can take it. */
export const leftText = (last: RoutineStep | undefined): string =>
  last?.do === "ask_ai" ? t("AI di Terminal mendapat permintaannya begitu siap.") : "";

/** Takes a report of the main process, and answers whether the play must stop, or wait before its next step. */
export function routineProgress(report: Omit<RoutineProgress, "op">): { stop: boolean; busy: boolean } {
  const { name, at, of, step, done = false, failed = null } = report;
  clearTimeout(closing);
  const shown = state.get();
  const { stop, mine, canUndo } = isPlaying(shown) && shown.name === name ? shown : IDLE;
  // A play that the user started in this window only waits until they have dropped what they drag.
  const busy = !done && failed === null && (mine ? !userIsIdle(0) : userIsBusy());
  const current = busy ? t("Menunggu Anda selesai") : step ? routineStepText(step) : "";
  const text = done ? leftText(step) : current;
  state.set({ on: true, name, at, of, text, done, failed, stop, mine, canUndo });
  if (done) closing = setTimeout(closePlay, DONE_STAYS_MS);
  return { stop, busy };
}

type Played = Pick<RoutineView, "name" | "steps" | "schedule" | "ai_prompt">;

/** What its user has to know first. */
interface Doubts {
  /** It is scheduled on another account than this one. */
  elsewhere: boolean;
  /** What an AI has written for the AI in the terminal, and its user has yet to read. */
  unread?: string;
  /** Why it would ask the AI in the terminal twice. */
  twice?: string;
}

export interface PlayQuestion extends Doubts {
  routine: Played;
  /** On which it would play now. */
  account: string | undefined;
  answer(yes: boolean): void;
}

/** What the user is being asked before a routine plays. */
export const playQuestion = store<PlayQuestion | undefined>(undefined);

/** Who has scheduled it on one account may not expect that a press plays it on another. */
const isFromElsewhere = ({ schedule }: Played, account: string | undefined): boolean =>
  Boolean(account && schedule?.account) && schedule?.account !== account;

/** An AI's own press sends the words as an AI's anyway. */
const unreadIn = ({ ai_prompt: prompt }: Played): string | undefined =>
  actorNow() || !prompt || prompt.read ? undefined : prompt.text;

function userAgrees(routine: Played, account: string | undefined, doubts: Doubts): Promise<boolean> {
  notTaken("the user is asked first whether it may play on this account, too. Only they can answer that.");
  return new Promise((resolve) => {
    const answer = (yes: boolean) => {
      playQuestion.set(undefined);
      resolve(yes);
    };
    playQuestion.set({ routine, account, ...doubts, answer });
  });
}

/**
 * Plays it as the user's own act; from the market screen it can be undone afterwards. Answers nothing if they would rather
 * not play it, on this account or with what an AI has written in it.
 */
export async function playRoutine(routine: Played, begins = () => {}) {
  const account = currentAccountKey();
  const doubts = { elsewhere: isFromElsewhere(routine, account), unread: unreadIn(routine) };
  const asks = doubts.elsewhere || doubts.unread !== undefined;
  if (asks && !(await userAgrees(routine, account, doubts))) return undefined;
  begins();
  return playNow(routine, { account, read: doubts.unread });
}

async function playNow(
  routine: Played,
  how: Pick<ToolArgs<"run_routine">, "account" | "read" | "twice">,
): Promise<ToolOutcome<"run_routine"> | undefined> {
  const { name } = routine;
  clearTimeout(closing);
  const snap = marketScreen()?.snapshot();
  before = snap && { snap, hash: location.hash };
  const play = ++plays;
  state.set({ ...IDLE, on: true, name, mine: true, canUndo: snap !== undefined });

  const answer = await callTool("run_routine", { name, ...how }).catch(refused);
  if (!answer.ok && isFor(answer.why, "routine_asked")) {
    if (play === plays) closePlay();
    const isMeant = await userAgrees(routine, how.account, { elsewhere: false, twice: answer.error });
    return isMeant ? playNow(routine, { ...how, twice: true }) : undefined;
  }
  const shown = state.get();
  // The last report may have been lost, since the main process doesn't wait long for the window.
  if (play === plays && shown.name === name && isPlaying(shown)) {
    if (!answer.ok) state.patch({ failed: answer.error, canUndo: false });
    else if (!answer.data.completed)
      state.patch({ failed: problemLine(answer.data), at: answer.data.stopped_at ?? shown.at });
    else {
      const of = answer.data.steps.length;
      routineProgress({ name, at: of, of, step: routine.steps.at(-1), done: true });
    }
  }
  return answer;
}

export function stopPlay(): void {
  if (isPlaying(state.get())) state.patch({ stop: true });
}

export function closePlay(): void {
  clearTimeout(closing);
  plays += 1;
  before = undefined;
  state.set(IDLE);
}

/** Puts chart and screen back as they were before the window's own play. */
export async function undoPlay(): Promise<void> {
  if (!before) return;
  const { snap, hash } = before;
  closePlay();
  // If the market screen can't be opened, the chart stays as the routine left it, but the user still gets back.
  const market = await ensureMarketScreen().catch(() => undefined);
  market?.screen.restore(snap);
  if (location.hash !== hash) location.hash = hash;
}

export const endsWithAi = ({ steps }: Pick<RoutineView, "steps">): boolean =>
  steps.some((step) => step.do === "ask_ai");

/** A routine that ends by asking the AI types into the terminal, whoever plays it. */
export const playMark = (routine: RoutineView) => (endsWithAi(routine) ? aiConfirm("terminalInput") : undefined);
