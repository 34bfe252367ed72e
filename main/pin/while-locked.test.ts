import { expect, test } from "vitest";
import { WhileLocked } from "./while-locked.ts";

test("closes that were under way when the window locked go on to the last one, and none begins after them", async () => {
  const lock = { isLocked: false };
  let now = 0;
  const whileLocked = new WhileLocked(lock, () => now);
  const answers = async (name: string) => (await whileLocked.tool(name, {}, async () => ({ ok: true }))).ok;
  expect(await answers("preview_close_position")).toBe(true);
  lock.isLocked = true;
  for (const name of ["confirm_trade", "preview_close_position", "confirm_trade"]) {
    now += 1999;
    expect(await answers(name)).toBe(true);
  }
  now += 2000;
  expect(await answers("preview_close_position")).toBe(false);
});
