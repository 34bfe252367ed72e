/*
 * Offers candle palettes and chart backgrounds, and works out the colour of a candle that has none
 * of its own. The row ids are also the values that stored chart settings hold, so a renamed id
 * falls back to "tema" there.
 */
import type { Phrase } from "../../shared/i18n/t.ts";
import type { LightAndDark } from "./chart/paint/look.ts";
import { chartThemeFromStyle, contrastInk } from "./chart/paint/theme.ts";

/** Without colours of its own it follows the theme. */
interface Colors {
  label: Phrase;
  /**
   * The light pair comes first, then the dark one, each in the order that its table names.
   */
  colors?: LightAndDark;
}

/**
 * Returns the rows as they are; the generic keeps their ids as literal types for PaletteId.
 */
const table = <Id extends string>(rows: Record<Id, Colors>) => rows;

/** Up and down. */
export const CANDLE_PALETTES = table({
  tema: { label: "Hijau dan merah (bawaan)" },
  "biru-oranye": { label: "Biru dan oranye (ramah buta warna)", colors: ["#1d6fd6", "#c2570c", "#3f8ae0", "#d27a2c"] },
  "biru-merah": { label: "Biru dan merah", colors: ["#2563eb", "#d0402a", "#4f86e0", "#e0573d"] },
  "ungu-oranye": { label: "Ungu dan oranye", colors: ["#6d4bd1", "#c2570c", "#8a6fe0", "#d27a2c"] },
  "hijau-ungu": { label: "Hijau dan ungu", colors: ["#00896e", "#8a3fc4", "#2aa588", "#a66ad8"] },
  "biru-magenta": { label: "Biru dan magenta", colors: ["#1d6fd6", "#c02a86", "#3f8ae0", "#d857a6"] },
});

/** Panel and grid. */
export const CHART_BACKGROUNDS = table({
  tema: { label: "Ikut tema (bawaan)" },
  lembut: { label: "Abu lembut", colors: ["#f3f5f8", "#e3e7ec", "#151b23", "#1f2731"] },
  hangat: { label: "Hangat", colors: ["#fbf6ec", "#efe7d8", "#17140f", "#26211a"] },
  pekat: { label: "Putih dan hitam pekat", colors: ["#ffffff", "#efefef", "#000000", "#14191e"] },
});

type PaletteId = keyof typeof CANDLE_PALETTES;

/** What a candle's part is painted with while it has no colour of its own. */
export function defaultCandleColour(palette: PaletteId, up: boolean): string {
  const theme = chartThemeFromStyle(document.documentElement);
  const dark = contrastInk(theme.panel) === "#ffffff";
  // Falling on a dark panel gives 2 + 1 = 3, "#d27a2c" in "biru-oranye"; "tema" has no colours and
  // takes the theme's.
  return CANDLE_PALETTES[palette].colors?.[(dark ? 2 : 0) + (up ? 0 : 1)] ?? (up ? theme.up : theme.down);
}
