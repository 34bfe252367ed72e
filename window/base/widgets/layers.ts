import { type RefObject, useEffect, useEffectEvent } from "react";
import { store } from "../state/store.ts";

/**
 * - modal: holds the keyboard until it is answered (a dialog, the slip, the lock)
 * - floating: hangs on a control or on the pointer (a menu, a popover, suggestions); a modal layer that opens ends it
 * - beside: the window stays usable around it (a side panel, a row being edited, a drawing tool in hand)
 * - passive: only shows something (a tip); Escape ends it and goes on to the layer below
 */
type LayerKind = "modal" | "floating" | "beside" | "passive";

interface Layer {
  kind: LayerKind;
  element: Element;
  openedAt: number;
  close(): void;
}

/** What is open, the topmost last. */
const stack: Layer[] = [];

/** The lock lies over the whole window: no press and no key is meant for anything behind it. */
export const behindLock = store(false);

/** What lies behind the lock is inert and doesn't count. */
const reachable = () => stack.filter(({ element }) => !element.closest("[inert]"));

export const topModal = (): Element | undefined => reachable().findLast(({ kind }) => kind === "modal")?.element;

const takesKeyboard = ({ kind }: Layer): boolean => kind === "modal" || kind === "floating";

/** The lock has the keyboard, or a dialog or a menu that has opened since then. */
export const keyboardTaken = (since = 0): boolean =>
  behindLock.get() || reachable().some((layer) => takesKeyboard(layer) && layer.openedAt >= since);

/** A dialog, a menu, a form or a question has opened and isn't answered, or the user is typing. */
export function isUserBusy(): boolean {
  const at = document.activeElement;
  const isField = at instanceof HTMLTextAreaElement || (at instanceof HTMLInputElement && at.selectionStart !== null);
  return keyboardTaken() || document.querySelector("[data-autofocus]") !== null || (isField && at.value !== "");
}

/** A dialog or a menu stands on the screen. The lock lies over the screen, not on it. */
export const screenHeld = (): boolean =>
  stack.some((layer) => takesKeyboard(layer) && layer.element.closest("#root") !== null);

/** A dialog or a menu in which something was done since it opened would be lost with the shown screen. What stands over all screens stays. */
export const lostWithScreen = (doneAt: number): boolean =>
  stack.some((layer) => takesKeyboard(layer) && layer.openedAt < doneAt && layer.element.closest("#content") !== null);

/** The user has opened a dialog, a menu, a form or a question, and hasn't answered it. What lies behind the lock waits for them, too. */
export const userHasOpen = (): boolean => screenHeld() || document.querySelector("[data-autofocus]") !== null;

/** What Escape may close, the topmost first. */
function underEscape(): Layer[] {
  const modal = topModal();
  // A panel that opened behind a dialog is not above it.
  return reachable()
    .filter(({ element }) => !modal || modal.contains(element))
    .reverse();
}

/** What Escape closes now is a menu or the like, where nothing is lost that a press beside it wouldn't end as well. */
export const isMenuOnTop = (): boolean => underEscape().find(({ kind }) => kind !== "passive")?.kind === "floating";

function onEscape(event: KeyboardEvent): void {
  if (event.key !== "Escape" || event.defaultPrevented || event.isComposing) return;
  for (const layer of underEscape()) {
    layer.close();
    if (layer.kind === "passive") continue;
    event.preventDefault();
    return;
  }
}

function open(layer: Layer): () => void {
  if (layer.kind === "modal") {
    const hanging = stack.filter(({ kind }) => kind === "floating" || kind === "passive");
    for (const { element, close } of hanging) {
      if (!element.contains(layer.element) && !layer.element.contains(element)) close();
    }
  }
  // React opens children before their parent, so the parent goes below them.
  const inner = stack.findIndex(({ element }) => layer.element.contains(element) && element !== layer.element);
  stack.splice(inner < 0 ? stack.length : inner, 0, layer);
  document.addEventListener("keydown", onEscape);
  return () => void stack.splice(stack.indexOf(layer), 1);
}

/**
 * The one way to hear Escape: it closes the topmost layer and no other. A control that has a use of its own for the key
 * (a drag to give up) prevents the event's default.
 */
export function useLayer(kind: LayerKind, place: RefObject<Element | null>, onClose?: () => void, shown = true): void {
  const close = useEffectEvent(() => onClose?.());
  useEffect(() => {
    if (shown && place.current) return open({ kind, element: place.current, openedAt: Date.now(), close });
  }, [kind, place, shown]);
}
