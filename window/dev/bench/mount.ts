import "../../base/tokens.css";
import "../../base/base.css";
import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";

export const pageBox = (): HTMLElement => document.getElementById("root")!;

export function mount(content: ReactNode): void {
  flushSync(() => createRoot(pageBox()).render(content));
}

/** From now on, counts each canvas' paints: every paint of a chart begins by clearing it. */
export function countPaints(): Map<HTMLCanvasElement, number> {
  const counts = new Map<HTMLCanvasElement, number>();
  const { clearRect } = CanvasRenderingContext2D.prototype;
  CanvasRenderingContext2D.prototype.clearRect = function (...area) {
    counts.set(this.canvas, (counts.get(this.canvas) ?? 0) + 1);
    clearRect.apply(this, area);
  };
  return counts;
}
