import { onTick } from "../../../../shared/on-tick.ts";
import type { PriceScale } from "../scales/price-scale.ts";

const DRAG_SLACK_PX = 3;

/** A line that stands at a price, and can be taken to another. */
export interface PricedLine {
  id: string;
  price: number;
  /** A price in words, with what it would come to there. */
  note?: (price: number) => string;
}

export interface PriceDrag {
  /** Only the line's id: the line itself may be renewed at any time. */
  id: string;
  /** Where the line stood as it was taken; it may have been moved meanwhile. */
  from: number;
  price: number;
  /** None for a move by keys. */
  pressY?: number;
  moved: boolean;
}

/** What the keys have moved is reported by Enter alone. */
export const awaitsEnter = ({ moved, pressY }: PriceDrag): boolean => moved && pressY === undefined;

/** A store will do. */
interface DragKeeper {
  get(): PriceDrag | undefined;
  set(drag: PriceDrag | undefined): void;
}

/**
 * What the pointer and the keys are doing to lines that stand at a price. What always holds: a new price is reported
 * only by a release or by Enter, once, after a real move, and it is the price that the line showed at that moment.
 */
export class PriceHand {
  readonly #drag: DragKeeper;

  constructor(drag: DragKeeper) {
    this.#drag = drag;
  }

  press({ id, price }: PricedLine, y: number): void {
    this.#drag.set({ id, from: price, price, pressY: y, moved: false });
  }

  /** The pointer stands at `y`, where the price is `price`. */
  pull(line: PricedLine, y: number, price: number): void {
    const drag = this.dragOf(line);
    if (drag?.pressY === undefined || (!drag.moved && Math.abs(y - drag.pressY) <= DRAG_SLACK_PX)) return;
    if (!drag.moved || price !== drag.price) this.#drag.set({ ...drag, price, moved: true });
  }

  /** By so many points, and by one step of the price at least. */
  nudge(line: PricedLine, points: number, { digits, tickSize = 0 }: Pick<PriceScale, "digits" | "tickSize">): void {
    const drag = this.dragOf(line);
    const by = Math.sign(points) * Math.max(Math.abs(points) * 10 ** -digits, tickSize);
    const price = onTick((drag ?? line).price + by, digits, tickSize);
    this.#drag.set({ from: line.price, ...drag, id: line.id, price, moved: true });
  }

  /** Ends the line's drag, and answers its new price if it has one. */
  drop(line: PricedLine): number | undefined {
    const drag = this.dragOf(line);
    if (drag) this.cancel();
    return drag?.moved && drag.price !== line.price ? drag.price : undefined;
  }

  cancel(): void {
    this.#drag.set(undefined);
  }

  dragOf({ id }: PricedLine): PriceDrag | undefined {
    const drag = this.#drag.get();
    return drag?.id === id ? drag : undefined;
  }
}
