import { setTimeout as sleep } from "node:timers/promises";
import { LOST_MS } from "../broker/line.ts";

const LOOKS = 6;

/** Looks until `isEnough`, at most six times: a broker may show late what it did. Nothing if the last look failed. */
export async function lookUntil<T>(
  look: () => Promise<T>,
  isEnough: (seen: T) => boolean,
  pauseMs = LOST_MS,
): Promise<T | undefined> {
  for (let n = 1; ; n++) {
    const seen = await look().catch(() => undefined);
    if ((seen !== undefined && isEnough(seen)) || n === LOOKS) return seen;
    await sleep(pauseMs);
  }
}
