import { type ChartDrawing, isFreehandKind } from "../../../shared/drawings.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import { within } from "../../base/chart/view/numbers.ts";
import { store } from "../../base/state/store.ts";
import type { Spot } from "../kinds/parts/picture.ts";
import { isLocked } from "../prefs.ts";
import type { DrawingTool } from "../record.ts";
import type { DrawingHand } from "./hand.ts";

const ARROWS: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};
const PEN_STEP_PX = 4;
/** With Shift. */
const STRIDE = 10;

type Key = Pick<KeyboardEvent, "key" | "shiftKey" | "altKey" | "ctrlKey" | "metaKey">;

/**
 * Drawing without a pointer. With a tool in hand the arrows move a pen and Enter is its click; without one they move
 * the selected drawing, or that point of it to which Enter has gone on.
 */
export class DrawingKeys {
  /** Null until a key is used. */
  readonly pen = store<Spot | null>(null);
  /** The point of the selected drawing that the arrows move; null is all of it. */
  readonly grip = store<number | null>(null);
  readonly #hand: DrawingHand;

  constructor(hand: DrawingHand) {
    this.#hand = hand;
  }

  /** Answers whether the key was taken. */
  down({ key, shiftKey, altKey, ctrlKey, metaKey }: Key, geo: ChartGeometry): boolean {
    if (altKey || ctrlKey || metaKey) return false;
    const [tool, selected] = [this.#hand.editor.tool.get(), this.#hand.editor.selected.get()];
    const pen = this.pen.get() ?? { x: geo.plotW / 2, y: geo.top + geo.plotH / 2 };
    if (tool && key === "Enter") {
      this.#click(pen, tool);
      return true;
    }
    if (key === "Enter" && selected && !isLocked(selected)) return this.#nextGrip(selected);
    if (!Object.hasOwn(ARROWS, key)) return false;
    const [right, down] = ARROWS[key].map((step) => step * (shiftKey ? STRIDE : 1));
    if (tool) {
      const x = within(pen.x + right * Math.max(geo.slot, PEN_STEP_PX), 0, geo.plotW);
      const next = { x, y: within(pen.y + down * PEN_STEP_PX, geo.top, geo.top + geo.plotH) };
      this.pen.set(next);
      this.#hand.move(next);
    } else if (selected && !isLocked(selected)) this.#hand.nudge(selected, this.grip.get(), right, down);
    else return false;
    return true;
  }

  /** A key came up, or the keyboard went elsewhere. */
  up(): void {
    if (this.#hand.drag.get()?.from === null) this.#hand.drop();
  }

  /** After the last point comes the whole again. */
  #nextGrip({ kind, points }: ChartDrawing): boolean {
    if (isFreehandKind(kind) || points.length < 2) return false;
    this.grip.update((grip) => (grip === points.length - 1 ? null : (grip ?? -1) + 1));
    return true;
  }

  /** A stroke is begun by one click and ended by the next. */
  #click(pen: Spot, tool: DrawingTool): void {
    const stroke = isFreehandKind(tool);
    const ends = !stroke || this.#hand.draft.get() !== null;
    this.pen.set(pen);
    if (!stroke || !ends) this.#hand.press(pen, tool);
    if (ends) this.#hand.release(pen);
  }
}
