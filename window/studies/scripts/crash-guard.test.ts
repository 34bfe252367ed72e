/*
 * Plays a page that dies and comes back: resetting the modules makes the guard read its notes
 * anew, while the fake sessionStorage keeps them from one import to the next.
 */
import { expect, test, vi } from "vitest";
import { fakeStorage } from "../../base/state/testing.ts";
// Compiled once before the test begins, which then only loads it anew.
import "./crash-guard.ts";
import type { ScriptRunResult } from "./protocol.ts";

const script = (id: number, updated_at: string) => ({
  id,
  updated_at,
  name: "",
  code: "",
  status: null,
  created_at: "",
});
const ends = async (): Promise<ScriptRunResult> => ({ ok: false, error: "ran" });

async function newPage() {
  vi.resetModules();
  return (await import("./crash-guard.ts")).unlessItCrashed;
}

test("a script that was running when the page died isn't run again until it is saved anew", async () => {
  fakeStorage("sessionStorage");
  const before = await newPage();
  vi.useFakeTimers();
  // Never settles, so its note is still stored when the second page loads.
  void before(script(1, "a"), () => new Promise(() => {}));
  await before(script(2, "a"), ends);
  // A failed run keeps its note for LINGER_MS. Were that timer not fired here, script 2 would be
  // refused on the new page too.
  vi.runAllTimers().useRealTimers();

  const after = await newPage();
  expect(await after(script(1, "a"), ends)).toMatchObject({
    error: expect.stringContaining("Jendela sempat macet"),
  });
  expect(await after(script(1, "b"), ends)).toMatchObject({ error: "ran" });
  expect(await after(script(2, "a"), ends)).toMatchObject({ error: "ran" });
});
