import { roleOf, structuralRole } from "./roles.ts";

export interface CollectedItem {
  element: HTMLElement;
  role: string;
  /** A heading or a dialog. */
  structural: boolean;
  /** Wholly outside of what the window and its scrolling ancestors show. */
  offscreen: boolean;
}

type Sight = Pick<DOMRect, "left" | "top" | "right" | "bottom">;

/** `.xterm` is the terminal emulator's own element; what is inert lies behind the lock. */
const NEVER_MAPPED =
  "script, style, template, noscript, canvas, iframe, [hidden], [aria-hidden=true], [inert], .xterm, [data-ai-overlay]";

/** The parts of any other control aren't controls. */
const MAY_HOLD_CONTROLS = ["label", "summary", "a"];

const isOutside = (box: Sight, sight: Sight) =>
  sight.right <= sight.left ||
  sight.bottom <= sight.top ||
  box.right <= sight.left ||
  box.left >= sight.right ||
  box.bottom <= sight.top ||
  box.top >= sight.bottom;

const hasSize = (box: DOMRect) => box.width > 0 || box.height > 0;

/** Menus, popovers and sheets stand inside the panel that opened them, which doesn't clip them. */
const floats = (style: CSSStyleDeclaration) => style.position === "fixed";

const narrowed = (sight: Sight, box: Sight): Sight => ({
  left: Math.max(sight.left, box.left),
  top: Math.max(sight.top, box.top),
  right: Math.min(sight.right, box.right),
  bottom: Math.min(sight.bottom, box.bottom),
});

/**
 * Tells whether an element under `root` is out of sight. Reading styles is the dearest part of a map, so only those are
 * read that hold something within the window, and each once.
 */
function sightsUnder(root: Element): (element: Element, box: DOMRect) => boolean {
  const wholeWindow: Sight = { left: 0, top: 0, right: innerWidth, bottom: innerHeight };
  const within = new Map<Element, Sight>();

  function sightAround(element: Element): Sight {
    const holder = element.parentElement;
    if (element === root || !holder) return wholeWindow;
    const known = within.get(holder);
    if (known) return known;
    const style = getComputedStyle(holder);
    const around = floats(style) ? wholeWindow : sightAround(holder);
    const clip = style.overflow === "visible" ? undefined : holder.getBoundingClientRect();
    const sight = clip && hasSize(clip) ? narrowed(around, clip) : around;
    within.set(holder, sight);
    return sight;
  }

  return (element, box) =>
    isOutside(box, wholeWindow) || (isOutside(box, sightAround(element)) && !floats(getComputedStyle(element)));
}

/** The controls under `root` in the page's order, in one walk that leaves out whatever isn't drawn. */
export function collectControls(root: Element, includeStructure = false): CollectedItem[] {
  const items: CollectedItem[] = [];
  const neverMapped = new Set<Element>(root.ownerDocument.querySelectorAll(NEVER_MAPPED));
  const isOffscreen = sightsUnder(root);

  function visit(element: Element): void {
    if (!(element instanceof HTMLElement) || neverMapped.has(element)) return;
    const controlRole = roleOf(element);
    const role = controlRole ?? (includeStructure ? structuralRole(element) : undefined);
    if (role && element.checkVisibility({ checkVisibilityCSS: true })) {
      const box = element.getBoundingClientRect();
      if (hasSize(box)) items.push({ element, role, structural: !controlRole, offscreen: isOffscreen(element, box) });
    }
    if (controlRole && !MAY_HOLD_CONTROLS.includes(element.localName)) return;
    // A closed <details> still reports boxes for what it hides.
    const folded = element instanceof HTMLDetailsElement && !element.open;
    for (let child = element.firstElementChild; child; child = child.nextElementSibling) {
      if (!folded || child.localName === "summary") visit(child);
    }
  }

  visit(root);
  return items;
}
