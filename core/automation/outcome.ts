import { conditionedOrder, conditionText } from "../../shared/condition-text.ts";
import { errorText } from "../../shared/error-text.ts";
import { because, toAi, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { OrderFate } from "../../shared/result.ts";
import { timeText } from "../report/page/format.ts";
import type { Runtime } from "../runtime.ts";
import { ct, figure } from "../text/ct.ts";
import type { AutomationOf, MissedRuns } from "./records.ts";

export type ConditionalRow = AutomationOf<"conditional">;

const MAX_BODY = 400;
const NEWS_MS = 5 * 60_000;

/** When an order was filled, or placed to wait, on the broker's clock (unix seconds) and on ours (ms). */
export interface SentAt {
  brokerTime: number;
  at: number;
  /** It was to wait, and was filled then: nobody knows when it was placed. */
  isFill?: boolean;
}

/** Whether that is so long ago that telling it needs its time. */
const isOld = ({ at }: SentAt): boolean => Date.now() - at > NEWS_MS;

/**
 * `seen` is the price that met the condition, where this program watched it. An order that the expert has `sent` a while
 * ago is told with its time, and one that had been cancelled with that.
 */
export function noteSent(
  rt: Runtime,
  row: ConditionalRow,
  executed: boolean,
  { seen, sent, late }: { seen?: number; sent?: SentAt; late?: Reason },
): void {
  const told =
    sent && isOld(sent)
      ? ct(sent.isFill ? "Terisi {time} (server)." : "Terkirim {time} (server).", { time: timeText(sent.brokerTime) })
      : ct("Terkirim.");
  const outcome = executed ? told : ct("DRY_RUN: tidak dikirim.");
  const asked = conditionText(orderText(rt, row), row.data.condition);
  const met = seen === undefined ? "" : ` (${figure(seen)})`;
  showNote(
    rt,
    ct("Order bersyarat #{id}", { id: row.id }),
    `${asked}${met}. ${outcome}${late ? ` ${toUser(late)}` : ""}`,
    row.account,
  );
}

/**
 * Tells of an order that was sent twice, or on another account than its own: then on both, since it stands on the one and is
 * missing on the other.
 */
export function tellOnBoth(rt: Runtime, row: ConditionalRow, on: string, why: readonly Reason[]): void {
  for (const account of new Set([on, row.account!])) {
    const time = rt.bridge.brokerTimeAt(account, Date.now()) ?? rt.bridge.brokerTimeAt(on, Date.now());
    rt.bridge.tellEvent(account, { event: "warning", time, symbol: row.data.symbol, why });
  }
}

/**
 * Tells of an order that has ended without being sent: whoever waits for its entry would wait for good. `at` is the broker's
 * time of that, unless it is now.
 */
export function tellUnsent(rt: Runtime, row: ConditionalRow, why: readonly Reason[], at?: number): void {
  const { id, account, data } = row;
  if (!account) return;
  const time = at ?? rt.bridge.brokerTimeAt(account, Date.now());
  const { symbol, order, condition } = data;
  rt.bridge.tellEvent(account, { event: "refused", time, symbol, why, conditional: id, order, condition });
}

/** `marks`: `task` where whoever waits for what it was to do would wait for good. */
function tellOfTask(
  rt: Runtime,
  id: number,
  whyOf: (row: AutomationOf<"task">) => Reason,
  marks: { task?: number } = { task: id },
): void {
  const row = rt.automations.get(id);
  if (row?.kind !== "task" || !row.account) return;
  const time = rt.bridge.brokerTimeAt(row.account, Date.now());
  rt.bridge.tellEvent(row.account, { event: "refused", time, why: [whyOf(row)], ...marks });
}

/**
 * Tells of a task that was left out at its time. With `earlier` it tells of those runs instead, whatever becomes of the newest.
 */
export const tellLeftOut = (rt: Runtime, id: number, earlier?: MissedRuns, due?: string): void =>
  tellOfTask(rt, id, ({ status, data: { prompt, last_result: result = "", last_why: why } }) =>
    earlier
      ? because("task_runs_missed", { number: id, prompt, ...earlier })
      : because("task_left_out", { number: id, prompt, due, result, why, again: status === "pending" }),
  );

/** Tells that nobody knows how far a task has come. */
export const tellTaskCut = (rt: Runtime, id: number): void =>
  tellOfTask(rt, id, ({ data }) => because("task_cut", { number: id, prompt: data.prompt }));

/** Tells what a task's AI was `refused` or has only prepared, in its user's words: the task forgets it with its next run. */
export const tellTaskRefused = (rt: Runtime, id: number, refused: string): void =>
  tellOfTask(rt, id, ({ data }) => because("task_refused", { number: id, prompt: data.prompt, refused }), {});

/** Ends an order whose time is up; false if it had ended before. */
export function expire(rt: Runtime, row: ConditionalRow): boolean {
  if (!rt.automations.note(row.id, { status: "expired" }, "pending")) return false;
  tellExpired(rt, row);
  return true;
}

export function tellExpired(rt: Runtime, row: ConditionalRow): void {
  const [due, account] = [Date.parse(row.due_at), row.account ?? ""];
  const at = rt.bridge.brokerTimeAt(account, due) ?? rt.events.brokerTimeAt(due, account);
  tellUnsent(rt, row, [because("conditional_expired")], at);
}

/**
 * Ends an order that was refused or whose fate is unknown. If it is unknown, the title must not say "failed". `at` is the
 * broker's time of the refusal, unless that is now.
 */
export function endUnsent(
  rt: Runtime,
  row: ConditionalRow,
  fate: Exclude<OrderFate, "sent">,
  why: readonly Reason[],
  at?: number,
): void {
  const { id, data } = row;
  const error = why.map(toAi).join("; ");
  rt.automations.note(id, {
    status: "failed",
    data: { ...data, error, why, fate, ended_at: new Date().toISOString() },
  });
  if (fate === "refused") tellUnsent(rt, row, why, at);
  const title = fate === "unknown" ? ct("Order bersyarat #{id}", { id }) : ct("Order bersyarat #{id} gagal", { id });
  showNote(rt, title, `${orderText(rt, row)}: ${why.map(toUser).join(" ")}`, row.account);
}

/** Tells of an order whose condition holds, but that can't leave for now. */
export function noteHeldBack(rt: Runtime, row: ConditionalRow, why: readonly Reason[]): void {
  const title = ct("Order bersyarat #{id}", { id: row.id });
  showNote(rt, title, `${orderText(rt, row)}: ${why.map(toUser).join(" ")}`, row.account);
}

/** The order in words; with several accounts it also names the order's account. */
function orderText({ book }: Runtime, { account, data: { order, symbol } }: ConditionalRow): string {
  const whose = book.noteName(account);
  return `${conditionedOrder(order, symbol)}${whose ? ` (${whose})` : ""}`;
}

/**
 * Shows a note to the user; a click leads to the account that it is `about`. It is `quiet`, so that it doesn't use up the
 * notes that AI callers may send in an hour.
 */
export function showNote(rt: Runtime, title: string, body: string, about?: string | null): void {
  rt.hooks
    .app?.({ op: "notify", title, body: body.slice(0, MAX_BODY), about: about ?? undefined, by: "app", quiet: true })
    .catch((error) => rt.log("could not show a note:", errorText(error)));
}
