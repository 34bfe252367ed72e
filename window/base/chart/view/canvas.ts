import type { ChartFrame, PaintReport } from "../paint/frame.ts";
import type { ChartLook, LightAndDark } from "../paint/look.ts";
import { paintChart } from "../paint/paint-chart.ts";
import type { PlacedLabel } from "../paint/placement.ts";
import { type ChartTheme, chartThemeFromStyle } from "../paint/theme.ts";
import type { Easel } from "../props.ts";

const DARK_SCHEME = "(prefers-color-scheme: dark)";
/** What the canvas has beyond its box is cut off by the box. */
const SPARE_PX = 128;

function isDarkPanel(color: string): boolean {
  const channels = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color.trim());
  if (!channels) return matchMedia(DARK_SCHEME).matches;
  const [r, g, b] = channels.slice(1).map((hex) => Number.parseInt(hex, 16));
  return 0.2126 * r + 0.7152 * g + 0.0722 * b < 128;
}

const pairFor = (colors: LightAndDark | undefined, panel: string) => colors?.slice(isDarkPanel(panel) ? 2 : 0) ?? [];

interface Colors {
  /** The look's palettes that these were made from. */
  of: string;
  theme: ChartTheme;
  color: Easel["color"];
  up?: string;
  down?: string;
}

function colorReader(canvas: HTMLCanvasElement): Easel["color"] {
  const known = new Map<string, string>();
  return (css) => {
    const color =
      known.get(css) ?? css.replace(/var\((.+?)\)/, (_, token) => getComputedStyle(canvas).getPropertyValue(token));
    known.set(css, color);
    return color;
  };
}

/** The palettes also go onto the box as variables, for the marks and legends that lie over the canvas. */
function applyColors(box: HTMLElement, canvas: HTMLCanvasElement, look: ChartLook, of: string): Colors {
  const set = (name: string, color = "") => box.style.setProperty(name, color);
  set("--surface");
  const [panel, grid] = pairFor(look.bg, getComputedStyle(box).getPropertyValue("--surface"));
  set("--surface", panel);
  set("--grid", grid);
  const theme = chartThemeFromStyle(canvas);
  const [up, down] = pairFor(look.candle, theme.panel);
  set("--candle-up", up);
  set("--candle-down", down);
  return { of, theme, color: colorReader(canvas), up, down };
}

export interface ChartCanvas {
  paint: (frame: Omit<ChartFrame, "ratio">, lend?: (easel: Easel) => void) => PlacedLabel[];
  close: () => void;
}

/** `repaint` is called when the same frame would now look different. */
export function openCanvas(box: HTMLElement, canvas: HTMLCanvasElement, repaint: () => void): ChartCanvas {
  const context = canvas.getContext("2d")!;
  const scheme = matchMedia(DARK_SCHEME);
  let colors: Colors | undefined;
  let last: { width: number; height: number; ratio: number } | undefined;

  function forgetColors(): void {
    colors = undefined;
    repaint();
  }
  scheme.addEventListener("change", forgetColors);
  document.fonts.addEventListener("loadingdone", forgetColors);

  function report(counts: PaintReport): void {
    for (const [name, count] of Object.entries(counts)) {
      if (canvas.dataset[name] !== `${count}`) canvas.dataset[name] = `${count}`;
    }
  }

  /** A new store costs more than a paint, so one that is being resized is taken with room to spare, and kept. */
  function resize(width: number, height: number, ratio: number): void {
    const needed = [Math.round(width * ratio), Math.round(height * ratio)];
    const held = [canvas.width, canvas.height];
    const [across, down] = needed.map((pixels, side) => {
      if (ratio !== last?.ratio) return pixels;
      const spare = held[side] - pixels;
      return spare >= 0 && spare <= 2 * SPARE_PX * ratio ? held[side] : pixels + Math.round(SPARE_PX * ratio);
    });
    if (across === held[0] && down === held[1] && ratio === last?.ratio) {
      // The painter clears only its own frame.
      if (width < last.width || height < last.height) context.clearRect(0, 0, across, down);
    } else {
      Object.assign(canvas, { width: across, height: down });
      // Exactly as many device pixels as the store has: the least stretch would blur every line.
      Object.assign(canvas.style, { width: `${across / ratio}px`, height: `${down / ratio}px` });
    }
    last = { width, height, ratio };
  }

  return {
    paint(frame, lend) {
      const ratio = devicePixelRatio || 1;
      const palettes = `${frame.look.bg} ${frame.look.candle}`;
      if (colors?.of !== palettes) colors = applyColors(box, canvas, frame.look, palettes);
      const { theme, color, up, down } = colors;
      resize(frame.width, frame.height, ratio);
      context.setTransform(ratio, 0, 0, ratio, 0, 0);
      const over = () => lend?.({ ctx: context, ratio, axisW: frame.axisW, font: theme.font, color });
      return paintChart(
        context,
        { ...frame, ratio, report, over, look: up ? { ...frame.look, up, down } : frame.look },
        theme,
      );
    },
    close() {
      scheme.removeEventListener("change", forgetColors);
      document.fonts.removeEventListener("loadingdone", forgetColors);
    },
  };
}
