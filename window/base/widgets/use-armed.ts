import { useEffect, useState } from "react";
import { behindLock } from "./layers.ts";
import { AGAIN_MS, lastPressedAt } from "./single-press.ts";

const SOON_MS = 500;
/** A view that counted sooner would take no notice of a press right where the one before it was. */
const REST_MS = AGAIN_MS;
/** However the hand goes on pressing, by now it means this view. */
const SEEN_MS = 3000;
/** An unsteady hand that presses one place again and again strays this far. */
const SAME_PX = 24;

/** What brought the view: the user's own press, or nothing that they did. */
type Opened = "by a press" | "by itself";

/**
 * Calls `arm` soon after the view has appeared, for a hand that has gone on to it. One that still rests where it pressed may
 * press there again, since the view was slow to come: it has to pause first.
 */
function armForHand(arm: () => void): () => void {
  const pressed = lastPressedAt();
  const end = new AbortController();
  let isSoon = true;
  let rests = pressed !== undefined;
  const soon = setTimeout(() => {
    isSoon = false;
    if (!rests) arm();
  }, SOON_MS);
  let timer = rests ? setTimeout(arm, REST_MS) : undefined;
  const on = (kind: "pointermove" | "pointerdown", hear: (event: PointerEvent) => void) =>
    document.addEventListener(kind, hear, { capture: true, signal: end.signal });
  on("pointermove", ({ clientX, clientY }) => {
    if (!pressed || Math.hypot(clientX - pressed.x, clientY - pressed.y) <= SAME_PX) return;
    rests = false;
    if (!isSoon) arm();
  });
  on("pointerdown", () => {
    if (!rests) return;
    clearTimeout(timer);
    timer = setTimeout(arm, REST_MS);
  });
  return () => {
    clearTimeout(soon);
    clearTimeout(timer);
    end.abort();
  };
}

/**
 * False for a moment after the view appears: a press that was meant for what stood there before must send nothing. One
 * that opens by itself may come under a hand that is clicking away at something else, so it waits until that rests, but
 * never for long. What the lock gives back appears anew.
 */
export function useArmed(opened: Opened = "by a press", atOnce = false): boolean {
  const [armed, setArmed] = useState(atOnce);
  const isBehind = behindLock.use();
  useEffect(() => {
    if (isBehind) return setArmed(atOnce);
    const arm = () => setArmed(true);
    if (opened === "by a press") return armForHand(arm);
    const seen = setTimeout(arm, SEEN_MS);
    let timer = setTimeout(arm, REST_MS);
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(arm, REST_MS);
    };
    document.addEventListener("pointerdown", wait, true);
    return () => {
      clearTimeout(seen);
      clearTimeout(timer);
      document.removeEventListener("pointerdown", wait, true);
    };
  }, [opened, atOnce, isBehind]);
  return armed;
}
