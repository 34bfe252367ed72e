/*
 * Checks which pictures the cache drops when it is full, using strings measured in units of 1024 *
 * 1024 characters.
 */
import { expect, test } from "vitest";
import { PictureCache } from "./picture-cache.ts";

const picture = (millions: number) => "x".repeat(millions * 1024 * 1024);

test("64 million characters are kept, those last asked for and always the newest", () => {
  const cache = new PictureCache();
  // Looking is itself a use: every hit becomes the newest, so afterwards b is newer than a.
  const kept = () => ["a", "b", "c", "d"].filter((path) => cache.get(path) !== undefined);
  cache.set("a", picture(30));
  // Two windows that ask at once both bring the picture.
  cache.set("a", picture(30));
  cache.set("b", picture(30));
  expect(kept()).toEqual(["a", "b"]);
  cache.get("a");
  cache.set("c", picture(30));
  expect(kept()).toEqual(["a", "c"]);
  cache.set("d", picture(70));
  expect(kept()).toEqual(["d"]);
  cache.set("a", picture(1));
  expect(kept()).toEqual(["a"]);
});
