import { setTimeout as sleep } from "node:timers/promises";
import { goesBy } from "../analysis/positions.ts";
import type { TradingAccount } from "./trading-account.ts";

/** Whoever asked for the entry isn't kept waiting for a terminal that hangs. */
const MOST_MS = 2000;

/** What the first of these accounts tells that can, as far as their terminals answer in time. */
export function firstToTell<Told extends object>(
  accounts: readonly TradingAccount[],
  ask: (account: TradingAccount) => Promise<Told | undefined>,
): Promise<Told | undefined> {
  const tell = async (account: TradingAccount) => (await ask(account)) ?? Promise.reject(new Error("not there"));
  const told = Promise.any(accounts.map(tell)).catch(() => undefined);
  return Promise.race([told, sleep(MOST_MS, undefined, { ref: false })]);
}

/** Which of these accounts has the open position or waiting order with this ticket. */
export const holderOf = (ticket: number, accounts: readonly TradingAccount[]): Promise<TradingAccount | undefined> =>
  firstToTell(accounts, async (account) => {
    const { broker } = account;
    const entries = (await Promise.all([broker.getPositions(), broker.getPendingOrders()])).flat();
    return entries.some((each) => goesBy(each, ticket)) ? account : undefined;
  });
