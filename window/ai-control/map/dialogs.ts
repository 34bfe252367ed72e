/*
 * Finds the open dialogs and picks the part of the page to map.
 */
import { squeezeText } from "./squeeze.ts";

export function openDialogs(): HTMLElement[] {
  const all = document.querySelectorAll<HTMLElement>("[role=dialog], [role=alertdialog]");
  return [...all].filter((dialog) => !dialog.closest("[hidden], [aria-hidden=true], [inert]"));
}

export function dialogTitle(dialog: Element | null | undefined): string | null {
  if (!dialog) return null;
  // An empty `aria-label` falls through to the first heading.
  const title = dialog.getAttribute("aria-label") || dialog.querySelector("h1, h2, h3")?.textContent;
  return squeezeText(title, 60) || "dialog";
}

/** Behind a modal dialog nothing can be used, so only the dialog is mapped. */
export function mapRoot(): { root: HTMLElement; dialog: string | null } {
  const dialogs = openDialogs();
  // The last modal in page order becomes the root, while the title comes from the last dialog of
  // any kind, so the two can differ.
  const modal = dialogs.findLast((dialog) => dialog.matches("[aria-modal=true], [role=alertdialog]"));
  return { root: modal ?? document.body, dialog: dialogTitle(dialogs.at(-1)) };
}
