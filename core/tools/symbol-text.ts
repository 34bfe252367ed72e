import { z } from "zod";
import { errorText } from "../../shared/error-text.ts";
import { refuse, unfit } from "../../shared/refusals/refusals.ts";
import { firstToTell } from "../accounts/holder.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { Deal } from "../bridge/records.ts";
import { isUnknown, plainName, resolveSymbol } from "../broker/symbol-names.ts";
import { byAi } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";

/** A name that no caller means to write longer: the limit is checked, and left out of what clients are told. */
export const shortText = (most: number) =>
  z.string().refine((text) => text.length <= most, `longer than ${most} characters`);

/** A symbol as callers write it. No broker's name has more than 31 characters. */
export const symbolText = shortText(64);

/** The account's own name of a symbol that a caller may have left out. */
export const ownName = async (rt: Runtime, symbol: string | undefined) =>
  symbol ? nameNow(rt, await resolveSymbol(rt.account().broker, symbol)) : undefined;

/** What its broker calls a symbol by now. One that is gone keeps its name. */
async function nameNow(rt: Runtime, symbol: string): Promise<string> {
  const { broker } = rt.account();
  if (!symbol || !(await isUnknown(broker, symbol))) return symbol;
  const now = await resolveSymbol(broker, rt.drawings.plainNameOf(symbol));
  return (await isUnknown(broker, now)) ? symbol : now;
}

/** The same of all symbols in these records: deals keep the names under which they were made. */
async function namesNow(rt: Runtime, rows: readonly { symbol: string }[]): Promise<ReadonlyMap<string, string>> {
  const names = new Map<string, string>();
  for (const { symbol } of rows) if (!names.has(symbol)) names.set(symbol, await nameNow(rt, symbol));
  return names;
}

/** Deals as if their broker had never renamed a symbol. */
export async function underNamesNow(rt: Runtime, deals: readonly Deal[]): Promise<Deal[]> {
  const names = await namesNow(rt, deals);
  return deals.map((deal) => {
    const symbol = names.get(deal.symbol) ?? deal.symbol;
    return symbol === deal.symbol ? deal : { ...deal, symbol };
  });
}

/** Every name that a symbol may have had on an account. */
export function namesEver({ drawings }: Runtime, symbol: string, account?: string): string[] {
  const plain = drawings.plainNameOf(symbol, account);
  return [...new Set([symbol, plain, ...drawings.namesOf(plain, account)])];
}

/** The same with the names that its broker gave it before: what was noted then stands under those. */
export async function namesOf(rt: Runtime, symbol: string | undefined): Promise<string[] | undefined> {
  const own = await ownName(rt, symbol);
  if (!own) return undefined;
  const { broker } = rt.account();
  const plain = await plainName(broker, own);
  // Without its terminal nobody can tell which of them it has now.
  if (plain === undefined) return namesEver(rt, own);
  const names = [own];
  for (const name of [plain, ...rt.drawings.namesOf(plain)])
    if (!names.includes(name) && (await isUnknown(broker, name))) names.push(name);
  return names;
}

/** Of a position or an order, also once it is closed; none where the account doesn't know the ticket. */
async function symbolOfTicket(
  { events, log }: Runtime,
  { key, broker }: TradingAccount,
  ticket: number,
): Promise<string | undefined> {
  const stored = events.symbolOf(ticket, key);
  if (stored || !broker.ready) return stored;
  try {
    const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
    const held = [...positions, ...orders].find((one) => one.ticket === ticket);
    return (held ?? (await broker.getHistory(0)).find(({ position_id }) => position_id === ticket))?.symbol;
  } catch (error) {
    // A note needs no terminal.
    log(`the symbol of ticket ${ticket} could not be read:`, errorText(error));
    return undefined;
  }
}

/** The account and the symbol of a ticket: the call's account, or else another one that knows it. */
async function ofTicket(rt: Runtime, ticket: number) {
  const here = rt.account();
  const ask = async (account: TradingAccount) => {
    const own = await symbolOfTicket(rt, account, ticket);
    return own ? { account, own } : undefined;
  };
  const others = rt.online().filter(({ key }) => key !== here.key);
  return (await ask(here)) ?? firstToTell(others, ask);
}

/**
 * Where a note belongs: its ticket tells the symbol, and goes with no other. It also tells the account, if that isn't the
 * call's; an AI has to name that one.
 */
export async function placeOfNote(
  rt: Runtime,
  { symbol: text, ticket }: { symbol?: string; ticket?: number },
): Promise<{ symbol?: string; account?: string }> {
  const known = ticket ? await ofTicket(rt, ticket) : undefined;
  if (!ticket || !known) {
    const symbol = await ownName(rt, text);
    if (symbol) await refuseUnknown(rt, symbol);
    return { symbol };
  }
  const { account, own } = known;
  const { key, broker } = account;
  const isElsewhere = key !== rt.account().key;
  if (isElsewhere && byAi()) throw refuse("ticket_of_other_account", { ticket, account: rt.book.nameOf(key) });
  const named = text ? await resolveSymbol(broker, text) : own;
  // Without its terminal, a short name can't be told from another symbol's.
  if (named !== own && broker.ready && !(await isUnknown(broker, named))) {
    throw refuse("ticket_of_other_symbol", { ticket, own, named });
  }
  return { symbol: own, ...(isElsewhere && { account: key }) };
}

/** An AI that asks for its "gold" where the broker says XAUUSD would take the empty answer for "no position". */
export async function refuseUnknown({ account }: Runtime, symbol: string): Promise<void> {
  if (!byAi() || !(await isUnknown(account().broker, symbol))) return;
  throw unfit(`${symbol} is not a symbol of this account's broker; list_symbols finds the right name`);
}

/** What is kept under any of the names of the symbol that the caller named; all when none was. */
export async function keptOf<Row>(
  rt: Runtime,
  text: string | undefined,
  read: (symbols: string[] | undefined) => Row[],
): Promise<Row[]> {
  const symbols = await namesOf(rt, text);
  const rows = read(symbols);
  if (symbols && rows.length === 0) await refuseUnknown(rt, symbols[0]);
  return rows;
}

/** Only the records of the symbol that the caller named, whatever it was called then; all when none was. */
export async function ofSymbol<Row extends { symbol: string }>(
  rt: Runtime,
  rows: Promise<Row[]>,
  text: string | undefined,
): Promise<Row[]> {
  const [all, symbol] = await Promise.all([rows, ownName(rt, text)]);
  if (!symbol) return all;
  const names = await namesNow(rt, all);
  const own = all.filter((row) => names.get(row.symbol) === symbol);
  if (own.length === 0) await refuseUnknown(rt, symbol);
  return own;
}
