import { isRupiahRate } from "../../shared/settings.ts";
import { round } from "../analysis/round.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { ct } from "../text/ct.ts";
import type { Broker } from "./broker.ts";

const MINUTE = 60_000;
/** How long a learnt rate is used. */
const RATE_KEEP_MS = 360 * MINUTE;
/** A rate that is younger than this is not learnt anew. */
const RATE_FRESH_MS = 10 * MINUTE;
const TRY_AGAIN_MS = MINUTE / 2;
const IDR_KEEP_MS = 10 * MINUTE;
/** Symbols that are read, at most, to learn a rate, and how many of their rates are compared. */
const SYMBOLS_READ = 12;
const RATES_COMPARED = 3;
/** The largest factor between two rates that still agree. */
const RATE_SPREAD = 1.02;

const USD_PER_UNIT: Record<string, number> = { USD: 1, USC: 0.01 };

interface UsdRate {
  units: number;
  at: number;
  source: string;
}

// Shared by all accounts: a currency is worth the same on each of them.
const learnt = new Map<string, UsdRate>();
const lastTry = new Map<string, number>();

/** How many units of an account's currency make one USD; nothing while no symbol has shown it. */
export function unitsPerUsd(currency: string): number | undefined {
  const code = currency.toUpperCase();
  if (code in USD_PER_UNIT) return 1 / USD_PER_UNIT[code];
  const rate = learnt.get(code);
  return rate && Date.now() - rate.at < RATE_KEEP_MS ? rate.units : undefined;
}

/**
 * Units of the currency for one USD, by this symbol's own tick value. By a rate that was learnt minutes ago, the money
 * for exactly 0.05 lot can fall just short of it. If the symbol's rate is far from the learnt one, the learnt one is
 * used.
 */
export function unitsPerUsdWith(info: SymbolInfo, currency: string): number | undefined {
  const known = unitsPerUsd(currency);
  const own = currency.toUpperCase() in USD_PER_UNIT ? undefined : unitsFromSymbol(info);
  if (!known || !own) return known;
  return Math.max(own, known) <= Math.min(own, known) * RATE_SPREAD ? own : known;
}

export function toUsd(amount: number, currency: string): number | undefined {
  const units = unitsPerUsd(currency);
  return units === undefined ? undefined : amount / units;
}

/** What is told in dollars beside an amount; nothing where that is in dollars itself. */
export function usdBeside(amount: number, currency: string): number | undefined {
  const usd = currency.toUpperCase() === "USD" ? undefined : toUsd(amount, currency);
  return usd === undefined ? undefined : round(usd);
}

/** Names the symbol whose tick value showed the rate: its price is another figure. */
export function usdRateSource(currency: string): string | undefined {
  return learnt.get(currency.toUpperCase())?.source;
}

/**
 * The rate that a symbol shows: one tick of one lot is worth `contract_size` × `tick_size` in the profit currency, and
 * `tick_value` is the same tick in the account's.
 */
function unitsFromSymbol(info: SymbolInfo): number | undefined {
  const usd = info.contract_size * info.tick_size * (USD_PER_UNIT[info.currency_profit?.toUpperCase()] ?? 0);
  const units = info.tick_value / usd;
  return usd > 0 && units > 0 && Number.isFinite(units) ? units : undefined;
}

/**
 * Answers what is known and, where that is old or missing, learns the rate in the background: reading an account never
 * waits for a row of symbols, which takes long while the market is closed.
 */
export function learnUsdRate(broker: Broker, currency: string): number | undefined {
  const code = currency.toUpperCase();
  const now = Date.now();
  const isKnown = !code || code in USD_PER_UNIT || now - (learnt.get(code)?.at ?? 0) < RATE_FRESH_MS;
  if (!isKnown && now - (lastTry.get(code) ?? 0) >= TRY_AGAIN_MS) {
    lastTry.set(code, now);
    // A terminal that is gone or busy teaches nothing; the next account read tries again.
    readUsdRate(broker).then(
      (rate) => rate && learnt.set(code, rate),
      () => {},
    );
  }
  return unitsPerUsd(code);
}

async function readUsdRate(broker: Broker): Promise<UsdRate | undefined> {
  const names = (await broker.listSymbols(true)).map((item) => item.symbol);
  const withUsd = (name: string) => name.toUpperCase().includes("USD");
  const inOrder = [...names.filter(withUsd), ...names.filter((name) => !withUsd(name))];
  const shown: { units: number; symbol: string }[] = [];
  for (const symbol of inOrder.slice(0, SYMBOLS_READ)) {
    const info = await broker.getSymbolInfo(symbol).catch(() => undefined);
    const units = info && unitsFromSymbol(info);
    if (units) shown.push({ units, symbol });
    if (shown.length === RATES_COMPARED) break;
  }
  if (shown.length === 0) return undefined;
  shown.sort((a, b) => a.units - b.units);
  if (shown.at(-1)!.units > shown[0].units * RATE_SPREAD) return undefined;
  const { units, symbol } = shown[Math.floor(shown.length / 2)];
  return { units, at: Date.now(), source: ct("nilai tick {symbol} di MT5", { symbol }) };
}

interface IdrRate {
  /** Absent when the rate is the user's own setting. */
  at?: number;
  /** Rupiah for one USD. */
  rate: number;
  source: string;
}

let idr: { at: number; rate: number; symbol: string } | undefined;

/** Worded when it is asked for: the language may have changed since the rate was read. */
const quoted = ({ symbol, ...rate }: NonNullable<typeof idr>): IdrRate => ({
  ...rate,
  source: ct("{symbol} di MT5", { symbol }),
});

/** From the terminal's own USD/IDR symbol, else the user's own one (0: none). */
export async function usdIdrRate(broker: Broker, fallback = 0): Promise<IdrRate | undefined> {
  if (idr && Date.now() - idr.at < IDR_KEEP_MS) return quoted(idr);
  const symbols = await broker.listSymbols(false, "USDID").catch(() => []);
  for (const { symbol } of symbols) {
    if (!/^USDID[RC]/i.test(symbol)) continue;
    const info = await broker.getSymbolInfo(symbol).catch(() => undefined);
    if (!info || !(info.bid > 0) || !(info.ask > 0)) continue;
    const inSen = /^USDIDC/i.test(symbol) || info.currency_profit?.toUpperCase() === "IDC";
    const rate = (info.bid + info.ask) / 2 / (inSen ? 100 : 1);
    if (!isRupiahRate(rate)) continue;
    idr = { at: Date.now(), rate: Number(rate.toFixed(2)), symbol };
    return quoted(idr);
  }
  return fallback > 0 ? { rate: fallback, source: ct("kurs Anda di Pengaturan") } : undefined;
}

/** What a report page needs to show amounts in USD and rupiah beside the account's currency. */
export interface FxInfo {
  currency: string;
  usd_per_unit: number | null;
  idr_per_usd: number | null;
  idr_source: string | null;
  idr_time: string | null;
}

export const isRupiah = (currency: string): boolean => currency.toUpperCase() === "IDR";

export async function fxInfo(broker: Broker, currency: string, fallbackIdr = 0): Promise<FxInfo> {
  const units = unitsPerUsd(currency);
  // For an account in rupiah use its own rate: another one would turn its amounts into different rupiah amounts.
  const own = isRupiah(currency) && units ? { rate: units, source: usdRateSource(currency) } : undefined;
  const rupiah: Partial<IdrRate> | undefined =
    own ?? (units === undefined ? undefined : await usdIdrRate(broker, fallbackIdr));
  return {
    currency,
    usd_per_unit: units === undefined ? null : 1 / units,
    idr_per_usd: rupiah?.rate ?? null,
    idr_source: rupiah?.source ?? null,
    idr_time: rupiah ? new Date(rupiah.at ?? Date.now()).toISOString() : null,
  };
}
