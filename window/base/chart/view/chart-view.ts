import { type Readable, type Store, store } from "../../state/store.ts";
import { isPriceChartKind } from "../kinds/chart-kinds.ts";
import type { Area, ChartLayer } from "../layer.ts";
import { lastPriceSpan } from "../paint/placement.ts";
import type { CandleChartProps } from "../props.ts";
import { barCountdown } from "../scales/countdown.ts";
import { type Cross, crossOf, crossReadout } from "../scales/crosshair.ts";
import { barTimes } from "./bar-times.ts";
import { Camera } from "./camera.ts";
import { type ChartCanvas, openCanvas } from "./canvas.ts";
import { stillFrame } from "./frame.ts";
import { createGoto, type GotoRequest } from "./goto.ts";
import { Hands } from "./hands.ts";
import { createPlotter, type Plot } from "./plot.ts";
import { remembered } from "./remembered.ts";
import { laterRepaint, mergedRepaint, warmUp } from "./repaint.ts";
import { openReports, type Reports } from "./reports.ts";
import { repaintInTurn, resizeInTurn } from "./turns.ts";
import { PAD_RIGHT } from "./viewport.ts";

/** Under the cell of a grid of sixteen: a chart larger than its box would lose both axes. */
const LEAST_SIZE = { width: 160, height: 120 };
const UNMEASURED_SIZE = { width: 800, height: 420 };
/** How long the shapes sleep on after a gesture while the hand is still: another gesture often follows. */
const NEXT_GESTURE_MS = 200;
const HANDOVER_MS = 30;

const NO_LAYERS: readonly ChartLayer[] = [];

/** What the last paint showed. The layers over the canvas each follow the part that they need. */
export interface Scene extends Plot {
  cross: Cross | null;
  /** A drag, a fling or a turn of the wheel is under way. */
  moving: boolean;
  /** The layers whose shapes the canvas paints while the chart moves, and for a moment after it. */
  standIns: readonly string[];
  /** The shapes of those layers don't follow the geometry. */
  asleep: boolean;
  /** From where to where the last price's tag covers the axis. */
  lastTag?: [number, number];
  /** What the layers keep clear. */
  clear?: readonly Area[];
}

const symbolOf = ({ title }: CandleChartProps) => title.split(" ")[0];

const paintingsOf = ({ layers = NO_LAYERS }: CandleChartProps) => layers.flatMap(({ painting = [] }) => painting);

/** Callbacks and the layers' shapes don't count: they are not on the canvas, and may be new at every render. */
function paintsAlike(a: CandleChartProps, b: CandleChartProps): boolean {
  const before: Record<string, unknown> = { ...a };
  const after: Record<string, unknown> = { ...b };
  const [old, now] = [paintingsOf(a), paintingsOf(b)];
  return (
    old.length === now.length &&
    old.every((painting, k) => painting === now[k]) &&
    Object.keys({ ...a, ...b }).every((name) => Object.is(before[name], after[name]) || /^(on[A-Z]|layers$)/.test(name))
  );
}

/**
 * One chart, without React. Props, gestures and timers only note what changed; once a frame the scene is worked out,
 * painted and published. A drag over bare candles renders no component at all.
 */
export class ChartView {
  readonly camera = new Camera(() => this.repaint());
  readonly hands = new Hands(
    this.camera,
    () => this.#plot(),
    () => this.#wake() || this.repaint(),
  );
  #inputs: CandleChartProps;
  /** The inputs as of the last change that shows. */
  #painted: CandleChartProps;
  #size = UNMEASURED_SIZE;
  #mounted: { box: HTMLElement; canvas: ChartCanvas; reports: Reports } | null = null;
  #countdown: string | undefined;
  readonly #scene: Store<Scene>;
  readonly #plotOf: (inputs: CandleChartProps, viewport: Camera["viewport"], size: typeof UNMEASURED_SIZE) => Plot;
  readonly #frames = mergedRepaint((now) => this.#wake() || this.#paint(now));
  readonly #later = laterRepaint(this.#frames);
  readonly #goto = createGoto(this.camera);
  /** Keeps the date that is looked back to when other candles come. */
  readonly #stay = createGoto(this.camera);
  #stayAt: GotoRequest | undefined;
  readonly #barsOf = remembered(barTimes);
  readonly #stillOf = remembered(stillFrame);

  constructor(inputs: CandleChartProps, clipId: string) {
    this.#inputs = inputs;
    this.#painted = inputs;
    this.#follow();
    const plotter = createPlotter({
      clipId,
      local: ({ clientX, clientY }) => {
        const { left = 0, top = 0 } = this.#mounted?.box.getBoundingClientRect() ?? {};
        return { px: clientX - left, py: clientY - top };
      },
    });
    this.#plotOf = remembered((props, _viewport, size) =>
      plotter(props, this.camera, size.width, props.height ?? size.height),
    );
    this.#scene = store<Scene>({ ...this.#plot(), cross: null, moving: false, standIns: [], asleep: false });
  }

  get scene(): Readable<Scene> {
    return this.#scene;
  }

  readonly repaint = (): void => {
    if (this.#mounted) this.#frames.request();
  };

  /** For a control over the chart that goes away when it is used: the keys go on working. */
  focus(): void {
    this.#mounted?.box.querySelector<SVGElement>(".chart-surface")?.focus({ preventScroll: true });
  }

  /** Paints into that canvas from now on; answers how to stop. */
  mount(box: HTMLElement, element: HTMLCanvasElement): () => void {
    const canvas = openCanvas(box, element, this.repaint);
    const reports = openReports(this.camera, () => this.#inputs);
    this.#mounted = { box, canvas, reports };
    this.#resume();
    // Watchers are told after layout and before the browser paints: painted at once, a resize never shows a gap.
    const measure = () => this.#mounted && this.#measure(box);
    const watcher = new ResizeObserver(() => resizeInTurn(measure));
    watcher.observe(box);
    const timer = setInterval(() => {
      if (document.hidden) return;
      reports.everySecond();
      if (this.#countdownNow() !== this.#countdown) repaintInTurn(this.repaint);
    }, 1000);
    this.#measure(box, true);
    warmUp(this.repaint);

    return () => {
      this.#leave();
      this.camera.stop();
      this.#frames.cancel();
      this.#later.cancel();
      this.#mounted = null;
      clearInterval(timer);
      watcher.disconnect();
      canvas.close();
      reports.close();
    };
  }

  update(inputs: CandleChartProps): void {
    const before = this.#inputs;
    this.#inputs = inputs;
    if (!paintsAlike(before, inputs)) {
      this.#painted = inputs;
      const sameSymbol = symbolOf(before) === symbolOf(inputs);
      if (!sameSymbol) this.camera.autoPrice();
      // The title names the timeframe.
      if (before.title !== inputs.title) {
        this.camera.holdDate();
        this.#stayAt = { key: performance.now(), at: this.camera.date, stays: this.camera.viewport };
      }
      this.#follow(sameSymbol);
      repaintInTurn(this.repaint);
    }
    this.#mounted?.reports.join();
    // Charts that follow another's range stay at that.
    const { date } = this.camera;
    if (date !== undefined && date === this.#stayAt?.at && (inputs.rangeLead || !inputs.rangeBus))
      this.#stay(this.#stayAt, inputs, Date.now());
    if (inputs.goto) this.#goto(inputs.goto, inputs, Date.now());
  }

  #leave(): void {
    const { place, title } = this.#inputs;
    const awaited = this.camera.date === this.#stayAt?.at ? this.#stayAt?.stays : undefined;
    if (place) place.left = this.camera.leave(title, awaited);
  }

  /** The chart before has left its place by now, though this one was made earlier. */
  #resume(): void {
    const { place, title } = this.#inputs;
    const stay = place?.left && this.camera.resume(place.left, title);
    if (stay) this.#stayAt = { key: performance.now(), ...stay };
  }

  #follow(sameSymbol?: boolean): void {
    const { candles, kind = "candles", spacingSec, calendar, look } = this.#inputs;
    const { n, padRight } = this.camera.extent;
    this.camera.follow(this.#barsOf(candles, spacingSec, calendar), look?.padRight ?? PAD_RIGHT, sameSymbol);
    // Bars built from the price come and go with every quote, and the crosshair would go with them.
    const moved = n !== candles.length && !isPriceChartKind(kind);
    if (moved || padRight !== this.camera.extent.padRight) this.hands.hideCross();
  }

  #plot(): Plot {
    return this.#plotOf(this.#painted, this.camera.viewport, this.#size);
  }

  #measure(box: HTMLElement, first = false): void {
    const width = Math.max(LEAST_SIZE.width, box.clientWidth);
    const height = Math.max(LEAST_SIZE.height, box.clientHeight);
    if (!first && width === this.#size.width && height === this.#size.height) return;
    this.#size = { width, height };
    this.#frames.cancel();
    this.#paint(performance.now());
  }

  #countdownNow(): string | undefined {
    const { serverOffsetMs, barEnd, look } = this.#inputs;
    const { bars, win } = this.#plot();
    if (typeof serverOffsetMs !== "number" || look?.countdown === false || win.last < bars.n - 1) return undefined;
    return barCountdown(bars, (Date.now() + serverOffsetMs) / 1000, barEnd) ?? undefined;
  }

  /**
   * Once the chart rests where it was last painted, three steps follow, each in a frame of its own: the handles wake,
   * the shapes wake, and the canvas stops showing the shapes. This does the next of the first two, and answers whether
   * there was one. It is also called when the hand lets go or moves on, so that its next press finds both awake.
   */
  #wake(): boolean {
    const { moving, asleep, geo } = this.#scene.get();
    if (!moving && !asleep) return false;
    if (this.hands.moving || this.camera.gliding || this.#plot().geo !== geo) return false;
    this.#scene.patch(moving ? { moving: false } : { asleep: false });
    this.#later.request(moving ? NEXT_GESTURE_MS : HANDOVER_MS);
    return true;
  }

  #paint(now: number): void {
    if (!this.#mounted) return;
    const { canvas, reports } = this.#mounted;
    // Asked before the glide's step: after its last one, another frame must come in which the layers wake.
    const moving = this.hands.moving || this.camera.gliding;
    this.camera.glide(now, this.#scene.get().layout.plotW);
    const plot = this.#plot();
    const cross = crossOf(this.hands.aim, plot);
    const { layers = NO_LAYERS } = this.#inputs;
    const standIns = moving ? layers.filter((layer) => layer.moving) : NO_LAYERS;
    this.#countdown = this.#countdownNow();
    const frame = {
      ...this.#stillOf(plot),
      tags: layers.flatMap(({ painting }) => painting?.tags?.(plot) ?? []),
      bidNote: this.#countdown,
      cross: cross ? crossReadout(cross, plot) : undefined,
    };
    const clear = canvas.paint(frame, plot, {
      behind: layers.map(({ painting }) => painting?.behind),
      over: standIns.map((layer) => layer.moving),
      front: layers.map(({ painting }) => painting?.front),
    });
    const [lastTag] = lastPriceSpan(frame);
    const asleep = standIns.length > 0;
    this.#scene.set({ ...plot, cross, moving, asleep, standIns: standIns.map(({ id }) => id), lastTag, clear });
    reports.tell(cross && cross.candle !== null ? plot.bars.timeOfIndex(cross.candle) : null);
  }
}
