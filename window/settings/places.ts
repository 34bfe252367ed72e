import { type RefObject, useEffect } from "react";
import type { CategoryId } from "./categories.ts";
import type { Wanted } from "./use-category.ts";

export const scrollArea = () => document.getElementById("content");

export const blocksOf = (boxes: HTMLElement | null, category: CategoryId) =>
  boxes?.querySelector<HTMLElement>(`[data-set-cat="${category}"]`);

/** Brings a part of the page to the top, or a single field into sight, and the keyboard with it. */
export function showPlace(place: HTMLElement): void {
  if (place instanceof HTMLInputElement) {
    place.scrollIntoView({ block: "center" });
    if (place === document.activeElement) return;
    place.focus({ preventScroll: true });
    place.select();
    return;
  }
  place.scrollIntoView({ block: "start" });
  if (place.contains(document.activeElement)) return;
  place.tabIndex = -1;
  place.focus({ preventScroll: true });
  place.addEventListener("blur", () => place.removeAttribute("tabindex"), { once: true });
}

/** Leads to the place that a link named, and holds it while the sections around it load, until the user moves. */
export function useWantedPlace(boxes: RefObject<HTMLElement | null>, wanted: Wanted | undefined): void {
  useEffect(() => {
    const blocks = wanted && blocksOf(boxes.current, wanted.category);
    if (!blocks) return;
    const sizes = new ResizeObserver(() => {
      const place = blocks.querySelector<HTMLElement>(`#${CSS.escape(wanted.place)}`);
      if (place) showPlace(place);
    });
    sizes.observe(blocks);
    const held = new AbortController();
    const letGo = () => {
      sizes.disconnect();
      held.abort();
    };
    for (const move of ["wheel", "pointerdown", "keydown"]) {
      addEventListener(move, letGo, { signal: held.signal, capture: true, passive: true });
    }
    return letGo;
  }, [boxes, wanted]);
}
