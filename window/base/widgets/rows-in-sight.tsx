import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react";

/** A list of up to so many rows is drawn whole. */
const FEW = 40;
/** Drawn beyond each edge: Tab finds a next row there, and a turn of the wheel shows no gap. */
const BEYOND = 6;

interface RowsInSightProps<Item> {
  items: readonly Item[];
  /** The element of a row. */
  as: "li" | "tr";
  /** Selects the box around them that scrolls. */
  within: string;
  children(item: Item): ReactNode;
}

/** Of a long list of like rows only those in sight. Two empty rows take the room of the others. */
export function RowsInSight<Item>({ items, as: Gap, within, children: row }: RowsInSightProps<Item>) {
  const above = useRef<HTMLLIElement & HTMLTableRowElement>(null);
  const below = useRef<HTMLLIElement & HTMLTableRowElement>(null);
  const [sight, setSight] = useState({ first: 0, count: FEW, rowHeight: 0, width: 0 });
  const long = items.length > FEW;
  const count = long ? Math.min(sight.count, items.length) : items.length;
  const first = Math.min(sight.first, items.length - count);

  const look = useEffectEvent(() => {
    const box = above.current?.closest(within)?.getBoundingClientRect();
    if (!box?.height || !above.current || !below.current) return;
    const { top, bottom } = above.current.getBoundingClientRect();
    // Measured once for a width: a mean that changed with the rows in sight would move them under the hand.
    const rowHeight =
      box.width === sight.width ? sight.rowHeight : (below.current.getBoundingClientRect().top - bottom) / count;
    // One of several lists in a box may be out of sight altogether: a row is left for Tab to enter it by.
    const margin = BEYOND * rowHeight;
    const away = top > box.bottom + margin || top + items.length * rowHeight < box.top - margin;
    const now = {
      first: Math.max(0, Math.floor((box.top - top) / rowHeight) - BEYOND),
      count: away ? 1 : Math.ceil(box.height / rowHeight) + 2 * BEYOND,
    };
    if (now.first !== sight.first || now.count !== sight.count || box.width !== sight.width) {
      setSight({ ...now, rowHeight, width: box.width });
    }
  });
  // After every render, for what stands above the rows may have grown.
  useEffect(() => look());
  useEffect(() => {
    const box = long ? above.current?.closest(within) : undefined;
    if (!box) return;
    const onChange = () => look();
    const watcher = new ResizeObserver(onChange);
    watcher.observe(box);
    box.addEventListener("scroll", onChange);
    return () => {
      watcher.disconnect();
      box.removeEventListener("scroll", onChange);
    };
  }, [long, within]);

  const room = (rows: number) => ({ height: rows * sight.rowHeight, overflowAnchor: "none" }) as const;
  return (
    <>
      {long && <Gap ref={above} aria-hidden style={room(first)} />}
      {items.slice(first, first + count).map((item) => row(item))}
      {long && <Gap ref={below} aria-hidden style={room(items.length - first - count)} />}
    </>
  );
}
