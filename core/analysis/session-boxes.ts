import type { BrokerCandle } from "../bridge/records.ts";
import { SESSIONS } from "./trading-sessions.ts";

interface SessionBox {
  name: "Asia" | "London" | "New York";
  /** On the broker's clock, as in candles. */
  from: number;
  to: number;
  high: number;
  low: number;
}

const BOXES = [
  ["Asia", SESSIONS.asia],
  ["London", SESSIONS.london],
  ["New York", SESSIONS.new_york],
] as const;

/** Where the market has moved in each session of the last candle's UTC day; none for candles above an hour. */
export function sessionBoxes(
  candles: readonly BrokerCandle[],
  tfSeconds: number,
  serverOffsetHours: number,
): SessionBox[] {
  const last = candles.at(-1);
  if (!last || tfSeconds > 3600) return [];
  const offset = Math.round(serverOffsetHours * 3600);
  const midnight = Math.floor((last.time - offset) / 86_400) * 86_400 + offset;
  return BOXES.flatMap(([name, [start, end]]) => {
    const from = midnight + start * 3600;
    const to = midnight + end * 3600;
    const inside = candles.filter(({ time }) => time >= from && time < to);
    if (inside.length === 0) return [];
    return {
      name,
      from,
      to: Math.min(to, last.time + tfSeconds),
      high: Math.max(...inside.map(({ high }) => high)),
      low: Math.min(...inside.map(({ low }) => low)),
    };
  });
}
