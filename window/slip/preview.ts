import type { TradePreview } from "../../shared/orders.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { ToolAnswer, ToolThat } from "../base/data/tools.ts";

type FieldOf<Kinds> = Kinds extends unknown ? keyof Kinds : never;
type ValueOf<Kinds, Field> = Kinds extends unknown ? Kinds[Field & keyof Kinds] : never;
type Previews = ToolAnswer<ToolThat<{ does: "previews" }>>;

/** A preview of any kind, with the figures of all kinds. Money is in the account's currency. */
export type SlipPreview = TradePreview<{ [Field in FieldOf<Previews>]?: ValueOf<Previews, Field> }> & {
  /** Those of several that a yes closes, as they are by now. */
  open?: readonly SlipPosition[];
  /** Of one action on many, the positions and orders that it is about, as they are by now. */
  entries?: readonly (SlipPosition | SlipPendingOrder)[];
  /** Of a change, the levels that others have changed since: it isn't sent over those. */
  overtaken?: readonly { name: "price" | "sl" | "tp"; from: number; to: number }[];
  /** Of a change, the new price or level that the market has passed since: the broker refuses it. */
  passed?: number;
  /** Of what a yes closes, the lots that a position held then and holds now, if others have changed that. */
  resized?: readonly { ticket: number; from: number; to: number }[];
};

type Held = Omit<NonNullable<SlipPreview["held"]>[number], "ticket">;

/** On a netting account others may turn a position round, and that isn't what was to be closed. */
export const turnedRound = (ticket: number, before: Held["side"], now: Held["side"]): Reason | undefined =>
  before === now ? undefined : because("position_turned", { ticket, before, now });

/** The position that a yes closes, in whole or in part, as this preview tells of it. */
export function closedPosition({ order = "" }: Pick<SlipPreview, "order">): Held | undefined {
  const [, side, volume] = /^CLOSE \S+ of (BUY|SELL) (\S+) /.exec(order) ?? [];
  return side ? { side: side as Held["side"], volume: Number(volume) } : undefined;
}

/** The positions of which a yes leaves nothing open, and their symbols. Of those in profit nobody knows which these are. */
export function closedWhole(preview: SlipPreview): { tickets: readonly number[]; symbols: readonly string[] } {
  const { about, order = "", tickets = [], only_profit, stays_open } = preview;
  if (about.action === "close" && about.ticket && !stays_open) {
    return { tickets: [about.ticket], symbols: [about.symbol] };
  }
  if (about.action !== "close_many" || only_profit) return { tickets: [], symbols: [] };
  return { tickets, symbols: about.symbol === "*" ? order.replace(/^.*: /, "").split(", ") : [about.symbol] };
}

/** What each of the positions that a yes closes holds, as the slip tells its user; by ticket. */
export function shownLots(preview: SlipPreview): Record<number, number> | undefined {
  const { about, held, open = [] } = preview;
  const one = closedPosition(preview);
  if (one && about.ticket) return { [about.ticket]: one.volume };
  return held && Object.fromEntries([...held, ...open].map(({ ticket, volume }) => [ticket, volume]));
}

export type SlipPosition = ToolAnswer<"get_positions">["positions"][number];
export type SlipPendingOrder = ToolAnswer<"get_pending_orders">["orders"][number];

/** A price, or a level before and after (0 where none is set). */
export type Level = SlipPreview["sl"];
export const isChange = (level: unknown): level is { from: number; to: number; stays?: true } =>
  typeof level === "object" && level !== null && "from" in level;

/** The levels that a change sets; the others stay as they are. */
export function levelsSet(preview: SlipPreview): readonly string[] {
  const { price, sl, tp, new_sl, new_tp } = preview;
  const ofOne = Object.entries({ price, sl, tp }).filter(([, level]) => isChange(level) && !level.stays);
  const ofGrid = Object.entries({ sl: new_sl, tp: new_tp }).filter(([, level]) => typeof level === "number");
  return [...ofOne, ...ofGrid].map(([name]) => name);
}

export type SlipLeg = NonNullable<SlipPreview["legs"]>[number];

/** Of an order at the market, or a grid whose first order is one: what else is on the slip stands at prices of its own. */
export const marketEntry = ({ about, entry_price, legs }: SlipPreview): number | null | undefined =>
  about.action === "open" && about.type === "market" ? entry_price : legs?.find(({ type }) => type === "market")?.price;

/** How many requests one confirmation sends; 0 for a single order. */
export function bundleStepCount({ legs, grid_action, bulk_action, steps }: SlipPreview): number {
  if (legs) return legs.length;
  return grid_action || bulk_action ? (steps?.length ?? 0) : 0;
}

/** The tickets of what a bundle changes: each step's label names its own. */
export const stepTickets = (steps: SlipPreview["steps"] = []): readonly number[] =>
  steps.flatMap((step) => (step.match(/\d+/g) ?? []).map(Number));

/** The symbol of a new order or grid; its news matters. */
export const newOrderSymbol = ({ about: { action, symbol } }: SlipPreview): string | undefined =>
  action === "open" || action === "grid" ? symbol : undefined;
