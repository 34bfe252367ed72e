import { autoUpdate, flip, offset, type Placement, shift, size, useDismiss, useFloating } from "@floating-ui/react";
import { type HTMLAttributes, type RefObject, useLayoutEffect, useRef } from "react";
import { useLayer } from "./layers.ts";
import { ON_TOP } from "./on-top.tsx";
import "./floating.css";

export type { Placement };

/** A place in the window, as a pointer event's `clientX` and `clientY` tell it. */
export interface Point {
  x: number;
  y: number;
}

interface FloatingProps extends HTMLAttributes<HTMLDivElement> {
  /** What it hangs on; without one, the element that it stands in. */
  anchor?: Element | Point;
  placement?: Placement;
  gap?: number;
  /** It only shows something, and leaves keys and presses to what is below. */
  passive?: boolean;
  /** A selector: a press on these doesn't close it. */
  spares?: string;
  /** Escape, a press outside it and its anchor, or a dialog that opens. */
  onClose(): void;
  ref?: RefObject<HTMLDivElement | null>;
}

const EDGE = { padding: 8 };
const WITHIN_WINDOW = size({
  ...EDGE,
  apply: ({ availableHeight, elements }) => elements.floating.style.setProperty("--room", `${availableHeight}px`),
});

/**
 * What menus, popovers, suggestions and tips stand on: it follows its anchor, turns to the other side where there is no
 * room, and stays inside the window. It lies in the browser's top layer, so no panel clips or covers it, and yet keeps its
 * place in the page: inside its dialog for the keyboard, and behind the lock.
 */
export function Floating(props: FloatingProps) {
  const {
    anchor,
    placement = "bottom-start",
    gap = 4,
    passive = false,
    spares,
    onClose,
    ref,
    className = "",
    ...rest
  } = props;
  const own = useRef<HTMLDivElement>(null);
  const box = ref ?? own;
  const [element, x, y] = anchor instanceof Element ? [anchor] : [undefined, anchor?.x, anchor?.y];
  const { refs, floatingStyles, context } = useFloating({
    open: true,
    onOpenChange: onClose,
    placement,
    strategy: "fixed",
    // With a transform, dialogs that open from inside would be placed within this element.
    transform: false,
    middleware: [offset(gap), flip(EDGE), shift({ ...EDGE, crossAxis: x !== undefined }), WITHIN_WINDOW],
    whileElementsMounted: autoUpdate,
  });
  const spared = spares ? `${ON_TOP}, ${spares}` : ON_TOP;
  const outsidePress = ({ target }: MouseEvent) => !(target instanceof Element && target.closest(spared));
  useDismiss(context, { escapeKey: false, outsidePress, enabled: !passive });
  useLayer(passive ? "passive" : "floating", box, onClose);

  useLayoutEffect(() => {
    if (!box.current) return;
    box.current.togglePopover(true);
    refs.setFloating(box.current);
    if (x === undefined) refs.setReference(element ?? box.current.parentElement);
    else refs.setPositionReference({ getBoundingClientRect: () => new DOMRect(x, y) });
  }, [box, refs, element, x, y]);

  return <div ref={box} popover="manual" className={`floating ${className}`.trim()} style={floatingStyles} {...rest} />;
}
