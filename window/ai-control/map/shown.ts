import { mapRoot } from "./dialogs.ts";

/** Whether the element is drawn and not behind the lock. */
export const isShown = (element: Element): boolean =>
  element.getClientRects().length > 0 && !element.closest("[inert]");

/** What can be read on the screen, for searching in. */
export function pageText(): string {
  // biome-ignore lint/performance/useDomNodeTextContent: only what is rendered counts
  return mapRoot().root.innerText.replace(/\s+/g, " ").toLowerCase();
}
