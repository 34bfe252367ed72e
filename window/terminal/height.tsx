/*
 * Keeps the height of the panel docked under the chart as a stored number of pixels, and changes
 * it by dragging, by the arrow keys or by a double-click on the grip. A drag lives in state alone
 * and is stored once, when the pointer is let go. A maximised height is derived by CSS and not
 * stored.
 */
import { type KeyboardEvent, type PointerEvent, type RefObject, useRef, useState } from "react";
import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import { stored } from "../base/state/stored.ts";

export const LEAST_HEIGHT = 160;
const USUAL_HEIGHT = 280;
/** What the chart keeps above a panel that is dragged up, and above one that is maximised. */
const KEPT = { dragged: 140, maximised: 120 };
const STEPS: Record<string, number> = { ArrowUp: 24, ArrowDown: -24 };

const storedHeight = stored("zuv.term.h", z.number().min(LEAST_HEIGHT), USUAL_HEIGHT);

/** The height of the panel under the chart, and the grip that changes it. */
export function useDockedHeight(panel: RefObject<HTMLElement | null>) {
  const kept = storedHeight.use();
  const [dragged, setDragged] = useState<number>();
  const [maximised, setMaximised] = useState(false);
  // Set for the length of a drag, so that moves over an idle grip do nothing. `most` is measured
  // at the start and not again.
  const drag = useRef<{ y: number; from: number; most: number }>(undefined);

  // The lower bound matches the stored value's schema. Maximised is dropped too, or the new height
  // would stay hidden behind it.
  const keep = (height: number) => {
    storedHeight.set(Math.max(LEAST_HEIGHT, height));
    setMaximised(false);
  };
  const begin = (event: PointerEvent) => {
    const element = panel.current;
    if (!element?.parentElement || event.button !== 0) return;
    event.preventDefault();
    // With the pointer captured, moves arrive after it has left the thin grip, and losing the
    // capture ends the drag.
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = {
      y: event.clientY,
      from: element.offsetHeight,
      most: element.parentElement.clientHeight - KEPT.dragged,
    };
  };
  const move = ({ clientY }: PointerEvent) => {
    if (!drag.current) return;
    const { y, from, most } = drag.current;
    // From 280 px, a pointer going from y 600 to 500 gives 280 + 600 - 500 = 380. In a low window
    // `most` may fall under 160; the outer `Math.max` then wins.
    setDragged(Math.max(LEAST_HEIGHT, Math.min(most, Math.round(from + y - clientY))));
  };
  const end = () => {
    // A press without a move leaves `dragged` undefined, so a mere click stores nothing and a
    // maximised panel stays so.
    if (dragged !== undefined) keep(dragged);
    drag.current = undefined;
    setDragged(undefined);
  };
  const step = (event: KeyboardEvent) => {
    if (!(event.key in STEPS)) return;
    event.preventDefault();
    event.stopPropagation();
    // Steps count from the stored height, also while maximised: 170 less 24 is 146, which `keep`
    // raises to 160.
    keep(kept + STEPS[event.key]);
  };

  return {
    height: dragged ?? (maximised ? `calc(100% - ${KEPT.maximised}px)` : kept),
    maximised,
    setMaximised,
    grip: (
      // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
      <div
        className="panel-frame-grip"
        role="separator"
        tabIndex={0}
        aria-label={t("Ubah tinggi terminal")}
        aria-orientation="horizontal"
        aria-valuemin={LEAST_HEIGHT}
        aria-valuemax={Math.max(innerHeight, kept)}
        aria-valuenow={dragged ?? kept}
        onPointerDown={begin}
        onPointerMove={move}
        onLostPointerCapture={end}
        onKeyDown={step}
        onDoubleClick={() => keep(USUAL_HEIGHT)}
      />
    ),
  };
}
