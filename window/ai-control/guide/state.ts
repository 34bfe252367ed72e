import type { EditableSettings, UiSource } from "../../../shared/settings.ts";
import { store } from "../../base/state/store.ts";

export type CursorMotion = EditableSettings["aiCursor"];

export interface GuideQuestion {
  text: string;
  /** The same with its figures as they are by now, such as the result of what would be closed. */
  textNow?(): string;
  kind: string;
  /** What it would trade, by `aiTrades`. */
  trades?: string;
  /** When it was asked, in epoch milliseconds. */
  at: number;
  /** When it lapses, in epoch milliseconds. */
  until: number;
}

/** What the user is told of an AI after its guide has ended, and offered to put back. */
export interface StoppedAi {
  ai: string;
  by?: UiSource;
  session?: string;
  /** The keys of the accounts on which it has changed something. */
  accounts?: readonly string[];
  /** Nobody has stopped it: its user went to another account, or locked the window, or another AI has its place in the bar. */
  goesOn?: true;
  /** There is nothing to put back. */
  untouched?: true;
  /** How putting its work back went. What it changes after that is offered anew. */
  result?: string;
  /** What of it could not be put back yet, and why. This is offered until its user takes it or has done with it. */
  unfinished?: string;
}

/** What the user is shown of an AI that is at work in the window. */
export interface AiGuideState {
  on: boolean;
  /** Whose bar it is (`whoAsks`), also after its end. */
  who: string;
  by?: UiSource;
  /** Tells two AIs of one source apart. */
  session?: string;
  /** Who is at work. */
  label: string;
  /** What it does. */
  line: string;
  /** The last thing that it wanted was not done, or it was stopped before anybody knew, and `line` says so. */
  undone: boolean;
  target?: Element;
  /** The note beside the target. */
  text: string;
  /** What a press on the target acted on when the AI pointed at it: the note is for nothing else. */
  meant?: string;
  step?: number;
  of?: number;
  cursor: CursorMotion;
  /** Counts the targets: the cursor sets out at each. */
  move: number;
  /** "act" from its first action or question until the guide ends. */
  mode: "guide" | "act";
  /** Counts the actions: the cursor presses at each. */
  click: number;
  ask?: GuideQuestion;
  undo: boolean;
  /** As for a stopped one. */
  accounts?: readonly string[];
  /** As for a stopped one. */
  unfinished?: string;
  /** Why the AI had to stop; the user may let it go on. */
  hold?: string;
  /** The user has read what became of its work: nothing is shown of it until it does something again. */
  isRead: boolean;
  /** Each has a bar of its own for a while, beside that of an AI that has come since. */
  stopped: readonly StoppedAi[];
}

export const guide = store<AiGuideState>({
  on: false,
  who: "",
  label: "",
  line: "",
  undone: false,
  text: "",
  cursor: "full",
  move: 0,
  mode: "guide",
  click: 0,
  undo: false,
  isRead: false,
  stopped: [],
});

export const guideNow = guide.get;
export const setGuide = guide.patch;

export const NO_NOTE = { text: "", meant: undefined, step: undefined, of: undefined };

export function dropTarget(): void {
  const { target, text, line } = guideNow();
  // The bar tells the note, too: without its target, "Press this" would be for whatever stands there next.
  if (target) setGuide({ ...NO_NOTE, target: undefined, ...(text && line === text && { line: "" }) });
}

export const isBarShown = ({ on, isRead }: AiGuideState): boolean => on && !isRead;

/** The AI isn't at work: the bar only tells what wasn't done, or which limit holds it. */
export const isNotice = ({ ask, hold, undone }: AiGuideState): boolean => !ask && (undone || hold !== undefined);
export const subscribeGuide = guide.subscribe;
