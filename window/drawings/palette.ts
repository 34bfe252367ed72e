/*
 * Names colour slots and line styles by index, and gives a slot's CSS variable: 3 becomes
 * `var(--draw-3)`.
 */
import type { Phrase } from "../../shared/i18n/t.ts";

/** By slot. */
export const DRAWING_COLOR_NAMES: readonly Phrase[] = [
  "Biru",
  "Kuning tua",
  "Ungu",
  "Zaitun",
  "Sian",
  "Merah",
  "Abu",
  "Hijau",
  "Hitam atau putih",
  "Merah muda",
];

export const LINE_STYLE_NAMES: readonly Phrase[] = ["Garis penuh", "Putus-putus", "Titik-titik"];

export const drawingColor = (slot: number): string => `var(--draw-${slot})`;
