import type { Bars } from "../bars.ts";

/** How much was traded at which price over a span of bars. */
export interface VolumeProfileData {
  /** The prices between which the rows lie. */
  lo: number;
  hi: number;
  /** Each row's tick volume, the lowest row first. */
  rows: number[];
  /** Point of control: the middle of the row with the most volume. */
  poc: number;
  /** The top and the bottom of the value area: the rows around `poc` that hold the asked share of the volume. */
  vah: number;
  val: number;
}

/** The profile of the bars `first` to `last`; null where nothing was traded or the price never moved. */
export function volumeProfile(
  { high, low, volume }: Bars,
  first: number,
  last: number,
  count: number,
  share: number,
): VolumeProfileData | null {
  let lo = Number.POSITIVE_INFINITY;
  let hi = Number.NEGATIVE_INFINITY;
  let total = 0;
  for (let i = first; i <= last; i++) {
    lo = Math.min(lo, low[i]);
    hi = Math.max(hi, high[i]);
    total += volume[i];
  }
  if (!(hi > lo && total > 0)) return null;

  // A bar doesn't tell where within its range its ticks fell: they are spread evenly.
  const rows = new Array<number>(count).fill(0);
  const step = (hi - lo) / count;
  for (let i = first; i <= last; i++) {
    const bottom = (low[i] - lo) / step;
    const top = (high[i] - lo) / step;
    const lowest = Math.min(count - 1, Math.floor(bottom));
    if (!(top > bottom)) rows[lowest] += volume[i];
    else
      for (let r = lowest; r < top && r < count; r++)
        rows[r] += (volume[i] * (Math.min(top, r + 1) - Math.max(bottom, r))) / (top - bottom);
  }

  const most = rows.indexOf(Math.max(...rows));
  let bottom = most;
  let top = most;
  let inside = rows[most];
  while (inside < share * total && (bottom > 0 || top < count - 1)) {
    // The fuller neighbour comes next; of equal ones the nearer, so that the area doesn't run away through a gap.
    const below = rows[bottom - 1] ?? -1;
    const above = rows[top + 1] ?? -1;
    const up = above > below || (above === below && top - most <= most - bottom);
    inside += up ? above : below;
    if (up) top++;
    else bottom--;
  }
  return { lo, hi, rows, poc: lo + (most + 0.5) * step, vah: lo + (top + 1) * step, val: lo + bottom * step };
}
