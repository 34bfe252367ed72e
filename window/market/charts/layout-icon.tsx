import { chartLayoutCells } from "../../../shared/chart-layouts.ts";

/** A small picture of how a layout divides the area. */
export function LayoutIcon({ lay, width, height }: { lay: string; width: number; height: number }) {
  // On whole pixels, so that the lines are sharp.
  const x = (share: number) => Math.round(share * (width - 1)) + 0.5;
  const y = (share: number) => Math.round(share * (height - 1)) + 0.5;
  const lines = chartLayoutCells(lay).map(
    (cell) =>
      (cell.x > 0 ? `M${x(cell.x)} ${y(cell.y)}V${y(cell.y + cell.height)}` : "") +
      (cell.y > 0 ? `M${x(cell.x)} ${y(cell.y)}H${x(cell.x + cell.width)}` : ""),
  );
  return (
    <svg className="icon" width={width} height={height} fill="none" stroke="currentColor" aria-hidden="true">
      <rect x={0.5} y={0.5} width={width - 1} height={height - 1} rx={2} />
      <path d={lines.join("")} />
    </svg>
  );
}
