import { endsCase } from "../../core/analysis/ends-case.ts";
import { t } from "../../shared/i18n/t.ts";
import { because, toUser } from "../../shared/refusals/refusals.ts";
import type { AccountView } from "../../shared/status.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { joined } from "../base/joined.ts";

/** What waits or runs by itself on one account. */
export type Armed = ToolAnswer<"list_automations">["armed"][number];

type Task = ToolAnswer<"list_automations">["scheduled_tasks"][number];

/** Whether it is skipped if it comes due while AI orders are paused. Routines that ask no AI go on. */
export const isSkippedInPause = ({ status, routine, asks_ai }: Pick<Task, "status" | "routine" | "asks_ai">): boolean =>
  status === "pending" && (routine === undefined || asks_ai !== undefined);

/** What the account's expert does by itself with what is open already. It opens nothing, and no pause holds it. */
export interface KeptByExpert {
  auto_stops: number;
  grid_targets: number;
}

/** What nobody does on an account until its MT5 is back on it, and what that may go on with unseen. */
export interface WhileAway {
  orders_out: number;
  stops_out: number;
  targets_out: number;
  alerts_out: number;
  stops_unseen: number;
  targets_unseen: number;
}

export function whileAway({ key, alertsOut = [] }: AccountView, armed: readonly Armed[]): WhileAway {
  const { standing_still: still, maybe_kept_by_mt5: unseen } = armed.find(({ account }) => account === key) ?? {};
  return {
    orders_out: still?.conditional_orders ?? 0,
    stops_out: still?.auto_stops ?? 0,
    targets_out: still?.grid_targets ?? 0,
    alerts_out: alertsOut.length,
    stops_unseen: unseen?.auto_stops ?? 0,
    targets_unseen: unseen?.grid_targets ?? 0,
  };
}

/** What nothing happens to until its user decides. */
export interface LeftToUser {
  findings: number;
}

/** `alerts` are those that the window watches. */
export const armedText = (armed: Partial<Armed & KeptByExpert & WhileAway & LeftToUser>, alerts = 0): string =>
  (
    [
      [t("order bersyarat"), armed.conditional_orders],
      [t("pantauan"), armed.watches],
      [t("peluang yang menunggu keputusan Anda"), armed.findings],
      [t("tugas terjadwal"), armed.scheduled_tasks],
      [t("peluang Tim"), armed.team_cases],
      [t("alert"), alerts],
      [t("stop otomatis yang dijaga EA"), armed.auto_stops],
      [t("target grid yang dijaga EA"), armed.grid_targets],
      [t("stop otomatis yang mungkin masih dijaga EA"), armed.stops_unseen],
      [t("target grid yang mungkin masih dijaga EA"), armed.targets_unseen],
      [t("order bersyarat yang tidak dipantau"), armed.orders_out],
      [t("stop otomatis yang tidak berjalan"), armed.stops_out],
      [t("target grid yang tidak berjalan"), armed.targets_out],
      [t("alert EA yang tidak dipantau"), armed.alerts_out],
    ] as const
  )
    .filter(([, count]) => count)
    .map(([name, count]) => `${name} ${count}`)
    .join(", ");

/** The same, with the orders that wait at the broker. */
export const waitingText = (orders: number, armed: Partial<Armed> = {}, alerts = 0): string =>
  joined(", ", orders > 0 && `${t("order pending")} ${orders}`, armedText(armed, alerts));

type Pending = ToolAnswer<"get_pending_orders">["orders"][number];

/**
 * The orders that still wait once these positions are closed, and what is told of those that the team cancels then. `open`: every
 * position, also those that are being closed.
 */
export function waitingAfter<Order extends Pick<Pending, "team_case_tickets">>(
  orders: readonly Order[],
  closing: readonly number[],
  open: readonly { ticket: number }[],
): { waiting: Order[]; told: string[] } {
  const waiting = orders.filter(({ team_case_tickets: tickets = [] }) => !endsCase(tickets, closing, open));
  const ending = orders.length - waiting.length;
  return { waiting, told: ending > 0 ? [toUser(because("case_orders_end", { orders: ending }))] : [] };
}

/**
 * What can still open positions, and where that is cancelled which no list of orders shows; nothing if nothing waits. With
 * a `symbol`, only what waits there was counted.
 */
export function mayOpenText(orders: number, armed: Partial<Armed> = {}, alerts = 0, symbol?: string): string {
  const what = waitingText(orders, { ...armed, team_cases: armed.unsent_cases }, alerts);
  return joined(
    " ",
    what &&
      (symbol
        ? t("Masih menunggu di {symbol} dan bisa membuka posisi: {what}.", { symbol, what })
        : t("Masih menunggu dan bisa membuka posisi: {what}.", { what })),
    armed.conditional_orders && t("Order bersyarat dibatalkan di Otomasi."),
  );
}
