/*
 * Fills a real folder with thirty dated files and lets keep() add one more, so that exactly one
 * has to go.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import { keep } from "./screenshots.ts";

test("thirty pictures are kept, by their age and not by their name", async () => {
  const folder = freshFolder();
  for (let day = 1; day <= 30; day++) {
    writeFileSync(join(folder, `window-2026-01-${String(day).padStart(2, "0")}T00-00-00-000Z.png`), "");
  }
  // By whole name "chart-…" sorts before every "window-…" and would be deleted as the oldest; by
  // date it is the newest.
  const file = await keep(folder, "chart", Buffer.from("new"), new Date("2026-02-01T00:00:00Z"));
  const left = readdirSync(folder);
  expect(left).toHaveLength(30);
  expect(left).toContain("chart-2026-02-01T00-00-00-000Z.png");
  expect(left).not.toContain("window-2026-01-01T00-00-00-000Z.png");
  expect(file).toBe(join(folder, "chart-2026-02-01T00-00-00-000Z.png"));
});
