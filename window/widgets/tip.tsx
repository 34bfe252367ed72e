import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import "./tip.css";

type Side = "right" | "left" | "bottom" | "top";

interface TipProps {
  text: ReactNode;
  side?: Side;
  /** The control's own name already says all of the text: it isn't read out a second time. */
  named?: boolean;
  children: ReactNode;
}

const GAP = 8;
const EDGE = 6;

/** Where the bubble's top left corner goes, so that it stays inside the window. */
function tipPlace(control: DOMRect, tip: { width: number; height: number }, side: Side, page: [number, number]) {
  const centreX = control.left + (control.width - tip.width) / 2;
  const centreY = control.top + (control.height - tip.height) / 2;
  const [x, y] = {
    right: [control.right + GAP, centreY],
    left: [control.left - GAP - tip.width, centreY],
    bottom: [centreX, control.bottom + GAP],
    top: [centreX, control.top - GAP - tip.height],
  }[side];
  const inside = (at: number, size: number, room: number) => Math.max(EDGE, Math.min(at, room - size - EDGE));
  const top = side === "bottom" && y + tip.height > page[1] - EDGE ? control.top - GAP - tip.height : y;
  return { left: inside(x, tip.width, page[0]), top: inside(top, tip.height, page[1]) };
}

/** Shows a text beside its one child control while the pointer rests on it or the keyboard is there; Escape hides it. */
export function Tip({ text, side = "bottom", named = false, children }: TipProps) {
  const [shown, setShown] = useState(false);
  const id = useId();
  const anchor = useRef<HTMLSpanElement>(null);
  const bubble = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const control = anchor.current?.firstElementChild;
    if (!shown || !control || !bubble.current) return;
    const place = tipPlace(control.getBoundingClientRect(), bubble.current.getBoundingClientRect(), side, [
      innerWidth,
      innerHeight,
    ]);
    bubble.current.style.translate = `${place.left}px ${place.top}px`;
    bubble.current.dataset.placed = "";
    const hide = (event: KeyboardEvent) => event.key === "Escape" && setShown(false);
    document.addEventListener("keydown", hide);
    if (!named) control.setAttribute("aria-describedby", id);
    return () => {
      document.removeEventListener("keydown", hide);
      if (!named) control.removeAttribute("aria-describedby");
    };
  }, [shown, side, named, id]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches the control inside it
    <span
      ref={anchor}
      className="tip-anchor"
      onPointerOver={() => setShown(true)}
      onPointerOut={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setShown(false);
      }}
      onPointerDown={() => setShown(false)}
      onFocus={(event) => event.target.matches(":focus-visible") && setShown(true)}
      onBlur={() => setShown(false)}
    >
      {children}
      {shown && text && (
        <div ref={bubble} id={id} role="tooltip" className="tip">
          {text}
        </div>
      )}
    </span>
  );
}
