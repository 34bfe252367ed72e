import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import { expectOwnerOnly } from "../../test/platform.ts";
import { PinLock, pinProblem } from "./lock.ts";

const PIN = "135790";
const WRONG = "not a PIN";
const MINUTE = 60_000;

let folder: string;
let path: string;
let now: number;
let said: string[];
let finger: boolean;

beforeEach(() => {
  folder = freshFolder();
  path = join(folder, "pin.json");
  now = Date.UTC(2026, 0, 5);
  said = [];
  finger = true;
});

const start = () =>
  new PinLock(path, {
    bio: () => ({ available: true, kind: "touchid" }),
    promptBio: async () => finger,
    changed: () => said.push("changed"),
    log: (...parts) => said.push(parts.join(" ")),
    now: () => now,
  });
const stored = () => JSON.parse(readFileSync(path, "utf8"));

test.each([
  ["12345", "length"],
  ["１２３４５６", "length"],
  ["123456\n", "length"],
  ["111111", "same"],
  ["123456", "sequence"],
  ["012345", "sequence"],
  ["987654", "sequence"],
  ["678901", undefined],
  ["121212", undefined],
])("%j as a new PIN: %s", (pin, problem) => expect(pinProblem(pin)).toBe(problem));

test("five wrong tries hold the lock, longer each time, and a restart neither ends a hold nor eases the next", () => {
  start().setPin(PIN);
  let lock = start();
  expect(lock.isLocked).toBe(true);
  for (const seconds of [30, 60, 300, 900, 1800, 3600, 3600]) {
    for (const triesLeft of [4, 3, 2, 1]) expect(lock.check(WRONG)).toEqual({ ok: false, triesLeft });
    expect(lock.check("000000")).toEqual({ ok: false, error: "held", held: seconds * 1000 });
    lock = start();
    now += seconds * 1000 - 1;
    expect(lock.check(PIN)).toEqual({ ok: false, error: "held", held: 1 });
    expect(lock.setPin("246801", PIN)).toEqual({ ok: false, error: "held", held: 1 });
    expect(lock.view).toMatchObject({ holdUntil: now + 1, triesLeft: 5 });
    now += 1;
    expect(lock.view.holdUntil).toBe(0);
  }
  expect(lock.check(PIN)).toEqual({ ok: true });
  expect(lock.isLocked).toBe(false);
  expect(stored()).toMatchObject({ fails: 0, holds: 0, holdUntil: 0 });
  for (let tries = 0; tries < 4; tries++) lock.check(WRONG);
  expect(lock.check(WRONG).held).toBe(30_000);
});

test("a clock that is set back doesn't keep the owner out", () => {
  const lock = start();
  lock.setPin(PIN);
  for (let tries = 0; tries < 5; tries++) lock.check(WRONG);
  now -= 7 * 60 * MINUTE;
  expect(lock.view.holdUntil).toBe(0);
  expect(lock.check(PIN)).toEqual({ ok: true });
});

test("the system's own check opens during a hold, which stays for the PIN", async () => {
  const lock = start();
  lock.setPin(PIN);
  lock.lock("manual");
  for (let tries = 0; tries < 5; tries++) lock.check(WRONG);
  finger = false;
  expect(await lock.bio("open")).toBe(false);
  finger = true;
  expect(await lock.bio("open")).toBe(true);
  expect(lock.isLocked).toBe(false);
  expect(lock.check(PIN).error).toBe("held");
});

test("a PIN counts for ten minutes for the lock's own settings, and not over a lock", () => {
  const lock = start();
  expect(lock.setConfig({ idleMin: 10 })).toEqual({ ok: false, error: "bad" });
  expect(lock.setConfig({ ask: { ai: true }, aiOrders: "hold", unknown: 1 })).toEqual({ ok: true });
  lock.setPin(PIN);
  expect(lock.setConfig({ onSleep: false })).toEqual({ ok: true });
  expect(lock.config).toMatchObject({ ask: { risk: false, ai: true }, onSleep: false });

  now += 10 * MINUTE;
  expect(lock.setConfig({ onSleep: true })).toEqual({ ok: false, error: "grant" });
  expect(lock.disable(WRONG)).toEqual({ ok: false, error: "wrong" });
  expect(lock.setPin("246801", PIN)).toEqual({ ok: true });
  // Also within the minutes in which it isn't asked for again elsewhere.
  expect([lock.granted, lock.setPin(PIN)]).toEqual([true, { ok: false, error: "wrong" }]);

  expect(lock.lock("sleep")).toBe(false);
  expect(lock.lock("minimize")).toBe(false);
  expect(lock.holdsAiOrders).toBe(false);
  expect(lock.lock("manual")).toBe(true);
  expect(lock.lock("manual")).toBe(false);
  expect([lock.granted, lock.holdsAiOrders, lock.hidesNotes]).toEqual([false, true, true]);

  expect(lock.disable("246801")).toEqual({ ok: true });
  expect([lock.isLocked, lock.lock("manual"), lock.disable()]).toEqual([false, false, { ok: true }]);
  expect(stored()).toMatchObject({ hash: null, salt: null, cfg: { aiOrders: "hold" } });
});

test("the window is told once that the PIN was given too long ago", () => {
  const lock = start();
  lock.setPin(PIN);
  const told = () => {
    lock.checkGrant();
    return said.splice(0);
  };
  told();
  now += 10 * MINUTE - 1;
  expect(told()).toEqual([]);
  now += 1;
  expect([told(), told()]).toEqual([["changed"], []]);
});

test("the lock closes after minutes without a click or a key", () => {
  const lock = start();
  lock.setPin(PIN);
  now += 14 * MINUTE;
  lock.active();
  now += 15 * MINUTE - 1;
  lock.checkIdle();
  expect(lock.isLocked).toBe(false);
  now += 1;
  lock.checkIdle();
  expect(lock.isLocked).toBe(true);
  expect(said).toContain("pin: locked (idle)");
  now += MINUTE;
  expect(lock.lockedMs).toBe(MINUTE);
  lock.check(PIN);
  now += MINUTE;
  lock.check(PIN);
  expect(lock.lockedMs).toBe(MINUTE);
});

test("a clock that is set back keeps neither the lock open nor a PIN good for longer", () => {
  const lock = start();
  lock.setPin(PIN);
  now -= 7 * 60 * MINUTE;
  expect(lock.granted).toBe(false);
  lock.checkIdle();
  now += 15 * MINUTE;
  lock.checkIdle();
  expect(lock.isLocked).toBe(true);
});

test("only the owner reads the file; one of another version starts the lock off and is replaced", () => {
  start().setPin(PIN);
  expectOwnerOnly(path);
  expect(readFileSync(path, "utf8")).not.toContain(PIN);
  writeFileSync(path, JSON.stringify({ ...stored(), v: 2 }));
  const lock = start();
  expect(lock.isLocked).toBe(false);
  expect(said.at(-1)).toMatch(/^pin: pin\.json could not be read, the lock starts off: /);
  lock.setConfig({ idleMin: 5 });
  expect(stored()).toMatchObject({ v: 1, hash: null, cfg: { idleMin: 5 } });
});
