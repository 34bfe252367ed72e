/*
 * Runs the storage and its copy through new starts, lost texts, a full disk and a full browser.
 * `folder` and `browser` are what one start hands to the next, while the modules are loaded anew.
 * The tests change either side or make it refuse, then check which texts hold and what trouble is
 * told.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { z } from "zod";
import { fakeStorage } from "./testing.ts";

/** The data folder, which outlasts the browser. */
let folder: Record<string, string>;
let full: boolean;
let browser: Map<string, string>;

const zuv = { keptTexts: vi.fn(), keepTexts: vi.fn() };

beforeEach(() => {
  vi.useFakeTimers();
  [folder, full, browser] = [{}, false, fakeStorage()];
  zuv.keptTexts.mockImplementation(async () => ({ ok: true, data: { ...folder } }));
  zuv.keepTexts.mockImplementation(async (changes: Record<string, string | null>) => {
    if (full) return { ok: false, error: "ENOSPC" };
    for (const [key, text] of Object.entries(changes)) {
      if (text === null) delete folder[key];
      else folder[key] = text;
    }
    return { ok: true, data: true };
  });
});

/** The window's next start, or its page loaded anew. */
async function start() {
  // Drops `texts`, `count` and `uncopied`, which would otherwise hide what a new page finds.
  vi.resetModules();
  const [{ stored }, storage] = await Promise.all([import("./stored.ts"), import("./storage.ts")]);
  await storage.openStorage(zuv);
  const [alerts, look] = (["zuv.alerts", "zuv.look"] as const).map((key) => stored(key, z.string(), ""));
  return { alerts, look, ...storage };
}

test("what was kept is there again without the browser's storage, with an older one, and with an older program's", async () => {
  browser.set("zuv.look", "from before there was a copy");
  let window = await start();
  window.alerts.set("one");
  expect(await window.copied()).toBe(true);
  const older = new Map(browser);
  window.alerts.set("two");
  window.look.clear();
  await window.copied();

  // A storage without a count reads as -1, so the copy wins and this text is removed.
  const rest = [["zuv.look", "the browser has lost the others"]] as const;
  for (const left of [[], older, rest]) {
    browser.clear();
    for (const [key, text] of left) browser.set(key, text);
    window = await start();
    expect([window.alerts.get(), window.look.get()]).toEqual(["two", ""]);
  }

  // Changed without counting: both counts are equal, so the storage holds and the difference goes
  // to the copy.
  browser.set("zuv.look", "an older program's");
  window = await start();
  expect([window.look.get(), await window.copied(), folder["zuv.look"]]).toEqual([
    "an older program's",
    true,
    "an older program's",
  ]);
});

test("a backup of the copy that its user has put back holds, and goes on from there", async () => {
  let window = await start();
  window.alerts.set("one");
  await window.copied();
  const backup = { ...folder };
  window.alerts.set("two");
  window.look.set("dark");
  await window.copied();
  folder = backup;
  // The first start finds the copy at 1, behind the confirmed 3, and takes it. It lowers the
  // confirmed count to 1 but goes on counting from 3, so the second start sees nothing put back
  // and keeps the storage, which has the same texts.
  for (const _ of ["put back", "next"]) {
    window = await start();
    expect([window.alerts.get(), window.look.get()]).toEqual(["one", ""]);
  }
  window.look.set("light");
  await window.copied();
  window = await start();
  expect([window.alerts.get(), window.look.get()]).toEqual(["one", "light"]);
});

test("a full disk is told until it takes all, and a browser that empties its storage meanwhile loses nothing", async () => {
  const window = await start();
  window.look.set("dark");
  await window.copied();
  full = true;
  window.alerts.set("one");
  expect([await window.copied(), window.keepingTrouble.get()]).toEqual([false, "disk"]);
  browser.clear();
  expect([window.look.get(), window.alerts.get()]).toEqual(["dark", "one"]);
  // The browser has this text in its memory alone.
  const written = vi.spyOn(localStorage, "setItem");
  full = false;
  // The retry is due after exactly this long. Once it succeeds, each text is removed and written
  // again.
  await vi.advanceTimersByTimeAsync(5000);
  expect([window.keepingTrouble.get(), folder["zuv.alerts"]]).toEqual([undefined, "one"]);
  expect(written).toHaveBeenCalledWith("zuv.alerts", "one");
});

test("a storage without room for all of it opens all the same, and has it all once there is room", async () => {
  const take = localStorage.setItem.bind(localStorage);
  const room = (most: number) => {
    localStorage.setItem = (key, text) => {
      // The old text under the same key is left out, since the new one replaces it.
      const others = [...browser].filter(([one]) => one !== key).map(([, one]) => one.length);
      if (others.reduce((sum, length) => sum + length, text.length) > most) throw new Error("full");
      take(key, text);
    };
  };
  browser.set("zuv.look", "dark");
  // "dark" takes all four characters, so the count "0" finds no room and the storage is short.
  room(4);
  let window = await start();
  expect([window.look.get(), window.keepingTrouble.get()]).toEqual(["dark", "room"]);

  folder = { "zuv.alerts": "one", "zuv.look": "dark", "zuv.changes": "7" };
  // With 4, the confirmed "7" and "one" fill the storage, and "dark" is read from `texts`. No
  // count is written, so the next start takes the copy again.
  for (const most of [4, 4, 99]) {
    room(most);
    window = await start();
    expect([window.alerts.get(), window.look.get()]).toEqual(["one", "dark"]);
    expect(window.keepingTrouble.get()).toBe(most === 4 ? "room" : undefined);
  }
  room(4);
  window = await start();
  window.look.clear();
  // "8" would be a fifth character beside "one" and the confirmed count, so the storage stays
  // short while the copy takes the change.
  expect([window.alerts.get(), window.look.get(), await window.copied()]).toEqual(["one", "", true]);
  expect(folder).toEqual({ "zuv.alerts": "one", "zuv.changes": "8" });
});

test("while the copy can't be read, nothing counts as kept and nothing of it is overwritten", async () => {
  zuv.keptTexts.mockResolvedValue({ ok: false, error: "EACCES" });
  const window = await start();
  // Without `texts`, a write is neither counted nor queued for the copy.
  window.alerts.set("one");
  expect([await window.copied(), window.keepingTrouble.get()]).toEqual([false, "disk"]);
  expect(folder).toEqual({});
});
