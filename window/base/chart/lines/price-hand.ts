import { roundTo } from "../view/numbers.ts";

const DRAG_SLACK_PX = 3;

/** A line that stands at a price, and can be taken to another. */
export interface PricedLine {
  id: string;
  price: number;
}

export interface PriceDrag {
  /** Only the line's id: the line itself may be renewed at any time. */
  id: string;
  price: number;
  /** None for a move by keys. */
  pressY?: number;
  moved: boolean;
}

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
    this.#drag.set({ id, price, pressY: y, moved: false });
  }

  /** The pointer stands at `y`, where the price is `price`. */
  pull(line: PricedLine, y: number, price: number): void {
    const drag = this.dragOf(line);
    if (drag?.pressY === undefined || (!drag.moved && Math.abs(y - drag.pressY) <= DRAG_SLACK_PX)) return;
    if (!drag.moved || price !== drag.price) this.#drag.set({ ...drag, price, moved: true });
  }

  nudge(line: PricedLine, points: number, digits: number): void {
    const drag = this.dragOf(line);
    const price = roundTo((drag ?? line).price + points * 10 ** -digits, digits);
    this.#drag.set({ ...drag, id: line.id, price, moved: true });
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
