import { useMemo, useState } from "react";
import { useHeldRows } from "../../closing/moved-rows.ts";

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

/**
 * While the pointer is among the rows they keep their order: one that the price moves up must not come under a click that
 * was meant to close another.
 */
export function useSteadyOrder<Row extends Listed>(rows: readonly Row[]) {
  const [places, setPlaces] = useState<Places>();
  const steady = useMemo(() => inPlaces(rows, places), [rows, places]);
  useHeldRows(steady, places !== undefined);
  return {
    steady,
    hold: { onPointerEnter: () => setPlaces(placesOf(rows)), onPointerLeave: () => setPlaces(undefined) },
  };
}
