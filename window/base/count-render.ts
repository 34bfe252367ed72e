/** Counts a render, if somebody who inspects the window has put `__zuvRenders` on the page. */
export function countRender(name: "market" | "chart" | "study" | "row"): void {
  const counts = (globalThis as { __zuvRenders?: Record<string, number> }).__zuvRenders;
  if (counts) counts[name] = (counts[name] ?? 0) + 1;
}
