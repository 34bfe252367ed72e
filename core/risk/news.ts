import { setTimeout as sleep } from "node:timers/promises";
import { quoted } from "../../shared/outside-ai.ts";
import type { CalendarEvent, SymbolInfo } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { steadyNow } from "../steady-clock.ts";
import { ct } from "../text/ct.ts";

/** The currencies whose releases the terminal's calendar is asked for. */
const CALENDAR_CURRENCIES = ["USD", "EUR", "GBP", "JPY", "AUD", "NZD", "CAD", "CHF", "CNY"];

/** What the whole world prices in dollars: their news moves it in any currency. */
const IN_DOLLARS = ["XAU", "XAG", "XPT", "XPD", "BTC", "ETH"];

export function symbolCurrencies(info: Pick<SymbolInfo, "symbol" | "currency_base" | "currency_profit">): string[] {
  const given = [info.currency_base, info.currency_profit].filter(Boolean);
  const codes = given.length > 0 ? given : [info.symbol.slice(0, 3), info.symbol.slice(3, 6)];
  // A cent account's symbols count their profit in US cents, which the dollar's news moves all the same.
  const whole = codes.map((code) => code.toUpperCase()).map((code) => (code === "USC" ? "USD" : code));
  if (IN_DOLLARS.includes(whole[0]!)) whole.push("USD");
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
/** No order waits longer than this for the calendar. */
const LOOK_MS = 3000;

/** The high-impact releases of a time, as the terminal has told them. */
interface Calendar {
  from: number;
  to: number;
  /** When it was read, by `steadyNow`. */
  at: number;
  events: readonly CalendarEvent[];
}

const lastRead = new WeakMap<Broker, Calendar>();
/** When each terminal was first asked. */
const firstAsked = new WeakMap<Broker, number>();
/** One that is busy as this program starts may take so long to tell its calendar. */
const STARTING_MS = 20_000;
/** The reads that have no answer yet. */
const reading = new WeakMap<Broker, Promise<void>>();

/** Ends once the calendar has been read, or has taken too long; an answer that comes later is still noted. */
function readCalendar(broker: Broker, serverTime: number): Promise<void> {
  const begun = reading.get(broker);
  if (begun !== undefined) return begun;
  if (!firstAsked.has(broker)) firstAsked.set(broker, steadyNow());
  const [from, to] = [serverTime - DAY_S, serverTime + AHEAD_S];
  const read = broker
    .getCalendar({ from, to, currencies: CALENDAR_CURRENCIES, minImportance: "high" })
    .then((events) => {
      // A terminal that has just started hasn't loaded its calendar. What it told before is not called off by that.
      const isAhead = lastRead.get(broker)?.events.some(({ time }) => time > serverTime);
      if (events.length > 0 || !isAhead) lastRead.set(broker, { from, to, at: steadyNow(), events });
    })
    .finally(() => reading.delete(broker));
  const look = Promise.race([read, sleep(LOOK_MS, undefined, { ref: false })]);
  reading.set(broker, look);
  return look;
}

/** Whether the first answer may still come: a calendar that isn't there yet isn't empty. */
export const isCalendarAwaited = (broker: Broker): boolean =>
  reading.has(broker) && !lastRead.has(broker) && steadyNow() - (firstAsked.get(broker) ?? 0) < STARTING_MS;

/**
 * The high-impact releases of all currencies. Releases are set weeks before: if the terminal can't tell them now, what it
 * told last still holds. What it told less than `freshMs` ago does without another look.
 */
async function knownReleases(
  broker: Broker,
  serverTime: number,
  [from, to]: readonly [from: number, to: number],
  freshMs = 0,
): Promise<readonly CalendarEvent[]> {
  const isFresh = steadyNow() - (lastRead.get(broker)?.at ?? Number.NEGATIVE_INFINITY) < freshMs;
  const error = isFresh ? undefined : await readCalendar(broker, serverTime).catch((failure: unknown) => failure);
  const last = lastRead.get(broker);
  if (last && last.from <= from && to <= last.to) return last.events;
  throw error ?? new Error("the terminal has not told its calendar in time");
}

/**
 * MT5 loads its calendar once its Calendar tab has been opened. Until then it lists nothing, as it does on a quiet day: of
 * an empty list ask this before taking it for no news.
 */
export const isCalendarEmpty = async (broker: Broker, serverTime: number): Promise<boolean> =>
  (await knownReleases(broker, serverTime, [serverTime, serverTime])).length === 0;

/** The high-impact releases between two times for these currencies; nothing where the calendar is empty. */
export async function majorReleases(
  broker: Broker,
  currencies: readonly string[],
  serverTime: number,
  [from, to]: readonly [from: number, to: number],
  freshMs?: number,
): Promise<CalendarEvent[] | undefined> {
  const events = await knownReleases(broker, serverTime, [from, to], freshMs);
  if (events.length === 0) return undefined;
  return events.filter(({ time, currency }) => time >= from && time <= to && currencies.includes(currency));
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
  const around = [serverTime - span, serverTime + span] as const;
  const events = (await majorReleases(broker, currencies, serverTime, around).catch(() => undefined)) ?? [];
  const warnings = events.map(({ currency, event, time }) =>
    ct(
      "Berita high-impact {currency} {when}: {event}. Spread bisa melebar dan harga bergerak cepat di sekitar rilis.",
      { currency, event: quoted(event), when: inWords(time - serverTime) },
    ),
  );
  return { warnings, events };
}
