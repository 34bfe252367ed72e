import { dayAndTime } from "./day-and-time.ts";
import { spelled } from "./spelled.ts";

const WEEKDAYS = [
  ...["sundays?|hari minggu", "mondays?|senin", "tuesdays?|selasa", "wednesdays?|rabu", "thursdays?|kamis"],
  ...["fridays?|jum'?at", "saturdays?|sabtu"],
];
const WEEKDAY = `(?:${WEEKDAYS.join("|")})`;
const WEEKEND = "(?:weekends?|akhir (?:pekan|minggu))";
const MONTHS = [
  ...["jan(?:uar[yi])?", "feb(?:ruar[yi])?", "mar(?:ch|et)?", "apr(?:il)?", "may|mei", "jun[ei]?"],
  ...[
    "jul[yi]?",
    "aug(?:ust)?|agu(?:stus)?",
    "sept?(?:ember)?",
    "o[ck]t(?:ober)?",
    "nov(?:ember)?",
    "de[cs](?:ember)?",
  ],
];
const MONTH = `(${MONTHS.join("|")})`;
const DATE = "(?:tanggal |tgl )?(\\d{1,2})(?:st|nd|rd|th)?";
const YEAR = "(?:,? (20\\d\\d))?";
const UNTIL = "(?:until|sampai|hingga)";
const TO = `(?:to|through|s/d|-|${UNTIL})`;

const placeIn = (names: readonly string[], name = "") =>
  names.findIndex((one) => new RegExp(`^(?:${one})$`).test(name));

/** Days of its user's own clock. */
const daysAfter = (day: Date, days: number) => new Date(day.getFullYear(), day.getMonth(), day.getDate() + days);
/** On a weekend, "this week" is the coming one. */
const weekAfter = (day: Date) => daysAfter(day, day.getDay() === 6 ? 9 : 8 - day.getDay());

function dateAfter(written: Date, date = "", month = "", year = ""): Date {
  const end = (year: number) => new Date(year, placeIn(MONTHS, month), Number(date) + 1);
  const next = end(Number(year) || written.getFullYear());
  return year || next > written ? next : end(written.getFullYear() + 1);
}

/** Words for a time with an end, how many days it has, and when it ends for who has written them on a day. */
const TIMES = (
  [
    [
      "today|hari ini|this (?:morning|afternoon|evening)|(?:pagi|siang|sore) ini",
      1,
      (written) => daysAfter(written, 1),
    ],
    ["tonight|malam ini", 1, (written) => new Date(daysAfter(written, 1).setHours(6))],
    ["tomorrow|besok", 1, (written) => daysAfter(written, 2)],
    [`this ${WEEKEND}|${WEEKEND} ini`, 2, weekAfter],
    // Written at a weekend, it holds from then on, too.
    ["(?:this|rest of the) week|(?:minggu|pekan) ini", 9, weekAfter],
    ["(?<=(?:sampai|hingga) )(?:minggu|pekan) depan", 7, weekAfter],
    ["next week|(?:minggu|pekan) depan", 7, (written) => daysAfter(weekAfter(written), 7)],
    [
      `(?:(?<=(?:${UNTIL}|before|sebelum|this) )(?:hari )?(${WEEKDAY})|(?:hari )?(${WEEKDAY}) ini)`,
      1,
      (written, until, its, name = until ?? its) =>
        daysAfter(written, ((placeIn(WEEKDAYS, name) - written.getDay() + 6) % 7) + 2),
    ],
    [`${DATE}(?: of)? ${MONTH}${YEAR}`, 1, dateAfter],
    [`${MONTH} ${DATE}${YEAR}`, 1, (written, month, date, year) => dateAfter(written, date, month, year)],
  ] satisfies [string, number, (written: Date, ...named: string[]) => Date][]
).map(([words, days, end]) => ({ words: new RegExp(`\\b(?:${words})\\b(?!')`, "g"), days, end }));

/** "No trades, not even today." */
const EVEN = "even|especially|bahkan|terutama";
const FROM = "(?:from|since|starting|mulai|sejak|dari)";
/** "From 24 December to 2 January" has an end, "from today" has none. */
const RANGE = new RegExp(`\\b(?:${FROM}\\b[^,]*?|${DATE} ${MONTH}|${MONTH} ${DATE})(?= ?${TO} )`, "g");
/** "Friday 8 January" is one day. */
const OF_DATE = new RegExp(`\\b(?:hari )?${WEEKDAY},? (?=(?:the )?(?:${DATE}(?: of)? ${MONTH}|${MONTH} ${DATE}))`, "g");
/** "Until | I'm back on | Monday" */
const BACK_ON = new RegExp(`(?<=\\b${UNTIL} )(?:this |(?:[\\w']+ ){1,5}(?:on|hari|pada) )(?=${WEEKDAY}\\b)`, "g");
/** "Until Friday" ends as that day begins, "sampai Jumat" with it. */
const BEFORE = /\b(?:before|sebelum|until) $/;
/** Also "between 3 and 5 January". */
const UP_TO = new RegExp(`(?:(?:^|[ \\d])${TO} |\\d\\W*(?:(?:and|or|dan|atau) )?)$`);
/** "If I have lost 50 dollars today, ask me" holds on any day, and nobody can tell when "until I am back" is over. */
const LASTING = new RegExp(
  `\\b(?:${FROM}|${EVEN}|if|when(?:ever)?|once|after|kalau|saat|setelah|never|always|selalu|(?:every|each|setiap|tiap) (?:day|week|hari|minggu)|(?:lost|made|loss(?:es)?|profits?|results?|rugi|untung|hasil)(?: [\\w']+){0,3} ~|${UNTIL}(?! (?:~|(?:jam |pukul )?\\d)))(?!\\w)`,
);
const NAMED_TIME = new RegExp(`(?:\\b(?:on|before|sebelum|the|for|${TO}) )*~`, "g");

interface Span {
  from: number;
  to: number;
}

/** The times for which something is said, and the same words with "today" for them. Nothing where it may hold for longer. */
function timesOf(said: string, written: Date): { times: Span[]; now: string } | undefined {
  const times: Span[] = [];
  let rest = said.replace(RANGE, "");
  for (const { words, days, end } of TIMES) {
    for (const { index, 1: one, 2: two, 3: three } of rest.matchAll(words)) {
      const [over, before] = [end(written, one!, two!, three!), rest.slice(0, index)];
      const begins = daysAfter(over, -days);
      // Who writes "until tonight" means none of the hours up to then.
      if (BEFORE.test(before)) times.push({ from: 0, to: (begins > written ? begins : over).getTime() });
      else times.push({ from: UP_TO.test(before) ? 0 : begins.getTime(), to: over.getTime() });
    }
    rest = rest.replace(words, "~");
  }
  return times.length > 0 && !LASTING.test(rest) ? { times, now: rest.replace(NAMED_TIME, "today") } : undefined;
}

const ASKS = "(?:no|not|none|nothing|don't|never|stop|jangan|tidak|ask|tell|only|just|hanya|tanya)";
/** Sentences, and what is asked for beside something else: "no gold today, and never bitcoin". */
const PARTS = new RegExp(
  `(?<=[.;!?])(?=\\s)|(?=\\n)|(?<=\\b(?:${ASKS}|close|buy|sell|tutup|beli|jual)\\b[^.;!?\\n]*)(?=(?:,| and| but| dan| tapi)+ ${ASKS}\\b)`,
);

const DAY = `(?:${WEEKDAY}|${WEEKEND}|weekdays?)`;
const TRADE = "(?:trad(?:e|es|ing)|orders?|buy|sell|enter|open|beli|jual|transaksi|positions?|posisi)";
/** "On Mondays and Fridays", "I only trade Monday to Thursday"; "until Friday" and "this Friday" are no such days. */
const ON_DAYS = new RegExp(
  `(?<!\\b(?:${UNTIL}|before|after|over|this|next|sebelum|setelah) (?:(?:hari|the) )?)\\b(?:((?:only|hanya)(?: ${TRADE})*) )?(?:(?:on|in|at|during|every|each|the|pada|di|saat|setiap|tiap|hari|${FROM}) )*(${DAY}(?:(?: ?${TO} ?|,? (?:and|or|dan|atau) |, ?|/)(?:(?:on|hari) )?${DAY})*)\\b(?!'| ini\\b| depan\\b)( (?:only|saja)(?=$|[^\\w ]))?`,
  "g",
);
const NAMED_DAY = new RegExp(`(${TO} ?(?:hari )?)?(${DAY})`, "g");
/** What says more than that there should be none on a day. */
const SAYS_MORE = new RegExp(
  `\\w.*,|\\b(?:and|but|if|when|because|except|dan|tapi|kalau|saat|karena|kecuali|${EVEN}|${UNTIL})\\b`,
);
const STARTS = new RegExp(`\\b${FROM}\\b`);
/** "No Friday trades." */
const TODAY_FIRST = new RegExp(`\\btoday (${TRADE}|libur)\\b`, "g");

function daysIn(named: string): number[] {
  const days: number[] = [];
  for (const [, to, name = ""] of named.matchAll(NAMED_DAY)) {
    const day = placeIn(WEEKDAYS, name);
    if (day < 0) days.push(...(name.startsWith("weekday") ? [1, 2, 3, 4, 5] : [6, 0]));
    else if (to && days.length > 0) while (days.at(-1) !== day) days.push((days.at(-1)! + 1) % 7);
    else days.push(day);
  }
  return days;
}

/** The same for the weekdays that are named, whenever that was written. */
function onWeekdays(said: string, now: number): string {
  const day = new Date(now).getDay();
  let isOff = false;
  const today = said.replace(ON_DAYS, (whole, only, named, onlyThen) => {
    const meant = daysIn(named);
    if (meant.length === 1 && STARTS.test(whole)) return whole;
    if (only || onlyThen) return meant.includes(day) ? whole : "no trades today";
    if (meant.includes(day)) return "today";
    isOff = true;
    return whole;
  });
  return isOff && !SAYS_MORE.test(said.replace(ON_DAYS, "")) ? "" : today.replace(TODAY_FIRST, "$1 today");
}

const UNITS = "(?:minutes?|mins?|hours?|hrs?|days?|weeks?|months?|menit|jam|hari|minggu|pekan|bulan)";
/** An hour of the day, or so long from now. "This morning" and "tomorrow morning" are days. */
const HOURS = new RegExp(
  `\\d ?(?:[ap]m|o'clock|wi(?:b|ta?)|utc|gmt)\\b|\\b\\d+:\\d\\d\\b|\\b(?:(?:jam|pukul) \\d|(?:\\d+|two|three|few|couple(?: of)?|several|half an|dua|tiga|beberapa) ${UNITS}\\b|(?:for|in|within) an? ${UNITS}\\b|the next ${UNITS}\\b|se(?:jam|hari|minggu|bulan) (?:ke depan|lagi)\\b|selama se(?:jam|hari|minggu|bulan)\\b|(?<!\\b(?:this|tomorrow|besok) )(?:mornings?|(?:after)?noons?|evenings?|(?:over|mid)?nights?|lunch(?:time)?|pagi|siang|sore|malam)\\b(?! ini\\b))`,
);

/** Whatever has none of these names no time at all. */
const TIMELY = new RegExp(
  `${HOURS.source}|\\b(?:to(?:day|night|morrow)|besok|malam|before|until|sebelum|sampai|hingga|${WEEKDAY}|${WEEKEND}|weekdays?|${MONTH}|${UNITS})\\b`,
);

/**
 * What a standing wish says now: without what holds at other times only, and with "today" for what holds then. What names an hour
 * is left to the AI that reads it, and other times that aren't understood stay as they are.
 */
export function saidNow(wish: string, written: Date, now: number): string {
  const said = spelled(wish);
  if (!TIMELY.test(said)) return said;
  return said
    .replace(BACK_ON, "")
    .split(PARTS)
    .map((part) => part.replace(OF_DATE, ""))
    .map((part) => {
      if (HOURS.test(part)) return "";
      if (part.search(ON_DAYS) >= 0) return onWeekdays(part, now);
      const dated = timesOf(part, written);
      if (!dated) return part;
      return dated.times.some(({ from, to }) => from <= now && now < to) ? dated.now : "";
    })
    .join("");
}

/** A wish with the time at which it was written, if it names one itself: "no trades for the next hour" hangs on that. */
export const withDay = (wish: string, written: string): string =>
  TIMELY.test(spelled(wish)) ? `${wish} (written on ${dayAndTime(Date.parse(written))})` : wish;
