/*
 * Paints the body of a card that lists releases: a line with the zone, then the groups of one page
 * in their columns. A running `y` carries the layout, since a row gives back its height and the
 * next one starts there. Nothing here checks for the foot, so the page must hold no more than
 * fits.
 */
import { t } from "../../../shared/i18n/t.ts";
import { arrowOf, type CardFrame, columnWidth, rowLayout, tagSize, textColumnOffset } from "./layout.ts";
import type { ListCard, SharePage, ShareRow } from "./model.ts";
import { drawCurrencyTag, drawImpactBars, drawRule, drawText, outlineBox, type Pen } from "./pen.ts";
import { ALT_LINE, CARD_METRICS, DAY_HEAD_HEIGHT, IMPACT_GAP, type ShareSize } from "./style.ts";

/** Gives the row's height. */
function drawEventRow(pen: Pen, row: ShareRow, size: ShareSize, showFx: boolean, x: number, y: number): number {
  const { context, palette } = pen;
  const metrics = CARD_METRICS[size];
  const { tm, tmCol, ev, evLh, fx, fxLh } = metrics;
  const { indent, lines, facts, height } = rowLayout(context, row, size, showFx);
  const right = x + columnWidth(size);
  const top = y + metrics.pad;

  // Painted before the texts, so that it lies under them. It starts 20 to the left of the column
  // and is clear at 85% of its length.
  if (row.imp === "high") {
    const wash = context.createLinearGradient(x - 20, 0, right, 0);
    wash.addColorStop(0, palette.highWash);
    wash.addColorStop(0.85, palette.highClear);
    context.fillStyle = wash;
    context.fillRect(x - 20, y, right - x + 20, height);
  }
  drawText(pen, row.time, x, top - Math.round(0.06 * tm), [800, tm, "ink"]);
  for (const [index, alt] of row.alt.entries())
    drawText(pen, alt, x, top + tm + 8 + ALT_LINE * index, [600, 22, "muted"]);
  drawImpactBars(pen, row.imp, x + tmCol + IMPACT_GAP, top + Math.round(0.82 * tm), 1);

  const left = x + textColumnOffset(metrics);
  const tag = tagSize(metrics);
  // `drawCurrencyTag` makes its box 1.35 times the type size high. The factor here must agree with
  // that, or the tag no longer stands centred on the first line.
  drawCurrencyTag(pen, row.currency, left, top + Math.round((evLh - 1.35 * tag) / 2), tag);
  for (const [index, line] of lines.entries()) {
    const start = index === 0 ? left + indent : left;
    drawText(pen, line, start, top + index * evLh + Math.round((evLh - ev) / 2), [700, ev, "ink"], {
      within: right - start,
    });
  }
  for (const [index, figures] of facts.entries()) {
    // In a feed card, a name of two lines puts the first figures 2 × 42 + 8 = 92 below `top`, and
    // the next line of them at 124.
    const lineTop = top + lines.length * evLh + 8 + index * fxLh;
    for (const { label, value, vs, x: offset } of figures) {
      // The label's trailing space is measured with it, which leaves the gap before the value. A
      // `vs` of 0 gets no arrow.
      let at = left + offset;
      at += drawText(pen, `${label} `, at, lineTop, [400, fx, "muted"]);
      at += drawText(pen, value, at, lineTop, [800, fx, "ink"]);
      if (vs) drawText(pen, ` ${arrowOf(vs)}`, at, lineTop, [800, fx, vs > 0 ? "up" : "down"]);
    }
  }
  drawRule(pen, x, right, y + height - 2, "line");
  return height;
}

export function drawListPage(pen: Pen, card: ListCard, page: SharePage, size: ShareSize, frame: CardFrame): void {
  const { left, right, listTop } = frame;
  const chipTop = frame.headEnd + 22;
  const middle = chipTop + 21;
  // The text is drawn first because its width sets that of the chip: 16 on either side make the
  // 32.
  const chip = drawText(pen, card.zone, left + 17, middle, [800, 26, "ink"], { baseline: "middle" }) + 32;
  outlineBox(pen, [left + 1, chipTop + 1, chip, 38, 19], "ink", 2);
  drawText(pen, card.meta, left + 1 + chip + 16, middle, [400, 26, "muted"], { baseline: "middle" });
  if (page.of > 1) {
    drawText(pen, `${page.n}/${page.of}`, right, middle, [700, 26, "muted"], { align: "right", baseline: "middle" });
  }

  const width = columnWidth(size);
  for (const { label, rows, column, top, total } of page.groups) {
    const x = left + column * (width + CARD_METRICS[size].colGap);
    let y = listTop + top;
    if (label) {
      drawText(pen, label, x, y + 30, [800, 32, "ink"]);
      drawText(pen, t("{n} rilis", { n: total }), x + width, y + 34, [600, 26, "muted"], { align: "right" });
      drawRule(pen, x, x + width, y + 74, "ink");
      y += DAY_HEAD_HEIGHT;
    }
    for (const row of rows) y += drawEventRow(pen, row, size, card.showFx, x, y);
  }
  if (page.groups.length === 0) {
    drawText(pen, t("Tidak ada rilis yang cocok dengan pilihan ini."), left, listTop + 40, [600, 34, "muted"]);
  }
}
