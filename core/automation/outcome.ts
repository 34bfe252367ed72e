import { errorText } from "../../shared/error-text.ts";
import { toAi, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { OrderFate } from "../../shared/result.ts";
import type { Runtime } from "../runtime.ts";
import { ct, figure } from "../text/ct.ts";
import type { AutomationOf } from "./records.ts";

export type ConditionalRow = AutomationOf<"conditional">;

const MAX_BODY = 400;

export function noteSent(rt: Runtime, row: ConditionalRow, executed: boolean, seen = ""): void {
  const { type, level } = row.data.condition;
  const outcome = executed ? ct("Terkirim.") : ct("DRY_RUN: tidak dikirim.");
  showNote(
    rt,
    ct("Order bersyarat #{id}", { id: row.id }),
    `${orderText(row)}: ${type} ${figure(level)}${seen}. ${outcome}`,
  );
}

/** Ends an order that was refused, or of which nobody knows whether it was sent: that one's title must not say "failed". */
export function endUnsent(
  rt: Runtime,
  row: ConditionalRow,
  fate: Exclude<OrderFate, "sent">,
  why: readonly Reason[],
): void {
  const { id, data } = row;
  const error = why.map(toAi).join("; ");
  rt.automations.patch(id, { status: "failed", data: { ...data, error, why, fate } });
  const title = fate === "unknown" ? ct("Order bersyarat #{id}", { id }) : ct("Order bersyarat #{id} gagal", { id });
  showNote(rt, title, `${orderText(row)}: ${why.map(toUser).join(" ")}`);
}

const orderText = ({ data: { order, symbol } }: ConditionalRow) => `${order.side} ${figure(order.volume)} ${symbol}`;

/** Quiet: the program's own notes don't use up those that AI callers may send in an hour. */
export function showNote(rt: Runtime, title: string, body: string): void {
  rt.hooks
    .app?.({ op: "notify", title, body: body.slice(0, MAX_BODY), by: "app", quiet: true })
    .catch((error) => rt.log("could not show a note:", errorText(error)));
}
