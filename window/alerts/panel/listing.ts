/*
 * Turns the kept alerts into rows for the panel: `sortedAlerts` words each title once and orders
 * the rows, and `foundAlerts` narrows them without changing that order.
 */
import { locale } from "../../../shared/i18n/t.ts";
import { alertConditions, conditionNeedsCandles, type PriceAlert } from "../records.ts";
import { alertTitle } from "../texts.ts";

export type AlertSort = "baru" | "nama" | "status";

export interface ListedAlert {
  alert: PriceAlert;
  title: string;
}

const STATE_ORDER = { active: 0, paused: 1, fired: 2, expired: 3 };

export function sortedAlerts(list: readonly PriceAlert[], sort: AlertSort): ListedAlert[] {
  const names = new Intl.Collator(locale());
  const orders: Record<AlertSort, (a: ListedAlert, b: ListedAlert) => number> = {
    baru: (a, b) => b.alert.created - a.alert.created,
    nama: (a, b) => names.compare(a.title, b.title),
    // A difference of 0 falls through to newest first; paused against active gives 1 - 0, so the
    // active one leads.
    status: (a, b) => STATE_ORDER[a.alert.state] - STATE_ORDER[b.alert.state] || orders.baru(a, b),
  };
  // `map` makes a new array, so sorting leaves the caller's list alone.
  return list.map((alert) => ({ alert, title: alertTitle(alert) })).sort(orders[sort]);
}

export function foundAlerts(listed: readonly ListedAlert[], search: string): ListedAlert[] {
  // An empty search keeps every row, since each text includes "".
  const wanted = search.trim().toLowerCase();
  return listed.filter(({ alert, title }) => `${title} ${alert.symbol}`.toLowerCase().includes(wanted));
}

/** With the timeframe where that counts: a study or a line is often watched on several, under one title. */
export function watchedChart(alert: PriceAlert): string {
  const { symbol, tf } = alert;
  return alertConditions(alert).some(conditionNeedsCandles) ? `${symbol} ${tf}` : symbol;
}
