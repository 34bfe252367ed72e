/*
 * Draws made-up trades, an alert and a team plan as lines on a chart and notes what the user asks
 * of them. The lines of one position or order are linked by their owner, and hooks turn them into
 * layers. The callbacks write short entries to asked, which is on the global object, and change no
 * prices; closing a trade is the one that also takes lines away.
 */
import { useMemo, useState } from "react";
import { CandleChart } from "../base/chart/candle-chart.tsx";
import { formatNumber, formatSigned } from "../base/format.ts";
import { store } from "../base/state/store.ts";
import { useAlertLinesLayer } from "../market/alerts/alert-layer.tsx";
import { plusLayer } from "../market/menus/plus-button.tsx";
import type { TradeLook } from "../market/trade-lines/line-style.ts";
import { useTradeLayers } from "../market/trade-lines/trade-layers.tsx";
import type { TradeLine } from "../market/trade-lines/trade-line.ts";
import { usePlanLinesLayer } from "../team/plan-layer.tsx";
import { madeUpCandles } from "./chart-data.ts";
import { scene } from "./fake-api.ts";

const CANDLES = madeUpCandles(900);
const SEEN = CANDLES.slice(-110);
const LOW = Math.min(...SEEN.map(({ low }) => low));
const HIGH = Math.max(...SEEN.map(({ high }) => high));
const BID = CANDLES[CANDLES.length - 1].close;
const LOOK: TradeLook = { labelSide: scene("left") ? "left" : scene("split") ? "split" : "right" };

/** So many per cent up the prices in view. */
const at = (percent: number) => Math.round(LOW * 100 + (HIGH - LOW) * percent) / 100;
/**
 * The count in chars covers the signed amount at the end of the label, so that part can be told
 * from the text before it. A result of 0 gets the tone down.
 */
const withProfit = (text: string, profit: number): Pick<TradeLine, "label" | "pl"> => ({
  label: text + formatSigned(profit),
  pl: { chars: formatSigned(profit).length, tone: profit > 0 ? "up" : "down" },
});

/**
 * Owners that start with p are open positions with a profit at BID; others are pending orders,
 * whose entry can be dragged. The tip drops that first letter: p1 gives #1.
 */
function trade(owner: string, type: string, price: number, levels: { sl?: number; tp?: number } = {}): TradeLine[] {
  // Ten per unit of price, with the sign turned for sells: a SELL at 100 with its sl at 103 gives
  // -30.
  const resultAt = (other: number) => (other - price) * (type.startsWith("BUY") ? 10 : -10);
  const both = (["sl", "tp"] as const).map((kind): TradeLine => {
    const name = kind.toUpperCase();
    // A level that isn't given falls on the entry price, which is how it is recognised below.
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
  // Levels on the entry price travel inside the entry's add and are left out of the returned
  // lines. For p3, with a tp alone, that is the sl, and the result is the entry and its tp.
  const add = both.filter((line) => line.price === price);
  const common = { owner, type, price, add, own: true, volume: 0.1, tip: `#${owner.slice(1)}` };
  const text = `${type} ${formatNumber(0.1)} lot`;
  const entry: TradeLine = owner.startsWith("p")
    ? { ...common, id: owner, kind: "entry", profit: resultAt(BID), ...withProfit(`${text}, `, resultAt(BID)) }
    : { ...common, id: `${owner}:price`, kind: "pending", drag: true, label: text };
  return [entry, ...both.filter((line) => !add.includes(line))];
}

/**
 * The tp of p1 and p3 are both at 68, and p3, p4 and p5 lie within 3 per cent, so lines come close
 * together. The word many adds 90 orders, from 5 to 94 per cent.
 */
const LINES: TradeLine[] = [
  ...trade("p1", "SELL", at(80), { sl: at(95), tp: at(68) }),
  ...trade("p2", "SELL", at(60)),
  ...trade("p3", "BUY", at(42), { tp: at(68) }),
  ...trade("p4", "BUY", at(40.5)),
  ...trade("p5", "BUY", at(39), { sl: at(30) }),
  ...trade("o6", "BUY LIMIT", at(18)),
  ...Array.from({ length: scene("many") ? 90 : 0 }, (_, i) => trade(`o${100 + i}`, "SELL LIMIT", at(i + 5))).flat(),
];
/** The same once the broker has removed the levels of p1. */
const BARE = [...trade("p1", "SELL", at(80)), ...LINES.filter(({ owner }) => owner !== "p1")];
const ALERT = { id: "a:7", price: at(50), label: `XAUUSD ≥ ${formatNumber(at(50))}`, tip: "once", dim: false };
const PLAN = { id: "team:8:e", caseId: 8, price: at(8), label: "Team plan: BUY", tip: "Waits for review", dim: false };
const [ALERTS, PLANS] = [[ALERT], [PLAN]];
const MODE = scene("compact") ? "compact" : scene("hidden") ? "hidden" : "all";

/** Everything that the chart asked for, for whoever drives the page. */
const asked: string[] = [];
/**
 * Setting this store from outside swaps LINES for BARE while the chart is up.
 */
const isBare = store(false);
Object.assign(globalThis, { asked, isBare });
const ask = (...words: (string | number)[]) => void asked.push(words.join(" "));

/** Trade, alert and team lines on made-up candles: picture.mjs lines --scenario compact|hidden,left|split,many. */
export function LinesScreen() {
  const [closed, setClosed] = useState<(string | undefined)[]>([]);
  const all = isBare.use() ? BARE : LINES;
  // Lines go by owner, so closing an entry takes its sl and tp along; a line without an owner
  // stays.
  const lines = useMemo(() => all.filter(({ owner }) => !owner || !closed.includes(owner)), [all, closed]);
  const [trades, buttons] = useTradeLayers(
    { lines, mode: MODE, look: LOOK },
    {
      onMove: ({ id, price: from }, price) => ask("move", id, (price - from).toFixed(2)),
      onLost: () => ask("lost"),
      onClose: ({ id, owner }) => {
        ask("close", id);
        setClosed([...closed, owner]);
      },
      onMenu: ({ id }) => ask("menu", id),
    },
  );
  const alerts = useAlertLinesLayer(ALERTS, "var(--draw-1)", {
    onMove: ({ id, price: from }, price) => ask("move", id, (price - from).toFixed(2)),
    onDelete: ({ id }) => ask("delete", id),
    onMenu: ({ id }) => ask("menu", id),
  });
  const plans = usePlanLinesLayer(PLANS, "var(--draw-1)", (id) => ask("team", id));
  return (
    <CandleChart
      title="XAUUSD M15"
      candles={CANDLES}
      digits={2}
      bid={BID}
      layers={[plans, trades, alerts, buttons, plusLayer(() => ask("plus"))]}
      onMenu={() => ask("chart menu")}
    />
  );
}
