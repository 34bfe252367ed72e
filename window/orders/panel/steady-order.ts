import { type PointerEvent, useMemo, useState } from "react";
import { type MovedRows, useHeldRows } from "../../closing/moved-rows.ts";

interface Listed {
  ticket: number;
}

type Places = ReadonlyMap<number, number>;

export const placesOf = (rows: readonly Listed[]): Places => new Map(rows.map(({ ticket }, place) => [ticket, place]));

/** Every row at its place; those that came since follow. */
export function inPlaces<Row extends Listed>(rows: readonly Row[], places: Places | undefined): readonly Row[] {
  if (!places) return rows;
  const placeOf = ({ ticket }: Row) => places.get(ticket) ?? places.size;
  return rows.toSorted((a, b) => placeOf(a) - placeOf(b));
}

interface Spot {
  clientX: number;
  clientY: number;
}

/** A closed row is inert until it goes: the pointer on it counts as being on what is around the rows. */
function isOnClosedRow(list: Element, under: EventTarget | null, { clientX: x, clientY: y }: Spot): boolean {
  const { left, right, top, bottom } = list.getBoundingClientRect();
  return under instanceof Element && under.contains(list) && x >= left && x < right && y >= top && y < bottom;
}

/**
 * While the pointer is among the rows they keep their order: one that the price moves up must not come under a click that
 * was meant to close another. `moved` learns of those that move all the same.
 */
export function useSteadyOrder<Row extends Listed>(rows: readonly Row[], moved: MovedRows) {
  const [places, setPlaces] = useState<Places>();
  const steady = useMemo(() => inPlaces(rows, places), [rows, places]);
  useHeldRows(steady, moved, !places);
  const leave = (list: Element, under: EventTarget | null, spot: Spot) => {
    if (!isOnClosedRow(list, under, spot)) return setPlaces(undefined);
    const look = (next: globalThis.PointerEvent) => list.matches(":hover") || leave(list, next.target, next);
    document.addEventListener("pointermove", look, { once: true });
  };
  return {
    steady,
    hold: {
      onPointerEnter: () => setPlaces((held) => held ?? placesOf(rows)),
      onPointerLeave: (event: PointerEvent) => leave(event.currentTarget, event.relatedTarget, event),
    },
  };
}
