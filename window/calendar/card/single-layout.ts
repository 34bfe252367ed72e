/*
 * Works out where the parts of a single release's card stand, from the top down, and by how much
 * the block must shrink to fit between head and foot. It only measures; the painter draws with the
 * same type sizes and line steps, so the two must change together.
 */
import { t } from "../../../shared/i18n/t.ts";
import { type CardFrame, figureItems, firstLines, measureAt, type Ruler, wrapText } from "./layout.ts";
import type { OneCard } from "./model.ts";
import type { ShareSize } from "./style.ts";

const TIME_SIZES = { wide: 150, story: 250, feed: 220 };
const LEAST_MARGIN = 30;

/** Where the parts of a card for one release stand. The tops are counted from that of the block. */
export function singleLayout(ruler: Ruler, card: OneCard, size: ShareSize, frame: CardFrame) {
  const { row, past, countdown } = card;
  const wide = size === "wide";
  const width = (frame.right - frame.left) * (wide ? 0.56 : 1);
  const timeSize = TIME_SIZES[size];
  // The tag is 20 wider than its text, so 36 leaves a gap of 16 before the name.
  const indent = measureAt(ruler, 800, 36)(row.currency) + 36;
  const lines = firstLines(wrapText(measureAt(ruler, 800, 64), row.event, width, indent), 3);
  const caution = t(
    "Angka di atas atau di bawah perkiraan belum tentu baik atau buruk untuk mata uangnya; tergantung beritanya.",
  );

  const eventTop = 70;
  const timeTop = eventTop + 72 * lines.length + 34;
  const altTop = timeTop + 0.86 * timeSize + 14;
  const countdownTop = altTop + 74;
  // Figures take the place of the time once the release is past. Otherwise they follow the
  // countdown, which needs 100 if there is one.
  const figuresTop = past ? timeTop : countdownTop + (countdown ? 100 : 0);
  const cautionTop = figuresTop + (wide ? 0 : past ? 208 : 130);
  const height = cautionTop + (past ? 104 : 0);

  // A long name under a long title would run into the foot: the block shrinks instead.
  const room = frame.footTop - frame.headEnd - 2;
  // A block 800 high in a room of 630 gets (630 - 30) / 800 = 0.75 and starts 30 down, so it ends
  // at the foot. A past one keeps that margin below too.
  const scale = Math.min(1, (room - LEAST_MARGIN - (past ? LEAST_MARGIN : 0)) / height);
  return {
    top: frame.headEnd + 2 + Math.max(LEAST_MARGIN, (room - height * scale) / 2),
    scale,
    width,
    indent,
    lines,
    timeSize,
    eventTop,
    timeTop,
    altTop,
    countdownTop,
    figuresTop,
    cautionTop,
    figures: figureItems({ ...row, actual: past ? (row.actual ?? "–") : null }).map((item, index) => ({
      ...item,
      big: past && index === 0,
    })),
    caution: past ? wrapText(measureAt(ruler, 400, 26), caution, width) : [],
  };
}
export type SingleLayout = ReturnType<typeof singleLayout>;
