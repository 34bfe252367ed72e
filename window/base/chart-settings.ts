import { z } from "zod";
import { CANDLE_PALETTES, CHART_BACKGROUNDS } from "./chart-colors.ts";
import { clamped, fields, keyOf } from "./state/schemas.ts";
import { stored } from "./state/stored.ts";

const on = z.boolean().catch(true);
const off = z.boolean().catch(false);
/** Empty stands for the default colour. */
const color = z
  .string()
  .regex(/^#[0-9a-f]{6}$/i)
  .toLowerCase()
  .catch("");
const whole = (least: number, most: number) => clamped(least, most).transform(Math.round);
const lineStyle = z.enum(["solid", "dash", "dot"]);

/** What the axis menu kept before there were settings. */
const AXIS = { plus: on, tz: z.enum(["server", "local"]).catch("server"), breaks: off };

const chartSettingsRecord = fields({
  palette: keyOf(CANDLE_PALETTES).catch("tema"),
  /** Only kept because stored settings and templates hold it: hollow bodies come from the chart kind alone. */
  hollowUp: off,
  body: on,
  borders: on,
  wick: on,
  bodyUp: color,
  bodyDown: color,
  borderUp: color,
  borderDown: color,
  wickUp: color,
  wickDown: color,
  byPrevClose: off,
  /** Null follows the symbol's digits. */
  precision: z.int().min(0).max(5).nullable().catch(null),
  tz: AXIS.tz,

  stTitle: on,
  stOhlc: on,
  stChange: on,
  stVolume: off,
  stButtons: on,
  stIndValues: on,

  plus: AXIS.plus,
  countdown: on,
  lastLine: on,
  prevClose: off,
  highLow: off,
  askLine: off,
  dateFormat: z.enum(["dmy", "mdy"]).catch("dmy"),
  hour12: off,

  bg: keyOf(CHART_BACKGROUNDS).catch("tema"),
  vGrid: off,
  hGrid: on,
  cross: lineStyle.catch("dash"),
  text: clamped(10, 14).catch(11),
  padTop: clamped(0, 40).catch(6),
  padBottom: clamped(0, 40).catch(6),
  padRight: whole(0, 40).catch(5),

  execSound: off,
  execMarks: on,
  plUnit: z.enum(["money", "pips", "percent"]).catch("money"),
  labelSide: z.enum(["right", "left", "split"]).catch("split"),
  lineBuy: color,
  lineSell: color,
  linePending: color,
  lineSl: color,
  lineTp: color,
  lineAvg: color,
  lineAlert: color,
  lineLast: color,
  lineCross: color,
  lineOpacity: whole(20, 100).catch(100),
  lineWidth: whole(1, 3).catch(1),
  lineStyle: lineStyle.catch("solid"),

  alertLines: on,
  alertActiveOnly: off,
  /** Per cent; also of the sound of a sent order. */
  alertVolume: clamped(0, 100).catch(50),
  /** 0 keeps a notice until it is closed. */
  toastSeconds: clamped(0, 120).catch(15),

  breaks: AXIS.breaks,
  news: on,
  newsFutureOnly: off,
  newsNotify: off,

  /** An AI may change what the chart shows, and switch the screen. */
  aiView: on,
  aiMarks: on,
  aiZones: off,
  studiesPerSymbol: off,
  fibColors: on,
});

/** How every chart looks and behaves, for all symbols and accounts. */
export type ChartSettings = z.output<typeof chartSettingsRecord>;

export const normalizeChartSettings = (value: unknown): ChartSettings => chartSettingsRecord.parse(value);

export const CHART_SETTINGS_DEFAULTS = normalizeChartSettings({});

const olderAxis = stored("zuv.chart.axis", fields(AXIS));

/** As they are saved. What draws a chart reads `shownSettings`, which follows the open dialog. */
export const chartSettings = stored("zuv.chart.settings", chartSettingsRecord, normalizeChartSettings(olderAxis.get()));
