import { expect, test } from "vitest";
import { parameterText } from "./facts.ts";

test("a strategy's parameters read as they are", () => {
  expect([2450, 0.5, 0.0025, null, false, "H1"].map(parameterText)).toEqual([
    "2.450",
    "0,50",
    "0,0025",
    "–",
    "false",
    "H1",
  ]);
});
