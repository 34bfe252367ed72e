import { groupBy } from "../../analysis/group-by.ts";
import { orderSide } from "../../analysis/positions.ts";
import { orNaN } from "../../analysis/round.ts";
import { sum } from "../../analysis/sum.ts";
import type { PendingOrder, Position, Side } from "../../bridge/records.ts";
import { isoFromUnix } from "../../broker/server-time.ts";
import { fixed } from "../volume.ts";
import { gridIdAt, gridIdOf } from "./grid-legs.ts";

/** The broker's clock: epoch seconds in the core, ISO text in the window. Both sort as they are. */
type Clock = number | string;

type Entry = Pick<Position, "ticket" | "symbol" | "volume" | "price_open" | "sl" | "tp" | "comment" | "own" | "magic">;

interface GridMember<Time> extends Omit<Entry, "symbol" | "comment" | "own" | "magic"> {
  /** Opened, or placed. */
  time: Time;
}

/** What is left of one grid on the account. */
export interface GridGroup<Time = number> {
  grid_id: number;
  symbol: string;
  side: Side;
  /** `profit` includes swap. */
  positions: (GridMember<Time> & { kind: "position"; type: Side; profit: number })[];
  orders: (GridMember<Time> & { kind: "order"; type: PendingOrder["type"] })[];
  filled: number;
  waiting: number;
  /** So many more of its orders are still being sent. */
  coming?: number;
  volume_filled: number;
  average_open: number | null;
  floating: number;
  /** Only the expert knows it. */
  basket_profit: number | null;
  /** The same profit while the expert lacks it for all of the grid, or for a part: the program asks for it again. */
  target_not_set_yet?: number;
  /** What has come to the grid without the expert's knowing: it stays open when the others close at the target. */
  not_watched?: number[];
  /** Stays the same while its orders fill and close. */
  started: Time;
}

/** An id that was taken goes to the next second that is free. */
const ID_AHEAD_S = 60;

/**
 * When a grid was made, to the second: an order that fills becomes a position with a time of its own. The id lacks the month,
 * which the earliest member tells.
 */
function madeAt<Time extends Clock>(id: number, earliest: Time): Time {
  const by = typeof earliest === "number" ? earliest : Date.parse(earliest) / 1000;
  const month = new Date(by * 1000);
  const part = (unit: number) => Math.floor(id / unit) % 100;
  // The month before may lack the day.
  for (const ago of [0, 1, 2]) {
    const day = [month.getUTCFullYear(), month.getUTCMonth() - ago, part(1_000_000)] as const;
    const at = Date.UTC(...day, part(10_000), part(100), part(1)) / 1000;
    if (gridIdAt(at) === id && at <= by + ID_AHEAD_S)
      return (typeof earliest === "number" ? at : isoFromUnix(at)) as Time;
  }
  return earliest;
}

const member = ({ ticket, volume, price_open, sl, tp }: Entry) => ({ ticket, volume, price_open, sl, tp });
const earlierFirst = (a: Clock, b: Clock) => (a < b ? -1 : a > b ? 1 : 0);

/**
 * Finds the grids by their orders' comments; the latest first. Copiers copy comments, too: an entry of others is in none.
 * One with the program's `magic` may be its own, forgotten by the expert, but not where the expert knows others of its grid.
 */
export function groupGrids<Time extends Clock>(
  positions: readonly (Entry & Pick<Position, "type" | "profit" | "swap"> & { time: Time })[],
  orders: readonly (Entry & Pick<PendingOrder, "type"> & { time_setup: Time })[],
  magic: number | undefined,
): GridGroup<Time>[] {
  const known = new Set([...positions, ...orders].filter(({ own }) => own).map(({ comment }) => gridIdOf(comment)));
  const idOf = (entry: Entry) => {
    const id = gridIdOf(entry.comment);
    return entry.own === false && (entry.magic !== magic || known.has(id)) ? undefined : id;
  };
  const [positionsOf, ordersOf] = [groupBy(positions, idOf), groupBy(orders, idOf)];
  return [...new Set([...positionsOf.keys(), ...ordersOf.keys()])]
    .filter((id) => id !== undefined)
    .map((grid_id): GridGroup<Time> => {
      const [open, waiting] = [positionsOf.get(grid_id) ?? [], ordersOf.get(grid_id) ?? []];
      const [{ symbol, type }] = [...open, ...waiting];
      const filled = open.map((position) => ({
        ...member(position),
        time: position.time,
        kind: "position" as const,
        type: position.type,
        profit: fixed(orNaN(position.profit) + orNaN(position.swap), 2),
      }));
      const volume = sum(open, (position) => position.volume);
      const floating = sum(filled, (position) => position.profit);
      const times = [...open.map(({ time }) => time), ...waiting.map(({ time_setup }) => time_setup)];
      return {
        grid_id,
        symbol,
        side: orderSide(type),
        positions: filled,
        orders: waiting.map((order) => ({ ...member(order), time: order.time_setup, kind: "order", type: order.type })),
        filled: open.length,
        waiting: waiting.length,
        volume_filled: fixed(volume, 2),
        average_open: volume > 0 ? fixed(sum(open, (one) => one.price_open * one.volume) / volume, 8) : null,
        floating: fixed(floating, 2),
        basket_profit: null,
        // A member without a time is not the earliest.
        started: madeAt(grid_id, times.filter(Boolean).sort(earlierFirst)[0] ?? times[0]),
      };
    })
    .sort((a, b) => earlierFirst(b.started, a.started));
}
