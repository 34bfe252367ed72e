import type { View } from "../kind.ts";
import { line } from "./paths.ts";
import type { Label, Picture } from "./picture.ts";

/** The path through a pattern's points. A point's name stands over a peak and under a trough. */
export function pattern({ at, geo }: View, names: readonly string[]): Required<Omit<Picture, "level">> {
  const labels = at.flatMap(({ x, y }, i): Label[] => {
    const peak = y <= at[i === 0 ? 1 : i - 1].y;
    return names[i] ? [{ x, y: peak ? y - 8 : y + 16, text: names[i], anchor: "middle" }] : [];
  });
  const d = at.slice(1).map((to, i) => line(geo, at[i], to));
  return { paths: [{ look: "line", d: d.join("") }], labels, grips: at };
}
