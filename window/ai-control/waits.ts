const LOOK_EVERY_MS = 50;
const REDRAW_MS = 150;

export const wait = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** Whoever changed something may take a picture of it next. */
export const redrawn = (): Promise<void> => wait(REDRAW_MS);

/** Answers whether it came true in time. By the clock: a window in the background runs its timers once a second. */
export async function until(holds: () => boolean, limitMs: number, everyMs = LOOK_EVERY_MS): Promise<boolean> {
  const end = Date.now() + limitMs;
  while (!holds()) {
    if (Date.now() >= end) return false;
    await wait(everyMs);
  }
  return true;
}
