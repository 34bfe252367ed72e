import { type Bars, nul, type Series } from "../bars.ts";
import type { StudyEvent } from "../records.ts";
import { Watch, type Watched } from "./watch.ts";

/** A range of prices from which the market once left in a hurry. */
export interface Zone extends Watched {
  /** The bar on which it begins, and the one that made it a zone. */
  i: number;
  made: number;
  top: number;
  bottom: number;
  touched: boolean;
  /** The bar that closed through it. */
  end: number | null;
}

/** A fresh zone: watched from the side on which the market left it. */
export function zone(i: number, made: number, top: number, bottom: number, over: boolean): Zone {
  return { i, made, top, bottom, over, at: over ? bottom : top, touched: false, end: null };
}

/** The newest under the market, then those over it. */
export function newestZones(zones: readonly Zone[], max: number): Zone[] {
  return [false, true].flatMap((over) => zones.filter((one) => one.over === over).slice(-max));
}

/**
 * Follows zones, given in the order in which they were made, through the bars after them: the first return to each is
 * told, and the close through it, which ends it. `over` and `under` are the near edges of the newest ones alive.
 */
export function followZones(
  { high, low, close, length }: Bars,
  zones: readonly Zone[],
  [touchUnder, touchOver, brokenUnder, brokenOver]: readonly [string, string, string, string],
): { events: StudyEvent[]; over: Series; under: Series; live: Zone[]; broken: Zone[] } {
  const events: StudyEvent[] = [];
  const broken: Zone[] = [];
  const over = nul(length);
  const under = nul(length);
  const watch = new Watch<Zone>();
  let next = 0;
  for (let t = 0; t < length; t++) {
    watch.meet(high[t], low[t], (reached) => {
      if (reached.over ? close[t] > reached.top : close[t] < reached.bottom) {
        reached.end = t;
        broken.push(reached);
        events.push({ i: t, key: reached.over ? brokenOver : brokenUnder });
        return true;
      }
      if (!reached.touched) {
        reached.touched = true;
        reached.at = reached.over ? reached.top : reached.bottom;
        events.push({ i: t, key: reached.over ? touchOver : touchUnder });
      }
      return false;
    });
    for (; zones[next]?.made === t; next++) watch.add(zones[next]);
    if (watch.over) over[t] = watch.over.bottom;
    if (watch.under) under[t] = watch.under.top;
  }
  return { events, over, under, live: watch.all, broken };
}
