import type { RiskLimits } from "../../shared/risk.ts";
import { steadyNow } from "../steady-clock.ts";
import type { Broker } from "./broker.ts";
import { HISTORY_DAYS } from "./deal-history.ts";

/** Instruments that nearly every broker has: what follows their name is the broker's suffix. */
const KNOWN_BASES = ["XAUUSD", "EURUSD", "GBPUSD", "USDJPY", "AUDUSD", "USDCHF", "USDCAD", "NZDUSD", "XAGUSD"];
/** What ends the name of a dated future, as in XAUUSD_H7, XAUUSD.DEC26 or XAUUSD-0327: it is never the spot symbol. */
const DATED = /([FGHJKMNQUVXZ]\d{1,2}|[A-Z][A-Za-z]{2}\d\d|\d{4})$/;
const CACHE_TTL_MS = 60_000;

/** What is known of one account's names; thrown away after a minute, and after any failure. */
interface KnownNames {
  at: number;
  marketWatch: Promise<string[]>;
  resolved: Map<string, Promise<string>>;
}

const known = new WeakMap<Broker, KnownNames>();

/** Called when an expert connects, whose broker may have renamed its symbols, and when the limits change. */
export const forgetNames = (broker: Broker): boolean => known.delete(broker);

/** The limits of each account, kept up to date by their owner: they tell which of several symbols is meant. */
const limitsOf = new WeakMap<Broker, Pick<RiskLimits, "allowed_symbols">>();
export const chooseByLimits = (broker: Broker, limits: Pick<RiskLimits, "allowed_symbols">) =>
  limitsOf.set(broker, limits);

/** The suffix that most names carry, "" when most carry none; several when as many names carry each. */
function commonSuffixes(names: readonly string[]): string[] {
  const counts = new Map<string, number>();
  for (const name of names) {
    const base = KNOWN_BASES.find((known) => name.toUpperCase().startsWith(known));
    const suffix = name.slice(base?.length);
    if (base && !DATED.test(suffix)) counts.set(suffix, (counts.get(suffix) ?? 0) + 1);
  }
  const most = Math.max(...counts.values());
  return [...counts].filter(([, count]) => count === most).map(([suffix]) => suffix);
}

/** Nothing while it isn't clear: then names are shown whole, and each is the symbol that it says. */
export function guessSuffix(names: readonly string[]): string | undefined {
  const suffixes = commonSuffixes(names);
  return suffixes.length === 1 ? suffixes[0] : undefined;
}

const sameName = (names: readonly string[], wanted: string) =>
  names.find((name) => name.toUpperCase() === wanted.toUpperCase());

const suffixed = (text: string, suffixes: readonly string[], names: readonly string[]) =>
  suffixes.flatMap((suffix) => (suffix && sameName(names, text + suffix)) || []);

/** The names that answer to a text. */
function matchSymbol(text: string, names: readonly string[]): string[] {
  if (names.includes(text)) return [text];
  const same = sameName(names, text);
  return same ? [same] : suffixed(text, commonSuffixes(names), names);
}

/**
 * A broker may list gold at 100 ounces a lot and at one, and neither as XAUUSD. Then the one counts that alone is allowed by
 * its own name, or alone was traded. Never the latest of two: a trade in MT5 would turn an open chart to the other.
 */
async function theOneMeant(broker: Broker, names: readonly string[]): Promise<string | undefined> {
  const allowed = names.filter((name) => limitsOf.get(broker)?.allowed_symbols.includes(name));
  const among = allowed.length > 0 ? allowed : names;
  if (among.length < 2) return among[0];
  const deals = await broker.getHistory(HISTORY_DAYS);
  const traded = among.filter((name) => deals.some(({ symbol }) => symbol === name));
  return traded.length === 1 ? traded[0] : undefined;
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

/** An own name without a suffix; whole where the short name is another symbol's, or finds none. */
async function without(suffix: string | undefined, broker: Broker, symbol: string): Promise<string> {
  const short = suffix && symbol.endsWith(suffix) ? symbol.slice(0, -suffix.length) : symbol;
  return (await resolveSymbol(broker, short)) === symbol ? short : symbol;
}

/** An own name as the window lists it, without the suffix of the account's symbols; none while the terminal can't tell. */
export async function shownName(broker: Broker, symbol: string): Promise<string | undefined> {
  const watched = await knownNames(broker).marketWatch.catch(() => []);
  return watched.length === 0 ? undefined : without(guessSuffix(watched), broker, symbol);
}

/**
 * The same without any suffix, also one that this symbol alone has: by this name it is found whatever the broker adds to
 * it later.
 */
export async function plainName(broker: Broker, symbol: string): Promise<string | undefined> {
  const shown = await shownName(broker, symbol);
  return shown === symbol ? without(guessSuffix([symbol]), broker, symbol) : shown;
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
  const near = matchSymbol(wanted, watched);
  if (near.length > 0) return (await theOneMeant(broker, near)) ?? wanted;
  const offered = await listNames(broker, false, wanted);
  const own = suffixed(wanted, commonSuffixes(watched), offered);
  return (await theOneMeant(broker, own.length > 0 ? own : matchSymbol(wanted, offered))) ?? wanted;
}

async function listNames(broker: Broker, marketWatchOnly: boolean, filter?: string): Promise<string[]> {
  return (await broker.listSymbols(marketWatchOnly, filter)).map((item) => item.symbol);
}
