/*
 * Groups the swings of the last `look` bars by price and draws the groups with the most turns as
 * boxes. `clustersOf` merges the swings in order of price, and `compute` ranks the clusters, sizes
 * their boxes and writes the nearest level on either side of the last close into the plots. Swing
 * indexes count from the shortened bars, so `from` has to be added back for drawing.
 */
import { atrOf } from "../averages.ts";
import { Bars, nul } from "../bars.ts";
import { F, float, int, N } from "../inputs.ts";
import type { StudyBox } from "../records.ts";
import { type Swing, swingsOf } from "../structure/swings.ts";
import type { Study } from "../study.ts";

/** Swings that turned at about the same price. */
interface Cluster {
  lo: number;
  hi: number;
  hits: number;
  /** The earliest bar among them. */
  first: number;
}

/** The prices at which the market has turned most often. */
export const sr: Study = {
  id: "sr",
  short: "Auto S/R",
  category: "levels",
  aliases: "auto support resistance zones sr s/r horizontal levels",
  pane: false,
  digits: "price",
  title: ["look"],
  inputs: [int("look", 300, 50, 2000), int("max", 6, 1, 12), float("tol", 0.25, 0.05, 2, 0.05)],
  plots: [
    { key: "res", kind: "line", color: 1, width: 1, hide: true },
    { key: "sup", kind: "line", color: 0, width: 1, hide: true },
  ],
  updates: "closed",
  compute(bars, inputs) {
    const n = bars.length;
    const res = nul(n);
    const sup = nul(n);
    if (n < 20) return { plots: { res, sup } };

    const from = Math.max(0, n - N(inputs, "look"));
    // Scales the tolerance with the last average true range. It is the least height of a box,
    // while a cluster may span twice as much.
    const width = F(inputs, "tol") * atrOf(bars)[n - 1];
    const price = bars.close[n - 1];
    const middle = ({ lo, hi }: Cluster) => (lo + hi) / 2;
    const distance = (cluster: Cluster) => Math.abs(middle(cluster) - price);
    const clusters = clustersOf(swingsOf(new Bars(bars.candles.slice(from)), 3), 2 * width)
      .filter(({ hits }) => hits > 1)
      .sort((a, b) => b.hits - a.hits || distance(a) - distance(b))
      .slice(0, N(inputs, "max"));

    const boxes = clusters.map((cluster): StudyBox => {
      // Swings at one and the same price would give a box without height, so `width` steps in.
      const half = Math.max(cluster.hi - cluster.lo, width) / 2;
      const at = middle(cluster);
      return {
        i1: from + cluster.first,
        i2: null,
        top: at + half,
        bottom: at - half,
        tone: at > price ? "down" : "up",
        text: `${cluster.hits}x`,
      };
    });
    // Only clusters that survived `max` count here, so a nearer but weaker level may be left out.
    // A level exactly at the close counts as support.
    const middles = clusters.map(middle);
    const above = middles.filter((at) => at > price);
    const below = middles.filter((at) => at <= price);
    // Only the last bar gets the levels: on earlier bars they weren't known yet.
    if (above.length > 0) res[n - 1] = Math.min(...above);
    if (below.length > 0) sup[n - 1] = Math.max(...below);
    return { plots: { res, sup }, draw: { boxes } };
  },
};

/** From the lowest price up; no cluster is wider than `width`. */
function clustersOf(swings: readonly Swing[], width: number): Cluster[] {
  const clusters: Cluster[] = [];
  for (const { i, price } of swings.toSorted((a, b) => a.price - b.price)) {
    const last = clusters.at(-1);
    // Measured from the cluster's lowest price, not from its neighbour: with a width of 1, the
    // prices 10, 10.6 and 11.2 make two clusters, as 11.2 lies 1.2 above 10.
    if (last && price - last.lo <= width) {
      last.hi = price;
      last.hits++;
      last.first = Math.min(last.first, i);
    } else {
      clusters.push({ lo: price, hi: price, hits: 1, first: i });
    }
  }
  return clusters;
}
