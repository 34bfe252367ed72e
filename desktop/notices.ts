import type { Window } from "./window.ts";

interface Notice {
  title: string;
  body: string;
  /** It takes the place of the last one with the same. */
  tag?: string;
  /** Where it takes that place, it does so without a sound. */
  quiet?: boolean;
  onClick?: () => void;
}

/** A notice may be clicked long after it came, out of the system's list of them. */
const KEPT = 24 * 3600 * 1000;

/** Shows a desktop notice through the window's page, also while the window is minimised. */
export function showNotice(window: Window, { title, body, tag, quiet, onClick }: Notice): void {
  // The call stays open for as long as the notice lives: that also keeps the page from forgetting it.
  const script = `new Promise((resolve) => {
    const notice = new Notification(${JSON.stringify(title)}, ${JSON.stringify({ body, ...(tag && { tag, renotify: !quiet }) })});
    notice.onclick = () => { notice.close(); resolve("clicked"); };
    notice.onerror = () => resolve("refused");
  })`;
  window.run(script, KEPT).then(
    (end) => end === "clicked" && onClick?.(),
    // The page was loaded anew or the program ends: the notice can't be clicked any more.
    () => {},
  );
}
