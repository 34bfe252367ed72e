import { gridIdOf } from "../../core/risk/bundles/grid-legs.ts";
import { t } from "../../shared/i18n/t.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
import { type Armed, mayOpenText, waitingAfter } from "../account/armed.ts";
import { alertsForTeam } from "../alerts/store.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { joined } from "../base/joined.ts";
import { closedWhole, type SlipPreview, stepTickets } from "./preview.ts";

/** Of the orders, those that no step cancels: locked ones, and those that came since. No broker knows what else waits. */
export function leftWaitingText(
  cancels: string[],
  orders: readonly Pick<ToolAnswer<"get_pending_orders">["orders"][number], "ticket">[],
  armed: Partial<Armed> | undefined,
  alerts = 0,
  symbol?: string,
): string {
  // A position has the number of the order that it came of, whose rest may wait on.
  const cancelled = stepTickets(cancels.filter((step) => step.startsWith("order ")));
  return mayOpenText(orders.filter(({ ticket }) => !cancelled.includes(ticket)).length, armed, alerts, symbol);
}

/** Where it ends what is still being sent: without those that have come of the same grids since the preview. */
export function withoutEnded<Order extends { ticket: number; comment: string }>(
  { steps = [], why }: Pick<SlipPreview, "steps" | "why">,
  orders: readonly Order[],
): readonly Order[] {
  if (!isFor(why, "coming_cancelled")) return orders;
  const cancelled = stepTickets(steps);
  const ended = orders.filter(({ ticket }) => cancelled.includes(ticket)).map(({ comment }) => gridIdOf(comment));
  return orders.filter(({ comment }) => !gridIdOf(comment) || !ended.includes(gridIdOf(comment)));
}

/** Where only a grid's positions close, `SlipGridRest` tells of its own orders. */
const isToldOfGrid = ({ grid_action, grid_id }: SlipPreview, { comment }: { comment: string }) =>
  grid_action === "close" && grid_id !== undefined && gridIdOf(comment) === grid_id;

interface SlipStillWaitingProps {
  preview: SlipPreview;
  /** The steps that cancel an order, or have done so. */
  cancels: string[] | undefined;
  account: string | undefined;
  /** It was sent. */
  isOver?: boolean;
}

/** How many positions have opened since a preview that was to close all of them. */
export function openedBeside(
  { tickets = [], left_out_tickets = [] }: Pick<SlipPreview, "tickets" | "left_out_tickets">,
  positions: readonly { ticket: number }[],
): number {
  const known = [...tickets, ...left_out_tickets];
  return positions.filter(({ ticket }) => !known.includes(ticket)).length;
}

/**
 * Whoever cancels all pending orders, or closes all positions, is told of what can open positions all the same. So is who ends
 * a grid, or closes the last position of a symbol, of what waits there.
 */
export function SlipStillWaiting({ preview, cancels = [], account, isOver }: SlipStillWaitingProps) {
  const { about, bulk_action, grid_action, scope, of_all = false } = preview;
  const closed = closedWhole(preview);
  const closes = of_all || closed.tickets.length > 0;
  const positions = useTool("get_positions", { account }, 2000, closes).data?.positions;
  const opened = of_all && positions ? openedBeside(preview, positions) : 0;
  const endsGrid = grid_action !== undefined && grid_action !== "modify";
  const stay = positions?.filter(({ ticket }) => !closed.tickets.includes(ticket));
  const flat = closed.symbols.filter((symbol) => stay?.every((other) => other.symbol !== symbol));
  const isAll = (bulk_action === "cancel_pending" && !scope?.order_types) || of_all || (closes && stay?.length === 0);
  const isAsked = isAll || endsGrid || flat.length > 0;
  const pending = useTool("get_pending_orders", { account }, 2000, isAsked).data;
  const kind = isAll ? "task" : "conditional";
  const automations = useTool("list_automations", { account, kind }, 2000, isAsked).data;
  if (!isAsked) return null;
  const only = isAll ? [] : endsGrid ? [about.symbol] : flat;
  const isMeant = ({ symbol }: { symbol: string }) => isAll || only.includes(symbol);
  const armed = isAll
    ? automations?.armed.find((one) => one.account === account)
    : { conditional_orders: automations?.conditional_orders.filter(isMeant).length };
  // Its preview has told of those that the team cancels.
  const { waiting } = waitingAfter(pending?.orders ?? [], positions ? closed.tickets : [], positions ?? []);
  const orders = waiting.filter((order) => isMeant(order) && !isToldOfGrid(preview, order));
  const left = isOver ? orders : withoutEnded(preview, orders);
  const alerts = account && isAll ? alertsForTeam(account) : 0;
  const text = joined(
    " ",
    opened > 0 && t("{n} posisi terbuka sementara itu.", { n: opened }),
    leftWaitingText(cancels, left, armed, alerts, only.join(", ")),
  );
  return (
    text && (
      <p className="slip-caution" role="status">
        {text}
      </p>
    )
  );
}
