import type { EaBasket, PendingOrder, Position, Side } from "../../bridge/records.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { mayManage } from "../ownership.ts";
import { orderSide } from "../previews/pending-order.ts";
import { type Levels, NO_LEVELS } from "../previews/prepared.ts";
import { fixed } from "../volume.ts";
import { type PlannedStep, previewWhole } from "./bundle.ts";
import { gridIdOf } from "./grid-legs.ts";

interface GridMember {
  ticket: number;
  volume: number;
  price_open: number;
  sl: number;
  tp: number;
  /** Epoch seconds of the broker's clock: opened, or placed. */
  time: number;
}

interface GridPosition extends GridMember {
  kind: "position";
  type: Side;
  /** With swap. */
  profit: number;
}

interface GridOrder extends GridMember {
  kind: "order";
  type: PendingOrder["type"];
}

/** What is left of one grid on the account. */
export interface GridGroup {
  grid_id: number;
  symbol: string;
  side: Side;
  positions: GridPosition[];
  orders: GridOrder[];
  filled: number;
  waiting: number;
  volume_filled: number;
  average_open: number | null;
  floating: number;
  basket_profit: number | null;
  started: number;
}

/** The latest first. */
export async function listGrids(guard: TradeGuard): Promise<GridGroup[]> {
  const { broker } = guard;
  await guard.broker.prime({});
  const [positions, orders, baskets] = await Promise.all([
    broker.getPositions(),
    broker.getPendingOrders(),
    broker.basketSupported() ? broker.listBaskets().catch(() => []) : [],
  ]);

  const grids = new Map<number, { symbol: string; side: Side; positions: GridPosition[]; orders: GridOrder[] }>();
  const gridOf = (entry: Position | PendingOrder, side: Side) => {
    const id = mayManage(guard, entry) ? gridIdOf(entry.comment) : undefined;
    if (id === undefined) return undefined;
    const grid = grids.get(id) ?? { symbol: entry.symbol, side, positions: [], orders: [] };
    grids.set(id, grid);
    return grid;
  };
  for (const position of positions) {
    gridOf(position, position.type)?.positions.push({
      ...member(position, position.time),
      kind: "position",
      type: position.type,
      profit: fixed(position.profit + position.swap, 2),
    });
  }
  for (const order of orders) {
    gridOf(order, orderSide(order.type))?.orders.push({
      ...member(order, order.time_setup),
      kind: "order",
      type: order.type,
    });
  }
  return [...grids]
    .map(([grid_id, grid]) => ({ grid_id, ...grid, ...groupTotals(grid_id, grid, baskets) }))
    .sort((a, b) => b.started - a.started);
}

function member({ ticket, volume, price_open, sl, tp }: Position | PendingOrder, time: number): GridMember {
  return { ticket, volume, price_open, sl, tp, time };
}

function groupTotals(
  id: number,
  { positions, orders }: { positions: readonly GridPosition[]; orders: readonly GridOrder[] },
  baskets: readonly EaBasket[],
) {
  const sum = (value: (position: GridPosition) => number) =>
    positions.reduce((total, position) => total + value(position), 0);
  const volume = sum((position) => position.volume);
  return {
    filled: positions.length,
    waiting: orders.length,
    volume_filled: fixed(volume, 2),
    average_open: volume > 0 ? fixed(sum((position) => position.price_open * position.volume) / volume, 8) : null,
    floating: fixed(
      sum((position) => position.profit),
      2,
    ),
    basket_profit: baskets.find((basket) => basket.id === id)?.target ?? null,
    started: Math.min(...[...positions, ...orders].map((each) => each.time)),
  };
}

export type GridAction = "modify" | "cancel" | "close" | "close_all";

const ACTION_WORDS: Record<GridAction, string> = {
  modify: "CHANGE SL/TP of",
  cancel: "CANCEL the waiting orders of",
  close: "CLOSE the positions of",
  close_all: "CLOSE",
};

export async function previewGridAction(guard: TradeGuard, grid_id: number, action: GridAction, levels: Levels) {
  const { sl, tp } = levels;
  const asked: Asked = { action: `grid_${action}`, grid_id, sl, tp };
  const grid = (await listGrids(guard)).find((each) => each.grid_id === grid_id);
  if (!grid) throw guard.refusal(asked, undefined, [`grid ${grid_id} has no open position or waiting order`]);
  const { symbol } = grid;
  if (action === "modify" && sl === undefined && tp === undefined) throw guard.refusal(asked, symbol, [NO_LEVELS]);

  const steps = action === "modify" ? modifySteps(guard, grid, levels) : closeSteps(guard, grid, action);
  if (steps.length === 0) {
    const missing = action === "cancel" ? "waiting order" : "open position";
    throw guard.refusal(asked, symbol, [`grid ${grid_id} has no ${missing}`]);
  }
  const { legs } = await previewWhole(guard, asked, symbol, steps);
  const figures = {
    order: `${ACTION_WORDS[action]} grid ${grid_id} ${symbol}`,
    grid_id,
    grid_action: action,
    positions: action === "cancel" ? 0 : grid.filled,
    orders: action === "close" ? 0 : grid.waiting,
    ...(action === "modify" && { new_sl: sl ?? null, new_tp: tp ?? null }),
    ...((action === "close" || action === "close_all") && { estimated_result: grid.floating }),
    steps: legs.map((leg) => leg.label),
  };
  return guard.storeBundle({ kind: "grid_action", legs, symbol, grid_id }, asked, figures);
}

function modifySteps(guard: TradeGuard, { positions, orders }: GridGroup, { sl, tp }: Levels): PlannedStep[] {
  return [
    ...positions.map(({ ticket }) => ({
      label: `position ${ticket}`,
      preview: () => guard.previewModify(ticket, sl, tp),
    })),
    ...orders.map(({ ticket }) => ({
      label: `order ${ticket}`,
      preview: () => guard.previewModifyOrder(ticket, { sl, tp }),
    })),
  ];
}

/** Cancels come first, so that nothing new fills while the positions close. */
function closeSteps(
  guard: TradeGuard,
  { positions, orders }: GridGroup,
  action: Exclude<GridAction, "modify">,
): PlannedStep[] {
  const steps: PlannedStep[] = [];
  if (action !== "close") {
    for (const { ticket } of orders) {
      steps.push({ label: `order ${ticket}`, preview: () => guard.previewCancel(ticket) });
    }
  }
  const tickets = positions.map((position) => position.ticket);
  if (action !== "cancel" && tickets.length > 0) {
    steps.push({
      label: `positions ${tickets.join(", ")}`,
      preview: () => (tickets.length === 1 ? guard.previewClose(tickets[0]) : guard.previewCloseMany(tickets)),
    });
  }
  return steps;
}
