/*
 * Lists the economic releases around the broker's present time, for a symbol's currencies, for
 * given ones or for all. An empty list could be read as "no news", so `run` finds out why it is
 * empty: for an AI it counts releases of less importance, and if there are none it asks whether
 * the calendar holds anything at all. The answer's note tells which case it is. Too long a list is
 * cut to the events nearest to now.
 */
import { z } from "zod";
import { isoFromUnix, serverUtcOffsetHours } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { byAi } from "../../call/call.ts";
import { isCalendarEmpty, symbolCurrencies } from "../../risk/news.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";

/**
 * Up to 14 days each way. Fractions pass, so 0.5 is half an hour.
 */
const hours = z.number().min(0).max(336);

export const calendarTools = [
  defineTool({
    name: "get_economic_calendar",
    title: "Economic calendar (news)",
    description:
      "Economic releases from MT5's Calendar tab: time (broker server time), currency, event, importance, and actual, forecast and previous. Give a symbol to get the currencies that move it (XAUUSD and BTCUSD → USD), or a list of currencies. Check this before suggesting an entry: high-impact news means wide spreads and fast moves. Read only.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    input: {
      symbol: symbolText.optional().describe("e.g. XAUUSD; its calendar currencies are used"),
      currencies: z.array(z.string().length(3)).max(10).optional().describe("overrides symbol"),
      hours_ahead: hours.default(24),
      hours_back: hours.default(0),
      min_importance: z.enum(["low", "moderate", "high"]).default("high"),
      limit: z
        .int()
        .min(1)
        .max(2000)
        .default(100)
        .describe("Most events to return; when there are more, the ones nearest to now are kept"),
    },
    async run({ symbol: text, currencies: given = [], hours_ahead, hours_back, min_importance, limit }, rt) {
      const { broker } = rt.account();
      // The window, the distances and the minutes below all count from this server time in
      // seconds; the computer's own clock would shift them by the server's offset.
      const { server_time: now } = await broker.getAccount();
      // Given currencies win: the symbol is then neither resolved nor answered. An empty array
      // counts as none given.
      const symbol = text && given.length === 0 ? await resolveSymbol(broker, text) : null;
      // With neither a symbol nor currencies the list stays empty, which the answer calls "all".
      const currencies = symbol
        ? symbolCurrencies(await broker.getSymbolInfo(symbol))
        : given.map((code) => code.toUpperCase());
      const asked = { from: now - hours_back * 3600, to: now + hours_ahead * 3600, currencies };
      const found = await broker.getCalendar({ ...asked, minImportance: min_importance });
      // If no release of this importance is found, count the lesser ones for an AI: they move the price as well.
      const isQuiet = found.length === 0 && min_importance !== "low" && byAi();
      // As nothing was found at the asked importance, whatever this wider query brings is of less.
      // Callers other than an AI get 0 here without a query.
      const lesser = isQuiet ? (await broker.getCalendar({ ...asked, minImportance: "low" })).length : 0;
      // Asked last, and only when nothing has turned up: any release found already proves that the
      // calendar is loaded.
      const isUnloaded = found.length === 0 && lesser === 0 && (await isCalendarEmpty(broker, now));
      const cut = found.length > limit;
      // Past and coming events compete by distance alone. With `limit` 2 and events 10 minutes
      // ago, in 5 and in 60, the first two stay; the answer then puts them back in order of time.
      const kept = cut
        ? found.toSorted((a, b) => Math.abs(a.time - now) - Math.abs(b.time - now)).slice(0, limit)
        : found;
      // With `hours_back` 0 it reads "in the next 24 hours", with 6 "in the last 6 and the next 24
      // hours".
      const span = `in ${hours_back ? `the last ${hours_back} and ` : ""}the next ${hours_ahead} hours`;
      // The order of the notes matters: "None" may be said only after lesser releases and an empty
      // calendar are ruled out. `count` is the number before the cut, so it can exceed the events
      // listed. `minutes_from_now` is negative for a past release.
      return {
        symbol,
        currencies: symbol || currencies.length > 0 ? currencies : ("all" as const),
        min_importance,
        server_time: isoFromUnix(now),
        // An AI that plans something for a release would take its time for UTC.
        ...(byAi() && { server_utc_offset_hours: serverUtcOffsetHours(now) }),
        note: cut
          ? `Only the ${limit} events nearest to now are listed, of ${found.length}. Narrow the hours, the currencies or min_importance, or raise limit.`
          : lesser > 0
            ? `None is of ${min_importance} importance ${span}, which have ${lesser} of less: min_importance "low" lists them. Later ones need a higher hours_ahead.`
            : isUnloaded
              ? "MT5's calendar is empty, so nobody knows whether there is news: it loads once the user has opened the Calendar tab in MT5's Toolbox."
              : found.length === 0
                ? `None ${span}. Later ones need a higher hours_ahead.`
                : "Times are broker server time. actual is null until the release.",
        ...(isUnloaded && { calendar_empty: true }),
        count: found.length,
        ...(cut && { truncated: true }),
        events: kept
          .toSorted((a, b) => a.time - b.time)
          .map((event) => ({
            ...event,
            time: isoFromUnix(event.time),
            minutes_from_now: Math.round((event.time - now) / 60),
          })),
      };
    },
  }),
];
