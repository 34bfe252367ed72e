/** The terminal takes what is typed by an event; its emulator has no field that a value could be set in. */
export const inTerminal = (element: Element): boolean => element.closest(".tm-body") !== null;

/** The panel turns every control character of a text into a blank: only a key can send a line off. */
export function typeIntoTerminal(element: Element, detail: string | { key: string }): void {
  element.closest(".tm-body")?.dispatchEvent(new CustomEvent("zuv-term-type", { detail }));
}
