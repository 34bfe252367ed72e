/** A card leaves the program as a picture, so its look is fixed here and doesn't follow the window's. */

export const SHARE_SIZES = {
  feed: { width: 1080, height: 1350, label: "Feed 4:5", hint: "WhatsApp, Telegram, Instagram" },
  story: { width: 1080, height: 1920, label: "Story 9:16", hint: "Status WA, story Instagram" },
  wide: { width: 1600, height: 900, label: "Lebar 16:9", hint: "X, Discord, presentasi" },
} as const;
export type ShareSize = keyof typeof SHARE_SIZES;

const CARD_FONT = '"Atkinson Hyperlegible Next Variable", system-ui, -apple-system, "Segoe UI", sans-serif';
export const CARD_WEIGHTS = [400, 600, 700, 800] as const;
export type Weight = (typeof CARD_WEIGHTS)[number];

export const cardFont = (weight: Weight, size: number): string => `${weight} ${size}px ${CARD_FONT}`;

export const CARD_PALETTES = {
  light: {
    paper: "#ffffff",
    ink: "#17161c",
    muted: "#5f5d68",
    line: "#e6e4eb",
    surface: "#f5f4f8",
    high: "#c2410c",
    highWash: "rgba(194, 65, 12, 0.07)",
    // Transparent, but of the wash's own colour: a canvas would blend transparent black into grey.
    highClear: "rgba(194, 65, 12, 0)",
    moderate: "#a86b00",
    low: "#9a98a3",
    up: "#007a62",
    down: "#b42318",
  },
  dark: {
    paper: "#070b10",
    ink: "#e8f4fc",
    muted: "#93a5b5",
    line: "#1b2731",
    surface: "#0f161d",
    high: "#f0714f",
    highWash: "rgba(240, 113, 79, 0.09)",
    highClear: "rgba(240, 113, 79, 0)",
    moderate: "#e0b04a",
    low: "#5d6b78",
    up: "#3cc4a3",
    down: "#f58a7c",
  },
};
export type CardTheme = keyof typeof CARD_PALETTES;
export type Palette = (typeof CARD_PALETTES)[CardTheme];
export type Colour = keyof Palette;

export const BRAND_GRADIENT = ["#5B34D6", "#3B6FE8", "#19B5F1"];

/**
 * `px` is the side margin and `pad` a row's inset. `tm`, `ev` and `fx` are the type sizes of time, event and figures,
 * `…Lh` their line heights, `tmCol` the width of the times.
 */
export const CARD_METRICS = {
  feed: { px: 76, tm: 62, tmCol: 196, ev: 36, evLh: 42, fx: 25, fxLh: 32, pad: 19, cols: 1, colGap: 0 },
  story: { px: 76, tm: 56, tmCol: 178, ev: 34, evLh: 40, fx: 25, fxLh: 32, pad: 18, cols: 1, colGap: 0 },
  wide: { px: 72, tm: 54, tmCol: 170, ev: 32, evLh: 38, fx: 23, fxLh: 30, pad: 16, cols: 2, colGap: 64 },
};
export type Metrics = (typeof CARD_METRICS)[ShareSize];

export const IMPACT_COLUMN = 46;
export const IMPACT_GAP = 22;
export const DAY_HEAD_HEIGHT = 78;
export const FIGURE_GAP = 24;
export const ALT_LINE = 30;
export const MARK_SIZE = 96;
