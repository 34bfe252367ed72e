import { type RefObject, useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { actorNow } from "../data/actor.ts";
import { holdPresses } from "../state/held-presses.ts";
import { giveKeyboardBack } from "../state/stray-keys.ts";
import { topModal, useLayer } from "./layers.ts";
import { ON_TOP } from "./on-top.tsx";

const FOCUSABLE =
  "a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, summary, [tabindex]:not([tabindex='-1'])";

const focusableIn = (element: HTMLElement): HTMLElement[] =>
  [...element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (found) => found.tabIndex >= 0 && found.checkVisibility(),
  );

/** Where Tab leads from the edge of a layer: through what lies on top of it, and round. None where the browser knows. */
function tabGoal(layer: HTMLElement, back: boolean): HTMLElement | undefined {
  const onTop = document.querySelector<HTMLElement>(ON_TOP);
  const [own, above] = [focusableIn(layer), onTop ? focusableIn(onTop) : []];
  if (back) for (const stops of [own, above]) stops.reverse();
  const active = document.activeElement;
  const first = own[0] ?? layer;
  if (onTop?.contains(active)) return active === above.at(-1) ? first : undefined;
  if (!layer.contains(active)) return first;
  const atEdge = own.length === 0 || active === own.at(-1) || (back && active === layer);
  return atEdge ? (above[0] ?? first) : undefined;
}

/** What stands around an element, from the inside out, with the element itself first. */
export function pathOf(element: Element | null): Element[] {
  const path: Element[] = [];
  for (let at = element; at; at = at.parentElement) path.push(at);
  return path;
}

const takesFocus = (element: Element, options?: FocusOptions): boolean =>
  element.isConnected &&
  (element instanceof HTMLElement || element instanceof SVGElement) &&
  giveKeyboardBack(element, options);

/**
 * Gives the focus back to the first on the path that can take it. A row closes with its position, and a button may be off
 * until the broker answers: from what stands around them the next Tab goes on, not from the top of the page.
 */
export function focusAlong([element, ...around]: readonly Element[]): void {
  if (!element || takesFocus(element)) return;
  // A form that closes at the same time may know a better place.
  setTimeout(() => {
    if (document.activeElement === document.body) around.some((place) => takesFocus(place, { preventScroll: true }));
  });
}

/**
 * For Enter in a field: it ends the typing, and the keyboard goes back to the chart. The digits of a timeframe that is typed
 * next must not become a lot. Where something is wrong the keyboard stays, so that the correction goes into the field; a form
 * and a dialog keep it anyway.
 */
export function takeTyped(field: HTMLInputElement): void {
  flushSync(() => field.blur());
  if (field.ariaInvalid !== "true" && !field.closest("form, [role=dialog]")) return;
  field.focus({ preventScroll: true });
  field.select();
}

/**
 * The control that gets the focus in what has just opened. By an AI's doing it opens while the user may be typing or
 * clicking elsewhere: it focuses none, or their next key would press it.
 */
const firstIn = (layer: HTMLElement, selector: string): HTMLElement =>
  (actorNow() ? null : layer.querySelector<HTMLElement>(selector)) ?? layer;

/**
 * Keeps the keyboard inside a layer while it is the topmost one: takes the focus once, when it opens, keeps Tab and
 * stray focus in, and gives the focus back at the end. Escape closes it.
 */
export function useFocusTrap(layer: RefObject<HTMLElement | null>, onEscape?: () => void): void {
  useLayer("modal", layer, onEscape);
  const isBack = useRef(false);
  useEffect(() => {
    const element = layer.current;
    if (!element) return;
    const before = document.activeElement;
    const path = pathOf(before);
    if (!element.contains(before)) {
      // A dialog that comes back with its screen focuses no button: the next key may be meant for something else.
      (isBack.current ? element : firstIn(element, "[data-autofocus]")).focus();
    }
    if (actorNow()) holdPresses("screen");
    isBack.current = true;

    const keepInside = ({ target }: FocusEvent) => {
      const allowed = target instanceof Element && (element.contains(target) || target.closest(ON_TOP));
      if (topModal() === element && !allowed) element.focus();
    };
    const cycle = (event: KeyboardEvent) => {
      if (event.key !== "Tab" || topModal() !== element) return;
      const goal = tabGoal(element, event.shiftKey);
      if (!goal) return;
      event.preventDefault();
      goal.focus();
    };
    // A button that goes off under the hand, as the one that sends does, would let the focus fall out of the layer.
    const catchFocus = ({ target }: FocusEvent) => {
      if (target instanceof Element && target.matches(":disabled") && topModal() === element) element.focus();
    };
    document.addEventListener("focusin", keepInside);
    document.addEventListener("keydown", cycle);
    element.addEventListener("focusout", catchFocus);
    return () => {
      document.removeEventListener("focusin", keepInside);
      document.removeEventListener("keydown", cycle);
      element.removeEventListener("focusout", catchFocus);
      focusAlong(path);
    };
  }, [layer]);
}

/** Takes the focus into what has just opened, brings it into sight, and gives it back at the end unless the user has put it elsewhere. */
export function useBorrowedFocus(layer: RefObject<HTMLElement | null>, first: string): void {
  useEffect(() => {
    const element = layer.current;
    if (!element || element.contains(document.activeElement)) return;
    const before = document.activeElement as HTMLElement | null;
    firstIn(element, first).focus({ preventScroll: true });
    element.scrollIntoView({ block: "nearest" });
    return () => {
      const modal = topModal();
      if (document.activeElement !== document.body || (modal && !modal.contains(before))) return;
      if (before) giveKeyboardBack(before);
    };
  }, [layer, first]);
}
