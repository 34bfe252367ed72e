import { CandleChart } from "../../base/chart/candle-chart.tsx";
import { KINDS } from "../../drawings/kinds/index.ts";
import { useDrawingsLayer } from "../../drawings/layer/use-drawings-layer.tsx";
import { madeUpCandles } from "../chart-data.ts";
import { madeUpDrawings } from "../drawing-data.ts";
import { editor, HOST } from "./editor.ts";
import { mount } from "./mount.ts";

const CANDLES = madeUpCandles(50_000);

/** How many pictures have been built. */
export const seen = { built: 0 };
for (const kind of Object.values(KINDS)) {
  const { picture } = kind;
  kind.picture = (view) => {
    seen.built += 1;
    return picture(view);
  };
}

/** Two hundred drawings over so many of the newest bars. The anchored VWAPs begin at the oldest candles. */
export function spread(bars: number): void {
  const [oldest] = madeUpDrawings("XAUUSD", CANDLES, 1);
  const drawings = madeUpDrawings("XAUUSD", CANDLES.slice(-bars), 200, 7);
  editor.drawings.take(drawings.map((one) => (one.kind === "avwap" ? { ...one, points: oldest.points } : one)));
}

/** Selects the topmost Fibonacci retracement. */
export const select = (): void =>
  editor.select(editor.drawings.list.findLast(({ kind }) => kind === "fib")?.id ?? null);

function Chart() {
  const layers = [useDrawingsLayer(editor, "M15", HOST)];
  return <CandleChart title="XAUUSD M15" digits={2} candles={CANDLES} layers={layers} />;
}

mount(<Chart />);
