import type { PriceRange, PriceScale } from "../scales/price-scale.ts";
import type { Camera } from "./camera.ts";
import { type Motion, thrown, tracked } from "./kinetic.ts";
import { within } from "./numbers.ts";
import { zoomed } from "./viewport.ts";

/** Zoom exponents, per pixel. */
const WHEEL_ZOOM = 0.0012;
const PINCH_ZOOM = 0.01;
const AXIS_DRAG_ZOOM = 0.006;
const KEY_ZOOM = 1.25;
/** By a wheel event's `deltaMode`: pixels, lines, pages. */
const WHEEL_PIXELS = [1, 33, 300];
const WHEEL_MOST = 300;
const PAN_SLACK = 3;
const AXIS_SLACK = 2;

/** What a gesture works on, as it is at this moment. */
export interface Stage {
  camera: Camera;
  plotW: number;
  scale: PriceScale;
}

/** What is read of a pointer event. */
export interface Hand {
  clientX: number;
  clientY: number;
  timeStamp: number;
}

export interface Drag {
  /** Answers whether the hand has gone far enough for this to be a drag, and no click. */
  move: (hand: Hand) => boolean;
  end?: (hand: Hand) => void;
}

const slotOf = ({ camera, plotW }: Stage) => plotW / camera.viewport.span;

export function panDrag(stage: Stage, press: Hand): Drag {
  const { camera, scale } = stage;
  const { price } = camera.viewport;
  let live = false;
  let motion: Motion = { speed: 0, at: press.timeStamp };
  let trackedX = press.clientX;
  // New candles and the wheel move the viewport under a held pointer: the drag goes on from where they left it.
  let { offset: from } = camera.viewport;
  let placed = from;
  let fromX = press.clientX;
  let lastX = fromX;
  return {
    move({ clientX, clientY, timeStamp }) {
      const dy = clientY - press.clientY;
      live ||= Math.hypot(clientX - press.clientX, dy) > PAN_SLACK;
      if (!live) return false;
      if (timeStamp > motion.at) {
        motion = tracked(motion, clientX - trackedX, timeStamp);
        trackedX = clientX;
      }
      if (camera.viewport.offset !== placed) [from, fromX] = [camera.viewport.offset, lastX];
      camera.move({ offset: from + (clientX - fromX) / slotOf(stage), price: price && scale.shifted(dy) });
      [placed, lastX] = [camera.viewport.offset, clientX];
      return true;
    },
    end({ timeStamp }) {
      if (live) camera.fling(thrown(motion, timeStamp));
    },
  };
}

function axisDrag(distance: (hand: Hand) => number, zoom: (factor: number) => void): Drag {
  let live = false;
  return {
    move(hand) {
      live ||= Math.abs(distance(hand)) > AXIS_SLACK;
      if (live) zoom(Math.exp(distance(hand) * AXIS_DRAG_ZOOM));
      return live;
    },
  };
}

/** Down widens the range of prices. */
export const priceAxisDrag = ({ camera, scale }: Stage, press: Hand): Drag =>
  axisDrag(
    ({ clientY }) => clientY - press.clientY,
    (factor) => camera.move({ price: scale.zoomed(scale, factor) }),
  );

/** Right zooms in. */
export function timeAxisDrag({ camera }: Stage, press: Hand): Drag {
  const { span } = camera.viewport;
  return axisDrag(
    ({ clientX }) => press.clientX - clientX,
    (factor) => camera.move({ span: span * factor }),
  );
}

type Wheel = Pick<WheelEvent, "deltaX" | "deltaY" | "deltaMode" | "shiftKey" | "ctrlKey">;

/** `x` is where the pointer stands, from the chart's left edge. */
export function turnWheel(stage: Stage, wheel: Wheel, x: number): void {
  const { camera, plotW, scale } = stage;
  const { viewport } = camera;
  const dx = wheel.deltaX * WHEEL_PIXELS[wheel.deltaMode];
  const dy = within(wheel.deltaY * WHEEL_PIXELS[wheel.deltaMode], -WHEEL_MOST, WHEEL_MOST);
  const sideways = Math.abs(dx) > Math.abs(dy);
  camera.stop();
  if (x > plotW) {
    const range: PriceRange = viewport.price ?? scale;
    camera.move({ price: scale.zoomed(range, Math.exp(dy * WHEEL_ZOOM)) });
  } else if (sideways || wheel.shiftKey) {
    camera.move({ offset: viewport.offset - (sideways ? dx : dy) / slotOf(stage) });
  } else {
    const factor = Math.exp(dy * (wheel.ctrlKey ? PINCH_ZOOM : WHEEL_ZOOM));
    camera.move(zoomed(viewport, camera.extent, factor, x / plotW));
  }
}

export type Key = Pick<KeyboardEvent, "key" | "code" | "shiftKey" | "altKey" | "ctrlKey" | "metaKey">;

/** The keys that move the view. Answers whether the key was one of them. */
export function pressKey(camera: Camera, { key, code, shiftKey, altKey, ctrlKey, metaKey }: Key): boolean {
  if (ctrlKey || metaKey) return false;
  const { viewport, extent } = camera;
  const bars = Math.max(1, Math.round(viewport.span / 40));
  // Alt+R goes by the key's place: with Alt held, many layouts give another letter.
  if (key === "Home" || (altKey && !shiftKey && code === "KeyR")) camera.reset();
  else if (altKey) return false;
  else if (key === "ArrowLeft") camera.move({ offset: viewport.offset + bars });
  else if (key === "ArrowRight") camera.move({ offset: viewport.offset - bars });
  else if (["ArrowUp", "+", "="].includes(key)) camera.move(zoomed(viewport, extent, 1 / KEY_ZOOM));
  else if (["ArrowDown", "-", "_"].includes(key)) camera.move(zoomed(viewport, extent, KEY_ZOOM));
  else return false;
  return true;
}
