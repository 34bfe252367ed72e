const MARGINS = 16;
let ruler: OffscreenCanvasRenderingContext2D | undefined;

/** The room that a line's painted label takes. Every digit counts alike, so that buttons stand still beside a profit. */
export function labelWidth(label: string): number {
  if (!ruler) {
    ruler = new OffscreenCanvas(1, 1).getContext("2d")!;
    ruler.font = `600 11px ${getComputedStyle(document.body).fontFamily}`;
  }
  return Math.ceil(ruler.measureText(label.replace(/\d/g, "0")).width) + MARGINS;
}
