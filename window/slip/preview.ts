import type { TradePreview } from "../../shared/orders.ts";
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
  /** Of the close of one position, the lots that it held then and holds now, if others have changed that. */
  resized?: { from: number; to: number };
};

/** The position that a yes closes, in whole or in part, as this preview tells of it. */
export function closedPosition({ order = "" }: Pick<SlipPreview, "order">) {
  const [, side, volume] = /^CLOSE \S+ of (BUY|SELL) (\S+) /.exec(order) ?? [];
  return side ? { side, volume: Number(volume) } : undefined;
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
