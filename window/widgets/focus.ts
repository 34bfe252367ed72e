import { type RefObject, useEffect } from "react";
import { topModal, useLayer } from "./layers.ts";

const FOCUSABLE =
  "a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, summary, [tabindex]:not([tabindex='-1'])";

const focusableIn = (element: HTMLElement): HTMLElement[] =>
  [...element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (found) => found.tabIndex >= 0 && found.checkVisibility(),
  );

/**
 * Keeps the keyboard inside a layer while it is the topmost one: takes the focus once, when it opens, keeps Tab and
 * stray focus in, and gives the focus back at the end. Escape closes it.
 */
export function useFocusTrap(layer: RefObject<HTMLElement | null>, onEscape?: () => void): void {
  useLayer("modal", layer, onEscape);
  useEffect(() => {
    const element = layer.current;
    if (!element) return;
    const before = document.activeElement as HTMLElement | null;
    if (!element.contains(before)) {
      (element.querySelector<HTMLElement>("[data-autofocus]") ?? element).focus();
    }

    const keepInside = (event: FocusEvent) => {
      if (topModal() === element && !element.contains(event.target as Node)) element.focus();
    };
    const cycle = (event: KeyboardEvent) => {
      if (event.key !== "Tab" || topModal() !== element) return;
      const stops = focusableIn(element);
      const active = document.activeElement;
      const edge = event.shiftKey ? stops[0] : stops.at(-1);
      const outside = !element.contains(active) || (event.shiftKey && active === element);
      if (stops.length > 0 && active !== edge && !outside) return;
      event.preventDefault();
      (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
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
