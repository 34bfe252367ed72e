import { type KeyboardEvent, type PointerEvent, type ReactNode, useEffectEvent, useLayoutEffect, useRef } from "react";
import { onTick } from "../../../../shared/on-tick.ts";
import { formatNumber } from "../../format.ts";
import type { PriceScale } from "../scales/price-scale.ts";
import { useChart } from "../use-chart.ts";
import { PLOT_TOP } from "../view/layout.ts";
import { within } from "../view/numbers.ts";
import { capture, claimKey } from "../view/pointer.ts";
import type { PriceDrag, PricedLine, PriceHand } from "./price-hand.ts";
import { HIT_LINE_H } from "./price-lines.ts";
import "./lines.css";

/** A dragged line stays this far inside the plot. */
const INSET_PX = 2;
const ARROWS: Record<string, number> = { ArrowUp: 1, ArrowDown: -1 };

/** What the handles of lines work with. */
export interface LineStage {
  hand: PriceHand;
  drag: PriceDrag | undefined;
  scale: PriceScale;
  plotW: number;
}

export const priceInHand = ({ id, price }: PricedLine, drag: PriceDrag | undefined): number =>
  drag?.id === id ? drag.price : price;

const heightOf = (event: PointerEvent<SVGElement>) =>
  event.clientY - (event.currentTarget.ownerSVGElement?.getBoundingClientRect().top ?? 0);

const focusChart = (line: Element | null) =>
  line?.parentElement?.closest<SVGElement>("[tabindex]")?.focus({ preventScroll: true });

interface LineSliderProps {
  line: PricedLine;
  stage: LineStage;
  name: string;
  tip: string;
  className?: string;
  /** A pull that went mostly sideways was meant for the chart, and leaves the line where it was. */
  yieldsToPan?: boolean;
  /** `from`: where the line stood as it was taken. */
  onMove?: (price: number, from: number) => void;
  /** The line went, or was drawn anew as something else, while it was on its way to another price. */
  onLost?: () => void;
  children: ReactNode;
}

/** Takes a line to another price: by the pointer, or by the arrows and Enter. */
export function LineSlider({
  line,
  stage,
  name,
  tip,
  className = "",
  yieldsToPan,
  onMove,
  onLost,
  children,
}: LineSliderProps) {
  const { hand, scale } = stage;
  const { hands } = useChart();
  const price = priceInHand(line, stage.drag);
  const pressed = () => hand.dragOf(line)?.pressY !== undefined;
  /** How far below the line it was taken, perhaps by its label. */
  const grip = useRef(0);
  const pressedAt = useRef({ x: 0, y: 0 });
  const slider = useRef<SVGGElement>(null);

  function drop(): void {
    const { from = line.price } = hand.dragOf(line) ?? {};
    const moved = hand.drop(line);
    if (moved !== undefined) onMove?.(moved, from);
  }

  // No release is reported to an element that is gone.
  const lose = useEffectEvent(() => {
    const drag = hand.dragOf(line);
    if (drag) hand.cancel();
    if (drag?.moved) onLost?.();
    // A handle goes as the slip opens for the level that it has set: the slip gives the keyboard back to the chart.
    if (slider.current === document.activeElement) focusChart(slider.current);
  });
  useLayoutEffect(() => () => lose(), []);

  function press(event: PointerEvent<SVGElement>): void {
    if (event.button !== 0) return;
    event.stopPropagation();
    capture(event);
    const y = heightOf(event);
    grip.current = y - scale.y(price);
    pressedAt.current = { x: event.clientX, y: event.clientY };
    hand.press(line, y);
  }

  function pull(event: PointerEvent<SVGElement>): void {
    if (!pressed()) return;
    // The pointer may hold the line by its label: the scale shows the line's own price, and not the pointer's.
    event.stopPropagation();
    hands.hideCross();
    const y = heightOf(event);
    const inside = within(y - grip.current, PLOT_TOP + INSET_PX, PLOT_TOP + scale.plotH - INSET_PX);
    hand.pull(line, y, onTick(scale.priceOfY(inside), scale.digits, scale.tickSize));
  }

  function release({ button, currentTarget, clientX, clientY }: PointerEvent<SVGElement>): void {
    if (button !== 0) return;
    // The press has given the line the focus, but the next arrow key is meant for the chart. A slip that opens now gives
    // the focus back to what has it here.
    focusChart(currentTarget);
    if (!pressed()) return;
    const { x, y } = pressedAt.current;
    if (yieldsToPan && Math.abs(clientX - x) > Math.abs(clientY - y)) hand.cancel();
    else drop();
  }

  function onKeyDown(event: KeyboardEvent): void {
    const direction = ARROWS[event.key];
    if (direction) hand.nudge(line, direction * (event.shiftKey ? 100 : event.altKey ? 1 : 10), scale);
    else if (event.key === "Enter" && hand.dragOf(line)) drop();
    else if (event.key === "Escape" && hand.dragOf(line)) hand.cancel();
    else return;
    claimKey(event);
  }

  return (
    <g
      ref={slider}
      className={`line-slider ${className}`}
      role="slider"
      tabIndex={0}
      aria-label={name}
      aria-orientation="vertical"
      aria-valuemin={Math.min(scale.lo, price)}
      aria-valuemax={Math.max(scale.hi, price)}
      aria-valuenow={price}
      aria-valuetext={line.note?.(price) ?? formatNumber(price, scale.digits)}
      onPointerDown={press}
      onPointerMove={pull}
      onPointerUp={release}
      // A press for the menu doesn't give the line the focus at all.
      onMouseDown={(event) => event.button !== 0 && event.preventDefault()}
      // After a release there is no drag any more: this is a pointer that was cancelled or taken away.
      onLostPointerCapture={() => pressed() && hand.cancel()}
      onKeyDown={onKeyDown}
      onBlur={() => hand.dragOf(line) && !pressed() && hand.cancel()}
    >
      <title>{tip}</title>
      {children}
    </g>
  );
}

interface HitLineProps {
  y: number;
  from?: number;
  to: number;
  width?: number;
}

/** The invisible width of a line that takes the pointer, and the stroke that shows when it has. */
export function HitLine({ y, from = 0, to, width = HIT_LINE_H }: HitLineProps) {
  return (
    <>
      <rect className="line-hit" x={from} y={y - width / 2} width={to - from} height={width} />
      <rect className="line-glow" x={from} y={Math.round(y) - 2} width={to - from} height={5} />
    </>
  );
}
