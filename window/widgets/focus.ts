import { type RefObject, useEffect } from "react";

const FOCUSABLE =
  "a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, summary, [tabindex]:not([tabindex='-1'])";

const focusableIn = (element: HTMLElement): HTMLElement[] =>
  [...element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (found) => found.tabIndex >= 0 && found.checkVisibility(),
  );

/** The open layers, the newest last. What lies behind the lock is inert and doesn't count. */
const layers: HTMLElement[] = [];
const topLayer = () => layers.findLast((layer) => !layer.closest("[inert]"));

/**
 * Keeps the keyboard inside a layer while it is the topmost one: takes the focus once, when it opens, keeps Tab and
 * stray focus in, and gives the focus back at the end. Escape closes it.
 */
export function useFocusTrap(layer: RefObject<HTMLElement | null>, onEscape?: () => void): void {
  useEffect(() => {
    const element = layer.current;
    if (!element) return;
    const before = document.activeElement as HTMLElement | null;
    layers.push(element);
    if (!element.contains(before)) {
      (element.querySelector<HTMLElement>("[data-autofocus]") ?? element).focus();
    }

    const keepInside = (event: FocusEvent) => {
      if (topLayer() === element && !element.contains(event.target as Node)) element.focus();
    };
    const cycle = (event: KeyboardEvent) => {
      if (event.key !== "Tab" || topLayer() !== element) return;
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
      layers.splice(layers.indexOf(element), 1);
      if (before?.isConnected) before.focus();
    };
  }, [layer]);

  useEffect(() => {
    if (!onEscape) return;
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.defaultPrevented || topLayer() !== layer.current) return;
      event.preventDefault();
      onEscape();
    };
    document.addEventListener("keydown", onKey);
    return () => document.removeEventListener("keydown", onKey);
  }, [layer, onEscape]);
}
