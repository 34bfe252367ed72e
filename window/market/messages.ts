import { lastingDeed } from "../base/state/lasting-deed.ts";
import type { WayOn } from "../slip/ways-on.ts";
import { screenStore } from "./screen-store.ts";
import { chosenSymbol } from "./state.ts";

const NOTE_MS = 7000;
/** So long a question stands that the next press answers, too. */
export const QUICK_MS = 9000;

/** What became of something that was done to the chart. */
export interface Note {
  text: string;
  /** One undo takes back what it tells of. */
  undoable: boolean;
}

/** What became of an order or a picture; it goes before a note. */
interface QuickMessage {
  text: string;
  bad: boolean;
  /** A way out, as a button beside the text. */
  action?: WayOn;
  /** Whose order it was. */
  account?: string;
  /** It tells what the next such press will do. */
  asksAgain?: "click" | "undo";
  /** It tells of a press that was not taken. */
  untaken?: boolean;
  /** It tells of the lot in the field, until that is changed. */
  ofLot?: boolean;
}

function fading<T>(ms: number) {
  const shown = screenStore<T | null>(null);
  let timer: ReturnType<typeof setTimeout> | undefined;
  shown.subscribe(() => {
    clearTimeout(timer);
    if (shown.get()) timer = setTimeout(shown.set, ms, null);
  });
  return shown;
}

export const note = fading<Note>(NOTE_MS);
export const quickMessage = fading<QuickMessage>(QUICK_MS);

// A new note ends a message of success: that has been read by then, and would outlast the note behind it.
note.subscribe(() => {
  if (note.get() && !quickMessage.get()?.bad) quickMessage.set(null);
});

// On another symbol the next press does something else.
chosenSymbol.subscribe(() => quickMessage.get()?.asksAgain && quickMessage.set(null));
// So does the next undo after an order or a change of an alert; a click on Sell or Buy does not.
lastingDeed.subscribe(endUndoQuestion);

export function endUndoQuestion(): void {
  if (quickMessage.get()?.asksAgain === "undo") quickMessage.set(null);
}

/** Null clears it. */
export const setNote = (text: string | null): void => note.set(text ? { text, undoable: false } : null);
export const setUndoableNote = (text: string): void => note.set({ text, undoable: true });

export const sayGood = (text: string): void => quickMessage.set({ text, bad: false });
export const sayBad = (text: string, action?: QuickMessage["action"]): void =>
  quickMessage.set({ text, bad: true, action });

export const sayOfLot = (said: Pick<QuickMessage, "text" | "bad" | "action">): void =>
  quickMessage.set({ ...said, ofLot: true });

export function lotHasChanged(): void {
  const said = quickMessage.get();
  if (said?.ofLot || said?.asksAgain === "click") quickMessage.set(null);
}

/**
 * Of a press that was not taken, by the name of the last one. What else has been said since stays to be read, and could be taken
 * for what came of this press, so it is told behind that.
 */
export function sayUntaken(text: string): void {
  const said = quickMessage.get();
  if (!said || said.untaken) quickMessage.set({ text, bad: true, untaken: true });
  else if (!said.text.includes(text)) quickMessage.set({ ...said, text: `${said.text} ${text}` });
}

/** Of a press that did nothing yet. */
export const askAgain = (text: string, asksAgain: QuickMessage["asksAgain"] = "click"): void =>
  quickMessage.set({ text, bad: true, asksAgain });
