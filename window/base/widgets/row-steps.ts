/** Where a key leads in a row or column of `count` that is one stop of Tab; undefined for a key that doesn't move in it. */
export function stepInRow(key: string, at: number, count: number, [next, previous]: ArrowKeys): number | undefined {
  if (key === next) return (at + 1) % count;
  if (key === previous) return (at - 1 + count) % count;
  if (key === "Home") return 0;
  if (key === "End") return count - 1;
}

type ArrowKeys = readonly [next: string, previous: string];
export const ROW: ArrowKeys = ["ArrowRight", "ArrowLeft"];
export const COLUMN: ArrowKeys = ["ArrowDown", "ArrowUp"];
