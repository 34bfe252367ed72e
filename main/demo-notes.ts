// Writes the journal of a new demo, whose account has a past of its own. Started by `npm run demo` with the store's
// file and the account's key, before the program opens that file.
import { Journal } from "../core/store/journal.ts";

const DAY_MS = 86_400_000;

/** Days ago, symbol, tags, note. */
const NOTES: [number, string | null, string, string][] = [
  [16, null, "plan", "This month: at most three trades a day, and none without a stop."],
  [
    11,
    "XAUUSD",
    "breakout",
    "Bought the break of the Asian high without waiting for the close. Stopped out in minutes.",
  ],
  [8, "EURUSD", "pullback", "Waited for the retest of yesterday's high, stop under the swing. That is the setup."],
  [5, "USDJPY", "news", "The spread tripled at the release and took my stop. No entries just before high-impact news."],
  [3, "BTCUSD", "pullback exit", "Closed too early again. Next time half at the first target, the rest with a trail."],
  [1, null, "review", "The losers were all taken late in the day. I stop after the London close."],
];

const [file, account] = process.argv.slice(2);
const journal = new Journal(file, () => account);
for (const [days, symbol, tags, note] of NOTES)
  journal.add({ symbol, tags: tags.split(" "), note, by: "user" }, new Date(Date.now() - days * DAY_MS));
journal.close();
