/*
 * Turns the condition, drawn line, levels and expiry of a request into the fields that an alert
 * stores, and throws an `unfit` refusal in plain words for what can't be stored. A whole condition
 * enters at `checkAlertCondition`: it settles the op, then goes either to a drawn line or to an
 * optional indicator followed by the levels. `checkOp`, `checkLine` and `checkLevels` can also be
 * called alone, so a change to a stored alert passes the same rules as a new one. Only the path of
 * a drawn line waits, for the chart's drawings.
 */
import { z } from "zod";
import { round } from "../../../core/analysis/round.ts";
import { cleanInputs } from "../../../core/studies/inputs.ts";
import { refuseStrangers } from "../../../core/studies/strange-inputs.ts";
import { ALERT_OPS, alertConditionInput } from "../../../shared/app-alerts.ts";
import { unfit } from "../../../shared/refusals/refusals.ts";
import { kindName } from "../../drawings/kinds/index.ts";
import { findStudy, isScriptStudy } from "../../studies/definitions.ts";
import { canBeLevel, fetchChartDrawings } from "../drawn-lines.ts";
import { missedRange } from "../far-level.ts";
import { leadsOn } from "../line-level.ts";
import {
  type AlertCondition,
  type AlertExpiry,
  type AlertOp,
  type AlertSource,
  endOfDate,
  expiryTime,
  isChannelOp,
  isMoveOp,
  LINE_ALERT_OPS,
  type PriceAlert,
  STATE_ALERT_OPS,
} from "../records.ts";
import { conditionDigits, plotSource } from "../texts.ts";

/** What an AI asks for becomes a part of an alert here, or is refused with what to give instead. */

const MOST_BARS = 500;

/** An op or a number of bars that can't be is refused below, in words. */
export const askedCondition = alertConditionInput.extend({ op: z.string(), bars: z.number().optional() });
/**
 * The shape after parsing: `op` is still any string here and becomes an `AlertOp` only through
 * `checkOp`.
 */
type Asked = z.output<typeof askedCondition>;

const ALERT_OP_IDS: ReadonlySet<string> = new Set(ALERT_OPS);
const isAlertOp = (op: string): op is AlertOp => ALERT_OP_IDS.has(op);

/**
 * Also run on the op of a stored alert when its levels change. An alert can be stored with the op
 * "event", which isn't among those that may be asked for, so such a change ends here.
 */
export function checkOp(op: string): AlertOp {
  if (!isAlertOp(op)) throw unfit(`unknown condition "${op}"; use one of ${ALERT_OPS.join(", ")}`);
  return op;
}

/**
 * The order matters: a script that has no lines yet is told to run first, since the refusal for a
 * missing line could only list "none".
 */
function checkIndicator({ type, plot: asked, inputs = {} }: NonNullable<Asked["indicator"]>): AlertSource {
  const def = findStudy(type);
  if (!def) {
    throw unfit(`unknown indicator "${type}"; built in: sma, ema, bb, vwap, sar, rsi, macd, stoch, atr, volume`);
  }
  const keysOf = (list: readonly { key: string }[]) => list.map(({ key }) => key).join(", ") || "none";
  const own = isScriptStudy(type);
  if (own && def.plots.length === 0) {
    throw unfit(
      `${type} has drawn no line yet: put it on the chart (add_chart_indicator), which runs it, and ask again`,
    );
  }
  // Whoever wrote a script knows its lines by their names.
  const plot = def.plots.find(({ key, label }) => asked === undefined || key === asked || (own && label === asked));
  // With no line asked for, the search above takes the study's first one: macd lists hist, macd,
  // signal, so it gives hist.
  if (!plot) throw unfit(`indicator ${def.id} has no line "${asked ?? ""}"; its lines: ${keysOf(def.plots)}`);
  refuseStrangers(def, inputs);
  return plotSource(def, cleanInputs(def, inputs), plot);
}

/**
 * Fetches the drawings at each call, so the answer fits the chart as it is now. A fetch that gives
 * no list ends in the same refusal as an id that isn't on it.
 */
export async function checkLine(
  op: AlertOp,
  id: number,
  { symbol, account }: Pick<PriceAlert, "symbol" | "account">,
): Promise<AlertCondition> {
  if (!LINE_ALERT_OPS.includes(op)) throw unfit(`a drawn line can be used with ${LINE_ALERT_OPS.join(", ")}`);
  const drawing = (await fetchChartDrawings({ symbol, account }))?.find((drawing) => drawing.id === id);
  if (!drawing) throw unfit(`no drawing ${id} on ${symbol} (list_chart_drawings)`);
  if (!canBeLevel(drawing)) {
    throw unfit(`drawing ${id} is a ${drawing.kind}: only a trend line, ray or extended line can be an alert's level`);
  }
  if (!leadsOn(drawing)) {
    throw unfit(
      `drawing ${id} has no price on the bars to come: a ray must lead from its earlier point to its later one, and no line may be upright`,
    );
  }
  // The price is only a filler, as the level comes from the drawing. A drawing without text is
  // named by its kind.
  return { op, price: 0, line: { drawing: id, name: drawing.text || kindName(drawing.kind) } };
}

/**
 * Tests each level that is given. For wpr, which runs from -100 to 0, a level of 20 is refused, as
 * such an alert would wait for ever.
 */
function checkReached(type: string, { value, value2 }: Pick<Asked, "value" | "value2">): void {
  for (const level of [value, value2]) {
    const range = level !== undefined && missedRange(type, level);
    if (range) throw unfit(`${type} stays between ${range.join(" and ")}, and never comes to ${level}`);
  }
}

/** The values are judged as they will be stored, rounded: a distance that becomes 0 would fire at once. */
export function checkLevels(
  op: AlertOp,
  { value, value2, bars = 3 }: Pick<Asked, "value" | "value2" | "bars">,
  source: AlertSource | undefined,
  digits: number,
): AlertCondition {
  if (value === undefined) throw unfit(`condition ${op} needs a value`);
  // The number of decimals depends on the source as well as on the symbol's digits.
  const decimals = conditionDigits({ source }, digits);
  const price = round(value, decimals);
  const condition = { ...(source && { source }), op, price };
  // With 5 digits a distance of 0.000001 has become 0 by now and is refused. `bars` is judged and
  // kept for moves only; other ops drop it.
  if (isMoveOp(op)) {
    if (price <= 0) throw unfit("a move needs a distance above 0 as its value");
    if (!Number.isInteger(bars) || bars < 1 || bars > MOST_BARS) throw unfit(`bars must be 1 to ${MOST_BARS}`);
    return { ...condition, bars };
  }
  if (isChannelOp(op)) {
    // A missing `value2` falls back to `value`, so one test refuses both a channel with a single
    // edge and one whose edges round to the same level, such as 1.1 and 1.100001 with 5 digits.
    const other = round(value2 ?? value, decimals);
    if (other === price) throw unfit(`a channel condition (${op}) needs value and value2, two different levels`);
    // Whatever order they were given in, `price` is stored as the higher edge and `price2` as the
    // lower.
    return { ...condition, price: Math.max(price, other), price2: Math.min(price, other) };
  }
  // An indicator may well be 0 or below, as macd is, so only a plain price has this limit.
  if (!source && price <= 0) throw unfit("a price level must be above 0");
  return condition;
}

export async function checkAlertCondition(
  asked: Asked,
  on: Pick<PriceAlert, "symbol" | "account" | "digits">,
  extra: boolean,
): Promise<AlertCondition> {
  const { indicator, line_drawing_id: drawing } = asked;
  const op = checkOp(asked.op);
  if (extra && !STATE_ALERT_OPS.includes(op)) {
    throw unfit(`an extra condition describes a state: use one of ${STATE_ALERT_OPS.join(", ")}`);
  }
  if (drawing === undefined) {
    const source = indicator && checkIndicator(indicator);
    // The value of a move is a distance and not a level, so the indicator's range says nothing
    // about it.
    if (indicator && !isMoveOp(op)) checkReached(indicator.type, asked);
    return checkLevels(op, asked, source, on.digits);
  }
  // On this path a value in the request is left unused: the drawing is the level.
  if (indicator) throw unfit("a condition watches an indicator or compares the price with a drawn line, not both");
  return checkLine(op, drawing, on);
}

export function alertExpiry(expiry: AlertExpiry, date: string | undefined, now: number): number | null {
  // The date must exist in the calendar too: 2099-02-31 has the right form and is still refused.
  if (expiry === "date" && endOfDate(date ?? "") === undefined) {
    throw unfit("expiry date needs expiry_date as YYYY-MM-DD");
  }
  const expires = expiryTime(expiry, date ?? "", now);
  // Null means that the alert has no end, so it can't have passed.
  if (expires !== null && expires <= now) throw unfit("the expiry date has already passed");
  return expires;
}
