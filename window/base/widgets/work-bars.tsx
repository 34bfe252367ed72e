import { type ComponentProps, type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { actorNow } from "../data/actor.ts";
import { holdPresses } from "../state/held-presses.ts";
import { isMenuOnTop } from "./layers.ts";
import { OnTop, raise } from "./on-top.tsx";
import "./work-bars.css";

/** A pointer that has lain still for so long isn't about to press. */
const REST_MS = 5000;

/**
 * Where the bars of work under way stand: above the screen, which makes `--work-room` for them. A screen that must not
 * move keeps its place, and gives `anchor-name: --head` to what they shall float under.
 */
export function WorkBars({ children }: { children: ReactNode }) {
  const dock = useRef<HTMLDivElement>(null);
  useEffect(() => {
    let [needed, made] = [0, 0];
    let hand = { clientX: -1, clientY: -1 };
    const make = () => {
      if (made === needed) return;
      made = needed;
      // All but the market screen moves by that, and another row comes under the hand.
      if (!document.querySelector(".market")) holdPresses("row");
      document.documentElement.style.setProperty("--work-room", `${made}px`);
    };
    // Bars also go by themselves: nothing may move up under a pointer that is about to press.
    const wouldMove = () => {
      if (!document.querySelector(".market")) return document.querySelector("#content:hover") !== null;
      // There only what lies over the charts moves, and leaves most of them free.
      return [0, made - needed].some((below) => {
        const met = document.elementFromPoint(hand.clientX, hand.clientY + below);
        return met?.closest(".chart, .mk-plot") && !met.closest(".chart-surface");
      });
    };
    let rest: ReturnType<typeof setTimeout> | undefined;
    const makeSoon = () => {
      clearTimeout(rest);
      if (needed > made || !wouldMove()) make();
      else if (needed < made) rest = setTimeout(make, REST_MS);
    };
    const sizes = new ResizeObserver(([{ borderBoxSize }]) => {
      needed = borderBoxSize[0].blockSize;
      makeSoon();
    });
    const follow = (event: PointerEvent) => {
      hand = event;
      if (needed < made) makeSoon();
    };
    const leave = ({ relatedTarget: next }: PointerEvent) => {
      if (!(next instanceof Element && next.closest("#content"))) make();
    };
    if (dock.current) sizes.observe(dock.current);
    document.addEventListener("pointerout", leave);
    document.addEventListener("pointermove", follow);
    document.addEventListener("pointerdown", follow);
    return () => {
      sizes.disconnect();
      document.removeEventListener("pointerout", leave);
      document.removeEventListener("pointermove", follow);
      document.removeEventListener("pointerdown", follow);
      clearTimeout(rest);
    };
  }, []);
  return (
    <OnTop ref={dock} className="work-bars">
      {children}
    </OnTop>
  );
}

const theDock = () => document.querySelector<HTMLElement>(".work-bars");

export const overlap = (a: DOMRect, b: DOMRect) =>
  a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top;

/** Lets the bars step down where they would cover a control or its marks. Answers how to send them back. */
export function keepBarsOff(control: Element, marks: Iterable<Element>): (() => void) | undefined {
  const dock = theDock();
  if (!dock) return undefined;
  const boxes = [control, ...marks].map((element) => element.getBoundingClientRect());
  const bars = [...dock.querySelectorAll(".work-bar")].map((bar) => bar.getBoundingClientRect());
  if (!bars.some((bar) => boxes.some((box) => overlap(bar, box)))) return undefined;
  const { top, height } = dock.getBoundingClientRect();
  const below = Math.max(...boxes.map((box) => box.bottom));
  if (below + height < innerHeight) dock.style.translate = `0 ${below - top}px`;
  return () => void dock.style.removeProperty("translate");
}

interface WorkBarProps extends ComponentProps<"div"> {
  tone: "working" | "waiting" | "recording";
  className: string;
}

/** Who is at work (`b`), at what (`p`), its buttons and its key (`kbd`); a `footer` is a second row. */
export function WorkBar({ tone, className, ...rest }: WorkBarProps) {
  useLayoutEffect(() => {
    // Menus open over the bars, but what waits for the user's answer must be seen. Only a menu of their own stays in front
    // until it closes: the press for it would be an answer.
    if (tone === "waiting" && (actorNow() || !isMenuOnTop())) raise(theDock());
  }, [tone]);
  return <div role="status" className={`work-bar ${className}`} data-tone={tone} {...rest} />;
}

export const WorkDot = () => <i className="work-dot" />;
