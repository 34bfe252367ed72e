import { useMemo, useState } from "react";
import { CandleChart } from "../base/chart/candle-chart.tsx";
import type { ChartLine } from "../base/chart/chart-line.ts";
import { formatNumber, formatSigned } from "../base/format.ts";
import { madeUpCandles } from "./chart-data.ts";
import { scene } from "./fake-api.ts";

const CANDLES = madeUpCandles(900);
const SEEN = CANDLES.slice(-110);
const LOW = Math.min(...SEEN.map(({ low }) => low));
const HIGH = Math.max(...SEEN.map(({ high }) => high));
const BID = CANDLES[CANDLES.length - 1].close;
const LOOK = { labelLeft: scene("left"), labelSplit: scene("split") };

/** So many per cent up the prices in view. */
const at = (percent: number) => Math.round(LOW * 100 + (HIGH - LOW) * percent) / 100;
const withProfit = (text: string, profit: number): Pick<ChartLine, "label" | "pl"> => ({
  label: text + formatSigned(profit),
  pl: { chars: formatSigned(profit).length, tone: profit > 0 ? "up" : "down" },
});

function trade(owner: string, type: string, price: number, levels: { sl?: number; tp?: number } = {}): ChartLine[] {
  const resultAt = (other: number) => (other - price) * (type.startsWith("BUY") ? 10 : -10);
  const both = (["sl", "tp"] as const).map((kind): ChartLine => {
    const name = kind.toUpperCase();
    const level = levels[kind] ?? price;
    const note = (other: number) => `${formatNumber(other)}, ${formatSigned(resultAt(other))}`;
    return {
      id: `${owner}:${kind}`,
      owner,
      kind,
      name,
      note,
      price: level,
      drag: true,
      ...withProfit(`${name} `, resultAt(level)),
    };
  });
  const add = both.filter((line) => line.price === price);
  const common = { owner, type, price, add, own: true, volume: 0.1, tip: `#${owner.slice(1)}` };
  const text = `${type} ${formatNumber(0.1)} lot`;
  const entry: ChartLine = owner.startsWith("p")
    ? { ...common, id: owner, kind: "entry", profit: resultAt(BID), ...withProfit(`${text}, `, resultAt(BID)) }
    : { ...common, id: `${owner}:price`, kind: "pending", drag: true, label: text };
  return [entry, ...both.filter((line) => !add.includes(line))];
}

const LINES: ChartLine[] = [
  ...trade("p1", "SELL", at(80), { sl: at(95), tp: at(68) }),
  ...trade("p2", "SELL", at(60)),
  ...trade("p3", "BUY", at(42), { tp: at(68) }),
  ...trade("p4", "BUY", at(40.5)),
  ...trade("p5", "BUY", at(39), { sl: at(30) }),
  ...trade("o6", "BUY LIMIT", at(18)),
  ...Array.from({ length: scene("many") ? 90 : 0 }, (_, i) => trade(`o${100 + i}`, "SELL LIMIT", at(i + 5))).flat(),
  { id: "a:7", kind: "alert", price: at(50), drag: true, label: `XAUUSD ≥ ${formatNumber(at(50))}`, tip: "once" },
  { id: "team:8:e", kind: "alert", team: true, price: at(8), label: "Team plan: BUY", tip: "Waits for review" },
];

/** Everything that the chart asked for, for whoever drives the page. */
const asked: string[] = [];
Object.assign(globalThis, { asked });
const ask = (...words: (string | number)[]) => void asked.push(words.join(" "));

/** Trade, alert and team lines on made-up candles: picture.mjs lines --scenario compact|hidden,left|split,many. */
export function LinesScreen() {
  const [closed, setClosed] = useState<(string | undefined)[]>([]);
  const lines = useMemo(() => LINES.filter(({ owner }) => !owner || !closed.includes(owner)), [closed]);
  return (
    <CandleChart
      title="XAUUSD M15"
      candles={CANDLES}
      digits={2}
      bid={BID}
      look={LOOK}
      lines={lines}
      tradeMode={scene("compact") ? "compact" : scene("hidden") ? "hidden" : "all"}
      onLineMove={(line, price) => ask("move", line.id, (price - line.price).toFixed(2))}
      onLineClose={({ id, owner }) => {
        ask("close", id);
        setClosed([...closed, owner]);
      }}
      onLineMenu={({ id }) => ask("menu", id)}
      onAlertAct={(id, action) => ask("alert", action, id)}
      onTeamLine={(id) => ask("team", id)}
      onMenu={() => ask("chart menu")}
      onPlus={() => ask("plus")}
    />
  );
}
