/*
 * Scrolls the window for an AI and tells how far it went. A ref without a direction is brought to
 * the middle of the view. Otherwise a scrolling box is looked for, around the ref or by region,
 * and moved by a page or to an end.
 */
import { UI_FIELDS, type UiScrollAnswer } from "../../../shared/ui-control.ts";
import { mapRoot } from "../map/dialogs.ts";
import { resolveRef, screenPlace } from "../map/refs.ts";
import { regionOf, UI_REGIONS } from "../map/regions.ts";
import { isShown } from "../map/shown.ts";
import { fieldsOf, type WindowRequest } from "../op.ts";
import { wait } from "../waits.ts";
import { showGuide } from "./guide.ts";
import { centreInView, roomMade, selfAndHolders } from "./in-view.ts";

const SCROLLED_MS = 80;

/** A little of what was seen stays in sight. */
const pageOf = (box: Element) => Math.max(80, box.clientHeight - 60);

/**
 * Each gives an absolute position, and the browser keeps it within the ends. In a box 600 high
 * that stands at 500 a page is 540: down aims at 1040, up at -40, which becomes 0.
 */
const GOALS = {
  top: () => 0,
  bottom: (box: Element) => box.scrollHeight,
  up: (box: Element) => box.scrollTop - pageOf(box),
  down: (box: Element) => box.scrollTop + pageOf(box),
};

/**
 * Up to 4 pixels of overflow don't count: 404 in a box of 400 is nothing to scroll, 405 is.
 */
const scrolls = (element: Element): boolean =>
  element.scrollHeight > element.clientHeight + 4 && ["auto", "scroll"].includes(getComputedStyle(element).overflowY);

const scrollBoxOf = (element: Element | null) => selfAndHolders(element).find(scrolls);

const withAllInside = (element: Element) => [element, ...element.querySelectorAll("*")];

function areaOf(region: string | undefined): Element {
  const { root } = mapRoot();
  if (!region) return (root === document.body && document.getElementById("content")) || root;
  if (!UI_REGIONS.includes(region))
    throw new Error(`no region "${region}"; get_ui_tree lists the regions of this screen`);
  const memo = new Map();
  const firstIn = (place: Element) =>
    withAllInside(place).find((element) => regionOf(element, memo) === region && isShown(element));
  // The mapped root goes first, so a region found there wins over one of the same name elsewhere
  // in the page.
  const area = firstIn(root) ?? firstIn(document.body);
  if (!area) throw new Error(`the region "${region}" is not on screen now`);
  return area;
}

/**
 * A box that is the area or holds it is preferred to the first one inside.
 */
const boxOfArea = (area: Element) => scrollBoxOf(area) ?? withAllInside(area).find(scrolls);

const answer = (moved: Pick<UiScrollAnswer, "scrolled_px" | "at_top" | "at_bottom">): UiScrollAnswer => ({
  ...moved,
  ...screenPlace(),
  next: "get_ui_tree or find_ui shows what is visible now",
});

/**
 * The scroll comes as a callback so that its goal is worked out only after the bar has taken its
 * room. Without a box it still runs, but nothing can be measured.
 */
async function measured(box: Element | undefined, scroll: () => void): Promise<UiScrollAnswer> {
  await roomMade();
  const before = box?.scrollTop ?? 0;
  scroll();
  await wait(SCROLLED_MS);
  if (!box) return answer({ scrolled_px: 0 });
  return answer({
    scrolled_px: Math.round(box.scrollTop - before),
    at_top: box.scrollTop <= 1,
    at_bottom: box.scrollHeight - box.clientHeight - box.scrollTop <= 1,
  });
}

/** Changes nothing, so zones and permissions don't hold it back. */
export async function uiScroll(request: WindowRequest): Promise<UiScrollAnswer> {
  const { ref, region, direction } = fieldsOf(request, UI_FIELDS.ui_scroll);
  const element = ref ? resolveRef(ref) : undefined;
  if (element && !direction) {
    showGuide(request, "");
    // The element itself is left out, since centring it moves its holders, not its own content.
    // Only the nearest scrolling holder is measured.
    return measured(selfAndHolders(element).slice(1).find(scrolls), () => centreInView(element));
  }
  const box = element ? scrollBoxOf(element) : boxOfArea(areaOf(region));
  showGuide(request, "");
  if (!box) return { ...answer({ scrolled_px: 0 }), note: "Nothing to scroll there: all of it is already visible." };
  return measured(box, () => box.scrollTo({ top: GOALS[direction ?? "down"](box), behavior: "instant" }));
}
