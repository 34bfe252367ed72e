import { useEffect, useEffectEvent, useState } from "react";
import { isMenuOnTop } from "../../base/widgets/layers.ts";
import { usePinState } from "../../pin/state.ts";
import { holdUndoOffers, stopGuide } from "../guide/guide.ts";
import { clearHighlightAfter } from "../guide/pointer.ts";
import { type AiGuideState, guide, isBarShown, isNotice } from "../guide/state.ts";
import { onUserClick } from "../guide/user-click.ts";
import { escapeStops, readByUser, readUndoOffers, stopByUser } from "../guide/user-stop.ts";
import { AiBar, StoppedAiBar } from "./bar.tsx";
import { AiCursor } from "./cursor.tsx";

const AFTER_CLICK_MS = 160;

/** From a change of the bars to a press that takes it into account. */
const AIM_MS = 1000;

/**
 * False right after an AI or a button has come into the place of another: the hand that is there, or on its way, means what
 * stood there.
 */
function useSteady(state: AiGuideState): boolean {
  const { who, ask, undo, hold, stopped } = state;
  const bar = isBarShown(state) && [who, ask?.at, undo, Boolean(hold), isNotice(state)];
  const places = JSON.stringify([bar, stopped.map(({ by, session }) => [by, session])]);
  const [seen, setSeen] = useState("");
  useEffect(() => {
    const timer = setTimeout(() => setSeen(places), AIM_MS);
    return () => clearTimeout(timer);
  }, [places]);
  return seen === places;
}

/** Heard before all else, wherever the keyboard is. It closes at most a menu then: a form might go that its user was writing in. */
function useEscape(end: () => unknown): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== "Escape" || !event.isTrusted || !escapeStops()) return;
    if (!isMenuOnTop()) event.preventDefault();
    void end();
  });
  useEffect(() => {
    addEventListener("keydown", press, true);
    return () => removeEventListener("keydown", press, true);
  }, []);
}

function Shown({ state, steady }: { state: AiGuideState; steady: boolean }) {
  const { target } = state;
  // What has only just become a notice is still stopped.
  const isDone = steady && isNotice(state);
  const end = isDone ? readByUser : stopByUser;
  useEscape(end);
  useEffect(() => target && onUserClick(target, () => clearHighlightAfter(AFTER_CLICK_MS)), [target]);
  return (
    <>
      <AiBar state={state} steady={steady} isDone={isDone} onEnd={end} />
      <AiCursor state={state} />
    </>
  );
}

/** Shows an AI that points at the window or operates it, for as long as it does. */
export function AiOverlay() {
  const state = guide.use();
  const { on, stopped } = state;
  const locked = usePinState()?.locked === true;
  const steady = useSteady(state);
  useEffect(() => {
    // Behind the lock nobody could watch or stop the AI.
    if (on && locked) stopGuide(false, "goes on");
  }, [on, locked]);
  useEffect(() => (locked ? holdUndoOffers() : undefined), [locked]);
  useEffect(() => void readUndoOffers().catch(reportError), []);
  return (
    <>
      {/* First, so that no other bar moves its stop from under the hand. */}
      {isBarShown(state) && <Shown state={state} steady={steady} />}
      {stopped.map((one) => (
        <StoppedAiBar key={`${one.by} ${one.session}`} stopped={one} steady={steady} />
      ))}
    </>
  );
}
