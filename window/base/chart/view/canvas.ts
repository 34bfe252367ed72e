import type { Area, Easel, Painter } from "../layer.ts";
import type { ChartFrame, FramePainters } from "../paint/frame.ts";
import type { ChartLook, LightAndDark } from "../paint/look.ts";
import { paintChart } from "../paint/paint-chart.ts";
import { TAG_HEIGHT } from "../paint/placement.ts";
import { type ChartTheme, chartThemeFromStyle } from "../paint/theme.ts";
import type { Plot } from "./plot.ts";

const DARK_SCHEME = "(prefers-color-scheme: dark)";
/** How far the canvas may reach beyond its box, which cuts it off. */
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

/** The layers' painters, each with its place in the frame. */
type LayerPainters = Record<keyof FramePainters, readonly (Painter | undefined)[]>;

export interface ChartCanvas {
  /** Answers what the layers keep clear. */
  paint: (frame: Omit<ChartFrame, "ratio">, plot: Plot, layers: LayerPainters) => Area[];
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

  /** A count that was told before and is missing now reads 0. */
  function report(counts: Map<string, number>): void {
    for (const name of new Set([...Object.keys(canvas.dataset), ...counts.keys()])) {
      const count = `${counts.get(name) ?? 0}`;
      if (canvas.dataset[name] !== count) canvas.dataset[name] = count;
    }
  }

  /** A new pixel store costs more than a paint, so a resized canvas takes one with room to spare, and keeps it. */
  function resize(width: number, height: number, ratio: number): void {
    const needed = [Math.round(width * ratio), Math.round(height * ratio)];
    const held = [canvas.width, canvas.height];
    const [across, down] = needed.map((pixels, side) => {
      if (ratio !== last?.ratio) return pixels;
      const spare = held[side] - pixels;
      return spare >= 0 && spare <= 2 * SPARE_PX * ratio ? held[side] : pixels + Math.round(SPARE_PX * ratio);
    });
    if (across === held[0] && down === held[1] && ratio === last?.ratio) {
      // The painter clears only its own frame, so the rest is cleared here.
      if (width < last.width || height < last.height) context.clearRect(0, 0, across, down);
    } else {
      Object.assign(canvas, { width: across, height: down });
      // Exactly as many device pixels as the store has: the least stretch would blur every line.
      Object.assign(canvas.style, { width: `${across / ratio}px`, height: `${down / ratio}px` });
    }
    last = { width, height, ratio };
  }

  return {
    paint(frame, plot, layers) {
      const ratio = devicePixelRatio || 1;
      const palettes = `${frame.look.bg} ${frame.look.candle}`;
      if (colors?.of !== palettes) colors = applyColors(box, canvas, frame.look, palettes);
      const { theme, color, up, down } = colors;
      resize(frame.width, frame.height, ratio);
      context.setTransform(ratio, 0, 0, ratio, 0, 0);

      const clear: Area[] = [];
      const counts = new Map<string, number>();
      const easel: Easel = {
        ...{ ctx: context, ratio, axisW: frame.axisW, font: theme.font, color },
        keepClear: (area) => clear.push(area),
        count: (what, n) => counts.set(what, (counts.get(what) ?? 0) + n),
      };
      const paints = (painters: readonly (Painter | undefined)[]) => () => {
        for (const paint of painters) {
          if (!paint) continue;
          context.save();
          paint(easel, plot);
          context.restore();
        }
      };
      const look = up ? { ...frame.look, up, down } : frame.look;
      const tags = frame.tags.map((tag) => ({ ...tag, color: color(tag.color) }));
      const placed = paintChart(context, { ...frame, ratio, look, tags }, theme, {
        behind: paints(layers.behind),
        over: paints(layers.over),
        front: paints(layers.front),
      });
      // The prices of what really stands at the broker. Those that yield may be covered.
      const sure = placed.filter((tag) => !tag.yields);
      easel.count("tags", sure.length);
      const { plotW, axisW } = frame;
      clear.push(
        ...sure.map(({ price }) => ({
          x: plotW,
          y: frame.y(price) - TAG_HEIGHT / 2,
          width: axisW,
          height: TAG_HEIGHT,
        })),
      );
      report(counts);
      return clear;
    },
    close() {
      scheme.removeEventListener("change", forgetColors);
      document.fonts.removeEventListener("loadingdone", forgetColors);
    },
  };
}
