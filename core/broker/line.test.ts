/*
 * Checks that lineBack gives up by the clock when each look is slow.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import type { Broker } from "./broker.ts";
import { lineBack } from "./line.ts";

test("a terminal that stands still is not waited for much longer than one that is gone", async () => {
  let looks = 0;
  const getAccount = async () => {
    looks++;
    await sleep(50);
    throw new Error("Bridge timeout");
  };
  // 80 pauses of 1 ms allow 80 ms, so the second 50 ms look is normally the last.
  expect(await lineBack({ getAccount } as unknown as Broker, 1)).toBe(false);
  expect(looks).toBeLessThan(4);
});
