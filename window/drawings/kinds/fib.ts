/*
 * Draws a ladder of price levels between the two ends of a move, counted back from its end.
 */
import { t } from "../../../shared/i18n/t.ts";
import { circle } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { fibLadder } from "./parts/fib-ladder.ts";
import { fibLevelsOf } from "./parts/fib-levels.ts";

export const fib: Kind = {
  name: () => "Fibonacci retracement",
  hint: () => t("Tarik dari awal gerakan harga ke akhirnya; level 0 ada di titik akhir."),
  icon: `M3 5h13M3 10h18M3 14h18M8 19h13${circle(18.5, 5, 2)}${circle(5.5, 19, 2)}`,
  keys: "Alt+F",
  reach: "column",
  picture(view) {
    const [start, end] = view.points;
    const [a, b] = view.at;
    const left = Math.min(a.x, b.x);
    return fibLadder(view, {
      levels: fibLevelsOf({ kind: "fib", text: view.text }),
      // Share 0 is the end and 1 the start: from 100 up to 200, share 0.382 lies at 161.8.
      priceOf: (share) => end.p + (start.p - end.p) * share,
      left,
      right: Math.max(a.x, b.x, left + 40),
    });
  },
};
