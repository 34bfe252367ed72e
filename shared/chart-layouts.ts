/**
 * How the chart area is divided, as text: "x" is one chart, "c(…)" puts its children side by side, "r(…)" stacks them.
 * Charts are numbered in the order of their "x". These texts are stored, and compared letter for letter.
 */

export const SINGLE_CHART = "x";
export const MAX_CHARTS = 16;

/** The first of each row is the default for that many charts. */
export const chartLayoutsByCount: ReadonlyMap<number, readonly string[]> = new Map([
  [1, ["x"]],
  [2, ["c(x,x)", "r(x,x)"]],
  [3, ["c(x,x,x)", "r(x,x,x)", "c(x,r(x,x))", "c(r(x,x),x)", "r(x,c(x,x))", "r(c(x,x),x)"]],
  [
    4,
    [
      "r(c(x,x),c(x,x))",
      "r(x,x,x,x)",
      "c(x,x,x,x)",
      "c(x,r(x,x,x))",
      "c(r(x,x,x),x)",
      "r(x,c(x,x,x))",
      "r(c(x,x,x),x)",
      "c(x,x,r(x,x))",
      "c(r(x,x),x,x)",
      "r(x,x,c(x,x))",
      "c(x,r(x,c(x,x)))",
      "r(x,c(x,r(x,x)))",
    ],
  ],
  [
    5,
    [
      "r(x,c(x,x,x,x))",
      "c(x,x,x,x,x)",
      "r(x,x,x,x,x)",
      "c(x,r(x,x,x,x))",
      "c(r(x,x,x,x),x)",
      "r(c(x,x),c(x,x,x))",
      "r(c(x,x,x),c(x,x))",
      "r(c(x,x,x,x),x)",
      "c(x,x,r(x,x,x))",
      "c(r(x,x,x),x,x)",
      "c(x,r(c(x,x),c(x,x)))",
      "r(c(x,r(x,x)),c(x,x))",
    ],
  ],
  [
    6,
    [
      "r(c(x,x,x),c(x,x,x))",
      "c(x,x,x,x,x,x)",
      "r(x,x,x,x,x,x)",
      "r(c(x,x),c(x,x),c(x,x))",
      "r(c(x,x),c(x,x,x,x))",
      "r(c(x,x,x,x),c(x,x))",
      "r(c(x,r(x,x)),c(x,x,x))",
      "c(x,r(c(x,x),c(x,x)),x)",
    ],
  ],
  [7, ["r(c(x,x,x),c(x,x,x,x))", "c(x,x,x,x,x,x,x)", "c(x,r(x,x,x,x,x,x))", "r(c(x,r(x,x)),c(x,x,x,x))"]],
  [
    8,
    [
      "r(c(x,x,x,x),c(x,x,x,x))",
      "r(c(x,x),c(x,x),c(x,x),c(x,x))",
      "c(x,x,x,x,x,x,x,x)",
      "r(x,x,x,x,x,x,x,x)",
      "r(c(x,r(x,x,x)),c(x,x,x,x))",
    ],
  ],
  [9, ["r(c(x,x,x),c(x,x,x),c(x,x,x))", "r(c(x,x,x,x),c(x,x,x,x,x))", "c(x,x,x,x,x,x,x,x,x)", "r(x,x,x,x,x,x,x,x,x)"]],
  [10, ["r(c(x,x,x,x,x),c(x,x,x,x,x))", "c(x,x,x,x,x,x,x,x,x,x)", "r(x,x,x,x,x,x,x,x,x,x)"]],
  [
    12,
    [
      "r(c(x,x,x,x,x,x),c(x,x,x,x,x,x))",
      "r(c(x,x,x,x),c(x,x,x,x),c(x,x,x,x))",
      "r(c(x,x,x),c(x,x,x),c(x,x,x),c(x,x,x))",
    ],
  ],
  [14, ["r(c(x,x,x,x,x,x,x),c(x,x,x,x,x,x,x))"]],
  [16, ["r(c(x,x,x,x,x,x,x,x),c(x,x,x,x,x,x,x,x))", "r(c(x,x,x,x),c(x,x,x,x),c(x,x,x,x),c(x,x,x,x))"]],
]);

/** Not every number of charts has a layout. */
export const CHART_COUNTS: readonly number[] = [...chartLayoutsByCount.keys()];

const LAYOUTS: ReadonlySet<unknown> = new Set([...chartLayoutsByCount.values()].flat());

export const isChartLayout = (value: unknown): value is string => LAYOUTS.has(value);

export const layoutChartCount = (layout: string): number => layout.split("x").length - 1;

/** The default layout of as many charts as there can be, up to `n`. */
export const layoutForCount = (n: number): string =>
  [...chartLayoutsByCount].findLast(([count]) => count <= n)?.[1][0] ?? SINGLE_CHART;

export interface ChartLayoutNode {
  d: "r" | "c";
  kids: ChartLayoutPart[];
}

export type ChartLayoutPart = ChartLayoutNode | "x";

/** Only for what `isChartLayout` accepts. */
export function parseChartLayout(layout: string): ChartLayoutPart {
  let at = 0;
  function part(): ChartLayoutPart {
    const d = layout[at++];
    if (d !== "r" && d !== "c") return "x";
    const kids: ChartLayoutPart[] = [];
    // A child follows the opening bracket and each comma.
    while (at < layout.length && layout[at++] !== ")") kids.push(part());
    return { d, kids };
  }
  return part();
}

/** In fractions of the whole area. */
interface LayoutCell {
  x: number;
  y: number;
  width: number;
  height: number;
}

function cellsOf(part: ChartLayoutPart, area: LayoutCell): LayoutCell[] {
  if (part === "x") return [area];
  const { x, y, width, height } = area;
  const n = part.kids.length;
  return part.kids.flatMap((kid, i) =>
    cellsOf(
      kid,
      part.d === "c"
        ? { x: x + (width * i) / n, y, width: width / n, height }
        : { x, y: y + (height * i) / n, width, height: height / n },
    ),
  );
}

/** One for each chart, every split shared evenly: for small pictures of a layout. */
export const chartLayoutCells = (layout: string): LayoutCell[] =>
  cellsOf(parseChartLayout(layout), { x: 0, y: 0, width: 1, height: 1 });

/** A single chart beside a group of them is the main one, and gets more room. */
export function splitWeights({ kids }: ChartLayoutNode): number[] {
  const mixed = kids.some((kid) => kid !== "x");
  return kids.map((kid) => (mixed && kid === "x" ? 1.5 : 1));
}
