import { type Armed, mayOpenText } from "../account/armed.ts";
import { alertsForTeam } from "../alerts/store.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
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

/** Whoever cancels all pending orders is told of what can open positions all the same. */
export function SlipStillWaiting({ preview, cancels = [], account }: SlipStillWaitingProps) {
  const isOfAll = preview.bulk_action === "cancel_pending" && !preview.scope?.order_types;
  const pending = useTool("get_pending_orders", { account }, 2000, isOfAll).data;
  const automations = useTool("list_automations", { account, kind: "task" }, 2000, isOfAll).data;
  if (!isOfAll) return null;
  const armed = automations?.armed.find((one) => one.account === account);
  const text = leftWaitingText(cancels, pending?.orders ?? [], armed, account ? alertsForTeam(account) : 0);
  return (
    text && (
      <p className="slip-caution" role="status">
        {text}
      </p>
    )
  );
}
