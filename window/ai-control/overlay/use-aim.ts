import { useLayoutEffect, useState } from "react";
import type { Point } from "../../base/widgets/floating.tsx";
import { topModal } from "../../base/widgets/layers.ts";
import { cutOff } from "../guide/in-view.ts";
import { clearHighlight } from "../guide/pointer.ts";
import { guideNow, setGuide } from "../guide/state.ts";
import { meaningOf } from "../map/told.ts";
import { type Box, cursorPoint } from "./geometry.ts";

/** Where the cursor is headed, and from where. */
export interface Aim {
  move: number;
  from: Point;
  /** It stays when the target goes. */
  point: Point;
  /** The target, while it can be seen. */
  box?: Box;
}

const FIRST_START_RISE = 90;
const firstStart = (): Point => ({ x: innerWidth / 2, y: innerHeight - FIRST_START_RISE });

/** None behind a dialog, or scrolled away: a ring there would mark something else. */
function boxOf(target: Element): Box | undefined {
  const { x, y, width, height } = target.getBoundingClientRect();
  const middle = new DOMRect(x + width / 2, y + height / 2);
  if (width + height === 0 || topModal()?.contains(target) === false || cutOff(target, middle)) return undefined;
  return { x: Math.round(x), y: Math.round(y), w: Math.round(width), h: Math.round(height) };
}

function aimedAt(box: Box | undefined, move: number, before: Aim | undefined): Aim | undefined {
  if (!box) return before && { ...before, box };
  const from = before?.move === move ? before.from : (before?.point ?? firstStart());
  return { move, from, point: cursorPoint(box), box };
}

/**
 * Whether a press on the target acts on something else than when the AI pointed at it, as after a change of the symbol. What
 * the user types into it as they were told is no such change.
 */
function meansOther(target: Element): boolean {
  const { meant } = guideNow();
  const now = meaningOf(target);
  if (meant === undefined || meant === now) return false;
  const isTypedIn = target === document.activeElement && target.matches("input, textarea");
  if (isTypedIn) setGuide({ meant: now });
  return !isTypedIn;
}

/** Follows the target from frame to frame. None until a first one was seen. */
export function useAim(target: Element | undefined, move: number): Aim | undefined {
  const [aim, setAim] = useState<Aim>();
  useLayoutEffect(() => {
    let frame = 0;
    let kept: string | undefined;
    const measure = () => {
      if (target && (!target.isConnected || meansOther(target))) return clearHighlight();
      const box = target && boxOf(target);
      const now = JSON.stringify(box ?? null);
      if (now !== kept) setAim((before) => aimedAt(box, move, before));
      kept = now;
      if (target) frame = requestAnimationFrame(measure);
    };
    measure();
    return () => cancelAnimationFrame(frame);
  }, [target, move]);
  return aim;
}
