/*
 * Shows each bar's volume as it comes, with a tone of 1 or -1 for its direction; a close equal to
 * the open counts as up.
 */
import type { Study } from "../study.ts";

export const volume: Study = {
  id: "volume",
  short: "Vol",
  category: "volume",
  aliases: "volume tick volume vol",
  pane: true,
  digits: 0,
  title: [],
  inputs: [],
  plots: [{ key: "vol", kind: "hist", color: 0, signed: true }],
  updates: "tail",
  compute(bars) {
    const { open, close } = bars;
    const tone = new Int8Array(bars.length);
    for (let i = 0; i < tone.length; i++) tone[i] = close[i] >= open[i] ? 1 : -1;
    return { plots: { vol: bars.volume }, tone };
  },
};
