import { useLayoutEffect, useRef, useState } from "react";
import { OnTop } from "../../base/widgets/on-top.tsx";
import { keepBarsOff } from "../../base/widgets/work-bars.tsx";
import { glideMs } from "../guide/pointer.ts";
import type { AiGuideState } from "../guide/state.ts";
import { AiCallout } from "./callout.tsx";
import { type Box, ringAround, trailOf } from "./geometry.ts";
import { type Aim, useAim } from "./use-aim.ts";
import "./cursor.css";

const GLIDE_EASING = "cubic-bezier(0.22, 0.8, 0.2, 1)";
/** Nearer to the window's edge than this, the name tag goes to the cursor's other side. */
const TAG_ROOM = { right: 150, below: 48 };

interface WayProps {
  aim: Aim;
  glide: number;
}

function Ring({ box }: { box: Box }) {
  const { x, y, w, h } = ringAround(box);
  return <div className="ai-ring" aria-hidden="true" style={{ left: x, top: y, width: w, height: h }} />;
}

function Trail({ aim: { from, point }, glide }: WayProps) {
  const trail = glide > 0 && trailOf(from, point);
  if (!trail) return null;
  const style = { left: from.x, top: from.y, width: trail.length, rotate: `${trail.angle}rad` };
  return <div className="ai-trail" aria-hidden="true" style={style} />;
}

/** Made anew for each move. */
function Arrow({ aim: { from, point, box }, glide, state }: WayProps & { state: AiGuideState }) {
  const cursor = useRef<HTMLDivElement>(null);
  const [clickAtStart] = useState(state.click);
  const pressed = state.click !== clickAtStart;
  useLayoutEffect(() => {
    // The animation has no end keyframe, so it ends wherever the target is by then.
    const start = { translate: `${from.x}px ${from.y}px`, offset: 0 };
    const way = cursor.current?.animate([start], { duration: glide, easing: GLIDE_EASING });
    return () => way?.cancel();
  }, [from, glide]);
  // It rests where it has pressed. What it only pointed at is gone or out of sight, and something else stands there.
  if (!box && !pressed) return null;
  return (
    <div
      ref={cursor}
      className="ai-cursor"
      aria-hidden="true"
      data-quiet={box && state.text ? "1" : undefined}
      data-pressed={pressed || undefined}
      data-tag-left={innerWidth - point.x < TAG_ROOM.right || undefined}
      data-tag-above={innerHeight - point.y < TAG_ROOM.below || undefined}
      style={{ translate: `${point.x}px ${point.y}px` }}
    >
      {glide > 0 && (pressed || (box && state.click === 0)) && (
        <i key={`ripple ${state.click}`} className="ai-ripple" />
      )}
      <svg key={state.click} viewBox="0 0 22 22" aria-hidden="true">
        <path d="M2 2l17 6.6-7.4 3-3 7.4z" />
      </svg>
      <span>{state.label}</span>
    </div>
  );
}

/** Lies over the whole window and lets the pointer through: the frame, and the AI's cursor with what it marks and says. */
export function AiCursor({ state }: { state: AiGuideState }) {
  const layer = useRef<HTMLDivElement>(null);
  const aim = useAim(state.target, state.move);
  const glide = glideMs(state.cursor);
  const { target } = state;
  const box = aim?.box;
  useLayoutEffect(() => layer.current?.style.setProperty("--glide", `${glide}ms`), [glide]);
  useLayoutEffect(() => {
    if (box && target)
      return keepBarsOff(target, layer.current?.querySelectorAll(".ai-ring, .ai-callout[data-side]") ?? []);
  }, [box, target]);
  return (
    <OnTop always ref={layer} className="ai-layer" data-ai-overlay data-still={glide === 0 ? "1" : undefined}>
      <div className="ai-frame" aria-hidden="true" />
      {aim && (
        <div key={aim.move}>
          {box && <Ring box={box} />}
          {box && <Trail aim={aim} glide={glide} />}
          {box && state.text && <AiCallout state={state} box={box} />}
          {state.cursor !== "off" && <Arrow aim={aim} glide={glide} state={state} />}
        </div>
      )}
    </OnTop>
  );
}
