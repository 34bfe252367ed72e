/*
 * Turns a list of levels into lines, labels and coloured bands, for any drawing that can say which
 * price a level has. The levels are walked in order, each band reaching back to the level before
 * it.
 */
import { formatNumber } from "../../../base/format.ts";
import type { View } from "../kind.ts";
import { fibLevelColor } from "./fib-levels.ts";
import { across, line, nearX, nearY, rectangle, withinY } from "./paths.ts";
import type { Label, Path, Picture } from "./picture.ts";

interface Ladder {
  levels: readonly number[];
  priceOf(level: number): number;
  left: number;
  right: number;
}

/** The levels of a Fibonacci drawing with the bands between them, and a dashed path through its points. */
export function fibLadder({ at, geo, set, fibColors }: View, { levels, priceOf, left, right }: Ladder): Picture {
  // When the whole span lies off one side, both ends are brought to the same x, and no level is
  // drawn.
  const [from, to] = [nearX(geo, left), nearX(geo, right)];
  const bands: Path[] = [];
  const lines: Path[] = [];
  const labels: Label[] = [];
  let before: number | undefined;
  levels.forEach((level, position) => {
    const price = priceOf(level);
    const y = nearY(geo, geo.y(price));
    // A logarithmic scale has no place for a level at or below zero.
    if (Number.isNaN(y) || from === to) return;
    const color = fibColors ? `var(--fib-${fibLevelColor(level, position)})` : undefined;
    // Neighbouring levels held at the same edge outside the plot have no band between them.
    if (color && before !== undefined && before !== y) {
      bands.push({
        look: "level-band",
        d: rectangle(from, Math.min(before, y), to - from, Math.abs(y - before)),
        color,
      });
    }
    // Set before the visibility check, so a band still reaches towards a level that is itself out
    // of view.
    before = y;
    if (!withinY(geo, y, 12)) return;
    lines.push({ look: "line", d: across(from, to, y), color });
    const text = `${formatNumber(level, level === 0 || level === 1 ? 0 : 3)} (${formatNumber(price, geo.digits)})`;
    labels.push(set ? { x: left - 5, y: y + 4, text, color, anchor: "end" } : { x: left + 4, y: y - 4, text, color });
  });
  const path = at.slice(1).map((end, i) => line(geo, at[i], end));
  return { paths: [...bands, { look: "guide", d: path.join("") }, ...lines], labels, grips: at };
}
