import { cardFrame } from "./layout.ts";
import type { SharePage } from "./model.ts";
import { drawCardFooter, drawCardHeader } from "./paint-frame.ts";
import { drawListPage } from "./paint-list.ts";
import { drawSingleCard } from "./paint-single.ts";
import { CARD_PALETTES, CARD_WEIGHTS, type CardTheme, cardFont, SHARE_SIZES, type ShareSize } from "./style.ts";
import "@fontsource-variable/atkinson-hyperlegible-next/wght.css";

/** One letter from each of the font's two files, since a file is only fetched for a text that needs it. */
const SAMPLE = "aő";

/** Must end before cards are laid out. If the font fails, they are measured and drawn in the system's. */
export async function loadCardFonts(): Promise<void> {
  await Promise.allSettled(CARD_WEIGHTS.map((weight) => document.fonts.load(cardFont(weight, 40), SAMPLE)));
}

export function contextOf(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const context = canvas.getContext("2d");
  if (!context) throw new Error("no canvas");
  return context;
}

export function renderCard(canvas: HTMLCanvasElement, page: SharePage, size: ShareSize, theme: CardTheme): void {
  const { width, height } = SHARE_SIZES[size];
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  const pen = { context: contextOf(canvas), palette: CARD_PALETTES[theme] };
  const { card } = page;
  const frame = cardFrame(pen.context, card, size);
  pen.context.fillStyle = pen.palette.paper;
  pen.context.fillRect(0, 0, width, height);
  drawCardHeader(pen, frame, card.date);
  if (card.kind === "one") drawSingleCard(pen, card, size, frame);
  else drawListPage(pen, card, page, size, frame);
  drawCardFooter(pen, frame, card.kind === "list");
}

/** In Base64, as the main process takes it. */
export function cardPng(page: SharePage, size: ShareSize, theme: CardTheme): string {
  const canvas = document.createElement("canvas");
  renderCard(canvas, page, size, theme);
  const [, png] = canvas.toDataURL("image/png").split(",");
  if (!png) throw new Error("no image");
  return png;
}
