/*
 * Paints the body of a card for one release. `singleLayout` is asked once, and the parts are then
 * drawn at its positions inside a moved and scaled block, so a long name shrinks them together.
 * The wide format is the exception: its figures stand beside the block, in the canvas's own units.
 * A past release shows no time, and its figures take that place.
 */
import { t } from "../../../shared/i18n/t.ts";
import { impactLabel } from "../../news/news.ts";
import { arrowOf, type CardFrame } from "./layout.ts";
import type { OneCard } from "./model.ts";
import { drawCurrencyTag, drawImpactBars, drawRule, drawText, outlineBox, type Pen } from "./pen.ts";
import { type SingleLayout, singleLayout } from "./single-layout.ts";
import type { ShareSize } from "./style.ts";

function drawName(pen: Pen, { row }: OneCard, { eventTop, lines, indent, width }: SingleLayout): void {
  const impact = t("Dampak {imp}", { imp: impactLabel(row.imp).toLowerCase() });
  const colour = row.imp === "high" || row.imp === "moderate" ? row.imp : "muted";
  drawImpactBars(pen, row.imp, 0, 36, 0.9);
  // In English the sentence begins with the label.
  drawText(pen, impact[0].toUpperCase() + impact.slice(1), 62, 6, [800, 30, colour]);
  // The first line's `indent` was measured for a tag of this same size, 36. A change here needs
  // one in `singleLayout`.
  drawCurrencyTag(pen, row.currency, 0, eventTop + 6, 36);
  for (const [index, line] of lines.entries()) {
    const x = index === 0 ? indent : 0;
    drawText(pen, line, x, eventTop + 72 * index, [800, 64, "ink"], { within: width - x });
  }
}

function drawTime(pen: Pen, { row, zone, alt, countdown }: OneCard, layout: SingleLayout): void {
  const { timeSize: size, timeTop, countdownTop: top } = layout;
  // The large digits are set a little to the left and up; at size 220 that is 8.8 and 22. Taking
  // the same 0.04 off the width gives the right edge, from which the zone is placed.
  const end = drawText(pen, row.time, -0.04 * size, timeTop - 0.1 * size, [800, size, "ink"]) - 0.04 * size;
  drawText(pen, zone, end + 10, timeTop + 0.5 * size, [800, Math.round(0.25 * size), "ink"]);
  drawText(pen, alt, 0, layout.altTop, [400, 32, "muted"]);
  if (!countdown) return;
  const left = drawText(pen, countdown.left, 28, top + 34, [800, 36, "ink"], { baseline: "middle" });
  const asOf = drawText(pen, countdown.asOf, 28 + left + 12, top + 35, [600, 26, "muted"], { baseline: "middle" });
  outlineBox(pen, [1.5, top + 1.5, left + asOf + 12 + 56, 63, 32], "ink", 3);
}

function drawSurprise(pen: Pen, vs: number, x: number, y: number, size: number): void {
  const words = t(vs > 0 ? "di atas perkiraan" : "di bawah perkiraan");
  drawText(pen, `${arrowOf(vs)} ${words}`, x, y, [800, size, vs > 0 ? "up" : "down"]);
}

function drawFiguresAcross(pen: Pen, { past }: OneCard, { figures, figuresTop: top, width }: SingleLayout): void {
  // A past card has one big cell of 1.3 shares and two plain ones, so 3.3 in all. A width of 990
  // gives cells of 390, 300 and 300.
  const share = width / (past ? 3.3 : 2);
  drawRule(pen, 0, width, top, "line");
  let edge = 0;
  for (const { label, value, vs, big } of figures) {
    const x = edge === 0 ? 0 : edge + 34;
    if (edge > 0) {
      pen.context.fillStyle = pen.palette.line;
      pen.context.fillRect(edge, top, 2, past ? 190 : 130);
    }
    // Moved on before the texts, so that `edge` is now the cell's right side. In the second of
    // those cells a value may take 690 - 424 - 20 = 246.
    edge += big ? 1.3 * share : share;
    drawText(pen, label, x, top + 26, [600, 28, "muted"]);
    drawText(pen, value, x, top + 62, [800, big ? 104 : 70, "ink"], { within: edge - x - 20 });
    if (vs) drawSurprise(pen, vs, x, top + 174, 30);
  }
}

function drawFiguresBeside(pen: Pen, { figures, width }: SingleLayout, frame: CardFrame): void {
  const x = frame.left + width + 60;
  // Label, value, gap and, where there is one, the surprise: 36 + 96 + 30 + 44 = 206 for a big
  // figure with it, 130 for a plain one without.
  const steps = figures.map(({ big, vs }) => 36 + (big ? 96 : 64) + 30 + (vs ? 44 : 0));
  const height = steps.reduce((sum, step) => sum + step) - 30;
  let y = (frame.headEnd + frame.footTop - height) / 2;
  for (const [index, { label, value, vs, big }] of figures.entries()) {
    drawText(pen, label, x, y, [600, 28, "muted"]);
    drawText(pen, value, x, y + 36, [800, big ? 96 : 64, "ink"], { within: frame.right - x });
    y += steps[index];
    // `y` already stands at the next figure. Going back 70 lands 4 below the value's type size.
    if (vs) drawSurprise(pen, vs, x, y - 70, 28);
  }
}

export function drawSingleCard(pen: Pen, card: OneCard, size: ShareSize, frame: CardFrame): void {
  const { context } = pen;
  const layout = singleLayout(context, card, size, frame);
  // Must come before the translation, since it counts from the frame and not from the block.
  if (size === "wide") drawFiguresBeside(pen, layout, frame);
  context.save();
  context.translate(frame.left, Math.round(layout.top));
  context.scale(layout.scale, layout.scale);
  drawName(pen, card, layout);
  if (!card.past) drawTime(pen, card, layout);
  if (size !== "wide") drawFiguresAcross(pen, card, layout);
  for (const [index, line] of layout.caution.entries()) {
    drawText(pen, line, 0, layout.cautionTop + 34 + 34 * index, [400, 26, "muted"]);
  }
  // The footer is drawn next with the same context and counts in canvas units.
  context.restore();
}
