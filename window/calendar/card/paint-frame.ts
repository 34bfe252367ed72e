/*
 * Draws the head and the foot that frame the content of a card. Positions come from the
 * `CardFrame`, but the title's start at 64 and its step of 66 a line are repeated here and must
 * stay equal to those in `cardFrame`, or the title runs into the date.
 */
import { t } from "../../../shared/i18n/t.ts";
import { impactLabel } from "../../news/news.ts";
import type { CardFrame } from "./layout.ts";
import { PRODUCT_SITE } from "./model.ts";
import { brandGradient, drawBrandMark, drawImpactBars, drawRule, drawText, type Pen } from "./pen.ts";
import { MARK_SIZE } from "./style.ts";

export function drawCardHeader(pen: Pen, frame: CardFrame, date: string): void {
  const { width, left, right } = frame;
  pen.context.fillStyle = brandGradient(pen, 0, 0, width, 0);
  pen.context.fillRect(0, 0, width, 12);
  for (const [index, line] of frame.titleLines.entries()) {
    drawText(pen, line, left, 64 + 66 * index, [800, 60, "ink"], { within: frame.titleWidth });
  }
  drawText(pen, date, left, frame.dateTop, [600, 34, "muted"], { within: frame.titleWidth });
  drawBrandMark(pen, right - MARK_SIZE, 64, MARK_SIZE);
  drawRule(pen, left, right, frame.headEnd - 2, "ink");
}

export function drawCardFooter(pen: Pen, { left, right, footTop }: CardFrame, legend: boolean): void {
  const top = footTop + 28;
  drawRule(pen, left, right, footTop, "ink");
  drawText(pen, t("Dibuat dengan ZUV"), right, top, [800, 24, "ink"], { align: "right" });
  drawText(pen, PRODUCT_SITE, right, top + 31, [400, 24, "muted"], { align: "right" });
  // The legend takes the place of the source line, as both start at the left on the same height.
  if (!legend) {
    drawText(pen, t("Sumber: kalender MT5"), left, top + 31, [400, 24, "muted"]);
    return;
  }
  let x = left;
  for (const importance of ["high", "moderate", "low"] as const) {
    drawImpactBars(pen, importance, x, top + 53, 0.55);
    // `drawText` answers with a width that moves `x` on: a label 80 wide puts the next bars 32 +
    // 80 + 28 = 140 further right.
    x += 32 + drawText(pen, impactLabel(importance), x + 32, top + 31, [400, 24, "muted"]) + 28;
  }
}
