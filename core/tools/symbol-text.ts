import { z } from "zod";
import { unfit } from "../../shared/refusals/refusals.ts";
import { isUnknown, resolveSymbol } from "../broker/symbol-names.ts";
import { byAi } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";

/** A name that no caller means to write longer: the limit is checked, and left out of what clients are told. */
export const shortText = (most: number) =>
  z.string().refine((text) => text.length <= most, `longer than ${most} characters`);

/** A symbol as callers write it. No broker's name has more than 31 characters. */
export const symbolText = shortText(64);

/** The account's own name of a symbol that a caller may have left out. */
export const ownName = async (rt: Runtime, symbol: string | undefined) =>
  symbol ? resolveSymbol(rt.account().broker, symbol) : undefined;

/** An AI that asks for its "gold" where the broker says XAUUSD would take the empty answer for "no position". */
export async function refuseUnknown({ account }: Runtime, symbol: string): Promise<void> {
  if (!byAi() || !(await isUnknown(account().broker, symbol))) return;
  throw unfit(`${symbol} is not a symbol of this account's broker; list_symbols finds the right name`);
}

/** Only the records of the symbol that the caller named; all when none was. */
export async function ofSymbol<Row extends { symbol: string }>(
  rt: Runtime,
  rows: Promise<Row[]>,
  text: string | undefined,
): Promise<Row[]> {
  const [all, symbol] = await Promise.all([rows, ownName(rt, text)]);
  if (!symbol) return all;
  const own = all.filter((row) => row.symbol === symbol);
  if (own.length === 0) await refuseUnknown(rt, symbol);
  return own;
}
