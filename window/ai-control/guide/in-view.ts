import { wait } from "../waits.ts";

const MARGIN = { top: 60, bottom: 20 };
const SCROLLED_MS = 60;
const BAR_SHOWN_MS = 60;

/** A bar that has just come takes some of the screen's height: what is in view is known only after that. */
export const roomMade = (): Promise<void> => wait(BAR_SHOWN_MS);

/** The element and what holds it. A dialog or a menu stands somewhere in the page, but isn't held by that place. */
export function selfAndHolders(element: Element | null): Element[] {
  if (!element || element === document.documentElement) return [];
  return [element, ...(getComputedStyle(element).position === "fixed" ? [] : selfAndHolders(element.parentElement))];
}

/** Whether a holder cuts off some of that box: a row that its list has scrolled away may well lie within the window. */
export function cutOff(element: Element, box: DOMRect): boolean {
  const [, ...holders] = selfAndHolders(element);
  return holders.some((holder) => {
    if (getComputedStyle(holder).overflowY === "visible") return false;
    const { top, bottom, left, right } = holder.getBoundingClientRect();
    return box.top < top || box.bottom > bottom || box.left < left || box.right > right;
  });
}

export const centreInView = (element: Element): void =>
  element.scrollIntoView({ block: "center", inline: "nearest", behavior: "instant" });

export async function ensureInView(element: Element): Promise<void> {
  await roomMade();
  const box = element.getBoundingClientRect();
  const inWindow =
    box.top >= MARGIN.top && box.bottom <= innerHeight - MARGIN.bottom && box.left >= 0 && box.right <= innerWidth;
  if (inWindow && !cutOff(element, box)) return;
  centreInView(element);
  await wait(SCROLLED_MS);
}
