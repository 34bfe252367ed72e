import os from "node:os";

/** Smaller differences between the clocks are their own inaccuracy: `os.uptime` counts whole seconds on some systems. */
const STEP_MS = 2000;
/** The clock is read at least this often. */
const READ_MS = 500;
/** A busy program is late by seconds at most: after a longer gap the computer slept. */
const SLEEP_MS = 20_000;
/** What an AI read before so much sleep tells of another market. */
const OVERSLEPT_MS = 2 * 60_000;
/** After a gap of more than this the program has stood still, whatever the computer did: what came meanwhile it reads in a moment. */
const STILL_MS = 2000;
const MOMENT_MS = 1000;
/** By more than this somebody has set the clock; less is what it corrects by itself. */
const SET_MS = 10_000;

/** Since the computer's start, with its sleep, which `performance.now` may leave out. Setting the clock changes neither. */
const runningTime = () => 1000 * os.uptime();

let wall = Date.now();
let ticks = performance.now();
let running = runningTime();
let ahead = 0;
let sleeps = 0;
let slept = 0;
let stills = 0;
let still = { ms: 0, until: 0 };
const steps: number[] = [];

/**
 * The time for measuring ages, in milliseconds; not the time of day. It counts the computer's sleep, and goes on when
 * the clock is set back: otherwise a preview that is good for a moment would be good for hours. A clock that is set forward counts
 * as a sleep, since it looks like a virtual machine that stood still.
 */
export function steadyNow(): number {
  const before = { wall, ticks, running };
  wall = Date.now();
  ticks = performance.now();
  running = runningTime();
  const gap = wall - before.wall;
  const setBy = gap - Math.max(ticks - before.ticks, running - before.running);
  if (Math.abs(setBy) > SET_MS) steps.push(Math.round(setBy));
  if (setBy < -STEP_MS) ahead -= setBy;
  else if (gap > SLEEP_MS) {
    sleeps += 1;
    slept += gap;
  }
  if (gap > STILL_MS) {
    still = { ms: gap, until: ticks + MOMENT_MS };
    stills += 1;
  }
  return wall + ahead;
}

setInterval(steadyNow, READ_MS).unref();

/** By how much the clock was set each time since the program's start, in milliseconds. */
export function clockSteps(): readonly number[] {
  steadyNow();
  return steps;
}

/** Changes once the computer has slept. Work that was begun before a sleep must then not send anything. */
export function sleepCount(): number {
  steadyNow();
  return sleeps;
}

/** How long the computer has slept since the program's start, in milliseconds. */
export function sleptMs(): number {
  steadyNow();
  return slept;
}

/** The time for measuring how long somebody works, in milliseconds: it stands still while the computer sleeps. */
export const awakeNow = (): number => steadyNow() - slept;

/** Whether the computer has slept for minutes since `sleptMs` was `before`: work of then must not open anything any more. */
export const hasOverslept = (before: number): boolean => sleptMs() - before > OVERSLEPT_MS;

/**
 * Changes once the program has stood still, with the computer or alone. An answer that it then reads may have lain there
 * all the while: a price that was asked for before is to be asked for anew.
 */
export function stillCount(): number {
  steadyNow();
  return stills;
}

/** How long the program stood still until a moment ago, in milliseconds: what it reads now may have waited for as long. */
export function stoodStill(): number {
  steadyNow();
  return ticks < still.until ? still.ms : 0;
}
