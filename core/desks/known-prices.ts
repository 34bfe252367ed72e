import { directionOf, referencePrice } from "../analysis/positions.ts";
import type { Position } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { type Thread, theCall } from "../call/call.ts";

/** As a part of the way to the stop: once the price has gone so far, a decision was made about another market. */
export const LEFT_BEHIND = 0.5;

/** By session, the symbols that a desk's AI knows to have moved: what it closes there it closes on purpose. */
const told = new WeakMap<Thread, Set<string>>();

/** Two brokers may call by one name what isn't worth the same. */
const placeOf = (symbol: string): string => `${theCall().account?.key} ${symbol}`;

/** What the symbol stood at when the client that calls read of it last, on the account of the call. */
export const quoteKnown = (symbol: string) => theCall().thread?.prices?.get(placeOf(symbol));

/** The client that calls reads at what these symbols stand now. One without a price tells nothing. */
export async function noteQuotes(broker: Pick<Broker, "getSymbolInfo">, symbols: readonly string[]): Promise<void> {
  const { thread } = theCall();
  if (!thread) return;
  thread.prices ??= new Map();
  const { prices } = thread;
  const note = async (symbol: string) => void prices.set(placeOf(symbol), await broker.getSymbolInfo(symbol));
  await Promise.allSettled([...new Set(symbols)].map(note));
}

/**
 * What an AI must know before it closes this position: that the price has gone far in its favour since the AI read it, as it may
 * while that one thinks. It is told once. After any other move a close waits for nothing: it may keep a loss from growing.
 * `stop`: the first one. `began`: what the price was as the AI was called.
 */
export function movedSinceRead(
  { symbol, ticket, type, price_open, price_current: now }: Position,
  stop: number,
  began?: number,
): string | undefined {
  const { by, thread } = theCall();
  if (by.kind !== "seat" || !thread) return undefined;
  const direction = directionOf(type);
  const quote = quoteKnown(symbol);
  const read = quote ? referencePrice(quote, direction) : began;
  const known = told.get(thread) ?? new Set();
  if (known.has(symbol) || read === undefined) return undefined;
  if (!((now - read) * direction > LEFT_BEHIND * Math.abs(price_open - stop))) return undefined;
  told.set(thread, known.add(symbol));
  return `${symbol} stands at ${now} by now, no longer at ${read}: it has moved far in favour of position ${ticket} while you were deciding`;
}
