import type { ReactNode } from "react";
import { ICONS, type IconName } from "../../widgets/icons.tsx";
import { isSecondPress } from "../../widgets/single-press.ts";
import type { PagePoint } from "../geometry.ts";
import { claimKey, keepFromPlot } from "../view/pointer.ts";

const BY_KEYS: PagePoint = { clientX: 0, clientY: 0 };

interface PlotButtonProps {
  name: string;
  tip: string;
  className: string;
  /** Given for one that opens a list. */
  expanded?: boolean;
  onPress(at: PagePoint, button: Element): void;
  children: ReactNode;
}

/** A button among the chart's shapes. Presses on it don't reach the plot. */
export function PlotButton({ name, tip, className, expanded, onPress, children }: PlotButtonProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: SVG has no buttons
    <g
      className={`plot-button ${className}`}
      role="button"
      tabIndex={0}
      aria-label={name}
      aria-expanded={expanded}
      onPointerDown={keepFromPlot}
      onClick={(event) => {
        event.stopPropagation();
        // A second press would act again, perhaps on the line that has taken this one's place.
        if (!isSecondPress(event)) onPress({ clientX: event.clientX, clientY: event.clientY }, event.currentTarget);
      }}
      onKeyDown={(event) => {
        if (event.key !== "Enter" && event.key !== " ") return;
        claimKey(event);
        if (!event.repeat) onPress(BY_KEYS, event.currentTarget);
      }}
    >
      <title>{tip}</title>
      {children}
    </g>
  );
}

const ICON_PX = 14;

/** One of the window's icons, centred on a point. */
export function PlotIcon({ name, x, y }: { name: IconName; x: number; y: number }) {
  const place = `translate(${x - ICON_PX / 2} ${y - ICON_PX / 2}) scale(${ICON_PX / 24})`;
  return <path className="plot-icon" d={ICONS[name]} transform={place} />;
}

interface PlotBoxProps {
  x: number;
  y: number;
  width: number;
  height?: number;
  round?: number;
}

/** A box with a crisp edge of one pixel, about the height `y`. */
export function PlotBox({ x, y, width, height = 18, round = 4 }: PlotBoxProps) {
  const top = Math.round(y) - height / 2;
  return (
    <rect className="plot-box" x={Math.round(x) + 0.5} y={top + 0.5} width={width - 1} height={height - 1} rx={round} />
  );
}
