import { expect, test } from "vitest";
import { mayReload } from "./window.ts";

test("a lost window comes back three times a minute", () => {
  const losses: number[] = [];
  const at = (...seconds: number[]) => seconds.map((second) => mayReload(losses, second * 1000));
  expect(at(0, 10, 20, 30)).toEqual([true, true, true, false]);
  expect(at(81)).toEqual([true]);
});
