/*
 * Works out where everything on a share card goes, without drawing it. `cardFrame` gives the space
 * between head and foot, `rowLayout` the height of a row, and `pageCards` fills that space row by
 * row, column by column. Text is measured through `measureAt`, which changes the font of the ruler
 * it is given and leaves it changed.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { PlacedGroup, ShareCard, SharePage, ShareRow } from "./model.ts";
import {
  ALT_LINE,
  CARD_METRICS,
  cardFont,
  DAY_HEAD_HEIGHT,
  FIGURE_GAP,
  IMPACT_COLUMN,
  IMPACT_GAP,
  MARK_SIZE,
  type Metrics,
  SHARE_SIZES,
  type ShareSize,
  type Weight,
} from "./style.ts";

/** What layout needs of a canvas. */
export interface Ruler {
  font: string;
  measureText(text: string): { width: number };
}

type Measure = (text: string) => number;

export const measureAt =
  (ruler: Ruler, weight: Weight, size: number): Measure =>
  (text) => {
    // Set at each call and not once for the function returned: measures of several weights share
    // one ruler, and `factLines` uses two of them in turn.
    ruler.font = cardFont(weight, size);
    return ruler.measureText(text).width;
  };

/** Breaks between words only. The first line is shorter by `indent`. */
export function wrapText(measure: Measure, text: string, width: number, indent = 0): string[] {
  const lines: string[] = [];
  let line = "";
  for (const word of text.trim().split(/\s+/)) {
    const longer = line ? `${line} ${word}` : word;
    // A word that is too wide by itself still gets its line and runs over; without the check for
    // `line`, an empty line would be put before it. With a width of 100 and an indent of 30, the
    // first line holds 70 and the others 100.
    if (line && measure(longer) > width - (lines.length === 0 ? indent : 0)) {
      lines.push(line);
      line = word;
    } else line = longer;
  }
  return [...lines, line];
}

/** The first lines, with an ellipsis if more were cut off. */
export const firstLines = (lines: string[], most: number): string[] =>
  lines.length > most ? [...lines.slice(0, most - 1), `${lines[most - 1]}…`] : lines;

interface FigureItem {
  label: string;
  value: string;
  vs: number;
}

/**
 * Only for a `vs` other than 0, which would come out as ▼; `factLines` checks that before it asks.
 */
export const arrowOf = (vs: number): string => (vs > 0 ? "▲" : "▼");

/**
 * Before the release is out there is no actual figure, so two items are left. Only the actual
 * carries a sign; the 0 of the others keeps them without an arrow.
 */
export function figureItems({ actual, vs, forecast, previous }: ShareRow): FigureItem[] {
  return [
    ...(actual === null ? [] : [{ label: t("Aktual"), value: actual, vs }]),
    { label: t("Perkiraan"), value: forecast, vs: 0 },
    { label: t("Sebelumnya"), value: previous, vs: 0 },
  ];
}

/** `x` is counted from the start of its line. */
type PlacedFigure = FigureItem & { x: number };

function factLines(ruler: Ruler, row: ShareRow, { fx }: Metrics, width: number): PlacedFigure[][] {
  const lines: PlacedFigure[][] = [];
  let x = 0;
  for (const item of figureItems(row)) {
    const value = item.vs ? `${item.value} ${arrowOf(item.vs)}` : item.value;
    const wide = measureAt(ruler, 400, fx)(`${item.label} `) + measureAt(ruler, 800, fx)(value);
    // The first figure opens a line even if it is wider than that. Later, with a width of 300 and
    // `x` at 200, a figure of 90 stays and one of 110 starts the next line.
    if (lines.length === 0 || x + wide > width) {
      lines.push([]);
      x = 0;
    }
    lines[lines.length - 1].push({ ...item, x });
    x += wide + FIGURE_GAP;
  }
  return lines;
}

/**
 * With a card 1000 wide, `px` 50 and two columns 20 apart, each column gets (1000 - 100 - 20) / 2
 * = 440.
 */
export function columnWidth(size: ShareSize): number {
  const { px, cols, colGap } = CARD_METRICS[size];
  return (SHARE_SIZES[size].width - 2 * px - (cols - 1) * colGap) / cols;
}

export const textColumnOffset = ({ tmCol }: Metrics): number => tmCol + IMPACT_COLUMN + 2 * IMPACT_GAP;

export const tagSize = ({ ev }: Metrics): number => Math.round(0.72 * ev);

/** With the gap after it. */
const tagWidth = (ruler: Ruler, currency: string, metrics: Metrics) =>
  measureAt(ruler, 800, tagSize(metrics))(currency) + 20 + 12;

/** Paging and painting both read this, so they cannot disagree about a row. */
export function rowLayout(ruler: Ruler, row: ShareRow, size: ShareSize, showFx: boolean) {
  const metrics = CARD_METRICS[size];
  const width = columnWidth(size) - textColumnOffset(metrics);
  const indent = tagWidth(ruler, row.currency, metrics);
  const lines = wrapText(measureAt(ruler, 700, metrics.ev), row.event, width, indent);
  const facts = showFx ? factLines(ruler, row, metrics, width) : [];
  // The times and the words stand side by side, so the taller of the two stacks sets the height of
  // the row.
  const times = metrics.tm + (row.alt.length > 0 ? row.alt.length * ALT_LINE + 8 : 0);
  const words = lines.length * metrics.evLh + (showFx ? 8 + facts.length * metrics.fxLh : 0);
  return { indent, lines, facts, height: 2 * metrics.pad + Math.max(times, words) };
}

export function cardFrame(ruler: Ruler, card: ShareCard, size: ShareSize) {
  const { width, height } = SHARE_SIZES[size];
  const { px } = CARD_METRICS[size];
  const titleWidth = width - 2 * px - MARK_SIZE - 28;
  const measure = measureAt(ruler, 800, 60);
  // A title that is slightly too wide is set smaller, rather than leave one word on a line of its own.
  const titleLines =
    measure(card.title) <= 1.08 * titleWidth ? [card.title] : firstLines(wrapText(measure, card.title, titleWidth), 2);
  // One title line puts the date at 136, the end of the head at 208 and a list at 284; a second
  // line moves all three down by 66.
  const dateTop = 64 + 66 * titleLines.length + 6;
  const headEnd = dateTop + 72;
  return {
    width,
    left: px,
    right: width - px,
    titleWidth,
    titleLines,
    dateTop,
    headEnd,
    listTop: card.kind === "list" ? headEnd + 76 : headEnd,
    footTop: height - (size === "wide" ? 44 : 56) - 90,
  };
}
export type CardFrame = ReturnType<typeof cardFrame>;

/** Fills column after column. A day's heading never stands without a row, and is repeated where the day goes on. */
export function pageCards(ruler: Ruler, card: ShareCard, size: ShareSize): SharePage[] {
  if (card.kind === "one") return [{ card, groups: [], n: 1, of: 1 }];
  const { cols } = CARD_METRICS[size];
  const { footTop, listTop } = cardFrame(ruler, card, size);
  const room = footTop - 14 - listTop;
  // Starts with one empty page, so a card without groups still has something to paint.
  const pages: PlacedGroup[][] = [[]];
  let column = 0;
  let used = 0;
  for (const { label, rows } of card.groups) {
    const head = label ? DAY_HEAD_HEIGHT : 0;
    let open: PlacedGroup | undefined;
    for (const row of rows) {
      const { height } = rowLayout(ruler, row, size, card.showFx);
      // A heading is counted together with its first row. With room for 1000, 850 used, a heading
      // of 60 and a row of 100, both move on; under a heading already there the row would stay,
      // ending at 950. `used > 0` lets a row taller than the room stand in an empty column, where
      // a further break would gain nothing.
      if (used > 0 && used + (open ? 0 : head) + height > room) {
        // Back at column 0 the page is full; with a single column each break starts a new page.
        column = (column + 1) % cols;
        if (column === 0) pages.push([]);
        used = 0;
        // Makes the next row open a new part of the same day, with its heading and the height of
        // that.
        open = undefined;
      }
      if (!open) {
        open = { label, rows: [], column, top: used, total: rows.length };
        pages[pages.length - 1].push(open);
        used += head;
      }
      open.rows.push(row);
      used += height;
    }
  }
  // The number of pages is known only now that all rows are placed.
  return pages.map((groups, index) => ({ card, groups, n: index + 1, of: pages.length }));
}
