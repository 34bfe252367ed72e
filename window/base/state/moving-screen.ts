import { holdPresses } from "./held-presses.ts";
import { GLIDE_MS } from "./stray-presses.ts";

/** Spread it on what holds buttons that do something real at one press: they move wherever it moves. */
export const ONE_PRESS = { "data-one-press": "" };

/** A screen that opens for the first time is loaded after the answer. */
const LATE_MS = 1000;
/** Nobody aims so finely that another button comes under the hand by less. */
const NEAR_PX = 8;

let underWay = 0;
let frame = 0;
let places: ReadonlyMap<Element, DOMRect> = new Map();
let wheeledAt = Number.NEGATIVE_INFINITY;

function hasMoved(is: DOMRect, was: DOMRect | undefined): boolean {
  if (is.width === 0) return false;
  return !was || (["left", "top", "right"] as const).some((edge) => Math.abs(is[edge] - was[edge]) > NEAR_PX);
}

function placesNow(): ReadonlyMap<Element, DOMRect> {
  const marked = document.querySelectorAll("[data-one-press]");
  return new Map([...marked].map((element) => [element, element.getBoundingClientRect()]));
}

function look(): void {
  const now = placesNow();
  if (![...now].some(([element, is]) => hasMoved(is, places.get(element)))) return;
  places = now;
  if (performance.now() - wheeledAt > GLIDE_MS) holdPresses("screen");
}

function keepLooking(): void {
  look();
  if (underWay > 0) frame = requestAnimationFrame(keepLooking);
}

/**
 * Does what isn't the user's own doing. If it brings such buttons under the hand, the next press may be meant for what stood
 * there before.
 */
export async function holdWhatMoves<T>(act: () => T): Promise<Awaited<T>> {
  if (underWay === 0) {
    places = placesNow();
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(keepLooking);
  }
  underWay++;
  try {
    return await act();
  } finally {
    setTimeout(() => underWay--, LATE_MS);
  }
}

// What such buttons stand in may be scrolled while it stays where it is.
globalThis.document?.addEventListener(
  "scroll",
  ({ target }) => {
    const isInside = target instanceof Element && target.closest("[data-one-press]") !== null;
    if (underWay > 0 && isInside && performance.now() - wheeledAt > GLIDE_MS) holdPresses("screen");
  },
  { capture: true, passive: true },
);

globalThis.document?.addEventListener("wheel", ({ timeStamp }) => (wheeledAt = timeStamp), {
  capture: true,
  passive: true,
});
// A press may come sooner than the next frame.
globalThis.document?.addEventListener("pointerdown", () => underWay > 0 && look(), true);
