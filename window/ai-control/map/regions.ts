import { structuralRole } from "./roles.ts";

export const UI_REGIONS = [
  "dialog",
  "rail",
  "topbar",
  "terminal",
  "chat",
  "chart-toolbar",
  "draw-tools",
  "chart-range",
  "side-panel",
  "settings-nav",
  "settings",
  "content",
];

/** It holds for one call. */
export type RegionMemo = Map<Element, string | undefined>;

function ownRegion(element: Element): string | undefined {
  if (structuralRole(element) === "dialog") return "dialog";
  return element.getAttribute("data-ai-region") ?? (element.id === "content" ? "content" : undefined);
}

/** The part of the window that an element lies in: the nearest one that names itself. */
export function regionOf(element: Element | null, memo: RegionMemo = new Map()): string | undefined {
  if (!element || element === document.body) return undefined;
  if (memo.has(element)) return memo.get(element);
  const region = ownRegion(element) ?? regionOf(element.parentElement, memo);
  memo.set(element, region);
  return region;
}
