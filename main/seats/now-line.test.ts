/*
 * Checks the sentence that nowLine gives for one fixed moment under two time zones.
 */
import { afterEach, expect, test } from "vitest";
import { nowLine } from "./now-line.ts";

const { TZ } = process.env;
afterEach(() => {
  if (TZ === undefined) delete process.env.TZ;
  else process.env.TZ = TZ;
});

// 17:53 UTC is 00:53 the next day in WIB, so the two clocks disagree on the weekday too.
test.each([
  ["Asia/Jakarta", /^It is 2027-01-02 00:53 WIB, a Saturday\.$/],
  ["UTC", /^It is 2027-01-02 00:53 WIB, a Saturday\. On the user's own clock it is Friday,? 1 January.* 17:53:/],
])("in %s an AI that works alone is told which day it is for its user", (zone, told) => {
  process.env.TZ = zone;
  expect(nowLine(Date.parse("2027-01-01T17:53Z"))).toMatch(told);
});
