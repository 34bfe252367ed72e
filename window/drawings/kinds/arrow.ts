/*
 * Draws a straight shaft and adds an open tip of two barbs at its second point.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { Kind } from "./kind.ts";
import { through } from "./parts/paths.ts";
import { straight } from "./parts/straight.ts";

export const arrow: Kind = {
  name: () => t("Panah"),
  hint: () => t("Tarik dari pangkal ke ujung panah (atau klik dua kali)."),
  icon: "M5 19L19 5M10.5 5H19v8.5",
  spans: true,
  picture(view) {
    const shaft = straight(view);
    const [tail, head] = view.at;
    const angle = Math.atan2(head.y - tail.y, head.x - tail.x);
    const length = 10 + view.width * 1.5;
    // The end of a barb, reached by going back from the head along the shaft, turned by the given
    // angle in radians; 0.45 is about 26 degrees to either side.
    const barb = (turn: number) => ({
      x: head.x - length * Math.cos(angle + turn),
      y: head.y - length * Math.sin(angle + turn),
    });
    shaft?.paths.push({ look: "tip", d: through([barb(-0.45), head, barb(0.45)]) });
    return shaft;
  },
};
