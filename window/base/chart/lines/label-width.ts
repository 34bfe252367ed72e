const MARGINS = 16;
const WIDTHS_MAX = 1000;
let ruler: OffscreenCanvasRenderingContext2D | undefined;
/** Kept, since lines that lie close together each ask for the widths of all the others. */
const widths = new Map<string, number>();

function measure(label: string): number {
  if (!ruler) {
    ruler = new OffscreenCanvas(1, 1).getContext("2d")!;
    ruler.font = `600 11px ${getComputedStyle(document.body).fontFamily}`;
    document.fonts.addEventListener("loadingdone", () => widths.clear());
  }
  return Math.ceil(ruler.measureText(label.replace(/\d/g, "0")).width);
}

/** The width of a line's painted label. All digits count alike, so that nothing beside a running profit moves. */
export function textWidth(label: string): number {
  if (widths.size >= WIDTHS_MAX) widths.clear();
  const width = widths.get(label) ?? measure(label);
  widths.set(label, width);
  return width;
}

/** The room that the label takes. */
export const labelWidth = (label: string): number => textWidth(label) + MARGINS;
