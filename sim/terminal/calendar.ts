/*
 * Lists economic releases within a span of the broker's clock, either from a test's own events or
 * from a fixed pattern of weeks. In the pattern, each day is matched against a table of rows, and
 * the figures are seeded by a row's position and the day number, so nothing has to be stored
 * between reads. Both ways apply the same limits of time, currency and importance.
 */
import type { CalendarEvent } from "../../core/bridge/records.ts";
import { mix, normal, uniform } from "./random.ts";
import { DAY_SECONDS, weekday } from "./time.ts";

interface Release {
  currency: string;
  event: string;
  importance: CalendarEvent["importance"];
  /** Sunday is 0. */
  on: number;
  /** Which such day of the month; 0 for every week. */
  week: number;
  /** "HH:MM" of the broker's clock. */
  at: string;
  usual: number;
  swing: number;
}

function release(line: string): Release {
  const [currency, importance, on, week, at, usual, swing, event] = line.split("|");
  return {
    currency,
    event,
    importance: importance as Release["importance"],
    on: Number(on),
    week: Number(week),
    at,
    usual: Number(usual),
    swing: Number(swing),
  };
}

/**
 * A row's position seeds its figures and ends its id, so a row inserted in the middle changes both
 * for the rows after it. Ids stay distinct for up to 100 rows.
 */
const RELEASES = [
  "USD|high|5|1|15:30|165|60|Nonfarm Payrolls",
  "USD|high|5|1|15:30|4.2|0.1|Unemployment Rate",
  "USD|high|3|2|15:30|0.3|0.1|CPI m/m",
  "USD|high|3|3|21:00|4.25|0.25|Fed Interest Rate Decision",
  "USD|moderate|4|0|15:30|228|12|Initial Jobless Claims",
  "USD|high|5|4|15:30|0.2|0.1|Core PCE Price Index m/m",
  "USD|moderate|1|1|17:00|49.2|1.2|ISM Manufacturing PMI",
  "USD|low|3|0|17:30|-1.4|4|EIA Crude Oil Stocks Change",
  "EUR|high|4|2|15:15|2.15|0.25|ECB Interest Rate Decision",
  "EUR|moderate|2|2|12:00|14|9|ZEW Economic Sentiment Indicator",
  "EUR|high|5|3|11:00|49.8|0.8|S&P Global Manufacturing PMI",
  "GBP|high|4|1|14:00|4|0.25|BoE Interest Rate Decision",
  "GBP|high|3|3|09:00|3.4|0.3|CPI y/y",
  "GBP|moderate|2|3|09:00|18|15|Claimant Count Change",
  "JPY|high|5|3|06:00|0.5|0.25|BoJ Interest Rate Decision",
  "JPY|low|5|4|02:30|2.6|0.2|Tokyo CPI y/y",
  "AUD|high|2|1|06:30|3.6|0.25|RBA Interest Rate Decision",
  "AUD|high|4|3|03:30|4.3|0.1|Unemployment Rate",
  "CAD|moderate|5|2|15:30|12|25|Employment Change",
  "CHF|moderate|4|3|10:30|0.25|0.25|SNB Interest Rate Decision",
  "NZD|moderate|3|2|04:00|2.5|0.25|RBNZ Interest Rate Decision",
  "CNY|low|1|2|04:30|0.2|0.3|CPI y/y",
  "USD|moderate|1|0|18:30|4.1|0.05|3-Month Bill Auction",
  "USD|moderate|2|0|15:55|5.2|0.6|Weekly Retail Sales y/y",
  "USD|moderate|3|0|14:00|1.1|4|Mortgage Applications w/w",
  "USD|moderate|5|0|20:00|480|6|Oil Rig Count",
].map(release);

const RANK = { low: 0, moderate: 1, high: 2 };

interface Wanted {
  from: number;
  to: number;
  /** None for all. */
  currencies: readonly string[];
  least: CalendarEvent["importance"];
}

/** The releases of a time: those that a test has put there, else the usual weeks. */
export function calendar(wanted: Wanted, now: number, given?: readonly CalendarEvent[]): CalendarEvent[] {
  // An empty list counts as given and yields no events; only a missing one brings the usual weeks.
  if (!given) return usualWeeks(wanted, now);
  const { from, to, currencies, least } = wanted;
  return given.filter(
    ({ time, currency, importance }) =>
      time >= from &&
      time <= to &&
      (currencies.length === 0 || currencies.includes(currency)) &&
      RANK[importance] >= RANK[least],
  );
}

/** The same weeks for ever; a figure is known once its moment has passed. */
function usualWeeks({ from, to, currencies, least }: Wanted, now: number): CalendarEvent[] {
  const found: CalendarEvent[] = [];
  const last = Math.floor(to / DAY_SECONDS);
  // However early the span begins, the walk starts at most 800 days before its last day, which
  // bounds the work.
  for (let day = Math.max(Math.floor(from / DAY_SECONDS), last - 800); day <= last; day++) {
    const date = new Date(day * DAY_SECONDS * 1000).getUTCDate();
    for (const [index, item] of RELEASES.entries()) {
      // Dates 1 to 7 are week 1 and 8 to 14 week 2, so Friday the 10th matches the rows with 5 and
      // 2.
      if (item.on !== weekday(day) || (item.week !== 0 && item.week !== Math.ceil(date / 7))) continue;
      if (RANK[item.importance] < RANK[least] || (currencies.length > 0 && !currencies.includes(item.currency)))
        continue;
      const [hours, minutes] = item.at.split(":").map(Number);
      const time = day * DAY_SECONDS + hours * 3600 + minutes * 60;
      if (time < from || time > to) continue;
      // Interest rates move by whole swings, so 4.25 with a step of 1 becomes 4.5, and ignore the
      // part. Other figures scale one draw by it: with usual 165, swing 60 and a draw of 1, the
      // actual is 225 and the forecast 195.
      const figure = (at: number, part: number) => {
        const rate = item.event.includes("Rate Decision");
        const steps = rate ? Math.round(uniform(mix(index, at)) * 2 - 1) : normal(mix(index, at)) * part;
        return Math.round((item.usual + steps * item.swing) * 100) / 100;
      };
      found.push({
        id: day * 100 + index,
        time,
        currency: item.currency,
        event: item.event,
        importance: item.importance,
        actual: time <= now ? figure(day, 1) : null,
        forecast: figure(day, 0.5),
        previous: figure(day - 7, 1),
      });
    }
  }
  // Rows of one day are found in table order, not by time.
  return found.sort((a, b) => a.time - b.time);
}
