import { askedSize } from "./asked-size.ts";
import { wantsNoOrder } from "./no-order.ts";

const LENGTH = 4_000;
const BOUND_MS = 16.7;

/** Repeats on which the patterns have the most to try. */
const FRAGMENTS = [
  "place no ",
  "saya i let me ",
  "kalau, jangan ",
  "tell me, without ",
  "right\n",
  "risk at most of to is the my about ",
  "1",
  "lebih ",
  "; i ",
];

export const benches = [
  {
    what: `a request of ${LENGTH} characters is read for its user's wishes at each key`,
    bound: `under ${BOUND_MS} ms`,
    run: () => {
      const read = (text: string) => {
        const start = performance.now();
        wantsNoOrder(text);
        askedSize(text);
        return performance.now() - start;
      };
      const quickest = (text: string) => Math.min(...Array.from({ length: 5 }, () => read(text)));
      const ms = Math.max(...FRAGMENTS.map((one) => quickest(one.repeat(LENGTH / one.length))));
      return { figure: `${ms.toFixed(1)} ms`, ok: ms < BOUND_MS };
    },
  },
];
