/** Tells of the user's own clicks on an element, never of an AI's. Answers how to stop. */
export function onUserClick(element: Element, tell: () => void): () => void {
  const listener = (event: Event) => event.isTrusted && event.composedPath().includes(element) && tell();
  document.addEventListener("click", listener, true);
  return () => document.removeEventListener("click", listener, true);
}
