import { mapRoot } from "./dialogs.ts";

/** Not what lies behind the lock. */
export const isShown = (element: Element): boolean =>
  element.getClientRects().length > 0 && !element.closest("[inert]");

/** What can be read on the screen, for searching in. */
export function pageText(): string {
  // biome-ignore lint/performance/useDomNodeTextContent: only what is rendered counts
  return mapRoot().root.innerText.replace(/\s+/g, " ").toLowerCase();
}
