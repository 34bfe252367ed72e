import { type ComponentProps, type ReactNode, useEffect, useRef } from "react";
import { OnTop } from "./on-top.tsx";
import "./work-bars.css";

const CLEARANCE = 12;

/**
 * Where the bars of work under way float. They take no room: nothing moves under the hand when one comes or goes. A
 * screen gives `anchor-name: --head` to what they shall hang under.
 */
export function WorkBars({ children }: { children: ReactNode }) {
  const dock = useRef<HTMLDivElement>(null);
  return (
    <OnTop ref={dock} className="work-bars">
      {children}
    </OnTop>
  );
}

const theDock = () => document.querySelector<HTMLElement>(".work-bars");

/** Lets the bars step down where they would cover a control or its marks. They stay until they are in the way again. */
export function keepBarsOff(control: Element, marks: Iterable<Element>): void {
  const dock = theDock();
  if (!dock || dock.contains(control)) return;
  const boxes = [control, ...marks].map((element) => element.getBoundingClientRect());
  const covered = () => {
    const { left, right, top, bottom } = dock.getBoundingClientRect();
    return boxes.some((box) => box.left < right && box.right > left && box.top < bottom && box.bottom > top);
  };
  if (!covered()) return;
  dock.style.translate = "";
  if (!covered()) return;
  const { top, height } = dock.getBoundingClientRect();
  const below = Math.max(...boxes.map((box) => box.bottom)) + CLEARANCE;
  if (below + height < innerHeight) dock.style.translate = `0 ${below - top}px`;
}

function sendBarsHome(): void {
  const dock = theDock();
  if (dock) dock.style.translate = "";
}

interface WorkBarProps extends ComponentProps<"div"> {
  tone: "working" | "waiting" | "recording";
  className: string;
}

/** Who is at work (`b`), at what (`p`), its buttons and its key (`kbd`); a `footer` is a second row. */
export function WorkBar({ tone, className, ...rest }: WorkBarProps) {
  useEffect(() => sendBarsHome, []);
  return <div role="status" className={`work-bar ${className}`} data-tone={tone} {...rest} />;
}

export const WorkDot = () => <i className="work-dot" />;
