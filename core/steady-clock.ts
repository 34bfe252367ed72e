/** Smaller differences between the two clocks are their own inaccuracy. */
const STEP_MS = 1000;
/** The clock is read every second, and a busy program is late by seconds at most: after a longer gap the computer slept. */
const SLEEP_MS = 20_000;

let wall = Date.now();
let ticks = performance.now();
let ahead = 0;
let sleeps = 0;

/**
 * The time for measuring ages, in milliseconds; not the time of day. It counts the computer's sleep, and goes on when
 * the clock is set back: otherwise a preview that is good for a moment would be good for hours.
 */
export function steadyNow(): number {
  const before = { wall, ticks };
  wall = Date.now();
  ticks = performance.now();
  const setBack = ticks - before.ticks - (wall - before.wall);
  if (setBack > STEP_MS) ahead += setBack;
  else if (wall - before.wall > SLEEP_MS) sleeps += 1;
  return wall + ahead;
}

/** Changes once the computer has slept. Work that was begun before a sleep must then not send anything. */
export function sleepCount(): number {
  steadyNow();
  return sleeps;
}
