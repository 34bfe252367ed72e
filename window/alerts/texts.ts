import { cleanInputs } from "../../core/studies/inputs.ts";
import type { StudyInputs } from "../../core/studies/records.ts";
import { t } from "../../shared/i18n/t.ts";
import { formatNumber, localMoment } from "../base/format.ts";
import { numberedName } from "../drawings/record.ts";
import { findStudy, isScriptStudy, type LabelledPlot, type StudyDefinition } from "../studies/definitions.ts";
import { studyDigits, studyLabel } from "../studies/instance.ts";
import {
  type AlertCondition,
  type AlertLine,
  type AlertSource,
  alertConditions,
  channelEdges,
  conditionNeedsCandles,
  isChannelOp,
  isMoveOp,
  isPlainPriceAlert,
  type PriceAlert,
} from "./records.ts";
import { MESSAGE_VALUES, opLabel } from "./words.ts";

/** One plot of a study as what a condition watches, named as the chart names it. */
export function plotSource(def: StudyDefinition, inputs: StudyInputs, plot: LabelledPlot): AlertSource {
  const name = studyLabel(def, inputs) + (def.plots.length > 1 ? ` (${plot.label})` : "");
  const source = { type: def.id, inputs, plot: plot.key, name };
  return isScriptStudy(def.id) ? { ...source, inputs: cleanInputs(def, inputs), label: plot.label } : source;
}

/** The decimals of what a condition watches, on a symbol whose prices have `digits`. */
export function conditionDigits({ source }: Pick<AlertCondition, "source">, digits: number): number {
  const def = source && findStudy(source.type);
  return def ? studyDigits(def, digits) : digits;
}

/** Whether the condition's study doesn't exist. Scripts aren't judged: they are known only while a screen lists any. */
export const namesUnknownStudy = ({ source }: AlertCondition): boolean =>
  source !== undefined && !isScriptStudy(source.type) && !findStudy(source.type);

function eventLabel({ source, event }: AlertCondition): string {
  const def = source && findStudy(source.type);
  return def?.events.find(({ key }) => key === event)?.label ?? event ?? "";
}

/** A drawn line as the list of drawings has it. */
export const lineText = ({ drawing, name }: AlertLine): string => numberedName(name, drawing);

/** A script's name tells none of its inputs, and the chart may draw it with others by now. */
export function sourceText({ type, name, inputs }: AlertSource): string {
  const told = isScriptStudy(type) ? Object.entries(inputs).map(([label, value]) => `${label} ${value}`) : [];
  return told.length > 0 ? `${name} (${told.join(", ")})` : name;
}

export function conditionText(condition: AlertCondition, symbol: string, digits: number): string {
  const { op, price, bars = 1, source, line } = condition;
  const figure = (value: number) => formatNumber(value, conditionDigits(condition, digits));
  const name = source ? sourceText(source) : symbol;
  const what = namesUnknownStudy(condition) ? t("{name} (indikator tidak dikenal)", { name }) : name;
  if (op === "event") return `${what}: ${eventLabel(condition)}`;
  if (isMoveOp(op)) {
    return t("{what} {op} {distance} dalam {bars} bar", { what, op: opLabel(op), distance: figure(price), bars });
  }
  const { low, high } = channelEdges(condition);
  const level = isChannelOp(op) ? `${figure(low)} – ${figure(high)}` : line ? lineText(line) : figure(price);
  return `${what} ${opLabel(op)} ${level}`;
}

export const conditionSummary = (alert: PriceAlert): string =>
  alertConditions(alert)
    .map((condition) => conditionText(condition, alert.symbol, alert.digits))
    .join(` ${t("dan")} `);

export const alertTitle = (alert: PriceAlert): string => alert.name.trim() || conditionSummary(alert);

/** Follows the title, so that alerts of one name can be told apart; nothing where the conditions are the title. */
export const namedConditions = (alert: PriceAlert): string => (alert.name.trim() ? conditionSummary(alert) : "");

/** What is told of an alert, with its symbol: a study, or a name that the user gave, may leave open which one is meant. */
export function withSymbol(alert: PriceAlert, told: string, message = ""): string {
  const { symbol, tf } = alert;
  if (`${told} ${message}`.includes(symbol)) return told;
  return `${conditionNeedsCandles(alert) ? `${symbol} ${tf}` : symbol}: ${told}`;
}

/** The title of a firing's notice. A name that an AI gave could pass for the broker's words or the program's, too. */
export function noticeTitle(alert: PriceAlert, message: string): string {
  const title = withSymbol(alert, alertTitle(alert), message);
  return alert.byAi && alert.name.trim() ? t("Dari AI: {title}", { title }) : title;
}

/** The text of a firing's notice. `level` is where a drawn line stood. */
export function alertMessage(alert: PriceAlert, price: number, at: number, level?: number): string {
  const figure = (value: number) => formatNumber(value, conditionDigits(alert, alert.digits));
  const values: Record<(typeof MESSAGE_VALUES)[number]["id"], () => string> = {
    simbol: () => alert.symbol,
    timeframe: () => alert.tf,
    harga: () => formatNumber(price, alert.digits),
    level: () => (!alert.line ? figure(alert.price) : level === undefined ? lineText(alert.line) : figure(level)),
    waktu: () => localMoment(at, { second: "2-digit" }),
  };
  const condition = conditionSummary(alert);
  const message = alert.message.trim().replace(/\{\{\s*([a-z]+)\s*\}\}/g, (written, word) => {
    const named = MESSAGE_VALUES.find(({ id, en }) => word === id || word === en);
    return named ? values[named.id]() : written;
  });
  // The conditions name no price where a drawn line is the level, or where the price itself has moved.
  const priced = conditionNeedsCandles(alert) && !alert.source;
  const told = priced ? t("{condition} (harga {price})", { condition, price: figure(price) }) : condition;
  if (!alert.byAi) return message || told;
  // An AI's words could pass for the broker's or the program's, so what really happened stands before them.
  return [t("Alert dari AI: {condition}", { condition: told }), message].filter(Boolean).join("\n");
}

/** What a notice tells besides if its alert fired `at` that time, or between two, while nobody watched it. */
export function lateText(at: number | { from: number; to: number }): string {
  const { from: first, to: last } = typeof at === "number" ? { from: at, to: at } : at;
  const [from, to] = [localMoment(first), localMoment(last)];
  if (from === to) return t("Terpicu {time}, saat ZUV tidak memantau.", { time: to });
  return t("Terpicu antara {from} dan {to}, saat ZUV tidak memantau.", { from, to });
}

/** Of an active alert that may have missed what it waits for: nobody watched for so long that not all could be looked at after. */
export function unseenText(alert: PriceAlert): string | undefined {
  const { state, unseen } = alert;
  if (state !== "active" || !unseen) return undefined;
  const tf = isPlainPriceAlert(alert) ? "M1" : alert.tf;
  const [from, to] = [localMoment(unseen.from), localMoment(unseen.to)];
  return t(
    "Antara {from} dan {to} ZUV tidak memantau, dan sesudahnya hanya {n} candle {tf} terakhir yang bisa diperiksa. Alert ini mungkin melewatkan kejadian sebelum itu: lihat chart-nya.",
    { from, to, n: unseen.bars, tf },
  );
}
