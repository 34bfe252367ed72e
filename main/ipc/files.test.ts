/*
 * Runs savePictures and isInside against real files, in a fresh folder for each test. The first
 * test looks at the names that several pictures get beside the chosen one, the second at which
 * paths count as lying in a folder.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import { unixTest } from "../../test/platform.ts";
import { savePictures } from "../page/shared-pictures.ts";
import { isInside } from "./files.ts";

let folder: string;
beforeEach(() => {
  folder = freshFolder();
});

test("several pictures replace only the file that the user chose", async () => {
  for (const name of ["trade-1.png", "trade-2.png"]) writeFileSync(join(folder, name), "old");
  const pictures = ["a", "b", "c"].map((text) => Buffer.from(text));
  const files = await savePictures(join(folder, "trade-1.png"), pictures);
  // trade-1.png was chosen and is overwritten, but trade-2.png only happens to be there, so the
  // second picture moves to a free name.
  expect(files).toEqual(["trade-1.png", "trade-2 (2).png", "trade-3.png"].map((name) => join(folder, name)));
  expect(readFileSync(join(folder, "trade-2.png"), "utf8")).toBe("old");
  expect(readFileSync(files[0], "utf8")).toBe("a");

  // A chosen name without an extension gets .png.
  await savePictures(join(folder, "one"), pictures.slice(0, 1));
  expect(readdirSync(folder)).toContain("one.png");
});

unixTest("a report lies in the reports folder, also behind links", () => {
  const reports = join(folder, "reports");
  mkdirSync(reports);
  for (const file of ["reports/day.html", "secret"]) writeFileSync(join(folder, file), "");
  symlinkSync(join(folder, "secret"), join(reports, "link.html"));
  expect(isInside(reports, join(reports, "day.html"))).toBe(true);
  // link.html resolves to secret, outside the folder; "." is the folder itself; none.html doesn't
  // exist, so it has no real path.
  for (const file of ["link.html", "..", ".", "../secret", "none.html"]) {
    expect(isInside(reports, join(reports, file)), file).toBe(false);
  }
});
