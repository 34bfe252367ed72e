/*
 * Drives the window's copy of the settings against a stubbed main process. The tests settle each
 * read by hand, so they decide whether a failure, a save or a push comes first. Each loads the
 * module anew, since its copy and flags live as long as the module does.
 */
import { expect, test, vi } from "vitest";

/**
 * A timer fires only after the waiting promise callbacks, so `reading` is false again by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

async function freshWindow() {
  const reads: { resolve(view: object): void; reject(error: Error): void }[] = [];
  const followers: ((view: object) => void)[] = [];
  vi.stubGlobal("zuv", {
    onSettings: (listener: (view: object) => void) => followers.push(listener),
    getSettings: () => new Promise((resolve, reject) => reads.push({ resolve, reject })),
    saveSettings: async (data: object) => ("beastLimit" in data ? { ok: false, error: "no" } : { ok: true, data }),
  });
  vi.resetModules();
  return { reads, followers, ...(await import("./settings.ts")) };
}

test("all who follow the settings share one read and its pushes; after one that failed, the next asks again", async () => {
  const { reads, followers, settings } = await freshWindow();
  settings.subscribe(() => {});
  settings.subscribe(() => {});
  expect(reads).toHaveLength(1);
  reads[0].reject(new Error("gone"));
  await settled();
  settings.subscribe(() => {});
  reads[1].resolve({ oneClick: true });
  await settled();
  settings.subscribe(() => {});
  // The third follower asks anew after the failure; the fourth finds a copy, so two reads remain.
  expect([reads.length, settings.get()]).toEqual([2, { oneClick: true }]);
  expect(followers).toHaveLength(1);
  followers[0]({ oneClick: false });
  expect(settings.get()).toEqual({ oneClick: false });
});

test("a switch that was turned off stays off when an older read arrives, and a refused save changes nothing", async () => {
  const { reads, settings, saveSettings } = await freshWindow();
  const heard = vi.fn();
  settings.subscribe(heard);
  await saveSettings({ oneClick: false });
  // This read began with `taken` at 0 and the save made it 1, so its answer is dropped.
  reads[0].resolve({ oneClick: true });
  expect(await saveSettings({ beastLimit: 0 })).toEqual({ ok: false, error: "no" });
  await settled();
  expect([settings.get(), heard.mock.calls.length]).toEqual([{ oneClick: false }, 1]);
});
