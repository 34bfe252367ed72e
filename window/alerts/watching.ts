import type { ChartDrawing } from "../../shared/drawings.ts";
import { currentAccountKey } from "../base/state/account-key.ts";
import { store } from "../base/state/store.ts";
import { drawnLineExists } from "./drawn-lines.ts";
import { leadsOn } from "./line-level.ts";
import { alertDrawnLines, type PriceAlert } from "./records.ts";

/** What the last pass over an account's alerts has found there. */
interface Found {
  /** Symbols without a price. */
  unpriced: readonly string[];
  /** None until they are needed, no list where they couldn't be read; `at` is when. */
  drawings?: { at: number; list: readonly ChartDrawing[] | undefined };
}

/** By the accounts whose alerts are watched now. */
const watching = store<ReadonlyMap<string | undefined, Found>>(new Map());

/** The account on whose prices the alert is watched. */
export const accountOf = ({ account }: PriceAlert): string | undefined => account ?? currentAccountKey();

export const startWatching = (account: string | undefined): void =>
  watching.set(new Map([...watching.get(), [account, { unpriced: [] }]]));

export const stopWatching = (account: string | undefined): void =>
  watching.set(new Map([...watching.get()].filter(([key]) => key !== account)));

/** Whether the account is connected, with its broker's prices. */
export const isWatching = (account: string | undefined): boolean => watching.get().has(account);

/** Does nothing for an account that has gone: its last pass may end later. */
export function noteFound(account: string | undefined, found: Found): void {
  if (watching.get().has(account)) watching.set(new Map([...watching.get(), [account, found]]));
}

/** Why an active alert can't fire now: its account isn't connected, or doesn't have what it watches, or the line ends. */
export function whyUnwatched(
  alert: PriceAlert,
  now = watching.get(),
): "account" | "price" | "line" | "end" | undefined {
  if (alert.state !== "active") return undefined;
  const found = now.get(accountOf(alert));
  if (!found) return "account";
  if (found.unpriced.includes(alert.symbol)) return "price";
  const { at = 0, list: drawings } = found.drawings ?? {};
  const lines = alertDrawnLines(alert);
  if (!drawings || lines.length === 0) return undefined;
  // The line of a newer alert may have been drawn since they were read.
  if (lines.some((line) => !drawnLineExists(line, drawings))) return alert.created > at ? undefined : "line";
  return lines.every(({ drawing }) => drawings.some((one) => one.id === drawing && leadsOn(one))) ? undefined : "end";
}

export const useIsWatching = (account: string | undefined) => watching.usePart((now) => now.has(account));

export const useWhyUnwatched = (alert: PriceAlert) => watching.usePart((now) => whyUnwatched(alert, now));
