import { type RefObject, useEffect, useRef } from "react";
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
    const before = document.activeElement as HTMLElement | null;
    if (!element.contains(before)) {
      // A dialog that comes back with its screen focuses no button: the next key may be meant for something else.
      const first = isBack.current ? null : element.querySelector<HTMLElement>("[data-autofocus]");
      (first ?? element).focus();
    }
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
    document.addEventListener("focusin", keepInside);
    document.addEventListener("keydown", cycle);
    return () => {
      document.removeEventListener("focusin", keepInside);
      document.removeEventListener("keydown", cycle);
      if (before?.isConnected) before.focus();
    };
  }, [layer]);
}

/** Takes the focus into what has just opened, and gives it back at the end unless the user has put it elsewhere. */
export function useBorrowedFocus(layer: RefObject<HTMLElement | null>, first: string): void {
  useEffect(() => {
    const element = layer.current;
    if (!element || element.contains(document.activeElement)) return;
    const before = document.activeElement as HTMLElement | null;
    (element.querySelector<HTMLElement>(first) ?? element).focus({ preventScroll: true });
    return () => {
      const modal = topModal();
      if (document.activeElement === document.body && (!modal || modal.contains(before))) before?.focus();
    };
  }, [layer, first]);
}
