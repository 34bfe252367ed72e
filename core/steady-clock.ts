/** Smaller differences between the two clocks are their own inaccuracy. */
const STEP_MS = 1000;

let wall = Date.now();
let ticks = performance.now();
let ahead = 0;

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
  return wall + ahead;
}
