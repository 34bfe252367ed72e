/** Adds one to a count that whoever inspects the window from outside has put on the page; else does nothing. */
export function countRender(name: "market" | "chart" | "study" | "row"): void {
  const counts = (globalThis as { __zuvRenders?: Record<string, number> }).__zuvRenders;
  if (counts) counts[name] = (counts[name] ?? 0) + 1;
}
