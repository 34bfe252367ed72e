/*
 * Draws the length of a first move as a ladder of levels from a third point on.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { Kind } from "./kind.ts";
import { fibLadder } from "./parts/fib-ladder.ts";
import { fibLevelsOf } from "./parts/fib-levels.ts";

export const fibext: Kind = {
  name: () => "Fibonacci extension",
  hint: () =>
    t("Tarik dari awal gerakan ke akhirnya, lalu klik di ujung koreksinya; level dihitung dari titik ketiga."),
  icon: "M3 20l4.5-10 4 6H21M12 4.5h9M12 10.5h9",
  reach: "rightward",
  picture(view) {
    const [start, end, pullback] = view.points;
    const [a, b, c] = view.at;
    // As wide as the move itself, but at least 60 pixels, so a steep move still gets readable
    // levels.
    const right = c.x + Math.max(60, Math.abs(b.x - a.x));
    if (Math.max(a.x, b.x, right) < 0) return null;
    return fibLadder(view, {
      levels: fibLevelsOf({ kind: "fibext", text: view.text }),
      // A move from 100 to 150 with its pullback at 130 puts share 1 at 180.
      priceOf: (share) => pullback.p + (end.p - start.p) * share,
      left: c.x,
      right,
    });
  },
};
