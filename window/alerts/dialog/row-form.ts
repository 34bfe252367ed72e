import { z } from "zod";
import { round } from "../../../core/analysis/round.ts";
import { t } from "../../../shared/i18n/t.ts";
import { priceText, typedPrice, unreadableFigure } from "../../base/typed-price.ts";
import {
  type AlertCondition,
  alertCondition,
  channelEdges,
  isChannelOp,
  isMoveOp,
  LINE_ALERT_OPS,
} from "../records.ts";
import { conditionDigits } from "../texts.ts";
import { typedFigure } from "../typed-figure.ts";
import { type AlertChoices, type AlertLineChoice, sameSource } from "./draft.ts";

/** As a row's source: the symbol's own price. As its line: a fixed level. */
export const PRICE = -1;
const MAX_BARS = 100;
const PROPOSED_CHANNEL = 0.995;

/** One condition as it is typed. */
export const conditionRowForm = z.object({
  /** Its place among the sources. */
  src: z.int(),
  op: alertCondition.shape.op,
  price: z.string(),
  price2: z.string(),
  bars: z.string(),
  /** A drawing's id. */
  line: z.number(),
  /** The stored condition that it began as: what the dialog has no field for is kept from it. */
  stored: alertCondition.optional(),
});
export type ConditionRowForm = z.output<typeof conditionRowForm>;

export const EXTRA_ROW: ConditionRowForm = { src: PRICE, op: "gt", price: "", price2: "", bars: "3", line: PRICE };

export const levelText = (value: number, digits: number): string => priceText(value, digits) || "0";

export const rowDigits = ({ src }: ConditionRowForm, { sources, digits }: AlertChoices): number =>
  conditionDigits({ source: sources[src] }, digits);

export const firstRow = ({ price, digits }: AlertChoices): ConditionRowForm => ({
  ...EXTRA_ROW,
  op: "cross",
  price: priceText(price, digits),
});

export function rowOfCondition(stored: AlertCondition, choices: AlertChoices): ConditionRowForm {
  const { op, source, line, bars = 3 } = stored;
  const digits = conditionDigits(stored, choices.digits);
  const { low, high } = channelEdges(stored);
  const channel = isChannelOp(op);
  return {
    src: source ? choices.sources.findIndex((one) => sameSource(one, source)) : PRICE,
    op,
    price: line ? priceText(choices.price, digits) : levelText(channel ? high : stored.price, digits),
    price2: channel ? levelText(low, digits) : "",
    bars: String(bars),
    line: line?.drawing ?? PRICE,
    stored,
  };
}

export const mayFollowLine = ({ src, op }: ConditionRowForm): boolean =>
  src === PRICE && LINE_ALERT_OPS.some((one) => one === op);

export const followedLine = (row: ConditionRowForm, { lines }: AlertChoices): AlertLineChoice | undefined =>
  mayFollowLine(row) ? lines.find(({ drawing }) => drawing === row.line) : undefined;

/** A field of the row, rounded as it will be stored. Prices are read as the order forms read them. */
export function typedLevel(text: string, row: ConditionRowForm, choices: AlertChoices): number {
  const digits = rowDigits(row, choices);
  const value = row.src === PRICE && text.trim() ? (typedPrice(text, digits) ?? Number.NaN) : typedFigure(text, digits);
  return round(value, digits);
}

/** Changes the main row, and its levels with the kind: a move needs a distance, a channel a second edge. */
export function changeMainRow(
  before: ConditionRowForm,
  patch: Partial<ConditionRowForm>,
  choices: AlertChoices,
): ConditionRowForm {
  const row = { ...before, ...patch };
  const { edit, digits } = choices;
  if (isMoveOp(row.op) !== isMoveOp(before.op)) {
    // An alert on a move or on a study starts with a figure that is no price.
    const startsAtPrice = !edit || !(edit.source || isMoveOp(edit.op));
    row.price = !isMoveOp(row.op) && row.src === PRICE && startsAtPrice ? priceText(choices.price, digits) : "";
  }
  if (patch.op && isChannelOp(patch.op) && row.price2 === "" && row.src === PRICE) {
    const level = typedLevel(row.price, row, choices);
    if (level > 0) row.price2 = priceText(level * PROPOSED_CHANNEL, digits);
  }
  return row;
}

/** The row's condition, or what is wrong with it. */
export function readConditionRow(row: ConditionRowForm, choices: AlertChoices): AlertCondition | string {
  const { op, stored } = row;
  if (op === "event") return { op, price: 0, source: stored?.source, event: stored?.event };

  const line = followedLine(row, choices);
  if (line?.gone) return t("Garisnya sudah dihapus. Pilih garis lain, atau pilih Harga tertentu dan isi harganya.");
  if (line) return { op, price: 0, line: { drawing: line.drawing, name: line.name } };

  const price = typedLevel(row.price, row, choices);
  if (Number.isNaN(price) && row.price.trim()) return unreadableFigure();
  const condition = { op, price, ...(row.src !== PRICE && { source: choices.sources[row.src] }) };
  if (isMoveOp(op)) {
    if (!(price > 0)) return t("Isi jarak gerakan alert dengan angka di atas nol.");
    const bars = Math.round(typedFigure(row.bars, 0));
    // An AI may have set more bars than can be typed here.
    const allowed = (bars >= 1 && bars <= MAX_BARS) || bars === stored?.bars;
    return allowed ? { ...condition, bars } : t("Isi jumlah bar dengan angka 1 sampai 100.");
  }
  if (row.src === PRICE && !(price > 0)) return t("Isi harga alert dengan angka di atas nol.");
  if (Number.isNaN(price)) return t("Isi nilai alert dengan angka.");
  if (!isChannelOp(op)) return condition;
  const price2 = typedLevel(row.price2, row, choices);
  return price2 < price
    ? { ...condition, price2 }
    : t("Isi batas bawah kanal dengan angka yang lebih kecil dari batas atasnya.");
}
