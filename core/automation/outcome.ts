import { errorText } from "../../shared/error-text.ts";
import type { Runtime } from "../runtime.ts";
import { ct } from "../text/ct.ts";
import type { AutomationOf } from "./records.ts";

export type ConditionalRow = AutomationOf<"conditional">;

const MAX_BODY = 400;

/** Under whose name the order is sent and audited. Nobody is there to see it go, so the user's own count as an AI's. */
export function senderOf({ created_by }: ConditionalRow): string {
  return created_by === "user" ? "mcp" : created_by;
}

export function noteSent(rt: Runtime, row: ConditionalRow, executed: boolean, seen = ""): void {
  const { type, level } = row.data.condition;
  const outcome = executed ? ct("Terkirim.") : ct("DRY_RUN: tidak dikirim.");
  note(rt, ct("Order bersyarat #{id}", { id: row.id }), `${orderText(row)}: ${type} ${level}${seen}. ${outcome}`);
}

export function noteFailed(rt: Runtime, row: ConditionalRow, error: string): void {
  note(rt, ct("Order bersyarat #{id} gagal", { id: row.id }), `${orderText(row)}: ${error}`);
}

/** Nobody knows whether it was sent: the title must not say that it failed. */
export function noteUnknown(rt: Runtime, row: ConditionalRow, error: string): void {
  note(rt, ct("Order bersyarat #{id}", { id: row.id }), `${orderText(row)}: ${error}`);
}

const orderText = ({ data: { order, symbol } }: ConditionalRow) => `${order.side} ${order.volume} ${symbol}`;

/** Quiet: the program's own notes don't use up those that AI callers may send in an hour. */
function note(rt: Runtime, title: string, body: string): void {
  rt.hooks
    .app?.({ op: "notify", title, body: body.slice(0, MAX_BODY), by: "app", quiet: true })
    .catch((error) => rt.log("could not show a note:", errorText(error)));
}
