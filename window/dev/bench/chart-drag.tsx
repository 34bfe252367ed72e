import { CandleChart } from "../../base/chart/candle-chart.tsx";
import { useDraw } from "../../drawings/layer/use-draw.tsx";
import { madeUpDrawings } from "../drawing-data.ts";
import { editor, HOST } from "./editor.ts";
import { CANDLES, LINES, STUDIES } from "./long-history.ts";
import { mount } from "./mount.ts";

/** Forty drawings of all kinds: half among the newest bars, half spread far back. */
const DRAWINGS = [300, 8000].flatMap((bars) => madeUpDrawings("XAUUSD", CANDLES.slice(-bars), 20));
editor.drawings.take(DRAWINGS.map((drawing, k) => ({ ...drawing, id: k + 1 })));

const Chart = () => (
  <CandleChart
    title="XAUUSD M15"
    digits={2}
    candles={CANDLES}
    bid={CANDLES[CANDLES.length - 1].close}
    studies={STUDIES}
    lines={LINES}
    onLineMove={() => {}}
    draw={useDraw(editor, "M15", HOST)}
  />
);

mount(<Chart />);
