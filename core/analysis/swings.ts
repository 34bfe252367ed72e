import type { BrokerCandle } from "../bridge/records.ts";
import { Bars } from "../studies/bars.ts";
import { swingsOf } from "../studies/structure/swings.ts";

export interface SwingPoint {
  /** Its candle's place in the list. */
  index: number;
  time: number;
  /** The candle's high for a swing high, its low for a swing low. */
  price: number;
  kind: "high" | "low";
  /** Higher or lower than the swing of its kind before it; none on the first. An equal one counts as lower. */
  label?: "HH" | "LH" | "HL" | "LL";
}

/** The candles that stand out from `wing` candles on either side; of equal ones in a row the first. */
export function swings(candles: readonly BrokerCandle[], wing = 2): SwingPoint[] {
  return swingsOf(new Bars(candles), wing).map(({ i, price, high }) => ({
    index: i,
    time: candles[i].time,
    price,
    kind: high ? "high" : "low",
  }));
}

/** Swings with their labels. */
export function swings2(candles: readonly BrokerCandle[], wing = 3): SwingPoint[] {
  const before: { high?: number; low?: number } = {};
  return swings(candles, wing).map((swing) => {
    const { kind, price } = swing;
    const last = before[kind];
    before[kind] = price;
    if (last === undefined) return swing;
    if (kind === "high") return { ...swing, label: price > last ? "HH" : "LH" };
    return { ...swing, label: price > last ? "HL" : "LL" };
  });
}
