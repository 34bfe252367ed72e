import { readdirSync, readFileSync } from "node:fs";
import { join, posix } from "node:path";
import { expect, test } from "vitest";

/** By a folder and another that it knows: the files that make it so. */
type Arrows = Record<string, Record<string, string[]>>;

function readArrows(): Arrows {
  const arrows: Arrows = {};
  for (const path of readdirSync(import.meta.dirname, { recursive: true, encoding: "utf8" })) {
    const file = path.replaceAll("\\", "/");
    if (!/\.tsx?$/.test(file) || /\.(test|bench)\./.test(file)) continue;
    const [folder] = file.split("/");
    for (const [, target] of readFileSync(join(import.meta.dirname, path), "utf8").matchAll(/"(\.\.\/[^"\n]+)"/g)) {
      const [known] = posix.join(posix.dirname(file), target).split("/");
      if (known === ".." || known === folder) continue;
      arrows[folder] ??= {};
      arrows[folder][known] ??= [];
      arrows[folder][known].push(`${file} → ${target}`);
    }
  }
  return arrows;
}

/** The folders on the shortest way from one back to itself. */
function wayBack(arrows: Arrows, start: string): string[] | undefined {
  const seen = new Set<string>();
  const ways = [[start]];
  for (const way of ways) {
    for (const next of Object.keys(arrows[way[way.length - 1]] ?? {})) {
      if (next === start) return way;
      if (!seen.has(next)) ways.push([...way, next]);
      seen.add(next);
    }
  }
}

test("the window's folders stand above each other: none knows itself through others", () => {
  const arrows = readArrows();
  expect(Object.keys(arrows)).toContain("market");
  const circles = Object.keys(arrows).flatMap((folder) => [wayBack(arrows, folder) ?? []]);
  const [shortest = []] = circles.filter(({ length }) => length > 0).sort((a, b) => a.length - b.length);
  const steps = shortest.map((folder, at) => arrows[folder][shortest[(at + 1) % shortest.length]]);
  // The step with the fewest files is most likely the wrong one.
  expect(steps.sort((a, b) => a.length - b.length)).toEqual([]);
});
