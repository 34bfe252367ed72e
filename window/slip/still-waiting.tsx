import { t } from "../../shared/i18n/t.ts";
import { type Armed, mayOpenText } from "../account/armed.ts";
import { alertsForTeam } from "../alerts/store.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { joined } from "../base/joined.ts";
import { type SlipPreview, stepTickets } from "./preview.ts";

/** Of the orders, those that no step cancels: locked ones, and those that came since. No broker knows what else waits. */
export function leftWaitingText(
  cancels: string[],
  orders: readonly Pick<ToolAnswer<"get_pending_orders">["orders"][number], "ticket">[],
  armed: Partial<Armed> | undefined,
  alerts = 0,
): string {
  const cancelled = stepTickets(cancels);
  return mayOpenText(orders.filter(({ ticket }) => !cancelled.includes(ticket)).length, armed, alerts);
}

interface SlipStillWaitingProps {
  preview: SlipPreview;
  /** The steps that cancel an order, or have done so. */
  cancels: string[] | undefined;
  account: string | undefined;
}

/**
 * How many positions have opened since, where the slip closes all that were open; nothing where it leaves others. Tickets only
 * ever grow.
 */
export function openedBeside(closed: readonly number[], positions: readonly { ticket: number }[]): number | undefined {
  const newest = Math.max(...closed);
  const others = positions.filter(({ ticket }) => !closed.includes(ticket));
  return others.every(({ ticket }) => ticket > newest) ? others.length : undefined;
}

/** Whoever cancels all pending orders, or closes all positions, is told of what can open positions all the same. */
export function SlipStillWaiting({ preview, cancels = [], account }: SlipStillWaitingProps) {
  const { bulk_action, scope, tickets = [], only_profit } = preview;
  const closesMany = tickets.length > 0 && !only_profit;
  const positions = useTool("get_positions", { account }, 2000, closesMany).data?.positions;
  const opened = closesMany && positions ? openedBeside(tickets, positions) : undefined;
  const isOfAll = (bulk_action === "cancel_pending" && !scope?.order_types) || opened !== undefined;
  const pending = useTool("get_pending_orders", { account }, 2000, isOfAll).data;
  const automations = useTool("list_automations", { account, kind: "task" }, 2000, isOfAll).data;
  if (!isOfAll) return null;
  const armed = automations?.armed.find((one) => one.account === account);
  const waiting = leftWaitingText(cancels, pending?.orders ?? [], armed, account ? alertsForTeam(account) : 0);
  const text = joined(" ", opened && t("{n} posisi terbuka sementara itu.", { n: opened }), waiting);
  return (
    text && (
      <p className="slip-caution" role="status">
        {text}
      </p>
    )
  );
}
