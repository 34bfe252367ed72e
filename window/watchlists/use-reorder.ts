/*
 * Turns a drag or a key press on a row into a new order of symbols and hands it to `onOrder`. The
 * row that is dragged and the place it hovers over are held in one state, which the row props read
 * for their marks. Both ways end in `move`, which applies the order and then restores the focus.
 */
import { type DragEvent, type KeyboardEvent, useState } from "react";
import { flushSync } from "react-dom";
import { canMoveTo, dropped, swapped, type WatchRow } from "./order.ts";

interface Drag {
  row: WatchRow;
  over?: string;
  after?: boolean;
}

const ARROW_STEPS: Record<string, number | undefined> = { ArrowUp: -1, ArrowDown: 1 };
export const arrowStep = ({ key }: KeyboardEvent): number | undefined => ARROW_STEPS[key];

/**
 * With a top of 200 and a height of 30 the middle is 215: 216 is in the lower half, 215 is not.
 */
const inLowerHalf = ({ clientY, currentTarget }: DragEvent): boolean => {
  const { top, height } = currentTarget.getBoundingClientRect();
  return clientY > top + height / 2;
};

/** Rows put in order by dragging them, or by Alt and an arrow on their grip. `rows` are `symbols` as they are shown. */
export function useReorder(symbols: readonly string[], rows: readonly WatchRow[], onOrder: (order: string[]) => void) {
  const [drag, setDrag] = useState<Drag>();

  function move(order: string[] | undefined, row: WatchRow, within: Element): void {
    if (!order) return;
    // Looked up before the update, while `within` is sure to be in place.
    const body = within.closest("tbody");
    // A row that is moved in the page loses the focus.
    flushSync(() => onOrder(order));
    body?.querySelector<HTMLElement>(`[data-symbol="${CSS.escape(row.symbol)}"] .watchlist-grip`)?.focus();
  }

  const rowProps = (row: WatchRow) => ({
    draggable: true,
    "data-dragged": drag?.row.symbol === row.symbol || undefined,
    "data-drop": drag?.over === row.symbol ? (drag.after ? "after" : "before") : undefined,
    onDragStart(event: DragEvent) {
      event.dataTransfer.effectAllowed = "move";
      setDrag({ row });
    },
    onDragOver(event: DragEvent) {
      if (!drag) return;
      const over = canMoveTo(drag.row, row) ? row.symbol : undefined;
      const after = inLowerHalf(event);
      // The browser allows a drop only where dragover is cancelled.
      if (over) event.preventDefault();
      // Dragover keeps firing while the pointer rests, so state is set only on a change.
      if (over !== drag.over || after !== drag.after) setDrag({ row: drag.row, over, after });
    },
    onDrop(event: DragEvent) {
      if (!drag) return;
      event.preventDefault();
      setDrag(undefined);
      move(dropped(symbols, drag.row, row, inLowerHalf(event)), drag.row, event.currentTarget);
    },
    // Also ends a drag that was let go outside the rows or cancelled.
    onDragEnd: () => setDrag(undefined),
  });

  function onGripKey(event: KeyboardEvent, row: WatchRow): void {
    const step = arrowStep(event);
    if (!step || !event.altKey) return;
    event.preventDefault();
    event.stopPropagation();
    // At an end there is no neighbour: ArrowUp on the first row reads `rows[-1]`, which is
    // undefined.
    move(swapped(symbols, row, rows[rows.indexOf(row) + step]), row, event.currentTarget);
  }

  return { rowProps, onGripKey };
}

export type Reorder = ReturnType<typeof useReorder>;
