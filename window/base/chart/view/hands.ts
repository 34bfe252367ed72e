import { type Aim, readOn } from "../scales/crosshair.ts";
import type { Camera } from "./camera.ts";
import { type Drag, type Hand, type Key, pressKey, type Stage, turnWheel } from "./gestures.ts";
import type { Plot } from "./plot.ts";

interface Pointer extends Hand {
  pointerId: number;
  buttons: number;
}

/** A wheel that has been still for this long has ended its turn. */
const WHEEL_REST_MS = 150;

/** Takes pointer, wheel and keys: keeps the drag that is under way and what the crosshair is aimed at. */
export class Hands {
  aim: Aim | null = null;
  /** `caught`: the chart was moving at the press, and is about to be dragged on. */
  #held: { drag: Drag; pointerId: number; live: boolean; caught: boolean } | null = null;
  #turning: ReturnType<typeof setTimeout> | undefined;
  readonly #camera: Camera;
  readonly #plot: () => Plot;
  readonly #changed: () => void;

  constructor(camera: Camera, plot: () => Plot, changed: () => void) {
    this.#camera = camera;
    this.#plot = plot;
    this.#changed = changed;
  }

  get dragging(): boolean {
    return this.#held?.live ?? false;
  }

  /** A drag or a turn of the wheel is under way. */
  get moving(): boolean {
    return this.dragging || Boolean(this.#held?.caught) || this.#turning !== undefined;
  }

  press(begin: (stage: Stage, press: Hand) => Drag, pointer: Pointer): void {
    const caught = this.moving || this.#camera.gliding;
    this.#camera.stop();
    this.#held = { drag: begin(this.#stage(), pointer), pointerId: pointer.pointerId, live: false, caught };
  }

  readonly move = (pointer: Pointer): void => {
    const held = this.#held;
    if (held && held.pointerId !== pointer.pointerId) return;
    // Without capture, a button that came up outside the chart was never heard of.
    if (held && pointer.buttons === 0) this.#held = null;
    else if (held) held.live = held.drag.move(pointer);
    if (this.dragging) this.hideCross();
    else {
      const { px, py } = this.#plot().geo.local(pointer);
      this.#aimAt({ x: px, y: py });
    }
  };

  readonly release = (pointer: Pointer): void => {
    if (this.#held?.pointerId !== pointer.pointerId) return;
    this.#held.drag.end?.(pointer);
    this.#held = null;
    this.#changed();
  };

  wheel(event: Parameters<typeof turnWheel>[1] & Hand): void {
    turnWheel(this.#stage(), event, this.#plot().geo.local(event).px);
    clearTimeout(this.#turning);
    this.#turning = setTimeout(() => {
      this.#turning = undefined;
      this.#changed();
    }, WHEEL_REST_MS);
  }

  /** Answers whether the key was the chart's. */
  key(event: Key): boolean {
    const { key, shiftKey } = event;
    // Escape goes on to whatever is open: a drawing tool must not need a second press.
    if (key === "Escape") this.hideCross();
    if (!shiftKey || (key !== "ArrowLeft" && key !== "ArrowRight")) return pressKey(this.#camera, event);
    this.#aimAt(readOn(this.aim, key === "ArrowLeft" ? -1 : 1, this.#plot()));
    return true;
  }

  readonly hideCross = (): void => this.#aimAt(null);

  #aimAt(aim: Aim | null): void {
    if (aim === this.aim) return;
    this.aim = aim;
    this.#changed();
  }

  #stage(): Stage {
    const { layout, scale } = this.#plot();
    return { camera: this.#camera, plotW: layout.plotW, scale };
  }
}
