import { isChannelOp, isOfChart, isPlainPriceAlert, type PriceAlert } from "../../alerts/records.ts";
import { alertTitle } from "../../alerts/texts.ts";
import { ALERT_STATE_LABELS } from "../../alerts/words.ts";

const PREFIX = "a:";
const LOWER = "~lo";

/** A price of an alert, as a line on the chart. */
export interface AlertLine {
  /** "a:" and the alert's id, with "~lo" for its lower price. */
  id: string;
  price: number;
  label: string;
  /** The alert watches nothing now; `tip` says why. */
  dim: boolean;
  tip?: string;
}

interface AlertLinesInput {
  list: readonly PriceAlert[];
  chart: Parameters<typeof isOfChart>[1];
  show: boolean;
  activeOnly: boolean;
}

export function alertLines({ list, chart, show, activeOnly }: AlertLinesInput): AlertLine[] {
  if (!show) return [];
  return list.flatMap((alert) => {
    const { id, op, price, price2, state } = alert;
    const dim = state !== "active";
    if (!isOfChart(alert, chart) || !isPlainPriceAlert(alert) || (activeOnly && dim)) return [];
    const tip = dim ? ALERT_STATE_LABELS[state]() : undefined;
    const line = { id: PREFIX + id, price, label: alertTitle(alert), dim, tip };
    return isChannelOp(op) && price2 !== undefined ? [line, { ...line, id: line.id + LOWER, price: price2 }] : [line];
  });
}

export const isLowerLine = (lineId: string): boolean => lineId.endsWith(LOWER);

/** A channel has two lines, and either one finds its alert. */
export const alertOfLine = (list: readonly PriceAlert[], lineId: string): PriceAlert | undefined =>
  list.find(({ id }) => lineId === PREFIX + id || lineId === PREFIX + id + LOWER);

/** The fields that change when one of the alert's lines is dropped at `to`; none if it could then never fire. */
export function movedAlert(alert: PriceAlert, lineId: string, to: number): Partial<PriceAlert> | undefined {
  const state = alert.state === "fired" ? "active" : alert.state;
  if (!(to > 0)) return undefined;
  if (!isChannelOp(alert.op)) return { price: to, state };
  const other = isLowerLine(lineId) ? alert.price : (alert.price2 ?? alert.price);
  return to === other ? undefined : { price: Math.max(to, other), price2: Math.min(to, other), state };
}
