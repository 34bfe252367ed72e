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

/** The controls under `root` in the page's order, in one walk that leaves out whatever isn't drawn. */
export function collectControls(root: Element, includeStructure = false): CollectedItem[] {
  const items: CollectedItem[] = [];
  const wholeWindow: Sight = { left: 0, top: 0, right: innerWidth, bottom: innerHeight };
  const neverMapped = new Set<Element>(root.ownerDocument.querySelectorAll(NEVER_MAPPED));

  /** Most of what is mapped has nothing to walk, and reading its style would be the dearest part of the map. */
  function visitLeaf(element: HTMLElement, role: string, structural: boolean, around: Sight): void {
    if (!element.checkVisibility({ checkVisibilityCSS: true })) return;
    const box = element.getBoundingClientRect();
    if (!hasSize(box)) return;
    const offscreen = isOutside(box, wholeWindow) || (isOutside(box, around) && !floats(getComputedStyle(element)));
    items.push({ element, role, structural, offscreen });
  }

  function visit(element: Element, around: Sight): void {
    if (!(element instanceof HTMLElement) || neverMapped.has(element)) return;
    const controlRole = roleOf(element);
    const role = controlRole ?? (includeStructure ? structuralRole(element) : undefined);
    const first = element.firstElementChild;
    if (!first || (controlRole && !MAY_HOLD_CONTROLS.includes(element.localName))) {
      if (role) visitLeaf(element, role, !controlRole, around);
      return;
    }
    const style = getComputedStyle(element);
    if (style.display === "none" || style.visibility === "hidden") return;

    let sight = floats(style) ? wholeWindow : around;
    const clips = style.overflow !== "visible";
    const box = role || clips ? element.getBoundingClientRect() : undefined;
    if (box && hasSize(box)) {
      if (role) items.push({ element, role, structural: !controlRole, offscreen: isOutside(box, sight) });
      if (clips) sight = narrowed(sight, box);
    }

    // What is folded away still has boxes when one asks for them.
    const folded = element instanceof HTMLDetailsElement && !element.open;
    for (let child: Element | null = first; child; child = child.nextElementSibling) {
      if (!folded || child.localName === "summary") visit(child, sight);
    }
  }

  visit(root, wholeWindow);
  return items;
}
