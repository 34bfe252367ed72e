import { store } from "./store.ts";

/** Who looks at the keys while they type may pause for so long. */
const PAUSE_MS = 3000;
/** What an Enter sends off comes before anything else. An Escape ends it, too. */
const SENT_MS = 500;

/**
 * Whether the user is writing something. They may not see what opens by itself meanwhile, and its buttons would take the
 * keys that were meant for the next field: a Tab, and an Enter.
 */
export const typing = store(false);

let pause: ReturnType<typeof setTimeout> | undefined;
let endsAt = 0;

function endIn(ms: number): void {
  clearTimeout(pause);
  endsAt = performance.now() + ms;
  pause = setTimeout(() => typing.set(false), ms);
}

const isField = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.matches("input, textarea, select") || target.isContentEditable);

function writes({ key, target, isComposing, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  if (isComposing || key === "Process") return true;
  if (ctrlKey || metaKey || altKey) return false;
  return key === "Backspace" || key === "Delete" || (key.length === 1 && (key !== " " || isField(target)));
}

globalThis.window?.addEventListener(
  "keydown",
  (event) => {
    const { key, target, isTrusted } = event;
    if (!isTrusted) return;
    if (writes(event)) typing.set(true);
    if (!typing.get()) return;
    // However often it is pressed: the first one has ended it.
    if (key === "Escape") endIn(Math.min(SENT_MS, endsAt - performance.now()));
    else if (key !== "Enter" && key !== " ") endIn(PAUSE_MS);
    else if (key === "Enter" && isField(target)) endIn(SENT_MS);
  },
  true,
);
globalThis.window?.addEventListener("pointerdown", () => endIn(0), true);

/** Until the user has written what they are writing, and has sent it off or gone on from it; nothing if they aren't. */
export function typingEnds(): Promise<void> | undefined {
  if (!typing.get()) return undefined;
  return new Promise((over) => {
    const stop = typing.subscribe(() => {
      stop();
      // The press that has ended it comes before anything else: what opens now would take it.
      setTimeout(() => over(typingEnds()), SENT_MS);
    });
  });
}
