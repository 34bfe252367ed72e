import { wait } from "../requests/waits.ts";

const MARGIN = { top: 60, bottom: 20 };
const SCROLLED_MS = 60;

export const centreInView = (element: Element): void =>
  element.scrollIntoView({ block: "center", inline: "nearest", behavior: "instant" });

/** A row that its list has scrolled away may well lie within the window. */
function cutOff(element: Element, box: DOMRect): boolean {
  for (let around = element.parentElement; around && around !== document.body; around = around.parentElement) {
    if (getComputedStyle(around).overflowY === "visible") continue;
    const { top, bottom, left, right } = around.getBoundingClientRect();
    if (box.top < top || box.bottom > bottom || box.left < left || box.right > right) return true;
  }
  return false;
}

export async function ensureInView(element: Element): Promise<void> {
  const box = element.getBoundingClientRect();
  const inWindow =
    box.top >= MARGIN.top && box.bottom <= innerHeight - MARGIN.bottom && box.left >= 0 && box.right <= innerWidth;
  if (inWindow && !cutOff(element, box)) return;
  centreInView(element);
  await wait(SCROLLED_MS);
}
