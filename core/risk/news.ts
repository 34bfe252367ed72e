import type { CalendarEvent, SymbolInfo } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { steadyNow } from "../steady-clock.ts";
import { ct } from "../text/ct.ts";

/** The currencies whose releases the terminal's calendar is asked for. */
const CALENDAR_CURRENCIES = ["USD", "EUR", "GBP", "JPY", "AUD", "NZD", "CAD", "CHF", "CNY"];

export function symbolCurrencies(info: Pick<SymbolInfo, "symbol" | "currency_base" | "currency_profit">): string[] {
  const given = [info.currency_base, info.currency_profit].filter(Boolean);
  const codes = given.length > 0 ? given : [info.symbol.slice(0, 3), info.symbol.slice(3, 6)];
  // A cent account's symbols count their profit in US cents, which the dollar's news moves all the same.
  const whole = codes.map((code) => (code.toUpperCase() === "USC" ? "USD" : code.toUpperCase()));
  return [...new Set(whole)].filter((code) => CALENDAR_CURRENCIES.includes(code));
}

/** "in 2 h 5 min", or "… ago" for negative seconds, in the user's language. */
export function inWords(seconds: number): string {
  const minutes = Math.round(Math.abs(seconds) / 60);
  const h = Math.floor(minutes / 60);
  const m = minutes % 60;
  const t = h === 0 ? ct("{m} menit", { m }) : m === 0 ? ct("{h} jam", { h }) : ct("{h} jam {m} menit", { h, m });
  return seconds >= 0 ? ct("{t} lagi", { t }) : ct("{t} yang lalu", { t });
}

const DAY_S = 86_400;
/** MT5 has the releases of some weeks ahead, and no two weeks are without a big one. */
const AHEAD_S = 14 * DAY_S;
const HOUR_MS = 3_600_000;
/** When a broker's calendar was last seen to hold anything. */
const filled = new WeakMap<Broker, number>();

/** For a terminal that is back: it may have been started anew. */
export const forgetCalendar = (broker: Broker): boolean => filled.delete(broker);

/**
 * MT5 loads its calendar once its Calendar tab has been opened. Until then it lists nothing, as it does on a quiet day: of
 * an empty list ask this before taking it for no news.
 */
export async function isCalendarEmpty(broker: Broker, serverTime: number): Promise<boolean> {
  if (steadyNow() - (filled.get(broker) ?? Number.NEGATIVE_INFINITY) < HOUR_MS) return false;
  const query = { from: serverTime, to: serverTime + AHEAD_S, currencies: CALENDAR_CURRENCIES } as const;
  const isEmpty = (await broker.getCalendar({ ...query, minImportance: "high" })).length === 0;
  if (!isEmpty) filled.set(broker, steadyNow());
  return isEmpty;
}

/** The high-impact releases between two times for these currencies; nothing where the calendar is empty. */
export async function majorReleases(
  broker: Broker,
  currencies: readonly string[],
  serverTime: number,
  [from, to]: [from: number, to: number],
): Promise<CalendarEvent[] | undefined> {
  const events = await broker.getCalendar({ from, to, currencies, minImportance: "high" });
  return events.length === 0 && (await isCalendarEmpty(broker, serverTime)) ? undefined : events;
}

/** High-impact releases around now for the symbol's currencies. A calendar that can't be read warns of nothing. */
export async function newsWarnings(
  broker: Broker,
  info: SymbolInfo,
  serverTime: number,
  hours = 3,
): Promise<{ warnings: string[]; events: CalendarEvent[] }> {
  const currencies = symbolCurrencies(info);
  if (currencies.length === 0) return { warnings: [], events: [] };
  const span = hours * 3600;
  const query = { from: serverTime - span, to: serverTime + span, currencies, minImportance: "high" } as const;
  const events = await broker.getCalendar(query).catch(() => []);
  const warnings = events.map(({ currency, event, time }) =>
    ct(
      "Berita high-impact {currency} {when}: {event}. Spread bisa melebar dan harga bergerak cepat di sekitar rilis.",
      { currency, event, when: inWords(time - serverTime) },
    ),
  );
  return { warnings, events };
}
