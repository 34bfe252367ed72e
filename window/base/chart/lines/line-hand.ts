import { store } from "../../state/store.ts";
import type { ChartLine } from "../chart-line.ts";
import { roundTo } from "../view/numbers.ts";

const DRAG_SLACK_PX = 3;

export interface LineDrag {
  /** Only its id: the line itself is renewed by every look at the account. */
  id: string;
  price: number;
  /** None for a move by keys. */
  pressY?: number;
  moved: boolean;
}

/** The open list: of a group by its id, or of entries close together by the first one's. */
interface OpenList {
  id: string;
  anchor: Element;
}

export interface HandState {
  hovered?: string;
  /** Its row keeps its buttons. */
  selected?: string;
  /** Taken out of its group. */
  picked?: string;
  list?: OpenList;
  drag?: LineDrag;
}

/** A line, or a handle for a level that a trade doesn't have yet. */
export const findLine = (lines: readonly ChartLine[], id: string): ChartLine | undefined =>
  lines.find((line) => line.id === id) ?? lines.flatMap(({ add = [] }) => add).find((handle) => handle.id === id);

/**
 * What the pointer and the keys are doing to a chart's lines. What always holds: a new price is reported only by a
 * release or by Enter, once, after a real move, and it is the price that the line showed at that moment.
 */
export class LineHand {
  readonly state = store<HandState>({});

  hover(owner: string | undefined): void {
    const { drag, hovered } = this.state.get();
    if (owner !== hovered && !(owner && drag)) this.state.patch({ hovered: owner });
  }

  select(owner: string | undefined): void {
    this.state.patch({ selected: owner, list: undefined });
  }

  pick(owner: string | undefined): void {
    this.state.patch({ picked: owner, list: undefined });
  }

  toggleList(list: OpenList): void {
    this.state.patch({ list: this.state.get().list?.id === list.id ? undefined : list });
  }

  press(line: ChartLine, y: number): void {
    this.state.patch({ drag: { id: line.id, price: line.price, pressY: y, moved: false } });
  }

  /** The pointer stands at `y`, where the price is `price`. */
  pull(line: ChartLine, y: number, price: number): void {
    const drag = this.dragOf(line);
    if (drag?.pressY === undefined || (!drag.moved && Math.abs(y - drag.pressY) <= DRAG_SLACK_PX)) return;
    if (!drag.moved || price !== drag.price) this.state.patch({ drag: { ...drag, price, moved: true } });
  }

  nudge(line: ChartLine, points: number, digits: number): void {
    const drag = this.dragOf(line);
    const price = roundTo((drag ?? line).price + points * 10 ** -digits, digits);
    this.state.patch({ drag: { ...drag, id: line.id, price, moved: true } });
  }

  /** Ends the line's drag, and answers its new price if it has one. */
  drop(line: ChartLine): number | undefined {
    const drag = this.dragOf(line);
    if (drag) this.cancel();
    return drag?.moved && drag.price !== line.price ? drag.price : undefined;
  }

  cancel(): void {
    this.state.patch({ drag: undefined });
  }

  dragOf(line: ChartLine): LineDrag | undefined {
    const { drag } = this.state.get();
    return drag?.id === line.id ? drag : undefined;
  }
}
