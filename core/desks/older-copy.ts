import { errorText } from "../../shared/error-text.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { PendingOrder, Position } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { tellEach } from "../risk/tell-each.ts";
import type { Runtime } from "../runtime.ts";
import { lastNumber, numberFrom } from "../store/db.ts";
import { ct } from "../text/ct.ts";
import { daysSince, type Entry, ticketOf, timeOf } from "./find-order.ts";

/** An account has orders of the desks that this data doesn't know. */
export interface UnknownDeskOrders {
  account: string;
  /** Those that are open or waiting, and that no desk looks after. */
  held: Pick<Position | PendingOrder, "ticket" | "symbol" | "type" | "volume" | "comment">[];
}

/** The comments of the desks' orders end with the number of a row in these tables. Cut short, they have a smaller one or none. */
const MARKS = { team_cases: /^tim#(\d+)/, watch_findings: /^pantau#\d+:(\d+)/ };
const TABLES = Object.keys(MARKS) as (keyof typeof MARKS)[];

interface Start {
  /** The last numbers as the program started: from then on the desks give some that the broker may know already. */
  numbers: Record<keyof typeof MARKS, number>;
  /** The accounts that were held against them. */
  looked: Set<string>;
}

const starts = new WeakMap<Runtime, Start>();

/** Whoever makes the runtime calls this before a desk can number anything. */
export const noteStart = (rt: Runtime): void => void starts.set(rt, { numbers: lastNumbers(rt), looked: new Set() });

function lastNumbers({ cfg }: Runtime): Start["numbers"] {
  const [team_cases, watch_findings] = TABLES.map((table) => lastNumber(cfg.storeDb, table));
  return { team_cases, watch_findings };
}

/**
 * Pauses orders by AI if this account's expert has sent orders of the desks that this data has never made: an older copy of the
 * data folder was put back, and alerts, schedules and watches would trade again what they have traded since. Each desk looks
 * before an order of its own leaves. `seen`: when the account was last connected before.
 */
export async function pauseIfOlder(rt: Runtime, { key, broker }: TradingAccount, seen?: string): Promise<void> {
  const met = rt.book.get(key)?.first_seen;
  if (!met) return;
  const days = seen === undefined ? 0 : daysSince(seen, Date.now());
  const { server_time, broker_connected } = await broker.getAccount();
  if (broker_connected === false) return;
  const waiting = await broker.getPendingOrders();
  const positions = await broker.getPositions();
  const deals = await broker.getHistory(Math.max(HISTORY_DAYS, days));

  // From here on nothing waits, or a desk could number another order meanwhile.
  const start = starts.get(rt)!;
  const known = start.looked.has(key) ? lastNumbers(rt) : start.numbers;
  start.looked.add(key);
  // Before that, another data folder may have been in use here. Another computer's orders aren't this expert's own.
  // The broker's times are whole seconds.
  const since = server_time - (Date.now() - Date.parse(met)) / 1000 - 1;
  const numberOf = (entry: Entry, table: keyof typeof MARKS) => Number(MARKS[table].exec(entry.comment)?.[1] ?? 0);
  const isLater = (entry: Entry) =>
    entry.own === true && timeOf(entry) >= since && TABLES.some((table) => numberOf(entry, table) > known[table]);
  const later = [...waiting, ...positions, ...deals].filter(isLater);
  // What its user sends by themselves leaves without this look.
  const sentHere = rt.audit.askedWith(key, later.map(ticketOf));
  const isUnknown = (entry: Entry) => isLater(entry) && !sentHere.has(ticketOf(entry));
  const held = [...new Map([...waiting, ...positions].filter(isUnknown).map((one) => [one.ticket, one])).values()];
  const unknown = [...held, ...deals.filter((deal) => deal.entry === "IN" && isUnknown(deal))];
  if (unknown.length === 0) return;

  rt.log(`orders of the desks that this data doesn't know (${key}):`, unknown.map(ticketOf).join(", "));
  if (rt.aiPause()?.by !== "user") {
    rt.setAiPause(true, "user", ct("datanya lebih lama daripada order Pantau atau Tim Trading AI di MT5"));
  }
  const request: UnknownDeskOrders = {
    account: key,
    held: held.map(({ ticket, symbol, type, volume, comment }) => ({ ticket, symbol, type, volume, comment })),
  };
  rt.audit.outgoing.note({ token: `older-${key}-${ticketOf(unknown[0])}`, action: "older", request, account: key });
  // They count as known from now on, and no order of a desk gets the comment of another.
  for (const table of TABLES) {
    numberFrom(rt.cfg.storeDb, table, Math.max(...unknown.map((entry) => numberOf(entry, table))));
  }
  void tellOlderData(rt, key);
  await rt.tellExperts();
}

/** Their user has to look through what is on before they lift the pause, so they are told until they have answered. */
export async function tellOlderData(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known) return;
  await tellEach(rt, known, rt.audit.outgoing.unknownDeskOrders(account), async ({ token, request }) => async () => {
    await rt.hooks.onOlderData(request);
    rt.audit.outgoing.arrived(token);
  });
}

/** For an account that has just connected. */
export async function lookForOlderData(rt: Runtime, account: string, seen?: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  await pauseIfOlder(rt, known, seen).catch((error) =>
    rt.log(`could not look for unknown orders of the desks (${account}):`, errorText(error)),
  );
}
