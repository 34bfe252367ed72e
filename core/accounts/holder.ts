import { setTimeout as sleep } from "node:timers/promises";
import { goesBy } from "../analysis/positions.ts";
import type { TradingAccount } from "./trading-account.ts";

/** Whoever asked for the entry isn't kept waiting for a terminal that hangs. */
const MOST_MS = 2000;

/** Which of these accounts has the open position or waiting order with this ticket, as far as their terminals tell in time. */
export function holderOf(ticket: number, accounts: readonly TradingAccount[]): Promise<TradingAccount | undefined> {
  const holder = async (account: TradingAccount) => {
    const { broker } = account;
    const entries = (await Promise.all([broker.getPositions(), broker.getPendingOrders()])).flat();
    return entries.some((each) => goesBy(each, ticket)) ? account : Promise.reject(new Error("not there"));
  };
  const found = Promise.any(accounts.map(holder)).catch(() => undefined);
  return Promise.race([found, sleep(MOST_MS, undefined, { ref: false })]);
}
