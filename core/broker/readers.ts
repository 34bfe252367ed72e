import { isRecord } from "../../shared/is-record.ts";
import { type RecordKind, sound, tolerated } from "../bridge/figures.ts";
import type { AccountReads } from "./broker.ts";

/** The reads for judging a new order: they fail on an impossible figure. `raw` answers what the terminal said. */
export function checkedReads(raw: AccountReads): AccountReads {
  const all = <T>(kind: RecordKind, list: T[]) => list.map((record) => sound(kind, record));
  return {
    getAccount: async () => sound("account", await raw.getAccount()),
    getPositions: async () => all("position", await raw.getPositions()),
    getPendingOrders: async () => all("order", await raw.getPendingOrders()),
    getSymbolInfo: async (symbol) => sound("symbol", await raw.getSymbolInfo(symbol)),
    getHistory: async (days) => all("deal", await raw.getHistory(days)),
  };
}

/** Answers as much as can be read: one broken entry must not keep a user from seeing and closing the others. */
export function tolerantReads(raw: AccountReads): Omit<AccountReads, "getHistory"> {
  const all = <T extends { ticket: number }>(kind: RecordKind, list: T[]) =>
    list.filter((entry) => isRecord(entry) && Number.isFinite(entry.ticket)).map((entry) => tolerated(kind, entry));
  return {
    async getAccount() {
      const account = tolerated("account", await raw.getAccount());
      return typeof account.currency === "string" ? account : { ...account, currency: "" };
    },
    getPositions: async () => all("position", await raw.getPositions()),
    getPendingOrders: async () => all("order", await raw.getPendingOrders()),
    getSymbolInfo: async (symbol) => tolerated("symbol", await raw.getSymbolInfo(symbol)),
  };
}
