import { within } from "./numbers.ts";

/** Speeds are in pixels a millisecond. */
const KINETIC_MIN_SPEED = 0.25;
const KINETIC_MAX_SPEED = 4;
const KINETIC_END_SPEED = 0.02;
const KINETIC_DECAY_MS = 300;
/** A hand that rested this long before it let go throws nothing. */
const RESTED_MS = 60;
/** A frame that comes late doesn't make the chart jump. */
const LONGEST_STEP_MS = 48;

/** A horizontal movement as it stood at the moment `at`. */
export interface Motion {
  speed: number;
  at: number;
}

/** The hand's movement after it went `dx` further, smoothed over its last steps. */
export const tracked = ({ speed, at }: Motion, dx: number, now: number): Motion => ({
  speed: 0.3 * speed + (0.7 * dx) / (now - at),
  at: now,
});

/** What goes on moving when the hand lets go. */
export function thrown({ speed, at }: Motion, now: number): Motion | null {
  if (now - at > RESTED_MS || Math.abs(speed) < KINETIC_MIN_SPEED) return null;
  return { speed: within(speed, -KINETIC_MAX_SPEED, KINETIC_MAX_SPEED), at: now };
}

/** One frame of a throw: the pixels covered, and the movement that is left. */
export function glided({ speed, at }: Motion, now: number): { dx: number; rest: Motion | null } {
  const elapsed = within(now - at, 0, LONGEST_STEP_MS);
  const slowed = speed * Math.exp(-elapsed / KINETIC_DECAY_MS);
  return { dx: speed * elapsed, rest: Math.abs(slowed) < KINETIC_END_SPEED ? null : { speed: slowed, at: now } };
}
