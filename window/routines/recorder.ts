import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { MAX_ROUTINE_STEPS, type RoutineStep } from "../../shared/routines.ts";
import { actionKindOf } from "../ai-control/map/zones.ts";
import { callTool } from "../base/data/call-tool.ts";
import { isMac } from "../base/platform.ts";
import { askedTab } from "../base/routes.ts";
import { currentAccountKey } from "../base/state/account-key.ts";
import { type Readable, store } from "../base/state/store.ts";
import { isFull, routinesOf } from "./saved.ts";
import { diffViewIntoSteps, type StudyMemory } from "./view-diff.ts";

/** Turns what the user does into steps, by comparing what the screens store from one look to the next. */

export interface RecorderState {
  on: boolean;
  steps: readonly RoutineStep[];
  /** What the latest click was on, if no routine may hold it. */
  skipped?: "order" | "risk";
  full: boolean;
}

const STOPPED: RecorderState = { on: false, steps: [], full: false };
const LOOK_MS = 350;

const state = store(STOPPED);
export const recorderState: Readable<RecorderState> = state;

/** What waits for the routines' tab, which takes it once. */
export const recordingDraft = store<{ steps?: readonly RoutineStep[]; note?: string } | undefined>(undefined);

export const recordShortcutText = (): string => `${isMac() ? "Cmd" : "Ctrl"}+Shift+M`;

let starting = false;
/** Takes a last look and ends the recording that runs. */
let endLooks: (() => void) | undefined;

function noteClick({ isTrusted, target }: MouseEvent): void {
  if (!isTrusted || !(target instanceof Element)) return;
  const kind = actionKindOf(target);
  if (kind === "risk") state.patch({ skipped: "risk" });
  else if (kind === "order" || kind === "position") state.patch({ skipped: "order" });
}

async function startRecording(): Promise<void> {
  // Loaded only now, as it brings every study: the window opens without it.
  const { captureViewState } = await import("./view-state.ts");
  const memory: StudyMemory = new Map();
  let account = currentAccountKey();
  let last = captureViewState(account);
  const look = () => {
    if (account !== currentAccountKey()) {
      // The user has changed accounts: what the other one's charts show is no step.
      account = currentAccountKey();
      last = captureViewState(account);
      return;
    }
    const [before, next] = [state.get().steps, captureViewState(account)];
    const steps = diffViewIntoSteps(last, next, before, memory).slice(0, MAX_ROUTINE_STEPS);
    last = next;
    if (steps.length === before.length && steps.every((step, at) => step === before[at])) return;
    state.patch({ steps, full: steps.length === MAX_ROUTINE_STEPS });
  };
  const timer = setInterval(look, LOOK_MS);
  document.addEventListener("click", noteClick, true);
  endLooks = () => {
    clearInterval(timer);
    document.removeEventListener("click", noteClick, true);
    look();
  };
  recordingDraft.set(undefined);
  state.set({ ...STOPPED, on: true });
}

/** Answers what was recorded. */
function stopRecording(): readonly RoutineStep[] {
  endLooks?.();
  endLooks = undefined;
  const { steps } = state.get();
  state.set(STOPPED);
  return steps;
}

export function openRoutinesTab(): void {
  askedTab.set("rt");
  location.hash = "/otomasi";
}

/** If there is no room for another routine, it only opens the routines' tab, which says so. */
export async function beginRecording(): Promise<void> {
  if (starting || state.get().on) return;
  starting = true;
  try {
    const list = await callTool("list_routines").catch(failed);
    if (list.ok && isFull(routinesOf(list.data))) openRoutinesTab();
    else await startRecording();
  } finally {
    starting = false;
  }
}

export const cancelRecording = (): void => void stopRecording();

export function finishAndOpenRoutines(): void {
  const steps = stopRecording();
  const note = t("Tidak ada perubahan yang terekam. Ubah chart, indikator, atau layar saat merekam.");
  recordingDraft.set(steps.length > 0 ? { steps } : { note });
  openRoutinesTab();
}
