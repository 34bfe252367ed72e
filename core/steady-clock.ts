/** Smaller differences between the two clocks are their own inaccuracy. */
const STEP_MS = 1000;
/** No terminal is waited for so long without a look at the clock. */
const SLEEP_MS = 60_000;

let wall = Date.now();
let ticks = performance.now();
let ahead = 0;
let sleeps = 0;

/**
 * The time for measuring ages, in milliseconds. It goes on through the computer's sleep, and through a clock that is set
 * back: otherwise whatever is good for a moment would be good again for hours. It is not the time of day.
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

/** Another one than before once the computer has slept: what was to happen at that moment is then not done any more. */
export function sleepCount(): number {
  steadyNow();
  return sleeps;
}
