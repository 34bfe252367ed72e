/*
 * Draws three smoothed averages of the bars' middles, each moved ahead by a number of bars of its
 * own. The plots keep the values on the bars they were worked out for, and the move travels
 * separately as a drawing instruction. Events compare lips with jaw; teeth are only drawn.
 */
import { wilder } from "../averages.ts";
import { median } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { crossings, later } from "../series.ts";
import type { Study } from "../study.ts";

export const alligator: Study = {
  id: "alligator",
  short: "Alligator",
  category: "trend",
  aliases: "alligator bill williams jaw teeth lips",
  pane: false,
  digits: "price",
  title: [],
  mt5: true,
  inputs: [
    period(13, "jaw"),
    period(8, "jawShift"),
    period(8, "teeth"),
    period(5, "teethShift"),
    period(5, "lips"),
    period(3, "lipsShift"),
  ],
  plots: [
    { key: "jaw", kind: "line", color: 0, width: 1 },
    { key: "teeth", kind: "line", color: 1, width: 1 },
    { key: "lips", kind: "line", color: 3, width: 1 },
  ],
  events: ["lips_cross_up", "lips_cross_down"],
  updates: "tail",
  compute(bars, inputs) {
    const price = median(bars);
    const jaw = wilder(price, N(inputs, "jaw"));
    const teeth = wilder(price, N(inputs, "teeth"));
    const lips = wilder(price, N(inputs, "lips"));
    // One object serves both the events and the drawing, so the two cannot drift apart.
    const shift = { jaw: N(inputs, "jawShift"), teeth: N(inputs, "teethShift"), lips: N(inputs, "lipsShift") };
    // The lines cross where the user sees them cross.
    const events = crossings(later(lips, shift.lips), later(jaw, shift.jaw), "lips_cross_up", "lips_cross_down");
    // Shifting the plots here as well would move the lines twice.
    return { plots: { jaw, teeth, lips }, events, draw: { shift } };
  },
};
