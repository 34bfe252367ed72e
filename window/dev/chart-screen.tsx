/*
 * Shows a chart with made-up candles, studies and layers, set up by the words in the page's
 * scenario. Many of those words are read into constants as the module loads, the others while
 * rendering. useCandles owns the candle list, and its length goes to useStudies, so the studies
 * cover as many bars as the chart has. What the chart reports goes into told, and with the word
 * two a second chart shares the range bus and follows the first one's crosshair time.
 */
import { useEffect, useMemo, useState } from "react";
import { BUILTIN_STUDIES } from "../../core/studies/catalogue.ts";
import { createRangeBus } from "../base/chart/buses.ts";
import { CandleChart } from "../base/chart/candle-chart.tsx";
import { CHART_KINDS } from "../base/chart/kinds/chart-kinds.ts";
import type { ChartLayer } from "../base/chart/layer.ts";
import { baselineLayer } from "../base/chart/marks/baseline-handle.tsx";
import type { ChartLook } from "../base/chart/paint/look.ts";
import type { CandleChartProps } from "../base/chart/props.ts";
import type { ScaleMode } from "../base/chart/scales/price-scale.ts";
import type { StudyAction, StudyView } from "../base/chart/study-view.ts";
import { ContextMenu, type MenuItem } from "../base/widgets/menu.tsx";
import { noteDraft } from "../drawings/layer/note-draft.ts";
import { useDrawingsLayer } from "../drawings/layer/use-drawings-layer.tsx";
import { useExecutionsLayer } from "../market/executions/executions-layer.tsx";
import { plusLayer } from "../market/menus/plus-button.tsx";
import { useNewsLayer } from "../news/on-chart/news-layer.tsx";
import { editor, HOST } from "./bench/editor.ts";
import { madeUpCandles, madeUpExecs, madeUpNews, madeUpStudy, SERVER_OFFSET_MS } from "./chart-data.ts";
import { scene } from "./fake-api.ts";

const ALL = madeUpCandles(scene("many") ? 50_000 : 900);
const KIND = CHART_KINDS.find(({ id }) => scene(id))?.id;
/**
 * Filtering the catalogue keeps its order, whatever the order of the words, and takes a study once
 * even when both study:ema and studies are given.
 */
const STUDIES = BUILTIN_STUDIES.map(({ id }) => id).filter(
  (id) => scene(`study:${id}`) || (scene("studies") && ["ema", "bb", "rsi", "macd"].includes(id)),
);
const SCALE: ScaleMode = {
  mode: scene("log") ? "log" : scene("percent") ? "percent" : "normal",
  invert: scene("invert"),
};
const LOOK: ChartLook = {
  ...(scene("marks") && { prevClose: true, highLow: true, legend: { volume: true } }),
  ...(scene("palette") && {
    bg: ["#fbf6ea", "#efe7d3", "#0b1526", "#16233a"],
    candle: ["#2563eb", "#262626", "#4f86e0", "#e8f4fc"],
  }),
};
const [NEWS, EXECS] = scene("marks") ? [madeUpNews(ALL), madeUpExecs(ALL)] : [undefined, null];
const TROUBLE: Partial<CandleChartProps> = scene("trouble")
  ? { pausedStudies: [{ uid: "paused", type: "adx", name: "ADX 14", why: "Too slow for so many candles." }] }
  : {};
/**
 * Made once for the page, so both charts get the same bus on each render. Null also keeps the
 * second chart from being rendered and leaves onCrossTime unset.
 */
const BUS = scene("two") ? createRangeBus() : null;

/** The newest thing that the chart reported under each name, for whoever drives the page. */
const told: Record<string, unknown> = {};
// The object is changed in place from here on, so a reference taken from the global object keeps
// showing the newest reports.
Object.assign(globalThis, { told });

function useCandles() {
  const [candles, setCandles] = useState(scene("paged") ? ALL.slice(-300) : ALL);
  useEffect(() => {
    if (!scene("live")) return;
    const timer = setInterval(() => {
      const move = (Math.random() - 0.5) * 2;
      setCandles((list) => {
        const last = list.at(-1)!;
        // Each tick moves the close by at most 1, and high and low widen where needed to hold it.
        const close = last.close + move;
        return list.with(-1, { ...last, close, high: Math.max(last.high, close), low: Math.min(last.low, close) });
      });
    }, 100);
    return () => clearInterval(timer);
  }, []);
  // Takes the 300 candles just before those in the list: with 300 loaded that is slice(-600,
  // -300), which makes 600. Once the list is as long as ALL, onNeedHistory becomes undefined and
  // the chart can't ask again.
  const loadOlder = () => setCandles((list) => [...ALL.slice(-list.length - 300, -list.length), ...list]);
  return { candles, onNeedHistory: candles.length < ALL.length ? loadOlder : undefined };
}

function useStudies(count: number) {
  const [order, setOrder] = useState(STUDIES);
  // Fields to lay over the computed studies by uid, which madeUpStudy sets to the type. The
  // entries for ema and bb show up when those studies are in the scenario too.
  const [changes, setChanges] = useState<Record<string, Partial<StudyView>>>(
    scene("trouble")
      ? {
          ema: { error: "Loading H4 candles…" },
          bb: {
            extra: {
              table: [
                ["Trend", "up"],
                ["ATR", "12.40"],
              ],
            },
          },
        }
      : {},
  );
  const [maxPane, setMaxPane] = useState<string | null>(null);
  // Computed from ALL by count and not from the live list, so a tick, which keeps the length,
  // doesn't compute the studies again, while loading older candles does. Changes are laid over in
  // a step of their own, so hiding or folding a study doesn't compute them again either.
  const computed = useMemo(() => order.map((type) => madeUpStudy(type, ALL.slice(-count))), [order, count]);
  // The spread is shallow: the extra given for bb replaces the whole computed extra.
  const studies = useMemo(() => computed.map((study) => ({ ...study, ...changes[study.uid] })), [computed, changes]);
  const change = (uid: string, fields: Partial<StudyView>) =>
    setChanges((all) => ({ ...all, [uid]: { ...all[uid], ...fields } }));

  function onStudy(uid: string, action: StudyAction) {
    const others = order.filter((other) => other !== uid);
    // The computed list follows order one to one, so this index finds the study in studies as
    // well.
    const at = order.indexOf(uid);
    if (action === "hide") change(uid, { hidden: !studies[at].hidden });
    if (action === "fold") change(uid, { collapsed: !studies[at].collapsed });
    if (action === "max") setMaxPane(maxPane === uid ? null : uid);
    if (action === "remove") setOrder(others);
    if (action === "up" || action === "down") setOrder(others.toSpliced(at + (action === "up" ? -1 : 1), 0, uid));
  }
  return { studies, maxPane, onStudy, onPaneHeight: (uid: string, height: number) => change(uid, { height }) };
}

function useLayers(baseline: ChartLayer): ChartLayer[] {
  const drawings = useDrawingsLayer(editor, "M15", HOST);
  const plus = plusLayer(({ price }) => Object.assign(told, { plus: price }));
  // Both hooks are called even when EXECS is null and NEWS undefined, as React needs the same
  // hooks in the same order on each render.
  return [drawings, baseline, plus, useExecutionsLayer(EXECS), useNewsLayer(NEWS)];
}

/**
 * A chart on made-up candles: picture.mjs chart --scenario WORDS. The words: a kind's id; log, percent, invert;
 * studies, or study:ID for any study; trouble (a failed and a paused study, a table); marks; palette; many (50,000
 * candles); paged; live; two (charts that share range and crosshair).
 */
export function ChartScreen() {
  const { candles, onNeedHistory } = useCandles();
  const studies = useStudies(candles.length);
  const [baseline, onBaseline] = useState(0.5);
  // For other kinds a bare layer with just an id stands in for the handle, so the list of layers
  // keeps its length and order.
  const layers = useLayers(KIND === "baseline" ? baselineLayer({ baseline, onBaseline }) : { id: "baseline" });
  const [crossTime, setCrossTime] = useState<number | null>(null);
  const [menu, setMenu] = useState<{ x: number; y: number; items: MenuItem[] }>();
  const shared = { candles, digits: 2, bid: candles.at(-1)?.close, serverOffsetMs: SERVER_OFFSET_MS, rangeBus: BUS };

  return (
    <div style={{ display: "grid", gridAutoFlow: "column", gridAutoColumns: "1fr", gap: 8, height: "100%" }}>
      <CandleChart
        title="XAUUSD M15"
        {...{ ...shared, ...studies, ...TROUBLE, layers, baseline, onNeedHistory }}
        kind={KIND}
        scale={SCALE}
        look={LOOK}
        rangeLead
        sessionBreaks={scene("marks")}
        onCrossTime={BUS ? setCrossTime : undefined}
        onRange={(from, to) => Object.assign(told, { range: { from, to } })}
        onMenu={({ clientX: x, clientY: y, reset, ...place }) => {
          Object.assign(told, { place });
          setMenu({
            x,
            y,
            items: [
              { label: "Reset", run: reset },
              {
                label: "Note",
                // The rest of the event, place, gives the time and price that anchor the note,
                // while x and y are where the pointer was.
                run: () => noteDraft.set({ editor, point: { t: place.time, p: place.price }, x: place.x, y: place.y }),
              },
            ],
          });
        }}
        onAxisMenu={(axis, { clientX: x, clientY: y, reset, auto }) =>
          setMenu({ x, y, items: [axis === "price" ? { label: "Auto", run: auto } : { label: "Reset", run: reset }] })
        }
      />
      {BUS && (
        <CandleChart
          title="XAUUSD M15"
          {...shared}
          kind="area"
          lockTime={crossTime}
          onRange={(from, to) => Object.assign(told, { second: { from, to } })}
        />
      )}
      {menu && <ContextMenu {...menu} label="Chart" onClose={() => setMenu(undefined)} />}
    </div>
  );
}
