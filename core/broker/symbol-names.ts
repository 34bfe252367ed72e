import { steadyNow } from "../steady-clock.ts";
import type { Broker } from "./broker.ts";

/** Instruments that nearly every broker has: what follows their name is the broker's suffix. */
const KNOWN_BASES = ["XAUUSD", "EURUSD", "GBPUSD", "USDJPY", "AUDUSD", "USDCHF", "USDCAD", "NZDUSD", "XAGUSD"];
const CACHE_TTL_MS = 60_000;

/** What is known of one account's names; thrown away after a minute, and after any failure. */
interface KnownNames {
  at: number;
  marketWatch: Promise<string[]>;
  resolved: Map<string, Promise<string>>;
}

const known = new WeakMap<Broker, KnownNames>();

/** Called when an expert connects: the broker may have renamed its symbols since the last one was there. */
export const forgetNames = (broker: Broker): boolean => known.delete(broker);

/** The suffix that most names carry, "" when most carry none; nothing when no name starts with a known base. */
export function guessSuffix(names: readonly string[]): string | undefined {
  const counts = new Map<string, number>();
  for (const name of names) {
    const base = KNOWN_BASES.find((known) => name.toUpperCase().startsWith(known));
    if (!base) continue;
    const suffix = name.slice(base.length);
    counts.set(suffix, (counts.get(suffix) ?? 0) + 1);
  }
  const most = Math.max(...counts.values());
  return [...counts].find(([, count]) => count === most)?.[0];
}

const sameName = (names: readonly string[], wanted: string) =>
  names.find((name) => name.toUpperCase() === wanted.toUpperCase());

export function matchSymbol(text: string, names: readonly string[]): string | undefined {
  if (names.includes(text)) return text;
  const suffix = guessSuffix(names);
  return sameName(names, text) ?? (suffix ? sameName(names, text + suffix) : undefined);
}

/**
 * The account's own name of what a caller calls XAUUSD. It never fails: where no name can be found, the text goes on as
 * written, and the command that follows reports the real problem.
 */
export async function resolveSymbol(broker: Broker, text: string): Promise<string> {
  const wanted = text.trim();
  if (!wanted) return wanted;
  try {
    return await ownName(broker, wanted);
  } catch {
    return wanted;
  }
}

/** Whether the broker has a symbol of exactly this name. */
export const isOffered = async (broker: Broker, symbol: string): Promise<boolean> =>
  (await listNames(broker, false, symbol)).includes(symbol);

/** Whether the broker surely has no symbol of this name. */
export async function isUnknown(broker: Broker, symbol: string): Promise<boolean> {
  try {
    const watched = await knownNames(broker).marketWatch;
    // A terminal that has just started lists none yet.
    return watched.length > 0 && !watched.includes(symbol) && !(await isOffered(broker, symbol));
  } catch {
    return false;
  }
}

function ownName(broker: Broker, wanted: string): Promise<string> {
  const { marketWatch, resolved } = knownNames(broker);
  const held = resolved.get(wanted);
  if (held !== undefined) return held;
  const name = findName(broker, wanted, marketWatch).catch((error) => {
    known.delete(broker);
    throw error;
  });
  resolved.set(wanted, name);
  return name;
}

function knownNames(broker: Broker): KnownNames {
  const held = known.get(broker);
  if (held && steadyNow() - held.at <= CACHE_TTL_MS) return held;
  const marketWatch = listNames(broker, true);
  const names = { at: steadyNow(), marketWatch, resolved: new Map() };
  known.set(broker, names);
  return names;
}

async function findName(broker: Broker, wanted: string, marketWatch: Promise<string[]>): Promise<string> {
  const watched = await marketWatch;
  const match = matchSymbol(wanted, watched);
  if (match) return match;
  const offered = await listNames(broker, false, wanted);
  const suffix = guessSuffix(watched);
  return (suffix && sameName(offered, wanted + suffix)) || (matchSymbol(wanted, offered) ?? wanted);
}

async function listNames(broker: Broker, marketWatchOnly: boolean, filter?: string): Promise<string[]> {
  return (await broker.listSymbols(marketWatchOnly, filter)).map((item) => item.symbol);
}
