import { useEffect, useState } from "react";

const SOON_MS = 500;
/** The least time in which anybody sees that something has come under the hand. */
const REST_MS = 1000;
/** However the hand goes on pressing, by now it means this view. */
const SEEN_MS = 3000;

/** What brought the view: the user's own press, or nothing that they did. */
type Opened = "by a press" | "by itself";

/**
 * False for a moment after the view appears: a press that was meant for what stood there before must send nothing. One
 * that opens by itself may come under a hand that is clicking away at something else, so it waits until that rests, but
 * never for long.
 */
export function useArmed(opened: Opened = "by a press", atOnce = false): boolean {
  const [armed, setArmed] = useState(atOnce);
  useEffect(() => {
    const arm = () => setArmed(true);
    if (opened === "by a press") {
      const timer = setTimeout(arm, SOON_MS);
      return () => clearTimeout(timer);
    }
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
  }, [opened]);
  return armed;
}
