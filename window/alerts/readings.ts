import type { Candle, StudyEnv } from "../../core/studies/records.ts";
import type { ChartDrawing } from "../../shared/drawings.ts";
import { secondsOfTime } from "../base/chart/candle-time.ts";
import { barTimes, type Calendar } from "../base/chart/view/bar-times.ts";
import { computeStudy } from "../studies/compute.ts";
import { isScriptStudy } from "../studies/definitions.ts";
import { isTrendLineKind, trendLineLevel } from "./line-level.ts";
import { type AlertCondition, type AlertSource, isMoveOp } from "./records.ts";

/** What a condition is tested against. */
export interface AlertReading {
  /** One step earlier: the bid of the pass before, or the value on the bar before. */
  prev: number | null;
  now: number;
  /** The bar's close, where a study is read on it. */
  close?: number;
  /** For a move: where it began within so many bars. */
  back?: number | null;
  /** Where a drawn line stands on the bar read. */
  level?: number;
  /** When the bar read opened; none from bid to bid. */
  stamp?: number;
  /** When the bar before that one opened. */
  before?: number;
  /** How far above its level the value stands on the bar that is still forming. */
  above?: number;
  /** When the newest bar opened, if that bar is over too: while the market is closed, none follows it. */
  over?: number;
}

/** One for each candle. */
export type PlotValues = readonly (number | null)[];

export const LEAST_CANDLES = 4;

/** The newest candle is still forming. */
const lastClosed = (candles: readonly Candle[]) => candles.length - 2;
const stampOf = (candle: Candle) => secondsOfTime(candle.time);

function studyOn(candles: readonly Candle[], { type, inputs }: AlertSource, uid: string, env?: StudyEnv) {
  const study = { uid, type, inputs, style: {}, hidden: false, tfs: null, height: 0, collapsed: false };
  const view = computeStudy(study, candles, 2, env);
  return view?.error === undefined ? view : undefined;
}

/** What is read beside the candles. */
interface ReadingSources {
  drawings?: readonly ChartDrawing[];
  /** How long a bar lasts, as the chart is told it: by that a line goes on beyond the candles. */
  barSeconds?: number;
  /** The symbol's, as the chart has it. */
  calendar?: Calendar;
  /** Of the account's broker. */
  env?: StudyEnv;
  scriptValues?: (source: AlertSource) => PlotValues | undefined;
}

function lineReading(
  { line }: AlertCondition,
  candles: readonly Candle[],
  bid: number | undefined,
  { drawings, barSeconds, calendar }: ReadingSources,
): AlertReading | null {
  const drawing = drawings?.find(({ id }) => id === line?.drawing);
  if (!drawing || !isTrendLineKind(drawing.kind)) return null;
  const times = barTimes(candles, barSeconds, calendar);
  const at = lastClosed(candles);
  const levelAt = (index: number) => trendLineLevel(drawing.kind, drawing.points, times, index);
  const [before, level, forming] = [at - 1, at, at + 1].map(levelAt);
  if (before === null || level === null) return null;
  return {
    // The earlier close moves along with the line, so that each is compared with the line on its own bar.
    ...{ prev: candles[at - 1].close - before + level, now: candles[at].close, level },
    ...{ stamp: stampOf(candles[at]), before: stampOf(candles[at - 1]) },
    above: bid === undefined || forming === null ? undefined : bid - forming,
  };
}

function studyEventReading(
  { source, event }: AlertCondition,
  candles: readonly Candle[],
  uid: string,
  env?: StudyEnv,
): AlertReading | null {
  const view = source && !isScriptStudy(source.type) && studyOn(candles, source, uid, env);
  if (!view) return null;
  const at = lastClosed(candles);
  const happened = view.events?.some(({ i, key }) => i === at && key === event);
  return { prev: null, now: happened ? 1 : 0, close: candles[at].close, stamp: stampOf(candles[at]) };
}

/**
 * Where a move within these bars began: a wide alert would stay silent at a fall that a narrow one tells, did it only look at
 * the first of them. None if they don't reach back that far.
 */
function moveStart(op: AlertCondition["op"], values: readonly (number | null | undefined)[]): number | null {
  const known = values.filter((value) => typeof value === "number");
  if (typeof values[0] !== "number") return null;
  return op === "move_up" ? Math.min(...known) : Math.max(...known);
}

/** The reading of a condition that needs candles. Studies and lines are read on closed bars only. */
export function alertReading(
  condition: AlertCondition,
  candles: readonly Candle[],
  bid: number | undefined,
  uid: string,
  sources: ReadingSources = {},
): AlertReading | null {
  if (candles.length < LEAST_CANDLES) return null;
  const { op, source, line, bars = 1 } = condition;
  const at = lastClosed(candles);
  if (!source) {
    if (line) return lineReading(condition, candles, bid, sources);
    if (bid === undefined) return null;
    const closes = Array.from({ length: bars }, (_, i) => candles[at + 1 - bars + i]?.close);
    const back = moveStart(op, closes);
    return { prev: candles[at].close, now: bid, back, stamp: stampOf(candles[at + 1]) };
  }
  if (op === "event") return studyEventReading(condition, candles, uid, sources.env);

  const values = isScriptStudy(source.type)
    ? sources.scriptValues?.(source)
    : studyOn(candles, source, uid, sources.env)?.plots.find(({ key }) => key === source.plot)?.values;
  const valueAt = (index: number) => values?.[index] ?? null;
  const now = valueAt(at);
  if (now === null) return null;
  const { close } = candles[at];
  const forming = valueAt(at + 1);
  return {
    ...{ prev: valueAt(at - 1), now, close, stamp: stampOf(candles[at]), before: stampOf(candles[at - 1]) },
    above: forming === null ? undefined : forming - condition.price,
    ...(isMoveOp(op) && {
      back: moveStart(
        op,
        Array.from({ length: bars }, (_, i) => valueAt(at - bars + i)),
      ),
    }),
  };
}
