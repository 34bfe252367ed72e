/*
 * Checks the board's texts as the user reads them, in Indonesian. The tables pair an expected text
 * with what should produce it; the tests of days set the time zone or the clock themselves, since
 * those texts depend on both.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { givenPriceText } from "../base/format.ts";
import { madeUpBoard } from "../dev/watch-data.ts";
import { watchScheduleText } from "./schedule-text.ts";
import {
  costText,
  dayAndClockText,
  dayBeginsText,
  findingStatusText,
  priceText,
  rewardText,
  rText,
  sizingText,
  todaySince,
} from "./texts.ts";

beforeEach(() => setLang("id"));
// A time zone or clock left behind would change the dates in the tests that follow.
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

/**
 * The hours are given even for a whole day, where the text must leave them out.
 */
const hours = (days: number[], all_day = false) =>
  watchScheduleText({ every_min: 15, schedule: { kind: "simple", days, all_day, from: "08:00", to: "09:30" } });

// The texts are made by functions, so they are made inside the test, after the language has been
// set. Some cases stand on an edge: -0.04 must not read as a minus zero, 1.1 gets four decimals
// because its stop, 1.0975, has four, and a buy at 2000 with a stop at 1990 and a target at 2030
// gives 30 / 10, or 3. A stop at 2005 lies on the wrong side of that buy, so there is no ratio.
test.each([
  ["0,0 R", () => rText(-0.04)],
  ["−1,3 R", () => rText(-1.25)],
  ["–", () => givenPriceText(0)],
  ["1,08525", () => givenPriceText(1.08525)],
  ["1,1000", () => priceText({ entry: 1.1, sl: 1.0975, tp: 1.105, void_beyond: null, outcome: null }, 1.1)],
  ["1 : 3,0", () => rewardText({ side: "buy", entry: 2000, sl: 1990, tp: 2030 })],
  ["–", () => rewardText({ side: "buy", entry: 2000, sl: 2005, tp: 2030 })],
  ["–", () => rewardText({ side: "buy", entry: null, sl: 1990, tp: 2030 })],
  ["risiko 0,50% ekuitas per entry", () => sizingText({ mode: "risk", percent: 0.5 })],
  ["≈ $0,031 ≈ $1,50 ≈ $12", () => [0.031, 1.5, 12.4].map(costText).join(" ")],
  ["Tiap 15 menit, hari kerja 08.00 sampai 09.30 WIB", () => hours([5, 1, 2, 3, 4])],
  ["Tiap 15 menit, Sen, Min, sepanjang hari", () => hours([0, 1], true)],
])("%s", (text, made) => expect(made()).toBe(text));

test("days are told by their dates, also on the day of 25 hours", () => {
  vi.stubEnv("TZ", "Europe/London");
  // The clocks go back in London on this day. From 00.10 to 23.50 it is 24 hours and 40 minutes,
  // yet the date is the same, so no weekday may be told.
  const now = new Date(2026, 9, 25, 0, 10).getTime();
  expect(dayAndClockText(new Date(2026, 9, 25, 23, 50).getTime(), now)).toBe("23.50");
  expect(dayAndClockText(new Date(2026, 9, 26, 8).getTime(), now)).toBe("Senin 08.00");
});

test("a day that is not of this week is told by its date", () => {
  // A Wednesday. The Monday before is near enough for its name, but January 13 at 08.00 is 6 days
  // and 23 hours away and is a Wednesday too, so its name could be taken for today.
  const now = new Date(2027, 0, 6, 9).getTime();
  vi.setSystemTime(now);
  expect(dayAndClockText(new Date(2027, 0, 4, 11).getTime(), now)).toBe("Senin 11.00");
  expect(dayAndClockText(new Date(2026, 11, 23, 11).getTime(), now)).toBe("23 Des 2026, 11.00");
  expect(dayAndClockText(new Date(2027, 0, 13, 8).getTime(), now)).toBe("13 Jan, 08.00");
});

// Each row replaces only some fields of an approved case in advisor mode. `sending` alone still
// means work in progress; together with a summary, it means that nobody knows the order's fate.
test.each([
  ["menunggu Eksekusi Anda", {}],
  ["Tim masih bekerja", { mode: "auto" }],
  ["Tim masih bekerja", { sending: true }],
  ["order mungkin sudah terkirim", { sending: true, summary: "No answer." }],
  [
    "Posisi ditutup. Hasil −49,50 USD (−1,0 R). As planned.",
    { status: "done", profit: -49.5, r: -0.99, summary: "As planned." },
  ],
] as const)("a finding that the team has taken: %s", (text, more) => {
  const result = { profit: null, r: null, currency: "USD" };
  const team = { id: 3, status: "approved", outcome: null, summary: null, simulated: false, ...result } as const;
  const [finding] = madeUpBoard(1, 1, 0).findings;
  // `more` is spread last, so that a row can override the mode, the status and `sending`.
  const handed = { ...finding, status: "handed", team: { ...team, mode: "advisor", sending: false, ...more } } as const;
  // The text before the case's number holds a clock time, so only what follows it is compared.
  expect(findingStatusText(handed).split("peluang #3: ")[1]).toBe(text);
});

test.each([
  ["Asia/Jakarta", "", "Hari baru mulai pukul 00.00 WIB."],
  ["Europe/London", "sejak 17.00", "Hari baru mulai pukul 00.00 WIB (17.00 di komputer ini)."],
])("whoever lives in %s reads when the day of a watch's limit begins", (zone, since, begins) => {
  vi.stubEnv("TZ", zone);
  // 17.30 UTC is 00.30 WIB on the next day, so that day began at 17.00 UTC, which is also 17.00 in
  // London in January. In Jakarta it began with the user's own day, so `todaySince` is empty. Only
  // `Date` is faked; timers run as usual.
  vi.useFakeTimers({ now: new Date("2027-01-04T17:30:00Z"), toFake: ["Date"] });
  expect([todaySince(), dayBeginsText()]).toEqual([since, begins]);
});
