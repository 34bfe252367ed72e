/*
 * Hangs one stop below the highest price of the window and stands another above the lowest, each a
 * multiple of the average true range away. The scan moves both on every bar that has a range,
 * while the trend decides which one is drawn. Changes of that trend become the events and marks.
 */
import { atrOf } from "../averages.ts";
import { nul } from "../bars.ts";
import { flipMarks } from "../flip-marks.ts";
import { F, float, N, period, select } from "../inputs.ts";
import { scan } from "../replay.ts";
import { rolling, tones } from "../series.ts";
import type { Study } from "../study.ts";

/** A stop that hangs from the highest price, and one that stands on the lowest. */
export const chandelier: Study = {
  id: "chandelier",
  short: "Chandelier",
  category: "trend",
  aliases: "chandelier exit ce atr stop",
  pane: false,
  digits: "price",
  title: ["n", "mult"],
  inputs: [period(22), float("mult", 3, 0.1, 20, 0.1), select("ext", "hl", ["hl", "close"])],
  plots: [
    { key: "long", kind: "line", color: 3, width: 1.5 },
    { key: "short", kind: "line", color: 1, width: 1.5 },
  ],
  events: ["buy", "sell"],
  updates: "tail",
  compute(bars, inputs) {
    const { close } = bars;
    const n = N(inputs, "n");
    const times = F(inputs, "mult");
    const byClose = inputs.ext === "close";
    const atr = atrOf(bars, n);
    const highest = rolling(byClose ? close : bars.high, n, true);
    const lowest = rolling(byClose ? close : bars.low, n, false);
    const long = nul(bars.length);
    const short = nul(bars.length);
    const direction = new Int8Array(bars.length);
    // Both stops trail all the time; the closes tell which of them holds.
    scan(0, bars.length, { long: Number.NaN, short: Number.NaN, rising: true }, (i, state) => {
      if (Number.isNaN(atr[i])) return;
      const { long: below, short: above } = state;
      // Compares with the stops of the bar before, so it must run before they move. A close
      // between the two leaves the trend as it was, and so do the NaN stops at the start.
      if (close[i] > above) state.rising = true;
      else if (close[i] < below) state.rising = false;
      state.long = highest[i] - times * atr[i];
      state.short = lowest[i] + times * atr[i];
      // Holds the stop while the last close was beyond it. With a highest of 110 and a multiple of
      // 3, a range growing from 4 to 5 would lower it from 98 to 95, but it stays at 98.
      if (close[i - 1] > below) state.long = Math.max(below, state.long);
      if (close[i - 1] < above) state.short = Math.min(above, state.short);
      direction[i] = state.rising ? 1 : -1;
      if (state.rising) long[i] = state.long;
      else short[i] = state.short;
    });
    const { events, marks } = flipMarks(direction, bars, "buy", "sell", "Buy", "Sell");
    // Only one of the two lines has a value on a bar, so tones leaves the other without a colour
    // there.
    const lineTones = { long: tones(long, "up"), short: tones(short, "down") };
    return { plots: { long, short }, events, draw: { lineTones, marks } };
  },
};
