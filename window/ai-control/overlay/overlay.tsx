import { useEffect } from "react";
import { usePinState } from "../../pin/state.ts";
import { holdUndoOffers, stopGuide } from "../guide/guide.ts";
import { clearHighlightAfter } from "../guide/pointer.ts";
import { type AiGuideState, guide } from "../guide/state.ts";
import { onUserClick } from "../guide/user-click.ts";
import { escapeStops, stopByUser } from "../guide/user-stop.ts";
import { AiBar, StoppedAiBar } from "./bar.tsx";
import { AiCursor } from "./cursor.tsx";

const AFTER_CLICK_MS = 160;

/** Heard before all else, wherever the keyboard is. It closes nothing then: a form might go that its user was writing in. */
function stopOnEscape(): () => void {
  const press = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || !event.isTrusted || !escapeStops()) return;
    event.preventDefault();
    void stopByUser();
  };
  addEventListener("keydown", press, true);
  return () => removeEventListener("keydown", press, true);
}

function Shown({ state }: { state: AiGuideState }) {
  const { target } = state;
  useEffect(stopOnEscape, []);
  useEffect(() => target && onUserClick(target, () => clearHighlightAfter(AFTER_CLICK_MS)), [target]);
  return (
    <>
      <AiBar state={state} />
      <AiCursor state={state} />
    </>
  );
}

/** Shows an AI that points at the window or operates it, for as long as it does. */
export function AiOverlay() {
  const state = guide.use();
  const { on, stopped } = state;
  const locked = usePinState()?.locked === true;
  useEffect(() => {
    // Behind the lock nobody could watch or stop the AI.
    if (on && locked) stopGuide(false, "here");
  }, [on, locked]);
  useEffect(() => (locked ? holdUndoOffers() : undefined), [locked]);
  return (
    <>
      {stopped.map((one) => (
        <StoppedAiBar key={`${one.by} ${one.session}`} stopped={one} />
      ))}
      {on && <Shown state={state} />}
    </>
  );
}
