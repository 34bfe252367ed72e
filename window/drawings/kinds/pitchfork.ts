/*
 * Builds a fork from three points. `picture` shifts each point by the vector from the handle to
 * the middle of the other two, so the three rays run parallel; a guide joins left and right.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { Kind } from "./kind.ts";
import { line, middle } from "./parts/paths.ts";
import type { Spot } from "./parts/picture.ts";

export const pitchfork: Kind = {
  name: () => "Pitchfork",
  hint: () => t("Klik tiga titik: pangkal, lalu dua ujung garpu."),
  icon: "M3.5 20.5L18.5 5.5M13.5 3L6.5 10l7.5 7.5 7-7",
  reach: "anywhere",
  spans: true,
  picture({ at, geo }) {
    const [handle, left, right] = at;
    const centre = middle(left, right);
    const onward = (from: Spot) => {
      const next = { x: from.x + centre.x - handle.x, y: from.y + centre.y - handle.y };
      return line(geo, from, next, 0, Infinity);
    };
    // `line` may give an empty path, so the picture is dropped only when prongs and base are both
    // empty.
    const [prongs, base] = [at.map(onward).join(""), line(geo, left, right)];
    if (!prongs && !base) return null;
    return {
      paths: [
        { look: "guide", d: base },
        { look: "line", d: prongs },
      ],
      grips: at,
    };
  },
};
