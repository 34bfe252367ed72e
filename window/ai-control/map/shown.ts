import { mapRoot } from "./dialogs.ts";

/** Whether the element is drawn and not behind the lock. */
export const isShown = (element: Element): boolean =>
  element.getClientRects().length > 0 && !element.closest("[inert]");

// biome-ignore lint/performance/useDomNodeTextContent: only what is rendered counts
const textIn = (element: HTMLElement) => element.innerText.replace(/\s+/g, " ").trim().toLowerCase();

/** What can be read on the screen, for searching in. The chat doesn't count: there its user has named what is searched for. */
export function pageText(): string {
  const { root } = mapRoot();
  const chat = root.querySelector<HTMLElement>("[data-ai-region=chat]");
  return chat && isShown(chat) ? textIn(root).replace(textIn(chat), () => "\n") : textIn(root);
}
