/*
 * Checks that offsets are rounded before they are compared, so a few seconds of drift tell
 * subscribers nothing.
 */
import { expect, test } from "vitest";
import { envOfOffset, setServerEnv, studyEnv } from "./study-env.ts";

test("the broker's offset is told to the quarter hour, and only when that changes", () => {
  const told: (number | undefined)[] = [];
  studyEnv.subscribe(() => told.push(studyEnv.get().serverOffsetHours));
  // 10,780,000 / 900,000 rounds to 12 quarters, 3 hours; 10,800,000 gives 3 again and isn't told.
  for (const ms of [undefined, 10_780_000, 10_800_000, 19_740_000, 0, undefined]) setServerEnv(envOfOffset(ms));
  expect(told).toEqual([3, 5.5, 0, undefined]);
});
